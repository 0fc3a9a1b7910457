#pragma once

#include <optional>
#include <string>
#include <vector>

#include "features/dialogue/speech_view.h"
#include "platform/canvas/button.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"
#include "platform/canvas/text_field.h"
#include "ui/draft.h"

namespace dialogue {
class ReplyBubble;
}

// The one overlay on which the crow's talk is shown: its line at the top, or small over its head
// when it only mutters, and the player's replies on paper at the bottom right.
class DialogueBubble final : public CanvasLayer, public dialogue::SpeechView {
public:
    DialogueBubble();

    void show_line(const Line& line) override;
    void show_choice(const std::vector<dialogue::Step::Option>& options, bool ambient) override;
    void show_input(const dialogue::Step& step) override;
    void show_input_error(const std::string& message) override;
    void hide_bubble(bool immediate = false) override;
    void set_closable(bool on) override { closable_ = on; }
    void set_hint_text(const std::string& text) override;
    [[nodiscard]] bool is_showing() const override { return showing_; }
    [[nodiscard]] Rect muttered() const override;
    [[nodiscard]] Rect beside_writing() const override;
    [[nodiscard]] bool is_typing() const { return typing_; }
    void finish_typing();

    // Where the line at the top ends on the screen; 0 while there is none.
    [[nodiscard]] float speech_bottom() const;

protected:
    void entered() override;
    void process(double dt) override;
    void input(InputEvent& event) override;

private:
    void build();
    void make_lines();
    void make_bottom();
    void make_field();
    void begin_view(bool ambient);
    void clear_controls();

    // The crow's line.
    [[nodiscard]] float speech_width() const;
    [[nodiscard]] bool crow_beside_field() const;
    [[nodiscard]] float usual_size() const;
    [[nodiscard]] dialogue::HeadPoint head() const;  // in the layer's unit
    void style_speech();
    void style_mutter();
    void place_speech();
    void place_mutter();
    void draw_tail(Canvas& canvas) const;
    void enter_speech();
    void enter_mutter(const std::string& tone);
    void tap(InputEvent& event);
    void go_on();
    [[nodiscard]] double stood_s() const { return clock_s_ - shown_at_s_; }
    [[nodiscard]] bool taps_on(Vec2 point) const;  // without having read the answers
    void tap_mutter(InputEvent& event);
    void type_on(double dt);
    void show_hint();

    // The player's part.
    dialogue::ReplyBubble& add_reply(const std::string& name, const std::string& text);
    void choose(dialogue::ReplyBubble& chosen, std::function<void()> then);
    void show_said(const std::string& text, float opacity);
    void fade_said();
    void clear_said();
    void skip_input();
    void open_field(bool from_replies);
    void place_way_back(float column);
    void keep_writing();
    void show_field_replies();
    void count_characters();
    void style_field(bool wrong);

    void fit_to_screen();
    void layout();
    void layout_said();

    Control* root_ = nullptr;
    Control* shade_ = nullptr;
    Control* catcher_ = nullptr;
    Label* speech_ = nullptr;
    Label* mutter_ = nullptr;
    Control* tail_ = nullptr;
    Control* edge_arrow_ = nullptr;
    Column* bottom_ = nullptr;
    Column* options_ = nullptr;
    Column* field_box_ = nullptr;
    Row* counter_row_ = nullptr;
    Label* counter_ = nullptr;
    Label* error_ = nullptr;
    Button* back_ = nullptr;
    TextField* field_ = nullptr;
    Button* submit_ = nullptr;
    Row* hint_ = nullptr;
    Label* hint_text_ = nullptr;
    Control* hint_arrow_ = nullptr;
    Panel* said_ = nullptr;
    Label* said_text_ = nullptr;
    Button* close_ = nullptr;
    std::shared_ptr<Tween> fade_;

    bool showing_ = false, ambient_ = false, closable_ = false;
    bool typing_ = false, choosing_ = false;
    bool thought_ = false;
    Line line_;
    Label* text_ = nullptr;  // the label that shows it
    float speech_top_ = 0.0f;
    double per_s_ = 0.0, typed_ = 0.0;
    double auto_s_ = 0.0, auto_passed_ = 0.0;
    double gone_on_s_ = -1.0;  // when the last line ended by itself, by `clock_s_`
    double shown_at_s_ = 0.0;  // the line, or the answers
    bool goes_on_ = false;     // somebody has tapped for it
    Vec2 tapped_at_;
    double tapped_s_ = -1.0;
    float hint_bob_ = 0.0f;
    double idle_s_ = 0.0, said_s_ = -1.0, clock_s_ = 0.0;
    std::string hint_words_ = "点一下继续";
    dialogue::Step step_;  // what the player is to write
    std::optional<Draft> written_;
};
