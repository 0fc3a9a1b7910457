/*
 * Builds the country outside the window and keeps its look in step with hour and weather. build()
 * makes the materials, loads the model, closes the ground round the house, plants the meadow and
 * sets up the weather fields. After that a sky state gives targets, process() eases the current
 * values towards them, and apply_weather() hands the results to the materials and fields. A
 * weather picked by name goes through the clock beside this node if there is one, and otherwise
 * straight into the state.
 */
#include "sky/outside_vista.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <map>
#include <set>
#include <utility>

#include "platform/base/log.h"
#include "platform/base/numbers.h"
#include "platform/device/arguments.h"
#include "platform/space/model_node.h"
#include "platform/space/space_world.h"
#include "room/house.h"
#include "room/painted_pictures.h"
#include "sky/meadow_distribution.h"
#include "sky/meadow_grid.h"
#include "sky/presets.h"
#include "sky/sky_clock.h"
#include "sky/weather.h"

namespace {

// The hours of a clear day, each weather by day, and those that show at night.
const std::vector<OutsideVista::Pick>& all_picks() {
    // Built once and not changed afterwards, so pointers to its entries stay valid; pick_ and the
    // weather button rely on that. A row of the table can add a pick by day, one by night, both or
    // neither.
    static const std::vector<OutsideVista::Pick> PICKS = [] {
        std::vector<OutsideVista::Pick> picks{{"Sunny", DayPhase::DAY, Weather::CLEAR_SKY},
                                              {"Sunset", DayPhase::DUSK, Weather::CLEAR_SKY},
                                              {"BlueHour", DayPhase::EVENING, Weather::CLEAR_SKY},
                                              {"Night", DayPhase::NIGHT, Weather::CLEAR_SKY}};
        for (const WeatherRow& row : WEATHERS)
            if (row.pick_by_day)
                picks.push_back({row.pick_by_day, DayPhase::DAY, row.weather});
        for (const WeatherRow& row : WEATHERS)
            if (row.pick_by_night)
                picks.push_back({row.pick_by_night, DayPhase::NIGHT, row.weather});
        return picks;
    }();
    return PICKS;
}

constexpr float FOLLOW = 1.6f;  // share of the way a second, about
constexpr float HEAVY_FADE_S = 4.0f;

constexpr Box BACK{{-2.0f, -0.1f, 2.3f}, {2.0f, 3.4f, 2.45f}};  // where the room stands open

constexpr float WIND_STRENGTH = 1.0f;
constexpr Vec2 WIND_DIRECTION{0.9326f, 0.3610f};
constexpr float ARRIVED = 0.002f;  // what has come so close stands still, and costs nothing

constexpr struct {
    const char* name;
    Color color;
    float glow;
} FLOWERS[]{{"Ivory", {0.88f, 0.89f, 0.69f}, 0.35f},
            {"Lilac", {0.73f, 0.67f, 0.9f}, 0.5f},
            {"Glow", {0.48f, 0.87f, 0.77f}, 0.5f}};

float eased(float from, float to, float share) {
    // Interpolation alone would come ever closer without arriving; the last 0.002 is therefore
    // taken in one step.
    return std::abs(to - from) < ARRIVED ? to : lerp(from, to, share);
}

struct PhaseLight {
    float sun, night;
};
// The shares of sun and night light for an hour, before the weather dims the sun. Dusk counts as
// full day here.
PhaseLight light_of(DayPhase phase) {
    switch (phase) {
        case DayPhase::DAWN:
            return {0.45f, 0.5f};
        case DayPhase::DAY:
        case DayPhase::DUSK:
            return {1.0f, 0.0f};
        case DayPhase::EVENING:
            return {0.0f, 0.5f};
        case DayPhase::NIGHT:
            return {0.0f, 1.0f};
    }
    return {1.0f, 0.0f};
}

Vec3 weather_vector(const WeatherRow& row) {
    // The order is a contract: apply_weather reads x as wetness, y as lying snow and z as rain.
    return {row.wetness, row.lying_snow, row.rain};
}

// Without capitals, spaces and underscores.
std::string plain(std::string_view name) {
    // "Blue Hour", "blue_hour" and "BlueHour" all become "bluehour". The cast to unsigned char is
    // needed because std::tolower is undefined for negative values.
    std::string text;
    for (const char c : name) {
        if (c != ' ' && c != '_')
            text += static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
    }
    return text;
}

// What stands together, each in a box of its own: trees fill little of the sky round them.
std::vector<Box> clumps_of(const Mesh& mesh) {
    constexpr float WIDE_M = 4.0f, SWAY_M = 0.2f;
    std::map<std::pair<int, int>, Box> clumps;
    for (const Surface& s : mesh.surfaces) {
        for (std::size_t i = 0; i + 2 < s.indices.size(); i += 3) {
            Box triangle;
            for (std::size_t k = i; k < i + 3; ++k)
                triangle.add(s.positions[s.indices[k]]);
            // The centre decides, so a triangle across a border goes whole into one box, and boxes
            // may overlap.
            const Vec3 cell = triangle.center() / WIDE_M;
            clumps[{static_cast<int>(std::floor(cell.x)), static_cast<int>(std::floor(cell.z))}]
                .add(triangle);
        }
    }
    std::vector<Box> boxes;
    for (const auto& [cell, box] : clumps)
        boxes.push_back(box.grown(SWAY_M));
    return boxes;
}

// Where a point lies in its flower, -1 to 1. Each flower is a hexagon.
void tell_petals(Mesh& blooms) {
    for (Surface& surface : blooms.surfaces) {
        for (std::size_t i = 0; i < surface.uvs.size(); ++i) {
            // Counts on six corners in a row for each flower, without one in the middle: corner 0
            // lies at (1, 0), corner 3 at (-1, 0).
            const float angle = TAU * static_cast<float>(i % 6) / 6.0f;
            surface.uvs[i] = {std::cos(angle), std::sin(angle)};
        }
    }
    blooms.changed();
}

}  // namespace

std::span<const OutsideVista::Pick> OutsideVista::picks() {
    return all_picks();
}

const OutsideVista::Pick* OutsideVista::pick_named(std::string_view name) {
    const auto found = std::ranges::find(all_picks(), plain(name),
                                         [](const Pick& pick) { return plain(pick.name); });
    // A pointer into the static list, or null for a name that is not in it.
    return found == all_picks().end() ? nullptr : &*found;
}

OutsideVista::OutsideVista()
    : SpaceNode("OutsideVista"), lightning_(&add(std::make_unique<Lightning>())) {
    // Puts the eased values on their targets at once, so the first frames do not fade in from the
    // defaults.
    apply_sky(state_, true);
}

// ---- what there is to see

void OutsideVista::build(bool low_quality) {
    // Comes first, since the model's materials, the swaying ones and the plants are looked up in
    // this palette.
    prepare_palette();
    SpaceNode& model = add(make_model(MODEL));
    model.set_name("Model");
    apply_materials(model, palette_, false);
    if (const auto* blooms = model.find_below<MeshNode>("Blooms"))
        tell_petals(*blooms->mesh());
    if (const auto* ground = model.find_below<MeshNode>("FieldGroundMesh"))
        ground->mesh()->all_round = true;
    // Filled before the visit below, which asks sways() about each mesh.
    swaying_ = {material("ExteriorGrass"), material("ExteriorFlowers"),
                material("ExteriorTreeLine")};
    model.visit([&](Node& node) {
        auto* grown = as<MeshNode>(&node);
        if (grown && grown->mesh() && sways(grown->active_material(0)))
            grown->set_parts(clumps_of(*grown->mesh()));
    });
    build_ground_round();

    Node& grass = make<SpaceNode>("GrassPatches");
    Node& flowers = make<SpaceNode>("Flowers");
    // Without grass the plants stay empty: the lists count as 0 and the two front batches are
    // null, which follow_camera allows for.
    if (!arguments().has("--no-grass"))
        plants_ = MeadowPlants::plant(
            grass, flowers, {material("ExteriorGrass"), material("ExteriorFlowers")}, low_quality);
    Random random(487);
    fields_.build(make<SpaceNode>("WeatherFX"), random, low_quality, live_);
    // The motes exist only once the fields are built, so their material joins late. From here on
    // it gets gusts and the air's time like the grass.
    swaying_.push_back(fields_.motes->material());
    built_ = true;
    // Otherwise frozen_ stays null and the grass keeps its wind.
    if (arguments().has("--freeze-wind"))
        frozen_ = material("ExteriorGrass");
    set_flower_palette(0);
    // Gives the materials their weather before the first frame, without waiting for process().
    apply_weather();
    tell_ready();
    // Comes last: the petals, the clumps, the ground's edge and the count have read the vertices
    // and indices of these meshes by now.
    model.visit([](Node& node) {
        if (const auto* mesh = as<MeshNode>(&node); mesh && mesh->mesh())
            mesh->mesh()->only_drawn = true;
    });
}

// Grass wears the ground's colours, so that both are one field.
void OutsideVista::prepare_palette() {
    for (const auto& [name, look] : Presets::shared().palette().entries()) {
        auto made = std::make_shared<Material>("materials/shaders/" + look["program"].to_text());
        made->name = name;
        // Besides the program, a text is read as a colour and anything else as a number.
        for (const auto& [key, value] : look.entries()) {
            if (key != "program")
                made->set(key, value.is_text() ? Parameter(Color::parse(value.to_text()))
                                               : Parameter(value.to_float()));
        }
        made->set("tile", painted_picture("sky_tile"));
        made->set("wind_direction", WIND_DIRECTION);
        palette_[name] = made;
        // The same material sits in both: the palette finds it by name, and apply_weather walks
        // live_ to update it.
        live_.push_back(made);
    }
    // Neither lookup is tested, so the palette must have both names. This waits until the loop is
    // done, as the entries can come in either order.
    const Parameters& ground = material("ExteriorGround")->parameters();
    Material& grass = *material("ExteriorGrass");
    grass.set("field_warm", ground.color("field_warm"));
    grass.set("field_cool", ground.color("field_cool"));
    grass.set("ground_tint", ground.color("tint_color"));
}

MaterialRef OutsideVista::material(std::string_view name) const {
    // An unknown name gives null.
    const auto found = palette_.find(name);
    return found == palette_.end() ? nullptr : found->second;
}

bool OutsideVista::sways(const MaterialRef& material) const {
    return std::ranges::find(swaying_, material) != swaying_.end();
}

// The ground beside and behind the house, where the model has none. It begins with the model's own
// last corners, or one would see a line before the window.
void OutsideVista::build_ground_round() {
    const auto* front = find_below<MeshNode>("FieldGroundMesh");
    float grey = 1.0f;
    // Stays empty when the model has no such mesh or no colours; the ground is then built from the
    // grid alone, in plain white.
    std::map<float, std::size_t> edge;  // the model's corners there, by x
    if (front && front->mesh() && !front->mesh()->surfaces[0].colors.empty()) {
        const Surface& field = front->mesh()->surfaces[0];
        // BACK_ROWS is a count, so the last of these rows has index 21 and lies at z = -4. The
        // extra 0.01 catches corners that rounding has put slightly beyond it.
        constexpr float EDGE_Z = meadow::FIELD_ZS[meadow::BACK_ROWS - 1] - 0.01f;
        grey = 0.0f;
        for (std::size_t i = 0; i < field.colors.size(); ++i) {
            // An average of the red channel, taken as the brightness of the ground that the model
            // does not cover.
            grey += Vec4(field.colors[i]).x / static_cast<float>(field.colors.size());
            if (field.positions[i].z > EDGE_Z)
                edge[field.positions[i].x] = i;
        }
    }
    // The set sorts the columns and drops duplicates. With the model's x values added, each of its
    // edge corners meets a vertex of the new ground, so no gap can open between them.
    std::set<float> columns(std::begin(meadow::FIELD_X), std::end(meadow::FIELD_X));
    for (const auto& [x, corner] : edge)
        columns.insert(x);
    std::vector<float> rows(meadow::FIELD_ZS, meadow::FIELD_ZS + meadow::BACK_ROWS);
    constexpr float PATH_ENDS_Z = -3.3f;  // in the corners; the program paints its last steps
    // Goes in before the last row, so the rows still fall: -2, -3.3, -4. The loop over the last
    // row depends on this being its neighbour.
    rows.insert(rows.end() - 1, PATH_ENDS_Z);
    Surface s;
    for (const float z : rows) {
        for (const float x : columns) {
            s.positions.push_back({x, meadow::raw_height(x, z), z});
            s.uvs.push_back({x / 40.0f, z / 40.0f});
        }
    }
    s.colors.assign(s.positions.size(), {grey, grey, grey, 1.0f});
    const auto width = static_cast<std::uint32_t>(columns.size());
    for (std::uint32_t a = 0; a + width < s.positions.size(); ++a) {
        // The last column has no neighbour to its right and starts no cell. A cell consists of (a,
        // a + 1, a + width) and its opposite half, cut along the diagonal that ground_height uses.
        if (a % width + 1 < width)
            s.indices.insert(s.indices.end(),
                             {a, a + 1, a + width, a + width + 1, a + width, a + 1});
    }
    // Has to run before the model's normals are copied in, or it would replace them and the light
    // would break at the seam.
    s.make_normals();
    // The last row takes over position, normal and colour from the model where a corner has the
    // same x; other vertices keep what the grid gave them. `front` cannot be null past the lookup,
    // since `edge` has entries only when its mesh was read.
    for (std::size_t last = s.positions.size() - width; last < s.positions.size(); ++last) {
        const auto corner = edge.find(s.positions[last].x);
        if (corner == edge.end())
            continue;
        const Surface& field = front->mesh()->surfaces[0];
        s.positions[last] = field.positions[corner->second];
        // The row before shares the normal, so the light does not change within the last strip.
        s.normals[last] = s.normals[last - width] = field.normals[corner->second];
        s.colors[last] = field.colors[corner->second];
        // The row before takes the brightness alone, so whatever tint the corner has fades out
        // between z = -4 and -3.3.
        const float light = Vec4(s.colors[last]).x;
        s.colors[last - width] = {light, light, light, 1.0f};
    }
    s.material = material("ExteriorGround");
    auto& ground = make<MeshNode>("FieldGroundBack");
    ground.set_mesh(meadow::mesh_of(std::move(s)));
    ground.set_casts_shadow(false);
}

// For tools: the same line on every start.
void OutsideVista::tell_ready() const {
    // Needs the child called "Model", so build() must have named it by now.
    int triangles = 0, surfaces = 0;
    find("Model")->visit([&](Node& node) {
        if (const auto* mesh = as<MeshNode>(&node); mesh && mesh->mesh()) {
            for (const Surface& surface : mesh->mesh()->surfaces)
                triangles += static_cast<int>(surface.indices.size() / 3), ++surfaces;
        }
    });
    const auto copies = [this](const std::vector<BatchNode*>& batches) {
        int count = 0;
        for (const BatchNode* batch : batches) {
            // The ring is counted by itself below and would otherwise count twice.
            if (!std::ranges::count(plants_.ring, batch))
                count += static_cast<int>(batch->copies().size());
        }
        return count;
    };
    int ring = 0;
    // The ring mixes clumps of 28 triangles with blades of 7 and flowers of 2, so the number is
    // taken from each mesh.
    for (const BatchNode* batch : plants_.ring)
        ring += static_cast<int>(batch->copies().size() *
                                 batch->mesh()->surfaces[0].indices.size() / 3);
    const int tufts = copies(plants_.grass), flowers = copies(plants_.flowers);
    // Outside the ring grass is single blades, hence 7 triangles a tuft. The ring's batches are
    // taken off the draw count because they are in the other two lists too.
    const Json counts = Json::object({
        {"cloud_triangles", 0},
        {"exterior_draw_batches_max", surfaces + 3 + std::ssize(plants_.grass) +
                                          std::ssize(plants_.flowers) - std::ssize(plants_.ring)},
        {"flower_triangles", flowers * 2},
        {"flowers", flowers},
        {"grass_triangles", tufts * 7},
        {"grass_tufts", tufts},
        {"mote_triangles", fields_.motes->copies().size() * 2},
        {"rain_instances", fields_.rain->copies().size()},
        {"ring_batches", plants_.ring.size()},
        {"ring_triangles", ring},
        {"snow_instances", fields_.snow->copies().size()},
        {"static_surfaces", surfaces},
        {"static_triangles", triangles},
    });
    print_line("MEADOW_READY " + counts.dump());
}

void OutsideVista::set_flower_palette(int index) {
    constexpr int COUNT = std::size(FLOWERS);
    // The second remainder brings negative numbers into range: with three colours, -1 becomes 2
    // and 3 becomes 0.
    flowers_ = (index % COUNT + COUNT) % COUNT;
    if (const MaterialRef flowers = material("ExteriorFlowers")) {
        flowers->set("flower_color", FLOWERS[flowers_].color);
        flowers->set("glow_strength", FLOWERS[flowers_].glow);
    }
}

const char* OutsideVista::flower_colour() const {
    return FLOWERS[flowers_].name;
}

void OutsideVista::set_window_open(float amount) {
    // The step is measured against the stored value, so many small movements add up until they
    // count.
    if (std::abs(amount - window_open_) >= 0.01f)
        window_open_ = std::clamp(amount, 0.0f, 1.0f);
}

// ---- the weather

void OutsideVista::entered() {
    // Both options take effect at once, so a run started with them does not begin with a fade.
    if (arguments().has("--heavy-rain"))
        set_heavy_rain(1.0f, true);
    if (const auto name = arguments().value("--weather"))
        set_weather(*name, true);
    if (built_)
        world()->outlook = {House::ROOM, {House::WINDOW, BACK}};
}

void OutsideVista::apply_sky(const SkyState& state, bool immediate) {
    state_ = state;
    // Otherwise only the goal has changed, and process() moves the values there over the next
    // seconds.
    if (!immediate)
        return;
    const Targets now = targets();
    weather_mix_ = now.mix;
    snowfall_ = now.snowfall;
    daylight_ = now.daylight;
    night_amount_ = now.night;
}

void OutsideVista::set_weather(std::string_view name, bool immediate) {
    const Pick* const pick = pick_named(name);
    // AUTO is no pick but still a valid name: it leaves pick_ null. An unknown name changes
    // nothing.
    if (!pick && plain(name) != plain(AUTO))
        return log_warning("There is no weather called " + std::string(name) + ": it stays");
    pick_ = pick;
    // The clock, when there is one, is given the pick and the state here is left alone. Without a
    // clock a pick is applied directly, and AUTO leaves the sky as it is.
    auto* clock = parent() ? parent()->find<SkyClock>("SkyClock") : nullptr;
    if (clock && pick)
        clock->set_manual(pick->time, pick->weather, immediate);
    else if (clock)
        clock->clear_manual();
    else if (pick)
        apply_sky(SkyState::settled(pick->time, pick->weather), immediate);
}

std::string OutsideVista::weather_preset() const {
    return preset_of(state_.time, state_.weather);
}

OutsideVista::Targets OutsideVista::targets() const {
    const SkyState& s = state_;
    const PhaseLight from = light_of(s.time_from), to = light_of(s.time_to);
    const WeatherRow &last = row_of(s.weather_from), &next = row_of(s.weather_to);
    // Hour and weather fade separately, and the sun is the product of both. Halfway from day to
    // night under a row whose sun is 1, daylight is 0.5 and night is 0.5.
    return {.mix = lerp(weather_vector(last), weather_vector(next), s.weather_k),
            .snowfall = lerp(last.snowfall, next.snowfall, s.weather_k),
            .daylight = lerp(from.sun, to.sun, s.time_k) * lerp(last.sun, next.sun, s.weather_k),
            .night = lerp(from.night, to.night, s.time_k)};
}

void OutsideVista::set_heavy_rain(float level, bool immediate) {
    // The level moves in process(), unless it is to be there at once.
    heavy_target_ = std::clamp(level, 0.0f, 1.0f);
    if (immediate)
        heavy_rain_ = heavy_target_;
}

float OutsideVista::storm_swell() const {
    const double t = storm_clock_;
    // Two waves of about 30 and 12 seconds, whose sum stays within 0.55 either way. Rates that do
    // not divide evenly keep the storm from repeating in a short beat.
    return static_cast<float>(0.35 * std::sin(0.21 * t) + 0.2 * std::sin(0.53 * t + 1.3));
}

void OutsideVista::process(double dt) {
    const auto seconds = static_cast<float>(dt);
    // The exponential makes the fade independent of the frame rate: two half steps cover as much
    // as a whole one. It is about 0.026 at 60 frames a second and 0.8 for a full second.
    const float response = 1.0f - std::exp(-FOLLOW * seconds);
    const Targets wanted = targets();
    for (int i = 0; i < 3; ++i)
        weather_mix_[i] = eased(weather_mix_[i], wanted.mix[i], response);
    // Moves at a steady pace instead of easing, so going from none to full takes 4 seconds.
    heavy_rain_ = move_toward(heavy_rain_, heavy_target_, seconds / HEAVY_FADE_S);
    storm_clock_ += dt;
    snowfall_ = eased(snowfall_, wanted.snowfall, response);
    daylight_ = eased(daylight_, wanted.daylight, response);
    night_amount_ = eased(night_amount_, wanted.night, response);
    // Before build() the values already move, but there is nothing to show them on. The camera
    // goes first because apply_weather passes its position on.
    if (built_) {
        follow_camera();
        apply_weather();
    }
}

// What grows before the window would stand in the view of who sits inside.
void OutsideVista::follow_camera() {
    const Camera* camera = world() ? world()->camera() : nullptr;
    // Without a camera the last position and visibility stay.
    if (!camera)
        return;
    camera_at_ = camera->global_position();
    // The gap is 0 anywhere within the walls, so a positive one means that the camera is outside.
    const bool outside = meadow::house_gap(camera_at_.xz()) > 0.0f;
    for (BatchNode* batch : {plants_.ring_front, plants_.ring_band}) {
        if (batch)
            batch->set_visible(outside);
    }
}

void OutsideVista::apply_weather() {
    // Heavy rain counts only as far as it rains: in dry weather the product is 0, whatever level
    // is set.
    const float heavy = heavy_rain_ * weather_mix_.z;
    const float day = 1.0f - night_amount_;
    // A gentle wind moves far grass by less than a pixel, and all of it is costly to draw.
    const double slow = air_pace() < 1.0f ? 2.0 : 1.0;
    // Heavy rain halves the step and a slow pace doubles it; with both, it is AIR_STEP_S again.
    const float air_s = air_seconds(slow * (heavy > 0.0f ? AIR_STEP_S / 2.0 : AIR_STEP_S));
    // Gusts are renewed only when the air's time moves on; otherwise grass that stands still
    // between two steps would shift with the wind's strength. When the heavy rain is over they
    // drop to 0 without waiting. The factor in brackets stays between about 0.5 and 2.1, so a gust
    // cannot turn negative.
    if (std::exchange(blown_s_, air_s) != air_s || heavy == 0.0f)
        gusts_ = heavy * (1.3f + 1.1f * storm_swell() +
                          0.15f * static_cast<float>(std::sin(1.9 * storm_clock_)));
    // Over what stands still only those shadows move.
    const float cloud_s = air_seconds(CLOUD_STEP_S);
    for (const MaterialRef& m : live_) {
        m->set("air_s", sways(m) ? air_s : cloud_s);
        m->set("daylight", daylight_);
        m->set("night_amount", night_amount_);
        m->set("rain_amount", weather_mix_.z);
        // What neither sun nor night accounts for: by day, with the sun at 0.3, it is 0.7.
        m->set("overcast_amount", 1.0f - daylight_ - night_amount_);
        m->set("wind_strength", WIND_STRENGTH * (1.0f + (sways(m) ? gusts_ : 0.0f)));
        // Full heavy rain brings this to 1.8, except for frozen grass, which stays at 0.
        m->set("wind_time_scale", m == frozen_ ? 0.0f : 1.0f + 0.8f * heavy);
        m->set("snow_cover", weather_mix_.y);
        m->set("wetness", weather_mix_.x);
        // In full heavy rain the fog is 0.5 by day and 0.25 at night, and its colour darkens along
        // with it.
        m->set("fog_amount", heavy * lerp(0.25f, 0.5f, day));
        m->set("fog_color", lerp(Color{0.06f, 0.1f, 0.17f}, Color{0.4f, 0.44f, 0.48f}, day));
    }
    // The fields get the same values as the materials in the same call, so drops and flakes agree
    // with the ground they fall on.
    fields_.show({.rain = weather_mix_.z,
                  .snow = snowfall_,
                  .heavy = heavy,
                  .wind = WIND_STRENGTH,
                  .storm_clock = storm_clock_,
                  .camera_z = camera_at_.z,
                  .daylight = daylight_,
                  .night = night_amount_,
                  .wind_direction = WIND_DIRECTION,
                  .air_s = air_s});
    const float flash = lightning_->flash();
    // Goes over the palette and not live_; the fields get the flash through their own call.
    for (const auto& [name, m] : palette_)
        m->set("flash", flash);
    fields_.set_flash(flash);
}
