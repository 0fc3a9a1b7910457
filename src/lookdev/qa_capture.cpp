/*
 * Takes one run of the app from its arguments to a picture, a JSON report and an exit code. On
 * entering the tree the node either removes itself or starts a coroutine, which waits for the
 * room, runs the checks if asked to, sets up the view and may turn the screen. Only then does the
 * per-frame callback begin to count time and collect frame lengths; at the end of that stretch it
 * captures once and quits. Check results gather in one map by label, and a failed check, like a
 * failed save, makes the exit code 1.
 */
#include "lookdev/qa_capture.h"

#include <algorithm>
#include <numeric>

#include "features/dialogue/dialogue_director.h"
#include "features/household/household.h"
#include "lookdev/qa_checks.h"
#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/device/arguments.h"
#include "platform/device/device.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/device/system_info.h"
#include "platform/space/picture_taker.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/display_context.h"
#include "room/inspection.h"
#include "room/lamp_switch.h"
#include "room/placement.h"
#include "room/quality_profile.h"

namespace {

// Both count from the moment the view is prepared, in summed frame times. The first second is left
// out of the samples, so frames still busy with the change of view do not weigh on the average;
// about three seconds are measured.
constexpr double WARM_UP_S = 1.0, MEASURED_UNTIL_S = 4.0;

std::string text_of(Vec2 v) {
    return format("(%g, %g)", v.x, v.y);
}
std::string text_of(Vec3 v) {
    return format("(%g, %g, %g)", v.x, v.y, v.z);
}

}  // namespace

// The name becomes the start of a file name, so dots and slashes are refused and it cannot lead
// out of the folder. The character is taken as unsigned because isalnum is undefined for negative
// values, which bytes above 127 would be as signed chars.
bool QaCapture::safe_name(std::string_view name) {
    return !name.empty() && name.size() <= 64 && std::ranges::all_of(name, [](unsigned char c) {
        return std::isalnum(c) || c == '-' || c == '_';
    });
}

CameraRig* QaCapture::rig() const {
    return parent()->find<CameraRig>("CameraRig");
}

Inspection* QaCapture::inspection() const {
    return parent()->find<Inspection>("Inspection");
}

void QaCapture::entered() {
    const Arguments& given = arguments();
    if (!given.has("--qa") || given.has("--gameplay-qa")) {
        // The node is only freed later, so its processing is switched off for the time it remains.
        free_later();
        set_processing(false);
        return;
    }
    // Remembered here so that capture() can put the earlier setting back before it quits.
    kept_awake_before_ = device().kept_awake();
    device().keep_awake(true);
    scenario_ = given.value("--view").value_or("room");
    folder_ = given.value("--qa-dir").value_or("");
    // Only the form of the name is tested here. A well-formed name that no view has gets as far as
    // stage_view(), which warns and keeps the room as it is.
    if (!safe_name(scenario_)) {
        log_error("--view= takes a name of letters, digits, - and _");
        tree()->quit(1);
        return;
    }
    // Runs beside the coroutine and ends the app if one of its first waits never finishes. It
    // watches only up to ready_, so long checks are not cut off by it.
    after(LONGEST_WAIT_S, [this] {
        if (ready_)
            return;
        log_error("The room was not ready in time for its picture");
        tree()->quit(1);
    });
    start(prepare());
}

Sequence QaCapture::prepare() {
    co_await frames(2);
    // The nodes are looked up anew at each try, so they may appear while this waits.
    co_await until([this] {
        const auto* display = parent()->find<DisplayContext>("DisplayContext");
        return display && display->startup_complete && rig() && rig()->initialized;
    });
    const auto* gameplay = parent()->find<Household>("Gameplay");
    co_await until([gameplay] { return gameplay->initialized; });
    ready_ = true;
    if (arguments().has("--qa-checks")) {
        // The checks live in the coroutine's frame and so outlast every pause of run(). What they
        // tell goes through check() into the map that the report is made from.
        QaChecks checks(*parent(), output_folder(),
                        [this](bool value, const std::string& label) { check(value, label); });
        co_await checks.run();
        print_line("MOSSGLADE_CHECKS " + results().dump());
    }
    // Staged after the checks, because they move the same camera and would undo the view.
    stage_view();
    if (arguments().has("--qa-landscape"))
        co_await turn_screen(parent()->find<DisplayContext>("DisplayContext")->phone, true);
    // Set last, so that no frame of the checks or of the turning screen is measured.
    prepared_ = true;
}

// The fixed view names are tried before the things that can be inspected, so a thing with the same
// name as a view could not be reached.
void QaCapture::stage_view() {
    CameraRig& camera = *rig();
    if (scenario_ == "room_high")
        camera.room_angles.y = 0.52f;
    else if (scenario_ == "room_down")
        camera.room_angles.y = -0.4f;
    else if (scenario_ == "room_overview")
        camera.room_zoom = 1.1f;
    else if (scenario_ == "placement")
        show_placing();
    else if (inspection() && inspection()->find_target(scenario_))
        look_closely(*parent(), scenario_);
    else if (scenario_ != "room")
        log_warning("There is no view called " + scenario_ + ": the room is shown as it is");
}

void QaCapture::look_closely(Node& room, const std::string& thing) {
    auto& inspection = *room.find<Inspection>("Inspection");
    auto& rig = *room.find<CameraRig>("CameraRig");
    inspection.activate(thing);
    const Inspection::Entry* entry = inspection.find_target(thing);
    if (rig.mode == CameraRig::Mode::ROOM && thing != "crow" && entry && entry->node)
        rig.focus_target(entry->target, *entry->node);
}

// A cup on its way over the desk, as the player sees it before letting go.
void QaCapture::show_placing() {
    auto& placement = *parent()->find<Placement>(Placing::NODE);
    placement.begin("cup");
    // If the cup could not be picked up there is nothing to evaluate. The test below then records
    // a failed check, which makes the exit code 1 even without --qa-checks.
    if (placement.active)
        placement.set_candidate(
            placement.evaluate({.id = "cup", .surface_id = "desk", .uv = {-0.7f, -0.22f}}));
    if (!placement.held())
        check(false, "a_cup_can_be_moved");
}

// On a mobile system the device itself is turned and gets 0.7 seconds for it; the phone argument
// counts only for a window on a desktop. Window and content keep the same proportions, 975 to 450
// like 1950 to 900, so the picture is scaled evenly. The sizes are written for landscape and
// swapped for portrait.
Sequence QaCapture::turn_screen(bool phone, bool landscape) {
    if (system_info().mobile()) {
        device().allow_turn(landscape ? Device::Turn::LANDSCAPE : Device::Turn::PORTRAIT);
        co_await seconds(0.7);
        co_return;
    }
    Vec2 window = phone ? Vec2{975, 450} : Vec2{1000, 750};
    Vec2 content = phone ? Vec2{1950, 900} : Vec2{1600, 1200};
    if (!landscape) {
        std::swap(window.x, window.y);
        std::swap(content.x, content.y);
    }
    device().set_window_size(window);
    device().set_content_size(content);
    co_await frames(2);
}

// A label used twice keeps its last value, so an earlier failure would vanish from the report:
// labels have to be distinct.
void QaCapture::check(bool value, const std::string& label) {
    checks_[label] = value;
    if (!value)
        log_error("MOSSGLADE_CHECK_FAILED " + label);
}

Json QaCapture::results() const {
    Json all = Json::object();
    for (const auto& [label, value] : checks_)
        all.set(label, value);
    return all;
}

void QaCapture::process(double dt) {
    if (!prepared_ || captured_)
        return;
    elapsed_ += dt;
    if (elapsed_ > WARM_UP_S)
        samples_.push_back(dt * 1000.0);
    if (elapsed_ > MEASURED_UNTIL_S) {
        // Set before the capture, so that further frames before the app ends cannot start a second
        // one.
        captured_ = true;
        capture();
    }
}

std::string QaCapture::output_folder() const {
    return folder_.empty() ? user_folder() : folder_;
}

std::string QaCapture::base_name() const {
    const bool phone = parent()->find<DisplayContext>("DisplayContext")->phone;
    const auto* quality = parent()->find<QualityProfile>("QualityProfile");
    return scenario_ + (phone ? "_phone_" : "_tablet_") +
           QualityProfile::name_of(quality ? quality->profile : QualityProfile::Profile::BALANCED);
}

void QaCapture::capture() {
    const CameraRig& camera = *rig();
    const auto* display = parent()->find<DisplayContext>("DisplayContext");
    const auto* quality = parent()->find<QualityProfile>("QualityProfile");
    const auto* lamp = parent()->find<LampSwitch>("Lamp/Controller");
    PictureTaker* taker = picture_taker();

    const std::string folder = output_folder();
    const std::string base = join_path(folder, base_name());
    const Files files;
    // Each later step is joined with &=, so a failure is kept but does not stop the rest: the
    // report is still tried when the picture was not saved.
    bool saved = files.make_folder(folder).ok;
    // In the small hours the crow has a word about the time, right across the picture.
    if (auto* talk = parent()->find<DialogueDirector>("DialogueDirector"); talk && !talk->is_busy())
        talk->bubble->hide_bubble(true);
    PictureTaker::Facts facts;
    // Without a picture taker the report is written with the facts as they were initialised, and
    // the missing picture does not count as a failed save.
    if (taker) {
        saved &= save_png(taker->take(*tree()), base + ".png");
        facts = taker->facts(*tree());
    }

    std::ranges::sort(samples_);
    const double sum = std::accumulate(samples_.begin(), samples_.end(), 0.0);
    const auto count = static_cast<double>(samples_.size());
    // The index is cut down to a whole number: with 180 samples, 179 * 0.95 = 170.05 gives index
    // 170 of the sorted list.
    const auto p95 = static_cast<std::size_t>((count - 1.0) * 0.95);
    // True for an empty map, so a run without checks passes.
    const bool passed = std::ranges::all_of(checks_, [](const auto& one) { return one.second; });
    const Json report = Json::object({
        {"device_model", system_info().model},
        {"phone", display->phone},
        {"renderer", facts.renderer},
        {"driver", facts.driver},
        {"platform", system_info().name},
        {"profile",
         QualityProfile::name_of(quality ? quality->profile : QualityProfile::Profile::BALANCED)},
        {"viewport", text_of(tree()->content_size())},
        {"mode", CameraRig::name_of(camera.mode)},
        {"target", inspection() ? inspection()->active_id : ""},
        {"camera_eye", text_of(camera.camera->global_position())},
        {"camera_fov", camera.camera->fov_deg},
        {"room_seat", text_of(camera.room_seat)},
        {"room_angles", text_of(camera.room_angles)},
        {"room_zoom", camera.room_zoom},
        {"focus_angles", text_of(camera.focus_angles)},
        {"focus_zoom", camera.focus_zoom},
        {"lamp_on", lamp && lamp->is_on},
        {"window_focus", inspection() && inspection()->window_mode()},
        {"frames_sampled", samples_.size()},
        {"average_frame_ms", sum / std::max(1.0, count)},
        {"p95_frame_ms", samples_[p95]},
        {"draw_calls", facts.draw_calls},
        {"triangles", facts.triangles},
        {"gpu_mb", static_cast<double>(facts.gpu_bytes) / 1e6},
        {"checks", results()},
        {"checks_passed", passed},
        {"note", "Short runtime sample; not thermal, battery or low-end device validation."},
    });
    saved &= files.write(base + ".json", report.dump(2)).ok;
    print_line("MOSSGLADE_QA " + report.dump());
    if (!saved)
        log_error("The picture or its report could not be saved as " + base);
    device().keep_awake(kept_awake_before_);
    tree()->quit(passed && saved ? 0 : 1);
}
