#pragma once

// Which button and which display stands over the room, and when: one row each. A feature tells
// `WorldUi` what only it knows, and gives its controls to the row that they follow.
namespace room_hud {

// What happens in the room. Several things may at once.
enum Now : unsigned {
    COVERED = 1 << 0,    // a page, a talk or a question has the touches
    NOT_MET = 1 << 1,    // the player does not know the crow yet
    MEETING = 1 << 2,    // or is just getting to know it
    PUT_AWAY = 1 << 3,   // a tap on the empty room has hidden the buttons
    MOVING = 1 << 4,     // a thing is in the player's hand
    EDITING = 1 << 5,    // the whole room is being arranged
    CLOSE_UP = 1 << 6,   // a thing fills the view
    AT_WINDOW = 1 << 7,  // or the window does
    FOLLOWING = 1 << 8,  // the camera is with the crow
    FOCUS = 1 << 9,      // a quiet hour runs
    PLAYING = 1 << 10,   // a game with the crow
    WATERING = 1 << 11,
    TALKING = 1 << 12,
    LISTENING = 1 << 13,   // the camera has turned to the crow that talks
    BARE = 1 << 14,        // a tap has left nothing over the view but the time
    AT_PLANTER = 1 << 15,  // its close-up
    NO_SHUTTER = 1 << 16,  // a quiet hour goes without
    FOCUS_SOON = 1 << 17,  // it has been asked for, and the crow is getting ready
};

enum class Piece {
    MENU,
    BOTTOM_ROW,  // record, shop, focus
    ACTIVITIES,
    STONES,
    CLOSE_UP_ICONS,
    PLANTER_HELP,
    END_VIEW,
    TIMER,
    HOLD_TO_END,
    SHUTTER,
    FREE_VIEW,  // to look about while the camera is with the crow
    EDIT_BAR,
};

struct Rule {
    Piece piece;
    unsigned needs = 0, never = 0;
};

inline constexpr unsigned NEVER = COVERED | NOT_MET | MOVING;
inline constexpr unsigned ELSEWHERE = NEVER | MEETING | PUT_AWAY | EDITING | CLOSE_UP | AT_WINDOW |
                                      FOLLOWING | LISTENING | FOCUS | FOCUS_SOON;
inline constexpr unsigned WITH_CROW = NEVER | FOCUS | FOCUS_SOON | TALKING | PLAYING;

// A piece with several rows shows when one of them allows it.
inline constexpr Rule RULES[]{
    {.piece = Piece::MENU, .never = ELSEWHERE | PLAYING},
    {.piece = Piece::BOTTOM_ROW, .never = ELSEWHERE},
    {.piece = Piece::ACTIVITIES, .never = ELSEWHERE | PLAYING},
    {.piece = Piece::STONES, .never = NEVER | PUT_AWAY | EDITING | FOLLOWING | FOCUS},
    {.piece = Piece::CLOSE_UP_ICONS, .needs = CLOSE_UP, .never = NOT_MET | FOLLOWING | WATERING},
    {.piece = Piece::CLOSE_UP_ICONS,
     .needs = AT_WINDOW,
     .never = NOT_MET | FOLLOWING | WATERING | FOCUS},
    {.piece = Piece::PLANTER_HELP, .needs = AT_PLANTER, .never = NEVER | FOLLOWING | WATERING},
    {.piece = Piece::END_VIEW, .needs = FOLLOWING, .never = NEVER | MEETING | FOCUS_SOON},
    {.piece = Piece::END_VIEW, .needs = PLAYING, .never = NEVER | CLOSE_UP | AT_WINDOW},
    {.piece = Piece::TIMER, .needs = FOCUS, .never = NEVER | FOLLOWING | CLOSE_UP},
    {.piece = Piece::HOLD_TO_END, .needs = FOCUS, .never = NEVER | FOLLOWING | CLOSE_UP},
    {.piece = Piece::SHUTTER,
     .needs = FOCUS,
     .never = NEVER | FOLLOWING | CLOSE_UP | BARE | NO_SHUTTER},
    {.piece = Piece::SHUTTER, .needs = FOLLOWING, .never = WITH_CROW},
    {.piece = Piece::FREE_VIEW, .needs = FOLLOWING, .never = WITH_CROW},
    {.piece = Piece::EDIT_BAR, .needs = EDITING},
};

constexpr bool shows(Piece piece, unsigned now) {
    for (const Rule& rule : RULES)
        if (rule.piece == piece && (now & rule.needs) == rule.needs && !(now & rule.never))
            return true;
    return false;
}

}  // namespace room_hud
