/*
 * Runs at most one small game with the crow at a time and hands back what it borrowed. Developer
 * buttons, the director's requests and other callers all come through start(), which claims the
 * crow, makes the game and lets it begin. process() then steps it until it sets `done`, and stop()
 * clears up in one place, whoever calls it. The same process() runs the caption's countdown and
 * publishes what would do good now. bind() has to come first, because start() and the helpers use
 * gameplay_ without a check.
 */
#include "features/play/play_hub.h"

#include <algorithm>

#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_touch.h"
#include "features/crow/neighbours.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/play/breathe_game.h"
#include "features/play/find_game.h"
#include "features/play/hidden_peanut.h"
#include "features/play/lamp_chase.h"
#include "features/play/light_chase.h"
#include "features/play/peanut_search.h"
#include "features/talk_scenes/room_director.h"
#include "features/talk_scenes/stage_hint.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "platform/base/frame_step.h"
#include "platform/canvas/button.h"
#include "platform/device/clock.h"
#include "platform/tree/scene_tree.h"
#include "sky/outside_weather.h"
#include "sky/weather.h"
#include "ui/dev_tools.h"
#include "ui/tokens.h"

namespace {

constexpr int LAYER = 5;
constexpr float FACTS_EVERY_S = 2.0f;
constexpr float BUTTON_ABOVE = 96.0f;  // points from the lower edge
constexpr std::string_view REQUEST = "play_", BREATHE = "breathe_";

constexpr std::pair<const char*, const char*> BREATHING[]{
    {"calm", "慢慢呼吸"}, {"box", "方块呼吸"}, {"sigh", "叹一口气"}, {"scrunch", "缩紧再放松"}};

// An unknown id gives nullptr, which start() turns into false before it has touched the crow or
// the view.
std::unique_ptr<PlayGame> make_game(std::string_view id, Household& gameplay, PlayHub& hub) {
    if (id == "breathe")
        return std::make_unique<BreatheGame>(gameplay, hub);
    if (id == "find")
        return std::make_unique<FindGame>(gameplay, hub);
    if (id == "light")
        return std::make_unique<LightChase>(gameplay, hub);
    if (id == "peanut")
        return std::make_unique<PeanutSearch>(gameplay, hub);
    return nullptr;
}

}  // namespace

void PlayHub::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    gameplay.interactions->play = this;
    layer_ = &make<CanvasLayer>("PlayHubUI", LAYER, CanvasLayer::Unit::POINTS);
    caption_ = &add(std::make_unique<StageHint>());
    tree()->resized.connect(this, &PlayHub::lay_out);
    if (gameplay.director) {
        gameplay.director->request_made.connect(this, &PlayHub::on_request);
        if (const auto* of_talks = gameplay.director->find<StageHint>("StageHint"))
            caption_->crow = of_talks->crow;
    }
    if (gameplay.director && gameplay.behavior)
        make<HiddenPeanut>("HiddenPeanut").bind(gameplay, *this);
    hear_unhandled_input();
    add_developer_buttons();
}

void PlayHub::add_developer_buttons() {
    // The button's action keeps `game` and `mode` as mere pointers into the caller's text, so pass
    // literals or other text that lives as long as the program.
    const auto offer = [this](const std::string& title, int order, std::string_view game,
                              const char* mode = "") {
        const auto play = [this, game, mode] {
            DevTools::close_panel();
            // A running tea time blocks these buttons here, because start() does not ask about it.
            const auto* tea = gameplay_->modules->find<TeaHost>("TeaTime");
            if (!tea || !tea->active())
                start(game, *mode ? Json::object({{"mode", mode}}) : Json());
        };
        DevTools::register_button(this, title, play, order);
    };
    offer("找一找", 300, "find");
    offer("追光", 301, "light");
    constexpr const char *NEW = "追光·新版", *OLD = "追光·旧版";
    // The action is made before its button exists, so both share this holder, which is filled once
    // the button is registered. The label names the version that start() will now use, not the one
    // that a press would bring.
    const auto title = std::make_shared<Ref<Button>>();
    const auto change = [this, title] {
        first_light = !first_light;
        if (*title)
            (*title)->set_text(first_light ? OLD : NEW);
    };
    *title = DevTools::register_button(this, NEW, change, 301);
    for (const auto& [mode, name] : BREATHING)
        offer(std::string("呼吸·") + name, 302, "breathe", mode);
}

// Bottom left, out of the players' way.
void PlayHub::show_end_button(bool on) {
    // end_ is emptied before the old button is freed, so lay_out() can't reach one that is on its
    // way out.
    if (end_)
        std::exchange(end_, {})->free_later();
    if (!on || !DevTools::shown())
        return;
    end_ = &layer_->make<Button>("End", "结束");
    end_->pressed.connect(this, &PlayHub::stop);
    lay_out();
}

// ---- a game

bool PlayHub::start(std::string_view game, const Json& options) {
    // All refusals come before the crow is claimed, so a start that returns false leaves nothing
    // to undo.
    if (game_ || gameplay_->interactions->focusing() ||
        (gameplay_->interactions->carry && gameplay_->interactions->carry->active()))
        return false;
    std::unique_ptr<PlayGame> made = game == "light" && first_light
                                         ? std::make_unique<LampChase>(*gameplay_, *this)
                                         : make_game(game, *gameplay_, *this);
    if (!made)
        return false;
    if (CrowBehavior* crow = gameplay_->behavior) {
        // The claim is made under OWNER, and stop() releases it by the same name.
        if (crow->is_sleeping())
            crow->wake();
        crow->claim(OWNER, CrowBehavior::PRIORITY_PLAY, CrowBehavior::Kind::STAGED, true);
        crow->notice_user();
    }
    const CrowCamera* view = gameplay_->interactions->camera.get();
    // Noted before begin(), since the game may bring the view to the crow itself. stop() leaves
    // the crow's side only if the player was not already there.
    brought_view_ = view && !view->following();
    game_id_ = game;
    made->set_name("Play_" + game_id_);
    // game_ is set before begin(), so active() and game() already answer for the new game while it
    // sets itself up.
    game_ = &add(std::move(made));
    game_->begin(options);
    const std::string& mode = options["mode"].to_text();
    // The mode is part of the key: "light" without one is kept as first_play_light, "breathe" with
    // "box" as first_play_breathe_box.
    remember("first_play_" + game_id_ + (mode.empty() ? "" : "_" + mode));
    show_end_button(true);
    game_started.emit(game_id_);
    return true;
}

void PlayHub::stop() {
    if (!game_)
        return;
    // Both fields are emptied before finish(), so a stop() that comes from inside it returns at
    // once. The id is kept aside for game_finished, which goes out last, when a listener can
    // already start another game.
    const std::string ended = std::exchange(game_id_, {});
    PlayGame* const game = std::exchange(game_, nullptr);
    game->finish();
    game->free_later();
    if (CrowBehavior* crow = gameplay_->behavior) {
        crow->release(OWNER);
        // Breathing is put back to normal whatever the game did with it, so a game that is broken
        // off can't leave the crow breathing slowly or not at all.
        crow->animator->set_breath_rate(1.0f);
        crow->animator->set_breathing(true);
    }
    CrowCamera* view = gameplay_->interactions->camera.get();
    // A talk may still have the view, and would only afterwards sit down beside the crow.
    if (brought_view_ && view && !gameplay_->interactions->focusing())
        view->exit_follow();
    show_caption("");
    take_button_away();
    show_end_button(false);
    game_finished.emit(ended);
}

void PlayHub::drag(Vec2 point) {
    if (game_)
        game_->drag(point);
}

void PlayHub::pointer_up(Vec2 point) {
    if (game_)
        game_->pointer_up(point);
}

bool PlayHub::page_open() const {
    return gameplay_->ui && !gameplay_->ui->page.empty();
}

void PlayHub::process(double dt) {
    if (!gameplay_)
        return;
    const float step = frame_step(dt);
    // The countdown begins at zero, so the first frame after bind() publishes at once. It is set
    // afresh rather than added to, so one long frame leads to one suggestion, not several.
    facts_left_ -= step;
    if (facts_left_ <= 0.0f) {
        facts_left_ = FACTS_EVERY_S;
        publish_suggestion();
    }
    // A caption shown with 0 seconds fails the first test and stays. One with 0.01 s left and a
    // step of 0.016 s falls below zero and is cleared in this frame.
    if (caption_left_ > 0.0f && (caption_left_ -= step) <= 0.0f)
        show_caption("");
    // A page of the player's own does not stop it; whatever else covers the room does.
    if (!game_ || !(page_open() || InputCoordinator::room_is_free(*gameplay_->world)))
        return;
    const CrowBehavior* crow = gameplay_->behavior;
    if (crow && crow->nest && !crow->nest->prepare_to_leave())
        return;  // it gets up first
    game_->step(step);
    // step() may itself lead to stop(), which empties game_, so it is tested again before `done`
    // is read.
    if (game_ && game_->done)
        stop();
}

void PlayHub::unhandled_input(InputEvent& event) {
    if (game_ && event.is_cancel() && !page_open()) {  // what lies on top goes first
        event.handled = true;
        stop();
    }
}

// ---- what would do good

bool PlayHub::sunny() const {
    const auto* sky = gameplay_->world->find<OutsideWeather>("OutsideVista");
    const int hour = date_time(Clock::unix_time(), Clock::zone_minutes()).hour;
    // Without a sky the weather counts as clear. The hours run from 7:00 to 17:59.
    return (!sky || sky->weather() == Weather::CLEAR_SKY) && hour >= 7 && hour < 18;
}

// Mood goes before the hour, and the hour before rain: "good" at 22:00 on a dry night gives
// breathe/box, while no mood at that hour gives breathe/scrunch. Each branch returns at least one
// entry, and the callers rely on that when they take front().
std::vector<PlayHub::Suggestion> PlayHub::suggestions() const {
    const auto* director = gameplay_->director;
    const std::string mood =
        director ? director->runner->session_memory["mood"].to_text() : std::string();
    const auto* sky = gameplay_->world->find<OutsideWeather>("OutsideVista");
    const bool sun = sunny();
    const int hour = date_time(Clock::unix_time(), Clock::zone_minutes()).hour;
    const Suggestion relax{"relax", ""}, calm{"breathe", "calm"};
    if (mood == "low" || mood == "tired")
        return sun ? std::vector{relax, calm} : std::vector{calm, relax};
    if (mood == "good")
        return {sun ? relax : Suggestion{"breathe", "box"}};
    if (hour >= 21)
        return {{"breathe", "scrunch"}};
    if (sky && row_of(sky->weather()).rain > 0.0f)
        return {calm};
    return {sun ? relax : calm};
}

void PlayHub::publish_suggestion() {
    if (!gameplay_->director)
        return;
    const auto [activity, mode] = suggestions().front();
    gameplay_->director->objects.set("play_suggest", activity);
    gameplay_->director->objects.set("play_suggest_mode", mode);
}

void PlayHub::on_request(const std::string& request) {
    if (!request.starts_with(REQUEST))
        return;
    // "play_breathe_box" becomes "breathe_box" and starts "breathe" in mode "box"; "play_find"
    // becomes "find". "play_clap" also gets this far, but no game has that id, so start() refuses
    // it and PlayTogether answers it instead.
    std::string id = request.substr(REQUEST.size());
    if (id == "suggested") {
        const auto [activity, mode] = suggestions().front();
        if (activity == "relax") {
            // "relax" is no game of the hub: the quiet hour takes it, and start() is not called.
            if (QuietHour* hour = gameplay_->interactions->quiet_hour.get())
                hour->request(activity);
            return;
        }
        id = activity + (mode.empty() ? "" : "_" + mode);
    }
    if (id.starts_with(BREATHE))
        start("breathe", Json::object({{"mode", id.substr(BREATHE.size())}}));
    else
        defer([this, id] { start(id, {}); });
}

// ---- for the games

void PlayHub::show_caption(std::string_view text, float seconds) {
    // Every caption sets the countdown anew, so time left over from an earlier one can't clear a
    // later one that should stay.
    caption_left_ = seconds;
    caption_->show(text);
}

void PlayHub::lay_out() {
    const Vec2 screen = layer_->room();
    if (end_)
        end_->set_rect({{16.0f, screen.y - 56.0f}, {84.0f, 40.0f}});
    if (!button_)
        return;
    // The text gets 16 points on either side, but the button is at least 84 by 44. A text 100 wide
    // makes it 132 wide, and on a screen of 400 its left edge lies at 134.
    const Vec2 size = max(button_->natural_size() + Vec2{32.0f, 0.0f}, Vec2{84.0f, 44.0f});
    button_->set_rect({{(screen.x - size.x) / 2.0f, screen.y - BUTTON_ABOVE - size.y}, size});
}

void PlayHub::say(std::string_view text, float seconds) {
    CrowTouch* const crow = gameplay_->interactions->touch;
    if (!crow)
        return;
    for (Node* earlier : crow->find_all_below("Word*"))
        earlier->free_later();  // both would stand in one place
    crow->float_text(text, 20.0f, seconds, 0.32f);
}

void PlayHub::offer_button(std::string_view text, std::function<void()> action) {
    take_button_away();
    auto& button = layer_->make<Button>("Offer", text);
    button.set_font_size(16.0f);
    button.set_style(StyleBox{.fill = Tokens::MENU_BG}.set_radius(22.0f));
    button.set_text_color(Tokens::PANEL_INK);
    button_ = &button;
    lay_out();
    // The button goes before the action runs, so an action that offers the next button doesn't
    // lose it again. free_later() matters here, because the button is still sending its own
    // signal.
    button.pressed.connect(this, [this, action = std::move(action)] {
        take_button_away();
        action();
    });
}

void PlayHub::take_button_away() {
    if (button_)
        std::exchange(button_, {})->free_later();
}

void PlayHub::remember(const std::string& key) {
    // The first time stays: a key that is already there returns before anything is written.
    Json events = gameplay_->session->section("events");
    if (events.contains(key))
        return;
    events.set(key, Json::object({{"at", gameplay_->session->clock.now_unix()}}));
    gameplay_->session->commit_sections({{"events", std::move(events)}});
}
