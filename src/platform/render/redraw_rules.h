#pragma once

#include <string>

// The rules by which a room that hardly moves asks for few pixels. A developer build can do without
// any of them, `--without=beats,outline`, and so shows what each one earns.
struct RedrawRules {
    bool eye = true;       // a camera that comes to rest stands still
    bool steps = true;     // a way of less than a quarter of a pixel is none
    bool joints = true;    // a figure's follow one by one, not all at once
    bool beats = true;     // what moves slowly moves on at common moments
    bool air = true;       // what sways by itself does so ten times a second
    bool lamps = true;     // one that creeps toward its strength is drawn in steps
    bool shadows = true;   // a shadow waits until it has moved by half a texel
    bool sight = true;     // the lamps know what the resting eye sees
    bool outline = true;   // what is near tells by its own shape, not by boxes, what has changed
    bool openings = true;  // from inside, the outdoors change only behind windows

    // Of this run. `problem` says what is wrong with its switch, or nothing.
    [[nodiscard]] static RedrawRules of_run();
    [[nodiscard]] static std::string problem();
};
