/*
 * Keeps the blossoms on a cup's tea moving and drawn. Adding one creates a node under the cup, a
 * model or painted cards, and a record of its place, speed and size; float_on then moves the
 * records each frame and writes them to the nodes. It first separates blossoms, then drifts each
 * and holds it within the wall, and lays the falling motion over the result. Places are 2D, with
 * their y used as the node's z. on_disc hands the same records to the tea's material.
 */
#include "features/tea/tea_flowers.h"

#include <algorithm>
#include <cmath>

#include "platform/base/numbers.h"
#include "platform/space/decal.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/model_library.h"
#include "platform/space/model_node.h"
#include "platform/space/space_world.h"

namespace {

constexpr float ORBIT = 0.9f, SPIN = 1.6f;  // radians per second while the tea is stirred
constexpr float WALL_GAP_M = 0.0015f;
constexpr float CLUSTER_SPREAD = 1.25f;

// A name and a season both serve as keys in find, and the first match wins, so neither may repeat
// in another entry. Card values left out take the defaults of TeaFlowerKind::Card, as sakura does
// for all but slim.
constexpr TeaFlowerKind KINDS[]{
    {.name = "sakura",
     .season = "spring",
     .reach = 0.017f,
     .cluster = 1,
     .tint = {0.886f, 0.745f, 0.494f},
     .model = "assets/generated/props/flower_spring",
     .model_scale = 1.6f,
     .card = {.slim = 0.3f}},
    {.name = "jasmine",
     .season = "summer",
     .reach = 0.011f,
     .cluster = 1,
     .tint = {0.93f, 0.88f, 0.7f},
     .model = "assets/generated/props/flower_summer",
     .model_scale = 1.8f,
     .card = {.petals = 6,
              .slim = 0.24f,
              .notch = 0,
              .roundness = 0,
              .pointy = 1,
              .heart = 0.16f,
              .stamens = 0,
              .base = Color::hex(0xF2E8D5),
              .tip = {0.99f, 0.98f, 0.95f},
              .middle = Color::hex(0x8DB063),
              .anther = Color::hex(0xB7C6A6)}},
    {.name = "osmanthus",
     .season = "autumn",
     .reach = 0.0062f,
     .cluster = 6,
     .tint = {0.87f, 0.66f, 0.38f},
     .model = "assets/generated/props/flower_autumn",
     .model_scale = 2.0f,
     .card = {.petals = 4,
              .slim = 0.55f,
              .notch = 0,
              .roundness = 1,
              .heart = 0.2f,
              .stamens = 0,
              .curl = 0.0006f,
              .base = Color::hex(0xD9A84E),
              .tip = Color::hex(0xC98B4B),
              .middle = Color::hex(0xC98B4B),
              .anther = Color::hex(0x6B3F27)}},
    {.name = "plum",
     .season = "winter",
     .reach = 0.014f,
     .cluster = 1,
     .tint = {0.9f, 0.7f, 0.52f},
     .model = "assets/generated/props/flower_winter",
     .model_scale = 1.6f,
     .card = {.slim = 0.42f,
              .notch = 0,
              .roundness = 1,
              .heart = 0.14f,
              .base = Color::hex(0xE8B4A8),
              .tip = Color::hex(0xC26F55),
              .middle = Color::hex(0xF2E8D5),
              .anther = Color::hex(0xD9A84E)}},
};

Vec2 unit(float angle) {
    return {std::cos(angle), std::sin(angle)};
}

MaterialRef card_material(const TeaFlowerKind& kind, float half, float seed) {
    const TeaFlowerKind::Card& look = kind.card;
    auto made = std::make_shared<Material>("materials/features/tea/flower_card");
    const std::pair<const char*, float> numbers[]{
        {"petals", look.petals},       {"slim", look.slim},
        {"notch", look.notch},         {"pointy", look.pointy},
        {"roundness", look.roundness}, {"heart", look.heart},
        {"stamens", look.stamens},     {"curl", look.curl},
        {"half_size", half},           {"seed", seed}};
    for (const auto& [name, value] : numbers)
        made->set(name, value);
    made->set("base_color", look.base);
    made->set("tip_color", look.tip);
    made->set("heart_color", look.middle);
    made->set("anther_color", look.anther);
    return made;
}

bool is_dark(const Environment& air) {
    constexpr float LIT = 0.5f;  // what looks up receives so much
    const Vec3 sky = air.painted.sky * air.ambient_energy;
    return sky.y < LIT;
}

}  // namespace

const TeaFlowerKind* TeaFlowerKind::find(std::string_view name) {
    const auto found = std::ranges::find_if(
        KINDS, [&](const TeaFlowerKind& kind) { return kind.name == name || kind.season == name; });
    return found == std::end(KINDS) ? nullptr : found;
}

void TeaFlowers::add(const TeaFlowerKind& kind, Vec2 spot, Style style, float falls_s) {
    // One call may append several records or, when the cup is full, none; the old size marks where
    // the new ones begin.
    const std::size_t before = flowers_.size();
    if (style == Style::MODEL && models().exists(kind.model))
        add_model(kind, spot);
    else
        add_cards(kind, spot);
    for (std::size_t i = before; i < flowers_.size(); ++i)
        flowers_[i].falls_s = flowers_[i].falls_left_s = falls_s;
}

void TeaFlowers::add_model(const TeaFlowerKind& kind, Vec2 spot) {
    if (flowers_.size() >= MOST)
        return;
    auto made = make_model(kind.model);
    Flower flower{.place = spot, .turn = random_.range(0.0f, TAU), .size = kind.model_scale};
    for (Node* blossom : made->find_all_below("Blossom?")) {
        auto& one = *as<SpaceNode>(blossom);
        // Spread before the bounds are measured, so that reach covers the blossoms where they
        // finally sit.
        one.set_position(one.position() * Vec3{CLUSTER_SPREAD, 1.0f, CLUSTER_SPREAD});
    }
    const Box size = bounds_of(*made);
    // The farthest horizontal extent from the origin, at least 4 mm, and then scaled: 0.01 m at a
    // scale of 1.6 gives a reach of 0.016 m. The kind's own reach is not used for models.
    flower.reach =
        kind.model_scale * std::max({0.004f, -size.min.x, -size.min.z, size.max.x, size.max.z});
    made->visit([&](Node& node) {
        if (auto* mesh = as<MeshNode>(&node)) {
            mesh->set_casts_shadow(false);
            mesh->set_overlay(glimmer_);
            flower.glimmers.push_back(mesh);
        }
    });
    keep_bare(*made);
    flower.shown = &cup_.add(std::move(made));
    flower.shown->set_name("Floating");
    flowers_.push_back(flower);
}

void TeaFlowers::add_cards(const TeaFlowerKind& kind, Vec2 spot) {
    // Each blossom of a cluster is a record of its own and counts towards MOST: after one
    // osmanthus of 6, a second finds room for 2.
    for (int i = 0; i < kind.cluster && flowers_.size() < MOST; ++i) {
        Flower flower{.place = spot, .turn = random_.range(0.0f, TAU), .lift = 0.0006f};
        flower.reach = kind.reach * random_.range(0.9f, 1.1f);
        if (kind.cluster > 1)
            flower.place +=
                unit(2.4f * static_cast<float>(i) + random_.unit()) * random_.range(0.006f, 0.014f);
        const float half = 1.125f * flower.reach;
        auto& card =
            cup_.make<MeshNode>(std::string(kind.name) + "Card" + std::to_string(flowers_.size()));
        card.set_mesh(make_plane({2 * half, 2 * half},
                                 card_material(kind, half, random_.range(0.0f, 10.0f)), 8));
        card.set_casts_shadow(false);
        flower.shown = &card;
        flowers_.push_back(flower);
    }
}

void TeaFlowers::clear() {
    for (const Flower& flower : flowers_)
        flower.shown->free_later();
    flowers_.clear();
}

void TeaFlowers::push(Vec2 from, float strength) {
    constexpr float NEAR_M = 0.03f, SPEED = 0.02f;
    for (Flower& flower : flowers_) {
        const Vec2 away = flower.place - from;
        // The push fades evenly to nothing at 3 cm: strength 1 from 1.5 cm away adds 0.01 m/s. A
        // blossom right at the point has no direction to go and is left alone.
        if (const float far = away.length(); far > 0.0001f && far < NEAR_M)
            flower.speed += away / far * (strength * SPEED * (1.0f - far / NEAR_M));
    }
}

bool TeaFlowers::drifting() const {
    // Damping only shrinks a speed, so a threshold decides when the motion is over: 0.02 m/s falls
    // below this after about 2 s.
    constexpr float SEEN_M_S = 0.0005f;
    return std::ranges::any_of(flowers_, [](const Flower& flower) {
        return flower.speed.length() > SEEN_M_S || flower.falls_left_s > 0.0f;
    });
}

void TeaFlowers::push_apart(float dt) {
    for (std::size_t i = 0; i < flowers_.size(); ++i) {
        for (std::size_t j = i + 1; j < flowers_.size(); ++j) {
            Flower &one = flowers_[i], &other = flowers_[j];
            // Blossoms may overlap by 18 percent of their summed reach. Beyond that each gives way
            // by half the excess, eased by time: with two reaches of 0.01 m, 0.0064 m apart, the
            // excess is 0.01 m and a frame of 1/60 s moves each by 0.0005 m.
            const float need = (one.reach + other.reach) * 0.82f;
            const Vec2 between = other.place - one.place;
            const float far = between.length();
            if (far >= need)
                continue;
            // Two at the same place have no direction between them, so their indices pick one.
            const Vec2 way = far < 0.00001f ? unit(static_cast<float>(i + j)) : between / far;
            const Vec2 step = way * ((need - far) * 0.5f * std::min(1.0f, 6.0f * dt));
            one.place -= step;
            other.place += step;
        }
    }
}

void TeaFlowers::drift(Flower& flower, const Water& water, float dt) {
    // The middle turns faster than the edge: the factor is 1.3 at the centre and 0.7 at 5 cm.
    // Without tea wet is 0 and nothing is carried along.
    const float orbit =
        ORBIT * water.stir * dt * (1.3f - 0.6f * flower.place.length() / 0.05f) * water.wet;
    flower.place = flower.place.rotated(orbit) + flower.speed * (dt * water.wet);
    flower.speed *= std::exp(-1.8f * dt);

    const float needs = flower.reach + WALL_GAP_M;
    // The height comes first, because the room left depends on how wide the cup is there. Room may
    // be 0, which pins the flower to the middle.
    flower.height = water.cup.resting_height(needs, water.height);
    const float room = std::max(water.cup.radius_at(flower.height) - needs, 0.0f);
    if (const float out = flower.place.length(); out > room) {
        const Vec2 outward = flower.place / out;
        flower.place = outward * room;
        // More than the whole outward speed is taken away, so the flower rebounds: 0.01 m/s
        // outward becomes 0.006 inward, while the speed along the wall stays.
        flower.speed -= outward * (std::max(dot(flower.speed, outward), 0.0f) * 1.6f);
    }
    flower.turn +=
        (SPIN * water.stir * dt + orbit + flower.speed.length() * dt * 40.0f) * water.wet;
}

// As petals do: slowly, to and fro, and tilted to where they go.
void TeaFlowers::fall(Flower& flower, float dt) {
    // Works on top of the resting transform that float_on has just written. Halfway down, left is
    // 0.5 and swing is -0.5: 13 cm above the resting place, 1 cm aside, tilted by 0.45 radians. At
    // 0 the offsets vanish, so landing shows no jump.
    constexpr float FROM_M = 0.26f, ASIDE_M = 0.02f, TILT = 0.9f, TURN = 2.0f;
    flower.falls_left_s = std::max(0.0f, flower.falls_left_s - dt);
    const float left = flower.falls_left_s / flower.falls_s;
    const float swing = std::sin(left * 1.5f * TAU) * left;
    const Transform lies = flower.shown->transform();
    flower.shown->set_transform({Quat::axis_angle({0.0f, 0.0f, 1.0f}, TILT * swing) *
                                     Quat::axis_angle(UP, TURN * left) * lies.basis.rotation(),
                                 lies.origin + Vec3{ASIDE_M * swing, FROM_M * left, 0.0f},
                                 Vec3::all(flower.size * smoothstep(1.0f, 0.8f, left))});
}

// Only a dark room needs it: it reads the scene, and who wears it is drawn by itself.
void TeaFlowers::glimmer_in_the_dark() {
    const bool dark = is_dark(cup_.world()->environment());
    // glimmer_ also remembers the last answer, so the meshes are touched only when the room turns
    // dark or light.
    if (dark == (glimmer_ != nullptr))
        return;
    glimmer_ = dark ? std::make_shared<Material>("materials/features/tea/flower_floor") : nullptr;
    for (const Flower& flower : flowers_)
        for (MeshNode* mesh : flower.glimmers)
            mesh->set_overlay(glimmer_);
}

void TeaFlowers::float_on(const Water& water, float dt) {
    glimmer_in_the_dark();
    // Comes before drift, so that the wall has the last word about where a flower may be.
    push_apart(dt);
    const float rim = std::max(water.cup.radius_at(water.height), 0.01f);
    for (Flower& flower : flowers_) {
        drift(flower, water, dt);
        float bob = 0.0f;
        if (flower.height - water.height < 0.0001f)  // stirring pulls the middle down a little
            bob = std::sin(water.now_s * 1.1f + flower.place.x * 300.0f) * 0.0003f -
                  water.stir * 0.0006f * (1.0f - flower.place.length() / rim);
        flower.shown->set_transform(
            {Quat::axis_angle(UP, -flower.turn),
             {flower.place.x, flower.height + flower.lift + bob, flower.place.y},
             Vec3::all(flower.size)});
        if (flower.falls_left_s > 0.0f)
            fall(flower, dt);
    }
}

std::vector<Vec4> TeaFlowers::on_disc(float height, float scale) const {
    // The list has MOST entries however few flowers there are, with zeros for the empty places.
    // Dividing by scale undoes the scaling of the disc: an x of 0.02 at 0.8 gives 0.025.
    std::vector<Vec4> all(MOST);
    for (std::size_t i = 0; i < flowers_.size(); ++i) {
        const Flower& flower = flowers_[i];
        // The time left is clamped at 0 in fall, so the exact comparison holds once a flower has
        // landed.
        const bool floats =
            flower.falls_left_s == 0.0f && flower.height + flower.lift <= height + 0.003f;
        all[i] = {flower.place.x / scale, flower.place.y / scale, flower.reach * 0.9f / scale,
                  floats ? 1.0f : 0.0f};
    }
    return all;
}
