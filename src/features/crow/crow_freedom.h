#pragma once

// Whether the crow may be asked for something now: `CrowBehavior::free_for(wish)`, and `why_not`
// says what is in the way; the developers' page 乌鸦日常 shows it. A new reason to be busy is a row
// of CrowNow, a new thing to ask of it a row of CrowRules.

enum class CrowWish {
    OWN_LIFE,      // whatever it likes: small things, glances, going somewhere
    GO,            // begin something of its own that takes it elsewhere
    WAKE,          // end a nap of its own
    TURN,          // stand so that it reads well
    GESTURE,       // a small movement beside its words
    REMARK,        // a word in passing
    FACE_PLAYER,   // turn its body to whoever speaks to it
    SHOW_ITSELF,   // to the camera that comes for a talk
    ANSWER_TOUCH,  // a clip that answers a tap
    WATCH,         // look at something that happens in the room, for a moment
    MUSIC,         // listen and dance
    PLAY,          // with a toy, or watch one
    CHEER,         // be glad of something
    WORK,          // go on with what it does in a quiet hour
    NEST,          // settle in it, or leave it
    BE_FOLLOWED,   // have the view come after it that nobody turns
};

enum class CrowNow : unsigned {
    // what it does
    MOVES = 1 << 0,  // also held by a feature that poses it
    SITS = 1 << 1,
    LIES = 1 << 2,
    SLEEPS = 1 << 3,
    RISES = 1 << 4,  // wakes or stands up
    ACTS = 1 << 5,   // plays anything but a calm clip or a talking gesture
    PETTED = 1 << 6,
    CARRIED = 1 << 7,
    TOUCHED = 1 << 8,  // answers a finger
    // who has it
    STAGED = 1 << 9,    // a feature plays a scene with it
    WATCHES = 1 << 10,  // it was given something to look at
    IN_NEST = 1 << 11,
    FOCUS = 1 << 12,         // somebody works here
    FOCUS_BEGINS = 1 << 13,  // and it has not found its place yet
    // what goes on around it
    TALKS = 1 << 14,
    PLACING = 1 << 15,    // the player moves furniture
    COVERED = 1 << 16,    // a page lies over the room
    ELSEWHERE = 1 << 17,  // the view is at something else
    AWAY = 1 << 18,       // it is hidden, or the app is
    OFF = 1 << 19,        // its own life is switched off, or has not begun
};

// For developers.
[[nodiscard]] const char* name_of(CrowWish wish);
[[nodiscard]] const char* name_of(CrowNow what);

constexpr CrowNow operator|(CrowNow a, CrowNow b) {
    return static_cast<CrowNow>(static_cast<unsigned>(a) | static_cast<unsigned>(b));
}

struct CrowRules {
    using enum CrowNow;
    struct Row {
        CrowWish wish;
        CrowNow never_while;
    };
    static constexpr CrowNow NOT_ITS_OWN = RISES | PETTED | CARRIED | TOUCHED | STAGED | WATCHES |
                                           FOCUS_BEGINS | TALKS | PLACING | COVERED | ELSEWHERE |
                                           AWAY | OFF;
    static constexpr CrowNow NO_LIFE = NOT_ITS_OWN | IN_NEST;
    static constexpr Row ROWS[]{
        {CrowWish::OWN_LIFE, NO_LIFE},
        {CrowWish::WAKE, NOT_ITS_OWN},
        {CrowWish::GO, NO_LIFE | MOVES | SLEEPS},
        {CrowWish::TURN, NO_LIFE | MOVES | FOCUS},
        {CrowWish::GESTURE, MOVES | SLEEPS | LIES | RISES | ACTS | PETTED | CARRIED},
        {CrowWish::REMARK, MOVES | SLEEPS | LIES | RISES | CARRIED},
        {CrowWish::FACE_PLAYER, MOVES | SITS | SLEEPS | LIES | PETTED},
        {CrowWish::SHOW_ITSELF, SLEEPS | PETTED | CARRIED},
        {CrowWish::ANSWER_TOUCH, MOVES | SITS | SLEEPS | LIES | RISES | CARRIED | STAGED | WATCHES |
                                     IN_NEST | FOCUS | TALKS | PLACING | AWAY},
        {CrowWish::WATCH, MOVES | SLEEPS | LIES | RISES | PETTED | CARRIED | TOUCHED | STAGED |
                              IN_NEST | FOCUS_BEGINS | TALKS | AWAY},
        {CrowWish::MUSIC, SLEEPS | RISES | PETTED | CARRIED | STAGED | WATCHES | FOCUS | TALKS |
                              PLACING | COVERED | AWAY},
        {CrowWish::PLAY, SLEEPS | RISES | PETTED | CARRIED | STAGED | WATCHES | FOCUS | TALKS |
                             PLACING | COVERED | AWAY},
        {CrowWish::CHEER, MOVES | SLEEPS | PETTED | CARRIED},
        {CrowWish::WORK, PETTED | CARRIED | TALKS | PLACING | COVERED},
        {CrowWish::NEST, TALKS | PLACING | COVERED},
        {CrowWish::BE_FOLLOWED,
         PETTED | CARRIED | TOUCHED | STAGED | FOCUS | PLACING | ELSEWHERE | AWAY | OFF},
    };
};
