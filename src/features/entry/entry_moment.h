#pragma once

enum class EntryState {
    INACTIVE,  // this run has no arrival
    LOADING,   // the room is not ready

    // The first meeting.
    LAUNCH_TO_DARK,
    DARK,
    DARK_CONVERSATION,
    APPEARING,  // the box comes near
    BOX_IDLE,   // it waits for the player's hand
    SNAP_BACK,  // the hand let go too early
    OPENING,
    PORTAL,   // through the tin's mouth
    PUSH_IN,  // toward the crow
    // Instead of the last two: light floods out and fades into the room.
    LIGHT_FILL,
    ALL_WHITE,
    REVEAL,
    GREETING_PAUSE,
    SAVE_FAILED,

    RETURNING,  // every later time
    HANDED_TO_DIALOGUE,
};

// All that the picture of the arrival depends on.
struct EntryMoment {
    EntryState state = EntryState::INACTIVE;
    float state_s = 0.0f;         // in this state
    float elapsed_s = 0.0f;       // of the whole arrival
    float since_rattle_s = 9.0f;  // the box shakes when somebody speaks in it
    float near = 0.0f;            // 0: the box is far, 1: within reach
    float opening = 0.0f;         // of the lid, 0 to 1
    bool reduced_motion = false;
};

struct EntryTimes {  // seconds
    float launch = 0.6f, dark = 0.3f, box_fade = 1.2f, appearing = 1.8f, coming = 1.4f;
    float hint = 3.0f, snap_back = 0.3f, greeting = 0.4f, white = 0.25f;

    // These are shorter for players who want little motion.
    float opening = 1.0f, portal = 2.2f, push = 2.6f, fill = 1.1f, reveal = 1.2f;

    static constexpr EntryTimes of(bool reduced_motion) {
        EntryTimes times;
        if (reduced_motion) {
            times.opening = times.fill = 0.3f;
            times.portal = times.reveal = 0.6f;
            times.push = 0.4f;
        }
        return times;
    }
};
