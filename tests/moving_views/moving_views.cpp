// Counts what the picture of a phone costs while the view, the crow or a page moves:
//
//     moving_views [lies=1] [hour=12:00] [weather=clear|overcast|rain|storm|snow] [width=1170]
//                  [only=look,pinch,close,carry,flight,page] [to=FOLDER] [every=5]
//
// Each line tells of a frame, on the average and at most: draws, with shadows and ink lines among
// them; triangles; what buffers were sent to the GPU; and how often the game and the picture asked
// for memory.
// `to` saves each `every`th picture: by them two versions of the game can be compared. A smaller
// width is quicker, and shows coarser forms.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <new>
#include <utility>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_spot.h"
#include "features/crow_interaction/crow_carry.h"
#include "features/ui/world_ui.h"
#include "platform/base/random.h"
#include "platform/base/text.h"
#include "platform/render/gl.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "sky/outside_vista.h"
#include "sky/sky_clock.h"
#include "support/film_room.h"

namespace {

// Plays set movements in a filmed room and prints what each costs per frame. Main builds the room,
// lets it settle and then hands each movement to watch, which sets the pose, lets one frame run
// and adds up the counters. Two of these are shared by the whole program: the replaced operator
// new raises asked_for_memory, and SentBytes puts its own functions in front of the buffer calls.
// Both begin anew within each frame, so they must be read before the next one. The movements share
// one room, so most of them put the view or the crow back and settle before the next begins.
constexpr int PHONE_PIXELS = 1'200'000;  // as many as a phone draws of the room

// Each thread has its own count, so what other threads ask for while a frame runs is not in the
// printed numbers.
thread_local long asked_for_memory = 0;

// Stands between the renderer and the driver.
struct SentBytes {
    static inline long sum = 0;
    static inline decltype(glBufferData) whole = nullptr;
    static inline decltype(glBufferSubData) part = nullptr;

    // Call it once, after the GL functions are loaded: a second call would store these lambdas as
    // the driver's functions, and they would call themselves without end.
    static void count() {  // from now on
        whole = std::exchange(glBufferData,
                              [](GLenum to, GLsizeiptr size, const void* data, GLenum usage) {
                                  // Without data the call only reserves room and nothing travels.
                                  // Reserving 4096 bytes with null and then filling 1024 of them
                                  // by glBufferSubData counts 1024.
                                  sum += data ? size : 0;
                                  whole(to, size, data, usage);
                              });
        part = std::exchange(glBufferSubData,
                             [](GLenum to, GLintptr at, GLsizeiptr size, const void* data) {
                                 sum += size;
                                 part(to, at, size, data);
                             });
    }
};

struct Count {
    long sum = 0, most = 0;
    void add(long value) { sum += value, most = std::max(most, value); }
};

class MovingViews {
public:
    MovingViews(FilmRoom& film, Vec2 pixels, const FilmWords& words)
        : film_(film),
          pixels_(pixels),
          only_(words.text("only", "")),
          folder_(words.text("to", "")),
          every_(static_cast<int>(words.number("every", 5.0f))) {}

    // These frames are drawn like the measured ones, so the renderer too comes to rest, but their
    // numbers go nowhere.
    void settle(int frames) {
        for (int i = 0; i < frames; ++i)
            frame();
    }
    // `moves` is told how far it is, from 0 to 1.
    void watch(const std::string& what, int frames, const std::function<void(float)>& moves) {
        draws_ = triangles_ = sent_ = game_ = picture_ = {};
        for (int i = 0; i < frames; ++i) {
            // The first step is already past 0 and the last is exactly 1: with 60 frames they run
            // from 1/60 to 60/60. A movement that should end where it began must therefore do so
            // at 1.
            moves(static_cast<float>(i + 1) / static_cast<float>(frames));
            frame();
            const RenderCounts& counts = SpaceWorld::main(film_.tree).counts;
            draws_.add(counts.draw_calls);
            triangles_.add(counts.triangles);
            sent_.add(SentBytes::sum);
            game_.add(game_asked_);
            picture_.add(asked_for_memory);
            // Saving comes after the adding, and frame() sets the counters back, so the memory a
            // PNG needs is in no number. With every=5 and 60 frames, pictures 0, 5 and so on to 55
            // are kept, 12 in all.
            if (!folder_.empty() && i % every_ == 0)
                save_png(read_screen(static_cast<int>(pixels_.x), static_cast<int>(pixels_.y)),
                         format("%s/%s_%03d.png", folder_.c_str(), what.c_str(), i));
        }
        std::printf("%s:", what.c_str());
        // The average is a whole-number division that drops the rest: 119 draws in 60 frames print
        // as 1. The most, in brackets, shows a single costly frame that the average hides.
        for (const auto& [count, unit] : {std::pair(draws_, "draws"),
                                          {triangles_, "triangles"},
                                          {sent_, "bytes sent"},
                                          {game_, "times memory for the game"},
                                          {picture_, "for the picture"}})
            std::printf(" %ld (%ld) %s", count.sum / frames, count.most, unit);
        std::printf("\n");
        std::fflush(stdout);
    }
    // A plain search within the text of `only`, so the commas need no parsing; an empty text wants
    // everything.
    [[nodiscard]] bool wants(const char* what) const {
        return only_.empty() || only_.find(what) != std::string::npos;
    }

private:
    // One counter serves two sums: what was asked for during the game's step is taken out and the
    // counter goes back to 0, so what it holds afterwards belongs to the picture. The bytes are
    // set back after the game's step, so they are those of drawing and presenting alone.
    void frame() {
        asked_for_memory = 0;
        film_.run(1);
        game_asked_ = std::exchange(asked_for_memory, 0);
        SentBytes::sum = 0;
        if (renderer_.draw(film_.tree, pixels_, false))
            film_.present();
    }

    FilmRoom& film_;
    const Vec2 pixels_;
    const std::string only_, folder_;
    const int every_;
    FrameRenderer renderer_;
    long game_asked_ = 0;
    Count draws_, triangles_, sent_, game_, picture_;
};

}  // namespace

void* operator new(std::size_t size) {
    ++asked_for_memory;
    // malloc may answer null for 0 bytes, which would look like a failure here; asking for at
    // least 1 keeps an empty request valid.
    if (void* memory = std::malloc(std::max<std::size_t>(size, 1)))
        return memory;
    throw std::bad_alloc();
}
// The memory comes from malloc above, so both forms of delete must give it back with free.
void operator delete(void* memory) noexcept {
    std::free(memory);
}
void operator delete(void* memory, std::size_t) noexcept {
    std::free(memory);
}

int main(int count, char** words) {
    const FilmWords given(count, words);
    Random::repeat(7);  // the crow does the same each time
    const bool lies = given.options.contains("lies");
    // Multiplying before dividing keeps the whole numbers exact: 1170 * 844 / 390 is 2532.
    const int side = static_cast<int>(given.number("width", 1170.0f)), long_side = side * 844 / 390;
    const int width = lies ? long_side : side, height = lies ? side : long_side;
    Clock::start({.by_frames = true, .set_start = true, .start_unix = 1780200000.0});
    std::vector<std::string> switches{"--qa", "--gameplay-qa"};
    if (!lies)
        switches.emplace_back("--portrait");
    FilmRoom film({.name = "moving_views",
                   .width = width,
                   .height = height,
                   .switches = switches,
                   .units = 390.0f / static_cast<float>(side),
                   .frame_s = 1.0 / 30});
    film.run(40);
    const std::string weather = given.text("weather", "clear");
    const bool storm = weather == "storm";
    // A storm is rain with the heavy rain turned fully up, so its name never reaches
    // weather_named.
    film.time_is(given.text("hour", "12:00"), storm ? Weather::RAIN : weather_named(weather));
    if (storm)
        film.room->find<OutsideVista>("OutsideVista")->set_heavy_rain(1.0f, true);
    // 1170 by 2532 is 2,962,440 pixels, well above this limit; at width=390 the picture has
    // 329,160 and stays below it.
    SpaceWorld::main(film.tree).quality.most_pixels = PHONE_PIXELS;
    MovingViews views(film, {static_cast<float>(width), static_cast<float>(height)}, given);
    Gameplay& game = *film.gameplay;
    CrowBehavior& crow = *game.behavior;
    crow.brain->enabled = false;
    views.settle(100);  // what stands still is gathered
    SentBytes::count();

    CameraRig& rig = game.inspection->rig();
    const Vec2 gaze = rig.room_angles;
    const auto look = [&](Vec2 angles) {
        rig.by_hand();
        rig.room_angles = angles;
        rig.clamp_view();
    };
    if (views.wants("look")) {
        views.watch("look", 60, [&](float way) {
            // One full swing: to one limit at a quarter of the way, through the middle at half, to
            // the other limit at three quarters and back. The second angle meanwhile grows by 0.2,
            // which is why the gaze is set back afterwards.
            look({std::sin(way * 2.0f * PI) * rig.yaw_limit(), gaze.y + 0.2f * way});
        });
        look(gaze);
        views.settle(30);
    }
    if (views.wants("pinch")) {
        const float zoom = rig.zoom_value();
        views.watch("pinch", 30, [&](float way) {
            rig.by_hand();
            // The factor sinks to 0.7 halfway and is 1 again at the end, so no zoom has to be
            // restored.
            rig.set_zoom_value(zoom * (1.0f - 0.3f * std::sin(way * PI)));
        });
        views.settle(30);
    }
    if (views.wants("close")) {
        game.inspection->activate("lamp");
        views.watch("close", 60, [](float) {});
        game.inspection->return_to_room();
        views.settle(60);
    }
    if (views.wants("carry")) {
        CrowCarry& carry = *game.first_below<CrowCarry>();
        const Camera& eye = *rig.camera;
        const Vec3 home = crow.position();
        // The finger holds the crow 0.14 above its position. This distance on the screen is added
        // to every later point, so the crow does not jump to the finger.
        const Vec2 grip = eye.project(home + UP * 0.14f) - eye.project(home);
        if (!carry.begin(eye.project(home) + grip))
            std::printf("the crow cannot be lifted\n");
        views.watch("carry", 60, [&](float way) {
            carry.drag(eye.project(home + Vec3{-0.5f, 0.0f, 0.25f} * std::sin(way * PI)) + grip);
        });
        carry.release();
        views.settle(150);
    }
    if (views.wants("flight")) {
        crow.move_to(crow.spots->get_spot("window.perch")->global_position());
        views.watch("flight", 60, [](float) {});
        views.settle(60);
    }
    if (views.wants("page")) {
        // Nothing closes the page again, so this movement has to stay the last.
        game.ui->open_panel("shop");
        views.watch("page", 60, [](float) {});
    }
    return 0;
}
