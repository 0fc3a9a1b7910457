/*
 * Lays out help cards over a frosted room and turns the finger's moves into scrolling, paging or
 * closing. An upright view gets one scrolling list with all cards; a lying one gets a strip with a
 * view's width for each card, moved sideways, and dots if there are several. Both share
 * add_steps() and add_art() for the content. A new view size throws the children away and builds
 * them again, while cards_ and shown_ stay. The page never closes itself: it emits closed or
 * next_requested and leaves the rest to its owner.
 */
#include "features/ui/help/help_page.h"

#include <algorithm>
#include <cmath>

#include "platform/base/image.h"
#include "platform/canvas/button.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/picture_box.h"
#include "platform/device/folders.h"
#include "platform/tree/scene_tree.h"
#include "ui/page_kit.h"
#include "ui/sheet.h"
#include "ui/touch_scroll.h"

namespace {

// Points.
constexpr float SIDE = 22, TOP = 20, CLOSE = 22, SLOP = 10;
constexpr Vec2 ART_UPRIGHT{236, 148}, ART_LOW{200, 130}, ART_LYING{330, 230};
constexpr float SMALL_PICTURE = 150, SMALL_PICTURE_LYING = 210;
constexpr float LEAST_LOW = 350;  // of a lying phone's view: all is as large as usual
constexpr float TABLET_WIDE = 640, TABLET_GAP = 28, TABLET_ART = 1.5f;  // pictures beside words
constexpr float STEP_GAP = 18, STEP_GAP_LYING = 28, DOT = 7, TITLE = 20;

constexpr float SLIDE_S = 0.28f, COMES_S = 0.2f;
constexpr float TURNS_AT = 0.2f;  // share of the width that a finger has to go
constexpr float DIM = 0.35f;

const Color SECOND = Tokens::ON_ROOM.with_alpha(0.78f);
const Color VEIL = Color::hex(0x1a1310, 0.74f);

// A painted picture that fades into the room.
class HelpPicture final : public PictureBox {
public:
    explicit HelpPicture(const std::string& name) {
        // One material serves every picture, made when the first one is.
        static const auto feather = std::make_shared<Material>("features/ui/help/feather");
        set_material(feather);
        // Without its file the box has no graphic, and add_art() leaves it without a size.
        if (TextureRef picture =
                Texture::of_file(data_path("features/ui/help/pics/" + name + ".jpg")))
            set_graphic(std::move(picture));
    }
};

}  // namespace

// Expects at least one card, since the layouts read cards_.front() when there are not several.
HelpPage::HelpPage(std::vector<HelpCard> cards) : cards_(std::move(cards)) {
    set_name("HelpPop");
    fill_parent();
    set_fades_as_one(true);
    touched.connect([this](InputEvent& event) { hear(event); });
}

void HelpPage::entered() {
    Control::entered();
    // Entering the tree again finds the children in place; building twice would double them and
    // the resize connection.
    if (!children().empty())
        return;
    build();
    set_opacity(0.0f);
    fade_to(1.0f, COMES_S);
    // Sizes are worked out once from the view, so a turned device needs a whole new layout. It
    // appears at once, without the fade.
    tree()->resized.connect(this, [this] {
        free_children();
        build();
    });
}

void HelpPage::build() {
    const Vec2 view = CanvasLayer::of(*this)->room();
    const Sides safe = Tokens::safe_insets(*this);
    upright_ = view.y > view.x;
    // The old children are gone by now, and only the layout that is chosen sets its own pointers
    // again. process(), hear() and turn_over() tell by null which one is in use.
    list_ = nullptr;
    strip_ = nullptr;
    dots_ = nullptr;

    auto& veil = make<ColorBox>("Veil");
    veil.fill_parent();
    // Touches have to reach the page itself, which listens for them.
    veil.set_pointer_mode(PointerMode::IGNORE);
    const auto frost = std::make_shared<Material>("ui/shaders/frost");
    frost->set("tint", VEIL);
    frost->set("blur", 3.0f);
    veil.set_material(frost);

    upright_ ? build_upright(safe) : build_lying(safe);
    // Only a picture, with no handler of its own: a still tap anywhere on the page closes it.
    auto& close = make<PictureBox>("Close", PageKit::icon("white/close"));
    close.set_rect({{view.x - std::max(SIDE, safe.right) - CLOSE, std::max(TOP, safe.top) + 10},
                    {CLOSE, CLOSE}});
}

void HelpPage::build_upright(const Sides& safe) {
    const Vec2 view = CanvasLayer::of(*this)->room();
    const float top = std::max(TOP, safe.top) + 6;
    // On a tablet the column is held to TABLET_WIDE: a view 820 wide gets (820 - 640) / 2 = 90 on
    // each side.
    const float side =
        std::max({SIDE, safe.left, Tokens::regular(*this) ? (view.x - TABLET_WIDE) / 2.0f : 0.0f});
    list_ = &make<TouchScroll>("Pages");
    list_->set_rect({{0, top}, {view.x, view.y - top}});
    list_->set_counts_from_press(true);
    // Lets the page hear the fingers on the list too, or a tap there could not close it.
    list_->set_pointer_mode(PointerMode::PASS);
    const bool one = cards_.size() == 1;
    const float below = one ? std::max(12.0f, safe.bottom) : std::max(40.0f, safe.bottom + 40);
    auto& inset = list_->make<Margin>("Inset", Sides{side, 6, side, below});
    auto& all = inset.make<Column>("All");
    if (one) {
        word(all, cards_.front().title, Tokens::TYPE.secondary, SECOND).set_min_size({0, 26});
        all.make<Spacer>("Above");
    }
    auto& column = all.make<Column>("Column");
    column.set_gap(STEP_GAP);
    for (const HelpCard& card : cards_) {
        if (!one) {
            Label& title = word(column, card.title, Tokens::TYPE.secondary, SECOND);
            title.set_min_size({0, 40});
            // The first card's title stands at the left, those of later cards at the right.
            title.set_align(Align::START, &card == cards_.data() ? Align::START : Align::END);
        }
        auto& steps = column.make<Column>("Steps");
        steps.set_gap(STEP_GAP);
        add_steps(steps, card);
    }
    if (!one)
        return;
    // The way on stands at the screen's lower edge, or after all that is to be read.
    all.set_min_size({0, view.y - top - 6 - below});
    // The least height is the list's own less its margins, the 6 being the upper one. On a short
    // card the two spacers take up what is left; a long card outgrows it and scrolls.
    all.make<Spacer>("Gap");
    if (Button* next = add_next(all))
        next->set_fit(Fit::END, Fit::START);
    if (!cards_.front().foot.empty())
        word(all, cards_.front().foot, Tokens::TYPE.secondary, SECOND).set_align(Align::CENTER);
}

// Places everything by hand, since the cards stand beside each other beyond the view's edge.
void HelpPage::build_lying(const Sides& safe) {
    const Vec2 view = CanvasLayer::of(*this)->room();
    const float side = std::max(SIDE, safe.left), top = std::max(TOP, safe.top);
    const float below =
        cards_.size() == 1 ? std::max(56.0f, safe.bottom + 40) : std::max(64.0f, safe.bottom + 48);
    strip_ = &make<Control>("Row");
    strip_->set_pointer_mode(PointerMode::IGNORE);
    // Three cards on a view 844 wide make a strip of 2532; slide() takes its limits from this
    // width.
    strip_->set_size({view.x * static_cast<float>(cards_.size()), view.y});
    float left = 0.0f;
    for (const HelpCard& card : cards_) {
        word(*strip_, card.title, Tokens::TYPE.secondary, SECOND)
            .set_position({left + side, top + 12});
        auto& steps = strip_->make<Row>("Steps");
        steps.set_gap(STEP_GAP_LYING);
        steps.set_align(Align::CENTER);
        add_steps(steps, card);
        // In the middle together: the pictures stand in one line, however long their words are.
        const float wide = view.x - 2 * side, high = view.y - top - 40 - below,
                    taken = std::min(steps.natural_size(wide).y, high);
        // With a view 390 high, top 20 and below 56, 390 - 20 - 40 - 56 = 274 is free. Steps of
        // 210 start at 60 + 32 = 92; higher ones are cut to 274 and start at 60, clear of the
        // title.
        steps.set_rect({{left + side, top + 40 + (high - taken) / 2}, {wide, taken}});
        left += view.x;
    }
    // A single card gets its foot and the way on where several have their dots.
    if (cards_.size() == 1)
        return add_foot(safe);
    dots_ = &make<Row>("Dots");
    dots_->set_gap(10);
    dots_->set_pointer_mode(PointerMode::IGNORE);
    for (std::size_t i = 0; i < cards_.size(); ++i) {
        auto& dot = dots_->make<Control>("Dot");
        dot.set_min_size({DOT, DOT});
        dot.on_draw = [](Canvas& canvas) {
            canvas.circle({DOT / 2, DOT / 2}, DOT / 2, Tokens::ON_ROOM);
        };
    }
    const Vec2 size = dots_->natural_size();
    const float under =
        view.y < LEAST_LOW ? std::max(10.0f, safe.bottom) : std::max(30.0f, safe.bottom + 14);
    dots_->set_rect({{(view.x - size.x) / 2, view.y - under - size.y}, size});
    // shown_ outlives a rebuild, but the new strip stands at its first card. Turning by nothing
    // slides it to the card that was being read and lights the right dot.
    shown_ = std::min(shown_, static_cast<int>(cards_.size()) - 1);
    turn_over(0);
}

// Where it goes on from here.
Button* HelpPage::add_next(Node& parent) {
    const HelpCard next = HelpCard::find(cards_.front().next);
    // Neither a card that names no successor nor one that names an unknown id gets a button.
    if (next.id.empty())
        return nullptr;
    auto& button = parent.make<Button>("Next", next.title + "  ›");
    button.set_flat(true);
    button.set_min_size({44, 44});
    button.set_font_size(Tokens::TYPE.secondary);
    button.set_text_color(Tokens::ON_ROOM);
    // The id is copied because the card it comes from is local.
    button.pressed.connect([this, id = next.id] { next_requested.emit(id); });
    return &button;
}

void HelpPage::add_foot(const Sides& safe) {
    const Vec2 view = CanvasLayer::of(*this)->room();
    if (Button* next = add_next(*this)) {
        // At least 44 points each way, so that a short title can still be hit.
        const Vec2 size = max(next->natural_size(), Vec2{44, 44});
        next->set_rect({{view.x - std::max(SIDE, safe.right) - size.x,
                         view.y - std::max(12.0f, safe.bottom) - size.y},
                        size});
    }
    if (const std::string& words = cards_.front().foot; !words.empty()) {
        Label& foot = word(*this, words, Tokens::TYPE.secondary, SECOND);
        foot.set_align(Align::CENTER);
        // The height depends on how the words fall at this width, so it is measured before the
        // rect is set up from the lower edge.
        const float height = foot.natural_size(view.x).y;
        foot.set_rect({{0, view.y - std::max(28.0f, safe.bottom + 12) - height}, {view.x, height}});
    }
}

// Adds a picture with its words for every step. Upright phones have the words below the picture,
// tablets beside it, and a lying view sets the steps next to each other.
void HelpPage::add_steps(LineBox& steps, const HelpCard& card) const {
    const bool low = !upright_ && CanvasLayer::of(*this)->room().y < Sheet::SHORT;
    const Sides safe = Tokens::safe_insets(*this);
    const Vec2 view = CanvasLayer::of(*this)->room();
    const float room = view.x - 2 * std::max(SIDE, safe.left);
    const float beside = upright_ ? 1.0f : static_cast<float>(card.steps.size());
    const float usual = upright_ ? 300 : low ? 220 : 330;
    // Steps that lie side by side share the width. With 800 to use, three of them get (800 - 2 *
    // 28) / 3 = 248 each; where 330 is usual, their pictures shrink to 248 / 330, about 0.75.
    const float width = std::min(usual, (room - (beside - 1) * STEP_GAP_LYING) / beside);
    // On a phone that lies, the largest text leaves the pictures less.
    const float high = low ? std::clamp(view.y / LEAST_LOW, 0.5f, 1.0f) : 1.0f;
    const bool tablet = upright_ && Tokens::regular(*this);
    int number = 0;
    for (const HelpCard::Step& step : card.steps) {
        // Upright, the second step of each card goes to the right and the others to the left.
        // Lying, every step is centred.
        const bool right = upright_ && number++ == 1;
        const Fit fit = right ? Fit::END : upright_ ? Fit::START : Fit::CENTER;
        const Align align = right ? Align::END : upright_ ? Align::START : Align::CENTER;
        LineBox& box = tablet ? static_cast<LineBox&>(steps.make<Row>("Step"))
                              : static_cast<LineBox&>(steps.make<Column>("Step"));
        box.set_gap(tablet ? TABLET_GAP : 4);
        box.set_fit(Fit::FILL, upright_ ? Fit::CENTER : Fit::START);
        box.set_stretch(1, 0);
        // Held back as a lambda because the order of adding is the order on screen, and it differs
        // below.
        const auto add_words = [&] {
            auto& words = box.make<Column>("Words");
            words.set_gap(4);
            words.set_fit(tablet ? Fit::FILL : fit, tablet ? Fit::CENTER : Fit::START);
            words.set_min_size({upright_ && !tablet ? width : 0.0f, 0});
            words.set_stretch(1, 0);
            Label& title =
                word(words, step.title, low ? Tokens::TYPE.body : TITLE, Tokens::ON_ROOM);
            title.set_font(Tokens::bold_font());
            title.set_align(align);
            Label& line = word(
                words, step.line,
                (upright_ && !tablet) || low ? Tokens::TYPE.secondary : Tokens::TYPE.body, SECOND);
            line.set_wrap(true);
            line.set_align(align);
        };
        // On a tablet the second step has its words first, which puts its picture at the right
        // edge.
        const bool words_first = tablet && right;
        if (words_first)
            add_words();
        add_art(box, step, fit, tablet ? TABLET_ART : upright_ ? 1.0f : high * width / usual);
        if (!words_first)
            add_words();
    }
}

// Fills a box of fixed size, whatever is in it, so that the words of neighbouring steps begin at
// the same height.
void HelpPage::add_art(Control& parent, const HelpCard::Step& step, Fit fit, float share) const {
    const bool low = !upright_ && CanvasLayer::of(*this)->room().y < Sheet::SHORT;
    const Vec2 room = (upright_ ? ART_UPRIGHT : low ? ART_LOW : ART_LYING) * share;
    auto& art = parent.make<Row>("Art");
    art.set_min_size(room);
    art.set_align(Align::CENTER);
    art.set_fit(fit, Fit::START);
    // A mark takes the place of pictures; if a step has both, the pictures are not shown.
    if (!step.mark.empty()) {
        const float side = upright_ || low ? 62 : 84;
        auto& mark = art.make<PictureBox>("Mark", PageKit::icon(HelpCard::icon_of(step.mark)));
        mark.set_min_size({side, side});
        mark.set_fit(Fit::CENTER, Fit::CENTER);
        // The box's size is copied, as drawing happens long after this call.
        art.on_draw = [room](Canvas& canvas) {
            canvas.glow(
                room / 2, room / 2,
                {{0.0f, Tokens::GLOW.with_alpha(0.3f)}, {1.0f, Tokens::GLOW.with_alpha(0)}});
        };
        return;
    }
    for (const std::string& name : step.pictures) {
        auto& picture = art.make<HelpPicture>("Pic_" + name, name);
        const Vec2 whole = picture.graphic().size();
        if (whole.x <= 0.0f)
            continue;
        // Pictures share the width evenly and keep their proportions. Two of 300 x 300 in a box of
        // 236 x 148 have 118 each in width, so the scale is 118 / 300 and they come out 118 x 118.
        float scale =
            std::min(room.x / static_cast<float>(step.pictures.size()) / whole.x, room.y / whole.y);
        // This matters only where the box is higher than the limit: 222 on a tablet comes down to
        // 150, and 230 in a roomy lying view to 210. The other boxes, 148 and 130 at most, are
        // below it already.
        if (step.small)
            scale =
                std::min(scale, (upright_ || low ? SMALL_PICTURE : SMALL_PICTURE_LYING) / whole.y);
        picture.set_min_size(whole * scale);
        picture.set_fit(Fit::CENTER, Fit::CENTER);
    }
}

Label& HelpPage::word(Node& parent, std::string_view text, float size, Color color) const {
    auto& label = parent.make<Label>("Word", text);
    // Words must not catch the finger, or a tap on them would not reach the page.
    label.set_pointer_mode(PointerMode::IGNORE);
    label.set_font_size(size);
    label.set_color(color);
    label.set_shadow(Tokens::ON_ROOM_SHADOW, {0, 1}, 1, 2);
    return label;
}

// --- The finger ---

void HelpPage::process(double) {
    // Noted every frame because the press that stops a rolling list may already have set its speed
    // to zero when hear() gets it.
    rolling_ = list_ && (list_->velocity() != 0.0f || list_->dragging());
}

// Follows one finger from press to lift. A still tap closes, a sideways drag moves the strip, and
// a wheel turns one card at a time.
void HelpPage::hear(InputEvent& event) {
    if (event.kind == InputEvent::Kind::wheel) {
        // Only the strip uses the wheel here; with a list the event is left unhandled.
        if (strip_)
            turn_over(event.relative.y > 0.0f ? -1 : 1);
        return;
    }
    const auto pointer = pointer_of(event);
    if (!pointer)
        return;
    event.handled = true;
    // Distances are turned into the page's own units, so that SLOP and the strip's way hold at any
    // scale.
    const float along = way_to_local(pointer->point - press_).x;
    const bool away = way_to_local(pointer->point - press_).length() > SLOP;
    switch (pointer->phase) {
        case Pointer::Phase::PRESS:
            pressed_ = true;
            moved_ = rolling_;  // a finger that stops the list does not close it
            press_ = pointer->point;
            // Taken from where the strip is now, which may be halfway through a slide, so it does
            // not jump under the finger.
            from_ = strip_ ? strip_->position().x : 0.0f;
            break;
        case Pointer::Phase::MOVE:
            // Once moved stays moved: a finger that wanders off and comes back is no tap.
            moved_ = moved_ || away;
            if (pressed_ && moved_ && strip_)
                slide(from_ + along, 0.0f);
            break;
        case Pointer::Phase::LIFT:
            moved_ = moved_ || away || rolling_;  // the list keeps its own drags to itself
            // Needs a press that began here, so a stray lift cannot close the page.
            if (std::exchange(pressed_, false) && !moved_)
                closed.emit();
            else if (strip_ && std::abs(along) > TURNS_AT * size().x)
                turn_over(along < 0.0f ? 1 : -1);
            else if (strip_)
                turn_over(0);
            break;
        case Pointer::Phase::CANCEL:
            // A finger taken away by the system neither closes nor turns; the strip just goes back
            // to its card.
            pressed_ = false;
            if (strip_)
                turn_over(0);
    }
}

// Needs a strip. At either end the clamp keeps the same card, so turning further only slides back
// to it.
void HelpPage::turn_over(int way) {
    shown_ = std::clamp(shown_ + way, 0, static_cast<int>(cards_.size()) - 1);
    slide(-CanvasLayer::of(*this)->room().x * static_cast<float>(shown_), SLIDE_S);
    int number = 0;
    if (dots_)
        for_each_control(*dots_,
                         [&](Control& dot) { dot.set_opacity(number++ == shown_ ? 1.0f : DIM); });
}

void HelpPage::slide(float to, float seconds) {
    // Three cards on 844 give 844 - 2532 = -1688, the place of the last one. A single card gives 0
    // and cannot be dragged at all.
    const float furthest = CanvasLayer::of(*this)->room().x - strip_->size().x;
    to = std::clamp(to, furthest, 0.0f);
    // A slide still running would pull the strip away from the finger or from its new goal.
    if (sliding_)
        sliding_->stop();
    const auto place = [strip = strip_](float x) { strip->set_position({x, 0}); };
    // No time means that a finger leads, and the strip has to be there at once.
    if (seconds == 0.0f)
        return place(to);
    sliding_ = strip_->tween();
    sliding_->to(
        seconds, Ease::cubic_out, to, [strip = strip_] { return strip->position().x; }, place);
}
