#pragma once

#include <memory>

struct SDL_Window;

// Whether anybody can see the window, as far as the display tells: an X server says when it is
// covered, a Wayland one asks for no further picture. Elsewhere somebody always looks.
class Onlookers {
public:
    [[nodiscard]] static std::unique_ptr<Onlookers> of(SDL_Window* window);
    virtual ~Onlookers() = default;

    virtual void before_picture() {}  // one is about to be shown
    virtual void stirred() {}         // something happened to the window: they may be back

    [[nodiscard]] virtual bool gone() { return false; }
    // Until they may be back, or so long.
    virtual void wait(double most_s);
};
