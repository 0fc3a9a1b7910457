#include "features/gameplay/gameplay_dialogue.h"

#include <cmath>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_spot.h"
#include "features/crow_anim/crow_animator.h"
#include "features/gameplay/gameplay.h"
#include "features/garden/garden_service.h"
#include "features/garden/harvest_pop.h"
#include "features/garden/peanut_planter.h"
#include "features/sparkle/sparkle_integration.h"
#include "features/talk_scenes/first_sparkle.h"
#include "features/talk_scenes/food_peanuts.h"
#include "features/talk_scenes/harvest_view.h"
#include "features/talk_scenes/hook_mark.h"
#include "features/talk_scenes/pet_through.h"
#include "features/talk_scenes/stage_hint.h"
#include "features/talk_scenes/talk_activity.h"
#include "features/talk_scenes/world_dialogue_adapter.h"
#include "features/touch/world_interactions.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/inspection.h"

using dialogue::HeadPoint;

namespace {

constexpr Vec3 CROW_HEAD{0.0f, 0.46f, 0.0f};  // above its feet, in its own size
constexpr double BLUSH_S = 3.5;

std::optional<HeadPoint> head_on_screen(const Node& world) {
    const auto* crow = world.find<SpaceNode>("CrowAnchor");
    const auto* rig = world.find<CameraRig>("CameraRig");
    if (!crow || !rig || !rig->camera)
        return {};
    const Vec3 head = crow->to_global(CROW_HEAD);
    HeadPoint place{rig->camera->project(head), rig->camera->behind(head)};
    place.on_screen = !place.behind && Rect{{}, world.tree()->content_size()}.contains(place.point);
    return place;
}

void look(CrowAnimator& crow, const Node& world, const std::string& target) {
    const auto* rig = world.find<CameraRig>("CameraRig");
    const auto* window = world.find<SpaceNode>("WindowUnit");
    if (target == "player" && rig && rig->camera)
        crow.face_viewer(rig->camera->global_position());
    else if (target == "window" && window)
        crow.look_at(window->global_position() + Vec3{0.0f, 1.6f, -1.0f});
}

void let_crow_act(DialogueDirector& director, CrowBehavior& behavior, Node& world) {
    CrowAnimator& crow = *behavior.animator;
    director.action_requested.connect(&behavior, &CrowBehavior::play_dialogue);
    director.look_requested.connect(
        &crow, [&crow, &world](const std::string& target) { look(crow, world, target); });
    director.expression_requested.connect(&crow, [&crow](const std::string& layer) {
        if (layer != "blush") {
            crow.play_action(layer);
            return;
        }
        crow.set_blush(true);
        crow.after(BLUSH_S, [&crow] { crow.set_blush(std::nullopt); });
    });
    director.runner->presented.connect(&crow, [&crow](const dialogue::Step& step) {
        if (step.kind == dialogue::Step::Kind::SAY)
            crow.talk_pulse();
    });
    // Where a camera comes to listen, the crow turns to that instead.
    director.topic_started.connect(&behavior, [&behavior, &director](const std::string&) {
        if (!director.is_listening() && behavior.free_for(CrowWish::FACE_PLAYER))
            behavior.present_to(behavior.viewer());
    });
    director.topic_finished.connect(
        &crow, [&crow](const std::string&, DialogueDirector::Status) { crow.clear_look(); });
}

// Beside the crow, where dark wood lies behind it: on the sunny sill nobody would see it.
void let_sparkle_come(FirstSparkle& first, DialogueDirector& director, Gameplay& gameplay) {
    constexpr float ASIDE_M = 0.2f;
    first.let_come = [&director, &gameplay] {
        SparkleIntegration* sparkles = gameplay.sparkles;  // joins later than the talk
        if (!sparkles)
            return Vec3::none();
        if (!sparkles->landed.connected(&director)) {
            sparkles->landed.connect(
                &director, [&director] { director.report_scene_event("sparkle_collected"); });
        }
        // Where the player will look while the talk waits: at the desk, or still at the crow.
        const CrowCamera* camera = gameplay.interactions->camera.get();
        const CrowSpot* home = gameplay.behavior->spots->get_spot("desk.home");
        const Vec3 near = home && !(camera && camera->following()) ? home->global_position()
                                                                   : gameplay.behavior->position();
        return sparkles->sparkle_now(near + Vec3{ASIDE_M, 0.0f, 0.0f});
    };
    first.look = [&gameplay](Vec3 place) { gameplay.animator->look_at(place); };
}

void lead_to_harvest(HarvestView& harvest, Gameplay& gameplay) {
    harvest.open = [&gameplay] {
        if (gameplay.inspection)
            gameplay.inspection->activate("peanut");
    };
    harvest.is_open = [&gameplay] {
        return gameplay.inspection && gameplay.inspection->active_id == "peanut";
    };
    harvest.close = [&gameplay] {
        if (gameplay.inspection && gameplay.inspection->active_id == "peanut")
            gameplay.inspection->return_to_room();
    };
    harvest.in_sight = [&gameplay] {
        const Camera* camera = SpaceWorld::of(*gameplay.world).camera();
        return camera && gameplay.planter && camera->in_view(gameplay.planter->global_position());
    };
    harvest.set_awaited = [&gameplay](bool on) {
        if (gameplay.harvest)  // joins later than the talk
            gameplay.harvest->awaited = on;
    };
    harvest.set_glow = [&gameplay](bool on) {
        if (gameplay.planter)
            gameplay.planter->set_glow(on, gameplay.reduce_motion());
    };
}

}  // namespace

WorldDialogueAdapter& add_dialogue(Gameplay& gameplay) {
    Node& world = *gameplay.world;
    auto made = std::make_unique<WorldDialogueAdapter>();
    made->set_name("DialogueDirector");
    made->auto_arrive = false;
    made->supported_cues = {"tin_rattle", "tin_glow", "crow_tumble_out", "button_drop"};
    WorldDialogueAdapter& director = world.add(std::move(made));
    director.set_anchor_provider([&world] { return head_on_screen(world); });
    auto& hint = director.make<StageHint>("StageHint");
    if (CrowBehavior* crow = gameplay.behavior) {
        let_crow_act(director, *crow, world);
        director.talk_pulse = [crow] { crow->animator->talk_pulse(); };
        director.crow_ready = [crow] { return crow->prepare_for_dialogue(); };
        director.can_remark = [crow] { return crow->free_for(CrowWish::REMARK); };
        director.make<PetThrough>("PetThrough", director, *crow, hint);
        director.make<FoodPeanuts>("FoodPeanuts", director, *crow).give =
            [&gameplay](int amount, const std::string& gift, Vec3 from) {
                gameplay.give_peanuts(amount, gift, from);
            };
    }
    auto& activity = director.make<TalkActivity>("TalkActivity", director);
    director.cue_ready = [&activity](const std::string& cue) { return activity.can_play(cue); };
    let_sparkle_come(director.make<FirstSparkle>("FirstSparkle", director, hint), director,
                     gameplay);
    lead_to_harvest(director.make<HarvestView>("HarvestView", director, hint), gameplay);
    HookMark& mark = gameplay.add(std::make_unique<HookMark>(director));
    const auto take_motion = [&director, &mark, &gameplay](const std::vector<std::string>&) {
        mark.reduce_motion = gameplay.reduce_motion();
        director.set_reduce_motion(mark.reduce_motion);
    };
    take_motion({});
    gameplay.session->state_changed.connect(&mark, take_motion);
    return director;
}
