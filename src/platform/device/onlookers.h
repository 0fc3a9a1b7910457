#pragma once

#include <memory>

struct SDL_Window;

// Whether anybody can see the window, as far as the display tells: an X server says when it is
// covered, a Wayland one asks for no further picture. Elsewhere somebody always looks.
class Onlookers {
public:
    [[nodiscard]] static std::unique_ptr<Onlookers> of(SDL_Window* window);
    virtual ~Onlookers() = default;

    // Around the showing of one, which may take long.
    virtual void before_picture() {}
    virtual void after_picture() {}
    virtual void stirred() {}  // something happened to the window: they may be back

    [[nodiscard]] virtual bool gone() { return false; }
    // Until they may be back, or so long.
    virtual void wait(double most_s);
};
