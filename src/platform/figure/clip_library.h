#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "platform/figure/rig.h"

// The clips of one model, fitted to the bones of its rig. A bone that a clip does not move stands
// at rest in it.
class ClipLibrary {
public:
    ClipLibrary(ModelRef model, const Rig& rig);  // keeps both

    [[nodiscard]] int find(std::string_view name) const;  // -1: no such clip
    [[nodiscard]] bool has(std::string_view name) const { return find(name) >= 0; }
    [[nodiscard]] const std::string& name(int clip) const { return clips_[clip].source->name; }
    [[nodiscard]] float seconds(int clip) const { return clips_[clip].source->length; }

    [[nodiscard]] bool loops(int clip) const { return clips_[clip].loops; }
    void set_loops(int clip, bool loops) { clips_[clip].loops = loops; }

    struct Move {
        int bone;
        const NodeTracks* tracks;
    };
    [[nodiscard]] std::span<const Move> moves(int clip) const { return clips_[clip].moves; }
    [[nodiscard]] const Rig& rig() const { return *rig_; }

    // Fills one pose for every bone.
    void sample(int clip, float time, std::span<Pose> out) const;

private:
    struct Entry {
        const Clip* source;
        bool loops = false;
        std::vector<Move> moves;
    };
    ModelRef model_;
    const Rig* rig_;
    std::vector<Entry> clips_;  // by name
};

// Where the tracks put a bone that stands at `rest` without them.
Pose sample(const NodeTracks& tracks, float time, const Pose& rest);
