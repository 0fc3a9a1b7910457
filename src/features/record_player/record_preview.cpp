/*
 * Sets the turntable model up with its catalog and a camera, and can photograph the scene without
 * anyone at hand. The constructor builds the nodes, entered() aims the camera, and capture() then
 * ends the app with an exit code that tells whether the picture was saved.
 */
#include "features/record_player/record_preview.h"

#include "features/record_player/record_visual.h"
#include "platform/base/log.h"
#include "platform/device/arguments.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/space/camera.h"
#include "platform/space/model_node.h"
#include "platform/space/picture_taker.h"
#include "platform/tree/scene_tree.h"

RecordPreview::RecordPreview() : SpaceNode("RecordPreview") {
    auto& model =
        static_cast<SpaceNode&>(add(make_model("assets/generated/props/record_player_01")));
    auto& visual = add(std::make_unique<RecordVisual>());
    visual.setup(model, catalog_);
    visual.set_selected_style(catalog_.styles.empty() ? "" : catalog_.styles.front().id);
    make<Camera>("Camera").set_position({0.0f, 0.75f, 1.25f});
}

void RecordPreview::entered() {
    auto& camera = *find<Camera>("Camera");
    camera.look_at({0.0f, 0.151f, 0.0f});
    camera.make_current();
    if (arguments().has("--capture-preview"))
        start(capture());
}

Sequence RecordPreview::capture() {
    // The scene gets six frames before its picture is taken.
    co_await frames(6);
    const std::string folder = join_path(data_folder(), "../qa/non_crow_assets/record_player_01");
    PictureTaker* const taker = picture_taker();
    // The chain stops at the first failure, so nothing is rendered without a picture taker or a
    // folder to write to.
    const bool saved = taker && Files().make_folder(folder).ok &&
                       save_png(taker->take(*tree()), join_path(folder, "standalone.png"));
    if (!saved)
        log_error("The preview could not be saved in " + folder);
    tree()->quit(saved ? 0 : 1);
}
