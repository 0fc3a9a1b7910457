/*
 * Puts small props on the ground before the crow, on the dialogue director's cues, and takes them
 * away again. Peanuts hop in and may later move into the tin, a button drops and returns, and a
 * short label answers from above the tin. Cues start these things; the end of topic s_onb_3 or
 * s_onb_4, or a crow that has gone on, ends them. The two longer scenes are coroutines with waits
 * in them, so what they hold can vanish between two steps, and the props are kept as Refs that are
 * tested before use.
 */
#include "features/talk_scenes/residents.h"

#include <algorithm>
#include <cmath>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_landing.h"
#include "features/crow_anim/crow_animator.h"
#include "features/dialogue/dialogue_director.h"
#include "features/household/household.h"
#include "features/room_set/tin_box.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/label.h"
#include "platform/figure/skeleton.h"
#include "platform/space/camera.h"
#include "platform/space/model_node.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "room/room_solids.h"
#include "ui/tokens.h"

namespace {

constexpr const char* CUES[]{"peanuts_come", "peanuts_move_in", "button_drop", "tin_answers"};
constexpr const char* PEANUT = "assets/generated/props/hidden_peanut_01";
constexpr const char* BUTTON = "assets/generated/props/coat_button_01";

constexpr float PEANUT_SCALE = 1.15f;
constexpr float AWAY_M = 0.115f, APART_M = 0.042f, LEVEL_M = 0.03f, SMALL_M = 0.02f;
constexpr float LEFT_BEHIND_M = 0.25f;  // the crow has gone on, and takes them along
constexpr float HOP_S = 0.42f, LID_S = 0.45f;

// On its way it rises and comes down again.
std::shared_ptr<Tween> hop(SpaceNode& thing, Vec3 to, float high_m, float after_s = 0.0f) {
    const auto way = thing.tween();
    way->run(
           HOP_S, Ease::linear,
           [&thing, from = thing.global_position(), to, high_m](float t) {
               // The added height is 0 at both ends and high_m in the middle: with 0.07, t = 0.5
               // gives 4 * 0.07 * 0.25 = 0.07. The start is taken when hop() is called, also if
               // the hop itself is delayed.
               thing.set_global_position(lerp(from, to, t) + UP * (4.0f * high_m * t * (1.0f - t)));
           })
        .delay(after_s);
    // Handed back so that the caller can hang a call on the landing.
    return way;
}

}  // namespace

Residents::Residents(DialogueDirector& director, Household& gameplay) : gameplay_(gameplay) {
    director.supported_cues.insert(director.supported_cues.end(), std::begin(CUES), std::end(CUES));
    director.cue_requested.connect(this, &Residents::on_cue);
    director.topic_finished.connect(
        this, [this](const std::string& topic, DialogueDirector::Status) { topic_over(topic); });
}

void Residents::on_cue(const std::string& cue) {
    if (cue == "peanuts_come")
        peanuts_come();
    else if (cue == "peanuts_move_in")
        start(peanuts_move_in());
    else if (cue == "button_drop")
        button_comes();
    else if (cue == "tin_answers")
        start(tin_answers());
}

void Residents::topic_over(const std::string& topic) {
    // The status of the ended topic is not asked for, so the props go however it ended.
    if (topic == "s_onb_3")
        clear_peanuts();
    else if (topic == "s_onb_4")
        button_goes_home();
}

void Residents::process(double) {
    if (!peanuts_.empty() &&
        distance(gameplay_.behavior->position(), registered_at_) > LEFT_BEHIND_M)
        clear_peanuts();
}

// Places.

bool Residents::free_ground(Vec3& point) const {
    const CrowBehavior& crow = *gameplay_.behavior;
    const float feet = crow.position().y;
    // The probe starts 3 cm above the feet. Ground that lies more than 3 cm higher or lower is
    // refused, so nothing is put on top of a book or beyond an edge.
    const CrowLanding ground = CrowLanding::below(*gameplay_.world, crow, point + UP * LEVEL_M);
    if (!ground.hit || std::abs(ground.point.y - feet) > LEVEL_M)
        return false;
    point.y = ground.point.y;
    auto* things = gameplay_.world->find<RoomSolids>("RoomSolids");
    const Box small = Box::around(point + UP * (SMALL_M * 1.5f), Vec3::all(2.0f * SMALL_M));
    // Without a list of solids, level ground alone is enough.
    return !things || std::ranges::none_of(things->solids(), [&](const RoomSolids::Solid& solid) {
        return solid.box.overlaps(small);
    });
}

Vec3 Residents::before_crow(float aside_m, float away_m) const {
    const CrowBehavior& crow = *gameplay_.behavior;
    const Vec3 feet = crow.position(), ahead = (crow.viewer() - feet).flat().normalized();
    // Straight towards the viewer first, then turned further and further to either side; the first
    // free place wins.
    for (const float turned : {0.0f, 25.0f, -25.0f, 50.0f, -50.0f, 80.0f, -80.0f}) {
        const Vec3 way = Quat::axis_angle(UP, radians(turned)) * ahead;
        // The sideways share turns along with the direction. A peanut 0.042 aside and 0.115 away
        // lies about 0.122 m from the feet, whichever way was taken.
        Vec3 place = feet + way * away_m + cross(UP, way) * aside_m;
        if (free_ground(place))
            return place;
    }
    // With no free place the search still gives an answer: straight ahead, level with the feet.
    return feet + ahead * away_m;
}

Vec3 Residents::bag() const {
    const Skeleton* body = gameplay_.animator->skeleton_node();
    // -1 covers both a missing skeleton and a rig without that bone; then a point 8 cm above the
    // crow's position serves.
    const int bone = body ? body->rig().find("bag") : -1;
    return bone < 0 ? gameplay_.behavior->position() + UP * 0.08f
                    : body->bone_in_world(bone).origin;
}

Vec3 Residents::mouth() const {
    // The tin must exist here; the scenes that ask for its mouth check that before they begin.
    const auto* opening = gameplay_.tin->find_below<SpaceNode>("OpeningCenter");
    return opening ? opening->global_position() : gameplay_.tin->global_position() + UP * 0.06f;
}

SpaceNode& Residents::make_thing(const std::string& model, const std::string& name, Vec3 at) {
    SpaceNode& thing = gameplay_.world->add(make_model(model));
    thing.set_name(name);
    thing.set_global_position(at);
    return thing;
}

// The peanuts.

void Residents::peanuts_come() {
    // A repeated cue leaves the peanuts that already lie there alone.
    if (!peanuts_.empty())
        return;
    registered_at_ = gameplay_.behavior->position();
    const Inspection::Entry* planter = gameplay_.inspection->find_target("peanut");
    // Without a planter the pot is a point 12 cm above the crow, which counts as near, so the
    // peanuts still hop.
    const Vec3 pot = (planter ? planter->node->global_position() : registered_at_) + UP * 0.12f;
    // Who goes on after a restart finds them lying there.
    const bool near = distance(pot, registered_at_) < 0.6f;
    for (const int place : {-1, 0, 1}) {
        const Vec3 at = before_crow(APART_M * static_cast<float>(place), AWAY_M);
        SpaceNode& peanut = make_thing(PEANUT, format("Resident%d", place + 2), near ? pot : at);
        peanut.set_yaw(random_.range(-0.5f, 0.5f));
        peanut.set_scale(PEANUT_SCALE);
        if (Node* sprig = peanut.find_below("Stem"))
            sprig->set_visible(false);  // it has nothing to hide
        // They start 0, 0.14 and 0.28 s after the cue, one after the other.
        if (near)
            hop(peanut, at, 0.07f, 0.14f * static_cast<float>(place + 1));
        peanuts_.emplace_back(&peanut);
    }
}

void Residents::clear_peanuts() {
    for (const Ref<SpaceNode>& peanut : peanuts_) {
        if (peanut)
            peanut->free_later();
    }
    // The list has to be empty again, or peanuts_come() would take the old ones for present and
    // bring none.
    peanuts_.clear();
}

Sequence Residents::peanuts_move_in() {
    TinBox* const tin = gameplay_.tin;
    // A tin that is open already is left to whoever opened it; the scene would shut it at the end.
    if (!tin || tin->opened())
        co_return;
    // Cleared first because peanuts_come() does nothing while the list is filled. This way the
    // scene starts with three, also when the first cue was skipped.
    clear_peanuts();
    peanuts_come();
    // A copy, because process() or the end of the topic may clear peanuts_ during a wait, and the
    // loop below must not run over a list that changes.
    const std::vector<Ref<SpaceNode>> movers = peanuts_;
    // The last peanut lands 0.28 + 0.42 = 0.70 s after its cue, and the first leaves for the tin
    // after 0.5 + 0.45 = 0.95 s, so the two hops do not pull at the same thing.
    co_await seconds(0.5);
    tin->open();
    co_await seconds(LID_S);
    for (const Ref<SpaceNode>& peanut : movers) {
        if (!peanut)
            continue;
        hop(*peanut, mouth(), 0.05f);
        co_await seconds(HOP_S);
        tree()->tell<TinSounds>("tin_audio", [](TinSounds& sounds) { sounds.on_drop(); });
        // Asked again, since it may have gone during the hop. It is just hidden here;
        // clear_peanuts() frees it at the end.
        if (peanut)
            peanut->set_visible(false);
    }
    co_await seconds(0.15);
    tin->shut();
    clear_peanuts();
}

// The button.

void Residents::button_comes() {
    if (button_)
        return;
    SpaceNode& button = make_thing(BUTTON, "KeepsakeButton", bag());
    button_ = &button;
    hop(button, before_crow(0.0f, AWAY_M), 0.06f)->call([this] {
        tree()->tell<TinSounds>("tin_audio", [](TinSounds& sounds) { sounds.on_button(); });
    });
    // It runs round itself before it lies.
    button.tween()->run(HOP_S + 0.5f, Ease::quad_out, [&button](float t) {
        // The tilt shrinks with what is left of the turn and ends at 0, so the button comes to lie
        // flat. The spin lasts 0.92 s, half a second longer than the hop.
        const float left = 1.0f - t;
        button.set_rotation(
            {0.5f * left * std::cos(9.0f * t), 5.0f * t, 0.5f * left * std::sin(9.0f * t)});
    });
}

void Residents::button_goes_home() {
    // Let go of before it flies, so a second call finds nothing to send home. From here on the
    // last step of the hop frees it.
    SpaceNode* const button = std::exchange(button_, {}).get();
    if (!button)
        return;
    hop(*button, bag(), 0.06f)->call([button] { button->free_later(); });
}

// Who lives in the tin.

Sequence Residents::tin_answers() {
    constexpr double HEARS_S = 0.9, THINKS_S = 0.5;
    if (!gameplay_.tin)
        co_return;
    gameplay_.behavior->face_point(mouth());
    co_await seconds(HEARS_S);
    gameplay_.tin->rattle();
    co_await seconds(THINKS_S);
    tree()->tell<TinSounds>("tin_audio", [](TinSounds& sounds) { sounds.on_answer(); });
    show_answer();
}

// For whoever has the sound off. The same word, smaller.
void Residents::show_answer() {
    constexpr float SIZE = 13.0f, ABOVE = 52.0f, IN_S = 0.12f, STAYS_S = 1.3f, OUT_S = 0.4f;
    constexpr Vec2 EDGE{16.0f, 16.0f};
    const Camera* eye = SpaceWorld::of(*gameplay_.world).camera();
    const Vec3 at = mouth();
    // A point behind the camera has no sensible place on the screen.
    if (!eye || eye->behind(at))
        return;
    auto& layer =
        make<CanvasLayer>("TinAnswer", Tokens::LAYERS.dialogue, CanvasLayer::Unit::READING);
    auto& word = layer.make<Label>("Word", "汪。");
    word.set_pointer_mode(PointerMode::IGNORE);
    word.set_font(Tokens::bold_font());
    word.set_font_size(SIZE);
    word.set_color(Tokens::SPEECH);
    word.set_outline(2, Tokens::SPEECH_OUTLINE);
    // Measured after font and size are set, for they decide the result.
    const Vec2 size = word.natural_size();
    // Centred over the mouth, with its lower edge 52 units above it. A word 20 wide around x = 5
    // would begin at -5 and is moved to the margin of 16.
    const Vec2 above = layer.from_screen(eye->project(at)) - Vec2{size.x / 2.0f, ABOVE + size.y};
    // An upright phone shows only half of the tin.
    word.set_rect({max(EDGE, min(above, layer.room() - EDGE - size)), size});
    // Invisible before the tween takes its first step.
    word.set_opacity(0.0f);
    word.tween()
        ->run(IN_S, Ease::linear, [&word](float t) { word.set_opacity(t); })
        .wait(STAYS_S)
        .run(OUT_S, Ease::linear, [&word](float t) { word.set_opacity(1.0f - t); })
        .call([&layer] { layer.free_later(); });
}
