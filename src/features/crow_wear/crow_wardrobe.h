#pragma once

#include <map>
#include <string>
#include <vector>

#include "platform/space/visual.h"

class Skeleton;

// Dresses a crow: one thing in each slot of its body. What it wears hangs on its bones and moves
// with every clip. Stands below the crow.
class CrowWardrobe final : public Node {
public:
    using Outfit = std::map<std::string, std::string>;  // slot, id

    bool wear(const std::string& id);
    void take_off(const std::string& id);
    void take_off_slot(const std::string& slot);
    // One thing a slot, of several the last. What is not known is left out.
    void set_outfit(const std::vector<std::string>& ids);

    [[nodiscard]] bool is_worn(const std::string& id) const;
    [[nodiscard]] const Outfit& worn() const { return worn_; }
    [[nodiscard]] MeshNode* node_of(const std::string& id) const;  // null when it is not worn

    Signal<const Outfit&> changed;

protected:
    void entered() override;

private:
    bool setup();
    bool remove(const std::string& slot);

    Ref<Skeleton> skeleton_;
    std::uint32_t layers_ = LAYER_MAIN;  // the body's
    Outfit worn_;
    std::map<std::string, Ref<MeshNode>> nodes_;
};
