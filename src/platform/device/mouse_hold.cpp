/*
 * Sends a window under X11 a release for each of the first three buttons that SDL believes held;
 * on other systems it does nothing.
 */
#include "platform/device/mouse_hold.h"

#if defined(__linux__) && !defined(__ANDROID__)

#include <SDL.h>
#include <SDL_syswm.h>

#include <initializer_list>

void let_go_of_mouse(SDL_Window* window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11)
        return;
    // Only what the server says changes the state that SDL keeps.
    const auto& [display, ours] = info.info.x11;
    const Uint32 held = SDL_GetMouseState(nullptr, nullptr);
    // X and SDL both number left, middle and right 1 to 3, so one number serves both.
    for (const unsigned button : {Button1, Button2, Button3}) {
        if ((held & SDL_BUTTON(button)) == 0)
            continue;
        XEvent release{};
        release.xbutton.type = ButtonRelease;
        release.xbutton.window = ours;
        release.xbutton.button = button;
        XSendEvent(display, ours, False, NoEventMask, &release);
    }
    // Sent events wait in Xlib's buffer until it is flushed.
    XFlush(display);
}

#else

void let_go_of_mouse(SDL_Window*) {}

#endif
