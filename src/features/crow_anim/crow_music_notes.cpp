/*
 * Sends up small text notes beside the crow at uneven intervals while active. process() counts the
 * time to the next note, lets emit_note() create it, then ages all notes and has place() set their
 * position and opacity from their age. Switching off only stops new notes; those in the air finish
 * their flight.
 */
#include "features/crow_anim/crow_music_notes.h"

#include <cmath>

#include "platform/base/numbers.h"

namespace {

constexpr float TEXT_SIZE = 64.0f;
constexpr float RIM = 5.0f;  // light, or they are lost on dark wood and feathers
const Color CREAM{0.98f, 0.94f, 0.85f};
constexpr const char* GLYPHS[] = {"♪", "♫"};

}  // namespace

void CrowMusicNotes::set_active(bool on) {
    // The first note comes with the next frame after switching on. Repeating true while active
    // leaves the running interval alone.
    if (on && !active_)
        gap_s_ = 0.0f;
    active_ = on;
}

void CrowMusicNotes::process(double dt) {
    const auto seconds = static_cast<float>(dt);
    if (active_ && (timer_s_ += seconds) >= gap_s_) {
        timer_s_ = 0.0f;
        gap_s_ = settings_.spawn_interval_s * random_.range(0.75f, 1.25f);
        emit_note();
    }
    std::erase_if(notes_, [&](Note& note) {
        note.age_s += seconds;
        // The text can vanish before its time is up; then just the entry is dropped.
        if (!note.text)
            return true;
        if (note.age_s >= settings_.lifespan_s) {
            note.text->free_later();
            return true;
        }
        place(note);
        return false;
    });
}

void CrowMusicNotes::emit_note() {
    const Transform& here = global_transform();
    // The length of the up axis is the crow's scale, by which all lengths are multiplied.
    const float crow = here.basis.y.length();
    auto& text = make<WorldText>("Note");
    // Start and side are kept in the world, so a note does not follow a crow that walks on.
    text.set_top_level(true);
    text.set_text(random_.pick(GLYPHS));
    text.set_font_size(TEXT_SIZE);
    text.set_pixel_size(settings_.note_height_m * crow * random_.range(0.85f, 1.05f) / TEXT_SIZE);
    text.set_color(settings_.color.with_alpha(0.0f));
    text.set_outline(RIM, CREAM.with_alpha(0.0f));
    text.set_faces_camera(true);
    notes_.push_back({.text = &text,
                      .age_s = 0.0f,
                      .start = here * settings_.origin,
                      .side = here.basis.x.normalized(),
                      .crow = crow,
                      .drift_m = random_.range(-0.025f, 0.025f),
                      .sway_m = random_.range(0.006f, 0.012f)});
}

void CrowMusicNotes::place(const Note& note) const {
    const float t = note.age_s / settings_.lifespan_s;
    // Rises to 0.85 over the first fifth, then falls evenly: 0.425 at t = 0.1, 0.85 at 0.2, 0.425
    // at 0.6 and 0 at 1.
    const float alpha = 0.85f * (t < 0.2f ? t / 0.2f : 1.0f - (t - 0.2f) / 0.8f);
    note.text->set_color(settings_.color.with_alpha(alpha));
    note.text->set_outline(RIM, CREAM.with_alpha(alpha));
    const float aside = note.drift_m * t + std::sin(TAU * t) * note.sway_m;
    note.text->set_global_position(note.start +
                                   (note.side * aside + UP * (settings_.rise_m * t)) * note.crow);
}
