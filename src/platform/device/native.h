#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/device/device.h"

struct SDL_Window;

// What each system does in its own way. These answers are the desktop's; native_android.cpp and
// native_ios.mm have a phone's. A test can set its own.
class Native {
public:
    virtual ~Native() = default;

    // Where files may be written, and where the app's own lie. Empty: found by the desktop's rules.
    [[nodiscard]] virtual std::string user_folder() { return {}; }
    [[nodiscard]] virtual std::string data_folder() { return {}; }

    // Where the system keeps its own fonts.
    [[nodiscard]] virtual std::vector<std::string> font_folders() {
        return {"/usr/share/fonts", "/usr/local/share/fonts"};
    }

    // What the notch, round corners and the home bar cover, in pixels. Asked at every turn.
    [[nodiscard]] virtual Screen::Edges unsafe_edges(SDL_Window*) { return {}; }
    // What the keyboard on the screen covers, in pixels. Asked while the player writes.
    [[nodiscard]] virtual float keyboard_height(SDL_Window*) { return 0.0f; }
    // How much larger than usual the player has the system write, 1 and more.
    [[nodiscard]] virtual float text_scale() { return 1.0f; }
    // The GL framebuffer that the screen shows.
    [[nodiscard]] virtual unsigned screen_buffer(SDL_Window*) { return 0; }

    // The window has shown its first picture; until then a phone may show one of its own.
    virtual void picture_shown() {}
    // SDL's hint, which says how the screen may turn, has changed.
    virtual void turn_as_hinted(SDL_Window*) {}
    // False: SDL reaches the phone's motor by itself.
    virtual bool vibrate(float /*strength*/) { return false; }
    // Lets the display rest between pictures: no more than `fps` are coming.
    virtual void expect_rate(SDL_Window*, int) {}
    // Opens the system's own sheet for sharing; false where there is none.
    virtual bool share_text(SDL_Window*, const std::string&) { return false; }
    // An Android package may bring objects of its own, such as the one that reaches the album.
    [[nodiscard]] virtual bool has_plugin(const std::string&) { return false; }
    // Its answer, also a number or "true", as text; nothing when it could not be asked.
    virtual std::optional<std::string> ask_plugin(const std::string& /*plugin*/,
                                                  const std::string& /*operation*/,
                                                  const std::string& /*given*/ = {}) {
        return {};
    }
    // Gives the system what the heap holds and nobody uses: by itself it keeps most of that.
    virtual void give_back_memory();
    // Blocks of that size and more lie on pages of their own, which go back at once.
    static constexpr std::size_t LARGE_BLOCK = 512 * 1024;
    static void give_pages_from(std::size_t bytes);
    // Lets the system have the code of libraries that only ran for a while, like the compiler of a
    // driver that draws on the processor. What is still wanted comes back by itself.
    static void give_back_code();
    // Another app wants to be heard: a call, a film, or the headphones were pulled out.
    [[nodiscard]] virtual bool hushed() { return false; }
};

[[nodiscard]] Native& native();
void use_native(Native* stand_in);  // nullptr: back to the system's own

// The rate nearest below `cap` at which a display of `refresh` hertz shows every picture equally
// long: 60 on a display of 90 would stutter, 45 does not.
[[nodiscard]] int even_rate(int cap, int refresh);
