#pragma once

#include <string>
#include <utility>

#include "platform/base/vec.h"

// The screen, in three units: pixels; points, which are as large to the eye on every device; and
// content units, in which everything on the screen is laid out.
struct Screen {
    struct Edges {
        float left = 0.0f, top = 0.0f, right = 0.0f, bottom = 0.0f;
    };

    Vec2 window{1280.0f, 720.0f};  // pixels
    Vec2 content;  // the least room the layout wants; the longer side gets more. Zero: the window
    float scale = 1.0f;  // pixels a point
    float dpi = 96.0f;
    float text_scale = 1.0f;       // how much larger than usual the player has the system write
    Edges unsafe;                  // pixels under a notch, rounded corners or the home bar
    float keyboard_height = 0.0f;  // pixels that the on-screen keyboard covers
    bool visible = true;           // false in a headless run

    [[nodiscard]] Vec2 viewport() const;  // the window in content units
};

// What the app runs on. This class is the stand-in of headless runs and tests: its values can be
// set, and it remembers what it was asked. Window is the real one.
class Device {
public:
    enum class Turn { ANY, PORTRAIT, LANDSCAPE };

    virtual ~Device() = default;

    [[nodiscard]] const Screen& screen() const { return screen_; }
    void set_screen(const Screen& screen) { screen_ = screen; }
    virtual void set_window_size(Vec2 pixels) { screen_.window = pixels; }
    void set_content_size(Vec2 units) { screen_.content = units; }

    // Only a phone does something; strength 0 to 1.
    virtual void vibrate(int /*milliseconds*/, float /*strength*/) {}
    virtual void allow_turn(Turn turn) { turn_ = turn; }
    void keep_awake(bool on) { awake_ = on; }

    virtual bool open_link(const std::string& url);   // in the player's browser
    virtual bool show_file(const std::string& path);  // in the system's file manager
    // With whichever other app the player picks. False where the system has nothing to ask with.
    virtual bool share_text(const std::string&) { return false; }

    // The file that the player has dropped onto the window, told once; "": none.
    [[nodiscard]] std::string take_dropped() { return std::exchange(dropped_, {}); }
    void drop(std::string path) { dropped_ = std::move(path); }

    // Typed characters come as input events while it is on; a phone shows its keyboard.
    virtual void start_text_input() { typing_ = true; }
    virtual void stop_text_input() { typing_ = false; }
    // Where the next character will stand, in content units: an input method shows its choices
    // beside it.
    virtual void write_at(Vec2 /*position*/, Vec2 /*size*/) {}

    // The mouse stands over text to be written, or not any more.
    virtual void show_caret_cursor(bool /*on*/) {}

    virtual void set_clipboard(const std::string& text) { clipboard_ = text; }
    [[nodiscard]] virtual std::string clipboard() const { return clipboard_; }

    // Frames per second at most; 0 leaves it to the display.
    virtual void set_frame_cap(int fps) { frame_cap_ = fps; }
    [[nodiscard]] int frame_cap() const { return frame_cap_; }

    [[nodiscard]] Turn allowed_turn() const { return turn_; }
    [[nodiscard]] bool kept_awake() const { return awake_; }
    [[nodiscard]] bool typing() const { return typing_; }
    [[nodiscard]] const std::string& last_link() const { return link_; }

protected:
    Screen screen_;

private:
    Turn turn_ = Turn::ANY;
    bool awake_ = false;
    bool typing_ = false;
    int frame_cap_ = 0;
    std::string link_, clipboard_, dropped_;
};

// The one in use; a stand-in until another is set.
[[nodiscard]] Device& device();
void use_device(Device* device);  // nullptr: back to the stand-in
