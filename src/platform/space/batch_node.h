#pragma once

#include "platform/space/visual.h"

// Draws one mesh many times in a single go: blades, petals, drops.
class BatchNode : public Visual {
public:
    using Visual::Visual;

    struct Copy {
        Transform place;
        Vec4 custom{1.0f, 1.0f, 1.0f, 1.0f};  // for the program: a colour, seeds, sizes
    };

    void set_mesh(MeshRef mesh) { change(mesh_, std::move(mesh)); }
    [[nodiscard]] const MeshRef& mesh() const { return mesh_; }

    // Hands the copies over for changes, and counts as one.
    [[nodiscard]] std::vector<Copy>& write() { return ++copies_revision_, copies_; }
    [[nodiscard]] const std::vector<Copy>& copies() const { return copies_; }
    [[nodiscard]] std::uint64_t copies_revision() const { return copies_revision_; }
    // Draws only the first so many; -1: all. Costs nothing to change.
    void set_count(int count) { count_ = count; }
    [[nodiscard]] int count() const {
        const int all = static_cast<int>(copies_.size());
        return count_ < 0 ? all : std::min(count_, all);
    }

protected:
    [[nodiscard]] Box mesh_bounds() const override;

private:
    MeshRef mesh_;
    std::vector<Copy> copies_;
    std::uint64_t copies_revision_ = 1;
    int count_ = -1;
};
