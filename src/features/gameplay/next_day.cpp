/*
 * Tells a new day from a short pause in a room that stays open. process counts the time since
 * somebody was last there and, after GONE_S, notes the session's end; the next press turns that
 * absence into a pending arrival if the date has changed, and a later process lets the crow arrive
 * once the player is free.
 */
#include "features/gameplay/next_day.h"

#include <utility>

#include "core/game_session.h"
#include "features/household/household.h"
#include "features/sparkle/companionship.h"
#include "features/talk_scenes/room_director.h"
#include "platform/tree/input_event.h"

void NextDay::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    there_at_ = now();
    hear_input();
}

std::int64_t NextDay::now() const {
    return gameplay_->session->clock.now_unix();
}

void NextDay::input(InputEvent& event) {
    if (!event.pressed)
        return;
    gameplay_->hushed = false;  // this touch is already answered aloud
    if (comes_back_)
        return;
    const GameClock& clock = gameplay_->session->clock;
    // The calendar decides, not the hours: 23:00 to 07:00 is a new day, 09:00 to 15:00 is not. It
    // needs the old there_at_, which is therefore renewed last.
    const bool next_day =
        date_text(clock.local_datetime_of(there_at_)) != date_text(clock.local_datetime());
    comes_back_ = std::exchange(gone_, false) && next_day &&
                  gameplay_->session->view("events").contains("onboarding_done");
    there_at_ = now();
}

void NextDay::process(double) {
    const bool together = gameplay_->in_focus();
    if (together && gameplay_->companionship->left_alone_s() <= 0.0)  // nobody works all night
        there_at_ = now();
    RoomDirector& director = *gameplay_->director;
    if (!gone_ && now() - there_at_ >= GONE_S) {
        gone_ = true;
        director.note_session_end();
    }
    const auto night = [this] {
        const int hour = gameplay_->session->clock.local_datetime().hour;
        // Night runs over midnight, hence the "or": 23 and 3 both count, 8 does not.
        return hour >= NIGHT || hour < MORNING;
    };
    gameplay_->hushed = gone_ && night();
    // Once they have seen to what they came for.
    if (comes_back_ && !together && !director.is_busy() &&
        (!director.user_free || director.user_free())) {
        comes_back_ = false;
        director.arrive();
    }
}

// Whoever had put it away is met by the talk itself.
void NextDay::notice(Notice what) {
    if (what == Notice::resumed) {
        there_at_ = now();
        gone_ = comes_back_ = false;
    }
}
