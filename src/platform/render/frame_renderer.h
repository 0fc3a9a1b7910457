#pragma once

#include "platform/canvas/canvas.h"
#include "platform/render/canvas_renderer.h"
#include "platform/render/canvas_views.h"
#include "platform/render/space_renderer.h"
#include "platform/render/space_views.h"
#include "platform/render/texture_store.h"
#include "platform/space/picture_taker.h"

class SceneTree;

// Draws a frame of the whole tree into the window: the room, and the screen's layers over it.
class FrameRenderer final : public PictureTaker {
public:
    FrameRenderer() { use_picture_taker(this); }
    ~FrameRenderer() override { use_picture_taker(nullptr); }

    void draw(SceneTree& tree, Vec2 pixels);
    void free_memory() { textures_.drop_unused(); }
    [[nodiscard]] Image take(SceneTree& tree) override;
    [[nodiscard]] Facts facts(SceneTree& tree) const override;

private:
    TextureStore textures_;
    CanvasRenderer canvas_renderer_{textures_};
    CanvasViews canvas_views_{textures_, canvas_renderer_};
    SpaceRenderer space_renderer_{textures_};
    SpaceViews space_views_{textures_, space_renderer_};
    Canvas canvas_;
    std::uint64_t frames_ = 0;
};
