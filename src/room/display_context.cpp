/*
 * Decides whether the device counts as a phone and which way its screen may turn. apply_at_boot
 * works from the stored setting, without a node; once the node enters the tree it asks the
 * session, and falls back to that setting while none is ready. A deferred step then follows the
 * session's events, and a changed answer sets the orientation anew and is stored for the next
 * start.
 */
#include "room/display_context.h"

#include <algorithm>

#include "core/game_session.h"
#include "core/setting.h"
#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/device/arguments.h"
#include "platform/device/device.h"
#include "platform/device/system_info.h"

namespace {

constexpr Setting<bool> MEETING_PORTRAIT{"display", "meeting_portrait", true};

bool stored_meeting() {
    return MEETING_PORTRAIT.get();
}

}  // namespace

const char* DisplayContext::name_of(Policy policy) {
    // Indexed by the enum's value, so the order has to match Policy.
    constexpr const char* NAMES[] = {"", "portrait", "sensor", "sensor_landscape"};
    return NAMES[static_cast<int>(policy)];
}

bool DisplayContext::phone_device() {
    constexpr float HAND_INCHES = 7.9f;
    constexpr float TRUSTED_DPI = 100.0f;  // less is a system that does not know
    if (system_info().kind == SystemInfo::Kind::ANDROID) {
        // The window's diagonal in inches decides: 1080 by 2400 at 400 dpi is 6.6, a phone; 1600
        // by 2560 at 300 dpi is 10.1, not one.
        const Screen& screen = device().screen();
        return screen.dpi > TRUSTED_DPI && screen.window.length() / screen.dpi < HAND_INCHES;
    }
    return lower(system_info().model).starts_with("iphone");
}

DisplayContext::Policy DisplayContext::policy_for(bool is_phone, bool meeting_pending) {
    if (!is_phone)
        return Policy::SENSOR_LANDSCAPE;
    return meeting_pending ? Policy::PORTRAIT : Policy::SENSOR;
}

void DisplayContext::set_policy(Policy policy) {
    if (!system_info().mobile() || policy == Policy::NONE)
        return;
    device().allow_turn(policy == Policy::PORTRAIT ? Device::Turn::PORTRAIT
                        : policy == Policy::SENSOR ? Device::Turn::ANY
                                                   : Device::Turn::LANDSCAPE);
}

void DisplayContext::apply_at_boot(bool fresh_start) {
    set_policy(policy_for(phone_device(), fresh_start || stored_meeting()));
}

// Null until the session is initialized, which leaves the callers with the answer they already
// have.
GameSession* DisplayContext::session() const {
    auto* found = parent() ? parent()->find<GameSession>("GameSession") : nullptr;
    return found && found->initialized ? found : nullptr;
}

void DisplayContext::entered() {
    const bool desktop_preview = !system_info().mobile() && arguments().has("--portrait");
    phone = desktop_preview || phone_device();
    meeting_pending = session() ? meeting_still_to_come() : stored_meeting();
    apply_orientation();
    // Runs later, so that a session added to the parent after this node can still be found.
    defer([this] { follow_meeting(); });
    // Set before the signal, so that its listeners already read true.
    startup_complete = true;
    initialized.emit();
    print_line(format("MOSSGLADE_DEVICE model=%s phone=%s orientation=%s",
                      system_info().model.c_str(), phone ? "true" : "false", name_of(policy)));
}

void DisplayContext::apply_orientation() {
    // Elsewhere policy stays NONE, even where --portrait makes `phone` true.
    if (!system_info().mobile())
        return;
    policy = policy_for(phone, meeting_pending);
    set_policy(policy);
}

bool DisplayContext::meeting_still_to_come() const {
    const GameSession* now = session();
    return now ? !now->view("events").contains("onboarding_done") : meeting_pending;
}

void DisplayContext::follow_meeting() {
    refresh_meeting();
    // Found without session(), because the signal is wanted even from one that is not initialized
    // yet.
    auto* found = parent() ? parent()->find<GameSession>("GameSession") : nullptr;
    if (!found || found->state_changed.connected(this))
        return;
    found->state_changed.connect(this, [this](const std::vector<std::string>& sections) {
        if (std::ranges::count(sections, "events") > 0)
            refresh_meeting();
    });
}

void DisplayContext::refresh_meeting() {
    const bool now = meeting_still_to_come();
    if (now != meeting_pending || policy == Policy::NONE) {
        meeting_pending = now;
        apply_orientation();
    }
    // The next start has to know before it can open the profile.
    if (system_info().mobile() && !arguments().has("--qa") && stored_meeting() != now)
        MEETING_PORTRAIT.set(now);
}
