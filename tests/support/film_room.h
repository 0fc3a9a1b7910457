#pragma once

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "features/gameplay/gameplay.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/device/files.h"
#include "platform/device/window.h"
#include "platform/render/canvas_renderer.h"
#include "platform/render/canvas_views.h"
#include "platform/render/frame_renderer.h"
#include "platform/render/redraw_rules.h"
#include "platform/render/screen_image.h"
#include "platform/render/space_renderer.h"
#include "platform/sound/sound_system.h"
#include "platform/space/camera.h"
#include "platform/tree/scene_tree.h"
#include "scenes/main_scene.h"
#include "sky/sky_clock.h"
#include "support/film.h"
#include "support/own_folder.h"

// The real room before a camera, and the sheet that its pictures go to, for programs that show
// people what something looks like. Without anything to draw with, it ends the program.
class FilmRoom {
public:
    struct Options {
        std::string name;  // of the program; its player's folder is called so
        int width, height;
        std::vector<std::string> switches{"--qa"};
        float units = 1.0f;  // of the layout, for each pixel
        double frame_s = 1.0 / 60;
        bool player = false;  // somebody is there whom the crow can talk to
        double narrow_pt =
            390.0;  // the shorter side of the device, so that buttons are as large as on one
    };
    explicit FilmRoom(const Options& options) : options_(options), opened_(options) {
        stage_ = &tree.root().make<CanvasStage>("CanvasStage");
        const Vec2 units = size() * options.units;
        tree.resize(units, units);
        tree.root().set_meta("qa_ui_scale",
                             static_cast<double>(std::min(units.x, units.y)) / options.narrow_pt);
        room = &tree.root().add(make_main_scene());
        gameplay = room->find<Gameplay>("Gameplay");
        run(1);
        if (FilmWords::both_ways)
            app_ = std::make_unique<FrameRenderer>();
    }
    ~FilmRoom() {
        if (FilmWords::both_ways)
            app_->print_logs();
    }

    // "7:40" or just "7", on a day in June.
    void time_is(const std::string& hour,
                 std::optional<Weather> weather = Weather::CLEAR_SKY) const {
        const auto parts = split(hour, ':');
        const double minutes = parts.size() > 1 ? std::stod(std::string(parts[1])) : 0.0;
        auto& sky = *room->find<SkyClock>("SkyClock");
        sky.set_preview(std::stod(std::string(parts[0])) * 60.0 + minutes, {2026, 6, 10});
        sky.set_wish(weather, true);
    }

    void present() { opened_.window.present(); }  // for whoever watches frames

    void run(int frames) {
        for (int frame = 0; frame < frames; ++frame)
            run_frame(options_.frame_s);
    }
    void run_frame(double seconds) {
        if (Clock::by_frames())
            Clock::advance(seconds);
        tree.frame(seconds);
        if (SoundSystem* sound = SoundSystem::current())
            sound->update(seconds);
        if (FilmWords::both_ways && app_ && tree.frame_number() % FilmWords::both_ways == 0)
            app_->draw(tree, size(), false);
    }
    // From the player's seat, so that `wide` metres fill the picture.
    void look_at(Vec3 middle, float wide) {
        constexpr Vec3 SEAT{0.0f, 1.46f, 1.8f};
        auto& camera = room->make<Camera>("Close");
        camera.set_transform(Transform::looking_at(SEAT, middle));
        camera.fov_deg = degrees(2.0f * std::atan(wide / 2.0f / distance(SEAT, middle)));
        camera.make_current();
    }

    void lay_sheet(int pictures, int columns) {
        columns_ = columns;
        sheet_ =
            Image(options_.width * columns, options_.height * ((pictures + columns - 1) / columns));
    }
    void shoot(bool with_screen = false) {  // also what lies over the room
        if (FilmWords::both_ways)
            return shoot_app(1);
        const int width = options_.width, height = options_.height;
        views_.draw(tree);
        space_.draw(SpaceWorld::main(tree), {0, width, height, false, false}, tree.time());
        if (with_screen) {
            canvas_.begin(size() * options_.units, size());
            stage_->draw(canvas_);
            screen_.draw(canvas_, {0, width, height, true}, tree.time());
        }
        paste(read_screen(width, height), sheet_, shot_ % columns_ * width,
              shot_ / columns_ * height);
        ++shot_;
    }
    // As the app draws it, with the small stages that pages have of their own: these need a few
    // drawn frames until they show something.
    void shoot_app(int frames = 4) {
        if (!app_)
            app_ = std::make_unique<FrameRenderer>();
        for (int frame = 0; frame < frames; ++frame) {
            run(1);
            app_->draw(tree, size());
        }
        paste(read_screen(options_.width, options_.height), sheet_,
              shot_ % columns_ * options_.width, shot_ / columns_ * options_.height);
        ++shot_;
    }
    // What main() returns.
    [[nodiscard]] int save(const std::string& file) const { return save_png(sheet_, file) ? 0 : 1; }

private:
    // Before all that draws with it.
    struct Opened {
        explicit Opened(const Options& options) : folder(options.name) {
            Arguments given;
            given.tool_run = !options.player;
            given.user_dir = folder.path;
            given.user = options.switches;
            given.user.insert(given.user.end(), FilmWords::switches.begin(),
                              FilmWords::switches.end());
            set_arguments(given);
            const Vec2 size{static_cast<float>(options.width), static_cast<float>(options.height)};
            std::string problem = RedrawRules::problem();
            if (problem.empty())
                problem = window.open(options.name, size, true);
            if (!problem.empty()) {
                std::fprintf(stderr, "%s\n", problem.c_str());
                std::exit(1);
            }
        }
        OwnFolder folder;
        Window window;
    };
    [[nodiscard]] Vec2 size() const {
        return {static_cast<float>(options_.width), static_cast<float>(options_.height)};
    }

    const Options options_;
    Opened opened_;

public:
    SceneTree tree;
    Node* room = nullptr;
    Gameplay* gameplay = nullptr;

private:
    CanvasStage* stage_ = nullptr;
    TextureStore textures_;
    SpaceRenderer space_{textures_};
    CanvasRenderer screen_{textures_};
    CanvasViews views_{textures_, screen_};
    Canvas canvas_;
    std::unique_ptr<FrameRenderer> app_;
    Image sheet_;
    int columns_ = 1, shot_ = 0;
};

// A phone of size= pixels across; shape= is its height beside that, 0.46 for one that lies.
inline FilmRoom::Options phone(const FilmWords& given, const std::string& name, double frame_s,
                               float shape = 2.16f) {
    const float width = given.number("size", 200.0f);
    shape = given.number("shape", shape);
    return {.name = name,
            .width = static_cast<int>(width),
            .height = static_cast<int>(width * shape),
            .switches = {"--qa", "--gameplay-qa", "--portrait"},
            .units = 390.0f / std::min(width, width * shape),
            .frame_s = frame_s};
}

// sound=FILE.wav writes what is heard, and FILE.wav.txt which sounds those were.
inline SoundOptions film_sound(const FilmWords& given) {
    const std::string wav = given.text("sound", "");
    return {.pace = SoundOptions::Pace::FRAMES,
            .wav_file = wav,
            .log_file = wav.empty() ? wav : wav + ".txt"};
}
