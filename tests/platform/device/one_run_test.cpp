/*
 * Lets three OneRun objects on one folder meet: the first made holds the place, making another
 * reaches it as one call that called() reports once, and follow() succeeds only after the holder
 * is gone.
 */
#include "platform/device/one_run.h"

#include <memory>

#include <gtest/gtest.h>

#include "platform/device/folders.h"

TEST(OneRun, OnlyTheFirstStaysAndIsCalledByTheOthers) {
    const std::string folder = user_path("one_run");
    auto first = std::make_unique<OneRun>(folder);
    EXPECT_TRUE(first->first());
    EXPECT_FALSE(first->called());
    OneRun second(folder);
    EXPECT_FALSE(second.first());
    EXPECT_TRUE(first->called());
    EXPECT_FALSE(first->called());
    EXPECT_FALSE(second.follow()) << "the other has answered";

    OneRun third(folder);
    first.reset();
    EXPECT_TRUE(third.follow()) << "the other was on its way out";
}
