#include "ui/sheet.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/canvas/canvas_stage.h"
#include "ui/tokens.h"

namespace {

// Design points.
constexpr float CORNER = 28, CONTENT_WIDEST = 600, LINES_WIDEST = 560;
constexpr float SIDE_WIDTH = 400, SIDE_WIDTH_SHORT = 330;
constexpr float TALLEST = 0.82f, LEAST_HEIGHT = 220;
constexpr float LONGEST_PAGE = 820;  // or what stands below it is far from its words
constexpr Vec2 HANDLE{36, 5};
constexpr float HANG = 12;    // of a 44 point button with a 20 point drawing
constexpr float MIST = 14;    // text fades out over so much when it leaves the list
constexpr float SPILL = 16;   // beside the list, where shadows may fall
constexpr float SLACK = 400;  // glass beyond its edge, for when it stands further in
constexpr float GLIDE = 16;   // per second
constexpr float PULLED_AWAY = 80;
constexpr float SHADOW = 36;
constexpr float EDGE = 0.5f;
constexpr Color EDGE_COLOR = Color::hex(0xffffff, 0.16f);
constexpr Color SHADOW_COLOR = Color::hex(0x1c1612, 0.12f);
constexpr float SWING_S = 0.32f;  // how long its spring takes: quick, and without overshoot
constexpr float FADE_S = 0.16f;   // instead, for players who want less motion
constexpr double USUAL_FRAME_S = 1.0 / 30;

// Empty, it is not there.
bool show_if_used(Control& foot) {
    bool any = false;
    for_each_control(foot, [&](const Control&) { any = true; });
    foot.set_visible(any);
    return any;
}

}  // namespace

Sheet::Sheet() : frost_(std::make_shared<Material>("ui/shaders/frost")) {
    glass_ = &make<Control>("MenuFrost");
    glass_->set_pointer_mode(PointerMode::IGNORE);
    glass_->fill_parent();
    glass_->set_material(frost_);
    glass_->on_draw = [this](Canvas& canvas) { draw_glass(canvas); };

    body_ = &make<Margin>("Body");
    rows_ = &body_->make<Column>("Rows");
    handle_ = &rows_->make<Control>("SheetHandle");
    handle_->set_pointer_mode(PointerMode::IGNORE);
    handle_->set_min_size(HANDLE);
    handle_->set_fit(Fit::CENTER, Fit::START);
    handle_->on_draw = [this](Canvas& canvas) {
        canvas.round_rect({{}, handle_->size()}, HANDLE.y / 2, Tokens::PANEL_LINE);
    };
    head_ = &rows_->make<Margin>("Head");
    header = &head_->make<Row>("Header");
    header->set_pointer_mode(PointerMode::STOP);
    header->touched.connect([this](InputEvent& event) {
        if (const auto pointer = pointer_of(event))
            drag(*pointer);
    });
    heading = &header->make<Label>("Heading");
    heading->set_fit(Fit::START, Fit::CENTER);
    heading->set_ellipsis(true);  // a player's own name for a thing leaves the buttons their room
    above = &rows_->make<Column>("Above");
    above->set_pointer_mode(PointerMode::PASS);
    middle_ = &rows_->make<Control>("Middle");
    middle_->set_pointer_mode(PointerMode::PASS);
    middle_->set_stretch(0.0f, 1.0f);
    middle_->resized.connect([this] { share_middle(); });
    scroll = &middle_->make<TouchScroll>("Scroll");
    scroll->set_bars(ScrollBox::Bar::OFF, ScrollBox::Bar::HIDDEN);
    beside = &middle_->make<Column>("Beside");
    beside->set_align(Align::END);
    beside->set_gap(Tokens::SPACE.xs);
    below = &rows_->make<Row>("Below");
    scroll->set_counts_from_press(true);
    page_ = &scroll->make<Margin>("Page");
    column = &page_->make<Column>("Column");
    column->set_gap(Tokens::SPACE.lg);

    for (const bool low : {false, true})
        make_mist(low);
    set_visible(false);
}

// The same glass again, thinning out, over the list's first line and over its last if something
// stands below: text goes into the mist instead of being cut.
void Sheet::make_mist(bool low) {
    auto& mist = scroll->make<Control>(low ? "LowMist" : "Mist");
    mist.set_pointer_mode(PointerMode::IGNORE);
    mist.set_material(frost_);
    mist.on_draw = [this, &mist, low](Canvas& canvas) {
        const float hidden =
            low ? scroll->limit() - scroll->position_now() : scroll->position_now();
        const float strength = std::clamp(hidden / MIST, 0.0f, 1.0f);
        if (strength <= 0.0f || (low && !below->visible() && !beside->visible()))
            return;
        canvas.gradient({{}, mist.size()}, {{0.0f, WHITE.with_alpha(low ? 0.0f : strength)},
                                            {1.0f, WHITE.with_alpha(low ? strength : 0.0f)}});
    };
    scroll->resized.connect([this, &mist, low] {
        const Vec2 room = scroll->size();
        mist.set_rect({{-SPILL, low ? room.y - MIST : 0}, {room.x + 2 * SPILL, MIST}});
    });
}

void Sheet::set_tint(Color tint, float blur) {
    frost_->set("tint", tint);
    frost_->set("blur", blur);
}

void Sheet::lay_out(const Place& place) {
    const Form form = place.form;
    const Vec2 before = home_.position;
    const bool same = course_ != Course::GONE && form_ == form;
    form_ = form;
    const CanvasLayer* layer = CanvasLayer::of(*this);
    const Vec2 view = layer ? layer->room() : Vec2{};
    const Sides safe = Tokens::safe_insets(*this);
    const float keys = Tokens::keyboard_height(*this);
    const float keyboard = keys > 0.0f ? keys + 12 : 0.0f;
    const bool small = view.y < SHORT;
    const float bottom = std::max(safe.bottom, 12.0f);

    rows_->set_gap(small ? 10 : 14);
    handle_->set_visible(form == Form::BOTTOM);
    Sides margin;
    if (form == Form::WHOLE) {
        margin.left = margin.right =
            std::max({16.0f, safe.left, safe.right, (view.x - CONTENT_WIDEST) / 2});
        margin.top = std::max(safe.top, 10.0f) + 4;
        margin.bottom = keyboard;
        home_ = {{}, view};
    } else if (form == Form::SIDE) {
        margin = {18, std::max(safe.top, 10.0f), safe.right + 16, 0};
        const float width = (small ? SIDE_WIDTH_SHORT : SIDE_WIDTH) + safe.right;
        home_ = {{view.x - width, 0}, {width, view.y - keyboard}};
    } else {
        const float aside = place.wide ? 0.0f : (view.x - LINES_WIDEST) / 2;
        margin = {std::max(safe.left + 16, aside), 6, std::max(safe.right + 14, aside), 0};
    }
    show_if_used(*above);
    const bool foot_below = show_if_used(*below), foot_beside = show_if_used(*beside);
    const bool ends = foot_below || foot_beside;
    // A lying phone has room for the keyboard, the words and the way out, and for nothing else.
    const bool only_words = foot_beside && keys > 0.0f;
    head_->set_visible(!only_words);
    if (Control& holds = only_words ? *middle_ : *header; way_out && way_out->parent() != &holds)
        way_out->move_to(holds);
    if (only_words)
        margin.bottom = keys + 4;
    else if (ends)
        margin.bottom = std::max({margin.bottom, keys > 0.0f ? 0.0f : bottom,
                                  form == Form::WHOLE ? view.y - margin.top - LONGEST_PAGE : 0.0f});
    body_->set_sides(margin);
    // Round buttons hang out of the margins, so that their drawings stand on them.
    const Control* first = nullptr;
    for_each_control(*header, [&](Control& part) { first = first ? first : &part; });
    head_->set_sides({first == heading ? 0 : -HANG, 0, -HANG, 0});
    // The list runs on under the home bar; its last line can still be brought above it.
    page_->set_sides({0, 0, 0, ends ? 0 : form == Form::BOTTOM ? bottom + 4 : bottom});
    if (form == Form::BOTTOM) {
        float height = TALLEST * view.y;
        if (!place.tall) {
            const float inner = view.x - margin.left - margin.right;
            const float wanted =
                margin.top + HANDLE.y + rows_->gap() * 2 + header->natural_size(inner).y +
                page_->natural_size(inner).y + 8 +
                (above->visible() ? above->natural_size(inner).y + rows_->gap() : 0);
            height = std::min(height, std::max(wanted, LEAST_HEIGHT));
        }
        height = std::min(height, view.y - keys - std::max(safe.top, 12.0f));
        home_ = {{0, view.y - keys - height}, {view.x, height}};
    }
    share_middle();
    // The keyboard came, or the page has another length: it glides there.
    shift_ = same && !calm_ ? shift_ + before - home_.position : Vec2{};
    const float foot = std::exchange(foot_, margin.bottom);
    sinks_ = same && !calm_ && ends ? sinks_ + foot_ - foot : 0.0f;
    set_size(home_.size);
    body_->set_rect({{}, home_.size + Vec2{0, sinks_}});
    take_place();
}

// The list has what is left beside what stays in sight.
void Sheet::share_middle() {
    const Vec2 room = middle_->size();
    float aside = beside->visible() ? beside->natural_size().x : 0.0f;
    beside->set_rect({{room.x - aside, 0}, {aside, room.y}});
    if (way_out && way_out->parent() == middle_ && way_out->visible()) {
        const Vec2 size = way_out->natural_size();
        aside += size.x;
        way_out->set_rect({{room.x - aside, 0}, size});
        aside -= Tokens::SPACE.md;  // its drawing is smaller
    }
    scroll->set_rect({{}, {room.x - (aside > 0 ? aside + Tokens::SPACE.md : 0), room.y}});
}

Vec2 Sheet::free_edge() const {
    if (form_ != Form::WHOLE)
        return position();
    const CanvasLayer& layer = *CanvasLayer::of(*this);
    return below->visible() ? Vec2{0, layer.from_screen(below->screen_rect().position).y}
                            : layer.room();
}

// --- Its way ---

float Sheet::whole_way() const {
    return along(home_.size) + SHADOW;
}

void Sheet::take_place() {
    const Vec2 way = form_ == Form::SIDE ? Vec2{away_, 0} : Vec2{0, away_};
    set_position(home_.position + shift_ + way);
}

void Sheet::rise(bool calm) {
    fade_.stop();
    const bool anew = course_ == Course::GONE;
    if (anew)
        shift_ = {};
    set_visible(true);
    course_ = Course::COMES;
    calm_ = calm;
    if (calm) {
        away_ = speed_ = 0.0f;
        set_opacity(anew ? 0.0f : opacity());
        const auto fade = fade_to(1.0f, FADE_S);
        fade->call([this] { course_ = Course::STANDS; });
        fade_ = Ticket(fade);
    } else {
        set_opacity(1.0f);
        if (anew)
            away_ = whole_way(), speed_ = 0.0f;
    }
    take_place();
}

void Sheet::sink(bool calm) {
    if (course_ == Course::GONE)
        return;
    finger_.reset();
    course_ = Course::GOES;
    calm_ = calm;
    if (calm) {
        fade_.stop();
        const auto fade = fade_to(0.0f, FADE_S);
        fade->call([this] {
            course_ = Course::GONE;
            set_visible(false);
        });
        fade_ = Ticket(fade);
    }
}

void Sheet::process(double dt) {
    const double before_s = std::exchange(last_frame_s_, dt);
    if (sinks_ != 0.0f) {
        sinks_ = std::abs(sinks_) < 0.3f ? 0.0f : lerp(sinks_, 0.0f, smooth_weight(GLIDE, dt));
        body_->set_rect({{}, home_.size + Vec2{0, sinks_}});
    }
    if (shift_ != Vec2{} && !finger_ && course_ != Course::GOES) {
        shift_ = calm_ || shift_.length() < 0.3f ? Vec2{}
                                                 : lerp(shift_, Vec2{}, smooth_weight(GLIDE, dt));
        take_place();
    }
    if (course_ == Course::GONE || course_ == Course::STANDS || calm_)
        return;
    // A spring that never swings over, worked out exactly for any frame time. To leave, it aims
    // beyond the edge, so that it goes without slowing down.
    const bool leaves = course_ == Course::GOES;
    const float aim = leaves ? whole_way() * 1.2f : 0.0f;
    // A frame that built a page must not eat the way; on a slow machine they are all long.
    const float time = static_cast<float>(std::min(dt, std::max(before_s, USUAL_FRAME_S)));
    const float rate = TAU / SWING_S, left = std::exp(-rate * time);
    const float pull = speed_ + rate * (away_ - aim);
    away_ = aim + (away_ - aim + pull * time) * left;
    speed_ = (speed_ - rate * pull * time) * left;
    if (leaves && away_ >= whole_way()) {
        course_ = Course::GONE;
        set_visible(false);
        return;
    }
    if (!leaves && std::abs(away_) < 0.2f && std::abs(speed_) < 10.0f) {
        away_ = speed_ = 0.0f;
        course_ = Course::STANDS;
    }
    take_place();
}

// --- The finger ---

// Down with the finger, and never higher than it stood.
void Sheet::drag(const Pointer& pointer) {
    if (pointer.phase == Pointer::Phase::PRESS) {
        if (!draggable_ || finger_ || pointer.finger < Pointer::MOUSE || course_ == Course::GOES)
            return;
        finger_ = pointer.finger;
        press_ = pointer.point;
        from_ = shift_.y;
    } else if (finger_ != pointer.finger) {
        return;
    } else if (pointer.phase == Pointer::Phase::MOVE) {
        shift_.y = from_ + std::max(0.0f, way_to_local(pointer.point - press_).y);
        take_place();
    } else {
        finger_.reset();
        if (pointer.phase == Pointer::Phase::LIFT && shift_.y > PULLED_AWAY)
            pulled_away.emit();
    }
}

// --- Its looks ---

std::array<float, 4> Sheet::corners() const {
    if (form_ == Form::SIDE)
        return {CORNER, 0, 0, CORNER};
    // One that fills the screen has corners only on its way.
    const float round = form_ == Form::BOTTOM ? CORNER : std::clamp(away_, 0.0f, CORNER);
    return {round, round, 0, 0};
}

void Sheet::draw(Canvas& canvas) {
    StyleBox cast;
    cast.shadow = SHADOW_COLOR;
    cast.shadow_size = SHADOW;
    cast.shadow_offset = form_ == Form::SIDE ? Vec2{-6, 0} : Vec2{0, -6};
    cast.radius = corners();
    canvas.style(cast, {{}, size()});
}

// A thin light on the edge that faces the room.
void Sheet::draw_over(Canvas& canvas) {
    const float round = corners()[0];
    if (round <= 0.0f)
        return;
    const Vec2 first{round, round};
    const Vec2 last =
        form_ == Form::SIDE ? Vec2{round, size().y - round} : Vec2{size().x - round, round};
    const Vec2 out = form_ == Form::SIDE ? Vec2{-round, 0} : Vec2{0, -round};
    const float turn = form_ == Form::SIDE ? TAU / 2 : TAU * 3 / 4;
    canvas.line(first + out, last + out, EDGE, EDGE_COLOR);
    const float way = form_ == Form::SIDE ? 1.0f : -1.0f;
    canvas.arc(first, round, turn, turn + way * TAU / 4, EDGE, EDGE_COLOR);
    canvas.arc(last, round, turn, turn - way * TAU / 4, EDGE, EDGE_COLOR);
}

void Sheet::draw_glass(Canvas& canvas) const {
    StyleBox pane;
    pane.fill = WHITE;
    pane.radius = corners();
    const Vec2 slack = form_ == Form::SIDE ? Vec2{SLACK, 0} : Vec2{0, SLACK};
    canvas.style(pane, {{}, size() + slack});
}
