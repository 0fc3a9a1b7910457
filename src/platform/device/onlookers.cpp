/*
 * Tells whether a window has gone out of sight, and waits without sleeping through news from the
 * display. Under X11 a second connection collects visibility events. Under Wayland a frame
 * callback is asked for with a picture, and the window counts as gone when the answer stays out;
 * before_picture has to run ahead of the commit, after_picture behind it.
 */
#include "platform/device/onlookers.h"

#include <chrono>
#include <thread>

#if defined(__linux__) && !defined(__ANDROID__)

#include <SDL_syswm.h>
#include <poll.h>
#include <wayland-client.h>

#include <array>
#include <optional>
#include <utility>

#include "platform/device/clock.h"

namespace {

// poll passes over a negative descriptor, so -1 leaves a place empty. Parts of a millisecond are
// cut off: 0.0165 waits 16.
void wait_for_news(std::array<int, 2> connections, double most_s) {
    std::array<pollfd, 2> news{{{connections[0], POLLIN, 0}, {connections[1], POLLIN, 0}}};
    ::poll(news.data(), news.size(), static_cast<int>(most_s * 1000.0));
}

// With a connection of its own, for SDL passes no such event on.
class XOnlookers final : public Onlookers {
public:
    explicit XOnlookers(const SDL_SysWMinfo& info)
        : theirs_(info.info.x11.display), own_(XOpenDisplay(DisplayString(theirs_))) {
        if (own_) {
            // Each X connection chooses its events for itself, so SDL's own choice stays as it
            // was.
            XSelectInput(own_, info.info.x11.window, VisibilityChangeMask);
            XFlush(own_);
        }
    }
    ~XOnlookers() override {
        if (own_)
            XCloseDisplay(own_);
    }

    bool gone() override {
        // Reads all that is queued, so that the latest state counts and old events do not end the
        // next wait at once.
        while (own_ && XPending(own_) > 0) {
            XEvent event;
            XNextEvent(own_, &event);
            if (event.type == VisibilityNotify)
                covered_ = event.xvisibility.state == VisibilityFullyObscured;
        }
        return covered_;
    }
    void wait(double most_s) override {
        wait_for_news({ConnectionNumber(theirs_), own_ ? ConnectionNumber(own_) : -1}, most_s);
    }

private:
    Display* theirs_;
    Display* own_;
    bool covered_ = false;
};

class WaylandOnlookers final : public Onlookers {
public:
    explicit WaylandOnlookers(const SDL_SysWMinfo& info)
        : display_(info.info.wl.display), surface_(info.info.wl.surface) {}
    ~WaylandOnlookers() override {
        // Otherwise a late answer would call wants_more with an object that is gone.
        if (asked_)
            wl_callback_destroy(asked_);
    }

    void before_picture() override {
        if (asked_)
            return;
        asked_ = wl_surface_frame(surface_);
        wl_callback_add_listener(asked_, &LISTENER, this);
        // The clock stands still until the picture is handed over: time spent drawing does not
        // count.
        since_us_.reset();
    }
    void after_picture() override {
        // Later pictures must not restart the clock, or a steady flow of them would hide that no
        // answer comes.
        if (!since_us_)
            stirred();
    }
    void stirred() override { since_us_ = Clock::real_us(); }

    // A display that is merely busy also answers late, but would have shown no more till then.
    bool gone() override {
        // Handed over at 1,000,000, a picture still unanswered at 1,300,000 is in time; one
        // microsecond later the window is gone.
        return asked_ && since_us_ && Clock::real_us() - *since_us_ > PATIENCE_US;
    }
    void wait(double most_s) override { wait_for_news({wl_display_get_fd(display_), -1}, most_s); }

private:
    static constexpr std::int64_t PATIENCE_US = 300'000;
    static void wants_more(void* self, wl_callback* answered, std::uint32_t) {
        // A frame callback answers only once. The null lets before_picture ask anew.
        wl_callback_destroy(answered);
        static_cast<WaylandOnlookers*>(self)->asked_ = nullptr;
    }
    static constexpr wl_callback_listener LISTENER{.done = wants_more};

    // Display and surface belong to SDL, and are not released here.
    wl_display* display_;
    wl_surface* surface_;
    wl_callback* asked_ = nullptr;          // until the display wants the next picture
    std::optional<std::int64_t> since_us_;  // it could answer
};

}  // namespace

std::unique_ptr<Onlookers> Onlookers::of(SDL_Window* window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    const bool known = SDL_GetWindowWMInfo(window, &info);
    if (known && info.subsystem == SDL_SYSWM_X11)
        return std::make_unique<XOnlookers>(info);
    if (known && info.subsystem == SDL_SYSWM_WAYLAND)
        return std::make_unique<WaylandOnlookers>(info);
    return std::make_unique<Onlookers>();
}

#else

std::unique_ptr<Onlookers> Onlookers::of(SDL_Window*) {
    return std::make_unique<Onlookers>();
}

#endif

void Onlookers::wait(double most_s) {
    std::this_thread::sleep_for(std::chrono::duration<double>(most_s));
}
