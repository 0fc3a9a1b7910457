/*
 * On desktop Linux under X11 this divides the Xft.dpi setting by 96; elsewhere the scale is 1.
 */
#include "platform/device/desktop_scale.h"

#if defined(__linux__) && !defined(__ANDROID__)

#include <SDL_video.h>
#include <X11/Xlib.h>

#include <algorithm>
#include <cstdlib>
#include <string_view>

float desktop_scale() {
    constexpr double PLAIN_DPI = 96.0;
    double dpi = PLAIN_DPI;
    if (SDL_GetCurrentVideoDriver() == std::string_view("x11")) {
        if (Display* display = XOpenDisplay(nullptr)) {
            if (const char* set = XGetDefault(display, "Xft", "dpi"))
                dpi = std::atof(set);
            XCloseDisplay(display);
        }
    }
    // 144 dpi give 1.5. Text that atof() cannot read counts as 0 and is raised to 1.
    return static_cast<float>(std::clamp(dpi / PLAIN_DPI, 1.0, 4.0));
}

#else

float desktop_scale() {
    return 1.0f;
}

#endif
