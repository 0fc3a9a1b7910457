#pragma once

#include <string>

struct Household;

// What hangs on the cork board, close enough to read.
struct BoardCard {
    std::string date, words;
    std::string photo_id, record_id;  // of the player's own
};
// Until a press beside it, or until the player turns away from the board.
void show_board_card(Household& gameplay, const BoardCard& card);
