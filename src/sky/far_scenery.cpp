/*
 * Builds the far surroundings as rings about the origin: hill ranges from summed peaks and noise,
 * a sky sphere, and flat cloud quads. Along a ring, x is an arc length in metres and minus z is
 * the radius; on_ring turns both into a place. The ranges may be shaped early on another thread,
 * and the constructor then collects them, waiting if need be. Drift works out the clouds' places
 * from the total time, so its calls need no fixed rhythm.
 */
#include "sky/far_scenery.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <future>

#include "platform/base/noise.h"
#include "platform/base/numbers.h"
#include "platform/base/random.h"
#include "platform/device/clock.h"
#include "platform/space/mesh_shapes.h"

namespace {

constexpr float SKY_RADIUS = 975.0f;

struct Peak {
    float x, width, height;  // metres along the ring
};
// Both z values are negative, and without their sign they are the radii of the ring's inner and
// outer edge. The listed peaks cover only half_width to either side of the view; Heights adds more
// for the rest of the ring.
struct Range {
    const char* name;
    float near_z, far_z, half_width;
    int columns, rows;  // columns for each half width
    float base;
    int seed;
    float front_drop;  // the near edge lies so far below the ground
    std::vector<Peak> peaks;
};
// Smooth skylines need many columns; of rows nobody sees more than a few.
constexpr float MORE_COLUMNS = 2.6f, FEWER_ROWS = 0.4f;

const Range RANGES[]{
    {"FarGrass",
     -170,
     -330,
     1000,
     120,
     14,
     1.2f,
     11,
     0.4f,
     {{-380, 200, 2.2f}, {-60, 150, 1.4f}, {260, 200, 2.6f}, {620, 220, 1.8f}}},
    {"MainRange",
     -340,
     -600,
     1100,
     130,
     26,
     6.0f,
     23,
     8.0f,
     {{-170, 150, 24}, {60, 100, 12}, {330, 180, 17}, {-560, 220, 15}, {700, 260, 13}}},
    {"FarRange",
     -650,
     -760,
     1000,
     80,
     8,
     8.0f,
     37,
     8.0f,
     {{-500, 300, 14}, {150, 380, 20}, {650, 300, 13}}},
};

// Zero lies straight out of the window, positive angles to the right.
Vec3 on_ring(float radius, float angle, float height) {
    return {radius * std::sin(angle), height, -radius * std::cos(angle)};
}

// The heights of a range over its length x and depth z, the same at both ends of the ring.
class Heights {
public:
    // Fills the ring beyond half_width with pairs of random peaks, one to each side, about as wide
    // and high as the listed ones are on average. The seed is fixed, so the skyline is the same on
    // each start. MainRange has a mean width of 182 and ends at about 1477, so beyond 1100 it gets
    // one or two pairs. The range is held by reference and must outlive this object.
    Heights(const Range& range, float around)
        : range_(range),
          around_(around),
          peaks_(range.peaks),
          ridge_(static_cast<std::uint64_t>(range.seed)),
          detail_(static_cast<std::uint64_t>(range.seed) + 7) {
        Random random(static_cast<std::uint64_t>(range.seed) * 131);
        float width = 0.0f, height = 0.0f;
        for (const Peak& peak : range.peaks) {
            width += peak.width / static_cast<float>(range.peaks.size());
            height += peak.height / static_cast<float>(range.peaks.size());
        }
        for (float x = range.half_width; x < around; x += width * random.range(1.6f, 2.6f)) {
            for (const float side : {-1.0f, 1.0f}) {
                const float at = side * (x + random.range(0.0f, width)),
                            wide = width * random.range(0.7f, 1.3f);
                peaks_.push_back({at, wide, height * random.range(0.6f, 1.3f)});
            }
        }
    }

    // The peaks repeat round the ring but the noise does not, so the ends would not meet. Over the
    // last fifth on each side the height blends into the mean of this place and the one a full
    // turn away. At both ends that is the same mean of the same two heights, which closes the
    // ring.
    [[nodiscard]] float closed(float x, float z) const {
        const float h = at(x, z), seam = smoothstep(0.8f * around_, around_, std::abs(x));
        return seam > 0.0f ? lerp(h, (h + at(x - std::copysign(2.0f * around_, x), z)) * 0.5f, seam)
                           : h;
    }

private:
    [[nodiscard]] float at(float x, float z) const {
        float sum = range_.base;
        for (const Peak& peak : peaks_) {
            // Each peak also counts one full turn to either side, so a hill that reaches past one
            // end goes on at the other.
            for (const float turn : {0.0f, 2.0f * around_, -2.0f * around_}) {
                // At a distance of one width a peak still has about 0.37 of its height.
                const float away = (x - peak.x + turn) / peak.width;
                sum += peak.height * std::exp(-away * away);
            }
        }
        // Soft country: sharp crests alone would be alpine teeth.
        const float crests = ridge_.ridged(Vec3{x, z, 0.0f} * 0.011f, 2),
                    soft = 0.5f + 0.5f * detail_.layered(Vec3{x, z, 4.0f} * 0.011f, 2);
        const float q = lerp(soft, crests, 0.3f);
        // With q between 0 and 1 the peaks are scaled by 0.45 to 1.25, so the noise shapes tall
        // hills more than low ones.
        return sum * (0.45f + 0.8f * q) +
               detail_.layered(Vec3{x, z, 0.0f} * 0.02f, 3) * range_.base * 0.5f +
               q * range_.base * 0.6f;
    }

    const Range& range_;
    float around_;
    std::vector<Peak> peaks_;
    Noise ridge_, detail_;
};

// Lays a grid of heights over the ring, with arc lengths measured at its middle radius. MainRange
// has radius 470 and gets 453 columns and 10 rows, or 272 and 6 in low quality. FarRange would
// come to 3 rows and is held at 4.
MeshRef range_mesh(const Range& range, bool low_quality) {
    const float radius = -(range.near_z + range.far_z) * 0.5f, around = PI * radius;
    const float fewer = low_quality ? 0.6f : 1.0f;
    const int columns = static_cast<int>(static_cast<float>(range.columns) * MORE_COLUMNS * fewer *
                                         around / range.half_width);
    const int rows =
        std::max(4, static_cast<int>(static_cast<float>(range.rows) * FEWER_ROWS * fewer));
    const Heights heights(range, around);

    Surface s;
    for (int j = 0; j <= rows; ++j) {
        const float v = static_cast<float>(j) / static_cast<float>(rows);
        const float z = lerp(range.near_z, range.far_z, v);
        // The ground rises from front_drop below zero at the near edge to its full height at 55%
        // of the depth, then sinks to 70% at the far edge. This hides the near edge and rounds off
        // the back.
        const float front = smoothstep(0.0f, 0.55f, v),
                    back = 1.0f - 0.3f * smoothstep(0.75f, 1.0f, v);
        for (int i = 0; i <= columns; ++i) {
            const float u = static_cast<float>(i) / static_cast<float>(columns);
            const float x = lerp(-around, around, u);
            const float h = heights.closed(x, z) * front * back - range.front_drop * (1.0f - front);
            // Dividing by the middle radius gives each row the same angles, from -PI to PI. The
            // first and last column therefore share their places but not their u, which runs from
            // 0 to 1.
            s.positions.push_back(on_ring(-z, x / radius, h));
            s.uvs.push_back({u, v});
        }
    }
    const auto row = static_cast<std::uint32_t>(columns + 1);
    for (std::uint32_t j = 0; j < static_cast<std::uint32_t>(rows); ++j) {
        for (std::uint32_t i = 0; i + 1 < row; ++i) {
            // Here a and a + 1 lie on the nearer row, c and c + 1 on the next one out; two
            // triangles fill the cell between them.
            const std::uint32_t a = j * row + i, c = a + row;
            s.indices.insert(s.indices.end(), {a, c, a + 1, a + 1, c, c + 1});
        }
    }
    s.make_normals();
    for (Vec3& n : s.normals)  // wherever the triangles look, hills look up
        n = n.y < 0.0f ? -n : n;
    auto mesh = std::make_shared<Mesh>();
    mesh->surfaces.push_back(std::move(s));
    mesh->changed();
    return mesh;
}

using Ranges = std::array<MeshRef, std::size(RANGES)>;
// The meshes come in the order of RANGES; build_ranges relies on this to name them.
Ranges shape_ranges(bool low_quality) {
    Ranges made;
    std::ranges::transform(RANGES, made.begin(),
                           [&](const Range& range) { return range_mesh(range, low_quality); });
    return made;
}
// Holds the work begun by shape_ahead until build_ranges takes it, once. Calling shape_ahead again
// before that waits for the first run to finish, as futures from std::async do.
std::future<Ranges> shaped_ahead;

struct CloudPlace {
    float x, y, z, width, weight;
};
// Low quality takes the first CLOUDS_LOW of these, so the ones that matter most to the view belong
// in front.
constexpr CloudPlace CLOUDS[]{
    {150, 8, -780, 170, 0.95f},   {-430, 30, -680, 70, 0.35f}, {520, 55, -700, 50, 0.2f},
    {-1200, 20, -700, 120, 0.6f}, {1250, 40, -720, 90, 0.4f},  {-2300, 35, -690, 80, 0.3f},
    {2350, 15, -760, 140, 0.7f},
};
constexpr int CLOUDS_LOW = 5;
// The tall cloud is the view's finest piece: it takes a while to leave the window.
constexpr float CALM = 0.35f;

// The program gives it its shape and turns it to the eye; colours are data for it.
MeshRef cloud_mesh(float own, const CloudPlace& place) {
    Surface s;
    s.positions = {{-1.5f, -0.05f, 0}, {1.5f, -0.05f, 0}, {1.5f, 2.0f, 0}, {-1.5f, 2.0f, 0}};
    for (const Vec3& p : s.positions)
        s.uvs.push_back({p.x / 3.0f + 0.5f, 1.0f - p.y / 2.0f});
    s.normals.assign(4, {0, 0, 1});
    s.colors.assign(4, {own, place.weight, place.width / 1000.0f, 1.0f});
    s.indices = {0, 1, 2, 0, 2, 3};
    auto mesh = std::make_shared<Mesh>();
    mesh->surfaces.push_back(std::move(s));
    mesh->changed();
    return mesh;
}

// Adds the zone's offset before dividing, so the number changes at local midnight.
int today() {
    return static_cast<int>((Clock::unix_time() + Clock::zone_minutes() * 60.0) / 86400.0);
}

}  // namespace

FarScenery::FarScenery(const Materials& materials, bool low_quality, int day)
    : SpaceNode("AtmosphereGeometry") {
    auto& sky = make<MeshNode>("AtmoSky");
    sky.set_mesh(make_sphere(SKY_RADIUS, materials.sky, 48, 24));
    sky.mesh()->all_round = true;
    sky.set_casts_shadow(false);
    build_ranges(materials.mountains, low_quality);
    const int number = day < 0 ? today() : day;
    // Days 1, 2 and 3 give about 0.62, 0.24 and 0.85.
    constexpr double GOLDEN = 0.618034;  // neighbours lie far apart
    day_own_ = static_cast<float>(std::fmod(number * GOLDEN, 1.0));
    build_clouds(materials.clouds, low_quality, number);
}

void FarScenery::shape_ahead(bool low_quality) {
    shaped_ahead = std::async(std::launch::async, shape_ranges, low_quality);
}

void FarScenery::build_ranges(const MaterialRef& material, bool low_quality) {
    // Taking the result leaves shaped_ahead empty, so a second FarScenery shapes its own ranges
    // here. Work done ahead keeps the quality that shape_ahead was given, so both calls need the
    // same one.
    const Ranges ranges = shaped_ahead.valid() ? shaped_ahead.get() : shape_ranges(low_quality);
    for (std::size_t i = 0; i < ranges.size(); ++i) {
        auto& made = make<MeshNode>(RANGES[i].name);
        made.set_mesh(ranges[i]);
        made.set_material(material);
        made.set_casts_shadow(false);
    }
}

void FarScenery::build_clouds(const MaterialRef& material, bool low_quality, int day) {
    auto& group = make<SpaceNode>("Cumulus");
    // The seed hangs on the day alone, so a day has the same clouds on each start. Each cloud
    // draws its shape first and its speed after; another draw in between would change all that
    // follow.
    Random random(2026 + static_cast<std::uint64_t>(day) * 7919);
    const int count = low_quality ? CLOUDS_LOW : static_cast<int>(std::size(CLOUDS));
    for (int i = 0; i < count; ++i) {
        const CloudPlace& place = CLOUDS[i];
        auto& cloud = group.make<MeshNode>("Cloud" + std::to_string(i));
        cloud.set_mesh(cloud_mesh(random.unit(), place));
        cloud.set_material(material);
        cloud.set_casts_shadow(false);
        // The quad itself is only three units wide, far less than the cloud that the program
        // draws, so the bounds are set by hand. For a width of 170 they reach about 252 metres to
        // each side, 50 down and 303 up.
        const float half = place.width * 1.4848f;
        cloud.set_bounds(Box::at({-half, -0.2f * half, -half}, {2 * half, 1.4f * half, 2 * half}));
        const float radius = -place.z;
        clouds_.push_back({&cloud, place.x / radius, random.range(1.6f, 3.2f) * CALM, radius});
        cloud.set_position(on_ring(radius, place.x / radius, place.y));
    }
}

void FarScenery::drift(double seconds) {
    for (const Drift& d : clouds_) {
        // The turn is reduced to one round in double precision before it becomes a float, so
        // clouds still move smoothly after a long run. At 780 metres and 1 metre a second a round
        // takes about 82 minutes.
        const auto moved = static_cast<float>(std::fmod(seconds * d.speed / d.radius, 2.0 * PI));
        d.cloud->set_position(on_ring(d.radius, d.angle + moved, d.cloud->position().y));
    }
}
