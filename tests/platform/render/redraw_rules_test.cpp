/*
 * Checks that rules named after --without are switched off while others stay on, and that an
 * unknown name or an empty or missing list is reported.
 */
#include "platform/render/redraw_rules.h"

#include <gtest/gtest.h>

#include "platform/device/arguments.h"

TEST(RedrawRules, AreLeftOutByNameAndAWrongNameIsRefused) {
    // The arguments outlast this test, so they are put back at the end.
    const Arguments before = arguments();
    Arguments run;
    run.user = {"--without=beats,outline"};
    set_arguments(run);
    EXPECT_EQ(RedrawRules::problem(), "");
    const RedrawRules rules = RedrawRules::of_run();
    EXPECT_FALSE(rules.beats || rules.outline);
    EXPECT_TRUE(rules.eye && rules.joints);
    for (const char* wrong : {"--without=beats,outlines", "--without=", "--without"}) {
        run.user = {wrong};
        set_arguments(run);
        EXPECT_NE(RedrawRules::problem(), "") << wrong;
    }
    set_arguments(before);
}
