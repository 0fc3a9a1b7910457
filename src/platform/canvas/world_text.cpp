/*
 * Paints a text into a texture and shows it on a flat quad, which can turn with the camera.
 * Changed settings take effect at the next step of process, or in ready. A key string of all that
 * shapes the picture decides whether it is painted again; a mere fade only recolours the material.
 */
#include "platform/canvas/world_text.h"

#include <algorithm>

#include "platform/base/text.h"
#include "platform/canvas/text_image.h"
#include "platform/space/camera.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/space_world.h"

namespace {

constexpr float LEAST_RASTER_PX = 96.0f;  // sharp when the camera comes close
constexpr int AFTER_THE_CAMERA = 1000;

}  // namespace

void WorldText::ready() {
    set_process_priority(AFTER_THE_CAMERA);
    set_casts_shadow(false);
    rebuild();
}

void WorldText::process(double) {
    if (stale_)
        rebuild();
    if (!faces_camera_ || !visible_in_tree() || !world())
        return;
    if (const Camera* camera = world()->camera()) {
        Transform place = global_transform();
        const Vec3 size = place.basis.scale();
        // Takes the camera's rotation but keeps the node's own scale and place.
        place.basis = Basis(camera->global_transform().basis.rotation(), size);
        if (place != global_transform())
            set_global_transform(place);
    }
}

void WorldText::rebuild() {
    stale_ = false;
    const FontPtr font = font_ ? font_ : Font::standard();
    if (!font || text_.empty()) {
        set_mesh(nullptr);
        // Goes together with the mesh: with the old key left, the same text set again would count
        // as painted, and the last line would reach for a mesh that is gone.
        painted_.clear();
        return;
    }
    // Fading changes the material alone; the picture stays.
    const float opacity = std::max(color_.a, outline_ > 0.0f ? outline_color_.a : 0.0f);
    // The stronger alpha is taken out of both colours. Text at 0.5 and outline at 0.25 are painted
    // as 1 and 0.5, with 0.5 left to the material, so fading both alike keeps the key.
    const Color ink = color_.with_alpha(opacity > 0.0f ? color_.a / opacity : 1.0f);
    const Color rim = outline_color_.with_alpha(opacity > 0.0f ? outline_color_.a / opacity : 1.0f);
    const std::string wanted =
        format("%s|%p|%g|%g|%g|%d%d|", text_.c_str(), static_cast<const void*>(font.get()), size_,
               pixel_m_, outline_, static_cast<int>(align_), on_top_) +
        ink.to_hex() + rim.to_hex();
    if (wanted != painted_) {
        painted_ = wanted;
        TextFlow flow;
        flow.align = align_;
        TextPaint paint;
        paint.color = ink;
        paint.outline = outline_;
        paint.outline_color = rim;
        // Size 32 is painted at scale 3, from size 96 on the scale stays 1. The metres below
        // divide it out again, so sharpness does not change the size in the room.
        const float scale = std::max(1.0f, LEAST_RASTER_PX / size_);
        TextImage painted = paint_text(TextLayout(text_, font, size_, flow), scale, paint);
        const Vec2 metres = Vec2{static_cast<float>(painted.image.width),
                                 static_cast<float>(painted.image.height)} *
                            (pixel_m_ / scale);

        DrawState state;
        state.blend = Blend::ALPHA;
        state.faces = Faces::BOTH;
        state.depth_test = !on_top_;
        state.unshaded = true;
        auto material = std::make_shared<Material>(Material::PLAIN, state);
        material->set("picture",
                      std::make_shared<Texture>(std::move(painted.image),
                                                TextureOptions{true, true, true, false}));
        set_mesh(make_quad(metres, material));
    }
    mesh()->surfaces[0].material->set_color(WHITE.with_alpha(opacity));
}
