#pragma once

#include <vector>

#include "platform/base/random.h"
#include "platform/canvas/world_text.h"

struct CrowMusicNotesSettings {
    float spawn_interval_s = 0.9f;
    float lifespan_s = 2.2f;
    Vec3 origin{0.15f, 0.38f, 0.03f};  // beside the head
    float rise_m = 0.14f;
    float note_height_m = 0.075f;
    Color color{0.227f, 0.227f, 0.227f};
};

// Notes that float up beside the crow while it hears music. Lengths are those of a crow of scale 1.
class CrowMusicNotes final : public SpaceNode {
public:
    explicit CrowMusicNotes(const CrowMusicNotesSettings& settings = {}) : settings_(settings) {}

    void set_active(bool on);
    [[nodiscard]] bool active() const { return active_; }

    void process(double dt) override;

private:
    struct Note {
        Ref<WorldText> text;
        float age_s;
        Vec3 start, side;  // in the world
        float crow, drift_m, sway_m;
    };
    void emit_note();
    void place(const Note& note) const;

    CrowMusicNotesSettings settings_;
    bool active_ = false;
    float timer_s_ = 0.0f, gap_s_ = 0.0f;
    std::vector<Note> notes_;
    Random random_;
};
