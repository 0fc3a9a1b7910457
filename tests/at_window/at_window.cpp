// The window as a finger uses it and as the weather finds it:
//
//     at_window WHAT FILE.png [width=300] [height=650] [units=3] [hour=10]
//
// WHAT is `sash`, `curtain`, `styles`, `frames`, `fog`, `rain`, `watch`, `round`, `hangings`,
// `shop` or `lens`.

#include <functional>
#include <map>

#include "features/at_window/window_interaction.h"
#include "features/crow/crow_behavior.h"
#include "features/edit_mode/edit_mode.h"
#include "features/shop/shop_service.h"
#include "features/ui/world_ui.h"
#include "features/window/curtain.h"
#include "features/window/curtain_styles.h"
#include "features/window/curtain_wind.h"
#include "platform/base/text.h"
#include "room/inspection.h"
#include "sky/look_panel.h"
#include "sky/outside_vista.h"
#include "support/film_hand.h"

namespace {

constexpr WindowInteraction::Part LEFT_SASH{WindowInteraction::Kind::SASH, true},
    RIGHT_SASH{WindowInteraction::Kind::SASH, false},
    LEFT_CURTAIN{WindowInteraction::Kind::CURTAIN, true},
    RIGHT_CURTAIN{WindowInteraction::Kind::CURTAIN, false};

// One method for each WHAT, run once by main on a fresh room. The order of the fields matters:
// `hand` is built on `film`, and `at` is looked up in its gameplay, so `film` has to come first.
struct WindowFilm {
    FilmRoom film;
    FilmHand hand{film};
    WindowInteraction& at = *film.gameplay->find<WindowInteraction>("WindowInteraction");

    // Seconds become frames at 60 a second, with the fraction cut off: 2.5 s are 150 frames.
    void wait(float seconds) { film.run(static_cast<int>(seconds * 60)); }
    void look_out() {
        film.gameplay->inspection->enter_window_focus();
        wait(2.5f);
    }
    // Takes `pictures` pictures with the finger down: one at the start, the others after equal
    // parts of the way. With 5 pictures the finger stops at a quarter, half, three quarters and
    // the whole of it. A single picture skips the loop, so nothing is divided by zero. What
    // happens after the finger lifts is left to the caller to film.
    void film_way(Vec2 from, Vec2 way, int pictures) {
        hand.press(0, from);
        film.shoot();
        for (int i = 1; i < pictures; ++i) {
            hand.move(0, from + way * (static_cast<float>(i) / (pictures - 1)), 8);
            film.shoot();
        }
        hand.lift(0);
    }

    // The sash is set shut first, so that the pull begins from a known state. The handle is
    // projected after look_out() because its place on the screen depends on the camera.
    void sash() {
        at.save_amount(LEFT_SASH, 0.0f);
        look_out();
        film.lay_sheet(6, 6);
        const auto& handle = *film.room->find_below<SpaceNode>("Handle_left");
        film_way(hand.on_screen(handle.global_position()), {-450, 10}, 5);
        wait(1.0f);
        film.shoot();
    }
    // The curtain is pulled from the room's own view, without look_out(). The finger takes hold
    // 0.3 above the origin of the curtain's area.
    void curtain() {
        film.lay_sheet(6, 6);
        const Curtain& drawn = *film.room->find<CurtainWind>("CurtainWind")->curtain(true);
        film_way(hand.on_screen(drawn.area().global_position() + Vec3{0, 0.3f, 0}), {260, 5}, 5);
        wait(1.0f);
        film.shoot();
    }
    // Both curtains get the same amount, so a style is seen open, partly drawn and fully drawn
    // before the next one is tried on.
    void styles() {
        film.lay_sheet(12, 6);
        for (const CurtainStyle& style : CURTAIN_STYLES) {
            film.room->find<CurtainWind>("CurtainWind")->set_preview(style.id);
            for (const float drawn : {0.0f, 0.45f, 1.0f}) {
                at.save_amount(LEFT_CURTAIN, drawn);
                at.save_amount(RIGHT_CURTAIN, drawn);
                wait(2.0f);
                film.shoot();
            }
        }
    }
    // Goes through the catalogue twice, first from the room and then from the window; look_out()
    // runs once, at the start of the second round. Items that are no window frames, or whose frame
    // is "fixed", are passed over.
    void frames() {
        film.lay_sheet(8, 4);
        ShopService& shop = *film.gameplay->shop;
        for (const bool near : {false, true}) {
            if (near)
                look_out();
            for (const CatalogItem& item : shop.catalog) {
                if (item.kind != CatalogItem::Kind::WINDOW_FRAME || item.frame == "fixed")
                    continue;
                // The frame is entered as owned and committed before the shop is told to put it
                // up.
                Json inventory = film.gameplay->session->section("inventory");
                inventory.set(item.id, Json::object({{"owned", true}}));
                film.gameplay->session->commit_sections({{"inventory", inventory}});
                shop.set_window_frame(item.id);
                wait(1.5f);
                at.save_amount(LEFT_SASH, 0.3f);
                wait(1.5f);
                film.shoot();
            }
        }
    }
    void shop() {
        film.lay_sheet(4, 4);
        WorldUi& ui = *film.gameplay->ui;
        ui.open_panel("shop");
        wait(1.0f);
        // A tab is found by its exact label. If the shop renames a shelf, no tab is pressed and
        // the picture shows whatever shelf was open before.
        for (const char* shelf : {"窗", "窗边挂饰"}) {
            for (Node* tab : ui.find_all_below("Tab")) {
                if (as<Button>(tab)->text() == shelf)
                    as<Button>(tab)->press();
            }
            wait(3.0f);
            film.shoot(true);
        }
        film.gameplay->ui->close_panel();
        wait(1.0f);
        film.shoot(true);
    }
    void lens() {
        film.lay_sheet(4, 4);
        auto* panel = film.tree.root().first_below<LookPanel>();
        panel->open();
        for (const auto part : {Lens::Part::LOOK, Lens::Part::LIGHT, Lens::Part::CAMERA}) {
            panel->show_page(part);
            wait(0.5f);
            film.shoot(true);
        }
        // The panel is opened again once the look is on, so that the last picture shows both. The
        // look is taken off at the end.
        auto& look = *film.tree.root().first_below<Lens>();
        look.put_on(true);
        panel->open();
        wait(0.5f);
        film.shoot(true);
        look.put_on(false);
    }
    void fog() {
        at.save_amount(LEFT_SASH, 0.0f);
        at.save_amount(RIGHT_SASH, 0.0f);
        look_out();
        film.lay_sheet(6, 6);
        film.shoot();
        // The heart is drawn in world coordinates and then projected. At t = 0 the curve gives x =
        // 0 and y = 13 - 5 - 2 - 1 = 5, which is the notch at 0.55, 1.38; at half a turn y is -17,
        // the tip at a height of 1.028.
        const auto heart = [this](float t) {
            const float x = 16 * std::pow(std::sin(t), 3.0f),
                        y = 13 * std::cos(t) - 5 * std::cos(2 * t) - 2 * std::cos(3 * t) -
                            std::cos(4 * t);
            return hand.on_screen({0.55f + 0.016f * x, 1.3f + 0.016f * y, -1.17f});
        };
        hand.press(0, heart(0.0f));
        // Sixty steps of a sixtieth of a turn bring the finger back to where it was pressed, so
        // the line closes in one stroke.
        for (int i = 1; i <= 60; ++i)
            hand.move(0, heart(static_cast<float>(i) * TAU / 60), 1);
        hand.lift(0);
        film.shoot();
        float now = 0.0f;
        // These are moments counted from the finished drawing, not pauses. exchange() hands back
        // the previous moment, so the waits are 1, 9, 16 and 16 seconds.
        for (const float later : {1.0f, 10.0f, 26.0f, 42.0f}) {
            wait(later - std::exchange(now, later));
            film.shoot();
        }
    }
    void rain() {
        film.lay_sheet(8, 4);
        auto& outside = *film.room->find<OutsideVista>("OutsideVista");
        for (const char* weather : {"Rain", "RainNight"}) {
            // Each weather is filmed without and with heavy rain, from the room and from the
            // window. The return to the room at the end gives the next pass the same starting
            // view.
            for (const float heavy : {0.0f, 1.0f}) {
                outside.set_weather(weather, true);
                outside.set_heavy_rain(heavy);
                wait(10.0f);
                film.shoot();
                look_out();
                film.shoot();
                film.gameplay->inspection->return_to_room();
                wait(1.0f);
            }
        }
    }
    void watch() {
        film.lay_sheet(6, 6);
        auto& watch = *at.find<WindowWatch>("WindowWatch");
        watch.begin();
        // Unlike in fog(), these are pauses that add up: the pictures come 1, 3 and 10 seconds
        // after begin().
        for (const float later : {1.0f, 2.0f, 7.0f}) {
            wait(later);
            film.shoot(true);
        }
        // Read once, so both poses are set off from the same point even if the crow moves in
        // between.
        const Vec3 crow = film.gameplay->behavior->position();
        for (const Vec3 way : {Vec3{0.5f, -0.1f, 0.4f}, Vec3{-0.2f, 0.9f, 0.4f}}) {
            watch.set_pose(crow + way);
            wait(2.0f);
            film.shoot(true);
        }
        watch.end();
        wait(1.5f);
        film.shoot(true);
    }
    // All round the crow, as fingers turn it.
    void round() {
        film.lay_sheet(6, 12);
        at.find<WindowWatch>("WindowWatch")->begin();
        wait(9.0f);
        hand.press(0, {200, 700});
        hand.press(1, {700, 700});
        // Two fingers pinch: they start 500 apart and after eight steps of 25 each stand at 400
        // and 500, 100 apart.
        for (int i = 1; i <= 8; ++i) {
            const auto closer = static_cast<float>(i) * 25.0f;
            hand.move(0, {200 + closer, 700}, 2);
            hand.move(1, {700 - closer, 700}, 2);
        }
        hand.lift(0);
        hand.lift(1);
        // The picture comes before the swipe, so the first one shows the view as the pinch left
        // it.
        for (int turn = 0; turn < 12; ++turn) {
            film.shoot(true);
            hand.press(0, {750, 600});
            hand.move(0, {250, 600}, 10);
            hand.lift(0);
            wait(1.0f);
        }
    }
    void hangings() {
        film.lay_sheet(4, 4);
        film.shoot(true);
        film.gameplay->edit_mode->begin();
        wait(1.0f);
        // Both ends of the drag are world points, projected after edit mode has had a second to
        // begin, since the view may differ there.
        const Vec2 star = hand.on_screen({0.0f, 1.9f, -0.8f});
        hand.press(0, star);
        hand.move(0, hand.on_screen({-0.8f, 1.75f, -0.8f}));
        film.shoot(true);
        hand.move(0, hand.on_screen({-1.4f, 1.75f, -0.8f}));
        wait(0.6f);
        film.shoot(true);
        hand.lift(0);
        wait(0.7f);
        film.gameplay->edit_mode->end();
        wait(1.0f);
        film.shoot(true);
    }
};

}  // namespace

int main(int count, char** given) {
    const FilmWords words(count, given);
    const std::map<std::string, void (WindowFilm::*)()> all{
        {"sash", &WindowFilm::sash},     {"curtain", &WindowFilm::curtain},
        {"styles", &WindowFilm::styles}, {"fog", &WindowFilm::fog},
        {"frames", &WindowFilm::frames}, {"lens", &WindowFilm::lens},
        {"shop", &WindowFilm::shop},     {"rain", &WindowFilm::rain},
        {"watch", &WindowFilm::watch},   {"hangings", &WindowFilm::hangings},
        {"round", &WindowFilm::round}};
    // Exactly two plain words are needed, WHAT and the file. Anything else, or an unknown WHAT,
    // ends with exit code 1 before a room is built.
    const auto what = words.names.size() == 2 ? all.find(words.names[0]) : all.end();
    if (what == all.end())
        return 1;
    // The hour is cut to a whole number: 7.5 gives --clock=7:00.
    std::vector<std::string> switches{
        "--qa", "--weather=Sunny",
        format("--clock=%d:00", static_cast<int>(words.number("hour", 10)))};
    if (what->first == "fog")
        switches.emplace_back("--fog");
    if (what->first == "shop")
        switches.emplace_back("--economy");  // as players have it
    // The room is built directly inside `window`, without a move, so what `hand` and `at` refer to
    // stays in place.
    WindowFilm window{FilmRoom({.name = "at_window",
                                .width = static_cast<int>(words.number("width", 300)),
                                .height = static_cast<int>(words.number("height", 650)),
                                .switches = switches,
                                .units = words.number("units", 3)})};
    window.wait(2.0f);
    (window.*what->second)();
    return window.film.save(words.names[1]);
}
