#pragma once

#include <array>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "platform/base/image.h"
#include "platform/device/device.h"
#include "platform/device/fingers.h"
#include "platform/device/onlookers.h"
#include "platform/tree/node.h"

union SDL_Event;
struct SDL_Cursor;
struct SDL_Window;

// The app's window and its GLES 3.0 context, and everything a player does to it. Offscreen it has
// no window on any display, yet draws the same pictures.
class Window final : public Device {
public:
    Window() = default;
    ~Window() override;
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    // How dense a screen an offscreen run has, in pixels a point.
    void pretend_scale(float scale, float text = 1.0f) {
        pretended_scale_ = scale;
        screen_.text_scale = text;
    }
    // It then opens as large as the desktop is set, and no larger than the screen.
    void fit_screen() { fits_screen_ = true; }

    // Empty, or why no window could be opened.
    [[nodiscard]] std::string open(const std::string& title, Vec2 pixels, bool offscreen);

    // In a box of the system's, which needs no window; returns once the player has seen it.
    static void tell(const std::string& title, const std::string& text);

    // What has happened since the last call, in order.
    void poll(std::vector<InputEvent>& input, std::vector<Notice>& notices);

    // False while nobody would see what is drawn: the window is minimised or covered.
    [[nodiscard]] bool seen() const;
    void wait_unseen(double most_s);  // ends as soon as it may be seen again
    void put_away();                  // a phone shows its home screen
    void come_forward();              // somebody looks for it
    void set_icon(const Image& icon);

    // True once after the system took the GPU's memory away: all that was drawn with is gone.
    [[nodiscard]] bool picture_lost() { return std::exchange(picture_lost_, false); }

    // True once after what the window showed may have been lost: it was hidden, or has a new size.
    [[nodiscard]] bool uncovered() { return std::exchange(uncovered_, false); }

    // True once after the system asked for memory.
    [[nodiscard]] bool memory_short() { return std::exchange(memory_short_, false); }

    // The GL framebuffer that the player sees.
    [[nodiscard]] unsigned buffer() const;

    // Where the system gives no time after the app has gone out of sight, `hear` is called while it
    // still waits; such a notice does not come again with `poll`.
    void hear_pauses(std::function<void(Notice)> hear) { hear_pause_ = std::move(hear); }

    // Shows what was drawn; waits for the display, so that no more frames are drawn than seen.
    void present();

    void set_window_size(Vec2 pixels) override;
    void set_frame_cap(int fps) override;
    void vibrate(int milliseconds, float strength) override;
    void allow_turn(Turn turn) override;
    bool open_link(const std::string& url) override;
    bool show_file(const std::string& path) override;
    bool share_text(const std::string& text) override;
    void start_text_input() override;
    void stop_text_input() override;
    void write_at(Vec2 position, Vec2 size) override;
    void show_caret_cursor(bool on) override;
    void set_clipboard(const std::string& text) override;
    [[nodiscard]] std::string clipboard() const override;

private:
    [[nodiscard]] SDL_Window* make_window(Vec2 pixels) const;
    static int on_event(void* self, SDL_Event* event);
    void measure();
    void take(const SDL_Event& event, std::vector<InputEvent>& input, std::vector<Notice>& notices);
    [[nodiscard]] Vec2 units(float share_x, float share_y) const;  // from shares of the window
    [[nodiscard]] Vec2 mouse_units(int x, int y) const;

    [[nodiscard]] Vec2 first_size(Vec2 pixels) const;

    std::string title_;
    bool fits_screen_ = false;
    bool offscreen_ = false;
    bool shown_ = false;  // a picture, since it was opened
    float pretended_scale_ = 1.0f;
    float desktop_scale_ = 1.0f;  // that SDL does not know of
    SDL_Window* window_ = nullptr;
    void* context_ = nullptr;
    SDL_Cursor* caret_cursor_ = nullptr;  // while it is shown
    std::unique_ptr<Onlookers> onlookers_ = std::make_unique<Onlookers>();
    Fingers fingers_;
    bool picture_lost_ = false;
    bool memory_short_ = false, uncovered_ = true;
    bool keeps_lit_ = false;           // the display
    int held_keys_ = 0;                // shift and its like
    std::array<int, 4> written_at_{};  // what the input method knows, in points: corner and size
    std::function<void(Notice)> hear_pause_;
    bool pause_heard_ = false;
};
