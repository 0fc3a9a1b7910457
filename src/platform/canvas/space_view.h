#pragma once

#include "platform/canvas/control.h"
#include "platform/space/space_world.h"

// A window into a 3D world of its own: everything that stands below it lives there, with a camera
// and light that the room knows nothing of.
class SpaceView : public Control, public WorldOwner {
public:
    SpaceView();

    [[nodiscard]] SpaceWorld& own_world() override { return world_; }

    void set_live(bool on) { live_ = on; }  // drawn anew for every frame; otherwise when asked
    void redraw() { due_ = true; }
    // What nothing covers can be seen through.
    void set_clear(bool on) { clear_ = on, due_ = true; }
    // As many as it covers on the screen, unless it is told.

    // For pictures and programs elsewhere. A new one when the size changes.
    [[nodiscard]] const TextureRef& texture() const { return texture_; }
    // Off: only the texture is wanted.
    void set_shown(bool on) { shown_here_ = on; }

    // For whoever draws: whether it is time.
    [[nodiscard]] bool take();
    [[nodiscard]] bool clear() const { return clear_; }
    [[nodiscard]] bool live() const { return live_; }

protected:
    void draw(Canvas& canvas) override;

private:
    SpaceWorld world_;
    TextureRef texture_;
    bool live_ = true, due_ = true, clear_ = true, shown_here_ = true;
};

inline constexpr const char* SPACE_VIEWS = "space_view";  // their group
