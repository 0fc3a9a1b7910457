/*
 * Starts an X server of its own, opens SDL windows in it and checks that Onlookers::gone() tells
 * whether our window is wholly covered, and that let_go_of_mouse() clears a button SDL still
 * believes pressed. Both changes come back through the server with a delay, so each is polled up
 * to 500 times with 10 ms between.
 */
#include "platform/device/onlookers.h"

#include <SDL.h>
#include <SDL_syswm.h>

#include <cstdio>
#include <string>

#include <gtest/gtest.h>

#include "platform/device/mouse_hold.h"

TEST(Onlookers, AreGoneWhileAnotherWindowCoversOursAndTheMouseLetsGo) {
    // A server of its own, that ends with its last window.
    std::FILE* server =
        ::popen("Xvfb -displayfd 1 -terminate -screen 0 640x480x24 2>/dev/null", "r");
    // Xvfb writes its display number to the pipe, so this read also waits until there is a number
    // to connect to.
    int number = 0;
    ASSERT_TRUE(server && std::fscanf(server, "%d", &number) == 1);
    SDL_setenv("DISPLAY", (":" + std::to_string(number)).c_str(), 1);
    // Else it may start a message bus, which never leaves the server: that would not end.
    SDL_setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "x11");
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
    ASSERT_EQ(SDL_Init(SDL_INIT_VIDEO), 0) << SDL_GetError();
    SDL_Window* ours = SDL_CreateWindow("ours", 100, 100, 200, 200, 0);
    auto onlookers = Onlookers::of(ours);
    const auto gone = [&](bool expected) {  // the server tells it a moment later
        for (int tries = 0; tries < 500 && onlookers->gone() != expected; ++tries)
            SDL_Delay(10);
        return onlookers->gone();
    };
    EXPECT_FALSE(onlookers->gone());
    SDL_Window* half = SDL_CreateWindow("half", 0, 0, 200, 480, 0);
    SDL_Window* all = SDL_CreateWindow("all", 0, 0, 640, 480, 0);
    EXPECT_TRUE(gone(true));
    SDL_DestroyWindow(all);
    // Ours spans x from 100 to 300 and "half" only 0 to 200, so a strip stays in sight.
    EXPECT_FALSE(gone(false));
    SDL_DestroyWindow(half);

    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    ASSERT_TRUE(SDL_GetWindowWMInfo(ours, &info));
    XEvent press{};
    press.xbutton.type = ButtonPress;
    press.xbutton.window = info.info.x11.window;
    press.xbutton.button = Button1;
    XSendEvent(info.info.x11.display, info.info.x11.window, False, NoEventMask, &press);
    const auto held = [](Uint32 expected) {
        for (int tries = 0; tries < 500 && SDL_GetMouseState(nullptr, nullptr) != expected; ++tries)
            SDL_PumpEvents(), SDL_Delay(10);
        return SDL_GetMouseState(nullptr, nullptr);
    };
    EXPECT_EQ(held(SDL_BUTTON_LMASK), SDL_BUTTON_LMASK);
    let_go_of_mouse(ours);
    EXPECT_EQ(held(0), 0u) << "its window has gone out of sight";
    onlookers.reset();
    // The server ends with its last client and pclose waits for that, so all that uses the display
    // goes first.
    SDL_Quit();
    ::pclose(server);
}
