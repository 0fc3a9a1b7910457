// The player's part of the speech bubble: replies to choose from, and a line to write.

#include <algorithm>
#include <array>
#include <cmath>

#include "features/dialogue/dialogue_bubble.h"
#include "features/dialogue/reply_bubble.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/system_info.h"
#include "platform/tree/scene_tree.h"
#include "ui/tokens.h"

using dialogue::ReplyBubble;
using dialogue::Step;

namespace {

constexpr float SMALL = 350;  // a view's shorter side, as large as the player reads
constexpr float ECHO_S = 0.55f;
constexpr float SEEN_S = 0.12f;  // after it has come in
constexpr const char* WRITE_DEFAULT = "告诉你";
constexpr std::array LEANS{0.0f, -0.06f, 0.04f};  // each reply lies a little differently

}  // namespace

void DialogueBubble::make_bottom() {
    bottom_ = &root_->make<Column>("Bottom");
    // The containers let pointers pass, so the empty space between the replies takes no taps.
    bottom_->set_pointer_mode(PointerMode::IGNORE);
    options_ = &bottom_->make<Column>("Options");
    options_->set_pointer_mode(PointerMode::IGNORE);
    make_field();

    hint_ = &bottom_->make<Row>("Hint");
    hint_->set_pointer_mode(PointerMode::IGNORE);
    hint_->set_align(Align::CENTER);
    hint_->set_gap(6);
    // Uses the stored words, because set_hint_text() may have been called before this label
    // existed.
    hint_text_ = &hint_->make<Label>("Words", hint_words_);
    hint_text_->set_pointer_mode(PointerMode::IGNORE);
    hint_text_->set_font_size(Tokens::regular(*this) ? 15 : 13);
    hint_text_->set_color(Tokens::SPEECH);
    hint_text_->set_outline(1, Tokens::SPEECH_OUTLINE);
    hint_arrow_ = &hint_->make<Control>("Arrow");
    hint_arrow_->set_pointer_mode(PointerMode::IGNORE);
    hint_arrow_->set_min_size({10, 10});
    hint_arrow_->set_fit(Fit::CENTER, Fit::CENTER);
    hint_arrow_->on_draw = [this](Canvas& canvas) {
        const float w = hint_arrow_->size().x, y = hint_bob_;
        // A triangle that points down: 10 wide, it is 6 high, and hint_bob_ shifts it as a whole.
        const auto corners = {Vec2{0.0f, y}, Vec2{w, y}, Vec2{0.5f * w, y + 0.6f * w}};
        canvas.polyline(corners, 2, Tokens::SPEECH_OUTLINE, true);
        canvas.polygon(corners, Tokens::SPEECH);
    };
}

void DialogueBubble::make_field() {
    field_box_ = &bottom_->make<Column>("Input");
    field_box_->set_gap(Tokens::SPACE.sm);
    const float small = Tokens::regular(*this) ? 15 : 13;
    counter_row_ = &field_box_->make<Row>("CounterRow");
    counter_ = &counter_row_->make<Label>("Counter");
    counter_->set_align(Align::END);
    counter_->set_stretch(1, 0);
    counter_->set_fit(Fit::FILL, Fit::END);
    counter_->set_font_size(small);
    error_ = &field_box_->make<Label>("Error");
    error_->set_align(Align::CENTER);
    error_->set_font_size(small);
    error_->set_color(Tokens::BERRY);
    for (Label* words : {counter_, error_})  // on wood and cloth alike
        words->set_outline(2, Tokens::PAPER);

    const float height = Tokens::regular(*this) ? 56 : 52, text = Tokens::regular(*this) ? 20 : 18;
    Row& row = field_box_->make<Row>("EntryRow");
    row.set_gap(Tokens::SPACE.sm);
    back_ = &row.make<Button>("InputBack", "‹");
    Tokens::make_white_button(*this, *back_, 26, height);
    back_->set_min_size({height, height});
    back_->pressed.connect(this, [this] {
        // The focus goes first, while the field is still shown; show_field_replies() then hides
        // the whole box.
        field_->drop_focus();
        show_field_replies();
    });
    field_ = &row.make<TextField>("NameInput");
    field_->set_align(Align::CENTER);
    field_->set_stretch(1.0f, 0.0f);
    field_->set_min_size({0.0f, height});
    field_->set_font_size(Tokens::regular(*this) ? 19 : 17);
    field_->set_text_color(Tokens::INK);
    field_->set_placeholder_color(Tokens::INK_FAINT);
    field_->set_caret_color(Tokens::AMBER);
    // Typing takes back an error: message, border and counter are brought up to date together.
    field_->changed.connect(this, [this](const std::string&) {
        error_->set_visible(false);
        style_field(false);
        count_characters();
    });
    // The border depends on the focus too, so it is drawn anew; the visible error label tells
    // whether it stays marked as wrong.
    field_->focus_changed.connect(this, [this](bool) { style_field(error_->visible()); });
    // Shared by the field's own submit and the button, so both keep the draft before the text goes
    // out.
    const auto submit = [this] {
        if (written_)
            written_->keep();  // until the talk ends, and with that is saved
        input_submitted.emit(field_->text());
    };
    field_->submitted.connect(this, [submit](const std::string&) { submit(); });
    submit_ = &row.make<Button>("Submit");
    Tokens::make_white_button(*this, *submit_, text, height);
    submit_->set_min_size({110, height});
    submit_->pressed.connect(this, submit);
}

void DialogueBubble::clear_controls() {
    options_->free_children();
    options_->set_visible(false);
    field_box_->set_visible(false);
    hint_->set_visible(false);
    // Lifts the lock that choose() and skip_input() set; without this no later reply could be
    // chosen.
    choosing_ = goes_on_ = false;
    idle_s_ = 0.0;
    shown_at_s_ = clock_s_;
}

void DialogueBubble::set_hint_text(const std::string& text) {
    hint_words_ = text;
    if (hint_text_)
        hint_text_->set_text(text);
}

// --- Replies ---

ReplyBubble& DialogueBubble::add_reply(const std::string& name, const std::string& text) {
    // Rows that clear_controls() has just freed may still be among the children. Counting them
    // would give new replies the wrong lean and a longer wait.
    const auto place = static_cast<std::size_t>(
        std::ranges::count_if(options_->children(), [](const auto& row) { return !row->freed(); }));
    const float lean = LEANS[place % LEANS.size()];
    auto& row = options_->make<Margin>("Row");
    row.set_pointer_mode(PointerMode::IGNORE);
    row.set_fit(Fit::END, Fit::START);
    // Moves the reply in from the right edge by its lean: 9.6, 0 and 16 for the three values in
    // LEANS.
    const float aside = 160 * (lean + 0.06f);
    row.set_sides({0.0f, 0.0f, aside, 10});
    auto& reply = row.make<ReplyBubble>(name, text);
    // On a small phone, or with large text, the room comes from between them, not from the crow's.
    const bool tight = std::min(room().x, room().y) < SMALL;
    // `aside` is taken off the width as well, so a reply that is moved in does not become too
    // wide.
    reply.dress(room().x - 2.0f * Tokens::SPACE.xl - aside,
                tight ? ReplyBubble::Fold::FLAT : ReplyBubble::Fold::USUAL);
    options_->set_gap(tight ? 0 : Tokens::SPACE.md);
    reply.set_pivot({0.5f, 0.5f});
    // In degrees the leans come to 0, -1.2 and 0.8.
    if (!reduce_motion)
        reply.set_rotation(radians(lean * 20.0f));
    reply.set_opacity(0.0f);
    // It comes up where the thumb taps on, and takes no tap before it can have been seen.
    reply.set_pointer_mode(PointerMode::IGNORE);
    // Replies come in one after another. The third waits 0.12 s, fades in for 0.18 s and rests
    // 0.12 s, so it can be pressed after 0.42 s.
    reply.tween()
        ->wait(0.06f * static_cast<float>(place))
        .run(0.18f, Ease::linear, [&reply](float t) { reply.set_opacity(t); })
        .wait(SEEN_S)
        .call([&reply] { reply.set_pointer_mode(PointerMode::STOP); });
    return reply;
}

void DialogueBubble::show_choice(const std::vector<Step::Option>& options, bool ambient) {
    begin_view(ambient);
    mutter_->set_visible(false);
    tail_->set_visible(false);
    edge_arrow_->set_visible(false);
    finish_typing();
    // The old replies must go before new ones are added; the container stays hidden until all of
    // them are in.
    clear_controls();
    clear_said();
    auto_s_ = 0.0;
    for (const Step::Option& option : options) {
        ReplyBubble& reply = add_reply("Option_" + option.id, option.text);
        // The id is copied, because the press comes long after this call and the options belong to
        // the caller.
        reply.pressed.connect(this, [this, &reply, id = option.id] {
            choose(reply, [this, id] { option_chosen.emit(id); });
        });
    }
    options_->set_visible(true);
    layout();
}

void DialogueBubble::choose(ReplyBubble& chosen, std::function<void()> then) {
    // The first choice wins: a second press, on this reply or another, ends here until
    // clear_controls() resets the flag.
    if (std::exchange(choosing_, true))
        return;
    root_->settle();
    for (const auto& row : options_->children()) {
        auto* reply = row->first_below<ReplyBubble>();
        if (!reply)
            continue;
        reply->set_pointer_mode(PointerMode::IGNORE);
        // The reply's own tween may still be writing its opacity; fading the row does not compete
        // with it.
        if (reply != &chosen)  // by its row, because it may still be on its way in
            as<Control>(row.get())->fade_to(0.0f, 0.18f);
    }
    const std::string text = chosen.text();
    if (reduce_motion) {
        chosen.set_opacity(0.0f);
        show_said(text, 1.0f);
        after(0.12, then);
        return;
    }
    // It flies to where it stays for a while, as what the player said.
    show_said(text, 0.0f);
    // Out of its row and under root_, the reply no longer goes when the options are cleared, and
    // its position can be compared with that of said_.
    chosen.move_in_place(*root_);
    const Vec2 from = chosen.position();
    const Rect echo = said_->rect();
    // Right edges and vertical centres meet: for an echo that ends at x 900 with its centre at y
    // 600, a reply of 200 by 60 goes to (700, 570).
    const Vec2 to{echo.end().x - chosen.size().x, echo.center().y - chosen.size().y / 2.0f};
    const float turned = chosen.rotation();
    // On the way the reply straightens and grows to 1.04, reached at half of the eased way. Then
    // 0.1 s of cross-fade hands over to said_, and `then` runs last, 0.54 s after the start.
    chosen.tween()
        ->run(0.8f * ECHO_S, Ease::cubic_in_out,
              [&chosen, from, to, turned](float t) {
                  chosen.set_position(lerp(from, to, t));
                  chosen.set_rotation(turned * (1.0f - t));
                  chosen.set_scale(1.0f + 0.04f * std::min(1.0f, 2.0f * t));
              })
        .run(0.1f, Ease::linear,
             [this, &chosen](float t) {
                 chosen.set_opacity(1.0f - t);
                 said_->set_opacity(t);
             })
        .call([&chosen, then] {
            chosen.free_later();
            then();
        });
}

void DialogueBubble::show_said(const std::string& text, float opacity) {
    said_text_->set_text(text);
    said_text_->set_font_size(dialogue::reply_font_size(*this));
    said_->set_style(dialogue::reply_paper());
    // Must come before layout_said(), which does nothing while the line is hidden.
    said_->set_visible(true);
    said_->set_opacity(opacity);
    said_s_ = -1.0;
    layout_said();
}

void DialogueBubble::fade_said() {
    said_s_ = -1.0;
    // Hidden for good only at the end of the fade, since hiding it now would cut the fade short.
    said_->fade_to(0.0f, Tokens::MOTION.hud)->call([this] { clear_said(); });
}

void DialogueBubble::clear_said() {
    said_->set_visible(false);
    said_s_ = -1.0;
}

void DialogueBubble::layout_said() {
    if (!said_->visible())
        return;
    const Vec2 view = room();
    const Sides insets = Tokens::safe_insets(*this);
    // In a view 800 wide the limit is 480: a line of 300 gets 346 with its margins, one of 600
    // gets 480 and has to wrap.
    const float widest = std::min(0.6f * view.x, 520.0f);
    const float width = std::min(said_text_->one_line_width() + 46, widest);
    const Vec2 size{width, std::max(said_->natural_size(width).y, 56.0f)};
    // The lower right corner is fixed, so a longer text grows to the left and upwards.
    const Vec2 corner{view.x - insets.right - 1.5f * Tokens::SPACE.xl,
                      view.y - insets.bottom - 1.3f * Tokens::SPACE.xl};
    said_->set_rect({corner - size, size});
}

// --- Writing ---

// Large text leaves the way back no room beside the line: then it stands above.
void DialogueBubble::place_way_back(float column) {
    // Reached through the submit button, which stays in the entry row, while the way back moves
    // between the two rows.
    Control& row = *submit_->parent_control();
    const float gaps = 2 * Tokens::SPACE.sm;
    // Natural widths are compared, not laid-out ones, so the answer does not depend on where the
    // button stands now.
    const bool fits =
        back_->natural_size().x + field_->natural_size().x + submit_->natural_size().x + gaps <=
        column;
    Control& place = fits ? row : *counter_row_;
    if (back_->parent() == &place)
        return;
    back_->move_to(place);
    // First in either row, so that it stays to the left of the counter or the field.
    place.move_child(*back_, 0);
}

void DialogueBubble::show_input(const Step& step) {
    begin_view(false);
    mutter_->set_visible(false);
    tail_->set_visible(false);
    edge_arrow_->set_visible(false);
    finish_typing();
    clear_said();
    auto_s_ = 0.0;
    // Kept as a copy: the replies, the field, the counter and the skip all read it after this call
    // has returned.
    step_ = step;
    clear_controls();
    // Without a skip text there is nothing to choose between, so the field opens at once and has
    // no way back.
    if (step.skip.empty())
        open_field(false);
    else
        show_field_replies();
}

void DialogueBubble::show_field_replies() {
    clear_controls();
    ReplyBubble& write = add_reply("InputWrite", step_.type.empty() ? WRITE_DEFAULT : step_.type);
    // Goes past choose(): this reply is not something the player said, so it leaves no echo and
    // open_field() clears it away.
    write.pressed.connect(this, [this] { open_field(true); });
    ReplyBubble& skip = add_reply("InputSkip", step_.skip);
    skip.pressed.connect(this, [this] { skip_input(); });
    options_->set_visible(true);
    layout();
}

void DialogueBubble::skip_input() {
    if (std::exchange(choosing_, true))
        return;
    // The same key as in open_field(), so a draft written earlier for this question is emptied and
    // does not come back.
    written_.emplace(dialogue::typed_in(step_.topic) + step_.node).clear();
    options_->set_visible(false);
    show_said(step_.skip, 1.0f);
    after(reduce_motion ? 0.12 : 0.6 * ECHO_S, [this] { input_skipped.emit(); });
}

void DialogueBubble::open_field(bool from_replies) {
    clear_controls();
    field_->set_max_length(step_.max_len);
    field_->set_placeholder(step_.placeholder);
    // Topic and node together name the draft, so each question has its own.
    written_.emplace(dialogue::typed_in(step_.topic) + step_.node);
    written_->write_in(*field_);
    submit_->set_text(step_.submit);
    back_->set_visible(from_replies);
    error_->set_visible(false);
    style_field(false);
    // After the draft has been tied to the field, so that the counter starts from the text that is
    // there.
    count_characters();
    field_box_->set_visible(true);
    layout();
    field_->take_focus();
}

// The line is taken to stand at the very top: it goes there once the crow needs the room.
Rect DialogueBubble::beside_writing() const {
    // Gives the screen area left for the crow while the player writes, or an empty one when no
    // field is shown.
    if (!showing_ || !field_box_->visible())
        return {};
    const Rect entry = submit_->parent_control()->screen_rect();
    const float line = speech_->visible() ? speech_->size().y + Tokens::SPACE.sm : 0.0f;
    const Vec2 corner = to_screen({0.0f, Tokens::safe_insets(*this).top + line});
    Vec2 end{to_screen(room()).x, entry.position.y};
    // Here the area lies to the left of the entry row and reaches down to its lower edge;
    // otherwise it is the full width above that row.
    if (crow_beside_field())
        end = {entry.position.x, entry.end().y};
    else if (back_->visible() && back_->parent() == counter_row_)  // beside its beak
        end.y -= back_->screen_rect().size.y / 2.0f;
    // Never negative: if the speech line reaches below the top of the entry row, the height
    // becomes 0.
    return {corner, max(end - corner, Vec2{})};
}

// The keyboard of a phone that lies down leaves no room for the crow above the field.
bool DialogueBubble::crow_beside_field() const {
    return field_box_->visible() && room().x > room().y && !Tokens::regular(*this) &&
           Tokens::keyboard_height(*this) > 0.0f;
}

// A click beside the field puts no keyboard away, as a touch does on a phone: whoever types on must
// not have to find the field again.
void DialogueBubble::keep_writing() {
    const CanvasStage* stage = CanvasStage::of(*root_);
    // Takes the focus back only when nothing else holds it, so a click into another control is
    // left alone.
    if (!system_info().mobile() && stage && !stage->focus())
        field_->take_focus();
}

void DialogueBubble::count_characters() {
    // Counts code points and not bytes: three Chinese characters count as 3, though they take 9
    // bytes in UTF-8.
    const auto count = static_cast<int>(code_point_count(trim_typed(field_->text())));
    counter_->set_text(format("%d/%d", count, step_.max_len));
    counter_->set_color(count >= step_.max_len ? Tokens::AMBER : Tokens::INK_FAINT);
}

void DialogueBubble::show_input_error(const std::string& message) {
    error_->set_text(message);
    error_->set_visible(true);
    style_field(true);
    // The message takes up a line above the field, so the parts have to be placed again.
    layout();
}

void DialogueBubble::style_field(bool wrong) {
    StyleBox box;
    box.fill = WHITE;
    box.set_radius(Tokens::RADIUS.md);
    const bool focused = field_->has_focus();
    // An error colours the border whether or not the field has the focus; the focus still decides
    // its width, 2 or 1.
    box.set_border(focused ? 2 : 1, wrong ? Tokens::BERRY : focused ? Tokens::AMBER : Tokens::LINE);
    box.margin = Sides::wide_high(16, 0.0f);
    field_->set_style(box);
}
