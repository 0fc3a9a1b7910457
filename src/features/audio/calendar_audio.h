#pragma once

#include "features/audio/effect_sounds.h"
#include "features/room_set/calendar_sounds.h"

// A page curls, and tears a moment later. Who tears again at once hears both curls and one tear.
class CalendarAudio final : public EffectSounds, public CalendarSounds {
public:
    using EffectSounds::EffectSounds;

    void bind(Node* gameplay);

    void on_tear(float strength) override;
    void on_tug() override;

private:
    Ticket tear_;
};
