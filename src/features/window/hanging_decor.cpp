/*
 * Keeps a fixed table of places, builds the nodes for whatever hangs at each, and moves them with
 * wind and plucks. hang() fills a slot's entry in hung_; pluck() notes a kick there, and process()
 * hands the time gathered since the last update to swing(), which turns kick and wind into
 * rotations. swing() also lets a strong gust pluck a chime, and pluck() in turn rings it. Ringing
 * needs this node to be in a tree; hanging does not, so the constructor can do it.
 */
#include "features/window/hanging_decor.h"

#include <algorithm>
#include <cmath>

#include "core/preferences.h"
#include "core/sound_mix.h"
#include "features/window/curtain_wind.h"
#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "platform/device/clock.h"
#include "platform/sound/sound_player.h"
#include "platform/sound/sound_system.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/model_node.h"
#include "platform/tree/scene_tree.h"
#include "sky/outside_weather.h"

namespace {

using Slot = HangingDecor::Slot;
using Item = HangingDecor::Item;
constexpr auto SINGLE = HangingDecor::Kind::SINGLE, STRAND = HangingDecor::Kind::STRAND;

constexpr float ROD_Y = 2.645f, ROD_Z = -0.735f, WALL_Z = -0.805f;
// The place in this table is also the index into hung_, so both must keep the same length and
// order.
constexpr Slot SLOTS[]{
    {"rod_center", SINGLE, {0.0f, 2.0f, -0.8f}, true, "hang_star_pendant"},
    {"rod_l1", STRAND, {-1.05f, 1.96f, -0.82f}, true, "hang_star_garland"},
    {"rod_l2", STRAND, {-0.7f, 1.96f, -0.82f}, true, "hang_star_garland"},
    {"rod_r1", STRAND, {0.7f, 1.96f, -0.82f}, true, "hang_star_garland"},
    {"rod_r2", STRAND, {1.05f, 1.96f, -0.82f}, true, "hang_star_garland"},
    {"wall_l", SINGLE, {-1.62f, 1.98f, -0.793f}, false, ""},
    {"wall_r", SINGLE, {1.62f, 1.98f, -0.793f}, false, ""},
};
constexpr Item ITEMS[]{
    {"hang_star_pendant",
     "木星星",
     SINGLE,
     "assets/generated/room_set/star_pendant_02",
     0,
     1.0f,
     {0, -0.095f, 0},
     {0.13f, 0.13f, 0.05f}},
    {"hang_star_garland",
     "星星串",
     STRAND,
     "assets/generated/room_set/star_garland_02",
     30,
     1.0f,
     {0, -0.3f, 0},
     {0.09f, 0.62f, 0.05f}},
    {"hang_wind_chime",
     "风铃",
     SINGLE,
     "assets/generated/props/wind_chime_01",
     40,
     1.45f,
     {0, -0.12f, 0},
     {0.13f, 0.3f, 0.13f}},
};
constexpr const char* CHIME = "hang_wind_chime";

constexpr Color CORD = Color::hex(0xD8C19C);
constexpr float RING_WAIT_S = 1.2f, KICK_FADES = 1.6f, FOLLOWS_WIND = 2.5f;  // a second
// A gust strong enough knocks the clapper now and then, never in time.
constexpr float GUST_RINGS = 0.45f, RINGS_PER_S = 0.6f, SOFTEST_DB = -16.0f;
constexpr double STEP_S = 1.0 / 30.0;  // the air alone; what shows less waits for the picture
// By then a full kick has faded to exp(-1.6 * 3), about 0.008, and the slower steps of the air are
// enough for the rest.
constexpr float CALM_AFTER_S = 3.0f;

Vec3 hook_of(const Slot& slot) {
    return slot.on_rod ? Vec3{slot.at.x, ROD_Y, ROD_Z} : Vec3{slot.at.x, slot.at.y + 0.07f, WALL_Z};
}

// Gives a pointer into the table itself, which hung_at() and hung() turn into an index; null for
// an unknown id.
template <typename Row, std::size_t N>
const Row* row(const Row (&rows)[N], std::string_view id) {
    const auto found = std::ranges::find(rows, id, &Row::id);
    return found == std::end(rows) ? nullptr : found;
}

}  // namespace

std::span<const Slot> HangingDecor::slots() {
    return SLOTS;
}
std::span<const Item> HangingDecor::items() {
    return ITEMS;
}
const Slot* HangingDecor::slot(std::string_view id) {
    return row(SLOTS, id);
}
const Item* HangingDecor::item(std::string_view id) {
    return row(ITEMS, id);
}
bool HangingDecor::fits(std::string_view slot_id, std::string_view item_id) {
    const Slot* where = slot(slot_id);
    const Item* what = item(item_id);
    return where && what && where->kind == what->kind;
}

// Empty for an unknown slot or item too. The hook is added after the shrinking, so the box still
// reaches all the way up to the nail.
Box HangingDecor::room_for(std::string_view slot_id, std::string_view item_id) {
    constexpr float FINGER_M = 0.01f;  // it is easier to touch than it is wide
    const Slot* where = slot(slot_id);
    const Item* what = item(item_id);
    if (!where || !what || where->on_rod)
        return {};
    return Box::around(where->at + what->touch_centre, what->touch_size)
        .grown(-FINGER_M)
        .add(hook_of(*where));
}

HangingDecor::HangingDecor() : SpaceNode("HangingDecor") {
    join_group(GROUP);
    for (const Slot& place : SLOTS)
        hang(place.id, place.usual);
}

HangingDecor::Hung* HangingDecor::hung_at(std::string_view slot_id) {
    const Slot* where = slot(slot_id);
    return where ? &hung_[static_cast<std::size_t>(where - SLOTS)] : nullptr;
}

std::string HangingDecor::hung(std::string_view slot_id) const {
    const Slot* where = slot(slot_id);
    return where ? hung_[static_cast<std::size_t>(where - SLOTS)].item : "";
}

bool HangingDecor::hang(std::string_view slot_id, std::string_view item_id) {
    Hung* const place = hung_at(slot_id);
    if (!place)
        return false;
    // take() hands over ownership and the result is dropped, so pivot, cord and piece are
    // destroyed here. The entry must be cleared right after, as it still points at them.
    if (place->pivot)
        take(*place->pivot);
    *place = {};
    if (item_id.empty())
        return true;
    if (!fits(slot_id, item_id))
        return false;

    const Slot& where = *slot(slot_id);
    const Item& what = *item(item_id);
    auto& pivot = make<SpaceNode>(slot_id);
    pivot.set_position(hook_of(where));
    pivot.add(make_model(where.on_rod ? "assets/generated/room_set/hang_clip_01"
                                      : "assets/generated/room_set/hang_nail_01"));
    // Both ends are measured from the hook. For rod_center the thread runs from (0, -0.02, 0) to
    // (0, -0.645, -0.065), about 0.63 m.
    const Vec3 from{0.0f, where.on_rod ? -0.02f : -0.002f, 0.0f}, to = where.at - pivot.position();
    auto& cord = pivot.make<MeshNode>("Cord");
    cord.set_mesh(make_cylinder({.bottom_radius = 0.0015f,
                                 .top_radius = 0.0015f,
                                 .height = distance(from, to),
                                 .around = 5},
                                Material::plain(CORD)));
    // The cylinder stands along UP around its own middle, so it is turned into the thread's
    // direction and moved to the point halfway.
    cord.set_transform(Transform(Quat::between(UP, (from - to).normalized()), (from + to) * 0.5f));
    SpaceNode& piece = pivot.add(make_model(what.model));
    piece.set_name("Piece");
    piece.set_position(to);
    piece.set_scale(what.scale);
    pivot.visit([](Node& node) {
        if (auto* visual = as<Visual>(&node))
            visual->set_casts_shadow(false);
    });
    *place = {.item = std::string(item_id),
              .pivot = &pivot,
              .piece = &piece,
              .loose = {piece.find_below<SpaceNode>("BodyPivot"),
                        piece.find_below<SpaceNode>("ClapperPivot"),
                        piece.find_below<SpaceNode>("TagPivot")},
              .phase = random_.range(0.0f, TAU)};
    return true;
}

bool HangingDecor::pluck(std::string_view slot_id, float strength) {
    Hung* const place = hung_at(slot_id);
    if (!place || !place->pivot)
        return false;
    // A weak pluck must not cut short a strong one: half a second after a full kick exp(-0.8),
    // about 0.45, is left, and a new 0.2 keeps that 0.45. kick_s starts again either way.
    place->kick = std::max(place->kick * std::exp(-KICK_FADES * place->kick_s),
                           std::clamp(strength, 0.2f, 1.0f));
    place->kick_s = 0.0f;
    if (place->item == CHIME && place->silent_s <= 0.0f)
        ring(*place, strength);
    return true;
}

void HangingDecor::carry(std::string_view slot_id, Vec3 way) {
    if (const Hung* const place = hung_at(slot_id); place && place->pivot)
        place->pivot->set_position(hook_of(*slot(slot_id)) + way);
}

void HangingDecor::let_wind_ring(const Slot& where, Hung& chime, float gust, float seconds) {
    // The chance grows with the time step, so the rate does not depend on how often this runs: at
    // gust 0.5 and a step of 1/30 s it is 0.01, about 0.3 a second.
    if (chime.item == CHIME && chime.silent_s <= 0.0f && gust > GUST_RINGS &&
        random_.range(0.0f, 1.0f) < RINGS_PER_S * gust * seconds)
        pluck(where.id, 0.4f * gust);
}

void HangingDecor::ring(Hung& chime, float strength) {
    constexpr float NOTES[]{1.0f, 1.1225f, 1.3348f};  // never the same twice running
    chime.silent_s = RING_WAIT_S;
    int note = random_.whole(0, 1);
    // Draws one of two and steps over the last note: after 1, a draw of 0 stays 0 and a draw of 1
    // becomes 2. The first ring has nothing to step over. All chimes share last_ring_.
    note += note >= last_ring_ && last_ring_ >= 0 ? 1 : 0;
    last_ring_ = note;
    SoundSystem* sounds = SoundSystem::current();
    const float level = sound_mix::level(tree()->root().first_below<Preferences>());
    if (!sounds || level <= 0.0f)
        return;
    auto& player = chime.piece->make<PlacedSoundPlayer>("ChimeRing");
    player.set_sound(sounds->load("features/audio/harvest/weather_chime.ogg"));
    player.set_pitch(NOTES[note]);
    player.set_volume_db(lerp(SOFTEST_DB, 0.0f, std::clamp(strength, 0.0f, 1.0f)));
    player.set_gain(player.gain() * level);
    player.play();
    player.after(4.0, [&player] { player.free_later(); });
}

void HangingDecor::process(double dt) {
    if (!wind_)
        wind_ = parent()->find<CurtainWind>("CurtainWind");
    // Gathers the time of skipped frames too, so that fades and waits keep their pace when the
    // pieces move less often.
    waited_s_ += frame_step(dt);
    const bool plucked = std::ranges::any_of(
        hung_, [](const Hung& thing) { return thing.pivot && thing.kick_s < CALM_AFTER_S; });
    const float air_s = air_seconds(STEP_S);
    // A changed value means that the air has gone on a step. It is stored even when this frame
    // returns early.
    const bool blown = std::exchange(blown_s_, air_s) != air_s;
    if (!wind_ || (!plucked && !blown))
        return;
    const float seconds = std::exchange(waited_s_, 0.0f);
    for (std::size_t i = 0; i < hung_.size(); ++i) {
        if (hung_[i].pivot)
            swing(SLOTS[i], hung_[i], seconds);
    }
}

void HangingDecor::swing(const Slot& where, Hung& thing, float seconds) {
    // Kick and wait are brought up to date before let_wind_ring(), which needs both; a pluck from
    // there already shows in this pass.
    thing.kick_s += seconds;
    thing.silent_s = std::max(0.0f, thing.silent_s - seconds);
    const CurtainWind::Wind air = wind_->wind_at(where.at.x);
    let_wind_ring(where, thing, air.gust, seconds);
    // The air changes in steps that would be seen as jerks.
    const float blown = radians(1.2f * air.open + 7.0f * (air.wind + 0.6f * air.gust)) *
                        (where.on_rod ? 1.0f : 0.4f);
    // Closes the same share of the gap whatever the step length: about 8 % in 1/30 s, 63 % in 0.4
    // s.
    thing.wide += (blown - thing.wide) * (1.0f - std::exp(-FOLLOWS_WIND * seconds));
    // The fade only creeps towards zero; without this cut the piece would go on being turned long
    // after the air is still.
    const float wide = thing.wide < 0.001f && blown == 0.0f ? 0.0f : thing.wide;
    const float kick = thing.kick * std::exp(-KICK_FADES * thing.kick_s);
    if (wide == 0.0f && kick < 0.002f)
        return;  // it hangs still
    // Whole: a time that began anew every hour would have them leap.
    const auto wave = [now = static_cast<double>(Clock::ticks_us()) * 1e-6](double speed,
                                                                            float phase) {
        // The sine is taken in double: after 100000 s a float tells times apart only by about
        // 0.008 s, and the swing would stutter.
        return static_cast<float>(std::sin(speed * now + static_cast<double>(phase)));
    };
    const float swung = radians(9.0f) * kick * std::sin(5.5f * thing.kick_s);
    // Before a wall there is room on one side only, and behind drawn cloth on the other.
    const float free_side = !where.on_rod ? -1.0f : wind_->drawn_before(where.at.x) ? 1.0f : 0.0f;
    // Folds the lean to the free side: on a wall 3 and -3 degrees both become -3, so the piece
    // swings out and back instead of through the wall.
    const auto within = [&](float lean) {
        return free_side == 0.0f ? lean : free_side * std::abs(lean);
    };
    thing.pivot->set_rotation({within(wave(1.3, thing.phase) * wide * 0.6f + 0.4f * swung), 0.0f,
                               wave(0.9, 1.7f * thing.phase) * wide + swung});

    const float ring = 0.11f * kick;
    const Vec2 sway{wave(1.8, thing.phase) * wide * 0.5f + std::sin(8.0f * thing.kick_s) * ring,
                    wave(1.57, thing.phase + PI / 2) * wide * 0.5f +
                        0.7f * std::sin(6.8f * thing.kick_s) * ring};
    // Later parts swing wider: a full kick alone gives the clapper at most 0.11 * 1.6 rad, about
    // 10 degrees, and its limit is 20. Entries without a part are passed over.
    constexpr float SHARE[]{1.0f, 1.6f, 1.9f}, MOST_DEG[]{12.0f, 20.0f, 28.0f};
    for (std::size_t i = 0; i < thing.loose.size(); ++i) {
        const float most = radians(MOST_DEG[i]);
        if (thing.loose[i])
            thing.loose[i]->set_rotation({within(std::clamp(sway.x * SHARE[i], -most, most)), 0.0f,
                                          std::clamp(sway.y * SHARE[i], -most, most)});
    }
}
