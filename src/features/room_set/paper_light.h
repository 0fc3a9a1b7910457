#pragma once

#include <vector>

#include "platform/space/visual.h"

// Paper is lit more softly than furniture, and darker toward the spine. A child of the book.
class PaperLight final : public Node {
public:
    static void dress(SpaceNode& book);  // once; again it does nothing

    void process(double dt) override;

private:
    void apply(SpaceNode& book);
    MaterialRef copy_of(const MaterialRef& material, std::string_view mesh);
    void follow(const Transform& book);

    struct Copy {
        MaterialRef from, to;
    };
    std::vector<Copy> copies_;
    Transform place_;
};
