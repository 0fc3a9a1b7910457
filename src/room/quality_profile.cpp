/*
 * Turns the stored choice, the kind of device and the build into a render quality and a frame cap.
 * entered() reads the project's settings once as the normal quality, and apply() then picks
 * between that and a reduced copy. A build or start profile for weak phones overrules the choice,
 * and computers ignore it.
 */
#include "room/quality_profile.h"

#include <algorithm>
#include <array>

#include "platform/base/log.h"
#include "platform/device/arguments.h"
#include "platform/device/device.h"
#include "platform/device/folders.h"
#include "platform/device/system_info.h"
#include "platform/space/light.h"
#include "platform/space/space_world.h"

namespace {

// Of the up to 4.6 million on a phone. More is not seen at arm's length, but felt in the pocket.
constexpr int PHONE_PIXELS = 1'200'000;
// stored_mode() replaces whatever is not listed here with the usual choice, so a new mode has to
// be added here as well.
constexpr std::array<const char*, 3> CHOICES{"battery", "smooth", "low"};

RenderQuality project_quality() {
    RenderQuality quality;
    quality.scale = project_setting("display/scale").to_float(1.0f);
    if (system_info().mobile())
        quality.most_pixels = PHONE_PIXELS;
    quality.samples = static_cast<int>(project_setting("display/samples").to_int(2));
    quality.shadow_size = static_cast<int>(project_setting("display/shadow_size").to_int(2048));
    return quality;
}

// Three quarters of the pixels each way, rough edges and coarser shadows.
RenderQuality low_quality(RenderQuality quality) {
    quality.scale = 0.75f;
    quality.samples = 1;
    quality.shadow_size = 1024;
    quality.soft_shadows = false;
    return quality;
}

}  // namespace

bool QualityProfile::built_for_weak_phones() {
    return arguments().has("--low") || project_setting("build/low").to_bool();
}

RenderQuality QualityProfile::first_quality() {
    // On a computer a stored "low" has no effect; only the build or the argument lowers it there.
    const bool low = built_for_weak_phones() || (system_info().mobile() && stored_mode() == "low");
    return low ? low_quality(project_quality()) : project_quality();
}

const char* QualityProfile::name_of(Profile profile) {
    return profile == Profile::LOW ? "low" : "balanced";
}

QualityProfile::QualityProfile(Profile start) : Node("QualityProfile"), profile(start) {}

std::string QualityProfile::stored_mode() {
    const std::string stored = CHOICE.get();
    return std::ranges::count(CHOICES, stored) > 0 ? stored : std::string(CHOICE.usual);
}

void QualityProfile::entered() {
    // Settled before apply(), which overwrites the profile this is read from.
    forced_low_ = profile == Profile::LOW || built_for_weak_phones();
    normal_ = project_quality();
    SpaceWorld::of(*this).quality = normal_;
    apply(stored_mode());
    print_line(std::string("MOSSGLADE_QUALITY ") + name_of(profile));
}

// Being forced low comes first, even on a computer. On a phone any choice but "low" and "smooth"
// ends as battery.
QualityProfile::Mode QualityProfile::mode_for(const std::string& choice) const {
    if (forced_low_)
        return Mode::LOW;
    if (!system_info().mobile())
        return Mode::DESKTOP;
    return choice == "low" ? Mode::LOW : choice == "smooth" ? Mode::SMOOTH : Mode::BATTERY;
}

void QualityProfile::apply(const std::string& choice) {
    mode = mode_for(choice);
    profile = mode == Mode::LOW ? Profile::LOW : Profile::BALANCED;
    device().set_frame_cap(mode == Mode::SMOOTH || mode == Mode::DESKTOP ? 60 : 30);
    // Starts from the normal quality each time, not from the current one, so leaving low restores
    // everything.
    SpaceWorld::of(*this).quality = mode == Mode::LOW ? low_quality(normal_) : normal_;
    if (auto* sun = parent() ? parent()->find<Light>("LightingRig/WindowLight") : nullptr)
        sun->shadows = true;
}
