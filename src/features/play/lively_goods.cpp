/*
 * Makes touched shop things move and sound, and lights two small lamps in the dark. A touch first
 * looks for a living lamp of that id, then for a row of the act table; the row becomes a Move,
 * which process() plays until its time is up. start() settles what a further touch does to a part
 * that still moves, and place() turns the seconds since the touch into a pose. The lamps follow
 * the night amount of the outside view, twice a second and after each touch of one. bind() must
 * come before touch(), which looks for things in the household.
 */
#include "features/play/lively_goods.h"

#include <algorithm>
#include <cmath>

#include "features/household/household.h"
#include "platform/base/numbers.h"
#include "platform/space/light.h"
#include "room/inspection.h"
#include "room/tap_feedback.h"
#include "sky/outside_weather.h"

// One row of the act table. Its motion is a pure function of the seconds since the touch, so a
// running Move needs no speed or state of its own beyond a time and what the touch before left
// over.
struct LivelyGoods::Act {
    enum class Way {
        SWING,  // to and fro, ever less
        SPIN,   // ever slower, and it stays where it stops
        TRIP,   // there and back once, along the axis
        PRESS,  // down and up, along the axis
    };
    std::string_view thing, part;  // no part: all of it
    Way way = Way::SWING;
    Vec3 axis;
    float reach = 0.0f;  // radians, or metres of a trip and a press
    float hz = 1.0f;     // swings, trips or presses a second
    float fade_s = 1.0f;
    Vec3 about;  // what all of it turns about
    std::string_view sound;
    float strength = 0.6f;

    [[nodiscard]] bool turns() const { return way == Way::SWING || way == Way::SPIN; }
    // After five fade times e^-5, about 0.7 %, of a swing is left, so it can end there unseen. A
    // trip or a press takes one period: the duck at 0.7 Hz runs for 1.43 s, the globe with its
    // fade of 1.5 s for 7.5 s.
    [[nodiscard]] float lasts_s() const { return turns() ? 5.0f * fade_s : 1.0f / hz; }
    [[nodiscard]] float at(float s) const {
        const float round = TAU * hz * s;
        switch (way) {
            case Way::SWING:
                // The sine makes it leave its rest from zero, without a jump.
                return reach * std::exp(-s / fade_s) * std::sin(round);
            case Way::SPIN:
                // Comes ever closer to reach: the globe's 9 radians are about 1.4 turns.
                return reach * (1.0f - std::exp(-s / fade_s));
            case Way::TRIP:
                // Zero at both ends and reach in the middle, with no speed at any of the three, so
                // it starts and turns softly. The min holds it at home once the round is over.
                return reach * 0.5f * (1.0f - std::cos(std::min(round, TAU)));
            case Way::PRESS:
                // Half a sine: unlike a trip it leaves at full speed, like a knock.
                return reach * std::sin(std::min(round, TAU) / 2.0f);
        }
        return 0.0f;
    }
};

// A light and where it sits below its thing. The flame is a node shown and hidden with the light;
// an empty name means there is none.
struct LivelyGoods::Lamp {
    std::string_view thing, flame;
    Vec3 at;
    float energy, range_m;
};

using Way = LivelyGoods::Act::Way;

// Axes in the part's own space, since place() puts the motion behind the rest transform.
constexpr Vec3 ALONG{1, 0, 0}, UPWARD{0, 1, 0}, TO_PLAYER{0, 0, 1};

// One row a thing, as touch() takes the first that fits. An axis needs length one, or reach would
// not be the true way: the train's 0.961 and 0.276 give 0.924 + 0.076, about 1. A negative reach
// sets out the other way, so the desk's knob goes down first. A spin does not use hz, nor a trip
// or a press fade_s; the 1 there only fills the place.
const LivelyGoods::Act LivelyGoods::ACTS[]{
    {"pull_duck_01", "", Way::TRIP, ALONG, 0.06f, 0.7f, 1, {}, "duck_quack"},
    {"wooden_train_01", "", Way::TRIP, {0.961f, 0, 0.276f}, 0.07f, 0.45f, 1, {}, "train_toot"},
    {"guest_chair_01", "", Way::SWING, {0.883f, 0, 0.469f}, 0.16f, 0.75f, 1.6f, {}, "chair_creak"},
    {"paper_boat_01", "", Way::SWING, TO_PLAYER, 0.12f, 0.9f, 1.1f, {}, "card_flick", 0.3f},
    {"dandelion_01", "", Way::SWING, TO_PLAYER, 0.06f, 1.3f, 0.9f},
    {"front_desk_01", "Knob", Way::PRESS, UPWARD, -0.006f, 7.0f, 1, {}, "desk_bell"},
    {"globe_01", "Ball", Way::SPIN, {0.375f, 0.927f, 0}, 9.0f, 1, 1.5f, {}, "globe_turn"},
    {"day_scale_01", "Beam", Way::SWING, TO_PLAYER, 0.14f, 0.55f, 1.8f, {}, "scale_tick"},
    {"typewriter_01", "Carriage", Way::TRIP, ALONG, -0.030f, 2.2f, 1, {}, "type_clack"},
    {"paper_fish_01", "Fish", Way::SWING, UPWARD, 1.1f, 0.35f, 2.2f, {}, "glass_tap", 0.4f},
    {"cloud_cloche_01", "Cloud", Way::SWING, TO_PLAYER, 0.09f, 0.8f, 1.8f, {}, "glass_tap", 0.3f},
    {"glass_drops_01", "Drops", Way::SWING, ALONG, 0.20f, 0.9f, 1.7f, {}, "drops_tinkle"},
    {"cuckoo_clock_01", "Pendulum", Way::SWING, TO_PLAYER, 0.30f, 1.0f, 4.0f, {}, "clock_tock"},
    {"carousel_toy_01", "Ring", Way::SPIN, UPWARD, 14.0f, 1, 2.6f, {}, "drops_tinkle", 0.5f},
    {"kite_01", "", Way::SWING, TO_PLAYER, 0.07f, 0.8f, 1.2f, {0, 0.16f, 0}, "card_flick", 0.4f},
    {"bunting_01", "", Way::SWING, ALONG, -0.13f, 1.1f, 1.0f, {0, 0.08f, 0}, "card_flick", 0.3f},
    {"dried_bunch_01", "", Way::SWING, TO_PLAYER, 0.10f, 1.0f, 1.3f, {0, 0.13f, 0}, "page_land"},
    {"button_jar_01", "", Way::SWING, TO_PLAYER, 0.05f, 6.0f, 0.12f, {}, "jar_rattle"},
    {"tin_phone_01", "", Way::SWING, TO_PLAYER, 0.05f, 4.0f, 0.15f, {}, "tin_tok"},
    {"thermos_01", "", Way::SWING, TO_PLAYER, 0.04f, 4.0f, 0.20f, {}, "tin_tok", 0.4f},
};

// The lights keep pointers to these rows and are told apart by them.
const LivelyGoods::Lamp LivelyGoods::LAMPS[]{
    {"lighthouse_01", "Flame", {0, 0.215f, 0.05f}, 1.1f, 0.75f},
    {"red_roof_house_01", "", {0, 0.07f, 0.17f}, 1.3f, 0.6f},
};

namespace {

// Two thresholds, so that the lamps do not flicker at dusk: it gets dark above 0.42 and light
// again only below 0.3. At 0.35 it stays as it was.
constexpr float NIGHT_FROM = 0.42f, DAY_BELOW = 0.3f;
// After 0.08 s 37 % of the left-over way remains, after 0.24 s 5 %.
constexpr float LEFT_OVER_S = 0.08f;
constexpr double LOOK_EVERY_S = 0.5;
const Color CANDLE = Color{1.0f, 0.62f, 0.30f};

}  // namespace

// Keeps a bare pointer, so the household must outlive the use of this node.
void LivelyGoods::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    outside_ = gameplay.world->find("OutsideVista");
    if (gameplay.inspection)
        gameplay.inspection->target_activated.connect(this,
                                                      [this](const std::string& id, bool user_tap) {
                                                          if (user_tap)
                                                              touch(id);
                                                      });
}

// Looks the thing up anew each time, so one that has gone, or is hidden itself or by a parent,
// counts as not there.
SpaceNode* LivelyGoods::shown(std::string_view id) const {
    auto* thing = gameplay_->world->find<SpaceNode>(id);
    return thing && thing->visible_in_tree() ? thing : nullptr;
}

bool LivelyGoods::touch(std::string_view id) {
    SpaceNode* thing = shown(id);
    if (!thing)
        return false;
    for (Light& light : lights_) {
        if (light.lamp->thing == id && light.light) {
            // Flips the player's wish, not the light: look_at_lamps() works out from it and from
            // the dark whether the lamp burns.
            light.by_hand = !light.by_hand;
            look_at_lamps();
            hit.emit("lamp_click", 0.4f);
            return true;
        }
    }
    const auto* act = std::ranges::find(ACTS, id, &Act::thing);
    if (act == std::end(ACTS))
        return false;
    if (auto* entry = gameplay_->inspection->find_target(id); entry && entry->feedback)
        entry->feedback->reset();  // it answers by itself
    start(*act, *thing);
    if (!act->sound.empty())
        hit.emit(std::string(act->sound), act->strength);
    return true;
}

void LivelyGoods::start(const Act& act, SpaceNode& thing) {
    auto* model = thing.find<SpaceNode>("Model");
    auto* part = model && !act.part.empty() ? model->find_below<SpaceNode>(act.part) : model;
    if (!part)
        return;
    // At most one Move a part. The rest pose is taken only when no Move runs; taken in mid-swing,
    // it would shift the part a little with each touch.
    const auto moving =
        std::ranges::find(moves_, part, [](const Move& move) { return move.part.get(); });
    if (moving == moves_.end()) {
        moves_.push_back({&act, part, part->transform()});
        return;
    }
    if (act.way == Act::Way::TRIP) {  // on its way back it turns round where it is
        const float turns_s = 0.5f / act.hz;
        // The curve is the same there and back, so s and the period less s lie at the same place.
        // The duck, touched at 1.0 s of its 1.43 s, goes on from 0.43 s, outwards again; on its
        // way out the min changes nothing.
        moving->s = std::min(moving->s, 2.0f * turns_s - moving->s);
        return;
    }
    // A new swing or press starts at zero, so the way the part is out now goes into left_over and
    // fades. At s = 0 the two add up to where it stands, and nothing jumps.
    moving->left_over = act.at(moving->s) + moving->left_over * std::exp(-moving->s / LEFT_OVER_S);
    if (act.way == Act::Way::SPIN) {  // faster again, from here
        place(*moving);
        // The new spin counts from this pose; with the old rest and a left-over way the part would
        // turn back first.
        moving->rest = part->transform();
        moving->left_over = 0.0f;
    }
    moving->s = 0.0f;
}

void LivelyGoods::place(const Move& move) {
    const Act& act = *move.act;
    const float now = act.at(move.s) + move.left_over * std::exp(-move.s / LEFT_OVER_S);
    Transform moved = Transform::at(act.axis * now);
    if (act.turns()) {
        const Quat turn = Quat::axis_angle(act.axis, now);
        // Turning about a point p is turn * x + p - turn * p, which leaves p where it is. The kite
        // so swings from a point 0.16 m up; with no point given it is the origin.
        moved = Transform(turn, act.about - turn * act.about);
    }
    // A part turns about its own place, all of a thing about a point of it.
    move.part->set_transform(move.rest * moved);
    // The pan gets its beam's angle the other way round, so the two cancel. It is set whole, not
    // added, so no error grows from frame to frame.
    for (Node* pan : move.part->find_all_below("Pan*"))  // hangs straight from a beam
        as<SpaceNode>(pan)->set_rotation(act.axis * -now);
}

void LivelyGoods::process(double dt) {
    for (Move& move : moves_) {
        if (!move.part)
            continue;
        move.s += static_cast<float>(dt);
        // At the end the last trace of a swing is wiped out by the exact rest pose. A spin is left
        // where it was placed last.
        if (move.s < move.act->lasts_s())
            place(move);
        else if (move.act->way != Act::Way::SPIN)
            move.part->set_transform(move.rest);
    }
    // Asks for the same limit as the loop above, so a Move goes in the very frame that brought it
    // to rest.
    std::erase_if(moves_,
                  [](const Move& move) { return !move.part || move.s >= move.act->lasts_s(); });
    look_left_s_ -= dt;
    // Without a household the count is not set again, so the first frame after bind() looks at the
    // lamps at once.
    if (look_left_s_ > 0.0 || !gameplay_)
        return;
    look_left_s_ = LOOK_EVERY_S;
    look_at_lamps();
}

void LivelyGoods::look_at_lamps() {
    const auto* outside = as<OutsideWeather>(outside_.get());
    // With no outside view it counts as day.
    const float night = outside ? outside->night_amount() : 0.0f;
    const bool dark = dark_ ? night >= DAY_BELOW : night > NIGHT_FROM;
    // True only in the look at which dark or day sets in. It takes back the switching by hand, so
    // a lamp put out tonight burns again tomorrow evening.
    const bool turned = std::exchange(dark_, dark) != dark;
    for (const Lamp& lamp : LAMPS) {
        SpaceNode* thing = shown(lamp.thing);
        // A light is made at the first look that finds its thing visible, and again if the old
        // light has gone; an entry whose light is dead does not count.
        if (!thing || std::ranges::any_of(lights_, [&](const Light& light) {
                return light.lamp == &lamp && light.light;
            }))
            continue;
        auto& light = thing->make<PointLight>("Light");
        light.set_position(lamp.at);
        light.color = CANDLE.to_srgb();
        light.energy = lamp.energy;
        light.range = lamp.range_m;
        Node* flame = lamp.flame.empty() ? nullptr : thing->find_below(lamp.flame);
        lights_.push_back({&lamp, &light, flame});
    }
    std::erase_if(lights_, [](const Light& light) { return !light.light; });
    for (Light& light : lights_) {
        light.by_hand = light.by_hand && !turned;
        // Dark and untouched is on, dark and touched is off, day and touched is on.
        const bool on = dark_ != light.by_hand;
        light.light->set_visible(on);
        if (light.flame)
            light.flame->set_visible(on);
    }
}
