#include "platform/device/one_run.h"

#include <gtest/gtest.h>

#include "platform/device/folders.h"

TEST(OneRun, OnlyTheFirstStaysAndIsCalledByTheOthers) {
    const std::string folder = user_path("one_run");
    {
        OneRun first(folder);
        EXPECT_TRUE(first.first());
        EXPECT_FALSE(first.called());
        EXPECT_FALSE(OneRun(folder).first());
        EXPECT_TRUE(first.called());
        EXPECT_FALSE(first.called());
    }
    EXPECT_TRUE(OneRun(folder).first()) << "the other has ended";
}
