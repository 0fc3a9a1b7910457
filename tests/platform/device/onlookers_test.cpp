#include <gtest/gtest.h>

#include "platform/device/onlookers.h"

TEST(Onlookers, AreGoneWhenTheDisplayLetsEveryPictureWait) {
    Onlookers onlookers;
    double now = 100.0;
    const auto show = [&](double waited, int times) {
        for (int i = 0; i < times; ++i)
            onlookers.shown(waited, now += waited);
    };
    show(0.016, 5);
    show(0.1, 3);  // a hitch
    show(0.016, 1);
    show(0.1, 3);
    EXPECT_FALSE(onlookers.gone());
    show(0.1, 1);
    EXPECT_TRUE(onlookers.gone());
    EXPECT_FALSE(onlookers.worth_a_picture(now + 1.0));
    EXPECT_TRUE(onlookers.worth_a_picture(now + 2.0));
    onlookers.stirred();
    EXPECT_TRUE(onlookers.worth_a_picture(now));
    show(0.1, 4);
    show(0.004, 1);  // they are back
    EXPECT_FALSE(onlookers.gone());
}
