/*
 * Reads the list of wearable things once and finds their meshes in a shared model. The definitions
 * stay for the whole run, while the model can be requested and dropped by whoever offers a choice.
 */
#include "features/crow_wear/wearables.h"

#include <algorithm>

#include "platform/device/clock.h"
#include "platform/device/folders.h"
#include "platform/space/model_library.h"

namespace {

std::vector<Json> read_definitions() {
    const Json file = read_data("content/items/wearables.json");
    std::vector<Json> all;
    for (const Json& item : file["items"].items()) {
        // An entry without a text id, or with a slot the file does not list, is left out.
        if (!item["id"].is_text() || !file["slots"].contains(item["slot"].to_text()))
            continue;
        // A repeated id replaces the earlier entry but keeps its place in the list.
        const auto same = std::ranges::find(all, item["id"].to_text(),
                                            [](const Json& one) { return one["id"].to_text(); });
        if (same == all.end())
            all.push_back(item);
        else
            *same = item;
    }
    return all;
}

}  // namespace

const std::vector<Json>& Wearables::definitions() {
    // The list never changes after this, so the pointers that find() gives out stay valid.
    static const std::vector<Json> all = read_definitions();
    return all;
}

const Json* Wearables::find(const std::string& id) {
    for (const Json& item : definitions())
        if (item["id"].to_text() == id)
            return &item;
    return nullptr;
}

MeshRef Wearables::mesh(const std::string& name) {
    if (!models().exists(MODEL))
        return nullptr;
    const ModelRef model = models().get(MODEL);
    if (!model)
        return nullptr;
    for (const ModelNode& node : model->nodes)
        if (node.mesh >= 0 && node.skin >= 0 && node.name == name)
            return model->meshes[static_cast<std::size_t>(node.mesh)];
    return nullptr;
}

void Wearables::read_ahead() {
    models().request(MODEL);
    if (Clock::by_frames())  // a scripted run repeats exactly
        (void)models().get(MODEL);
}

bool Wearables::ready() {
    return models().ready(MODEL);
}

void Wearables::put_away() {
    models().drop(MODEL);
}
