/*
 * Turns harvest signals and weather wishes into sounds. bind() opens the folder and sets up three
 * further audio nodes, but connects to neither sender; process() looks for both at intervals and
 * stops looking once it has them. From then on the connected handlers do the work.
 */
#include "features/audio/harvest_audio.h"

#include "features/audio/beanbag_audio.h"
#include "features/audio/calendar_audio.h"
#include "features/audio/stone_audio.h"
#include "features/window/window_signals.h"
#include "platform/tree/scene_tree.h"

namespace {

constexpr double LOOK_EVERY_S = 0.5;
constexpr double CRUMBS_AFTER_S = 0.12;

}  // namespace

void HarvestAudio::bind(Node& gameplay) {
    world_ = gameplay.parent();
    open(&gameplay, "harvest", 14);  // a whole harvest is over in a second
    make<StoneAudio>("StoneAudio").bind(&gameplay);
    make<BeanbagAudio>("BeanbagAudio").bind(&gameplay);
    make<CalendarAudio>("CalendarAudio").bind(&gameplay);
}

void HarvestAudio::process(double dt) {
    if (harvest_ && doll_)
        return;
    look_left_s_ -= dt;
    if (look_left_s_ > 0.0)
        return;
    look_left_s_ = LOOK_EVERY_S;
    look_about();
}

void HarvestAudio::look_about() {
    // Testing harvest_ first keeps a later round, still in search of the doll, from connecting the
    // same signals twice.
    if (!harvest_ && (harvest_ = tree()->first<HarvestSignals>(HarvestSignals::GROUP))) {
        harvest_->grabbed.connect(this, [this](int) { play("harvest_grab", 0.8f, around(1.0f)); });
        harvest_->pulled.connect(this, [this](Vec3) { pulled(); });
        harvest_->pod_flown.connect(
            this, [this](int pod) { play(sounds.take("harvest_pod", pod + 1), 0.9f); });
        harvest_->finished.connect(this, [this] { play("harvest_done", 1.0f); });
    }
    if (!doll_ && world_ && (doll_ = world_->find<WeatherDollWish>("WeatherDoll"))) {
        // It lets a wish go more softly than it takes one.
        doll_->asked.connect(this, [this](const std::string& weather) {
            play("weather_chime", weather.empty() ? 0.5f : 0.9f);
        });
    }
}

void HarvestAudio::pulled() {
    play("harvest_pop", 1.0f, around(0.7f));
    // The take is drawn now and kept by the callback, while its pitch is chosen only when it
    // sounds, 0.12 s after the pop.
    const Sound crumbs = sounds.draw("harvest_crumbs", random);
    after(CRUMBS_AFTER_S, [this, crumbs] { play(crumbs, 0.8f, around(1.0f)); });
}
