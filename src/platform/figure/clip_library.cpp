/*
 * Pairs the tracks of a model's clips with rig bones once, at construction, so that sampling needs
 * no lookup by node. Clip numbers are places in the list sorted by name, which `find` searches by
 * halves.
 */
#include "platform/figure/clip_library.h"

#include <algorithm>

ClipLibrary::ClipLibrary(ModelRef model, const Rig& rig) : model_(std::move(model)), rig_(&rig) {
    for (const Clip& clip : model_->clips) {
        Entry& entry = clips_.emplace_back(&clip);
        // Tracks of nodes that are no bones are dropped.
        for (const NodeTracks& tracks : clip.nodes)
            if (const int bone = rig.of_node(tracks.node); bone >= 0)
                entry.moves.push_back({bone, &tracks});
    }
    std::ranges::sort(clips_, {},
                      [](const Entry& e) -> std::string_view { return e.source->name; });
}

int ClipLibrary::find(std::string_view name) const {
    const auto by_name = [](const Entry& e) -> std::string_view { return e.source->name; };
    const auto found = std::ranges::lower_bound(clips_, name, {}, by_name);
    return found != clips_.end() && found->source->name == name
               ? static_cast<int>(found - clips_.begin())
               : -1;
}

void ClipLibrary::sample(int clip, float time, std::span<Pose> out) const {
    for (int bone = 0; bone < rig_->size(); ++bone)
        out[bone] = (*rig_)[bone].rest;
    // `out` needs room for the whole rig. Each pose already there serves as the rest, so a bone
    // with only rotation tracks keeps its position and scale.
    for (const Move& move : clips_[clip].moves)
        out[move.bone] = ::sample(*move.tracks, time, out[move.bone]);
}

Pose sample(const NodeTracks& tracks, float time, const Pose& rest) {
    return {.position = tracks.position.empty() ? rest.position : tracks.position.at(time),
            .rotation = tracks.rotation.empty() ? rest.rotation : tracks.rotation.at(time),
            .scale = tracks.scale.empty() ? rest.scale : tracks.scale.at(time)};
}
