#pragma once

#include <optional>
#include <string>

#include "platform/base/vec.h"

// A thing in the room that plays music to which the crow may dance. It joins the group.
class MusicSource {
public:
    static constexpr const char* GROUP = "music_source";

    struct Beat {
        double at = 0.0;  // beats since the first bar began
        float per_second = 2.0f;
        int in_bar = 4;
    };

    virtual ~MusicSource() = default;
    [[nodiscard]] virtual bool playing() const = 0;
    [[nodiscard]] virtual std::string manner() const = 0;  // the style in which one dances to it
    [[nodiscard]] virtual std::optional<Beat> beat() const = 0;  // nothing while none is heard
    [[nodiscard]] virtual Vec3 place() const = 0;
    [[nodiscard]] virtual std::optional<Vec3> listening_place() const { return {}; }
};
