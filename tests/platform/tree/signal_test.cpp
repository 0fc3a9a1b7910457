/*
 * Checks that a signal survives listeners which add, remove or destroy things, even the signal
 * itself, in the middle of an emission.
 */
#include "platform/tree/signal.h"

#include <memory>
#include <string>

#include <gtest/gtest.h>

TEST(Signal, IsSafeToChangeWhileItSpeaks) {
    Signal<int> said;
    std::string heard;
    Connection second;
    // It captures second by reference, since the connection it has to cut is made only after it.
    said.connect([&](int n) {
        heard += "a";
        said.disconnect(second);
        if (n > 0) {
            said.connect([&](int) { heard += "n"; });
            said.emit(n - 1);
        }
    });
    second = said.connect([&](int) { heard += "b"; });
    said.connect_once(nullptr, [&](int) { heard += "c"; });
    said.emit(1);
    // The inner emission runs whole, with the newcomer; the outer one has no "c" left to call.
    EXPECT_EQ(heard, "aacn");
    EXPECT_EQ(said.listeners(), 2);
}

TEST(Signal, ForgetsOwnersThatAreGone) {
    Signal<> rang;
    int rings = 0;
    auto owner = std::make_unique<Object>();
    rang.connect(owner.get(), [&] { ++rings; });
    rang.connect(owner.get(), [&] { owner.reset(); });
    // Its owner dies in the listener before it, so it must be skipped within the same emission.
    // Had it run, rings would be over 100.
    rang.connect(owner.get(), [&] { rings += 100; });
    EXPECT_TRUE(rang.connected(owner.get()));
    rang.emit();
    rang.emit();
    EXPECT_EQ(rings, 1);
    EXPECT_EQ(rang.listeners(), 0);
}

TEST(Signal, MayDieWhileItSpeaks) {
    struct Button {
        Signal<> pressed;
    };
    auto button = std::make_unique<Button>();
    int presses = 0;
    button->pressed.connect([&] {
        ++presses;
        // This destroys the signal and the running listener with it, so nothing captured may be
        // touched afterwards, and the emission must stop before the next listener.
        button.reset();
    });
    button->pressed.connect([&] { ++presses; });
    button->pressed.emit();
    EXPECT_EQ(presses, 1);
}
