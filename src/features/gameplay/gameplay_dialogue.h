#pragma once

class Gameplay;
class WorldDialogueAdapter;

// Gives the crow its words: makes the room's director and lets the crow's body, the camera and the
// profile take part in the talk.
WorldDialogueAdapter& add_dialogue(Gameplay& gameplay);
