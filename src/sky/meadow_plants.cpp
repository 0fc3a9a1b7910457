/*
 * Builds small meshes for a blade, a clump and a flower, then scatters copies of them by drawing
 * random points and keeping those that the density functions accept. Rectangular chunks of meadow
 * come first, then a ring round the house, a band of grass before the window and a few flowers.
 * Two generators with fixed seeds drive this, so the number and order of draws decide where
 * everything stands: one more draw moves whatever is planted after it. Bounds are fitted last,
 * once the copies are in place.
 */
#include "sky/meadow_plants.h"

#include <array>
#include <functional>
#include <map>

#include "platform/base/numbers.h"
#include "platform/base/random.h"
#include "sky/meadow_distribution.h"
#include "sky/meadow_grid.h"

namespace meadow {

BatchNode& batch(Node& parent, const std::string& name, MeshRef mesh, MaterialRef material,
                 const Box& bounds) {
    auto& made = parent.make<BatchNode>(name);
    made.set_mesh(std::move(mesh));
    made.set_material(std::move(material));
    made.set_casts_shadow(false);
    made.set_bounds(bounds);
    made.set_outdoors(true);
    return made;
}

MeshRef mesh_of(Surface surface) {
    auto mesh = std::make_shared<Mesh>();
    // Normals that the caller has set, such as the upward ones from grown(), are kept.
    if (surface.normals.empty())
        surface.make_normals();
    mesh->surfaces.push_back(std::move(surface));
    mesh->changed();
    return mesh;
}

}  // namespace meadow

namespace {

using namespace meadow;

constexpr float GROW_FROM = 0.08f;  // nothing grows nearer to the house
constexpr float RING_OUT = 3.5f, RING_OUT_FRONT = 5.7f;
constexpr float MEADOW_M = 20.0f;  // what reaches so far is drawn with the country
constexpr int TIP_POINTS = 7;
constexpr int CHUNK_TRIES = 180, RING_TRIES = 40, RING_FLOWER_TRIES = 4000;  // draws for each plant

// A blade as a fan from its left foot: two feet, then a rounded tip.
void add_blade(Surface& to, Vec3 left, Vec3 right, const std::function<Vec3(float angle)>& tip,
               const std::function<Vec2(Vec3, float)>& tip_uv) {
    // Indices count from here because a surface may already hold other blades, as in clump_mesh.
    const auto first = static_cast<std::uint32_t>(to.positions.size());
    to.positions.insert(to.positions.end(), {left, right});
    to.uvs.insert(to.uvs.end(), {Vec2{0, 0}, Vec2{1, 0}});
    for (int i = 0; i < TIP_POINTS; ++i) {
        // The angle runs from 0 at the right shoulder over the top, at i = 3, to PI at the left
        // one.
        const float angle = PI * static_cast<float>(i) / (TIP_POINTS - 1);
        const Vec3 at = tip(angle);
        to.positions.push_back(at);
        to.uvs.push_back(tip_uv(at, angle));
        const auto n = first + 2 + static_cast<std::uint32_t>(i);
        // For i = 0, n - 1 is the right foot, which closes the body of the blade. Seven tip points
        // give seven triangles, the number that tell_ready multiplies by.
        to.indices.insert(to.indices.end(), {first, n - 1, n});
    }
}

// Blades take the light as the meadow does, however they are turned.
MeshRef grown(Surface s) {
    s.normals.assign(s.positions.size(), UP);
    return mesh_of(std::move(s));
}

MeshRef grass_mesh() {
    Surface s;
    add_blade(
        s, {-0.032f, 0, 0}, {0.032f, 0, 0},
        [](float a) { return Vec3{0.026f * std::cos(a), 0.4f + 0.026f * std::sin(a), 0}; },
        [](Vec3 at, float) { return Vec2{at.x / 0.064f + 0.5f, at.y / 0.426f}; });
    return grown(std::move(s));
}

MeshRef clump_mesh() {
    constexpr struct {
        float angle, height;
    } BLADES[]{{0.0f, 1.0f}, {1.7f, 0.82f}, {3.3f, 0.9f}, {4.8f, 0.74f}};
    Surface s;
    for (const auto& [angle, height] : BLADES) {
        const Vec3 out{std::cos(angle), 0, std::sin(angle)},
            side{-std::sin(angle), 0, std::cos(angle)};
        const Vec3 foot = out * 0.018f;
        const float full = 0.426f * height;
        add_blade(
            s, foot - side * 0.03f, foot + side * 0.03f,
            [&](float a) {
                // The lean grows with the square of the height: a blade of height 1 leans about
                // 0.062 m at its shoulders and 0.069 m at its top, while its foot stays put.
                const float y = 0.4f * height + 0.024f * std::sin(a), up = y / full;
                return foot + out * (0.07f * height * up * up) + side * (0.024f * std::cos(a)) +
                       UP * y;
            },
            [&](Vec3 at, float a) { return Vec2{0.5f + 0.5f * std::cos(a), at.y / full}; });
    }
    return grown(std::move(s));
}

MeshRef flower_mesh() {
    Surface s;
    s.positions = {
        {-0.016f, 0.005f, 0}, {0.016f, 0.005f, 0}, {0.016f, 0.037f, 0}, {-0.016f, 0.037f, 0}};
    s.uvs = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    // Two triangles for a flower; tell_ready counts on that as well.
    s.indices = {0, 1, 2, 0, 2, 3};
    return mesh_of(std::move(s));
}

// A rectangle of ground with its own targets, full and low.
struct Chunk {
    const char* tag;
    // In x and z, so the y of these vectors is a z on the ground.
    Vec2 centre, size;
    int grass, flowers, grass_low, flowers_low;
    bool front = false;  // flowers keep to the band that the window shows
};
constexpr Chunk CHUNKS[]{
    {"0_0", {-12, -13.5f}, {12, 13}, 230, 100, 100, 35, true},
    {"0_1", {0, -13.5f}, {12, 13}, 230, 100, 100, 35, true},
    {"0_2", {12, -13.5f}, {12, 13}, 230, 100, 100, 35, true},
    {"1_0", {-18, -27}, {18, 14}, 65, 55, 28, 18, true},
    {"1_1", {0, -27}, {18, 14}, 65, 55, 28, 18, true},
    {"1_2", {18, -27}, {18, 14}, 65, 55, 28, 18, true},
    {"sideL_near", {-10, 2}, {12, 16}, 90, 18, 40, 8},
    {"sideL_far", {-22, -5}, {12, 30}, 110, 22, 45, 10},
    {"sideR_near", {10, 2}, {12, 16}, 90, 18, 40, 8},
    {"sideR_far", {22, -5}, {12, 30}, 110, 22, 45, 10},
    {"back", {0, 12.5f}, {20, 13}, 120, 24, 50, 10, true},
};

// The wind draws all of it anew: no larger than the tallest blade in a storm.
Box swayed(const Box& feet) {
    // The largest scale in the ring is 1.2 * 1.12 = 1.344, which makes a clump about 0.57 m tall
    // and leaves room under the 0.7 m allowed above the feet.
    constexpr Vec3 DOWN{0.6f, 0.1f, 0.6f}, UPWARD{0.6f, 0.7f, 0.6f};
    return {feet.min - DOWN, feet.max + UPWARD};
}

void fit_bounds(BatchNode& plants) {
    Box feet;
    // The box holds only the points where the copies stand; swayed() adds their size and movement.
    // An empty batch keeps the bounds it had.
    for (const BatchNode::Copy& copy : plants.copies())
        feet.add(copy.place.origin);
    if (!feet.empty())
        plants.set_bounds(swayed(feet));
}

// What stands round the house fills little of a box that holds it, and the window shows none of it.
void tell_clumps(BatchNode& plants) {
    constexpr float WIDE_M = 2.0f;
    std::map<std::pair<int, int>, Box> clumps;
    for (const BatchNode::Copy& copy : plants.copies()) {
        const Vec3 cell = copy.place.origin / WIDE_M;
        // Rounding down keeps cells equal in width across zero: x = -0.5 falls in cell -1, where a
        // bare cast would put it in cell 0 with x = 0.5.
        clumps[{static_cast<int>(std::floor(cell.x)), static_cast<int>(std::floor(cell.z))}].add(
            copy.place.origin);
    }
    std::vector<Box> parts;
    for (const auto& [cell, feet] : clumps)
        parts.push_back(swayed(feet));
    plants.set_parts(std::move(parts));
}

class Planter {
public:
    explicit Planter(std::uint64_t seed) : random(seed) {}

    // Public, because the planting loops draw their chances and scales from the same sequence as
    // the points.
    Random random;

    void stand(BatchNode& in, Vec2 at, float scale, bool turned) {
        const float yaw = turned ? random.range(0.0f, TAU) : 0.0f;
        // Each copy carries a random number and the colour value of its region besides its place.
        // Its height comes from ground_height, so it stands on the mesh and not on the smooth
        // curve.
        in.write().push_back({Transform(Quat::axis_angle(UP, yaw),
                                        {at.x, ground_height(at.x, at.y), at.y}, Vec3::all(scale)),
                              {random.unit(), region_colour(at), 0.0f, 1.0f}});
    }
    Vec2 within(Vec2 from, Vec2 to) {
        // Inside braces x is drawn before z by rule of the language. Arguments in parentheses have
        // no such order, and the plants could move from one build to another.
        return {random.range(from.x, to.x), random.range(from.y, to.y)};
    }
};

}  // namespace

MeadowPlants MeadowPlants::plant(Node& grass_into, Node& flowers_into, const Materials& materials,
                                 bool low_quality) {
    MeadowPlants all;
    // These three meshes are shared by the batches below; a change to one shows in each batch that
    // uses it.
    const MeshRef blade = grass_mesh(), clump = clump_mesh(), bloom = flower_mesh();
    const auto grass_batch = [&](const std::string& name, const MeshRef& mesh) {
        // Bounds are left empty here and fitted after planting.
        auto& made = batch(grass_into, "Grass_" + name, mesh, materials.grass, {});
        all.grass.push_back(&made);
        return &made;
    };
    const auto flower_batch = [&](const std::string& name) {
        auto& made = batch(flowers_into, "Flowers_" + name, bloom, materials.flowers, {});
        all.flowers.push_back(&made);
        return &made;
    };

    // The ring has a generator of its own further down, so changes to the chunks leave the plants
    // round the house where they are.
    Planter meadow(487);
    for (const Chunk& chunk : CHUNKS) {
        const Vec2 from = chunk.centre - chunk.size * 0.5f, to = chunk.centre + chunk.size * 0.5f;
        const auto fill = [&](BatchNode& in, int target, float apart, bool flowers) {
            std::vector<Vec2> kept;
            // Tries are capped, since a chunk with low density may never reach its target: for 230
            // blades the loop ends after 41400 draws with what it has.
            for (int i = 0; i < target * CHUNK_TRIES && std::ssize(kept) < target; ++i) {
                const Vec2 at = meadow.within(from, to);
                // The order of these tests matters. The chance is drawn only for points that pass
                // the band and the house, so swapping them would shift the sequence. The search
                // through the kept points comes last because it costs the most. `apart` is a
                // squared distance: 0.045 means about 0.21 m between blades, 0.008 about 0.09 m
                // between flowers.
                if ((flowers && chunk.front && (at.y < -30.0f || at.y > -10.0f)) ||
                    house_gap(at) < GROW_FROM ||
                    meadow.random.unit() > (flowers ? flower_density(at) : grass_density(at)) ||
                    std::ranges::any_of(
                        kept, [&](Vec2 other) { return (other - at).length_squared() < apart; }))
                    continue;
                kept.push_back(at);
            }
            // Standing starts when the points are settled, so scales and turns draw from the
            // sequence after the points of this batch.
            for (const Vec2 at : kept)
                meadow.stand(in, at, meadow.random.range(0.75f, 1.12f), !flowers);
        };
        fill(*grass_batch(chunk.tag, blade), low_quality ? chunk.grass_low : chunk.grass, 0.045f,
             false);
        fill(*flower_batch(chunk.tag), low_quality ? chunk.flowers_low : chunk.flowers, 0.008f,
             true);
    }

    // Clumps lean against the walls and thin out into the meadow.
    Planter house(23111);
    const Vec2 reach{RING_OUT, RING_OUT}, from = HOUSE_FROM - reach, to = HOUSE_TO + reach;
    struct Clump {
        Vec2 at;
        float tall;
    };
    std::array<std::vector<Clump>, 4> sides;  // front, back, left, right
    const int clumps = low_quality ? 260 : 520;
    for (int i = 0, planted = 0; i < clumps * RING_TRIES && planted < clumps; ++i) {
        const Vec2 at = house.within(from, to);
        const float gap = house_gap(at);
        // The rectangle drawn from has square corners; the outer limit rounds them off.
        if (gap < GROW_FROM || gap > RING_OUT)
            continue;
        // At the wall the chance is 1. Further out it falls to 0.22 and is weighed by the grass
        // density from 0.6 m on: at a gap of 3.5 with density 0.5 it is 0.22 * 0.8 = 0.176.
        const float wanted = lerp(1.0f, 0.22f, smoothstep(0.1f, 3.5f, gap)) *
                             lerp(1.0f, grass_density(at) + 0.3f, smoothstep(0.6f, 2.0f, gap));
        if (house.random.unit() > wanted)
            continue;
        const float tall =
            lerp(1.2f, 0.88f, smoothstep(0.05f, 0.7f, gap)) * house.random.range(0.82f, 1.12f);
        // Front and back are tested first, so they take the corners as well; left and right get
        // only what stands beside the walls.
        const std::size_t side = at.y < HOUSE_FROM.y ? 0
                                 : at.y > HOUSE_TO.y ? 1
                                 : at.x < 0.0f       ? 2
                                                     : 3;
        sides[side].push_back({at, tall});
        ++planted;
    }
    constexpr const char* SIDE_NAMES[]{"front", "back", "left", "right"};
    for (std::size_t side = 0; side < sides.size(); ++side) {
        // An empty side gets no batch, so ring_front can stay null and its users test for that.
        if (sides[side].empty())
            continue;
        BatchNode* made = grass_batch(std::string("ring_") + SIDE_NAMES[side], clump);
        for (const Clump& one : sides[side])
            house.stand(*made, one.at, one.tall, true);
        all.ring.push_back(made);
        if (side == 0)
            all.ring_front = made;
    }

    // The near edge lies 3.1 m before the front wall, the far edge 5.7 m.
    const Vec2 band_from{-5.51f, HOUSE_FROM.y - RING_OUT_FRONT}, band_to{5.51f, -4.55f};
    all.ring_band = grass_batch("ring_front_band", blade);
    const int band = low_quality ? 80 : 170;
    // Copies stand as soon as they are accepted, so the batch itself is the count. No distance
    // between them is kept here, unlike in the chunks.
    for (int i = 0; i < band * RING_TRIES && std::ssize(all.ring_band->copies()) < band; ++i) {
        const Vec2 at = house.within(band_from, band_to);
        if (house_gap(at) >= 3.1f && house.random.unit() <= 0.35f + 0.65f * grass_density(at))
            house.stand(*all.ring_band, at, house.random.range(0.75f, 1.12f), true);
    }
    BatchNode* blooms = flower_batch("ring");
    const int blooming = low_quality ? 14 : 30;
    for (int i = 0; i < RING_FLOWER_TRIES && std::ssize(blooms->copies()) < blooming; ++i) {
        const Vec2 at = house.within(from, to);
        const float gap = house_gap(at);
        // The added 0.15 lets some flowers grow where the drifts have none.
        if (gap >= 1.0f && gap <= 3.5f && house.random.unit() <= flower_density(at) + 0.15f)
            house.stand(*blooms, at, house.random.range(0.6f, 0.85f), false);
    }
    // The ring's batches are also in grass or flowers. Whoever counts over these lists has to
    // leave one of the two out, as tell_ready does.
    all.ring.insert(all.ring.end(), {all.ring_band, blooms});
    // Planting must be over by now, for the bounds come from the copies. The flowers' box is
    // stretched further down, after this, because fit_bounds would overwrite it.
    for (const auto& planted : {all.grass, all.flowers})
        std::ranges::for_each(planted, [](BatchNode* plants) { fit_bounds(*plants); });
    std::ranges::for_each(all.ring, [](BatchNode* plants) { tell_clumps(*plants); });
    // Some of them stand before the window. They belong to the meadow: swaying in the room's own
    // picture, they would have the sill and the sashes drawn with them.
    blooms->set_bounds(Box{blooms->local_bounds()}.add(Vec3{0.0f, 0.0f, -MEADOW_M}));
    // Hidden from the start; follow_camera shows them once the camera is outside the house.
    for (BatchNode* hidden : {all.ring_front, all.ring_band}) {
        if (hidden)
            hidden->set_visible(false);
    }
    return all;
}
