#pragma once

#include <string>

#include "core/setting.h"
#include "platform/space/render_quality.h"
#include "platform/tree/node.h"

// Puts the player's choice between beauty and battery into force.
class QualityProfile final : public Node {
public:
    enum class Profile { BALANCED, LOW };
    enum class Mode { NONE, BATTERY, SMOOTH, LOW, DESKTOP };
    static const char* name_of(Profile profile);
    static constexpr Setting<std::string_view> CHOICE{"display", "quality", "battery"};

    explicit QualityProfile(Profile start = Profile::BALANCED);

    // Fewer plants, hills and clouds are built then, whatever the player chooses.
    [[nodiscard]] static bool built_for_weak_phones();
    [[nodiscard]] static RenderQuality first_quality();  // that the room will begin with
    static std::string stored_mode();                    // "battery", "smooth" or "low"
    void apply(const std::string& choice);

    Profile profile;  // LOW from the start forces it
    Mode mode = Mode::NONE;

protected:
    void entered() override;

private:
    [[nodiscard]] Mode mode_for(const std::string& choice) const;

    bool forced_low_ = false;
    RenderQuality normal_;
};
