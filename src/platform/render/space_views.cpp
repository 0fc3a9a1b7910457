/*
 * Draws the worlds of a tree's `SpaceView`s into textures, which the screen can then show like
 * other pictures. For a view that `take` lets through, `view_of` finds or makes the texture's GL
 * side, and `SpaceRenderer` draws into it through a framebuffer. The views hold their textures
 * weakly, so `draw` first throws out those whose texture is gone.
 */
#include "platform/render/space_views.h"

#include "platform/canvas/space_view.h"
#include "platform/tree/scene_tree.h"

SpaceViews::View& SpaceViews::view_of(const TextureRef& texture) {
    View& view = views_[texture->id()];
    if (!view.gl) {
        view.texture = texture;
        view.gl = GlTexture::make();
        glActiveTexture(GL_TEXTURE0);
        glBindTexture(GL_TEXTURE_2D, view.gl);
        // This storage can't change its size later, so a view of another size needs a new
        // `Texture` with an id of its own.
        glTexStorage2D(GL_TEXTURE_2D, 1, GL_RGBA8, texture->width(), texture->height());
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        view.framebuffer = GlFramebuffer::make();
        glBindFramebuffer(GL_FRAMEBUFFER, view.framebuffer);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, view.gl, 0);
        textures_.adopt(texture, view.gl);
    }
    return view;
}

void SpaceViews::draw(const SceneTree& tree) {
    std::erase_if(views_, [](const auto& entry) { return entry.second.texture.expired(); });
    for (Node* node : tree.group(SPACE_VIEWS)) {
        auto* source = as<SpaceView>(node);
        if (!source || !source->take())
            continue;
        const TextureRef& texture = source->texture();
        const ScenePicture::Output target{.framebuffer = view_of(texture).framebuffer,
                                          .width = texture->width(),
                                          .height = texture->height(),
                                          .upside_down = true,
                                          .clear = source->clear()};
        // Views that aren't live are left out here: what is kept of their worlds is forgotten
        // after each picture.
        if (both_ways && source->live() && !renderer_.only_counts)
            (void)both_ways->renew(renderer_, source->own_world(), target, tree.time());
        else
            renderer_.draw(source->own_world(), target, tree.time());
        textures_.redrawn(texture);
        if (!source->live())
            source->own_world().forget_drawn();  // a shop's cards would fill the memory
    }
}
