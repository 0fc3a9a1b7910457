/*
 * Shows the crow's talk and drives it through time. show_line picks one of two labels, styles and
 * places it, and resets the counters for typing and waiting; process then moves them frame by
 * frame and tells through auto_elapsed or continue_requested when to go on. Touches and keys come
 * in through input, tap and tap_mutter, which weigh them against a clock that runs only while the
 * bubble is up. Styling has to come before placing, since the places are worked out from the
 * measured text. hide_bubble ends the talk and clears the controls once its fade is over.
 */
#include "features/dialogue/dialogue_bubble.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "features/dialogue/reply_bubble.h"
#include "features/dialogue/speech_layout.h"
#include "platform/base/frame_step.h"
#include "platform/base/text.h"
#include "platform/tree/input_event.h"
#include "platform/tree/scene_tree.h"
#include "ui/tokens.h"

using dialogue::HeadPoint;

namespace {

constexpr float LEAFING_HEIGHT = 0.52f, LEAFING_HALF = 30.0f;  // a share of the screen; points
constexpr float LINE_IN_S = 0.15f, FADE_OUT_S = 0.35f, SHADE_S = 0.3f;
constexpr int SPEECH_ROWS = 3, MUTTER_ROWS = 2;
constexpr float CROW_BESIDE = 0.26f;  // of the width, where there is no room for it above a field
constexpr float CROSS = 48.0f;        // the way out, for a finger
constexpr float FULL_ROW = 10;        // characters that a row has room for on every screen
constexpr float MARGIN = 16, ABOVE_HEAD = 18;  // of a mutter
constexpr float CREST = 10;                    // of the crow, above its head
constexpr float ARROW_MARGIN = 22;             // where an arrow stands between it and the edge
constexpr double HINT_DELAY_S = 3.0, SAID_LINGER_S = 1.6;
constexpr double LEAST_S = 1.05;  // a line stands so long, however fast somebody taps
// A thumb that taps on where it lies answers only what it has had time to see.
constexpr double TAPS_ON_S = 3.0, READ_S = 1.0, QUICK_S = 0.6, SEEN_FOR_SURE_S = 2.5;
constexpr float SAME_PLACE_PT = 40.0f;

// Light letters with a dark edge read over any room.
void outline(Label& label, float size, float glow) {
    label.set_font(Tokens::bold_font());
    label.set_font_size(size);
    label.set_color(Tokens::SPEECH);
    label.set_outline(2, Tokens::SPEECH_OUTLINE);
    label.set_shadow(Tokens::SPEECH_OUTLINE.with_alpha(0.45f), {}, glow * 0.3f, glow * 0.5f);
}

// Signs that the font lacks, with the same dark edge as the letters.
void sign(Canvas& canvas, std::initializer_list<Vec2> points, float edge, float alpha = 1.0f) {
    // The stroke runs along the middle of its points and the fill then covers its inner half, so
    // twice the edge is drawn: an edge of 1.5 is a stroke of 3, of which 1.5 shows.
    canvas.polyline(points, 2.0f * edge, Tokens::SPEECH_OUTLINE.with_alpha(alpha), true);
    canvas.polygon(points, Tokens::SPEECH.with_alpha(alpha));
}

}  // namespace

DialogueBubble::DialogueBubble() : CanvasLayer(Tokens::LAYERS.dialogue, Unit::READING) {
    set_name("DialogueBubble");
}

void DialogueBubble::entered() {
    CanvasLayer::entered();
    // The controls are built once and kept, so entering the tree again finds them there.
    if (!root_)
        build();
    hear_input();
    tree()->resized.connect(this, [this] { fit_to_screen(); });
    hide_bubble(true);
}

// --- Building ---

void DialogueBubble::build() {
    root_ = &make<Control>("DialogueRoot");
    root_->set_pointer_mode(PointerMode::IGNORE);
    root_->fill_parent();
    auto theme = Tokens::make_theme(*this);
    theme->font = Tokens::bold_font();
    root_->set_theme(theme);

    shade_ = &root_->make<Control>("TopShade");
    shade_->set_pointer_mode(PointerMode::IGNORE);
    shade_->set_opacity(0.0f);
    shade_->on_draw = [this](Canvas& canvas) {
        canvas.gradient({{}, shade_->size()},
                        {{0.0f, BLACK.with_alpha(0.22f)}, {1.0f, BLACK.with_alpha(0.0f)}});
    };
    catcher_ = &root_->make<Control>("TapAnywhere");
    catcher_->fill_parent();
    catcher_->touched.connect(this, [this](InputEvent& event) { tap(event); });
    make_lines();
    make_bottom();

    said_ = &root_->make<Panel>("Said");
    said_->set_pointer_mode(PointerMode::IGNORE);
    said_->on_draw = [this](Canvas& canvas) {
        dialogue::draw_reply_tail(*said_, canvas, Tokens::PAPER);
    };
    said_text_ = &said_->make<Label>("Text");
    said_text_->set_align(Align::CENTER, Align::CENTER);
    said_text_->set_wrap(true);
    said_text_->set_color(Tokens::INK);

    close_ = &root_->make<Button>("Close", "×");
    close_->set_flat(true);
    close_->set_text_color(Tokens::SPEECH);
    close_->pressed.connect(this, [this] { close_requested.emit(); });
}

void DialogueBubble::make_lines() {
    const auto label = [&](const char* name, bool touchable) {
        Label& made = root_->make<Label>(name);
        made.set_align(Align::CENTER);
        // The speech lets touches through to the catcher behind it; only the mutter takes its own,
        // because the catcher is hidden during ambient talk.
        made.set_pointer_mode(touchable ? PointerMode::STOP : PointerMode::IGNORE);
        return &made;
    };
    speech_ = label("Speech", false);
    speech_->set_wrap(true);
    speech_->set_max_lines(SPEECH_ROWS);
    mutter_ = label("Mutter", true);
    mutter_->set_wrap(true);
    mutter_->set_max_lines(MUTTER_ROWS);
    mutter_->touched.connect(this, [this](InputEvent& event) { tap_mutter(event); });
    const auto drawn = [&](const char* name, std::function<void(Canvas&)> draw) {
        Control& made = root_->make<Control>(name);
        made.set_pointer_mode(PointerMode::IGNORE);
        // The pivot lies in the middle because place_mutter turns the tail and the arrow on the
        // spot.
        made.set_pivot({0.5f, 0.5f});
        made.on_draw = std::move(draw);
        return &made;
    };
    tail_ = drawn("Tail", [this](Canvas& canvas) { draw_tail(canvas); });
    edge_arrow_ = drawn("EdgeArrow", [this](Canvas& canvas) {
        const Vec2 s = edge_arrow_->size();
        sign(canvas,
             {{0.1f * s.x, 0.12f * s.y},
              {0.95f * s.x, 0.5f * s.y},
              {0.1f * s.x, 0.88f * s.y},
              {0.3f * s.x, 0.5f * s.y}},
             1.5f);
    });
    // text_ has to point at a label before the first line comes: a resize runs fit_to_screen, and
    // finish_typing uses it unchecked.
    text_ = speech_;
}

// Of a spoken line it points down at the crow; a thought rises in two bubbles.
void DialogueBubble::draw_tail(Canvas& canvas) const {
    const Vec2 s = tail_->size();
    if (!thought_)
        return sign(
            canvas,
            {{0.15f * s.x, 0.1f * s.y}, {0.85f * s.x, 0.1f * s.y}, {0.5f * s.x, 0.7f * s.y}}, 1.5f);
    // The larger bubble comes first and higher, the smaller one lower and nearer the crow. A tail
    // 20 wide gets radii of 4 and 2.6.
    for (const auto& [at, share] :
         {std::pair(Vec2{0.3f, 0.25f}, 0.2f), {Vec2{0.62f, 0.7f}, 0.13f}}) {
        const float radius = share * s.x;
        canvas.circle(at * s, radius + 1.2f, Tokens::SPEECH_OUTLINE.with_alpha(0.88f));
        canvas.circle(at * s, radius, Tokens::SPEECH.with_alpha(0.88f));
    }
}

// --- A line ---

void DialogueBubble::begin_view(bool ambient) {
    // A fade-out that still ran would end in the clean-up of hide_bubble and take the new view off
    // the screen.
    if (fade_)
        fade_->stop();
    fade_.reset();
    root_->set_visible(true);
    root_->set_opacity(1.0f);
    showing_ = true;
    ambient_ = ambient;
    // An ambient line leaves the room usable, so nothing may catch the taps beside it, and there
    // is no way out to offer.
    catcher_->set_visible(!ambient);
    close_->set_visible(!ambient && closable_);
    shade_->fade_to(ambient ? 0.0f : 1.0f, SHADE_S);
}

float DialogueBubble::speech_width() const {
    const Vec2 view = room();
    float width = std::min(0.86f * view.x, 720.0f);
    // The line is centred, so the wider of the two sides is taken off twice. Upright, a view 400
    // wide gives 344; from about 837 on, the limit of 720 holds.
    if (view.x > view.y) {  // the line then stands beside the way out
        const Sides insets = Tokens::safe_insets(*this);
        const float cross = Tokens::SPACE.xl / 2.0f + CROSS + std::max(insets.left, insets.right);
        width = std::min(width, view.x - 2.0f * cross);
    }
    return width;
}

float DialogueBubble::usual_size() const {
    // A narrow view shrinks the letters so that ten of them fit in a row: 280 wide gives a line of
    // 240.8 and so a size of about 24 instead of 27.
    return std::min(Tokens::regular(*this) ? 34.0f : 27.0f, speech_width() / FULL_ROW);
}

HeadPoint DialogueBubble::head() const {
    const auto seen = anchor_provider ? anchor_provider() : std::nullopt;
    // Without a provider, or when it knows no place, the middle of the room stands in for the
    // head.
    if (!seen)
        return {room() / 2.0f};
    return {from_screen(seen->point), seen->on_screen, seen->face / scale()};
}

void DialogueBubble::style_speech() {
    // Ambient goes before big and big before small. From a usual size of 27 they come to 21.6,
    // 35.1 and about 19.4, before fitting_size has its say.
    const float factor = line_.ambient ? 0.8f : line_.big ? 1.3f : line_.small ? 0.72f : 1.0f;
    const float width = speech_width();
    const float size =
        Tokens::pt_whole(*this, dialogue::fitting_size(line_.text, Tokens::bold_font(),
                                                       usual_size() * factor, width, SPEECH_ROWS));
    outline(*speech_, size, 12);
    if (line_.big)
        speech_->set_color(Tokens::GOLD);
    speech_->set_line_spacing(Tokens::pt_whole(*this, size * (line_.big ? 0.1f : 0.3f)));
    // The rows are balanced with the same rounded size that the label was given; with another one
    // they could break elsewhere than on the screen.
    speech_->set_text(dialogue::balanced(line_.text, Tokens::bold_font(), size, width));
}

void DialogueBubble::style_mutter() {
    thought_ = line_.tone == "think";
    const float size = usual_size() * (line_.tone == "shout" ? 1.0f : thought_ ? 0.72f : 0.82f);
    // A mutter stays narrow, at 12.5 times its letter size: a plain one at a usual size of 27 is
    // 22.1 high and at most about 277 wide, less if the room is smaller.
    const float width = std::min(size * 12.5f, room().x - 2 * MARGIN);
    const float fitting =
        dialogue::fitting_size(line_.text, Tokens::bold_font(), size, width, MUTTER_ROWS);
    outline(*mutter_, Tokens::pt_whole(*this, fitting), 10);
    // The tail and the arrow follow the size for the tone, not the fitted one, so a long text that
    // has to shrink leaves them as they are.
    tail_->set_size(Vec2{size, size} * 0.6f);
    edge_arrow_->set_size(Vec2{size, size} * 0.7f);
    mutter_->set_text(dialogue::balanced(line_.text, Tokens::bold_font(),
                                         Tokens::pt_whole(*this, fitting), width, MUTTER_ROWS));
    // Needs the final text and font. place_mutter reads this size in every frame and does not
    // measure again.
    mutter_->set_size(mutter_->natural_size(width));
}

// Replaces whatever was shown. The label is chosen and line_ stored before fit_to_screen, which
// reads both, and the letters are hidden only after the text has been set.
void DialogueBubble::show_line(const Line& line) {
    constexpr double MS = 1000.0;
    begin_view(line.ambient);
    clear_controls();
    if (said_->visible() && line.ambient)  // the room's buttons come back where it lies
        fade_said();
    else if (said_->visible() && said_s_ < 0.0)  // it answers the first line after it, not the next
        said_s_ = 0.0;

    // Without a place for the crow even an ambient line goes to the top, as there is no head to
    // hang it on.
    const bool anchored = line.ambient && anchor_provider && anchor_provider();
    text_ = anchored ? mutter_ : speech_;
    speech_->set_visible(!anchored);
    mutter_->set_visible(anchored);
    tail_->set_visible(anchored);
    edge_arrow_->set_visible(false);
    line_ = line;
    fit_to_screen();
    text_->show_characters(0);

    // An empty line counts as one character, so the speed never becomes zero. At 40 ms a
    // character, 30 characters take 1.2 s, which is 25 a second unless the limits step in.
    const int count = std::max(1, text_->character_count());
    const double typing_s = std::clamp(count * typing_ms_per_char / MS, typing_min_s, typing_max_s);
    per_s_ = count / typing_s;
    typed_ = 0.0;
    typing_ = true;
    auto_s_ = line.auto_s;
    auto_passed_ = idle_s_ = 0.0;
    shown_at_s_ = clock_s_;
    goes_on_ = false;

    if (anchored)
        enter_mutter(line.tone);
    else
        enter_speech();
}

void DialogueBubble::enter_speech() {
    speech_->set_opacity(0.0f);
    speech_->fade_to(1.0f, LINE_IN_S, Ease::cubic_out);
    if (reduce_motion)
        return;
    // The place of rest was set by fit_to_screen just before. The line starts 6 below it and rises
    // to it; with reduced motion only the fade is left.
    const Vec2 rest = speech_->position();
    constexpr float RISE = 6;
    speech_->tween()->run(LINE_IN_S, Ease::cubic_out, [this, rest](float t) {
        speech_->set_position(rest + Vec2{0.0f, RISE * (1.0f - t)});
    });
}

void DialogueBubble::enter_mutter(const std::string& tone) {
    place_mutter();
    mutter_->set_pivot({0.5f, 1.0f});
    // A shout that was cut short may have left another scale behind, and only a shout sets it
    // again.
    mutter_->set_scale(1.0f);
    mutter_->set_opacity(0.0f);
    mutter_->fade_to(tone == "think" ? 0.88f : 1.0f, LINE_IN_S, Ease::cubic_out);
    // It grows from 0.8 to full size out of its lower edge, where the tail is, and back_out
    // carries it a little past the end before it settles.
    if (tone == "shout" && !reduce_motion)
        mutter_->tween()->run(0.32f, Ease::back_out,
                              [this](float t) { mutter_->set_scale(0.8f + 0.2f * t); });
}

// Runs in every frame while the mutter is visible, so that it follows the crow. The layout is
// worked out inside the screen's insets, with the corner taken off the head first and added to the
// result.
void DialogueBubble::place_mutter() {
    const Sides insets = Tokens::safe_insets(*this);
    const Vec2 corner{insets.left, insets.top};
    HeadPoint near = head();
    near.point -= corner;
    // The mutter keeps above both the lower inset and the share `lowest` of the room: at 800 high,
    // an inset of 34 and a share of 0.7, it ends at 560 and not at 766.
    const float bottom = std::min(room().y - insets.bottom, room().y * lowest);
    const dialogue::MutterPlace place = dialogue::mutter_layout(
        {room().x - corner.x - insets.right, bottom - corner.y}, mutter_->size(), near,
        near.on_screen ? MARGIN : ARROW_MARGIN, ABOVE_HEAD);
    Vec2 position = place.position + corner;
    // At the edge it stays above the arrows that lead from one close-up to the next.
    const float half = LEAFING_HALF / reading_growth(*this);
    // The top of the band that the arrows take. At 800 high and no growth it runs from 386 to 446;
    // a pinned mutter 40 high at 400 would cross it and moves up to 346.
    const float arrows = room().y * LEAFING_HEIGHT - half;
    if (place.pinned && position.y < arrows + 2.0f * half &&
        position.y + mutter_->size().y > arrows)
        position.y = arrows - mutter_->size().y;
    mutter_->set_position(position);
    tail_->set_visible(!place.pinned);
    edge_arrow_->set_visible(place.pinned);
    // Below the crow, the tail sits on top of the words and is turned half round so that it still
    // points at the head.
    tail_->set_position(
        {place.tail_x + corner.x - tail_->size().x / 2.0f,
         place.below ? position.y - tail_->size().y - 2 : position.y + mutter_->size().y + 2});
    tail_->set_rotation(place.below ? std::numbers::pi_v<float> : 0.0f);
    // The arrow stands where the way to the crow leaves the words.
    constexpr float BESIDE = 10.0f;
    const Vec2 inner = mutter_->size() / 2.0f;
    // How far it is from the middle of the words to their edge in that direction. A box of 200 by
    // 40 and a way straight to the right give 100, so the arrow stands at 110. The 0.001 keeps a
    // level or upright way from dividing by zero.
    const float out = std::min(inner.x / std::max(std::abs(place.toward.x), 0.001f),
                               inner.y / std::max(std::abs(place.toward.y), 0.001f));
    edge_arrow_->set_position(position + inner + place.toward * (out + BESIDE) -
                              edge_arrow_->size() / 2.0f);
    edge_arrow_->set_rotation(std::atan2(place.toward.y, place.toward.x));
}

Rect DialogueBubble::muttered() const {
    return showing_ && text_ == mutter_ ? mutter_->screen_rect() : Rect{};
}

void DialogueBubble::finish_typing() {
    typing_ = false;
    // -1 shows the whole text, however far the typing had come.
    text_->show_characters(-1);
}

// Only a press counts. What it does depends on the state, tested in this order: with replies or a
// field open it is passed on, just after a line left by itself it only ends the typing, during
// typing it completes the line, and after that it asks for the next one.
void DialogueBubble::tap(InputEvent& event) {
    const auto finger = pointer_of(event);
    if (!finger || finger->phase != Pointer::Phase::PRESS || !showing_)
        return;
    if (options_->visible() || field_box_->visible()) {
        touched_beside.emit(finger->point);
        return;
    }
    if (clock_s_ < gone_on_s_ + LEAST_S) {
        finish_typing();  // it was meant for the line before, and costs this one no time
    } else if (typing_) {
        finish_typing();
        // A negative auto_after_tap_s leaves the waiting time as it was, and a line that does not
        // go on by itself is not made to.
        if (auto_after_tap_s >= 0.0 && auto_s_ > 0.0) {
            auto_s_ = auto_after_tap_s;
            auto_passed_ = 0.0;
        }
    } else {
        goes_on_ = true;
        go_on();
    }
}

// Whoever taps early does not have to tap again.
void DialogueBubble::go_on() {
    // A tap after 0.7 s is kept in goes_on_, and process asks again in each frame until the line
    // has stood 1.05 s, typing included.
    if (!goes_on_ || stood_s() < LEAST_S)
        return;
    // Cleared before the signal goes out, since a listener may show the next line at once.
    goes_on_ = false;
    hint_->set_visible(false);
    continue_requested.emit();
}

bool DialogueBubble::taps_on(Vec2 point) const {
    const bool same_place = distance(point, tapped_at_) < Tokens::pt(*this, SAME_PLACE_PT);
    const double since_s = clock_s_ - tapped_s_;
    // A press 1.2 s after the last one in the same place is held back while the answers have stood
    // less than 1 s; one 0.5 s after it, while they have stood less than 2.5 s. Anywhere else a
    // press counts at once.
    return same_place && ((since_s < TAPS_ON_S && stood_s() < READ_S) ||
                          (since_s < QUICK_S && stood_s() < SEEN_FOR_SURE_S));
}

void DialogueBubble::tap_mutter(InputEvent& event) {
    const auto finger = pointer_of(event);
    if (!finger || finger->phase != Pointer::Phase::PRESS || !showing_ || !ambient_)
        return;
    // With the waiting time at zero, process cannot report the same line a second time.
    auto_s_ = 0.0;
    auto_elapsed.emit();
}

void DialogueBubble::input(InputEvent& event) {
    if (const auto finger = pointer_of(event); finger && finger->phase == Pointer::Phase::PRESS) {
        // Has to be asked before the two fields below take this press, or it would be compared
        // with itself and always be in the same place.
        const bool unread = showing_ && options_->visible() && taps_on(finger->point);
        tapped_at_ = finger->point;
        tapped_s_ = clock_s_;
        if (unread)
            event.handled = true;
    }
    // At a desk Space and Enter read on, too.
    if (event.kind == InputEvent::Kind::key && event.pressed && !event.repeated &&
        (event.key == Key::space || event.key == Key::enter) && !event.handled && showing_ &&
        !ambient_ && !options_->visible() && !field_box_->visible()) {
        InputEvent touch{.kind = InputEvent::Kind::touch, .pressed = true};
        tap(touch);
        event.handled = true;
    }
    if (event.is_cancel() && !event.handled && showing_ && !ambient_ && closable_) {
        event.handled = true;
        close_requested.emit();
    }
}

// --- Over time ---

void DialogueBubble::process(double dt) {
    // While paused or hidden the clock stands still too, so stood_s counts only time in which the
    // line was up.
    if (!showing_ || paused)
        return;
    constexpr float LONGEST_SEEN_S = 0.5f;  // whoever reads does so no slower on a slow machine
    // The clock takes the raw dt under its own limit, so this has to come before dt is cut for
    // everything else.
    clock_s_ += frame_step(dt, LONGEST_SEEN_S);
    dt = frame_step(dt);
    if (mutter_->visible())
        place_mutter();
    if (said_s_ >= 0.0 && !typing_ && (said_s_ += dt) >= SAID_LINGER_S)
        fade_said();
    // Nothing below runs until the line is complete: the automatic wait and the idle time both
    // begin after the last letter.
    if (typing_)
        return type_on(dt);
    if (goes_on_)
        return go_on();
    if (auto_s_ > 0.0) {
        // A line at the top also has to have stood for LEAST_S, an ambient one does not. If the
        // wait is over too early it goes on counting, and the line leaves in the first frame that
        // meets both.
        if ((auto_passed_ += dt) >= auto_s_ && (ambient_ || stood_s() >= LEAST_S)) {
            auto_s_ = 0.0;
            // Lets tap recognise a touch that was aimed at the line which has just left.
            gone_on_s_ = clock_s_;
            auto_elapsed.emit();
        }
        return;
    }
    // Only a line that waits for the player gets here, so the hint never shows on one that goes on
    // by itself.
    idle_s_ += dt;
    if (!ambient_ && !options_->visible() && !field_box_->visible() && idle_s_ >= HINT_DELAY_S)
        show_hint();
    if (field_box_->visible()) {
        place_speech();  // the view goes up with the keyboard
        layout();
        keep_writing();
    }
}

void DialogueBubble::type_on(double dt) {
    // The fraction is carried along: at 25 a second a frame of 16 ms adds 0.4 of a letter, which
    // would be lost in a whole number.
    typed_ += dt * per_s_;
    if (typed_ >= text_->character_count())
        finish_typing();
    else
        text_->show_characters(static_cast<int>(typed_));
}

void DialogueBubble::show_hint() {
    constexpr double BOB_S = 1.6;
    if (!hint_->visible()) {
        hint_->set_visible(true);
        hint_->set_opacity(0.0f);
        hint_->fade_to(0.7f, 0.3f);
        // The hint takes room at the bottom, so the places are worked out anew when it appears,
        // but not in each frame of its bobbing.
        layout();
    }
    if (reduce_motion)
        return;
    const auto swing = static_cast<float>(std::sin(clock_s_ * 2.0 * std::numbers::pi / BOB_S));
    // Swings between -1 and 5, once in 1.6 s.
    hint_bob_ = 3 * swing + 2;
}

// --- Places ---

float DialogueBubble::speech_bottom() const {
    return showing_ && speech_->visible() ? speech_->screen_rect().end().y : 0.0f;
}

void DialogueBubble::fit_to_screen() {
    // Styling fixes font and text, place_speech measures them to find speech_top_, and layout
    // reads that; in another order the places would belong to the text before.
    if (text_ == mutter_)
        style_mutter();
    else
        style_speech();
    place_speech();
    layout();
}

// It gives way to the crow's face, as far as there is room above.
void DialogueBubble::place_speech() {
    const Vec2 view = room();
    const float inset = Tokens::safe_insets(*this).top;
    const float width = speech_width(), height = speech_->natural_size(width).y;
    speech_top_ = inset + (view.y > view.x ? 0.16f : 0.12f) * view.y;
    if (const HeadPoint crow = head(); crow.on_screen)
        speech_top_ =
            std::clamp(crow.point.y - CREST - height, inset + Tokens::SPACE.sm, speech_top_);
}

void DialogueBubble::layout() {
    if (!root_ || !tree())
        return;
    const Vec2 view = room();
    const Sides insets = Tokens::safe_insets(*this);
    const float side = Tokens::SPACE.xl;

    const float keyboard = field_box_->visible() ? Tokens::keyboard_height(*this) : 0.0f;
    // The keyboard already covers the lower inset, so the larger of the two counts and not their
    // sum.
    const float below = std::max(insets.bottom + side, keyboard + Tokens::SPACE.sm);
    // The margin is taken off here because `from` adds it again: the column may then begin at 0.26
    // of the width, after the left inset.
    const float for_crow = crow_beside_field() ? CROW_BESIDE * view.x - side : 0.0f;
    const float from = insets.left + side + for_crow, to = view.x - insets.right - side;
    const float column = std::min(to - from, field_box_->visible() ? 560.0f : 720.0f);
    const float width = speech_width(), height = speech_->natural_size(width).y;
    // A keyboard leaves a phone that lies down little room: the counter goes first, then the line.
    const float least = insets.top + Tokens::SPACE.xs;
    // Measures anew at each call, so its answer changes once the counter row is hidden.
    const auto fits = [&] {
        return view.y - below - bottom_->natural_size(column).y - height >= least;
    };
    place_way_back(column);
    const bool back_above = back_->visible() && back_->parent() == counter_row_;
    // Shown again first, so that the row counts in the measure and comes back when there is room.
    // It stays in any case if the way back stands in it.
    counter_row_->set_visible(true);
    if (field_box_->visible() && !fits())
        counter_row_->set_visible(back_above);
    speech_->set_visible(text_ == speech_ && (!field_box_->visible() || fits()));
    // Measured only now, because hiding the counter row changes the height.
    const float needed = bottom_->natural_size(column).y;
    const float bottom = view.y - below - needed;
    const float left = for_crow > 0.0f ? to - column : (view.x - column) / 2.0f;
    bottom_->set_rect({{left, bottom}, {column, needed}});

    // Above replies or a field the line may move up, but not down from its usual place. With the
    // bottom at 200 and a height of 120 it starts at 80. The inner max keeps the bounds of
    // std::clamp in order when speech_top_ lies above `least`.
    const float top = field_box_->visible() || options_->visible()
                          ? std::clamp(bottom - height, least, std::max(least, speech_top_))
                          : speech_top_;
    speech_->set_rect({{(view.x - width) / 2.0f, top}, {width, height}});
    shade_->set_rect({{}, {view.x, top + height + 0.1f * view.y}});

    const Vec2 cross = max(close_->natural_size(), Vec2{CROSS, CROSS});
    close_->set_font_size(28);
    close_->set_outline(1, Tokens::SPEECH_OUTLINE);
    const float cross_top = insets.top + side / 2.0f;
    // On the lowest screens four replies reach up to its corner: it makes room for them.
    const bool replies_there = options_->visible() && bottom < cross_top + cross.y;
    close_->set_rect(
        {{replies_there ? insets.left + side / 2.0f : view.x - insets.right - side / 2.0f - cross.x,
          cross_top},
         cross});
    layout_said();
}

void DialogueBubble::hide_bubble(bool immediate) {
    // The state changes at once, though the picture still fades: taps are ignored from here on and
    // is_showing is already false.
    showing_ = typing_ = false;
    auto_s_ = 0.0;
    field_->drop_focus();
    catcher_->set_visible(false);
    close_->set_visible(false);
    shade_->fade_to(0.0f, SHADE_S);
    if (fade_)
        fade_->stop();
    // The controls are cleared only at the end of the fade, so that they do not vanish from a
    // bubble that can still be seen.
    const auto away = [this] {
        clear_controls();
        clear_said();
        root_->set_visible(false);
    };
    if (immediate || !root_->visible())
        return away();
    fade_ = tween();
    fade_
        ->to(
            FADE_OUT_S, Ease::sine_in, 0.0f, [this] { return root_->opacity(); },
            [this](float opacity) { root_->set_opacity(opacity); })
        .call(away);
}
