/*
 * Builds the whole room as one tree of nodes and hands it over unattached; the nodes come to life
 * when the caller puts it into the scene tree. The arrangement that is read from data decides
 * which furniture there is, and the code adds light, sky, crow, camera and play around it. Later
 * steps search the tree for what earlier ones put there, so their order matters.
 * main_scene_models() is the other half: it starts the slow reading ahead of time and lists the
 * models to wait for.
 */
#include "scenes/main_scene.h"

#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "features/companionship/soft_cushion.h"
#include "features/crow_wear/wearables.h"
#include "features/dialogue/dialogue_content.h"
#include "features/entry/entry_flow.h"
#include "features/gameplay/gameplay.h"
#include "features/garden/peanut_planter.h"
#include "features/play/music_box.h"
#include "features/play/snow_globe.h"
#include "features/play/spinning_top.h"
#include "features/play/water_dish.h"
#include "features/record_player/record_player.h"
#include "features/room_set/tin_box.h"
#include "features/window/curtain_wind.h"
#include "features/window/hanging_decor.h"
#include "lookdev/lookdev_runner.h"
#include "lookdev/qa_capture.h"
#include "platform/figure/skeleton.h"
#include "platform/space/model_library.h"
#include "room/camera_rig.h"
#include "room/display_context.h"
#include "room/gesture_router.h"
#include "room/inspection.h"
#include "room/lamp_switch.h"
#include "room/navigation_hud.h"
#include "room/painted_pictures.h"
#include "room/placement.h"
#include "room/quality_profile.h"
#include "room/room_arrangement.h"
#include "room/room_furniture.h"
#include "room/room_solids.h"
#include "room/room_targets.h"
#include "sky/atmosphere.h"
#include "sky/far_scenery.h"
#include "sky/lighting_rig.h"
#include "sky/outside_vista.h"

namespace {

constexpr const char* CROW_MODEL = "assets/generated/crow";
constexpr float CROW_SCALE = 0.6f;
constexpr Vec3 CROW_HOME{0.0f, 0.7055f, 0.267f};  // on the blanket, before the player
// Measured from the window unit, to which the perch is attached, while CROW_HOME is measured from
// the room.
constexpr Vec3 PERCH{-0.36f, 0.9055f, -0.95f};    // on the sill
// Written in linear numbers and converted once, at start.
const Color LAMP_COLOR = Color{1.0f, 0.60f, 0.28f}.to_srgb();

// Place and scale sit on the anchor, so that the node Crow below it starts with a transform of its
// own. Movements of that node are scaled by 0.6 as well.
void add_crow(Node& world) {
    auto& anchor = world.make<SpaceNode>("CrowAnchor");
    anchor.set_position(CROW_HOME);
    anchor.set_scale(CROW_SCALE);
    auto& crow = anchor.make<SpaceNode>("Crow");
    crow.add(make_figure(models().get(CROW_MODEL))).set_name("Model");
}

// The light hangs 0.41 above the lamp's own origin and moves with it. The switch goes below the
// lamp because Atmosphere looks for it there.
void add_lamp_light(Node& lamp) {
    auto& light = lamp.make<PointLight>("LampLight");
    light.set_position({0.0f, 0.41f, 0.0f});
    light.color = LAMP_COLOR;
    light.range = 2.3f;
    lamp.add(std::make_unique<LampSwitch>());
}

}  // namespace

std::unique_ptr<Node> make_main_scene() {
    const RoomArrangement room = RoomArrangement::read();
    // Without furniture there is no room. The null goes through make_scene() to BootLoader, which
    // then tells the player or, in a direct run, quits.
    if (room.objects.empty())
        return nullptr;

    auto world = std::make_unique<SpaceNode>("Room");
    world->make<GameSession>("GameSession");
    world->make<InputCoordinator>(InputCoordinator::NODE);
    world->add(std::make_unique<DisplayContext>());

    world->add(std::make_unique<LightingRig>());
    // Rig and vista are siblings of Atmosphere, which finds them through their parent by name. The
    // choice for weak phones has to be the same here, in main_scene_models() and in Atmosphere, or
    // what was prepared ahead would not fit.
    world->add(std::make_unique<OutsideVista>()).build(QualityProfile::built_for_weak_phones());
    world->add(std::make_unique<Atmosphere>());
    // The table gives the objects named in it a node type of their own. The searches for
    // WindowUnit, Lamp and the targets come after this call, since they find only what already
    // stands.
    furnish(*world, room,
            {{"PeanutPlanter", [] { return std::make_unique<PeanutPlanter>(); }},
             {"TinBox", [] { return std::make_unique<TinBox>(); }},
             {"water_dish", [] { return std::make_unique<WaterDish>(); }},
             {"snow_globe", [] { return std::make_unique<SnowGlobe>(); }},
             {"spinning_top", [] { return std::make_unique<SpinningTop>(); }},
             {"music_box", [] { return std::make_unique<MusicBox>(); }},
             {RecordPlayer::NODE, [] { return std::make_unique<RecordPlayer>(); }},
             {SoftCushion::ID, [] { return std::make_unique<SoftCushion>(); }}});
    world->add(std::make_unique<RoomSolids>());
    // A room arranged without a window or a lamp is still valid: it then lacks the perch or the
    // lamp's light.
    if (Node* window = world->find("WindowUnit"))
        window->make<SpaceNode>("PerchAnchor").set_position(PERCH);
    if (Node* lamp = world->find("Lamp"))
        add_lamp_light(*lamp);
    add_crow(*world);
    world->add(std::make_unique<CurtainWind>());
    world->add(std::make_unique<HangingDecor>());

    world->add(std::make_unique<CameraRig>());
    world->add(std::make_unique<NavigationHud>());
    // The targets are read from the tree as it is at this moment, so what is to be inspected has
    // to be added above.
    world->add(std::make_unique<Inspection>(read_room_targets(*world)));
    world->add(std::make_unique<Placement>());
    world->add(std::make_unique<GestureRouter>());
    world->add(std::make_unique<EntryFlow>());
    world->add(std::make_unique<Gameplay>());
    world->add(std::make_unique<QualityProfile>());
    world->add(std::make_unique<QaCapture>());
    world->add(std::make_unique<LookdevRunner>());
    return world;
}

std::vector<std::string> main_scene_models() {
    // These three calls start work that is not in the returned list, so the progress of loading
    // does not count it.
    request_painted_pictures();
    FarScenery::shape_ahead(QualityProfile::built_for_weak_phones());
    dialogue::Content::read_ahead();
    std::vector<std::string> models{CROW_MODEL, Wearables::MODEL, TinBox::TRINKETS,
                                    OutsideVista::MODEL};
    // A model used by two objects stands in the list twice. SceneLoad counts it twice as ready and
    // twice in the total, so the share still reaches 1.
    for (const RoomArrangement::Object& object : RoomArrangement::read().objects)
        models.push_back(object.model);
    return models;
}
