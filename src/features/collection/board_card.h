#pragma once

#include <string>

class Gameplay;

// What hangs on the cork board, close enough to read.
struct BoardCard {
    std::string date, words;
    std::string photo_id, record_id;  // of the player's own
};
// Until a press beside it, or until the player turns away from the board.
void show_board_card(Gameplay& gameplay, const BoardCard& card);
