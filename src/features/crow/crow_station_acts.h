#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "features/crow/book_reading.h"
#include "features/crow/crow_station_resolver.h"

class CrowBehavior;

// What the crow does at a station, one step at a time. Whoever keeps it there decides when.
class StationActs final : public Node {
public:
    void bind(CrowBehavior& actor);

    // Hour and weather, as the file of stations names them.
    [[nodiscard]] static CrowStation::Sky sky(const Node& world);
    [[nodiscard]] static double room_minutes(const Node& world);  // of the day
    // Night falls at half past eight, when most people come: it stays up for two hours more.
    [[nodiscard]] static bool sits_up(const Node& world);

    // The step does not happen this time.
    [[nodiscard]] bool skips(const CrowStation::Step& step, bool first_round,
                             const StationSpot& spot, Random& random) const;
    [[nodiscard]] std::string first_known(const std::vector<std::string>& clips) const;  // or ""
    [[nodiscard]] bool plays(std::string_view clip) const;  // also when it does a bit in between
    void face(std::string_view look, const StationSpot& spot, Random& random);
    void tilt(float degrees, float seconds, Random& random);
    void play(const std::string& clip, float speed = 1.0f);

    [[nodiscard]] BookReading::Play player() {
        return [this](const std::string& clip, float speed) { play(clip, speed); };
    }
    [[nodiscard]] BookReading& book() { return *book_; }

private:
    CrowBehavior* actor_ = nullptr;
    BookReading* book_ = nullptr;
};
