// Draws the crow as the game shows it, with breath, gaze and moods on top of every clip:
//
//     crow_sheets OUT.png turn                     from all sides
//     crow_sheets OUT.png faces                    every mood and expression
//     crow_sheets OUT.png eyes                     looking up at you, from all sides and heights
//     crow_sheets OUT.png clips [NAME ...]         a strip of twelve pictures for each clip
//     crow_sheets OUT.png moves                    a look, a blink, a carry, a switch of far poses
//     crow_sheets OUT.png sides [300]              so many moves from anywhere near, where they
//     look
//                                                  different without the triangles that turn away
//
// Further words change the picture: size=220 from=35 above=14 wide=0.36 every=0 hour=golden

#include <cstdio>
#include <functional>
#include <map>

#include "features/crow_anim/crow_animator.h"
#include "features/crow_anim/crow_eye_shape_modifier.h"
#include "features/crow_anim/crow_mood.h"
#include "platform/base/image.h"
#include "platform/base/numbers.h"
#include "platform/base/random.h"
#include "platform/device/folders.h"
#include "platform/device/window.h"
#include "platform/figure/skeleton.h"
#include "platform/render/screen_image.h"
#include "platform/render/space_renderer.h"
#include "platform/space/camera.h"
#include "platform/space/environment.h"
#include "platform/space/light.h"
#include "platform/tree/scene_tree.h"
#include "support/film.h"

namespace {

// The floor, the sun, the camera's aim and the crow's anchor are all placed from this point, so
// moving it moves the whole scene together.
const Vec3 DESK{0.0f, 0.706f, 0.235f};  // where the crow's home is
constexpr float SCALE = 0.6f;
// Each frame counts as a sixtieth of a second however long drawing takes, so frame numbers below
// can be read as time: 30 frames are half a second.
constexpr double DT = 1.0 / 60.0;

struct Options {
    int size = 220;
    float from = 35.0f;   // degrees to the crow's left of its beak
    float above = 14.0f;  // degrees
    float wide = 0.36f;   // metres that fit into a picture
    int every = 0;        // frames between two pictures; 0 spreads them over the clip
    std::string hour = "golden";
};

using Row = std::vector<Image>;

// The little scene that the sheets are taken in. Only run() and what calls it let time pass;
// view() and shoot() leave the crow as it is, so one pose can be pictured from several sides. main
// opens the window before making one, as pictures are read back from the screen.
class Stage {
public:
    explicit Stage(const Options& options) : options_(options), renderer_(textures_) {
        Node& root = tree.root();
        auto& environment = root.make<EnvironmentNode>("Environment");
        environment.environment.background = Color{0.80f, 0.62f, 0.45f};
        environment.environment.far_blur = 0.0f;
        auto& sun = root.make<SunLight>("Sun");
        sun.color = Color{1.0f, 0.85f, 0.62f};
        sun.energy = 1.18f;
        // Night replaces the values set above; any other word keeps the golden light.
        if (options.hour == "night") {
            environment.environment.painted = PaintedLight::night();
            environment.environment.background = Color{0.2f, 0.2f, 0.33f};
            sun.energy = 0.16f;
            sun.color = Color{0.68f, 0.79f, 1.0f};
        }
        // With both angles at 23 degrees the direction is about (0.36, 0.39, -0.85), of length
        // one. Its z is negative while the camera at from=0 stands at positive z, so the light
        // comes from behind the crow.
        const float side = radians(23.0f), up = radians(23.0f);
        const Vec3 sun_at{std::sin(side) * std::cos(up), std::sin(up),
                          -std::cos(side) * std::cos(up)};
        sun.set_transform(Transform::looking_at(DESK + sun_at * 3.0f, DESK));
        make_floor();

        // The anchor carries the place and the node below it the scale, so moves() can shift the
        // anchor in plain metres without the 0.6 shrinking them.
        anchor = &root.make<SpaceNode>("CrowAnchor");
        anchor->set_position(DESK);
        crow = &anchor->make<SpaceNode>("Crow");
        crow->set_scale(SCALE);
        auto figure = make_figure(read_model(data_path("assets/generated/crow.glb")));
        figure->set_name("Model");
        crow->add(std::move(figure));
        animator = &crow->make<CrowAnimator>("CrowAnimator");
        animator->inserts_enabled = false;
        camera = &root.make<Camera>("Camera");
        // Has to be set before view() is called, which works out the camera's distance from it.
        camera->fov_deg = 12.0f;
        camera->make_current();
        view(options.from, options.above);
        tree.resize({float(options.size), float(options.size)},
                    {float(options.size), float(options.size)});
    }

    // Puts the camera on a sphere round the crow's middle. At 0 degrees it stands at positive z,
    // at 90 at positive x, at 180 behind. The lift raises aim and camera alike, so the angle stays
    // as asked. It uses the field of view of this moment: after changing that, call it again.
    void view(float from_deg, float above_deg, float lift = 0.0f) {
        const float yaw = radians(from_deg), pitch = radians(above_deg);
        const Vec3 middle = DESK + UP * (options_.wide * 0.37f + lift);
        const Vec3 way{std::sin(yaw) * std::cos(pitch), std::sin(pitch),
                       std::cos(yaw) * std::cos(pitch)};
        // Half the width over the tangent of half the angle: for 0.36 m and 12 degrees, 0.18 /
        // 0.105 is about 1.71 m. A narrower angle thus moves the camera away and keeps the crow's
        // size.
        const float away = options_.wide / 2.0f / std::tan(radians(camera->fov_deg / 2.0f));
        camera->set_transform(Transform::looking_at(middle + way * away, middle));
    }

    void run(int frames) {
        for (int frame = 0; frame < frames; ++frame)
            tree.frame(DT);
    }
    // Rounds, since a float can lie just under the wanted number: 1.3f gives 77.999997 frames,
    // which a plain cast would cut to 77 instead of 78.
    void run_seconds(float seconds) { run(static_cast<int>(std::lround(seconds / DT))); }

    // Draws the tree at its present time and reads the pixels back at once, before another drawing
    // can replace them.
    Image shoot() {
        const int size = options_.size;
        renderer_.draw(SpaceWorld::main(tree), {0, size, size, false, false}, tree.time());
        return read_screen(size, size);
    }

    // Of a resting view: what the room shows, and what it would with all triangles.
    Row shoot_both_ways() {
        const int size = options_.size;
        const ScenePicture::Output target{.width = size, .height = size};
        SpaceWorld& world = SpaceWorld::main(tree);
        // The camera rests for three frames, and only the last is renewed with draw_whole set. No
        // frame runs after this loop, so both pictures below show the same moment and motion
        // cannot make them differ.
        for (int frame = 0; frame < 3; ++frame) {
            run(1);
            world.draw_whole = frame == 2;
            (void)renderer_.renew(world, target, tree.time());
        }
        // The flag belongs to the world, which outlives this call, so it is put back here.
        world.draw_whole = false;
        renderer_.show(world, target);
        // The first picture must be read before the second is shown over it on the same screen.
        Row both{read_screen(size, size)};
        renderer_.renew_whole(world, target);
        renderer_.show(world, target);
        both.push_back(read_screen(size, size));
        return both;
    }

    // Owns the nodes that the pointers below lead to. As the first member it is destroyed last,
    // after the renderer.
    SceneTree tree;
    SpaceNode* anchor;
    SpaceNode* crow;
    CrowAnimator* animator;
    Camera* camera;

private:
    // Lays a square of six metres, centred on DESK and level with the crow's feet.
    void make_floor() {
        auto mesh = std::make_shared<Mesh>();
        Surface floor;
        for (const Vec2 corner : {Vec2{-1, -1}, {-1, 1}, {1, 1}, {1, -1}}) {
            floor.positions.push_back(DESK + Vec3{corner.x, 0.0f, corner.y} * 3.0f);
            floor.normals.push_back(UP);
            floor.uvs.push_back(corner);
            floor.colors.push_back({1, 1, 1, 1});
        }
        // Two triangles share the diagonal from corner 0 to corner 2. Seen from above the corners
        // run counterclockwise, which agrees with the upward normals; another order would turn a
        // triangle's front downwards.
        floor.indices = {0, 1, 2, 0, 2, 3};
        floor.material = Material::plain(Color{0.93f, 0.80f, 0.62f});
        mesh->surfaces.push_back(std::move(floor));
        mesh->changed();
        tree.root().make<MeshNode>("Floor").set_mesh(std::move(mesh));
    }

    Options options_;
    // Must stay before the renderer, which is built with it: members are made in the order they
    // stand here and destroyed in reverse.
    TextureStore textures_;
    SpaceRenderer renderer_;
};

// Films one clip in twelve pictures. The crow first goes back to standing still and then turns its
// gaze to the camera, so that a strip does not begin in the pose where the last one ended.
Row strip(Stage& stage, const std::string& name, const Options& options) {
    CrowAnimator& crow = *stage.animator;
    crow.play("idle_still");
    crow.clear_look();
    stage.run(70);
    crow.face_viewer(stage.camera->global_position());
    stage.run(30);
    crow.play(name);
    const float seconds = crow.manifest.seconds(name);
    // A clip of 3 seconds has 180 frames, so the step is 15 and the last picture comes at frame 2
    // + 11 * 15 = 167, still inside it. A clip under a fifth of a second would give 0, hence the
    // lower bound of one frame.
    const int step =
        options.every > 0 ? options.every : std::max(1, static_cast<int>(seconds * 60.0f / 12.0f));
    Row row;
    for (int picture = 0; picture < 12; ++picture) {
        stage.run(picture ? step : 2);
        row.push_back(stage.shoot());
    }
    return row;
}

// Time runs only before the first picture, so all six show one and the same pose and only the
// camera moves.
std::vector<Row> turnaround(Stage& stage) {
    stage.run_seconds(1.0f);
    Row row;
    for (const Vec2 view : {Vec2{0, 5}, {36, 9}, {90, 5}, {180, 12}, {20, 27}, {-40, 9}}) {
        stage.view(view.x, view.y);
        row.push_back(stage.shoot());
    }
    return {row};
}

std::vector<Row> eyes(Stage& stage) {
    std::vector<Row> rows;
    for (const float above : {5.0f, 30.0f, 50.0f, 70.0f}) {
        // The reference holds only until the next row is added, which may move the rows in memory;
        // each is filled before that.
        Row& row = rows.emplace_back();
        for (const float from : {-70.0f, -35.0f, 0.0f, 25.0f, 45.0f, 70.0f, 95.0f}) {
            stage.view(from, above, 0.06f);
            stage.animator->clear_look();
            stage.animator->face_viewer(stage.camera->global_position());
            // Gives head and eyes time to come round to the camera's new place.
            stage.run_seconds(1.3f);
            // A blink may fall on this very frame, so it is waited out and the picture shows open
            // eyes.
            while (stage.animator->eye_shape()->blink > 0.0f)
                stage.run(1);
            row.push_back(stage.shoot());
        }
    }
    return rows;
}

std::vector<Row> faces(Stage& stage) {
    CrowAnimator& crow = *stage.animator;
    std::vector<Row> rows(1);
    // Each picture starts from the same neutral face, because moods and moments are asked for with
    // 5 and pictured within a second, so the last one could still be on. act is called before show
    // returns, so lambdas may refer to the loop's variables.
    const auto show = [&](const std::function<void()>& act, float after_s) {
        crow.set_mood("");
        crow.eye_moment("open", 0.01f);
        crow.play("idle_still", 1.0f, true);
        stage.run_seconds(0.8f);
        act();
        stage.run_seconds(after_s);
        // A new row is begun only when another picture is coming, so a full last row leaves no
        // empty one behind it.
        if (rows.back().size() == 8)
            rows.emplace_back();
        rows.back().push_back(stage.shoot());
    };
    for (const CrowMood& mood : CrowMood::all())
        show([&] { crow.set_mood(mood.name, 5.0f); }, 0.9f);
    for (const char* moment : {"smile", "comfy", "star"})
        show([&] { crow.eye_moment(moment, 5.0f); }, 0.6f);
    show([&] { crow.play("sleeping"); }, 1.5f);
    return rows;
}

std::vector<Row> moves(Stage& stage) {
    CrowAnimator& crow = *stage.animator;
    std::vector<Row> rows;
    // Films twelve pictures, the first after `every` frames and not at once. before_each gets the
    // frame's number counted through the whole film: with 5 frames a picture it goes from 0 to 59.
    const auto film = [&](int every, const std::function<void(int)>& before_each = {}) {
        Row& row = rows.emplace_back();
        for (int picture = 0; picture < 12; ++picture) {
            for (int frame = 0; frame < every; ++frame) {
                if (before_each)
                    before_each(picture * every + frame);
                stage.run(1);
            }
            row.push_back(stage.shoot());
        }
    };
    const Vec3 head = DESK + UP * 0.17f;
    // Looks to one side until it has settled, so that the film shows the whole swing to the other.
    crow.look_at(head + Vec3{-1.0f, 0.1f, 1.0f});
    stage.run_seconds(1.5f);
    crow.look_at(head + Vec3{1.0f, 0.1f, 0.8f});
    film(3);
    crow.clear_look();
    stage.run_seconds(1.0f);
    crow.blink(true);
    film(2);
    crow.begin_carry();
    stage.run_seconds(1.8f);
    film(5, [&](int frame) {
        const float t = static_cast<float>(frame) / 60.0f;
        // Sways 9 cm to each side, 5 cm above the desk. At 6 radians a second a full swing takes
        // about 63 frames, so the 60 filmed show nearly all of it.
        stage.anchor->set_position(DESK + Vec3{0.09f * std::sin(t * 6.0f), 0.05f, 0.0f});
    });
    stage.anchor->set_position(DESK);
    crow.end_carry();
    stage.run_seconds(4.0f);
    crow.play("cushion_belly_sleep");
    stage.run_seconds(1.5f);
    crow.play("cushion_belly_rise");
    // Cuts the rise short after 12 frames, so that celebrate has to take over from a pose far from
    // its own.
    stage.run_seconds(0.2f);
    crow.play("celebrate");
    film(3);
    return rows;
}

std::vector<Row> sides(Stage& stage, int pictures) {
    // The fixed seed makes the same program choose the same moves again, so a difference found
    // once can be looked at anew.
    Random random(7);
    const std::vector<std::string> clips = stage.animator->base_clips();
    std::vector<Row> different;
    for (int i = 0; i < pictures; ++i) {
        stage.animator->play(random.pick(clips));
        stage.run(random.whole(2, 120));
        // Comes before view(), which makes up for it by distance: about 2.06 m at 10 degrees, 0.49
        // m at 40.
        stage.camera->fov_deg = random.range(10.0f, 40.0f);
        stage.view(random.range(0.0f, 360.0f), random.range(-5.0f, 70.0f),
                   random.range(-0.05f, 0.05f));
        // One differing pixel value is enough to keep the pair, the room's picture on the left and
        // the whole one on the right.
        if (Row both = stage.shoot_both_ways(); both[0].pixels != both[1].pixels)
            different.push_back(std::move(both));
    }
    std::printf("%zu of %d pictures differ\n", different.size(), pictures);
    return different;
}

// Pastes the rows into one sheet, as wide as the longest of them. The cell size comes from the
// very first picture, so the first row must not be empty and all pictures must be squares of that
// size.
bool save(const std::vector<Row>& rows, const std::string& file) {
    if (rows.empty())
        return false;
    const int size = rows.front().front().width;
    std::size_t wide = 0;
    for (const Row& row : rows)
        wide = std::max(wide, row.size());
    Image sheet(size * static_cast<int>(wide), size * static_cast<int>(rows.size()));
    for (std::size_t y = 0; y < rows.size(); ++y)
        for (std::size_t x = 0; x < rows[y].size(); ++x)
            paste(rows[y][x], sheet, static_cast<int>(x) * size, static_cast<int>(y) * size);
    return save_png(sheet, file);
}

}  // namespace

int main(int count, char** words) {
    Options options;
    std::vector<std::string> names;
    for (int i = 1; i < count; ++i) {
        const std::string word = words[i];
        const std::size_t sign = word.find('=');
        // Without an equals sign the whole word becomes the key. What matches no key goes to the
        // names in its order: the file, the kind of sheet, then clips or a number.
        const std::string key = word.substr(0, sign),
                          value = sign == std::string::npos ? "" : word.substr(sign + 1);
        if (key == "size")
            options.size = std::stoi(value);
        else if (key == "from")
            options.from = std::stof(value);
        else if (key == "above")
            options.above = std::stof(value);
        else if (key == "wide")
            options.wide = std::stof(value);
        else if (key == "every")
            options.every = std::stoi(value);
        else if (key == "hour")
            options.hour = value;
        else
            names.push_back(word);
    }
    if (names.size() < 2) {
        std::fprintf(
            stderr,
            "crow_sheets OUT.png turn|faces|eyes|clips|moves|sides [NAME ...] [size=220 ...]\n");
        return 2;
    }
    // Declared before the stage, so it is still open while the stage and its renderer are taken
    // down.
    Window window;
    if (const std::string problem =
            window.open("crow", {float(options.size), float(options.size)}, true);
        !problem.empty()) {
        std::fprintf(stderr, "%s\n", problem.c_str());
        return 1;
    }
    Stage stage(options);
    // Copied before the erase, which shifts the remaining words to the front; from then on names
    // holds only what follows the kind of sheet.
    const std::string file = names[0], what = names[1];
    names.erase(names.begin(), names.begin() + 2);
    std::vector<Row> rows;
    if (what == "turn") {
        rows = turnaround(stage);
    } else if (what == "faces") {
        rows = faces(stage);
    } else if (what == "eyes") {
        rows = eyes(stage);
    } else if (what == "moves") {
        rows = moves(stage);
    } else if (what == "sides") {
        rows = sides(stage, names.empty() ? 300 : std::stoi(names[0]));
        // Exits with 1 when no picture differs, and writes no file then; with 0 when the differing
        // pairs were saved.
        return rows.empty() || !save(rows, file);
    } else {
        if (names.empty())
            names = stage.animator->base_clips();
        for (const std::string& name : names)
            rows.push_back(strip(stage, name, options));
    }
    return save(rows, file) ? 0 : 1;
}
