/*
 * Small checks for the value types and helpers the rest of the platform builds on: geometry,
 * colour, curves, text, random numbers, noise and logging. Most compare against a number worked
 * out by hand or send a value there and back. Random and Noise are given fixed seeds, so a failure
 * repeats on the next run. The log test is the one that touches state shared by the whole program
 * and it removes its hook again.
 */
#include <thread>

#include <gtest/gtest.h>

#include "platform/base/box.h"
#include "platform/base/color.h"
#include "platform/base/easing.h"
#include "platform/base/gradient.h"
#include "platform/base/log.h"
#include "platform/base/noise.h"
#include "platform/base/numbers.h"
#include "platform/base/random.h"
#include "platform/base/text.h"

namespace {

// Compares by distance, so slack bounds the error of the whole vector rather than of one
// component.
void expect_near(Vec3 a, Vec3 b, float slack = 1e-5f) {
    EXPECT_LT(distance(a, b), slack)
        << a.x << ' ' << a.y << ' ' << a.z << " against " << b.x << ' ' << b.y << ' ' << b.z;
}

}  // namespace

TEST(Transform, EulerAnglesTurnYawOutermost) {
    // A sun at pitch -38°, yaw -172° shines into the room and down.
    const Basis sun = Basis::from_euler({radians(-38), radians(-172), 0});
    // Forward is -Z. Pitch gives y = sin(-38°) = -0.616 and leaves cos(38°) = 0.788 for the floor
    // plane, which yaw splits into x = 0.110 and z = 0.780.
    expect_near(sun * Vec3{0, 0, -1}, {0.110f, -0.616f, 0.780f}, 1e-3f);

    // The angles come back unchanged because pitch lies within a quarter turn and yaw and roll
    // within half a turn; outside that, another triple may describe the same pose.
    for (const Vec3 angles : {Vec3{0.3f, -2.5f, 1.2f}, Vec3{-1.4f, 0.1f, -3.0f}})
        expect_near(Basis::from_euler(angles).euler(), angles, 1e-4f);
    // Straight up, yaw and roll are one: the pose comes back, not the angles.
    const Basis up = Basis::from_euler({PI / 2, 0.7f, 0.2f});
    expect_near(Basis::from_euler(up.euler()) * Vec3{1, 2, 3}, up * Vec3{1, 2, 3}, 1e-3f);
}

TEST(Transform, InversesAndLooksHold) {
    // The uneven scale matters: an inverse that merely transposed the basis would pass for a pure
    // rotation and fail here.
    const Transform t(Quat::axis_angle({1, 2, 3}, 1.1f), {4, 5, 6}, {2, 3, 0.5f});
    expect_near(t.inverse() * (t * Vec3{7, 8, 9}), {7, 8, 9}, 1e-4f);
    expect_near(t.basis.scale(), {2, 3, 0.5f});

    const Transform eye = Transform::looking_at({0, 1.46f, 1.8f}, {0, 1.17f, 0.237f});
    const Mat4 lens = Mat4::perspective(radians(50), 0.5f, 0.05f, 100) * Mat4(eye.inverse());
    // The eye looks straight at this point, so it must land in the middle of the picture, at 0 in
    // x and y after the division by w.
    const Vec4 seen = lens * Vec4{0, 1.17f, 0.237f, 1};
    EXPECT_NEAR(seen.x / seen.w, 0.0f, 1e-5f);
    EXPECT_NEAR(seen.y / seen.w, 0.0f, 1e-5f);
    const Vec4 back = lens.inverse() * seen;
    // The inverse of a perspective matrix also yields a homogeneous point, so it has to be divided
    // by its own w.
    expect_near(back.xyz() / back.w, {0, 1.17f, 0.237f}, 1e-3f);
    // Looking straight down runs parallel to the up direction, where a cross product with up
    // vanishes and normalising it would give NaN.
    EXPECT_TRUE((Basis::looking({0, -1, 0}) * Vec3{0, 0, -1}).finite());
}

TEST(Quat, BetweenOppositeDirectionsStillTurnsHalfway) {
    // Opposite vectors have a zero cross product and so name no axis of their own. Three
    // directions are tried because a fixed substitute axis would itself be parallel to one of
    // them.
    for (const Vec3 from : {Vec3{0, 0, 1}, Vec3{1, 0, 0}, Vec3{0, 1, 0}})
        expect_near(Quat::between(from, -from) * from, -from, 1e-4f);
    // Both ways lead to the same pose; the short one passes close by.
    const Quat a = Quat::axis_angle(UP, 0.1f), b = Quat::axis_angle(UP, TAU - 0.1f);
    // A turn of TAU - 0.1 is the pose of -0.1, so halfway to 0.1 is 0. The long way round would
    // give half a turn.
    EXPECT_NEAR(slerp(a, b, 0.5f).angle(), 0.0f, 1e-4f);
}

TEST(Box, TouchingIsNotOverlapping) {
    const Box a = Box::at({}, {1, 1, 1}), b = Box::at({1, 0, 0}, {1, 1, 1});
    EXPECT_FALSE(a.overlaps(b));
    EXPECT_TRUE(a.grown(0.01f).overlaps(b));
    // The result is a fraction of the segment: from x = -1 to 1 the box is entered at x = 0,
    // halfway. The next segment passes above at y = 2 and gives no value.
    EXPECT_FLOAT_EQ(a.enter({-1, 0.5f, 0.5f}, {1, 0.5f, 0.5f}).value(), 0.5f);
    EXPECT_FALSE(a.enter({-1, 2, 0}, {1, 2, 0}));
    EXPECT_TRUE(Box{}.empty());
    // An empty box adds nothing of its own, so it can start a union without drawing in the origin.
    EXPECT_EQ(Box{}.add(a), a);
    EXPECT_FALSE((Rect{{0, 0}, {2, 2}}.overlaps(Rect{{2, 0}, {2, 2}})));
}

TEST(Color, ReadsHexAndSurvivesTheTripThroughHue) {
    EXPECT_EQ(Color::parse("#fff7c4").to_hex(), "fff7c4ff");
    // Three digits are doubled one by one, and the # may be left out. Five digits fit no form and
    // give the fallback.
    EXPECT_EQ(Color::parse("abc"), Color::hex(0xaabbcc));
    EXPECT_EQ(Color::parse("#12345", BLACK), BLACK);
    const Color honey = Color::hex(0xe1954c);
    const auto [hue, saturation, value] = honey.to_hsv();
    EXPECT_EQ(Color::hsv(hue, saturation, value).to_hex(), honey.to_hex());
    EXPECT_EQ(honey.to_linear().to_srgb().to_hex(), honey.to_hex());
}

TEST(Easing, EveryCurveStartsAtNoughtAndEndsAtOne) {
    // The loop ends at bounce_out, so a curve placed after it in the enum would go untested.
    for (int curve = 0; curve <= static_cast<int>(Ease::bounce_out); ++curve) {
        EXPECT_NEAR(ease(static_cast<Ease>(curve), 0), 0, 1e-6f) << curve;
        EXPECT_NEAR(ease(static_cast<Ease>(curve), 1), 1, 1e-6f) << curve;
    }
    // back_out must overshoot 1 on its way, so callers cannot take eased values to stay between 0
    // and 1.
    EXPECT_GT(ease(Ease::back_out, 0.6f), 1.05f);
    // The first half follows 4t³: 4 * 0.25³ = 0.0625.
    EXPECT_NEAR(ease(Ease::cubic_in_out, 0.25f), 0.0625f, 1e-6f);
}

TEST(Text, CountsWhatAPlayerSees) {
    EXPECT_EQ(code_point_count("小鸦 ga♪"), 6u);
    EXPECT_EQ(first_code_points("小鸦 ga", 2), "小鸦");
    EXPECT_EQ(first_code_points("小鸦", 9), "小鸦");
    EXPECT_EQ(trim(" \t小鸦\xE3\x80\x80\n"), "小鸦\xE3\x80\x80");  // an ideographic space stays
    // The stray byte becomes the replacement character U+FFFD, while the character of four bytes
    // before it survives.
    EXPECT_EQ(to_utf8(to_code_points("𠮷a\xff")), "𠮷a\xEF\xBF\xBD");
    // An overlong form, a surrogate, a sequence cut short and a byte UTF-8 does not use.
    for (const char* damaged : {"\xC0\x80", "\xED\xA0\x80", "\xE5\xB0", "\xF8"})
        EXPECT_FALSE(valid_utf8(damaged));
    EXPECT_TRUE(matches_pattern("WindowJamb_left", "WindowJamb*"));
    // Taking the first "bc" leaves text over, so the matcher must go back and let the star swallow
    // more.
    EXPECT_TRUE(matches_pattern("abcbc", "a*bc"));
    EXPECT_FALSE(matches_pattern("Tooth", "Tooth?"));
}

TEST(Text, ReadsNumbersAsTheCompilerDoes) {
    Random random(3);
    for (int i = 0; i < 20000; ++i) {
        // The powers of ten from -12 to 12 spread the samples over many magnitudes. Odd rounds
        // print nine significant digits, even ones six decimals.
        const double wanted = (random.unit() - 0.5) * std::pow(10.0, random.whole(-12, 12));
        const std::string text = format(i % 2 ? "%.9g" : "%.6f", wanted);
        double read = 0.0;
        ASSERT_TRUE(is_number(text, read)) << text;
        // Agreement is required after rounding to float, bit for bit in effect, with the C library
        // as the measure.
        ASSERT_EQ(static_cast<float>(read), std::strtof(text.c_str(), nullptr)) << text;
    }
    double value = 7.0;
    for (const char* none : {"", "-", ".", "e5", "+1", " 1", "nan", "inf", "1e999", "0x10", "1,5"})
        EXPECT_FALSE(is_number(none, value)) << none;
    // A refused text leaves the output as it was, so a caller may put its default there
    // beforehand.
    EXPECT_EQ(value, 7.0);
    // A path's numbers stand side by side.
    EXPECT_EQ(read_number("12.5-3", value), 4u);
    EXPECT_EQ(value, 12.5);
    // An e without digits is no exponent, so reading stops before it after two characters.
    EXPECT_EQ(read_number(".5e", value), 2u);
    EXPECT_EQ(value, 0.5);
}

TEST(Random, IsRepeatableAndEven) {
    Random a(7), b(7);
    int counts[6] = {};
    for (int i = 0; i < 60000; ++i) {
        const int throw_of_die = a.whole(1, 6);
        ASSERT_EQ(throw_of_die, b.whole(1, 6));
        ++counts[throw_of_die - 1];
    }
    for (const int count : counts)
        EXPECT_NEAR(count, 10000, 500);
    EXPECT_NE(Random(1).bits(), Random(2).bits());
}

TEST(Noise, IsSmoothAndBounded) {
    const Noise noise(3);
    // least and most start beyond the range of the noise, so the first sample replaces both.
    float least = 9, most = -9, steepest = 0, before = noise.at(Vec2{0, 0.5f});
    for (int i = 1; i < 20000; ++i) {
        const float now = noise.at(Vec2{static_cast<float>(i) * 0.01f, 0.5f});
        least = std::min(least, now);
        most = std::max(most, now);
        steepest = std::max(steepest, std::abs(now - before));
        before = now;
    }
    EXPECT_GT(most, 0.3f);
    EXPECT_LT(least, -0.3f);
    EXPECT_LE(std::max(most, -least), 1.0f);
    // Samples lie 0.01 apart, so this allows a slope of up to 5; a jump at a cell border would
    // exceed it.
    EXPECT_LT(steepest, 0.05f);
}

TEST(Ramp, HoldsItsEnds) {
    const Curve curve{{0.2f, 1}, {0.4f, 3}};
    EXPECT_FLOAT_EQ(curve.at(0), 1);
    // Between the stops the curve is linear: 0.3 is halfway from 0.2 to 0.4, so 1 and 3 give 2.
    EXPECT_FLOAT_EQ(curve.at(0.3f), 2);
    EXPECT_FLOAT_EQ(curve.at(1), 3);
}

TEST(Log, HooksHearEveryThreadWithItsPlace) {
    std::vector<LogEntry> heard;
    const int hook = add_log_hook([&](const LogEntry& entry) {
        heard.push_back(entry);
        // Without that rule this line would call the hook again without end, and heard would hold
        // more than two entries.
        log_info("a hook's own line reaches no hook");
    });
    log_warning("here");
    // Joining at once means the entry is in heard before the main thread goes on, so the vector
    // needs no lock.
    std::thread([] { log_error("there"); }).join();
    // The hook holds heard by reference and must be gone before heard is.
    remove_log_hook(hook);
    log_info("unheard");
    ASSERT_EQ(heard.size(), 2u);
    EXPECT_TRUE(heard[0].file.ends_with("values_test.cpp"));
    EXPECT_EQ(heard[1].kind, LogKind::error);
}
