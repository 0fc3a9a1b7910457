/*
 * Lays thin transparent sheets over the window panes and keeps their shaders fed with rain, light
 * and fog. Twice a second look_out reads the weather outside into target values, and each frame
 * process eases the shown amounts towards them. A finger or the crow's beak writes wipe marks into
 * field_, and the fog sheets draw its picture, so every mark goes through that one field. Nothing
 * runs until bind has been called, and fog exists only in runs whose arguments allow it.
 */
#include "features/at_window/glass_fog.h"

#include <algorithm>
#include <cmath>

#include "features/at_window/window_interaction.h"
#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/play/play_toy.h"
#include "features/touch/world_interactions.h"
#include "features/window/opened_window.h"
#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "room/painted_pictures.h"
#include "sky/meadow_controls.h"
#include "sky/outside_vista.h"
#include "sky/outside_weather.h"
#include "sky/weather.h"
#include "ui/dev_tools.h"
#include "ui/tokens.h"

namespace {

constexpr float POLL_S = 0.5f;
// Seconds for the whole way between 0 and 1, so half the rain is there after 3 s but takes 12.5 s
// to go.
constexpr float RAIN_IN_S = 6.0f, RAIN_OUT_S = 25.0f;
constexpr float UNSEEN = 0.002f;
constexpr float OUTSIDE_M = 0.003f, INSIDE_M = 0.004f;  // off the middle of the glass

// Also for the whole way from 0 to 1. An open window quickens the fade in step_fog, down to a
// third of FADE_S when it is fully open.
constexpr float RISE_S = 25.0f, FADE_S = 100.0f, FORCED_S = 1.5f;
// From this opening on, fog is no longer wanted by itself. Forced fog does not ask.
constexpr float SHUT = 0.12f;
constexpr float USABLE = 0.15f;  // of fog
constexpr std::int64_t WIPE_GAP_MS = 80, PULSE_GAP_MS = 100;

}  // namespace

// A finger on the fog sounds and draws the crow's eyes as a toy does.
class GlassToy final : public PlayToy {
public:
    // It shows nothing of its own; it lends the glass the sounds, pulses and attention of a toy.
    GlassToy() : PlayToy("glass_fog", 0.0f) {}
    void cancel(Reason) override {}

    // The toy has no fixed place, so it is moved to where the finger went on before it begins.
    void touched(Vec3 at) {
        set_global_position(at);
        begin(0.3f);
    }
    void wiped(const std::string& how, float strength) { tell(how, strength); }
    void felt() { haptic(6, 0.15f); }
    void left() { finish(); }
};

void GlassFog::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    join_group("glass_fog");
    const Arguments& given = arguments();
    forced_ = given.has("--fog");
    automatic_ = given.has("--fog-auto");
    // Must be known before build, because add_sheets asks it whether to make fog sheets at all.
    allowed_ = forced_ || automatic_;
    build();
    if (!allowed_)
        return;
    // Without the arguments toy_ stays null. The amount of fog cannot leave 0 then, and both
    // drag_pointer and crow_dab return before they reach the toy.
    toy_ = &add(std::make_unique<GlassToy>());
    gameplay.interactions->add_direct_handler(*this);
    if (MeadowControls::wanted()) {
        fog_button_ = DevTools::register_button(this, "窗雾", [this] { force_fog(!forced_); }, 40);
        DevTools::register_button(this, "鸦擦窗", [this] { let_crow_wipe(); }, 41);
    }
}

// ---- the sheets

void GlassFog::build() {
    Node& world = *gameplay_->world;
    std::vector<std::pair<SpaceNode*, const MeshNode*>> panes;
    Box window;
    // The order counts: step_rain takes the first two rain sheets for the sashes and matches them
    // by index with the window's opened parts.
    for (const char* name : {"Glass_left", "Glass_right", "WindowGlass_top"}) {
        auto* glass = world.find_below<MeshNode>(name);
        if (!glass || !glass->parent() || !glass->mesh())
            continue;
        const MaterialRef pane = glass->mesh()->surfaces[0].material;
        pane->set_program("features/window_fx/glass_pane");
        panes_.push_back(pane);
        panes.emplace_back(as<SpaceNode>(glass->parent()), glass);
        if (std::string_view(name) != "WindowGlass_top") {
            // As they are when shut: the hinges only turn.
            const auto& hinge = *panes.back().first;
            // Only the hinge's position is added, not its turn, so the box is that of the shut
            // window even if a sash stands open now. The top light is left out: the window's 0 to
            // 1 spans the two sashes alone.
            const Box shut = glass->transform() * glass->local_bounds();
            window.add(Box{shut.min + hinge.global_position(), shut.max + hinge.global_position()});
        }
    }
    if (panes.empty())
        return;
    // Set before the sheets are made, since add_sheets divides by this size to place each pane
    // within the window.
    window_from_ = window.min.xy();
    window_size_ = (window.max - window.min).xy();
    field_.set_window(window_size_);
    for (const auto& [on, glass] : panes)
        add_sheets(*on, *glass, glass->name() != "WindowGlass_top");
}

// Each sheet hangs under the same parent as its pane and so turns with it, while its uv stay those
// of the shut window. With a window 2.7 by 1.6 m, a pane filling its left half gets (0, 1) at the
// upper left and (0.5, 0) at the lower right: y grows upward.
void GlassFog::add_sheets(SpaceNode& on, const MeshNode& glass, bool fogs) {
    const Box pane = glass.transform() * glass.local_bounds();
    const Vec3 middle = pane.center(), shut = on.global_position() + middle;
    const Vec2 size = pane.size().xy(), half = size * 0.5f;
    const auto in_window = [&](Vec2 at) {
        return Vec2{(at.x - window_from_.x) / window_size_.x,
                    (at.y - window_from_.y) / window_size_.y};
    };
    const Vec2 upper_left = in_window({shut.x - half.x, shut.y + half.y}),
               lower_right = in_window({shut.x + half.x, shut.y - half.y});
    const auto sheet = [&](const char* name, const char* program, float out_m, float sort) {
        auto look = std::make_shared<Material>(program, DrawState{.blend = Blend::ALPHA});
        look->set("uv_a", upper_left);
        look->set("uv_b", lower_right);
        look->set("win_size", window_size_);
        auto& mesh = on.make<MeshNode>(name);
        mesh.set_mesh(make_quad(size, look));
        mesh.set_position(middle + Vec3{0.0f, 0.0f, out_m});
        mesh.set_casts_shadow(false);
        mesh.set_sort_offset(sort);
        // Hidden until step_rain or show_fog finds that there is something to see.
        mesh.set_visible(false);
        return Sheet{&mesh, look, size, upper_left, lower_right};
    };
    rain_sheets_.push_back(sheet("RainSheet", "features/window_fx/glass_rain", -OUTSIDE_M, -1.0f));
    rain_sheets_.back().look->set("drops", painted_picture("glass_drops"));
    // Rain lies on each pane in any run, fog only on the sashes and only where it is allowed.
    if (!fogs || !allowed_)
        return;
    fog_sheets_.push_back(sheet("FogSheet", "features/window_fx/glass_fog", INSIDE_M, 0.0f));
    Material& fog = *fog_sheets_.back().look;
    // The sheets share one picture of the wipes, so a mark has its place in the window and not on
    // a single pane. The shader gets the field's own times and height, to agree with what fog_at
    // reckons.
    fog.set("wipe_time", field_.picture());
    fog.set("hold", WipeField::HOLD_S);
    fog.set("grow", WipeField::GROW_S);
    fog.set("top", WipeField::TOP);
}

// ---- the weather on them

void GlassFog::look_out() {
    const auto* outside = gameplay_->world->find<OutsideVista>("OutsideVista");
    // Looked for again at each poll until it is there, then kept.
    if (!window_)
        window_ = tree()->first<OpenedWindow>("mossglade_window");
    open_ = window_ ? window_->open_amount() : 0.0f;
    // Without the view outside, the last light and wishes for rain and fog stay as they were.
    if (!outside)
        return;
    const WeatherRow& weather = row_of(outside->weather());
    // Night and weather both dim it: with a night amount of 0.75 and a pane light of 0.8, 0.2 is
    // left.
    light_ = (1.0f - outside->night_amount()) * weather.pane_light;
    for (const MaterialRef& pane : panes_)
        pane->set("light", light_);
    // Only what the weather asks for. The forced fog is kept apart, so switching it off falls back
    // to this.
    wanted_ = automatic_ && open_ < SHUT &&
              (weather.fogs_panes || outside->time_of_day() == DayPhase::DAWN);
    rain_wanted_ = outside->weather_mix().z;
    heavy_ = arguments().has("--rain-heavy") ? 1.0f : outside->heavy_rain();
}

void GlassFog::process(double dt) {
    if (!gameplay_)
        return;
    const float seconds = frame_step(dt);
    // It starts at 0, so the first frame already looks out. A long frame leads to one poll, not to
    // several in a row.
    poll_s_ -= seconds;
    if (poll_s_ <= 0.0f) {
        poll_s_ = POLL_S;
        look_out();
    }
    step_rain(seconds);
    if (allowed_)
        step_fog(seconds);
}

void GlassFog::step_rain(float seconds) {
    rain_ =
        move_toward(rain_, rain_wanted_, seconds / (rain_wanted_ > rain_ ? RAIN_IN_S : RAIN_OUT_S));
    const bool shows = rain_ > UNSEEN;
    for (std::size_t i = 0; i < rain_sheets_.size(); ++i) {
        const Sheet& sheet = rain_sheets_[i];
        if (!sheet.mesh)
            continue;
        // A sash that has swung away gets none on its far side; the light above them always does.
        const bool moves = window_ && i < 2 && rain_sheets_.size() > 2;
        // The rain thins as the sash turns: whole up to an opening of 0.05, half at 0.175, gone at
        // 0.3. It needs all three sheets, or the index could mean another pane.
        const float there = moves ? 1.0f - smoothstep(0.05f, 0.3f, window_->part_open()[i]) : 1.0f;
        sheet.mesh->set_visible(shows && there > 0.01f);
        if (!sheet.mesh->visible())
            continue;
        sheet.look->set("amount", rain_ * there);
        sheet.look->set("heavy", heavy_);
        sheet.look->set("light", light_);
        sheet.look->set("time_s", fall_seconds());
    }
}

void GlassFog::set_wish(float wish) {
    for (const Sheet& sheet : rain_sheets_)
        sheet.look->set("wish", wish);
}

// ---- fog

void GlassFog::force_fog(bool on, bool instant) {
    // Off only takes the force away; fog that the weather wants stays or comes by itself.
    forced_ = on && allowed_;
    if (fog_button_)
        fog_button_->set_text(forced_ ? "窗雾·开" : "窗雾");
    // Brings wanted_ up to date now, as the instant way below depends on it and the next poll may
    // be half a second off.
    look_out();
    if (instant) {
        amount_ = forced_ || wanted_ ? 1.0f : 0.0f;
        if (amount_ == 0.0f)
            clear_marks();
        show_fog();
    }
}

// What is really there to see: the amount, thinned by height and by wiping. With 0.8 of fog, a
// shape of 0.5 and a spot wiped clear by 0.25, it is 0.3.
float GlassFog::fog_at(Vec2 uv) const {
    return amount_ * WipeField::shape(uv.y) * (1.0f - field_.clear_at(uv));
}

void GlassFog::clear_marks() {
    field_.clear();
    wiped_s_ = WipeField::NEVER;
}

// The field's clock runs only while step_fog has fog to step, so time without fog does not count.
float GlassFog::since_wiped() const {
    return field_.now() - wiped_s_;
}

void GlassFog::step_fog(float seconds) {
    const float before = amount_, wanted = forced_ || wanted_ ? 1.0f : 0.0f;
    // Forced fog comes within 1.5 s. Fading goes faster the wider the window is open: at 0.5 the
    // rate doubles, and a full fog is gone in 50 s instead of 100.
    const float rate = forced_           ? 1.0f / FORCED_S
                       : wanted < before ? (1.0f + 2.0f * open_) / FADE_S
                                         : 1.0f / RISE_S;
    amount_ = move_toward(amount_, wanted, seconds * rate);
    if (amount_ == 0.0f) {
        // Done once, in the frame in which the last fog goes. The marks go with it, so that the
        // next fog comes up whole; after that each frame returns here and the field's clock rests.
        if (before > 0.0f) {
            end_pointer(true);
            clear_marks();
            show_fog();
        }
        return;
    }
    // The fog may thin, or the view may change, while the finger still lies on the glass.
    if (touch_ && !usable())
        end_pointer(true);
    field_.step(seconds);
    show_fog();
}

void GlassFog::show_fog() {
    const bool shows = amount_ > UNSEEN;
    for (const Sheet& sheet : fog_sheets_) {
        if (!sheet.mesh)
            continue;
        sheet.mesh->set_visible(shows);
        if (!shows)
            continue;
        sheet.look->set("wipe_time", field_.picture());
        sheet.look->set("now", field_.now());
        sheet.look->set("amount", amount_);
        sheet.look->set("light", light_);
        sheet.look->set("drips", field_.beads());
    }
}

// ---- the finger on it

bool GlassFog::usable() const {
    // A finger counts only while the window is looked at, alone or together with the crow, and the
    // fog is thick enough. The crow's own wiping does not ask this.
    const Inspection* inspection = gameplay_->inspection;
    const WindowTouch* window = gameplay_->interactions->window.get();
    return gameplay_->initialized && amount_ > USABLE && !fog_sheets_.empty() && inspection &&
           (inspection->active_id == "window" || (window && window->watching_with_crow())) &&
           inspection->may_touch();
}

std::optional<Vec2> GlassFog::Sheet::window_point(Vec3 local) const {
    // The sheet's middle is its origin and its y points up, so y is turned to count from the upper
    // edge. On a sheet 1.2 by 1.6 m, (0.3, 0.4) becomes (0.75, 0.25), then is blended between the
    // two corners' uv.
    const Vec2 q{local.x / size.x + 0.5f, 0.5f - local.y / size.y};
    if (q.x < 0.0f || q.x > 1.0f || q.y < 0.0f || q.y > 1.0f)
        return std::nullopt;
    return Vec2{lerp(uv_a.x, uv_b.x, q.x), lerp(uv_a.y, uv_b.y, q.y)};
}

std::optional<GlassFog::GlassPoint> GlassFog::glass_at(Vec2 point) const {
    const Camera* camera = SpaceWorld::of(*this).camera();
    if (!camera)
        return std::nullopt;
    const Ray ray = camera->ray(point);
    std::optional<GlassPoint> found;
    float nearest = 40.0f;
    for (const Sheet& sheet : fog_sheets_) {
        if (!sheet.mesh)
            continue;
        const Transform& place = sheet.mesh->global_transform();
        const Vec3 n = place.basis.z.normalized();
        const float toward = dot(ray.direction, n);
        // Leaves out sheets seen from behind or edge-on, which also keeps the division below away
        // from zero.
        if (toward >= -0.0001f)
            continue;
        // How far along the ray the sheet's plane is met. Below 0 it lies behind the camera;
        // beyond the nearest hit, another sheet covers it.
        const float away = dot(place.origin - ray.from, n) / toward;
        if (away < 0.0f || away > nearest)
            continue;
        const Vec3 at = ray.at(away), local = place.inverse() * at;
        const auto uv = sheet.window_point(local);
        if (!uv)
            continue;
        nearest = away;
        found = GlassPoint{*uv, at};
    }
    return found;
}

void GlassFog::begin_pointer(Vec2 point) {
    constexpr float FINGER_PT = 20.0f;
    end_pointer(true);
    if (!usable())
        return;
    const auto at = glass_at(point);
    const std::string other = gameplay_->interactions->target_at(point);
    const auto* sashes = gameplay_->modules->find<WindowInteraction>("WindowInteraction");
    // Refused while a sash is held, where the fog is thin by height, or where another thing lies
    // under the finger. Spots already wiped do not count against it, so a stroke may begin on one.
    if (!at || (sashes && sashes->holds()) || amount_ * WipeField::shape(at->uv.y) < 0.08f ||
        !(other.empty() || other == "window"))
        return;
    // A second ray, a finger's width to the side, tells how many metres that is at this distance.
    // If it misses the glass, 3.5 cm is taken.
    const auto beside = glass_at(point + Vec2{Tokens::pt(*this, FINGER_PT), 0.0f});
    touch_ =
        Touch{.start = point,
              .last = at,
              .radius_m = beside ? std::clamp(distance(at->at, beside->at), 0.022f, 0.07f) : 0.035f,
              .ms = Clock::ticks_ms()};
}

bool GlassFog::drag_pointer(Vec2 point) {
    constexpr float BEGINS_PT = 4.0f;
    if (!touch_)
        return false;
    if (!usable()) {
        end_pointer(true);
        return false;
    }
    if (!touch_->active) {
        // A finger that has hardly moved holds its touch but wipes nothing yet.
        if (distance(point, touch_->start) < Tokens::pt(*this, BEGINS_PT))
            return true;
        touch_->active = true;
        peak_ = run_m_ = 0.0f;
        next_drip_m_ = random_.range(0.3f, 0.6f);
        wipe_ms_ = 0;
        // The stroke starts where the finger went down, not where it was noticed. last is always
        // set here, because begin_pointer needs a hit and nothing changes it before the touch is
        // active.
        field_.wipe(touch_->last->uv, touch_->radius_m);
        toy_->touched(touch_->last->at);
    }
    const auto at = glass_at(point);
    const std::int64_t now = Clock::ticks_ms();
    if (at && touch_->last) {
        field_.wipe_line(touch_->last->uv, at->uv, touch_->radius_m);
        const float moved = distance(touch_->last->at, at->at);
        // At least 8 ms, since two moves can fall into the same tick and the speed is divided by
        // this.
        const float seconds = std::max(static_cast<float>(now - touch_->ms) * 0.001f, 0.008f);
        // 2.5 m/s is full strength: 2 cm in 16 ms are 1.25 m/s and give 0.5.
        const float strength = std::clamp(moved / seconds / 2.5f, 0.04f, 1.0f);
        peak_ = std::max(peak_, strength);
        run_m_ += moved;
        // Water gathers along the way wiped, and the count starts anew even if no drip comes of
        // it.
        if (run_m_ >= next_drip_m_) {
            run_m_ = 0.0f;
            next_drip_m_ = random_.range(0.45f, 0.9f);
            // Just under the finger and a little to the side. Dividing by the window's size turns
            // metres into its uv, and minus y is down.
            const Vec2 below =
                at->uv + Vec2{random_.range(-0.4f, 0.4f) * touch_->radius_m / window_size_.x,
                              -0.8f * touch_->radius_m / window_size_.y};
            const bool calm = gameplay_->reduce_motion();
            // add_drip stands last, so no drip is made when motion is reduced or the fog there is
            // too thin to feed one.
            if (!calm && amount_ * WipeField::shape(below.y) > 0.25f && field_.add_drip(below))
                toy_->wiped("drip",
                            std::clamp(0.35f + 0.4f * strength + 2.0f * field_.last_drip()->left_m,
                                       0.0f, 1.0f));
        }
    } else if (at) {
        field_.wipe(at->uv, touch_->radius_m);  // it came back onto the glass
    }
    // Empty when the finger has left the glass. The touch lives on, and no line is drawn across
    // the gap when it returns.
    touch_->last = at;
    touch_->ms = now;
    if (at)
        wiped_s_ = field_.now();
    if (at && now - wipe_ms_ >= WIPE_GAP_MS) {
        wipe_ms_ = now;
        // Tells the strongest moment since the last telling, so a quick flick between two is not
        // lost.
        toy_->wiped("wipe", std::exchange(peak_, 0.0f));
    }
    if (at && now - pulse_ms_ >= PULSE_GAP_MS) {
        pulse_ms_ = now;
        toy_->felt();
    }
    return true;
}

// Lifted or cancelled makes no difference: the marks stay. It is true only if the finger had begun
// to wipe, and a second call finds no touch and does nothing.
bool GlassFog::end_pointer(bool) {
    const auto touch = std::exchange(touch_, std::nullopt);
    if (!touch || !touch->active)
        return false;
    toy_->left();
    return true;
}

// ---- the crow's beak on it

bool GlassFog::crow_dab(Vec3 at) {
    constexpr float REACH_M = 0.3f, SPOT_M = 0.013f, LEAST_FOG = 0.1f;
    if (amount_ < USABLE)
        return false;
    std::optional<Vec2> uv;
    float nearest = REACH_M;
    for (const Sheet& sheet : fog_sheets_) {
        if (!sheet.mesh)
            continue;
        const Vec3 local = sheet.mesh->global_transform().inverse() * at;
        // window_point looks at x and y alone, so the depth is tested here. Of several sheets
        // within 30 cm the closest wins.
        if (const auto on = sheet.window_point(local); on && std::abs(local.z) <= nearest) {
            nearest = std::abs(local.z);
            uv = on;
        }
    }
    // Counts earlier wipes too, so a second dab on a spot that is still clear does nothing.
    if (!uv || fog_at(*uv) < LEAST_FOG)
        return false;
    field_.wipe(*uv, SPOT_M);
    wiped_s_ = field_.now();
    toy_->wiped("wipe", 0.12f);
    return true;
}

// Brings the given point onto the closest sheet, within the middle 92 percent of its width and
// from 3 cm above its lower edge up to a part of the fog's height. It asks for sheets, not for fog
// on them; crow_dab checks the fog.
Vec3 GlassFog::dab_point(Vec3 near) const {
    constexpr float SIDE = 0.46f, LOWEST_M = 0.03f, HIGHEST = 0.45f * WipeField::TOP;
    Vec3 best = Vec3::none();
    for (const Sheet& sheet : fog_sheets_) {
        if (!sheet.mesh)
            continue;
        const Transform& place = sheet.mesh->global_transform();
        const Vec3 local = place.inverse() * near;
        const float side = SIDE * sheet.size.x, bottom = -0.5f * sheet.size.y;
        const Vec3 at =
            place * Vec3{std::clamp(local.x, -side, side),
                         std::clamp(local.y, bottom + LOWEST_M, bottom + HIGHEST * sheet.size.y),
                         0.0f};
        if (!best.finite() || distance(at, near) < distance(best, near))
            best = at;
    }
    return best;
}

// From wherever it is: it looks there, and pecks if it stands close enough.
void GlassFog::let_crow_wipe() {
    constexpr float BEAK_M = 0.15f, CLOSE_M = 0.6f;
    CrowBehavior& crow = *gameplay_->behavior;
    const Vec3 at = dab_point(crow.position() + UP * BEAK_M);
    if (!at.finite())
        return;
    crow.face_point(at);
    // Too far off or seated, it only turns its head or body to the glass; the spot is wiped all
    // the same.
    if (distance(at, crow.position()) < CLOSE_M && !crow.seated())
        crow.animator->play("peck");
    crow_dab(at);
}
