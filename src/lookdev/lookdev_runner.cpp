/*
 * Takes a picture of the room for each pairing of style and view, then writes done.json and ends
 * the app with 0 or 1. entered checks that the run is possible, read_request fills the lists and
 * makes the folder, and run is a coroutine that lets frames pass between its steps. A style is
 * applied once and stays for its views. Once run has started, a failed picture does not stop it:
 * failed_ is set and finish turns it into the exit code. worn_ carries the replaced materials from
 * one style to the next, so that each starts from the room as built.
 */
#include "lookdev/lookdev_runner.h"

#include <algorithm>
#include <map>
#include <set>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_spot.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "lookdev/lookdev_styles.h"
#include "lookdev/qa_capture.h"
#include "platform/base/json_values.h"
#include "platform/base/log.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/device/arguments.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/space/picture_taker.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "sky/outside_vista.h"
#include "ui/dev_tools.h"

namespace {

constexpr int EXTRA_FRAMES = 45;  // cuts, weather and light have come to rest
constexpr double LONGEST_SETTLE_S = 10.0;

Json list_of(const std::vector<std::string>& names) {
    Json list = Json::array();
    for (const std::string& name : names)
        list.push(name);
    return list;
}

}  // namespace

void LookdevRunner::entered() {
    if (!arguments().has("--lookdev")) {
        free_later();
        return;
    }
    // Started before anything else, since the waits in run have no limit of their own: a crow that
    // never comes to rest would otherwise keep the app open.
    after(LONGEST_RUN_S, [this] {
        fail("the pictures took too long");
        tree()->quit(1);
    });
    if (!DevTools::available())
        fail("only runs with --dev-tools in what players get");
    else if (!picture_taker())
        fail("needs a screen, or --offscreen");
    // The request is read after the checks have passed, so a run that cannot take pictures makes
    // no folder.
    if (!failed_ && read_request())
        start(run());
    else
        tree()->quit(1);
}

bool LookdevRunner::read_request() {
    std::string text;
    if (const auto path = arguments().value("--lookdev-request"))
        if (const FileResult file = Files().read(*path, text, 1'000'000); !file)
            log_warning("The usual pictures are taken: " + file.error);
    // Without a request, or with one that cannot be read, each lookup below falls back to its
    // usual value. Four styles by four views then make sixteen pictures.
    const Json request = Json::parse(text).value;
    styles_ = to_texts(request["styles"], {LookStyle::ORDER.begin(), LookStyle::ORDER.end()});
    views_ = to_texts(request["views"], {"room", "blanket", "crow", "window"});
    // A settle of 30 becomes 10 and one of -1 becomes 0.
    settle_s_ =
        std::clamp(static_cast<double>(request["settle"].to_float(1.3f)), 0.0, LONGEST_SETTLE_S);
    const std::string out = request["out"].to_text("run");
    folder_ = join_path(join_path(folder_of(data_folder()), "qa/lookdev"), out);

    // Style, view and folder names become parts of paths, so they are checked before anything is
    // made on disk. The loops go on after a bad name, and one run reports them all.
    if (!QaCapture::safe_name(out))
        fail("the folder's name takes letters, digits, - and _");
    for (const std::string& style : styles_)
        if (!QaCapture::safe_name(style))
            fail("a style takes a name of letters, digits, - and _");
        else if (!LookStyle::named(style))
            log_warning("LOOKDEV unknown style " + style);  // the room shows as it is
    for (const std::string& view : views_)
        if (!QaCapture::safe_name(view))
            fail("a view takes a name of letters, digits, - and _");
    if (!failed_ && !Files().make_folder(folder_))
        fail("no folder for the pictures: " + folder_);
    return !failed_;
}

Sequence LookdevRunner::run() {
    const auto* gameplay = parent()->find<Household>("Gameplay");
    const auto* rig = parent()->find<CameraRig>("CameraRig");
    // The steps below reach through both nodes to their parts, so they wait until both are set up.
    co_await until([=] { return gameplay->initialized && rig->initialized; });
    co_await frames(2);
    for (const std::string& style : styles_) {
        apply(style);
        for (const std::string& view : views_) {
            co_await show(view);
            // Posed last, so that the crow has held still for the settling time and the extra
            // frames when the picture is taken.
            co_await pose_crow();
            co_await seconds(settle_s_);
            co_await frames(EXTRA_FRAMES);
            // Style "base" and view "room" give base__room.png.
            take(style + "__" + view + ".png");
        }
    }
    finish();
}

void LookdevRunner::apply(const std::string& name) {
    const LookStyle* known = LookStyle::named(name);
    // An unknown style is shown with the light of "base", though its pictures keep the name that
    // was asked for. ORDER[0] must stay a name in the table, as the pointer is followed unchecked.
    const LookStyle& style = known ? *known : *LookStyle::named(LookStyle::ORDER[0]);
    parent()->find<ViewLighting>("LightingRig/ViewLighting")->tune(style.light);
    parent()->find<SunLight>("LightingRig/WindowLight")->shadow_blur = style.shadow_blur;
    if (!style.weather.empty())
        parent()->find<OutsideVista>("OutsideVista")->set_weather(style.weather, true);
    paint(style);
}

// The room as built, and over it copies of what the style paints anew.
void LookdevRunner::paint(const LookStyle& style) {
    // Last style's copies come off first. Otherwise active_material below would return them, and
    // the new colours would go over the old ones.
    for (const Worn& one : worn_)
        if (one.mesh)
            one.mesh->set_surface_material(one.surface, one.before);
    worn_.clear();
    // One copy for each worn material: surfaces that share a material share its copy too.
    std::map<MaterialRef, MaterialRef> copies;
    std::set<std::string_view> found;
    const auto dress = [&](const Material& worn, std::string_view name) {
        MaterialRef copy = worn.copy();
        // The outline is a material of its own hanging on next_pass. It is copied as well, or
        // painting it would change the outline of the original.
        if (copy->next_pass)
            copy->next_pass = copy->next_pass->copy();
        for (const LookStyle::Paint& paint : style.paints)
            if (Material* part = paint.outline ? copy->next_pass.get() : copy.get();
                part && paint.material == name)
                part->set(paint.parameter, paint.value);
        copy->set("key_dir", Vec3{});  // the room's light knows only the first one
        return copy;
    };
    parent()->visit([&](Node& node) {
        auto* mesh = as<MeshNode>(&node);
        for (std::size_t i = 0; mesh && mesh->mesh() && i < mesh->mesh()->surfaces.size(); ++i) {
            const std::string& name = mesh->mesh()->surfaces[i].material_name;
            const MaterialRef worn = mesh->active_material(i);
            if (!worn || !std::ranges::count(style.paints, name, &LookStyle::Paint::material))
                continue;
            found.insert(name);
            // What is kept is the override, which may be null, and not the material seen. Putting
            // null back lets the mesh's own material show again.
            worn_.push_back({mesh, i, mesh->surface_override(i)});
            MaterialRef& copy = copies[worn];
            if (!copy)
                copy = dress(*worn, name);
            mesh->set_surface_material(i, copy);
        }
    });
    // insert succeeds just for a name not yet seen, so it finds the missing ones and also keeps
    // the warning to one: ten paints for an absent "crow" warn once.
    for (const LookStyle::Paint& paint : style.paints)
        if (found.insert(paint.material).second)
            log_warning("LOOKDEV missing target materials/" + std::string(paint.material));
}

Sequence LookdevRunner::show(std::string view) {
    // view is taken by value because the coroutine goes on after its waits, when a reference could
    // have lost its string.
    auto& inspection = *parent()->find<Inspection>("Inspection");
    auto& rig = *parent()->find<CameraRig>("CameraRig");
    parent()->find<Household>("Gameplay")->director->close();  // it would cover the room
    co_await frames(1);
    const bool whole_room = view.starts_with("room");
    // Asked before the camera is touched, so an unknown name leaves the last view standing. The
    // picture is still taken, under the unknown name.
    if (!whole_room && !inspection.find_target(view)) {
        log_warning("LOOKDEV there is no view called " + view + ": the last one is shown");
        co_return;
    }
    auto& beside = *parent()->find<Household>("Gameplay")->interactions->camera;
    // The view before may have left the camera beside the crow or close to a thing, so both are
    // ended before the room's angles and zoom are set.
    beside.exit_follow();
    inspection.return_to_room();  // its light too: the window darkens it
    // A name that merely starts with "room" shows the plain room: just room_down tilts the camera
    // and room_overview changes the zoom.
    rig.room_angles = {0.0f, view == "room_down" ? -0.4f : 0.0f};
    rig.room_zoom = view == "room_overview" ? 1.1f : 1.0f;
    if (view == "crow") {
        co_await pose_crow();  // it is looked at from where it will be
        beside.start_close();
    } else if (!whole_room) {
        QaCapture::look_closely(*parent(), view);
    }
}

// Each picture finds it in the same place, at the same moment of the same clip.
Sequence LookdevRunner::pose_crow() {
    constexpr float YAW = radians(-43.0f);  // it shows itself from three quarters
    CrowBehavior& crow = *parent()->find<Household>("Gameplay")->behavior;
    // The brain is switched off before the crow is stopped, so that it cannot start something new
    // during the wait. Nothing here switches it on again.
    crow.brain->enabled = false;
    crow.stop_for_user();
    co_await until([&crow] { return !crow.is_moving(); });  // it flies to the window and back
    crow.locomotion->restore_pose(crow.spots->get_spot("desk.home")->global_position(), YAW);
    crow.animator->inserts_enabled = false;
    crow.animator->play("idle_still", 1.0f, true);
    // A point ahead of it, a little raised: for -43 degrees the offset is about (-0.68, 0.2,
    // 0.73), so its look agrees with its turn.
    crow.face_point(crow.position() + Vec3{std::sin(YAW), 0.2f, std::cos(YAW)});
}

void LookdevRunner::take(const std::string& name) {
    // files_ takes the names that were really saved. A failure marks the run, and the next picture
    // is still tried.
    if (save_png(picture_taker()->take_world(*tree()), join_path(folder_, name)))
        files_.push(name);
    else
        fail(name + " cannot be saved");
}

void LookdevRunner::fail(const std::string& why) {
    // Marks and logs without ending anything: entered quits by itself, and run goes on to finish.
    failed_ = true;
    log_error("LOOKDEV " + why);
}

void LookdevRunner::finish() {
    const LocalTime now = parent()->find<Household>("Gameplay")->session->clock.local_datetime();
    const Json done =
        Json::object({{"styles", list_of(styles_)},
                      {"views", list_of(views_)},
                      {"files", files_},
                      {"finished", format("%04d-%02d-%02dT%02d:%02d:%02d", now.year, now.month,
                                          now.day, now.hour, now.minute, now.second)}});
    // Written before the exit code is chosen, so a missing done.json also ends in 1.
    if (!Files().write(join_path(folder_, "done.json"), done.dump(1)))
        fail("done.json cannot be saved");
    // Printed after failures too; the exit code tells whether everything went well.
    print_line("MOSSGLADE_LOOKDEV_DONE " + folder_);
    tree()->quit(failed_ ? 1 : 0);
}
