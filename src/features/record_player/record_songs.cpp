/*
 * Shows the albums as a sideways scrolling strip of sleeves under the title and artist, and turns
 * a press on a sleeve into a change of style. Each frame process() compares wanted() with showing_
 * and fades the strip in or out; while it shows, one more cover is loaded and refresh() looks for
 * a change in what plays. refresh() ends in lay_out(), which also sets the top of the shade that
 * the root draws and the limit for the speech bubble. The nodes made in ready() must exist before
 * any of this runs.
 */
#include "features/record_player/record_songs.h"

#include <algorithm>

#include "features/household/household.h"
#include "features/record_player/record_player.h"
#include "features/talk_scenes/room_director.h"
#include "platform/canvas/button.h"
#include "platform/canvas/label.h"
#include "platform/canvas/points.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "room/navigation_hud.h"
#include "ui/tokens.h"
#include "ui/touch_scroll.h"

namespace {

// Points.
constexpr float SHORT_SIDE = 500.0f;  // below: a phone, or one that lies down
constexpr float SIDE = 22.0f;
constexpr float BAR_HEIGHT = 3.0f, BAR_WIDTH = 110.0f;
constexpr float HEADROOM = 4.0f;  // over the raised sleeve, for its ring
constexpr float CORNER = 6.0f, RING = 2.5f;
constexpr float FADE_S = 0.22f;
constexpr float LARGEST_WORDS = 1.7f;  // of their usual size, for whom the system writes large
constexpr float RESTING = 0.8f;        // how clearly the others are seen

}  // namespace

// A record's front. Without a picture it is bare cardboard in its style's colour.
class RecordSongs::Sleeve final : public Button {
public:
    explicit Sleeve(Color cardboard) : cardboard_(cardboard) { set_flat(true); }

    // Set by refresh() for the player's style: the sleeve then gets its ring, full opacity and the
    // raised place in lay_out().
    bool current = false;
    TextureRef cover;

protected:
    void draw(Canvas& canvas) override {
        const Rect box{{}, size()};
        canvas.style(StyleBox{.fill = cardboard_,
                              .shadow = Tokens::SHADOW.with_alpha(0.35f),
                              .shadow_size = 8.0f,
                              .shadow_offset = {0.0f, 3.0f}}
                         .set_radius(CORNER),
                     box);
        // The cardboard is already drawn beneath, so a sleeve whose cover has not been loaded yet
        // still shows and can be pressed.
        if (cover) {
            canvas.push_clip(box, {CORNER, CORNER, CORNER, CORNER});
            canvas.texture(cover, box);
            canvas.pop();
        }
        if (held())
            canvas.round_rect(box, CORNER, Tokens::SHADOW.with_alpha(0.18f));
        // The ring's box grows 3.5 points beyond the sleeve, which is why the row keeps HEADROOM
        // of 4 points above it.
        if (current)
            canvas.style(StyleBox{.grow = RING + 1.0f}
                             .set_border(RING, Tokens::ON_ROOM)
                             .set_radius(CORNER + RING),
                         box);
    }
    // Sleeves ask for no size of their own; lay_out() gives each its rectangle.
    [[nodiscard]] Vec2 measure(float) const override { return {}; }

private:
    Color cardboard_;
};

RecordSongs::RecordSongs(Household& gameplay, RecordPlayer& player)
    : CanvasLayer(Tokens::LAYERS.hud, Unit::POINTS), gameplay_(gameplay), player_(player) {
    set_name("RecordSongsUI");
}

void RecordSongs::ready() {
    root_ = &make<Control>("RecordSongs");
    root_->fill_parent();
    // The root covers the whole screen, so it must not take the touches meant for the room behind
    // it.
    root_->set_pointer_mode(PointerMode::IGNORE);
    root_->set_visible(false);
    root_->set_opacity(0.0f);
    root_->on_draw = [this](Canvas& canvas) {
        // Words and sleeves stand on whatever the room shows there.
        canvas.gradient({{0.0f, shade_top_}, {root_->size().x, root_->size().y - shade_top_}},
                        {{0.0f, Tokens::SHADOW.with_alpha(0.0f)},
                         {0.45f, Tokens::SHADOW.with_alpha(0.34f)},
                         {1.0f, Tokens::SHADOW.with_alpha(0.62f)}});
        const float limit = row_->limit();
        // With nothing to scroll there is no bar, and the division by limit below is never reached
        // with zero.
        if (limit <= 0.0f)
            return;
        const Measures m = measures();
        const float view = row_->size().x;
        // The thumb is to the bar as the view is to the whole strip: a view of 400 with 200 left
        // to scroll gives 110 * 400 / 600, about 73 points.
        const float thumb = BAR_WIDTH * view / (view + limit);
        const float left = (root_->size().x - BAR_WIDTH) / 2.0f;
        const Rect bar{{left, m.bottom - BAR_HEIGHT}, {BAR_WIDTH, BAR_HEIGHT}};
        canvas.round_rect(bar, BAR_HEIGHT / 2.0f, Tokens::ON_ROOM.with_alpha(0.3f));
        const float along = std::clamp(row_->position_now() / limit, 0.0f, 1.0f);
        canvas.round_rect(
            {{left + (BAR_WIDTH - thumb) * along, bar.position.y}, {thumb, BAR_HEIGHT}},
            BAR_HEIGHT / 2.0f, Tokens::ON_ROOM);
    };
    for (auto [label, name] : {std::pair(&title_, "Title"), std::pair(&artist_, "Artist")}) {
        *label = &root_->make<Label>(name);
        (*label)->set_align(Align::CENTER, Align::END);
        (*label)->set_max_lines(1);
        (*label)->set_ellipsis(true);
        (*label)->set_color(Tokens::ON_ROOM);
        (*label)->set_shadow(Tokens::ON_ROOM_SHADOW, {0.0f, 1.0f}, 0.0f, 3.0f);
        (*label)->set_pointer_mode(PointerMode::IGNORE);
    }
    row_ = &root_->make<TouchScroll>("Row", false);
    row_->set_counts_from_press(true);  // the mouse drags as well
    row_->set_bars(ScrollBox::Bar::HIDDEN, ScrollBox::Bar::OFF);
    strip_ = &row_->make<Control>("Strip");
    strip_->set_pointer_mode(PointerMode::PASS);
    tree()->resized.connect(this, [this] {
        if (!showing_)
            return;
        // Forced, because a new screen size changes the layout while the words stay the same. A
        // hidden strip can wait, as show() lays it out anew.
        refresh(true);
        bring_into_view();
    });
}

bool RecordSongs::wanted() const {
    const Inspection* inspection = gameplay_.inspection;
    if (!inspection || !inspection->in_close_up(RecordPlayer::TARGET) || inspection->placing())
        return false;
    const auto* hud = gameplay_.world->find<NavigationHud>("NavigationHUD");
    // Without a HUD, or without its root, nothing hides the strip; otherwise it comes and goes
    // with the HUD.
    return !hud || !hud->root || hud->root->visible();
}

void RecordSongs::process(double) {
    if (const bool now = wanted(); now != showing_) {
        showing_ = now;
        if (now)
            show();
        else
            hide();
    }
    if (!showing_)
        return;
    load_next_cover();
    refresh();
}

void RecordSongs::show() {
    if (sleeves_.empty())
        build_sleeves();
    root_->set_visible(true);
    // Forced, since the screen may have changed while the strip was hidden. It comes before
    // bring_into_view(), which needs the row's new size to know how far it can scroll.
    refresh(true);
    bring_into_view();
    root_->fade_to(1.0f, FADE_S, Ease::sine_in_out);
}

void RecordSongs::hide() {
    // Gives the bubble the full height back at once, without waiting for the fade.
    keep_clear(1.0f);
    root_->fade_to(0.0f, FADE_S, Ease::sine_in_out)->call([this] {
        // The strip may have been called back during the fade; hiding the root then would make it
        // vanish while showing_ is true.
        if (!showing_)
            root_->set_visible(false);
    });
}

// Sleeves stand in the catalog's order, and the rest of the code relies on it: index i is the same
// style in sleeves_, in the catalog and in player_.style().
void RecordSongs::build_sleeves() {
    for (const RecordCatalog::Style& style : player_.catalog().styles) {
        auto& sleeve = strip_->make<Sleeve>("Cover_" + style.id, style.sleeve);
        sleeve.set_tooltip(style.name);
        sleeve.pressed.connect(this, [this, id = style.id] { choose(id); });
        sleeves_.push_back(&sleeve);
    }
}

// One a frame: unpacking all at once would be felt.
void RecordSongs::load_next_cover() {
    if (covers_loaded_ >= sleeves_.size())
        return;
    // The count moves on even if no picture comes back, so a style without a cover is tried once
    // and keeps its cardboard.
    const std::size_t next = covers_loaded_++;
    sleeves_[next]->cover =
        player_.catalog().cover_of(player_.catalog().styles[next].id, {.to_linear = false});
}

void RecordSongs::choose(const std::string& style) {
    player_.select_style(style);
    refresh(true);
}

void RecordSongs::refresh(bool forced) {
    const RecordCatalog::Track* track = player_.track();
    const std::string title = track ? track->title : "", artist = track ? track->artist : "";
    // The style is part of the key, so the ring moves even between albums whose title and artist
    // read the same. Without a track the key is just the id and two bars.
    const std::string now = player_.style_id() + "|" + title + "|" + artist;
    if (now == shown_ && !forced)
        return;
    shown_ = now;
    const bool low = measures().low;
    title_->set_text(low && !artist.empty() ? title + " · " + artist : title);
    artist_->set_text(artist);
    // Must be settled before lay_out(), which gives no room to a hidden label.
    artist_->set_visible(!low);
    for (std::size_t i = 0; i < sleeves_.size(); ++i) {
        sleeves_[i]->current = static_cast<int>(i) == player_.style();
        sleeves_[i]->set_opacity(sleeves_[i]->current ? 1.0f : RESTING);
    }
    lay_out();
}

RecordSongs::Measures RecordSongs::measures() const {
    const Vec2 screen = room();
    const Sides safe = Tokens::safe_insets(*root_);
    // A screen of 390 by 844 is a phone but not low, with covers of 96 points; turned on its side
    // it is both, with covers of 64. Low always implies phone.
    const bool low = screen.y < SHORT_SIDE, phone = std::min(screen.x, screen.y) < SHORT_SIDE;
    return {.cover = low     ? 64.0f
                     : phone ? 96.0f
                             : 112.0f,
            .gap = phone ? 12.0f : 18.0f,
            .lift = low ? 8.0f : 12.0f,
            .bottom = screen.y - safe.bottom - (low ? 10.0f : 22.0f),
            .bar_gap = low ? 8.0f : 12.0f,
            .edge = std::max({SIDE, safe.left, safe.right}),
            .low = low,
            .phone = phone};
}

// Builds upwards from the bottom edge: bar, row, artist, title, then the shade. Each height found
// moves the next part up.
void RecordSongs::lay_out() {
    const Measures m = measures();
    const float width = room().x;
    const auto count = static_cast<float>(sleeves_.size());
    const float strip = count * m.cover + std::max(0.0f, count - 1.0f) * m.gap;
    const float row_height = m.cover + m.lift + 2.0f * HEADROOM;
    const float top = m.bottom - BAR_HEIGHT - m.bar_gap - row_height;
    // Five covers of 96 with gaps of 12 make 528 points, 572 with edges of 22: too wide for 390,
    // so the strip scrolls. One that fits is made exactly as wide as the screen, which leaves
    // nothing to scroll, and its sleeves are centred.
    const bool fits = strip + 2.0f * m.edge <= width;

    row_->set_rect({{0.0f, top}, {width, row_height}});
    strip_->set_min_size({fits ? width : strip + 2.0f * m.edge, row_height});
    float x = fits ? (width - strip) / 2.0f : m.edge;
    for (Sleeve* sleeve : sleeves_) {
        // The current sleeve stands higher by the lift, the others that much lower, within the
        // same row height.
        sleeve->set_rect({{x, HEADROOM + (sleeve->current ? 0.0f : m.lift)}, {m.cover, m.cover}});
        x += m.cover + m.gap;
    }

    const float title_size = m.low     ? Tokens::TYPE.secondary
                             : m.phone ? Tokens::TYPE.body
                                       : Tokens::TYPE.large;
    const float artist_size = m.phone ? Tokens::TYPE.caption : Tokens::TYPE.secondary;
    const float larger = std::min(reading_growth(*this), LARGEST_WORDS);
    // The font sizes must be set before natural_size() is asked below, or the labels would be
    // stacked by their old heights.
    title_->set_font_size(title_size * larger);
    artist_->set_font_size(artist_size * larger);
    float bottom = top - 1.0f;  // clear of the ring
    // Artist first, because the stack grows upwards and the title belongs on top.
    for (Label* label : {artist_, title_}) {
        if (!label->visible())
            continue;
        const float height = label->natural_size().y;
        label->set_rect({{m.edge, bottom - height}, {width - 2.0f * m.edge, height}});
        bottom -= height;
    }
    shade_top_ = bottom - 40.0f;
    // Handed over as a share of the height: words that begin at 633 of 844 points give 0.75.
    keep_clear(bottom / room().y);
}

// What the crow mutters floats above the words here.
void RecordSongs::keep_clear(float lowest) {
    if (gameplay_.director && gameplay_.director->bubble)
        gameplay_.director->bubble->lowest = lowest;
}

void RecordSongs::bring_into_view() {
    const Measures m = measures();
    row_->settle();
    // With the fourth of those five sleeves, 3 * 108 + 22 + 48 puts its middle at 394. Centring it
    // on 390 points asks for an offset of 199, which is held to the 182 there are. If all sleeves
    // fit, the limit brings the offset to zero.
    const float middle =
        static_cast<float>(player_.style()) * (m.cover + m.gap) + m.edge + m.cover / 2.0f;
    row_->set_offset({std::clamp(middle - room().x / 2.0f, 0.0f, row_->limit()), 0.0f});
}
