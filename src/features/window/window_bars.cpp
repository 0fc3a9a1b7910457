/*
 * Swaps the bars in both sashes by moving bars out of a second model, and notes the model in the
 * casement's meta data so that asking for the same again does nothing.
 */
#include "features/window/window_bars.h"

#include "platform/space/model_node.h"

namespace {

constexpr const char *SHOWN = "bars", *BORROWED = "BorrowedBar_",
                     *OWN = "assets/generated/props/casement_window_01";

}  // namespace

void change_window_bars(SpaceNode& casement, const std::string& wanted) {
    const std::string model = wanted.empty() ? OWN : wanted;
    if (casement.meta(SHOWN, std::string(OWN)) == model)
        return;
    casement.set_meta(SHOWN, model);
    const std::unique_ptr<SpaceNode> other = model == OWN ? nullptr : make_model(model);
    for (const char* side : {"Hinge_left", "Hinge_right"}) {
        Node* hinge = casement.find_below(side);
        if (!hinge)
            continue;
        for (Node* old : hinge->find_all_below(std::string(BORROWED) + "*"))
            old->free_later();
        // Their own bars are hidden, not removed, so that they can be shown again. Borrowed ones
        // are renamed, which keeps this search from finding them.
        for (Node* own : hinge->find_all_below("SashBar_*"))
            own->set_visible(!other);
        Node* theirs = other ? other->find_below(side) : nullptr;
        int n = 0;
        for (Node* bar : theirs ? theirs->find_all_below("SashBar_*") : std::vector<Node*>()) {
            std::unique_ptr<Node> taken = bar->parent()->take(*bar);
            taken->set_name(BORROWED + std::to_string(n++));
            hinge->add(std::move(taken));
        }
    }
}
