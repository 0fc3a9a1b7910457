/*
 * Keeps the wiped fog as a square grid of times: each cell holds the moment from which its
 * clearness is counted. Wipes, whether asked for from outside or left by a falling drip, raise
 * those times, and clear_at() compares them with the clock that step() advances. Nothing in the
 * grid has to change while the fog grows back. picture() copies the grid into the texture only
 * after a change, so its reader needs now() as well.
 */
#include "features/at_window/wipe_field.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/base/numbers.h"

namespace {

// beads() makes room for exactly this many and fills it by index, so add_drip() must keep to the
// limit.
constexpr std::size_t MOST_DRIPS = 4;
constexpr float FADE_S = 7.0f;  // of a drip that has come to rest

}  // namespace

WipeField::WipeField()
    : wiped_(std::size_t{SIDE} * SIDE, NEVER),
      picture_(std::make_shared<Texture>(
          Image(SIDE, SIDE, Image::Format::FLOAT),
          TextureOptions{.to_linear = false, .smooth = false, .mipmaps = false, .repeat = false})) {
}

// The middle of a touch clears the glass for long, its rim hardly at all; a later, lighter one
// never shortens what was wiped before.
void WipeField::wipe(Vec2 at, float radius_m, float age_s) {
    // The grid is square and the window need not be, so one radius in metres gives two in cells.
    // At least 0.9 keeps a tiny touch from falling between cell centres, the nearest of which is
    // at most 0.71 away.
    const float rx = std::max(radius_m / window_.x * SIDE, 0.9f),
                ry = std::max(radius_m / window_.y * SIDE, 0.9f);
    const float cx = at.x * SIDE - 0.5f, cy = at.y * SIDE - 0.5f;
    const auto first = [](float from) { return std::max(0, static_cast<int>(std::floor(from))); };
    const auto last = [](float to) { return std::min(SIDE - 1, static_cast<int>(std::ceil(to))); };
    for (int y = first(cy - ry); y <= last(cy + ry); ++y) {
        for (int x = first(cx - rx); x <= last(cx + rx); ++x) {
            const float d =
                std::hypot((static_cast<float>(x) - cx) / rx, (static_cast<float>(y) - cy) / ry);
            if (d >= 1.0f)
                continue;
            const float how = 1.0f - smoothstep(0.35f, 1.0f, d);
            float& cell = wiped_[static_cast<std::size_t>(y * SIDE + x)];
            // A weaker touch is entered as an older one: how = 0.5 sets the time back by 21 of the
            // 42 seconds, which leaves 5 clear ones and then 16 of growing fog.
            cell = std::max(cell, now() - age_s - (HOLD_S + GROW_S) * (1.0f - how));
        }
    }
    dirty_ = true;
}

void WipeField::wipe_line(Vec2 from, Vec2 to, float radius_m) {
    const float cells = (to - from).length() * SIDE;
    const float step = std::max(radius_m / std::max(window_.x, window_.y) * SIDE * 0.5f, 0.5f);
    // The start is left out and the end is wiped even when both are the same point. Beyond 48
    // touches the spacing grows instead of the work.
    const int count = std::clamp(static_cast<int>(std::ceil(cells / step)), 1, 48);
    for (int i = 1; i <= count; ++i)
        wipe(from + (to - from) * (static_cast<float>(i) / static_cast<float>(count)), radius_m);
}

bool WipeField::add_drip(Vec2 at) {
    if (drips_.size() >= MOST_DRIPS || at.y < 0.04f)
        return false;
    drips_.push_back({.at = at,
                      .left_m = random_.range(0.05f, 0.14f),
                      .speed = random_.range(0.05f, 0.09f),
                      .radius_m = random_.range(0.0055f, 0.008f),
                      .fade = 1.0f,
                      .phase = random_.range(0.0f, TAU)});
    return true;
}

void WipeField::clear() {
    // The clock goes back to zero below, so times kept from before would lie in the future.
    std::ranges::fill(wiped_, NEVER);
    drips_.clear();
    clock_ = 0.0;
    dirty_ = true;
}

void WipeField::step(float seconds) {
    clock_ += seconds;
    for (Drip& drip : drips_) {
        if (drip.left_m <= 0.0f) {
            drip.fade -= seconds / FADE_S;
            continue;
        }
        const float run = std::min(drip.speed * seconds, drip.left_m);
        drip.left_m -= run;
        // The lower bound keeps a slowing drip moving until its way is used up.
        drip.speed = std::max(drip.speed * (1.0f - 0.5f * seconds), 0.012f);
        drip.at.y -= run / window_.y;
        drip.at.x += std::sin(2.3f * now() + drip.phase) * 0.016f * run / window_.x;
        wipe(drip.at, 0.6f * drip.radius_m, 0.45f * HOLD_S);
        if (drip.at.y < 0.015f)
            drip.left_m = 0.0f;
    }
    std::erase_if(drips_, [](const Drip& drip) { return drip.fade <= 0.0f; });
}

float WipeField::clear_at(Vec2 at) const {
    const auto cell = [](float t) {
        return std::clamp(static_cast<int>(std::floor(t * SIDE)), 0, SIDE - 1);
    };
    const float wiped = wiped_[static_cast<std::size_t>(cell(at.y) * SIDE + cell(at.x))];
    // Wiped 34 seconds ago gives (42 - 34) / 16 = 0.5.
    return std::clamp((HOLD_S + GROW_S - (now() - wiped)) / GROW_S, 0.0f, 1.0f);
}

float WipeField::shape(float height) {
    return 1.0f - smoothstep(0.38f * TOP, TOP, height);
}

std::vector<Vec4> WipeField::beads() const {
    std::vector<Vec4> beads(MOST_DRIPS);
    for (std::size_t i = 0; i < drips_.size(); ++i)
        beads[i] = {drips_[i].at.x, drips_[i].at.y, drips_[i].radius_m, drips_[i].fade};
    return beads;
}

const TextureRef& WipeField::picture() {
    if (std::exchange(dirty_, false))
        std::memcpy(picture_->write().pixels.data(), wiped_.data(), wiped_.size() * sizeof(float));
    return picture_;
}
