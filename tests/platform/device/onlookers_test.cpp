#include <gtest/gtest.h>

#include "platform/device/onlookers.h"

TEST(Onlookers, AreGoneWhenTheDisplayLetsEveryPictureWaitEquallyLong) {
    Onlookers onlookers;
    double now = 100.0;
    const auto show = [&](double waited, int times) {
        for (int i = 0; i < times; ++i)
            onlookers.shown(waited, now += waited);
    };
    show(0.1, 7);  // a hitch
    show(0.016, 1);
    for (int i = 0; i < 20; ++i)  // a busy machine
        show(i % 3 ? 0.2 : 0.12, 1);
    EXPECT_FALSE(onlookers.gone());
    show(0.1, 8);
    EXPECT_TRUE(onlookers.gone());
    EXPECT_FALSE(onlookers.worth_a_picture(now + 1.0));
    EXPECT_TRUE(onlookers.worth_a_picture(now + 2.0));
    onlookers.stirred();
    EXPECT_TRUE(onlookers.worth_a_picture(now));
    show(0.1, 8);
    show(0.004, 1);  // they are back
    EXPECT_FALSE(onlookers.gone());
}
