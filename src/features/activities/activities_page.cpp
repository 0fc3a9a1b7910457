/*
 * Draws the activities page and turns taps into calls on Activities. build() goes by two pieces of
 * state: chooses_breath_ swaps the whole page for the choice of a length, and unlock_hint_ adds a
 * line below the cards. The handlers change that state first and then have the UI turn or refresh
 * the page, so that the next build shows it. The panel is closed before an activity starts, and a
 * refused one makes its card wobble.
 */
#include "features/activities/activities_page.h"

#include <algorithm>
#include <numbers>

#include "features/household/household.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/picture_box.h"

namespace {

constexpr int BREATH_MINUTES[]{1, 3, 5}, BREATH_DEFAULT = 3;
constexpr float RING = 84, RING_GAP = 22, BESIDE = 30;  // points

struct Together {
    const char *mode, *icon, *name;
};
constexpr Together TOGETHER[]{
    {"study", "drawn/study", "一起学习"},
    {"relax", "drawn/relax", "一起放松"},
};

// How long to breathe: the fuller the ring, the longer.
class LengthRing final : public Button {
public:
    LengthRing(float side, float share, bool chosen) : share_(share), chosen_(chosen) {
        set_flat(true);
        set_min_size({side, side});
    }

protected:
    void draw(Canvas& canvas) override {
        constexpr float TOP = -std::numbers::pi_v<float> / 2, ROUND = 2 * std::numbers::pi_v<float>;
        const Vec2 middle = size() / 2;
        // On a side of 84 the radius is 0.38 * 84 = 31.9 and the band 0.16 * 31.9 = 5.1 wide.
        // While held, the ring shrinks to 94 percent.
        const float radius = 0.38f * std::min(size().x, size().y) * (held() ? 0.94f : 1.0f);
        const float width = std::max(3.0f, 0.16f * radius);
        canvas.ring(middle, radius, width, Tokens::PANEL_INK.with_alpha(0.16f));
        const Color gold = Tokens::ACCENT.with_alpha(chosen_ ? 1.0f : 0.75f);
        if (share_ < 1.0f)
            canvas.arc(middle, radius, TOP, TOP + share_ * ROUND, width, gold);
        else
            canvas.ring(middle, radius, width, gold);
        // The disc grows with the share as well: 0.31 of the radius for 3 minutes (share 0.6) and
        // 0.4 for 5.
        canvas.circle(middle, radius * (0.18f + 0.22f * share_),
                      Tokens::ACCENT.with_alpha(chosen_ ? 0.45f : 0.25f));
    }

private:
    float share_;
    bool chosen_;
};

}  // namespace

// The Activities node has to be among the modules before the page is made, since the result of
// find() is dereferenced here.
ActivitiesPage::ActivitiesPage(Household& gameplay, WorldUi& ui)
    : activities_(*gameplay.modules->find<Activities>(Activities::NODE)), ui_(ui) {}

void ActivitiesPage::build(PageSpace& page) {
    if (chooses_breath_)
        return choose_breath(page);
    if (activities_.start_together)
        together(page);
    small_activities(page);
}

void ActivitiesPage::choose_breath(PageSpace& page) {
    page.add_back("activities_back", [this] {
        chooses_breath_ = false;
        ui_.turn_page(-1);
    });
    auto& row = page.column.make<Row>("Lengths");
    row.set_fit(Fit::CENTER, Fit::START);
    row.set_gap(RING_GAP);
    // All of them stay in sight, however large the player has the system write.
    const float room = CanvasLayer::of(page.column)->room().x - BESIDE;
    // Three rings and two gaps share the width, so the 3 and the 2 go with the number of entries
    // in BREATH_MINUTES. A room of 260 gives (260 - 44) / 3 = 72; at 300 the result of 85.3 is
    // held to 84.
    const float side = std::min(RING, (room - 2 * RING_GAP) / 3);
    for (const int minutes : BREATH_MINUTES) {
        auto& cell = row.make<Column>("Cell");
        auto& ring = cell.make<LengthRing>("Ring", side, static_cast<float>(minutes) / 5.0f,
                                           minutes == BREATH_DEFAULT);
        ring.pressed.connect([this, minutes] {
            ui_.close_panel();
            activities_.start_breath(minutes);
        });
        page.keep(format("breath_%d", minutes), ring);
        page.text(cell, format("%d 分钟", minutes), Tokens::TYPE.secondary, Tokens::PANEL_INK2)
            .set_align(Align::CENTER);
    }
}

void ActivitiesPage::together(PageSpace& page) {
    page.section("一起");
    TileGrid& tiles = page.tiles(page.column);
    for (const Together& card : TOGETHER)
        page.tile(tiles,
                  {.id = std::string("together_") + card.mode,
                   .name = card.name,
                   .picture = PageKit::icon(card.icon)},
                  [this, &card] { start_together(card.mode); });
}

void ActivitiesPage::small_activities(PageSpace& page) {
    if (std::ranges::none_of(Activities::SMALL,
                             [this](const auto& small) { return activities_.offered(small.id); }))
        return;
    page.section("小活动");
    TileGrid& tiles = page.tiles(page.column);
    // The tile's id is the one that pick() hands to wobble(). A dim card can still be tapped,
    // which brings up its unlock line.
    for (const Activities::Small& small : Activities::SMALL) {
        if (activities_.offered(small.id))
            page.tile(tiles,
                      {.id = std::string("activity_") + small.id,
                       .name = activities_.name(small),
                       .picture = PageKit::icon(small.icon),
                       .dim = !activities_.learned(small.id)},
                      [this, &small] { pick(small); });
    }
    if (unlock_hint_.empty())
        return;
    Label& line = page.text(page.column, activities_.unlock_line(unlock_hint_),
                            Tokens::TYPE.secondary, Tokens::PANEL_INK2);
    line.set_name("UnlockLine");
    line.set_align(Align::CENTER);
}

void ActivitiesPage::pick(const Activities::Small& activity) {
    const std::string_view id = activity.id;
    if (!activities_.learned(id)) {
        // A second tap on the same card takes the line away again. The label exists only after the
        // refresh, so the search and the scrolling have to follow it.
        unlock_hint_ = unlock_hint_ == id ? "" : id;
        ui_.refresh_page();
        ui_.sheet().settle();
        if (const auto* line = ui_.sheet().column->find<Label>("UnlockLine"))
            ui_.sheet().scroll->show(*line, Tokens::SPACE.lg);  // a low screen ends above it
        return;
    }
    unlock_hint_.clear();
    if (!activities_.can_start(id)) {
        ui_.wobble("activity_" + std::string(id));
    } else if (id == "breathe") {
        chooses_breath_ = true;
        ui_.turn_page(1);
    } else {
        ui_.close_panel();
        // Whatever is not tea starts the clapping here, so a further entry in SMALL needs a branch
        // of its own.
        id == "tea" ? activities_.start_tea() : activities_.start_clap();
    }
}

// Refused: the page is there again, and its card shakes its head.
void ActivitiesPage::start_together(const std::string& mode) {
    // Held locally, so that the wobble after open_panel() does not go through this page object
    // again.
    WorldUi& ui = ui_;
    ui.close_panel();
    if (activities_.start_together(mode))
        return;
    ui.open_panel("activities");
    ui.wobble("together_" + mode);
}
