#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/base/json.h"
#include "platform/canvas/canvas_stage.h"
#include "room/touch.h"

class Button;
struct Household;
class PlayHub;
class StageHint;

// A small game with the crow. The hub makes a new one for each start and frees it at its end.
// Whatever takes the finger returns true.
class PlayGame : public Node {
public:
    PlayGame(Household& room, PlayHub& player) : gameplay(room), hub(player) {}

    virtual void begin(const Json& options) = 0;
    virtual void finish() = 0;  // takes away all that it brought
    virtual bool tap(Vec2 /*point*/) { return true; }
    virtual bool pointer_down(Vec2 /*point*/) { return true; }
    virtual void drag(Vec2 /*point*/) {}
    virtual void pointer_up(Vec2 /*point*/) {}
    virtual void step(float dt) = 0;
    [[nodiscard]] virtual bool finger_leads() const { return false; }

    bool done = false;

protected:
    Household& gameplay;
    PlayHub& hub;
};

// Runs one small game at a time: it lends the game the crow, the fingers and a line of words, and
// gives all of it back however the game ends.
class PlayHub final : public Node, public PlayTouch {
public:
    static constexpr const char* OWNER = "play";

    PlayHub() : Node("PlayHub") {}
    void bind(Household& gameplay);

    // "breathe", "find" or "light"; false when that cannot be now.
    bool start(std::string_view game, const Json& options) override;
    void stop() override;
    [[nodiscard]] bool active() const override { return game_ != nullptr; }
    [[nodiscard]] bool finger_leads() const override { return game_ && game_->finger_leads(); }
    bool tap(Vec2 point) override { return game_ && game_->tap(point); }
    bool pointer_down(Vec2 point) override { return game_ && game_->pointer_down(point); }
    void drag(Vec2 point) override;
    void pointer_up(Vec2 point) override;

    [[nodiscard]] const std::string& game_id() const { return game_id_; }
    [[nodiscard]] PlayGame* game() const { return game_; }

    // What would do good now, best first: an activity and its mode.
    using Suggestion = std::pair<std::string, std::string>;
    [[nodiscard]] std::vector<Suggestion> suggestions() const;
    [[nodiscard]] bool sunny() const;  // the sky, and the hour

    // For the games.
    void show_caption(std::string_view text, float seconds = 0.0f);  // 0: until the next one
    void say(std::string_view text, float seconds = 2.2f);           // over the crow's head
    void offer_button(std::string_view text, std::function<void()> action);
    void remember(const std::string& key);  // that it happened for the first time

    Signal<const std::string&> game_started, game_finished;

    bool first_light = false;  // developers play the light chase as it was at first

protected:
    void process(double dt) override;
    void unhandled_input(InputEvent& event) override;

private:
    void add_developer_buttons();
    void show_end_button(bool on);
    [[nodiscard]] bool page_open() const;
    void on_request(const std::string& request);
    void publish_suggestion();
    void take_button_away();
    void lay_out();

    Household* gameplay_ = nullptr;
    PlayGame* game_ = nullptr;
    std::string game_id_;
    bool brought_view_ = false;  // the player sat further off before
    CanvasLayer* layer_ = nullptr;
    StageHint* caption_ = nullptr;
    float caption_left_ = 0.0f;
    Ref<Button> button_;
    float facts_left_ = 0.0f;

    Ref<Button> end_;  // of the developers, while a game runs
};
