/*
 * Ties the room's time offset, kept in the session's metadata section, to the sky clock. A new
 * offset is only committed here; when the session reports metadata as changed, sync hands the
 * stored value to the clock and tells listeners. bind must come first, since context and the
 * setter read the session unchecked.
 */
#include "sky/room_environment.h"

#include <algorithm>
#include <cstdlib>

#include "core/game_session.h"
#include "sky/sky_clock.h"

namespace {

constexpr const char* OFFSET = "room_time_offset_minutes";
constexpr int MOST_MINUTES = 1440;

}  // namespace

void RoomEnvironment::bind(Node& gameplay) {
    Node& world = *gameplay.parent();
    session_ = world.find<GameSession>("GameSession");
    sky_ = world.find<SkyClock>("SkyClock");
    if (!sky_)
        return;
    sky_->use_clock(session_->clock);
    drop_old_weather_override();
    session_->state_changed.connect(this, [this](const std::vector<std::string>& sections) {
        if (std::ranges::count(sections, "metadata"))
            sync();
    });
    sky_->changed.connect(this, [this](const SkyState&) { changed.emit(context()); });
    // Set before the tick, which works out the room's minutes from it.
    sky_->room_time_offset_minutes = context().room_time_offset_minutes;
    sky_->tick(true);  // the room opens in its own weather, not on the way there
}

// Earlier versions forced a weather here.
void RoomEnvironment::drop_old_weather_override() {
    Json metadata = session_->section("metadata");
    if (metadata.erase("weather_override"))
        session_->commit_sections({{"metadata", metadata}});
}

void RoomEnvironment::sync() {
    if (!sky_)
        return;
    sky_->room_time_offset_minutes = context().room_time_offset_minutes;
    sky_->tick(false);
    // The clock stays silent when the sky is the same, say from 12:00 to 13:00, both day, so the
    // new offset is told here in any case.
    changed.emit(context());
}

RoomEnvironment::Context RoomEnvironment::context() const {
    Context now{.room_time_offset_minutes =
                    static_cast<int>(session_->view("metadata")[OFFSET].to_int())};
    if (sky_) {
        now.weather = sky_->current_weather();
        now.room_phase = sky_->state().time;
    }
    return now;
}

bool RoomEnvironment::set_room_time_offset_minutes(int minutes) {
    // A whole day either way still passes: 1440 is kept, 1441 is refused before anything is read.
    if (std::abs(minutes) > MOST_MINUTES)
        return false;
    if (context().room_time_offset_minutes == minutes)
        return true;
    Json metadata = session_->section("metadata");
    metadata.set(OFFSET, minutes);
    return session_->commit_sections({{"metadata", metadata}});
}
