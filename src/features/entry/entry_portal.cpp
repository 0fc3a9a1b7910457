/*
 * Runs a full-screen shader from progress 0 to 1 and then calls back. The constructor sets what
 * stays fixed, `fit` renews what depends on the screen's shape, and `process` counts the time.
 */
#include "features/entry/entry_portal.h"

#include <algorithm>

#include "platform/tree/scene_tree.h"
#include "ui/tokens.h"

EntryPortal::EntryPortal(const TextureRef& picture, Vec2 center, float seconds,
                         std::function<void()> done)
    : center_(center),
      seconds_(std::max(seconds, 0.05f)),
      paint_(std::make_shared<Material>("features/entry/entry_portal")),
      done_(std::move(done)) {
    set_name("EntryPortal");
    set_pointer_mode(PointerMode::IGNORE);
    fill_parent();
    paint_->set("box_tex", picture);
    paint_->set("center", center_);
    paint_->set("dark", Tokens::ENTRY_DARK);
    paint_->set("progress", 0.0f);
    set_material(paint_);
}

void EntryPortal::entered() {
    Control::entered();
    tree()->resized.connect(this, &EntryPortal::fit);
    fit();
}

// `reach` is the distance to the farthest corner in screen heights: at 400 by 800 with a middle
// centre, it is sqrt(0.25² + 0.5²), about 0.56.
void EntryPortal::fit() {
    const Vec2 screen = tree()->content_size();
    const float aspect = screen.x / std::max(screen.y, 1.0f);
    float reach = 0.0f;
    for (const Vec2 corner : {Vec2{0, 0}, Vec2{1, 0}, Vec2{0, 1}, Vec2{1, 1}})
        reach = std::max(reach, ((corner - center_) * Vec2{aspect, 1.0f}).length());
    paint_->set("aspect", aspect);
    paint_->set("reach", reach);
}

void EntryPortal::process(double dt) {
    run_s_ += static_cast<float>(dt);
    const float progress = std::min(run_s_ / seconds_, 1.0f);
    paint_->set("progress", progress);
    if (progress < 1.0f)
        return;
    // Processing stops first, so `done_` cannot run again while the node waits to be freed.
    set_processing(false);
    free_later();
    if (done_)
        done_();
}
