#pragma once

struct Household;
class RoomDirector;

// Gives the crow its words: makes the room's director and lets the crow's body, the camera and the
// profile take part in the talk.
RoomDirector& add_dialogue(Household& gameplay);
