/*
 * Frames the crow while it talks and has it turn toward the picture. `come_close` chooses
 * `bearing_`, the flat direction from crow to camera, and must come before `begin`, because turn,
 * gaze and shots all rest on it. `stage` picks how wide the shot is for each spoken step. `pose`
 * then runs once a frame: it goes on with the turn and returns the search picture, the view to the
 * hill, or the fitted shot with its corrections for lying, for the talk's thing and for the
 * keyboard.
 */
#include "features/crow_views/listen_staging.h"

#include <algorithm>

#include "core/arrival.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_views/view_room.h"
#include "features/household/household.h"
#include "features/talk_scenes/room_director.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/canvas/points.h"
#include "platform/device/device.h"
#include "platform/figure/skeleton.h"
#include "room/inspection.h"

namespace {

constexpr float OFF_BEAK = radians(43.0f);  // the crow shows itself from three quarters
// The turn is tried for 30 s at most, and a heading within 0.15 radians, about 8.6 degrees, counts
// as turned. The gaze is renewed every 0.3 s.
constexpr float TURN_FOR_S = 30.0f, TURNED = 0.15f, GAZE_S = 0.3f;
constexpr float FROM_FRONT = radians(8.0f);  // at most, out of the room view
constexpr float FARTHEST_M = 1.9f;           // of the talk's camera
constexpr float SIDE_X = 1.65f, BACK_Z = -1.05f, FRONT_Z = 2.0f;
constexpr float MOST_OF_SCREEN = 0.5f, MOST_WIDE = 0.9f, MOST_BACK = 2.2f;
constexpr float AIR = 0.24f, AIR_BIG = 0.3f, AIR_UPRIGHT = 0.06f;  // of the height, for the words
constexpr float TOO_LITTLE = 0.02f, TOO_MUCH = 0.08f;              // of the height, off that
constexpr float NOD_S = 2.5f, LEAP_S = 0.7f;  // so long it may be too low, or too high
constexpr float CREST_M = 0.12f;              // above its bone
constexpr float CREST = 0.46f, STANDS = 0.36f, BREAST = 0.1f, WINGS = 0.17f;  // times its scale
constexpr float LIFT_MOST_M = 0.6f;
constexpr float DRIFT_MOST_M = 0.14f, DRIFT_STEP_M = 0.02f, LYING_BACK = 0.22f;
constexpr float NEAR_M = 0.55f, REACH_M = 0.8f, MARGIN = 1.2f, ASIDE_M = 0.13f;
constexpr float CROW_HALF_M = 0.13f;
constexpr float NOMINAL = 0.65f;  // the crow's scale to which these lengths belong

// Beside each other in the picture, the crow near and the house small behind the meadow.
struct LookOut {
    float away = 1.45f, aside = 0.2f, above = 0.2f;  // metres, from the crow's feet to the eye
    float sky = 0.045f;                              // the gaze rises so much for each metre
    float fov = 34.0f;
    float off_deg = 62.0f;  // the crow, from its way to the house: one sees its eye
};
constexpr LookOut LOOK_OUT;

// Actions for which the talk says nothing itself.
constexpr std::string_view LAND_ACTIONS[]{"eat", "offer", "count", "pounce"};
constexpr std::string_view BODY_ACTIONS[]{
    "puff_ball", "lie_down", "sit_down",  "doze_lean",   "stretch",     "step_back", "stomp",
    "excited",   "bounce",   "happy",     "happy_hop",   "spin",        "celebrate", "pet_lean",
    "flap",      "wobble",   "wing_over", "lean_by_you", "talk_excited"};

bool one_of(std::span<const std::string_view> names, std::string_view name) {
    return std::ranges::find(names, name) != names.end();
}

Vec3 toward(float angle) {
    return {std::sin(angle), 0.0f, std::cos(angle)};
}

bool asks_much(const Json& topic, std::size_t answers) {
    return std::ranges::any_of(topic["nodes"].items(), [answers](const Json& node) {
        return node["options"].size() >= answers;
    });
}

}  // namespace

ListenStaging::ListenStaging(Household& gameplay, CameraRig& rig)
    : gameplay_(gameplay), crow_(*gameplay.behavior), rig_(rig) {}

float ListenStaging::scale() const {
    // The length of the turned up axis does not depend on how the crow is turned. It stands for
    // the whole scale, so the anchor must be scaled evenly.
    return crow_.anchor->global_transform().basis.y.length();
}

void ListenStaging::come_close(bool followed) {
    const Vec3 crow = crow_.position();
    const Vec3 from = followed ? rig_.camera->global_position() : rig_.room_observer();
    const Vec3 way = (from - crow).flat();
    // From almost straight above the direction means nothing; angle 0, along +z, is taken instead.
    float angle = way.length() < 0.2f ? 0.0f : std::atan2(way.x, way.z);
    if (!followed)
        angle = std::clamp(angle, -FROM_FRONT, FROM_FRONT);

    // Away from the walls, and from behind whatever stands in the way.
    constexpr float STEP = radians(5.0f);
    const Vec3 aim = crow + UP * (0.21f * scale());
    // A crow at x = 1.5 with an angle of 8 degrees would put the camera at 1.76, past 1.65; one
    // step to 3 degrees gives 1.60 and passes that test. The count ends the loop where no angle
    // satisfies all tests, for at angle 0 the last case changes nothing any more.
    for (int step = 0; step < 36; ++step) {
        const Vec3 farthest = crow + toward(angle) * FARTHEST_M;
        const Vec3 eye = aim + (toward(angle) + UP).normalized() * (1.3f * scale());
        if (farthest.x > SIDE_X)
            angle -= STEP;
        else if (farthest.x < -SIDE_X)
            angle += STEP;
        else if (farthest.z > FRONT_Z || farthest.z < BACK_Z ||
                 !ViewRoom::free(crow_.world(), eye, aim))
            angle = move_toward(angle, 0.0f, STEP);
        else
            break;
    }
    bearing_ = toward(ViewRoom::clear_yaw(
        crow_.world(), crow, scale(), angle,
        [&](float yaw) { return aim + (toward(yaw) + UP).normalized() * (1.3f * scale()); }, {}));
    // The shot is chosen first, since `frame_anew` fits the picture to whichever one is current.
    begin_shots();
    frame_anew(crow);
}

void ListenStaging::begin() {
    on_ = true;
    turn_left_s_ = TURN_FOR_S;
    turned_ = false;
    // At zero the gaze is renewed in the first frame already.
    gaze_left_s_ = 0.0f;
    talk_s_ = 0.0f;
    log_ = {.start_deg = angle_to_camera(), .event = "started"};
}

float ListenStaging::angle_to_camera() const {
    const float yaw = crow_.anchor->rotation().y;
    // Measured from the beak, so a finished turn to the camera ends near 43 degrees, not near 0:
    // the crow stops `OFF_BEAK` short of the bearing.
    return degrees(std::abs(wrap_angle(std::atan2(bearing_.x, bearing_.z) - yaw)));
}

void ListenStaging::note(const char* event) {
    log_.event = event;
    log_.at_s = talk_s_;
    log_.end_deg = angle_to_camera();
}

void ListenStaging::end() {
    // A turn that was accepted but has not landed yet counts as unfinished too.
    if (on_ && !turned_)
        note("talk ended before the turn finished");
    on_ = false;
    hill_ = nullptr;
    search_.reset();
    turn_left_s_ = 0.0f;
    begin_shots();
}

// The first day is one story in several talks, and waits for the player's hand between them.
bool ListenStaging::in_story() const {
    return !gameplay_.session->view("events").contains("onboarding_done");
}

void ListenStaging::begin_shots() {
    answers_below_ = false;
    if (in_story())
        shots.want(TalkCamera::Shot::HEAD);  // as far off as before
    else
        shots.reset();
}

// On an upright screen many answers would lie over a head close by, and on a short one over any.
void ListenStaging::make_room_for_answers(const std::string& topic) {
    topic_ = topic;
    constexpr float LOW = 520.0f, SHORT = 700.0f;  // points, as large as the player reads
    const Vec2 view = rig_.viewport_size();
    // Larger letters make the screen count as shorter. A view 1600 high, with 2 to a point and a
    // growth of 1.25, counts as 640: below `SHORT`, so the answers go below, but not below `LOW`,
    // so it still takes four answers to get there.
    const float high = view.y / (point_size(rig_) * reading_growth(rig_));
    if (view.x > view.y ||
        !asks_much(gameplay_.director->content->topics[topic], high < LOW ? 3 : 4))
        return;
    answers_below_ = high < SHORT;
    // `answers_below_` changes how much air is wanted; forgetting the fitted shot makes the next
    // `fit` act at once instead of waiting.
    fitted_.reset();
    if (!in_story())
        shots.want(TalkCamera::Shot::BODY);
}

void ListenStaging::stage(const dialogue::Step& step) {
    using Shot = TalkCamera::Shot;
    if (step.kind != dialogue::Step::Kind::SAY)
        return;
    // A step without a look leaves the view as it is; one with any other word than "hill" ends the
    // look at the house.
    if (!step.look.empty())
        look_out(step.look == "hill");
    const std::string& frame = gameplay_.director->content->actions[step.action]["frame"].to_text();
    // What the content says about an action wins over the lists above: "eat" with the frame "body"
    // gets the body shot, and only without a frame the land shot.
    Shot shot = Shot::HEAD;
    if (frame == "land" || (frame.empty() && one_of(LAND_ACTIONS, step.action)))
        shot = Shot::LAND;
    else if (frame == "body" || (frame.empty() && one_of(BODY_ACTIONS, step.action)))
        shot = Shot::BODY;
    // `std::min` relies on the order of the enum, from the near shot to the wide one.
    if (in_story())  // from where one also strokes the crow
        shot = std::min(shot, Shot::BODY);
    shots.want(shot, step.style == "big");
}

// The crow turns to the player.

bool ListenStaging::shows_its_back() const {
    const auto* entry = crow_.world().find<Arrival>(Arrival::NODE);
    return entry && entry->back_turned();
}

// True means that nothing is left to try: the crow already stands right or has accepted the turn.
// False has `turn_to_camera` ask again in the next frame.
bool ListenStaging::try_turn() {
    if (!crow_.free_for(CrowWish::SHOW_ITSELF) || shows_its_back())
        return false;
    float wanted = std::atan2(bearing_.x, bearing_.z) - OFF_BEAK;
    if (hill_) {
        const Vec3 way = hill_->global_bounds().center() - crow_.position();
        wanted = std::atan2(way.x, way.z) - radians(LOOK_OUT.off_deg);
    }
    if (std::abs(wrap_angle(wanted - crow_.anchor->rotation().y)) < TURNED) {
        look_up();
        turned_ = true;
        note("already facing");
        return true;
    }
    const CrowLocomotion::Move turn = crow_.locomotion->hop_turn_to(wanted);
    if (turn) {
        note("turning");
        // The hop may end after the talk has, so the gaze is raised only if the talk is still on.
        turn->finished.connect(this, [this] {
            turned_ = true;
            note("turned");
            if (on_)
                look_up();
        });
    }
    return static_cast<bool>(turn);
}

// Looks at a point 2 m along the bearing, not at the camera itself, which may still be on its way
// there.
void ListenStaging::look_up() {
    if (hill_)
        crow_.animator->look_at(hill_->global_bounds().center());
    else
        crow_.face_viewer(crow_.position() + bearing_ * 2.0f);
}

void ListenStaging::watch(float dt) {
    clock_s_ += dt;
    flicker_.see(crow_.position(), crow_.anchor->rotation().y);
    const int flips = flicker_.flips();
    // Writes the line only when the alarm begins, not in each frame that it lasts, so it keeps
    // what was going on at the start.
    if (std::exchange(flickers_, flips >= FlickerWatch::ALARM) || !flickers_)
        return;
    last_flicker_ =
        format("%.1f s：%d 次；%s%s，转身还剩 %.1f s；%s；%s；%s", static_cast<double>(clock_s_),
               flips, on_ ? "对白中" : "不在对白", crow_.is_moving() ? "，在走" : "",
               static_cast<double>(turn_left_s_), crow_.animator->current().c_str(),
               crow_.brain ? crow_.brain->current_spot.c_str() : "", crow_.holder().c_str());
}

void ListenStaging::turn_to_camera(float dt) {
    talk_s_ += dt;
    // Comes before the next try: something else is turning the crow too, and more hops would only
    // keep up the flicker.
    if (turn_left_s_ > 0.0f && flicker_.flips() >= FlickerWatch::ALARM) {
        turn_left_s_ = 0.0f;
        turned_ = true;
        note("gave up: something keeps flipping the crow back");
    }
    if (turn_left_s_ > 0.0f) {
        ++log_.tries;
        // A refused try costs only the frame's time, so a busy crow is asked again until the 30 s
        // are used up.
        turn_left_s_ = try_turn() ? 0.0f : turn_left_s_ - dt;
    }
    if ((gaze_left_s_ -= dt) > 0.0f)
        return;
    gaze_left_s_ = GAZE_S;
    if (hill_) {
        // A walking or stroked crow keeps its own gaze; the next renewal tries again.
        if (!crow_.is_moving() && !crow_.petting)
            crow_.animator->look_at(hill_->global_bounds().center());
        return;
    }
    if (crow_.viewer_attention && !crow_.is_moving() && !crow_.petting && !shows_its_back())
        crow_.animator->face_viewer(rig_.camera->global_position());
}

// Its place in the picture. Bones tell how tall it is now; the box of its mesh never follows.

Vec3 ListenStaging::crow_top() const {
    // Begins at standing height, so that a crow lying down is not framed too closely. At scale
    // 0.65 that is 0.234 m, and a bone counts once it is more than 0.156 m above the feet, because
    // the crest is added to it. The whole point is taken, not just its height, as a bent head is
    // also nearer or farther.
    Vec3 top = crow_.position() + UP * (STANDS * scale());  // it gets up to talk
    if (const Skeleton* body = crow_.animator->skeleton_node()) {
        for (int bone = 0; bone < body->rig().size(); ++bone)
            if (const Vec3 at = body->bone_in_world(bone).origin; at.y + CREST_M * scale() > top.y)
                top = at + UP * (CREST_M * scale());
    }
    return top;
}

// Near, and always the same: for whoever has switched the framing off.
CameraRig::Pose ListenStaging::plain_shot(Vec3 crow) const {
    const Vec3 look = crow + UP * (0.21f * scale());
    Vec3 eye = look + (bearing_ + UP).normalized() * scale();
    eye.y = std::clamp(eye.y, 0.3f, rig_.tuning.object_eye_ceiling);
    eye.z = std::min(eye.z, rig_.tuning.object_eye_front);
    return {eye, look, 40.0f};
}

CameraRig::Pose ListenStaging::shot(Vec3 crow) const {
    CameraRig::Pose pose = TalkCamera::enabled()
                               ? shots.pose({crow, scale(), bearing_, rig_.tuning.room_eye})
                               : plain_shot(crow);
    // `back_` stretches the way from look to eye, then eye and look rise by the same amount: the
    // angle of the shot stays, and the crow sinks in the picture.
    pose.eye = pose.look + (pose.eye - pose.look) * back_ + UP * lift_m_;
    pose.look += UP * lift_m_;
    pose.subject = crow + UP * (0.21f * scale());
    return pose;
}

// Of the picture's height, above the crow.
float ListenStaging::missing_air(const CameraRig::Pose& pose) const {
    // `seen` runs from -1 at the bottom to 1 at the top. A crest at 0.4 has 0.3 of the height
    // above it; where 0.24 is wanted the result is -0.06, a little too much air, which `fit` still
    // accepts. Above zero the crow stands too high.
    const Vec2 view = rig_.viewport_size();
    const float air = (shots.big_line() ? AIR_BIG : AIR) +
                      (view.y > view.x && !answers_below_ ? AIR_UPRIGHT : 0.0f);
    return air - (1.0f - pose.seen(crow_top()).y) / 2.0f;
}

// Above 1 it is too near.
float ListenStaging::fills(const CameraRig::Pose& pose) const {
    // Both sizes are shares of the picture's height, so the limit for the width is scaled by the
    // screen's shape. On a screen half as wide as high it is 0.45; wings that take 0.54 give 1.2.
    const Vec2 view = rig_.viewport_size();
    const Vec3 feet = crow_.position(), aside = cross(bearing_, UP) * (WINGS * scale());
    const float high = (pose.seen(crow_top()).y - pose.seen(feet).y) / 2.0f;
    const float wide = (pose.seen(feet - aside) - pose.seen(feet + aside)).length() / 2.0f;
    return std::max(high / MOST_OF_SCREEN, wide / (MOST_WIDE * view.x / view.y));
}

void ListenStaging::frame_anew(Vec3 crow) {
    screen_ = rig_.viewport_size();
    back_ = 1.0f;
    lift_m_ = 0.0f;
    // A time step of zero tells `fit` to act at once, without its waiting time and even in flight.
    fit(crow, 0.0f);
}

// Once for each shot, and again only when the crow has grown out of it.
void ListenStaging::fit(Vec3 crow, float dt) {
    if (dt > 0.0f && crow_.locomotion->flying())
        return;  // a picture that made room for its wings would come and go with each flight
    const CameraRig::Pose now = shot(crow);
    const float missing = missing_air(now);
    const bool low = missing < -TOO_MUCH;
    const bool fits = !low && missing < TOO_LITTLE && fills(now) < 1.0f + TOO_MUCH;
    // Counts how long the picture has been off without a break; one frame that fits starts it
    // again. A nod or a hop is over before the limit, and the camera stays still.
    off_s_ = fits ? 0.0f : off_s_ + dt;
    const bool same_shot = dt > 0.0f && fitted_ == shots.shot();
    if (same_shot && off_s_ < (low ? NOD_S : LEAP_S))
        return;
    off_s_ = 0.0f;
    fitted_ = shots.shot();
    // Moving back changes the air, and lifting changes how large the crow looks, so both are
    // repeated until they agree well enough.
    for (int i = 0; i < 6; ++i) {
        // Only ever grows here, also from one shot to the next; `frame_anew` sets it back to 1.
        back_ = std::clamp(back_ * std::max(1.0f, fills(shot(crow))), 1.0f, MOST_BACK);
        const CameraRig::Pose pose = shot(crow);
        // The picture's height in metres at the crow: 1.5 m away with 40 degrees it is 1.09 m, so
        // 0.05 of missing air lifts the camera by 5.5 cm.
        const float high_m =
            2.0f * distance(pose.eye, crow_top()) * std::tan(radians(pose.fov / 2.0f));
        // Only when answers lie below may the camera sink under its usual height, which moves the
        // crow up and away from them.
        const float least = answers_below_ ? -LIFT_MOST_M : 0.0f;
        lift_m_ = std::clamp(lift_m_ + missing_air(pose) * high_m, least, LIFT_MOST_M);
    }
}

CameraRig::Pose ListenStaging::pose(Vec3 crow, float dt) {
    if (on_)
        turn_to_camera(dt);
    // The search goes before the hill, and the hill before the fitted shot. The turn above goes on
    // in all three.
    if (search_)
        return *search_;
    if (hill_)
        return over_its_shoulder(crow);
    if (screen_ != rig_.viewport_size()) {  // the phone has turned
        // `begin_shots` forgets the big line and the room for answers, so the first is carried
        // over and the second worked out again for the new screen.
        const bool big = shots.big_line();
        begin_shots();
        shots.want(TalkCamera::Shot::HEAD, big);
        make_room_for_answers(topic_);
        frame_anew(crow);
    }
    fit(crow, dt);
    // The order matters: each correction starts from the picture the one before it left, and the
    // keyboard's comes last because it measures where the crow really ends up. None of them flows
    // back into `fit`, which looks at the plain shot alone.
    return clear_of_keyboard(with_place(with_lying(shot(crow), dt)));
}

// A keyboard and the field above it would lie over the crow's face: it is shown where they leave
// room, and from farther off if that is not much.
CameraRig::Pose ListenStaging::clear_of_keyboard(CameraRig::Pose usual) const {
    const Rect free = gameplay_.director->bubble->beside_writing();
    if (free.size.y <= 0.0f || device().screen().keyboard_height <= 0.0f)
        return usual;
    CameraRig::Pose pose = usual;
    const Vec2 view = rig_.viewport_size();
    // Turns the centred, upward coordinates of `seen` into screen units that count down from the
    // top.
    const auto seen = [&](float height) {  // on the screen
        const Vec2 at = pose.seen(crow_.position() + UP * (height * scale()));
        return view / 2.0f + Vec2{at.x, -at.y} * (view.y / 2.0f);
    };
    const Vec3 right = cross(pose.look - pose.eye, UP).normalized();
    // Each step back and each shift moves the crow on the screen again, so it takes a few rounds.
    for (int i = 0; i < 4; ++i) {
        const float tall = seen(BREAST).y - seen(CREST).y;
        // Never comes nearer: 300 units of crow in 240 free ones give 1.25 times the distance, a
        // smaller crow leaves it alone.
        pose.eye = pose.look + (pose.eye - pose.look) * std::max(1.0f, tall / free.size.y);
        const float metres = 2.0f * distance(pose.eye, pose.look) *
                             std::tan(radians(pose.fov / 2.0f)) / view.y;  // for each unit
        const Vec3 way = right * ((seen(BREAST).x - free.center().x) * metres) -
                         UP * (std::max(0.0f, seen(BREAST).y - free.end().y) * metres);
        pose.eye += way;
        pose.look += way;
    }
    // If this would put the eye outside the walls, the usual picture stays, even with the keyboard
    // over it.
    return ViewRoom::WALLS.contains(pose.eye) ? pose : usual;
}

Vec3 ListenStaging::body_offset() const {
    const Skeleton* body = crow_.animator->skeleton_node();
    const int bone = body ? body->rig().find("body") : -1;
    return bone < 0 ? Vec3{} : body->bone_in_world(bone).origin - crow_.position();
}

CameraRig::Pose ListenStaging::with_lying(CameraRig::Pose pose, float dt) {
    const Vec3 offset = body_offset();
    // `rest_` follows the body slowly while the crow is up and stands still while it lies, so the
    // difference is what lying down has moved. The limit of 1 keeps a very long frame from
    // overshooting.
    if (lies_ = crow_.lying_down(); !lies_)
        rest_ = rest_ ? lerp(*rest_, offset, std::min(1.0f, 1.5f * dt)) : offset;
    Vec3 drift = lies_ && rest_ ? offset - *rest_ : Vec3{};
    // At most 0.14 m for a crow of scale 0.65, and in proportion for other sizes.
    const float most = DRIFT_MOST_M * scale() / NOMINAL;
    if (const float far = drift.length(); far > most)
        drift *= most / far;
    if (!lies_ || distance(drift, drift_) > DRIFT_STEP_M)  // it also breathes
        drift_ = drift;
    // Taken before the look moves, so that the eye keeps its direction and only goes 22 percent
    // farther off.
    const Vec3 way = pose.eye - pose.look;
    pose.look += drift_;
    pose.eye = pose.look + way * (lies_ ? 1.0f + LYING_BACK : 1.0f);
    return pose;
}

void ListenStaging::search(bool on) {
    search_.reset();
    if (!on)
        return;
    // Taken once, with the crow where it is now, and kept until the search or the talk ends.
    search_ = {.eye = rig_.room_observer(),
               .look = crow_.position() + UP * (0.21f * scale()),
               .fov = rig_.tuning.room_fov};
}

// The house on the hill.

void ListenStaging::look_out(bool on) {
    if (on == static_cast<bool>(hill_))
        return;
    const Node* outside = on ? crow_.world().find("OutsideVista") : nullptr;
    // Without the vista or its cottage this stays null and the usual shots go on.
    hill_ = outside ? outside->find_below<Visual>("Cottage") : nullptr;
    // Both ways ask for a new turn: toward the house, and afterwards back to the camera.
    turn_left_s_ = TURN_FOR_S;
    turned_ = false;
}

CameraRig::Pose ListenStaging::over_its_shoulder(Vec3 crow) const {
    const Vec3 way = (hill_->global_bounds().center() - crow).flat().normalized();
    const Vec3 aside = cross(way, UP) * LOOK_OUT.aside;
    CameraRig::Pose pose{.fov = LOOK_OUT.fov};
    pose.eye = crow - way * LOOK_OUT.away + aside + UP * LOOK_OUT.above;
    // The look goes only half as far aside as the eye, which leaves the crow on one side and the
    // house on the other. It ends 0.065 m above the eye after 1.45 m, a rise of about 2.6 degrees.
    pose.look = crow + aside / 2.0f + UP * (LOOK_OUT.above + LOOK_OUT.sky * LOOK_OUT.away);
    pose.subject = crow + UP * (0.21f * scale());
    return pose;
}

// The thing that the talk is about.

std::optional<Box> ListenStaging::place_box() const {
    const std::string& place =
        gameplay_.director->content->topics[gameplay_.director->current_topic()]["place"].to_text();
    const Inspection::Entry* thing =
        place.empty() || !gameplay_.inspection ? nullptr : gameplay_.inspection->find_target(place);
    if (!thing || !thing->node || !thing->node->visible_in_tree())
        return std::nullopt;
    const Box box = thing->node->global_transform() * thing->target.bounds();
    const float size = scale() / NOMINAL;
    const Vec3 crow = crow_.position();
    const float half = std::max(box.size().x, box.size().z) / 2.0f;
    // Half the thing's longer side is added, so that a big one counts from about its edge: at
    // scale 0.65 a tin 0.2 m wide may be 0.65 m away.
    if ((box.center() - crow).flat().length() > NEAR_M * size + half)
        return std::nullopt;
    // Of a large thing only the part around the crow counts, or a long table would push the camera
    // far back.
    const Box reach = Box::around(crow, Vec3::all(2.0f * REACH_M * size));
    const Box part{max(box.min, reach.min), min(box.max, reach.max)};
    return part.empty() ? box : part;
}

// Never farther than the widest shot of the crow alone, or it becomes a dot beside its tin.
CameraRig::Pose ListenStaging::with_place(CameraRig::Pose pose) const {
    const std::optional<Box> found = place_box();
    if (!found)
        return pose;
    const Vec3 half{CROW_HALF_M * scale() / NOMINAL, 0.0f, CROW_HALF_M * scale() / NOMINAL};
    const Vec3 crow = crow_.position();
    Box both = *found;
    // The crow goes in at its standing height, so that the picture still holds it when it gets up.
    both.add(crow - half).add(crow + half).add(crow + UP * (STANDS * scale()));

    const Vec2 view = rig_.viewport_size();
    const float up = radians(pose.fov / 2.0f);
    // The narrower half angle decides, which on an upright screen is the one across.
    const float angle = std::min(up, std::atan(std::tan(up) * view.x / view.y));
    const float now = distance(pose.eye, pose.look);
    // In the first day's story the distance stays as it was; only the shift aside is left.
    const float most = in_story() ? now : std::max(now, TalkCamera::LAND_DISTANCE * scale());
    // Fits a ball around both: a diagonal of 0.6 m with a half angle of 20 degrees needs 0.36 /
    // 0.342, about 1.05 m. It never comes nearer than the shot already is.
    const float away =
        std::clamp(both.size().length() / 2.0f * MARGIN / std::sin(angle), now, most);
    const float wide = away * std::tan(up) * view.x / view.y;  // the crow stays whole
    // The picture moves toward the thing by 0.13 m at most, and by less where the crow would be
    // cut off at the side.
    const float most_aside = std::clamp(wide - half.x, 0.0f, ASIDE_M);
    Vec3 aside = both.center() - pose.look;
    if (const float far = aside.length(); far > most_aside)
        aside *= most_aside / far;
    // An eye that was already farther to the front may stay there; otherwise going back must not
    // carry it past the usual limit.
    const float front = std::max(pose.eye.z, rig_.tuning.object_eye_front);
    const Vec3 ahead = (pose.eye - pose.look).normalized();
    pose.look += aside;
    pose.eye = pose.look + ahead * away;
    pose.eye.z = std::min(pose.eye.z, front);
    return pose;
}
