/*
 * Makes the talk's director and connects it to the room. The director knows the room through
 * callbacks and signals: add_dialogue fills the callbacks with lambdas over the household, and the
 * helpers above it translate requests into crow gestures, sparkles, close-ups and turns of the
 * player's head. Several household members join after the talk, so the lambdas look them up when
 * called and test those that may be missing. One TurnedHead is shared by the sparkle and the
 * harvest, and the view it kept is restored when the talk listens again.
 */
#include "features/gameplay/gameplay_dialogue.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <utility>

#include "features/companionship/companion_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_spot.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_anim/crow_thought_bubble.h"
#include "features/edit_mode/edit_mode.h"
#include "features/garden/garden_service.h"
#include "features/garden/harvest_pop.h"
#include "features/garden/peanut_planter.h"
#include "features/household/household.h"
#include "features/sparkle/sparkle_integration.h"
#include "features/talk_scenes/first_sparkle.h"
#include "features/talk_scenes/food_peanuts.h"
#include "features/talk_scenes/harvest_view.h"
#include "features/talk_scenes/hook_mark.h"
#include "features/talk_scenes/pet_through.h"
#include "features/talk_scenes/residents.h"
#include "features/talk_scenes/room_director.h"
#include "features/talk_scenes/stage_hint.h"
#include "features/talk_scenes/talk_activity.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "platform/base/numbers.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"
#include "room/camera_rig.h"
#include "room/inspection.h"

using dialogue::HeadPoint;

namespace {

constexpr Vec3 CROW_HEAD{0.0f, 0.46f, 0.0f};  // above its feet, in its own size
constexpr Vec3 CROW_CHIN{0.0f, 0.24f, 0.0f};
constexpr double BLUSH_S = 3.5;

// Gives the head's place on the screen, whether it is in view, and the distance on the screen from
// head to chin, which serves as a measure of how large the crow appears. Empty when there is no
// crow or camera.
std::optional<HeadPoint> head_on_screen(const Household& gameplay) {
    const Node& world = *gameplay.world;
    const auto* crow = world.find<SpaceNode>("CrowAnchor");
    const CameraRig* rig = gameplay.rig;
    if (!crow || !rig || !rig->camera)
        return {};
    const Vec3 head = crow->to_global(CROW_HEAD);
    const Vec2 point = rig->camera->project(head);
    return HeadPoint{point, rig->camera->in_view(head),
                     rig->camera->project(crow->to_global(CROW_CHIN)).y - point.y};
}

Rect crow_on_screen(const Household& gameplay) {
    constexpr float WIDE = 0.6f;  // of its height
    const auto* crow = gameplay.world->find<SpaceNode>("CrowAnchor");
    const Camera* camera = gameplay.rig ? gameplay.rig->camera : nullptr;
    // A point behind the camera has no usable projection, so the rectangle stays empty.
    if (!crow || !camera || camera->behind(crow->global_position()))
        return {};
    const Vec2 head = camera->project(crow->to_global(CROW_HEAD)),
               feet = camera->project(crow->global_position());
    // With the head at (400, 200) and the feet at (400, 500) the crow is 300 tall, which gives a
    // rectangle 180 wide around (400, 350).
    const float tall = std::abs(feet.y - head.y);
    return Rect::around((head + feet) / 2.0f, {WIDE * tall, tall});
}

// A target other than these three, or one whose node is missing, leaves the crow's look as it is.
void look(CrowAnimator& crow, const Node& world, const std::string& target) {
    const auto* rig = world.find<CameraRig>("CameraRig");
    const auto* window = world.find<SpaceNode>("WindowUnit");
    if (target == "player" && rig && rig->camera)
        crow.face_viewer(rig->camera->global_position());
    else if ((target == "window" || target == "hill") && window)
        crow.look_at(window->global_position() + Vec3{0.0f, 1.6f, -1.0f});
}

// Leaning close or puffed up, the crow would look as if it were still talking. Seated or asleep it
// may stay.
Sequence stand_at_ease(DialogueDirector& director, CrowBehavior& behavior, std::string gesture) {
    CrowAnimator& crow = *behavior.animator;
    for (;;) {
        // Waiting a frame first lets a talk that follows directly make the director busy, and then
        // the crow is left alone.
        co_await frames(1);
        // The crow may still be in the last gesture or already in the clip that follows it.
        // Anything else means that something new has taken over, and this sequence must not cut it
        // short.
        const CrowClip* asked = crow.manifest.clip(gesture);
        const CrowClip* now = crow.manifest.clip(crow.current());
        if (director.is_busy() || crow.is_carried() || !asked || !now ||
            (now != asked && now->id != asked->next))
            co_return;
        // A clip that does not loop is left to run out and is looked at again next frame. The
        // first looping one is where the gesture has settled: standing, it gives way to idling,
        // and other poses are kept.
        if (now->loop) {
            if (now->pose == CrowClip::Pose::STANDS)
                behavior.idle();
            co_return;
        }
    }
}

void let_crow_act(DialogueDirector& director, CrowBehavior& behavior, Node& world) {
    CrowAnimator& crow = *behavior.animator;
    // Shared by two connections: the one for actions writes it and the one for the talk's end
    // takes it.
    const auto gesture = std::make_shared<std::string>();  // the last one of the talk
    director.action_requested.connect(
        &behavior, [&behavior, gesture](const std::string& action, const std::string& clip) {
            const std::string before = behavior.animator->current();
            behavior.play_dialogue(action, clip);
            if (behavior.animator->current() != before)  // not a wink beside what it does anyway
                *gesture = behavior.animator->current();
        });
    director.look_requested.connect(
        &crow, [&crow, &world](const std::string& target) { look(crow, world, target); });
    director.expression_requested.connect(&crow, [&crow](const std::string& layer) {
        // Other expressions are ordinary actions. The blush is a state, so it needs its own end
        // after 3.5 s, and nullopt withdraws the setting without forcing it off.
        if (layer != "blush") {
            crow.play_action(layer);
            return;
        }
        crow.set_blush(true);
        crow.after(BLUSH_S, [&crow] { crow.set_blush(std::nullopt); });
    });
    director.line_spoken.connect(&crow, [&crow](const std::string&, bool) { crow.talk_pulse(); });
    // Where a camera comes to listen, the crow turns to that instead.
    director.topic_started.connect(&behavior, [&behavior, &director](const std::string&) {
        if (!director.is_listening() && behavior.free_for(CrowWish::FACE_PLAYER))
            behavior.present_to(behavior.viewer());
    });
    director.topic_finished.connect(
        &crow, [&director, &behavior, gesture](const std::string&, DialogueDirector::Status) {
            behavior.animator->clear_look();
            // The exchange empties the shared name, so a following talk without a gesture does not
            // inherit this one.
            behavior.start(stand_at_ease(director, behavior, std::exchange(*gesture, "")));
        });
}

// Turns the player's head to the crow while a talk waits for them to do something, and back before
// the talk goes on and keeps their view.
class TurnedHead {
public:
    explicit TurnedHead(Household& gameplay) : gameplay_(gameplay) {}

    void to(Vec3 point) {
        CameraRig& rig = gameplay_.inspection->rig();
        // The first turn keeps the player's own angles. Further turns before back() must not
        // overwrite them with angles that this class has set.
        if (!before_)
            before_ = rig.room_angles;
        rig.look_at_room_point(point);
    }
    void back() {
        // Taking the angles out makes a second call do nothing and lets the next turn keep a fresh
        // view.
        if (before_)
            gameplay_.inspection->rig().room_angles = *std::exchange(before_, {});
    }

private:
    Household& gameplay_;
    std::optional<Vec2> before_;
};

// Beside the crow, where dark wood lies behind it: on the sunny sill nobody would see it.
void let_sparkle_come(FirstSparkle& first, DialogueDirector& director, Household& gameplay,
                      const std::shared_ptr<TurnedHead>& head) {
    constexpr float ASIDE_M = 0.2f, BEFORE_M = 0.17f;
    // Picks a place for the sparkle, has it appear there and returns what sparkle_now gives, or
    // none when there is no sparkle integration yet. It has two cases: a camera that follows the
    // crow, and a player who looks from the room.
    first.let_come = [&director, &gameplay, head] {
        SparkleIntegration* sparkles = gameplay.sparkles;  // joins later than the talk
        if (!sparkles)
            return Vec3::none();
        // This callback can run more than once; without the check one landing would be reported
        // several times.
        if (!sparkles->landed.connected(&director)) {
            sparkles->landed.connect(
                &director, [&director] { director.report_scene_event("sparkle_collected"); });
        }
        // Where the player will look while the talk waits: at the desk, or still at the crow.
        const CrowCamera* camera = gameplay.interactions->camera.get();
        const CrowSpot* home = gameplay.behavior->spots->get_spot("desk.home");
        const Vec3 crow = gameplay.behavior->position();
        if (camera && camera->following())  // on the wood between them
            return sparkles->sparkle_now(
                crow + (gameplay.behavior->viewer() - crow).flat().normalized() * BEFORE_M);
        Vec3 near = crow;
        if (home) {
            // Below the crow in the picture, wherever it stands.
            const Vec3 eye = gameplay.inspection->rig().room_observer(),
                       desk = home->global_position();
            // The share of the way from eye to crow at which the line reaches the desk's depth.
            // With the eye at z 2, the desk at -1 and the crow at -2 it is 3/4, so an eye at x 0
            // and a crow at x 0.4 give x 0.3. The clamp keeps x between the two.
            const float part = std::clamp((desk.z - eye.z) / (crow.z - eye.z), 0.0f, 1.0f);
            near = {lerp(eye.x, crow.x, part), desk.y, desk.z};
            // Aiming halfway between the two gives the crow and the spot below it equal room in
            // the picture.
            head->to((near + crow) / 2.0f);
        }
        // The step aside goes towards the room's x 0: from 0.3 to 0.1, and from -0.3 to -0.1.
        return sparkles->sparkle_now(near + Vec3{near.x > 0.0f ? -ASIDE_M : ASIDE_M, 0.0f, 0.0f});
    };
    first.look = [&gameplay](Vec3 place) { gameplay.animator->look_at(place); };
}

// The crow beside the planter watches the player's face: it belongs into the picture.
void show_planter_and_crow(Household& gameplay) {
    constexpr float BESIDE_M = 0.6f;
    constexpr Vec3 CROW{0.12f, 0.26f, 0.12f};  // half its width, its height, half its depth
    // The ordinary close-up comes first and is what remains when the crow is more than 0.6 m away
    // or the target did not become active.
    gameplay.inspection->activate("peanut");
    const auto* entry = gameplay.inspection->find_target("peanut");
    const Vec3 crow = gameplay.behavior->position();
    if (!entry || !entry->node || gameplay.inspection->active_id != "peanut" ||
        distance(crow, entry->node->global_position()) > BESIDE_M)
        return;
    // A copy, so the widened framing holds for this visit and the registered target keeps its own.
    InspectionTarget both = entry->target;
    Box seen = both.bounds();
    // The bounds are in the planter's own space, so the crow's two opposite corners are converted
    // before they are added. They span 0.24 m across, 0.26 m up from its position and 0.24 m deep.
    seen.add(entry->node->to_local(crow - Vec3{CROW.x, 0.0f, CROW.z}));
    seen.add(entry->node->to_local(crow + CROW));
    both.focus_point = seen.center();
    both.framing_size_override = seen.size();
    gameplay.inspection->rig().focus_target(both, *entry->node);
}

// Gives the harvest scene its hands and eyes in the room. The callbacks work on the close-up named
// "peanut", and the shared head turns the player to the crow or to the planter when no close-up is
// open.
void lead_to_harvest(HarvestView& harvest, Household& gameplay,
                     const std::shared_ptr<TurnedHead>& head) {
    harvest.open = [&gameplay] {
        if (gameplay.inspection)
            show_planter_and_crow(gameplay);
    };
    harvest.is_open = [&gameplay] {
        return gameplay.inspection && gameplay.inspection->active_id == "peanut";
    };
    harvest.close = [&gameplay, head] {
        Inspection* const inspection = gameplay.inspection;
        // Another close-up, or none, is not this scene's to close.
        if (!inspection || inspection->active_id != "peanut")
            return;
        // While the talk still waits, the player goes back to the room in the usual way and is
        // then turned to the crow. The order matters, since the head's angles belong to the room
        // view.
        if (!gameplay.director->is_listening()) {
            inspection->return_to_room();
            head->to(gameplay.behavior->position());
            return;
        }
        // The talk has the player's touches already, and its camera comes in this frame.
        inspection->active_id.clear();
        // The close-up is taken down directly here, without return_to_room, and the head is not
        // turned: the listening camera sets the view.
        inspection->rig().close_up.end();
        inspection->rig().mode = CameraRig::Mode::ROOM;
    };
    harvest.face = [&gameplay, head] {
        // During a close-up the room angles are not what the player sees, so the head is left
        // alone.
        if (gameplay.planter && gameplay.inspection && gameplay.inspection->active_id.empty())
            head->to(gameplay.planter->global_position());
    };
    harvest.in_sight = [&gameplay] {
        // The world's current camera is asked, not the rig's, so the answer also holds while
        // another camera shows the room. It tests the planter's position, not its whole outline.
        const Camera* camera = SpaceWorld::of(*gameplay.world).camera();
        return camera && gameplay.planter && camera->in_view(gameplay.planter->global_position());
    };
    harvest.set_awaited = [&gameplay](bool on) {
        if (gameplay.harvest)  // joins later than the talk
            gameplay.harvest->awaited = on;
    };
    harvest.set_glow = [&gameplay](bool on) {
        // Whether motion is reduced is read when the glow is switched, so a changed setting counts
        // from the next switch.
        if (gameplay.planter)
            gameplay.planter->set_glow(on, gameplay.reduce_motion());
    };
}

}  // namespace

// Builds the director and all that hangs on it, and returns it still owned by the world. The
// household needs its world, session and modules by now; the crow's part is skipped when there is
// no behavior.
RoomDirector& add_dialogue(Household& gameplay) {
    Node& world = *gameplay.world;
    auto made = std::make_unique<RoomDirector>();
    made->set_name("DialogueDirector");
    // Set before the node joins the world. Gameplay starts the arrival itself, after the rest of
    // the room stands.
    made->auto_arrive = false;
    made->supported_cues = {"tin_rattle", "tin_glow", "crow_tumble_out"};
    RoomDirector& director = world.add(std::move(made));
    director.set_anchor_provider([&gameplay] { return head_on_screen(gameplay); });
    director.placing = [&gameplay] {  // the room's things join later than the talk
        return (gameplay.inspection && gameplay.inspection->placing()) ||
               (gameplay.edit_mode && gameplay.edit_mode->on());
    };
    // Made before the scenes below, which take it by reference and share this one hint.
    auto& hint = director.make<StageHint>("StageHint");
    hint.crow = [&gameplay] { return crow_on_screen(gameplay); };
    if (CrowBehavior* crow = gameplay.behavior) {
        let_crow_act(director, *crow, world);
        director.crow_ready = [crow] { return crow->prepare_for_dialogue(); };
        // A word in passing is no reason to leave one's seat.
        director.crow_petted = [crow] {
            // Petting under way counts at once. A seated crow also passes, provided that it keeps
            // no companion mode and is free for a remark.
            return crow->petting || (crow->seated() && crow->companion_mode.empty() &&
                                     crow->free_for(CrowWish::REMARK));
        };
        // Stricter than the crow's own freedom: during a quiet hour remarks are held back even if
        // the crow could make them.
        director.can_remark = [crow, &gameplay] {
            const CompanionSession* hour = gameplay.companion_session;
            return crow->free_for(CrowWish::REMARK) &&
                   (!hour || hour->phase() == CompanionSession::Phase::IDLE);
        };
        director.make<PetThrough>("PetThrough", director, *crow, hint);
        director.make<Residents>("Residents", director, gameplay);
        director.make<FoodPeanuts>("FoodPeanuts", director, *crow).give =
            [&gameplay](int amount, const std::string& gift, Vec3 from) {
                gameplay.garden->gift_peanuts(amount, gift, from);
            };
    }
    auto& activity = director.make<TalkActivity>("TalkActivity", director);
    director.cue_ready = [&activity](const std::string& cue) { return activity.can_play(cue); };
    // One shared instance, because the sparkle and the harvest may both turn the head in the same
    // talk. With one each, the second would keep the first one's turned view as the player's own.
    const auto head = std::make_shared<TurnedHead>(gameplay);
    // Listening means that the talk goes on with its own camera, so the player's view is put back
    // at this moment.
    director.listening_changed.connect(&director, [head](bool listening) {
        if (listening)
            head->back();
    });
    let_sparkle_come(director.make<FirstSparkle>("FirstSparkle", director, hint), director,
                     gameplay, head);
    lead_to_harvest(director.make<HarvestView>("HarvestView", director, hint), gameplay, head);
    // This node goes under the household's modules, not under the director whose topics it points
    // to.
    HookMark& mark = gameplay.modules->add(std::make_unique<HookMark>(director));
    // Every condition that can be checked must agree. A missing thought bubble, quiet hour, crow
    // or interface counts as no objection.
    mark.allowed = [&gameplay] {
        const auto* thought = gameplay.animator ? gameplay.animator->thought_bubble() : nullptr;
        const CompanionSession* hour = gameplay.companion_session;
        // It stays while the crow hops about: a tap must find what was there a moment ago.
        return !(thought && thought->open()) &&
               (!hour || hour->phase() == CompanionSession::Phase::IDLE) &&
               (!gameplay.behavior || gameplay.behavior->free_for(CrowWish::SHOW_ITSELF)) &&
               (!gameplay.ui || gameplay.ui->world_hud_available());
    };
    const auto take_motion = [&director, &mark, &gameplay](const std::vector<std::string>&) {
        mark.reduce_motion = gameplay.reduce_motion();
        director.set_reduce_motion(mark.reduce_motion);
    };
    // The signal reports later changes, so the setting that holds now has to be taken once by
    // hand. The list of changed sections is ignored.
    take_motion({});
    gameplay.session->state_changed.connect(&mark, take_motion);
    return director;
}
