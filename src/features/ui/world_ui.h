#pragma once

#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "features/ui/help/help_layer.h"
#include "features/ui/page.h"
#include "features/ui/question.h"
#include "features/ui/room_buttons.h"
#include "features/ui/room_hud.h"
#include "features/ui/room_menu.h"
#include "features/ui/toasts.h"
#include "platform/canvas/canvas_stage.h"
#include "room/touch.h"
#include "ui/sheet.h"

// All that lies over the room for the player to press: its buttons, the sheet with its pages, short
// messages and questions. While a page is open, touches do not reach the room.
class FreeViewButtons;
class RoomPhoto;
class Shutter;

class WorldUi final : public CanvasLayer, public RoomChrome {
public:
    static constexpr const char* NODE = "GameplayUI";

    explicit WorldUi(Household& gameplay);

    void offer(std::span<const PageRow> pages);

    // Refused while the crow speaks, then its button shakes, or a thing is being moved. `frame`: a
    // picture frame that waits for a photo.
    void open_panel(std::string_view id, std::string_view frame = {});
    void close_panel();
    void refresh_page();  // built anew, the list stays where it is
    // The open page shows another of its lists: deeper in (1) or back (-1).
    void turn_page(int way);

    void toast(std::string_view text) override { toasts_->toast(text); }
    void toast_now(std::string_view text) { toasts_->toast_now(text); }
    void ask(std::string_view question, std::function<void()> yes) {
        ask(Question::Words{.question = std::string(question)}, std::move(yes));
    }
    void ask(const Question::Words& words, std::function<void()> yes) {
        question_->ask(words, std::move(yes));
    }
    // A page of help, with further cards to leaf to; the same card again closes it.
    void open_help_pop(std::string_view card, const std::vector<std::string>& more = {}) {
        help_->open_page(card, more);
    }
    void open_help_bubble(std::string_view card, Button& anchor) {
        help_->open_bubble(card, anchor);
    }
    // By itself, the first time that somebody needs it.
    void help_once(std::string_view card, const std::vector<std::string>& more = {});
    template <typename Result>
    void show_result(const Result& result) {
        tell_result(result.ok, result.code);
    }

    void toggle_chrome() override;
    [[nodiscard]] bool chrome_put_away() const override { return !chrome_expanded; }
    void toggle_follow_bare() override { follow_bare_ = !follow_bare_; }

    // Whether the room's buttons may show at all: not before the player has met the crow.
    [[nodiscard]] bool world_hud_available() const;

    // What only its feature knows: that a quiet hour runs, that the room is being arranged.
    void tell(room_hud::Now what, bool on);
    [[nodiscard]] bool shows(room_hud::Piece piece) const { return room_hud::shows(piece, now_); }
    // From now on it comes and goes as the piece's row says.
    void show_by_rule(room_hud::Piece piece, Control& control);
    void add_to_menu(RoomMenu::Item item) { menu_->add_item(std::move(item)); }
    [[nodiscard]] bool menu_open() const { return menu_ && menu_->open(); }
    // A button of the lower edge is there once it has something to do.
    void set_room_button(RoomButtons::Place place, std::function<void()> pressed) {
        row_->set_action(place, std::move(pressed));
    }
    void greet(RoomButtons::Place place) { row_->greet(place, calm()); }
    void wobble(std::string_view id);  // the button refuses
    void end_view();  // back to the room, from wherever the camera went with the crow

    [[nodiscard]] std::string page_detail() const {
        return shown_ && !page.empty() ? shown_->detail() : "";
    }
    [[nodiscard]] Sheet& sheet() const { return *sheet_; }
    [[nodiscard]] RoomPhoto& photo() const { return *photo_; }
    [[nodiscard]] float shutter_top() const;  // points; -1 while there is none

    std::string page;          // the open one, or ""
    std::string frame_target;  // what `open_panel` was given with it
    int token = 0;             // of the lease that an open page holds
    ButtonsById buttons;       // all that have an id
    Control* hud = nullptr;    // what stands on the room itself
    bool chrome_expanded = true;

protected:
    void entered() override;
    void process(double dt) override;
    void unhandled_input(InputEvent& event) override;

private:
    class Shade;
    struct Shape {
        bool lies = false, low = false;
        bool operator==(const Shape&) const = default;
    };

    void build_panel();
    void lay_out();
    void build_page();
    [[nodiscard]] Control* focused_field() const;
    [[nodiscard]] Button* way_back() const;  // to the page's own first list, if it has left that
    void tell_result(bool ok, std::string_view code);
    [[nodiscard]] bool developers_may_enter() const;
    [[nodiscard]] Vec2 free_for_messages() const;  // the lower right corner of their place
    void build_hud();
    void build_view_buttons();
    void lay_out_hud();
    void spare_room();
    void place_planter_help();
    [[nodiscard]] unsigned look_about() const;
    [[nodiscard]] Shape shape() const;
    [[nodiscard]] bool calm() const;  // the player wants less motion

    Household& gameplay_;
    std::map<std::string, MakePage, std::less<>> offered_;
    std::unique_ptr<Page> shown_;  // stays as long as its controls do, also when it is closed

    Shade* shade_ = nullptr;
    Sheet* sheet_ = nullptr;
    Toasts* toasts_ = nullptr;
    Question* question_ = nullptr;
    RoomPhoto* photo_ = nullptr;
    Shutter* shutter_ = nullptr;
    FreeViewButtons* free_view_ = nullptr;
    HelpLayer* help_ = nullptr;
    Button* planter_help_ = nullptr;
    RoomMenu* menu_ = nullptr;
    RoomButtons* row_ = nullptr;
    RoomButton* end_ = nullptr;
    struct Shown {
        room_hud::Piece piece;
        Ref<Control> control;
        float seen = 0.0f;
    };
    std::vector<Shown> shown_by_rule_;
    unsigned told_ = 0, now_ = room_hud::COVERED;
    Control *gap_ = nullptr, *close_ = nullptr;  // of the sheet's head
    float keyboard_ = 0.0f;
    bool building_ = false;
    bool follow_bare_ = false;  // nothing lies over the view of the crow
    Shape shape_;
    std::shared_ptr<Tween> turning_;
};
