/*
 * Turns reports from the watering can into one stream of water and single drops. Each report sets
 * a wanted rate, and process() lets the heard rate follow it, sharing it between a soft and a full
 * loop that run together. Without fresh reports the stream fades and both loops stop. Drops are
 * thinned out and played where they land, from a small pool of players.
 */
#include "features/audio/watering_audio.h"

#include <algorithm>
#include <cmath>

#include "platform/tree/scene_tree.h"

namespace {

constexpr float LATEST_START_S = 7.5f;
constexpr float STILL = 0.005f;
constexpr float DROP_UNIT_M = 2.0f, DROP_REACH_M = 6.0f;

float loudness(float share) {
    return std::pow(std::clamp(share, 0.0f, 1.0f), 0.7f);
}

}  // namespace

void WateringAudio::bind(Node& gameplay) {
    world_ = gameplay.parent();
    open(&gameplay, "watering", 3, WhenBusy::REFUSE);
    soft_ = &make_loop("water_spray_soft");
    full_ = &make_loop("water_spray_full");
}

void WateringAudio::listen_to(WateringSignals& watering) {
    watering_ = &watering;
    watering.started.connect(this, [this] { play("water_ready", 1.0f); });
    watering.spraying.connect(this, &WateringAudio::spray);
    watering.drop_landed.connect(this, &WateringAudio::drop);
    watering.patch_filled.connect(this, [this](int patch) {
        // Patches 0 to 3 have takes 1 to 4, and numbers beyond them use the nearest.
        play(sounds.take("water_patch", std::clamp(patch, 0, 3) + 1), 1.0f);
    });
    watering.finished.connect(this, [this](const GardenResult&) {
        stop_spray();
        play("water_finish", 1.0f);
    });
    watering.cancelled.connect(this, &WateringAudio::stop_spray);
}

// Starts the loops if they are still, but leaves the loudness to process(). A rate of zero starts
// nothing.
void WateringAudio::spray(float rate) {
    since_report_s_ = 0.0;
    wanted_ = std::clamp(rate, 0.0f, 1.0f);
    if (wanted_ == 0.0f || soft_->playing())
        return;
    // Both from the same place: they are one stream of water.
    const float from_s = random.range(0.0f, LATEST_START_S);
    soft_->play(from_s);
    full_->play(from_s);
}

// The loops are not cut here: process() lets them fade and then stops them.
void WateringAudio::stop_spray() {
    wanted_ = 0.0f;
    since_report_s_ = tuning_.silent_after_s;
}

void WateringAudio::process(double dt) {
    now_s_ += dt;
    if (!watering_) {
        // Searched for in each frame until the signals are in the tree.
        if (auto* watering = tree()->first<WateringSignals>(WateringSignals::GROUP))
            listen_to(*watering);
        return;
    }
    since_report_s_ += dt;
    if (since_report_s_ > tuning_.silent_after_s)
        wanted_ = 0.0f;
    if (!soft_->playing())
        return;
    rate_ += (wanted_ - rate_) * std::min(1.0f, static_cast<float>(dt) / tuning_.follow_s);
    // Stopping both together lets the next spray start them from one place again.
    if (rate_ < STILL && wanted_ == 0.0f) {
        rate_ = 0.0f;
        soft_->stop();
        full_->stop();
        return;
    }
    const float loud = level();
    // The soft loop fills up over the first half of the rate and the full one joins over the
    // second. At 0.25 they have 0.62 and 0, at 0.75 they have 1 and 0.62.
    soft_->set_gain(loud * loudness(2.0f * rate_));
    full_->set_gain(loud * loudness(2.0f * rate_ - 1.0f));
}

void WateringAudio::drop(Vec3 at) {
    while (!drops_s_.empty() && now_s_ - drops_s_.front() > 1.0)
        drops_s_.pop_front();
    // Only drops that were heard are counted. now_s_ moves once a frame, so several drops in one
    // frame sound as one.
    const bool crowded = static_cast<int>(drops_s_.size()) >= tuning_.drops_a_second ||
                         (!drops_s_.empty() && now_s_ - drops_s_.back() < tuning_.drop_gap_s);
    if (crowded || !world_)
        return;
    drops_s_.push_back(now_s_);

    std::erase_if(drop_players_, [](const auto& player) { return !player; });
    auto idle =
        std::ranges::find_if(drop_players_, [](const auto& player) { return !player->playing(); });
    // The pool grows to one player for each drop allowed in a second. If all are busy then, the
    // last one is used again.
    if (idle == drop_players_.end()) {
        if (static_cast<int>(drop_players_.size()) < tuning_.drops_a_second)
            drop_players_.emplace_back(
                &world_->make<PlacedSoundPlayer>("WaterDrop", DROP_UNIT_M, DROP_REACH_M));
        idle = drop_players_.end() - 1;
    }
    PlacedSoundPlayer& player = **idle;
    player.set_global_position(at);
    player.set_pitch(pitch_of(around(2.0f)));
    player.set_gain(0.8f * level());
    player.play(sounds.draw("water_drop", random));
}
