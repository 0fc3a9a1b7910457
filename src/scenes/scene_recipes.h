#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/tree/node.h"

// A scene that is opened by its path, as "scenes/main".
struct SceneRecipe {
    const char* path;
    // Builds it; null when that is impossible, with the reason in the log.
    std::unique_ptr<Node> (*make)();
    // The models that it will ask for, so that they can be read ahead. None: it is light.
    std::vector<std::string> (*models)() = nullptr;
};

[[nodiscard]] const SceneRecipe* find_scene(std::string_view path);
[[nodiscard]] std::unique_ptr<Node> make_scene(std::string_view path);

// Reads on worker threads what a scene needs, so that making it afterwards is quick.
class SceneLoad {
public:
    enum class State { IDLE, LOADING, LOADED, FAILED };

    bool request(std::string_view path);  // false: there is no such scene
    [[nodiscard]] State state() const;
    [[nodiscard]] float progress() const;  // 0 to 1

private:
    std::vector<std::string> models_;
    State state_ = State::IDLE;
};
