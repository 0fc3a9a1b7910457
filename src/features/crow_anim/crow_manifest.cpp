/*
 * Turns the JSON description of the crow's clips into a CrowManifest and answers questions about
 * it. load reads the file and hands it to from, which builds each clip with clip_from, copies the
 * tables of names and ends with the body's tuning from runtime_from. Lookups by id go through
 * places_, which holds positions in clips, so clips must not be reordered or shortened afterwards.
 */
#include "features/crow_anim/crow_manifest.h"

#include <algorithm>

#include "platform/base/json_values.h"
#include "platform/device/folders.h"

namespace {

// Keeps "not given" apart from 0: a fade_out of 0 is a value, a missing one is nullopt.
std::optional<float> number(const Json& value) {
    return value.is_number() ? std::optional(value.to_float()) : std::nullopt;
}

std::vector<CrowClip::Event> events(const Json& table) {
    std::vector<CrowClip::Event> all;
    for (const auto& [name, frames] : table.entries()) {
        // An event is written as one frame or as a list of them. The reference holds only until
        // the next emplace_back, which may move the vector.
        CrowClip::Event& event = all.emplace_back(CrowClip::Event{name, {}});
        if (frames.is_number())
            event.frames.push_back(static_cast<int>(frames.to_int()));
        for (const Json& frame : frames.items())
            event.frames.push_back(static_cast<int>(frame.to_int()));
    }
    return all;
}

template <typename Value>
Value one_of(const std::map<std::string_view, Value>& names, const Json& name) {
    // An unknown or missing name gives the enumerator with value 0, STANDS or ACTS. Neither is in
    // the tables, so each has to stay first in its enum.
    const auto found = names.find(name.to_text());
    return found == names.end() ? Value{} : found->second;
}

CrowClip::Pose pose(const Json& name) {
    using enum CrowClip::Pose;
    return one_of<CrowClip::Pose>({{"sits", SITS},
                                   {"lies", LIES},
                                   {"nods_off", NODS_OFF},
                                   {"sleeps", SLEEPS},
                                   {"rises", RISES}},
                                  name);
}

CrowClip::Manner manner(const Json& name) {
    using enum CrowClip::Manner;
    return one_of<CrowClip::Manner>({{"calm", CALM}, {"talks", TALKS}, {"petted", PETTED}}, name);
}

CrowClip clip_from(const std::string& id, const Json& row) {
    // Designated initializers have to keep the order in which CrowClip declares its fields; a new
    // field goes in at the same place in both.
    CrowClip clip{.id = id,
                  .seconds = row["seconds"].to_float(),
                  .loop = row["loop"].to_bool(),
                  .layer = row["layer"].to_text("base"),
                  .bones = to_texts(row["bones"]),
                  .next = row["next"].to_text(),
                  .pose = pose(row["pose"]),
                  .manner = manner(row["manner"]),
                  .rise = row["rise"].to_text(),
                  .leave_by = row["leave_by"].to_text(),
                  .peek = row["peek"].to_text(),
                  .soft = row["soft"].to_bool(),
                  .one_sided = row["side"].to_text() == "left",
                  .fade_out_s = number(row["fade_out"]),
                  .look_weight = row["look_weight"].to_float(1.0f),
                  .breath_rate = number(row["breath_rate"]),
                  .events = events(row["events"]),
                  .inserts = to_texts(row["inserts"]),
                  .always_closed = row["eyes_closed"].is_text(),
                  .eyes_expression = row["eyes_expression"].to_text("smile"),
                  .blush = row["blush"].to_bool(),
                  .music_notes = row["music_notes"].to_bool(),
                  .tears = row["tears"].to_text(),
                  .forward_m = row["travel"]["forward_m"].to_float(),
                  .speed_mps = row["speed_mps"].to_float(),
                  .stride_m = row["stride_m"].to_float(0.22f),
                  .max_distance_m = row["max_distance_m"].to_float(),
                  .max_height_m = row["max_height_m"].to_float()};
    // Anything but a pair leaves the 8 to 25 seconds of the header.
    if (const Json& every = row["insert_every"]; every.size() == 2)
        clip.insert_every = {every[0].to_float(), every[1].to_float()};
    for (const Json& key : row["look_keys"].items())
        clip.look_keys.push_back({key[0].to_float(), key[1].to_float()});
    // The same key has two forms: a text closes the eyes for the whole clip, which always_closed
    // has caught above, and a list gives spans of from and to.
    for (const Json& span : row["eyes_closed"].items())
        clip.eyes_closed.push_back({span[0].to_float(), span[1].to_float()});
    // Four numbers a step: from, to, forward, right.
    for (const Json& step : row["step_travel"].items())
        clip.step_travel.push_back(
            {step[0].to_float(), step[1].to_float(), step[2].to_float(), step[3].to_float()});
    return clip;
}

CrowManifest::Runtime runtime_from(const Json& row) {
    CrowManifest::Runtime runtime;
    // Stays empty unless all three coordinates are there.
    if (const Json& tip = row["beak_tip_rest"]; tip.size() == 3)
        runtime.beak_tip_rest = Vec3{tip[0].to_float(), tip[1].to_float(), tip[2].to_float()};
    // The fallback is the value already in runtime, so the defaults are written only in the
    // header.
    runtime.look_yaw_deg = row["look_yaw_deg"].to_float(runtime.look_yaw_deg);
    runtime.look_pitch_deg = row["look_pitch_deg"].to_float(runtime.look_pitch_deg);

    // pupil_max_deg decides which pupils get limits at all; the tables by direction only refine
    // them. With 3 for "L" there and 2 for "L" in pupil_max_up_deg, the left pupil gets 2 up and 3
    // the other ways. A side without an entry here stays empty, whatever the other tables say.
    for (const auto& [side, most] : row["pupil_max_deg"].entries()) {
        const auto limit = [&](const char* way) {
            return row[way][side].to_float(most.to_float());
        };
        runtime.pupils[side == "L" ? 0 : 1] = {
            limit("pupil_max_up_deg"), limit("pupil_max_down_deg"), limit("pupil_max_front_deg"),
            limit("pupil_max_back_deg")};
    }
    for (const auto& [bone, share] : row["neck"].entries())
        runtime.neck[bone] = share.to_float();
    runtime.neck_front = row["neck_front"].to_float(runtime.neck_front);
    runtime.signature_tilt_deg = row["signature_tilt_deg"].to_float(runtime.signature_tilt_deg);
    runtime.tilt_deg = row["tilt_deg"].to_float(runtime.tilt_deg);

    const Json& viewer = row["face_viewer"];
    runtime.side_offset_deg = viewer["side_offset_deg"].to_float(runtime.side_offset_deg);
    runtime.side_tilt_deg = viewer["side_tilt_deg"].to_float(runtime.side_tilt_deg);
    runtime.body_share = viewer["body_share"].to_float(runtime.body_share);
    return runtime;
}

}  // namespace

const CrowClip::Event* CrowClip::event(std::string_view name) const {
    // The first event of that name wins. The pointer leads into this clip's own vector and lasts
    // only as long as that is left unchanged.
    const auto found = std::ranges::find(events, name, &Event::name);
    return found == events.end() ? nullptr : &*found;
}

bool CrowClip::closes_eyes_at(float position_s) const {
    // The end of a span is open: one from 1.0 to 1.2 closes the eyes at 1.0 and has them open
    // again at 1.2.
    return always_closed || std::ranges::any_of(eyes_closed, [&](const Span& span) {
               return position_s >= span.from_s && position_s < span.to_s;
           });
}

const CrowClip* CrowManifest::clip(std::string_view id) const {
    // The table's std::less<> lets a string_view be looked up without building a string. The
    // pointer returned is good until clips changes.
    const auto found = places_.find(id);
    return found == places_.end() ? nullptr : &clips[found->second];
}

float CrowManifest::seconds(std::string_view id) const {
    const CrowClip* found = clip(id);
    return found ? found->seconds : 0.0f;
}

CrowManifest CrowManifest::from(const Json& file) {
    CrowManifest manifest;
    // At least 1, because event_seconds divides by it: at 24, frame 48 is at 2 seconds.
    manifest.fps = std::max(file["fps"].to_float(24.0f), 1.0f);
    for (const auto& [id, row] : file["clips"].entries()) {
        // The size before the push is the position the clip is about to get, so this line has to
        // come first.
        manifest.places_[id] = manifest.clips.size();
        manifest.clips.push_back(clip_from(id, row));
    }
    // The ids in these tables are taken as they stand and not compared with the clips; clip
    // returns null for one that names none.
    for (const auto& [action, clip] : file["dialogue_actions"].entries())
        manifest.dialogue_actions[action] = clip.to_text();
    for (const auto& [action, clips] : file["sequences"].entries())
        manifest.sequences[action] = to_texts(clips);
    for (const auto& [clip, clips] : file["variants"].entries())
        manifest.variants[clip] = to_texts(clips);
    for (const auto& [word, action] : file["cue_words"].entries())
        manifest.cue_words[word] = action.to_text();
    manifest.runtime = runtime_from(file["runtime"]);
    return manifest;
}

CrowManifest CrowManifest::load() {
    return from(read_data(FILE));
}
