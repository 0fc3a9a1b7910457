/*
 * Plays a room at random from a seed and tells whether it can be left in order. A visit makes a
 * few random acts, then looks for the way home and at last drags a finger to see the view turn.
 * Acts go mostly through touches and events on the tree, with the names of what was done gathered
 * in one string for the report. After every frame the camera log looks at the rig, and a flag
 * shared with the drag tells it whether a finger led the view.
 */
#pragma once

#include <random>
#include <set>
#include <string>
#include <vector>

#include "core/device_settings.h"
#include "core/input_coordinator.h"
#include "core/privacy_consent.h"
#include "features/crow/crow_behavior.h"
#include "features/crow_views/crow_camera_adapter.h"
#include "features/dialogue/reply_bubble.h"
#include "features/talk_scenes/room_director.h"
#include "features/ui/world_ui.h"
#include "platform/canvas/button.h"
#include "platform/device/device.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "support/camera_log.h"
#include "support/played_room.h"

// A window of this size, until it goes.
struct ShownScreen {
    // Only the window changes; the rest of the screen stays as it was found.
    explicit ShownScreen(Vec2 size) {
        Screen screen = before_;
        screen.window = size;
        device().set_screen(screen);
    }
    ~ShownScreen() { device().set_screen(before_); }

private:
    // Taken before the constructor's body runs, so it holds the screen from before the change.
    const Screen before_ = device().screen();
};

// A player with careless fingers goes from the room to the crow, into talks and close-ups and from
// one into the next, and then takes whatever way out the screen shows until the room is back.
class RandomVisits : ShownScreen, public PlayedRoom {
public:
    using PlayedRoom::Options;

    // ShownScreen is the first base: the size is set before PlayedRoom is built and goes back only
    // after PlayedRoom is gone.
    RandomVisits(const Options& options, unsigned seed)
        : ShownScreen(options.screen), PlayedRoom(options), random_(seed) {
        // Consent and the skipped onboarding are set before the room is opened again.
        PrivacyConsent::accept();
        DeviceSettings::shared().set_value("onboarding", "skip", true);
        open_again();
        // frame_s is copied, because options is a reference that may be gone when a frame ends.
        // The exchange clears led_, so one step of a drag marks one frame only.
        after_frame = [this, frame_s = static_cast<float>(options.frame_s)] {
            log.see(gameplay->inspection->rig(), tree->time(), frame_s, std::exchange(led_, false));
        };
        run(2.0);
    }

    // The settings are shared and outlive this player, so the skip must not stay on for the next
    // one.
    ~RandomVisits() { DeviceSettings::shared().set_value("onboarding", "skip", false); }

    // What the player did, when the room did not come back; else nothing.
    std::string visit() {
        // Makes 2 to 8 acts. The finger is tried only once the room is back, since
        // turns_by_a_finger() starts from there.
        done_.clear();
        for (int left = 2 + pick(7); left > 0; --left) {
            act();
            if (tells)
                std::printf("%.1f %s:%s\n", tree->time(), done_.c_str(), where().c_str());
            // One wait in three is drawn from 0.05 to 2 seconds, the others from 0.05 to 0.4, so
            // many acts fall into a movement that is still going on.
            run(0.05 + 0.05 * pick(pick(3) == 0 ? 40 : 8));
        }
        std::string wrong;
        if (!goes_home())
            wrong = "no way back from" + where();
        else if (!turns_by_a_finger())
            wrong = "the room does not answer a finger" + where();
        // where() and done_ both begin with a space, so the parts need none between them.
        return wrong.empty() ? wrong : wrong + " after" + done_;
    }

    [[nodiscard]] double now() const { return tree->time(); }

    CameraLog log;
    bool tells = false;

private:
    // Gives 0 to below - 1; below must be more than 0. The standard fixes the numbers of mt19937
    // but not those of its distributions, so the plain remainder keeps a seed's numbers the same
    // with every library.
    int pick(int below) { return static_cast<int>(random_() % static_cast<unsigned>(below)); }

    void act() {
        const Vec2 screen = tree->content_size();
        const Vec2 crow = on_screen(gameplay->behavior->position() + UP * 0.1f);
        // From 0.05 to 0.941 of the width and from 0.15 to 0.843 of the height. Braces draw x
        // before y.
        const auto anywhere = [&] {
            return screen * Vec2{0.05f + 0.009f * static_cast<float>(pick(100)),
                                 0.15f + 0.007f * static_cast<float>(pick(100))};
        };
        // Two cases in ten each go to a tap on the crow, a double tap and a way out; the other
        // four get one each.
        switch (pick(10)) {
            case 0:
            case 1:
                done_ += " tap_crow";
                tap(crow);
                break;
            case 2:
            case 3:
                done_ += " double_tap";
                // Both taps use the point worked out above, even if the crow moves in between.
                tap(crow);
                run(0.05);
                tap(crow);
                break;
            case 4: {
                const auto& things = gameplay->inspection->registry();
                const auto& thing =
                    things[static_cast<std::size_t>(pick(static_cast<int>(things.size())))];
                done_ += " tap_" + thing.target.target_id;
                // Without a node there is no place to tap, but the name is still noted.
                if (thing.node)
                    tap(on_screen(thing.node->to_global(thing.target.focus_point)));
                break;
            }
            case 5:
                done_ += " tap_somewhere";
                tap(anywhere());
                break;
            case 6:
            case 7:
                press_a_way_out();
                break;
            case 8:
                done_ += " drag";
                drag(anywhere(), anywhere());
                break;
            default:
                done_ += " along";
                if (gameplay->ui->shows(room_hud::Piece::MENU))  // it stands there
                    gameplay->first_below<CrowCameraAdapter>()->enter_follow_view();
        }
    }
    // Twelve steps of a sixtieth of a second. Each carries its distance from the step before, so
    // together they add up to to - from: 240 pixels make twelve steps of 20.
    void drag(Vec2 from, Vec2 to) {
        touch(from, true);
        Vec2 at = from;
        for (int i = 1; i <= 12; ++i) {
            InputEvent event{.kind = InputEvent::Kind::drag,
                             .position = lerp(from, to, static_cast<float>(i) / 12.0f),
                             .pressed = true};
            event.relative = event.position - std::exchange(at, event.position);
            tree->dispatch(event);
            // Set before run(), whose frame reads and clears it.
            led_ = true;
            run(1.0 / 60);
        }
        touch(to, false);
    }
    // As the screen shows it: ×, an arrow back, an answer.
    bool press_a_way_out() {
        static const std::set<std::string> OUT{"Back",      "Close",       "Cancel",
                                               "cancel",    "follow_back", "close",
                                               "free_back", "page_back",   "done"};
        // The buttons are gathered first and tapped after the walk, as a tap may change the tree.
        // True means that something was tapped, not that it closed.
        std::vector<Button*> ways;
        tree->root().visit([&](Node& node) {
            auto* button = dynamic_cast<Button*>(&node);
            if (button && button->visible_in_tree() && !button->disabled() &&
                (OUT.contains(button->name()) || dynamic_cast<dialogue::ReplyBubble*>(button)))
                ways.push_back(button);
        });
        if (ways.empty())
            return false;
        Button& way = *ways[static_cast<std::size_t>(pick(static_cast<int>(ways.size())))];
        done_ += " (" + way.name() + ")";
        tap(way.screen_rect().center());
        return true;
    }
    [[nodiscard]] std::string where() const {
        const CameraRig& rig = gameplay->inspection->rig();
        const dialogue::Runner& talk = *gameplay->director->runner;
        std::string seen = gameplay->ui->shows(room_hud::Piece::END_VIEW) ? "" : " no_end";
        for (const std::string& lease :
             room->find<InputCoordinator>(InputCoordinator::NODE)->active_overlays())
            seen += " lease:" + lease;
        seen += format(" places:%d paused:%d carry:%d", gameplay->placement->active, 0,
                       gameplay->behavior->manipulating);
        return seen + format(" %s%s%s%s %s page:%s talk:%s/%s", CameraRig::name_of(rig.mode),
                             gameplay->in_focus() ? " hour" : "", rig.hold_pose ? " held" : "",
                             rig.gliding() ? " gliding" : "",
                             gameplay->inspection->active_id.c_str(), gameplay->ui->page.c_str(),
                             talk.active ? talk.topic_id.c_str() : "",
                             talk.active ? talk.current["type"].to_text().c_str() : "");
    }
    // The mode alone is not enough: no talk, page or close-up may be open, and the camera must
    // have come within 0.003 of the pose it is making for.
    [[nodiscard]] bool home() const {
        const CameraRig& rig = gameplay->inspection->rig();
        return rig.mode == CameraRig::Mode::ROOM && !rig.hold_pose && !rig.gliding() &&
               gameplay->inspection->active_id.empty() && !gameplay->director->is_busy() &&
               gameplay->ui->page.empty() &&
               distance(rig.camera->global_position(), rig.desired_pose().eye) < 0.003f;
    }
    bool goes_home() {
        // Up to 40 turns, each with 0.9 seconds for movements to settle before it looks. A visible
        // way out comes first; the other touches are tried only when there is none.
        for (int turn = 0; turn < 40; ++turn) {
            run(0.9);
            if (tells)
                std::printf("%.1f %s:%s\n", tree->time(), done_.c_str(), where().c_str());
            if (home())
                return true;
            if (press_a_way_out())
                continue;
            const Vec2 screen = tree->content_size();
            if (gameplay->in_focus()) {  // a long press ends a quiet hour
                // The height moves from 0.15 to 0.65 over six turns, so one thing in the way does
                // not catch every press.
                const Vec2 at = screen * Vec2{0.5f, 0.15f + 0.1f * static_cast<float>(turn % 6)};
                touch(at, true);
                run(2.2);
                touch(at, false);
            }
            if (gameplay->director->is_busy())  // the next line
                tap(screen * Vec2{0.5f, 0.62f});
            else if (turn % 3 == 2)  // a tap beside everything brings the buttons back
                tap(screen * Vec2{0.06f + 0.2f * static_cast<float>(turn % 5), 0.12f});
        }
        // The last turn still touched something after its look, so look once more.
        return home();
    }
    bool turns_by_a_finger() {
        const CameraRig& rig = gameplay->inspection->rig();
        const Vec2 before = rig.room_angles, screen = tree->content_size();
        const float way = before.x > 0.0f ? 0.3f : -0.3f;
        // One may begin on a thing that answers: a drawn curtain leaves only ways up and down.
        for (int i = 0; i < 9; ++i) {
            // A grid of three by three starting points. The last column drags up: i = 5 goes from
            // (0.6, 0.45) to (0.6, 0.25) of the screen.
            const Vec2 from = screen * Vec2{0.4f + 0.1f * static_cast<float>(i % 3),
                                            0.3f + 0.15f * static_cast<float>(i / 3)};
            drag(from, from + (i % 3 == 2 ? Vec2{0.0f, -0.2f * screen.y} : Vec2{way * screen.x}));
            run(0.5);
            if (distance(rig.room_angles, before) > 0.01f)
                return true;
            // The drag may have opened something; the next one has to start from the room again.
            if (!home() && !goes_home())
                return false;
        }
        return false;
    }

    std::mt19937 random_;
    std::string done_;
    bool led_ = false;
};
