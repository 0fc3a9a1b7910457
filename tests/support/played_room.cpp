/*
 * Runs the whole room without a window, on a clock that moves only when told to, so that a test
 * can play hours in moments. The constructor sets arguments, clock and luck before open() builds
 * the tree, since the room starts from them; the destructor puts them back. Time passes in run(),
 * which until() and tap() build on, and open_again() puts a new tree on the same saved profile.
 * The helpers that prepare a player write straight into the session.
 */
#include "support/played_room.h"

#include <cmath>

#include "core/game_session.h"
#include "features/garden/garden_service.h"
#include "platform/base/random.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/clock.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/sound/sound_system.h"
#include "platform/space/space_world.h"
#include "room/inspection.h"
#include "scenes/main_scene.h"

namespace {

// On a holiday the crow begins to talk by itself, and at night it sleeps.
constexpr std::int64_t PLAIN_NOON = 1780200000;

}  // namespace

PlayedRoom::PlayedRoom(const Options& options) : options_(options) {
    Arguments given = before_;
    given.user = options.switches;
    given.tool_run = options.tool_run;
    set_arguments(given);
    // The plain noon leaves 14400 seconds after whole days, 4:00 in UTC; the zone's 480 minutes
    // make it 12:00.
    const std::int64_t start = options.start_unix > 0 ? options.start_unix : PLAIN_NOON;
    Clock::start({.by_frames = true,
                  .set_start = true,
                  .start_unix = static_cast<double>(start),
                  .set_zone = true,
                  .zone_minutes = 480});
    Random::repeat(1);
    Files().remove_all(user_path("profiles"));
    open();
}

PlayedRoom::~PlayedRoom() {
    // The tree goes first, while the clock and the arguments it ran on still stand.
    tree.reset();
    Random::repeat(0);
    Clock::start({});
    set_arguments(before_);
}

void PlayedRoom::open() {
    tree = std::make_unique<SceneTree>();
    tree->root().make<CanvasStage>("CanvasStage");
    tree->resize(options_.screen, options_.screen);
    room = &tree->root().add(make_main_scene());
    gameplay = room->find<Gameplay>("Gameplay");
    run(options_.frame_s);
}

// Killed, the app gets no notice that it pauses, so only what it had saved by then is left. The
// time away passes while no tree stands. Pointers into the old room end here; `room` and
// `gameplay` are set anew.
void PlayedRoom::open_again(End how, double away_s) {
    if (how == End::CLOSED)
        tree->notify(Notice::paused);
    tree.reset();
    Clock::advance(away_s);
    open();
}

void PlayedRoom::know_player(int golden_drops) {
    // Before the snapshot, which is written back whole: what this changes would be lost otherwise.
    gameplay->garden->sync_growth();
    Json profile = gameplay->session->snapshot();
    profile.edit("wallet").set("golden_drops", golden_drops);
    profile.edit("events").set("met", Json::object({{"at", 1}}));
    gameplay->session->commit_snapshot(profile);
}

void PlayedRoom::settle_in() {
    // This sets the golden drops to 0, so a test that wants some calls know_player() with them
    // afterwards.
    know_player();
    Json events = gameplay->session->section("events");
    for (const char* event : {"box_opened", "onboarding_done"})
        events.set(event, Json::object({{"at", 1767225600}}));
    gameplay->session->commit_sections({{"events", events}});
    for (const char* crow : {"CrowAnchor", "CrowAnchor/Crow"})
        room->find(crow)->set_visible(true);
}

void PlayedRoom::own(const std::string& item) {
    Json inventory = gameplay->session->section("inventory");
    inventory.set(item, Json::object({{"owned", true}, {"displayed", true}}));
    gameplay->session->commit_sections({{"inventory", inventory}});
}

void PlayedRoom::run(double seconds) {
    // Rounded to whole frames: 0.05 seconds are 3 at 60 a second, and less than half a frame is
    // none.
    for (long left = std::lround(seconds / options_.frame_s); left > 0; --left) {
        Clock::advance(options_.frame_s);
        tree->frame(options_.frame_s);
        if (SoundSystem* sound = SoundSystem::current())
            sound->update(options_.frame_s);
        if (after_frame)
            after_frame();
    }
}

bool PlayedRoom::until(const std::function<bool()>& condition, double seconds) {
    // Asked before each frame and once more at the end, so what is true already costs no time and
    // the last frame counts too.
    for (double passed = 0.0; passed < seconds; passed += options_.frame_s) {
        if (condition())
            return true;
        run(options_.frame_s);
    }
    return condition();
}

void PlayedRoom::touch(Vec2 point, bool pressed, int finger) {
    InputEvent event{.kind = InputEvent::Kind::touch, .position = point, .pressed = pressed};
    event.index = finger;
    tree->dispatch(event);
}

void PlayedRoom::tap(Vec2 point) {
    touch(point, true);
    // Frames between the two events let the room see the finger down before it is lifted.
    run(0.05);
    touch(point, false);
    run(0.05);
}

Vec2 PlayedRoom::point_of(std::string_view thing) const {
    // The thing has to be one of the inspection's targets. Its focus point is in the node's own
    // space, so it follows the node.
    const auto* found = gameplay->inspection->find_target(thing);
    return on_screen(found->node->to_global(found->target.focus_point));
}

Vec2 PlayedRoom::on_screen(Vec3 point) const {
    return SpaceWorld::main(*tree).camera()->project(point);
}
