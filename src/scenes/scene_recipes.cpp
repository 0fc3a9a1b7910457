/*
 * Keeps the table of scenes that can be opened by a path, and loads their models ahead.
 * make_scene() builds a scene at once; SceneLoad::request() first asks for the models, and state()
 * and progress() then count how many are ready. Nothing reports back to SceneLoad: each question
 * counts anew.
 */
#include "scenes/scene_recipes.h"

#include <algorithm>
#include <array>

#include "features/audio/tea_audio.h"
#include "features/record_player/record_preview.h"
#include "features/tea/tea_play.h"
#include "platform/base/log.h"
#include "platform/device/clock.h"
#include "platform/space/environment.h"
#include "platform/space/model_library.h"
#include "scenes/boot_loader.h"
#include "scenes/main_scene.h"
#include "ui/model_picture.h"

namespace {

std::unique_ptr<Node> make_boot() {
    return std::make_unique<BootLoader>();
}

void add_warm_day(Node& scene) {
    // Has to come first: the next line uses the environment node below the scene without testing
    // for null.
    add_plain_day(scene, {.ambient = 0.85f, .down_deg = 50.0f, .aside_deg = 35.0f});
    scene.first_below<EnvironmentNode>()->environment.background = Color::hex(0xE9D9BF);
}

std::unique_ptr<Node> make_tea_play() {
    auto scene = std::make_unique<TeaPlay>();
    add_warm_day(*scene);
    scene->make<TeaAudio>("TeaAudio").bind(scene->signals(), nullptr);
    return scene;
}

std::unique_ptr<Node> make_record_preview() {
    auto scene = std::make_unique<RecordPreview>();
    add_warm_day(*scene);
    return scene;
}

// Paths have to be unique, since the search takes the first match. A recipe without models counts
// as loaded right after its request.
constexpr std::array SCENES{
    SceneRecipe{.path = "scenes/boot", .make = make_boot},
    SceneRecipe{.path = "scenes/main", .make = make_main_scene, .models = main_scene_models},
    SceneRecipe{.path = "scenes/tea_play", .make = make_tea_play},
    SceneRecipe{.path = "features/non_crow_assets/record_player_01/preview",
                .make = make_record_preview},
};

}  // namespace

const SceneRecipe* find_scene(std::string_view path) {
    const auto found = std::ranges::find(SCENES, path, &SceneRecipe::path);
    return found == SCENES.end() ? nullptr : &*found;
}

// Null has two causes: an unknown path, which is logged here, or a recipe that could not build its
// scene.
std::unique_ptr<Node> make_scene(std::string_view path) {
    const SceneRecipe* recipe = find_scene(path);
    if (!recipe)
        log_error("There is no scene " + std::string(path));
    return recipe ? recipe->make() : nullptr;
}

bool SceneLoad::request(std::string_view path) {
    const SceneRecipe* recipe = find_scene(path);
    if (!recipe)
        return false;
    // Replaces the list of an earlier request. An unknown path returns before this and leaves list
    // and state as they were.
    models_ = recipe->models ? recipe->models() : std::vector<std::string>();
    for (const std::string& model : models_)
        models().request(model);
    state_ = State::LOADING;
    if (Clock::by_frames()) {  // a scripted run repeats exactly: loading takes no time of its own
        for (const std::string& model : models_)
            models().get(model);
    }
    return true;
}

SceneLoad::State SceneLoad::state() const {
    // Before a request this gives IDLE, although progress() says 1 for an empty list.
    if (state_ != State::LOADING)
        return state_;
    return progress() >= 1.0f ? State::LOADED : State::LOADING;
}

float SceneLoad::progress() const {
    if (models_.empty())
        return 1.0f;
    // Three of four models ready give 0.75. The division is by at least one, as the empty list has
    // returned above.
    const auto ready = std::ranges::count_if(
        models_, [](const std::string& model) { return models().ready(model); });
    return static_cast<float>(ready) / static_cast<float>(models_.size());
}
