#pragma once

struct Household;
struct PageSpace;

// One row for each photo that the player has picked and that could not be kept yet.
void list_pending_photos(PageSpace& page, Household& gameplay);
