#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "features/play/play_toy.h"

struct Household;
class ToyInput;
class ToyWatcher;

// Knows the toys of the room: sets them up, hands taps to them, and stops them when something
// covers the room.
class PlayToys final : public Node {
public:
    static constexpr const char* NODE = "PlayToys";
    static constexpr const char* GROUP = "play_toys";

    void bind(Household& gameplay);

    [[nodiscard]] const std::vector<Ref<PlayToy>>& toys() const { return toys_; }
    [[nodiscard]] PlayToy* toy(std::string_view id) const;
    [[nodiscard]] PlayToy* of_target(std::string_view target_id) const;

    void cancel_all(PlayToy::Reason reason);

    // Toys that the room does not have: developers bring them. One that was brought stays hidden
    // until it is given a place.
    struct Spare {
        std::string_view id, name;
        float pitch_deg, wide_m;  // of the close-up
    };
    static const std::vector<Spare>& spare();
    PlayToy* bring(std::string_view id);

    Signal<PlayToy&> toy_ready;  // for one that came later

    ToyInput* input = nullptr;
    ToyWatcher* watcher = nullptr;

private:
    void add(PlayToy& toy, std::string_view target_id);

    struct Target {
        std::string id;
        Ref<PlayToy> toy;
    };
    Household* gameplay_ = nullptr;
    std::vector<Ref<PlayToy>> toys_;
    std::vector<Target> targets_;
};
