/*
 * Shows the light that falls in at the window: glowing beams, floating dust and a spot light, all
 * coloured by the sun. The constructor builds them once. From then on apply_room and set_cover
 * decide how strong they are, while process follows the sun's direction and colour and moves dust
 * and rays in coarse time steps. Motes keep no state of their own: drift works out each place from
 * the time and the mote's number.
 */
#include "sky/light_story.h"

#include <cmath>
#include <span>

#include "platform/base/numbers.h"
#include "platform/base/random.h"
#include "platform/space/mesh_shapes.h"
#include "room/painted_pictures.h"
#include "room/quality_profile.h"
#include "sky/outside_weather.h"

namespace {

constexpr float WINDOW_Z = -1.2f;
struct BeamPlace {
    float x, y, width_m, gain;
};
constexpr BeamPlace BEAMS[]{{-0.45f, 1.9f, 0.8f, 1.0f}, {0.4f, 1.7f, 0.65f, 0.7f}},
    BEAMS_LOW[]{{-0.35f, 1.85f, 0.75f, 0.9f}};  // all that weak phones get
constexpr float BEAM_M = 2.2f;

constexpr int MOTES = 30, MOTES_LOW = 14;
constexpr float MOTE_M = 0.011f;
constexpr Vec3 DUST_BOX{2.0f, 0.6f, 0.6f};

constexpr double BEAM_STEP_S = 4.0, DUST_STEP_S = 0.8;
constexpr float DUST_PACE = 0.5f;
constexpr float LEAST_TURN = 0.003f;  // of the sun, in radians

}  // namespace

LightStory::LightStory(const SunLight& sun)
    : SpaceNode("LightStory"),
      sun_(sun),
      dust_(&make<BatchNode>("Dust")),
      dust_look_(std::make_shared<Material>("materials/shaders/dust_mote",
                                            DrawState{.blend = Blend::ADD})),
      spill_light_(&make<SpotLight>("WindowSpill")) {
    const bool low = QualityProfile::built_for_weak_phones();
    for (const BeamPlace& place : low ? std::span<const BeamPlace>(BEAMS_LOW) : BEAMS) {
        auto look = std::make_shared<Material>("materials/shaders/light_shaft",
                                               DrawState{.blend = Blend::ADD});
        look->set("seed", place.x + 1.0f);
        look->set("width_m", place.width_m);
        look->set("length_m", BEAM_M);
        look->set("tile", painted_picture("sky_tile"));
        Surface quad;
        // One unit wide and high, for each beam alike; the real width and length go to the program
        // as parameters.
        quad.positions = {{-0.5f, 0, 0}, {0.5f, 0, 0}, {0.5f, 1, 0}, {-0.5f, 1, 0}};
        quad.uvs = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
        quad.indices = {0, 1, 2, 0, 2, 3};
        quad.make_normals();
        quad.material = look;
        auto mesh = std::make_shared<Mesh>();
        mesh->surfaces.push_back(std::move(quad));
        mesh->changed();
        auto& beam = make<MeshNode>("Beam" + std::to_string(beams_.size()));
        beam.set_mesh(std::move(mesh));
        beam.set_position({place.x, place.y, WINDOW_Z});
        beam.set_casts_shadow(false);
        beams_.push_back({&beam, std::move(look), place.gain, place.width_m});
    }
    dust_->set_position({0.0f, 1.0f, -0.75f});
    dust_->set_mesh(make_quad({MOTE_M, MOTE_M}, dust_look_));
    dust_->set_casts_shadow(false);
    // In ten seconds a mote wanders at most 0.125 metres along an axis; with its size of 0.011
    // that stays within 0.14. It also sinks by 0.12, hence the extra room below. Whoever changes
    // life, speed or sinking in drift must change this too.
    const Vec3 reach = DUST_BOX * 0.5f + Vec3::all(0.14f);  // with the way that a mote drifts
    dust_->set_bounds({-reach - UP * 0.12f, reach});
    dust_->write().resize(static_cast<std::size_t>(low ? MOTES_LOW : MOTES));
    // The motes need their first places here, because process does not move them while the air is
    // slow.
    drift(0.0f);
    spill_light_->set_position({0.0f, 2.4f, -1.35f});
    spill_light_->set_rotation({radians(-62.0f), PI, 0.0f});
    spill_light_->range = 3.4f;
    spill_light_->angle_deg = 58.0f;
    spill_light_->angle_attenuation = 2.2f;
    spill_light_->attenuation = 0.8f;
    spill_light_->specular = 0.0f;
    apply();
}

void LightStory::apply_room(const Look::Room& room) {
    spill_ = room.spill;
    shafts_ = room.shafts;
    // The new shafts_ has to be set before this, since follow_sun gives the beams no colour or
    // axis while they are hidden.
    follow_sun();
    apply();
}

void LightStory::set_cover(float share) {
    cover_ = std::clamp(share, 0.0f, 1.0f);
    apply();
}

// Each mote lives ten seconds, then begins again elsewhere in the box. They fill little of the view
// that they cross, so only where they are is drawn again.
void LightStory::drift(float air_s) {
    constexpr float LIFE_S = 10.0f, WANDERS = 0.025f;  // metres a second
    // If the air begins anew after 3600 seconds, this is 0.5 * 3600 / 10 = 180.
    constexpr auto LIVES_AN_HOUR =
        static_cast<std::int64_t>(DUST_PACE * AIR_BEGINS_ANEW_S / LIFE_S);
    constexpr Vec3 SINKS{0.0f, -0.012f, 0.0f};
    if (drifted_s_ == air_s)
        return;
    drifted_s_ = air_s;
    std::vector<Box> parts;
    std::uint64_t number = 0;
    for (BatchNode::Copy& copy : dust_->write()) {
        // Seeded by the mote's number alone, so its size and its head start are the same on every
        // call. The head start keeps the motes from all beginning again at once.
        Random own(++number);
        const float size = own.unit(), life = air_s / LIFE_S + own.unit(), turn = std::floor(life);
        // The air's time begins anew each hour, in the middle of a life, and may run before zero.
        const std::int64_t of_hour = static_cast<std::int64_t>(turn) % LIVES_AN_HOUR;
        // The second generator changes with each life and gives a new start and way. Lives before
        // zero are wrapped round: with 180 in the hour, -1 becomes 179, so the path runs on across
        // the hour's end. The factor 1000 keeps the motes' seeds apart as long as there are fewer
        // lives than that.
        Random now(number * 1000 +
                   static_cast<std::uint64_t>((of_hour + LIVES_AN_HOUR) % LIVES_AN_HOUR));
        const auto draw = [&] {
            const float x = now.range(-0.5f, 0.5f), y = now.range(-0.5f, 0.5f);
            return Vec3{x, y, now.range(-0.5f, 0.5f)};
        };
        const Vec3 from = draw() * DUST_BOX, way = draw() * WANDERS + SINKS;
        // The part of the life gone by, in seconds, times the way: a mote at 0.25 has drifted for
        // 2.5 seconds.
        copy.place.origin = from + way * ((life - turn) * LIFE_S);
        copy.custom = {size, life - turn, 0.0f, 1.0f};
        parts.push_back(Box{copy.place.origin, copy.place.origin}.grown(MOTE_M));
    }
    dust_->set_parts(std::move(parts));
}

void LightStory::process(double) {
    follow_sun();
    // They drift by a few millimetres a second, and lie before half of the view: while somebody
    // works they hang still.
    const float air_s = DUST_PACE * air_seconds(DUST_STEP_S);
    if (dust_->visible() && air_pace() >= 1.0f)
        drift(air_s);
    // Their rays wander so slowly that nobody sees the steps; each would redraw half the view.
    const float beam_s = air_seconds(BEAM_STEP_S);
    for (const Beam& beam : beams_) {
        if (beam.mesh->visible())
            beam.look->set("air_s", beam_s);
    }
}

void LightStory::follow_sun() {
    const Color c = sun_.color;
    const bool warm = c.r >= c.b;
    const Vec3 axis = -sun_.transform().basis.z.normalized();
    // For unit vectors this close the distance is nearly the angle. It is measured from the last
    // axis taken, so slow turns add up until they count, and the bounds are not set anew on each
    // frame.
    if (distance(axis, beam_axis_) > LEAST_TURN) {
        beam_axis_ = axis;
        for (const Beam& beam : beams_) {
            const Vec3 aside = Vec3::all(0.7f * beam.width_m);  // it widens on its way
            // The box spans both ends of the beam with room on all sides, 0.56 metres for the
            // widest one. Without it the bounds would be those of the small quad.
            Box way;
            beam.mesh->set_bounds(
                way.add(-aside).add(aside).add(axis * BEAM_M - aside).add(axis * BEAM_M + aside));
        }
    }
    if (shafts_ > 0.001f) {
        for (const Beam& beam : beams_) {
            beam.look->set("axis", beam_axis_);
            beam.look->set("color", Color{c.r, 0.85f * c.g, 0.6f * c.b});
        }
    }
    // White light turns to 1, 0.9, 0.72 on the dust, but light with more blue than red keeps its
    // colour.
    const Color air = warm ? Color{c.r, 0.9f * c.g, 0.72f * c.b} : c;
    dust_look_->set("color", air);
    spill_light_->color = air;
}

// Cover takes up to 80% from the beams and 70% from the rest. With shafts at 1, half cover and a
// gain of 0.7, a beam gets 1 * 0.6 * 0.12 * 0.7, about 0.05.
void LightStory::apply() {
    for (const Beam& beam : beams_) {
        beam.look->set("strength", shafts_ * (1.0f - 0.8f * cover_) * 0.12f * beam.gain);
        beam.mesh->set_visible(shafts_ > 0.001f);
    }
    const float lit = spill_ * (1.0f - 0.7f * cover_);
    // Goes by the room's spill before cover, so clouds dim dust and spot light but never switch
    // them off.
    const bool shines = spill_ > 0.001f;
    dust_look_->set("strength", 0.55f * lit);
    dust_->set_visible(shines);
    spill_light_->energy = 1.1f * lit;
    spill_light_->set_visible(shines);
}
