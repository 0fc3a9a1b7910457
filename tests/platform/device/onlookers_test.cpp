#include "platform/device/onlookers.h"

#include <SDL.h>

#include <cstdio>
#include <string>

#include <gtest/gtest.h>

TEST(Onlookers, AreGoneWhileAnotherWindowCoversOurs) {
    // A server of its own, that ends with its last window.
    std::FILE* server =
        ::popen("Xvfb -displayfd 1 -terminate -screen 0 640x480x24 2>/dev/null", "r");
    int number = 0;
    ASSERT_TRUE(server && std::fscanf(server, "%d", &number) == 1);
    SDL_setenv("DISPLAY", (":" + std::to_string(number)).c_str(), 1);
    // Else it may start a message bus, which never leaves the server: that would not end.
    SDL_setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "x11");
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
    EXPECT_FALSE(gone(false));
    SDL_DestroyWindow(half);
    onlookers.reset();
    SDL_Quit();
    ::pclose(server);
}
