#include "features/crow_wear/wearables.h"

#include <algorithm>

#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/space/model_library.h"

namespace {

constexpr const char* WEAR_MODEL = "assets/generated/crow_wear";

std::vector<Json> read_definitions() {
    std::string text;
    if (!Files().read(data_path("content/items/wearables.json"), text))
        return {};
    const Json file = Json::parse(text).value;
    std::vector<Json> all;
    for (const Json& item : file["items"].items()) {
        if (item["id"].is_text() && file["slots"].contains(item["slot"].to_text()))
            all.push_back(item);
    }
    return all;
}

}  // namespace

const std::vector<Json>& Wearables::definitions() {
    static const std::vector<Json> all = read_definitions();
    return all;
}

bool Wearables::has_mesh(const std::string& mesh) {
    if (!models().exists(WEAR_MODEL))
        return false;
    const ModelRef model = models().get(WEAR_MODEL);
    return model && std::ranges::any_of(model->nodes, [&](const auto& node) {
               return node.mesh >= 0 && node.name == mesh;
           });
}
