/*
 * Runs a calendar with a page for each day, torn off by finger. Two sheets are enough: the upper
 * one shows the current page and the lower one the date after it. A drag rolls the upper sheet
 * with curl(), and a swipe or a tap calls tear(), which lets it roll on, fall and end in
 * remember(). There the date is saved and the same sheet returns as the next page. last_torn_
 * decides which date is shown, and busy_ keeps other movements out while a tear or a tug runs.
 */
#include "features/room_set/tear_calendar.h"

#include <algorithm>
#include <cmath>

#include "core/game_session.h"
#include "features/room_set/calendar_sounds.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/canvas/canvas.h"
#include "platform/canvas/control.h"
#include "platform/canvas/world_text.h"
#include "platform/device/settings_file.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "ui/tokens.h"

namespace {

constexpr Vec2 CANVAS{640, 740};  // pixels
constexpr int ACROSS = 12, DOWN = 18;
// A small gap between the sheets, which would flicker through each other in one plane.
constexpr float BEHIND_M = 0.0006f;
constexpr double LOOKS_EVERY_S = 20.0;  // whether it is another day
constexpr Color PAPER_HIGH = Color::hex(0xf7eddc), PAPER_LOW = Color::hex(0xe5dbcb),
                EDGE = Color::hex(0x6b5243), INK = Color::hex(0x3a2e28),
                MONTH = Color::hex(0xb5533c);

std::string file() {
    return user_path("mossglade_calendar.cfg");
}

// Noon of a date, so that a day more or less is always the next or the last one.
double noon(const std::string& date) {
    DateTime at;
    std::sscanf(date.c_str(), "%d-%d-%d", &at.year, &at.month, &at.day);
    at.hour = 12;
    return unix_time_of(at, 0);
}

// One date on paper that was cut by hand.
class DatePrint final : public Control {
public:
    std::string month, day;

protected:
    void draw(Canvas& canvas) override {
        const Vec2 from{10, 6}, to = size() - Vec2{10, 8};
        canvas.gradient({from, to - from}, {{0.0f, PAPER_HIGH}, {1.0f, PAPER_LOW}});
        canvas.polyline({from, {to.x, from.y + 2}, to, {from.x + 1, to.y - 1}}, 5, EDGE, true);
        write(canvas, {{month, digits(), 92}, {"月", Font::load(Tokens::FONT_UI), 80}}, 158, MONTH);
        write(canvas, {{day, digits(), 380}}, 412, INK);
    }

private:
    static FontPtr digits() { return Font::load("assets/fonts/Fraunces-Digits.ttf"); }
    // In the middle, around the height `at`.
    void write(Canvas& canvas, std::vector<TextSpan> text, float at, Color color) {
        const TextLayout layout(std::move(text), {});
        canvas.text(layout, {(size().x - layout.size().x) / 2, at - layout.size().y / 2},
                    {.color = color});
    }
};

}  // namespace

void TearCalendar::setup(SpaceNode& piece, const GameSession& session, Inspection& inspection) {
    session_ = &session;
    // Without this node the calendar stays inert: process() and tear() return early as long as
    // top_ is empty.
    top_ = piece.find_below<SpaceNode>("PageTop");
    if (!top_)
        return;
    join_group("mossglade_calendar");
    inspection.answer_for(PIECE, *this, {.touches = this, .priority = 100});
    write_name(piece);
    // Has to be read before refresh(), which works out the printed date from it.
    last_torn_ = SettingsFile(file()).get("calendar", "last_torn").to_text();
    lower_ = make_page(*top_, "UnderSheet", -BEHIND_M);
    upper_ = make_page(*top_, "TopSheet", 0.0f);
    // Needs both pages, as it shapes the upper sheet and hides the lower one.
    curl(0.0f);
    refresh();
}

// In place of what the model has on its head.
void TearCalendar::write_name(SpaceNode& piece) {
    auto* print = piece.find_below<MeshNode>("HeaderPrint");
    if (!print)
        return;
    print->set_visible(false);
    const Box box = print->local_bounds();
    auto& name = print->parent()->make<WorldText>("HeaderName");
    // The name hangs beside the print, under the same parent, so the print's own transform has to
    // be applied. It floats 2 mm before the box.
    name.set_position(print->transform() *
                      Vec3{box.center().x, box.center().y, box.max.z + 0.002f});
    name.set_text("苔苔盒子");
    name.set_font(Font::load(Tokens::FONT_UI));
    name.set_font_size(32);
    name.set_pixel_size(0.00045f);
    name.set_color(INK.with_alpha(0.7f));
}

TearCalendar::Page TearCalendar::make_page(SpaceNode& top, const char* name, float behind) {
    Page page;
    // Each page has its own material, since each carries its own print.
    page.paper = std::make_shared<Material>("materials/features/room_set/calendar_page");
    page.paper->set("size", tuning_.page);
    page.sheet = &top.make<MeshNode>(name);
    page.sheet->set_position({0, 0, behind});
    // The origin is the middle of the upper edge, and y runs down into the negative. curl() works
    // out the flat sheet in the same way, so the two must agree.
    const auto flat = [this](Vec2 uv) {
        return Vec3{(uv.x - 0.5f) * tuning_.page.x, -uv.y * tuning_.page.y, 0};
    };
    MeshRef mesh = make_sheet(ACROSS, DOWN, flat, page.paper);
    mesh->rebuilt_often = true;
    page.sheet->set_mesh(std::move(mesh));
    return page;
}

// --- Dates ---

std::string TearCalendar::today() const {
    return date_text(session_->clock.local_datetime());
}

std::string TearCalendar::shift(const std::string& date, int days) {
    // Reckoned from noon and without a time zone, so that no change of the clocks can skip or
    // repeat a date: a day before 2024-03-01 is 2024-02-29.
    return date_text(date_time(noon(date) + days * 86400.0, 0));
}

std::string TearCalendar::page_date() const {
    const std::string now = today();
    // However many days went by, one page is left to tear. If the last was torn on the 3rd and
    // today is the 7th, the 6th is shown, and tearing it leads to the 7th.
    return last_torn_ == now ? now : shift(now, -1);
}

bool TearCalendar::can_tear() const {
    return top_ && !busy_ && page_date() != today();
}

void TearCalendar::print(Page& page, const std::string& date) {
    // The canvas is made at the first print and used again for every later date.
    if (!page.canvas) {
        page.canvas = &make<CanvasView>(page.sheet->name() + "Print", CANVAS);
        page.canvas->make<DatePrint>("Date").set_size(CANVAS);
        page.paper->set("print", page.canvas->texture());
    }
    // Kept so that process() can tell whether the printed date is still the right one.
    page.date = date;
    const DateTime day = date_time(noon(date), 0);
    auto& print = *page.canvas->find<DatePrint>("Date");
    print.month = std::to_string(day.month);
    print.day = std::to_string(day.day);
    page.canvas->redraw();
}

void TearCalendar::refresh() {
    if (upper_.canvas || upper_.sheet->visible_in_tree())  // it may still be for sale
        print(upper_, page_date());
    if (lower_.canvas)
        print(lower_, shift(page_date(), 1));
}

void TearCalendar::process(double dt) {
    looked_s_ += dt;
    if (!top_ || busy_)
        return;
    // A sheet that has come into view without a print gets it at once instead of at the next look,
    // up to 20 s later.
    const bool blank = !upper_.canvas && upper_.sheet->visible_in_tree();
    if (looked_s_ < LOOKS_EVERY_S && !blank)
        return;
    looked_s_ = 0.0;
    if (upper_.date != page_date())
        refresh();
}

// --- The page ---

// Its lower right corner rolls toward the viewer around a cylinder that runs to the upper left.
void TearCalendar::curl(float amount) {
    curl_ = amount;
    const Vec2 page = tuning_.page, way = Vec2{1, -1}.normalized();
    const float reach = page.length() * 1.04f;
    // The fold is the distance of the crease from the page's middle along the way to the corner.
    // It runs from 0.48 of the reach at 0 to -0.52 at 1, while the roll widens from 3.5 to 6.5 cm.
    const float fold = (1.0f - amount) * reach - 0.52f * reach, roll = 0.035f + 0.03f * amount;
    Surface& surface = upper_.sheet->mesh()->surfaces[0];
    for (std::size_t i = 0; i < surface.positions.size(); ++i) {
        const Vec2 uv = surface.uvs[i];
        const Vec2 flat{(uv.x - 0.5f) * page.x, -uv.y * page.y};
        const float beyond = dot(flat - Vec2{0, -page.y / 2}, way) - fold;
        Vec2 at = flat;
        float height = 0.0f;
        if (beyond > 0.0f) {
            const Vec2 foot = flat - way * beyond;
            // Paper beyond the crease keeps its length: it is wound up to half a turn, and what is
            // left lies flat on top, pointing back. With a roll of 0.05, 0.05 m beyond is one
            // radian, 0.042 m along and 0.023 m high; 0.2 m beyond lies 0.043 m back at a height
            // of 0.1.
            const float angle = beyond / roll;
            const bool rolls = angle < PI;
            at = foot + way * (rolls ? roll * std::sin(angle) : -(beyond - PI * roll));
            height = rolls ? roll * (1.0f - std::cos(angle)) : 2.0f * roll;
        }
        surface.positions[i] = {at.x, at.y, height};
    }
    // The normals follow from the new positions, so they come after the loop and before the mesh
    // is reported as changed.
    surface.make_normals();
    upper_.sheet->mesh()->changed();
    lower_.sheet->set_visible(amount > 0.0f);
    // The lower sheet gets its print when it is first uncovered, not before.
    if (amount > 0.0f && !lower_.canvas)
        print(lower_, shift(page_date(), 1));
    lower_.paper->set("curl", amount);
    lower_.paper->set("near", amount > 0.0f ? 1.0f : 0.0f);
}

bool TearCalendar::tear(float strength) {
    if (!top_ || busy_)
        return false;
    if (!can_tear()) {
        // Today's page stays on. It gives a little and the caller learns that nothing was torn.
        tug();
        return false;
    }
    busy_ = true;
    if (auto* sounds = tree()->first<CalendarSounds>("calendar_audio"))
        sounds->on_tear(std::clamp(strength, 0.3f, 1.0f));
    // Goes on from where the finger has pulled the page, in the share of time that is left: from
    // half of torn_at it takes half of tear_s.
    const float from = curl_, rest = 1.0f - from / tuning_.torn_at;
    move_ = tween();
    move_->run(std::max(0.02f, tuning_.tear_s * rest), Ease::sine_in,
               [this, from](float t) { curl(lerp(from, tuning_.torn_at, t)); });
    move_->run(tuning_.fall_s, Ease::linear, [this](float b) { fall(b); });
    move_->call([this] { remember(); });
    return true;
}

void TearCalendar::fall(float b) {
    const Vec2 page = tuning_.page;
    curl(lerp(tuning_.torn_at, 0.3f, b));
    lower_.paper->set("near", 1.0f - std::min(1.0f, b / 0.2f));
    const float x = -0.55f * page.x * (1 - (1 - b) * (1 - b)) - 0.1f * page.x * std::sin(5 * b);
    // It lifts at first, by about 4 percent of the page's height near b = 0.13, and ends 1.68
    // heights below its place.
    upper_.sheet->set_position(
        {x, page.y * (0.62f * b - 2.3f * b * b), 0.02f + 0.07f * std::sin(PI * b)});
    upper_.sheet->set_rotation({-0.9f * b, 0.5f * std::sin(4 * b), 0.75f * b});
    const float at_s = b * tuning_.fall_s;  // it fades once it is below the calendar
    upper_.sheet->set_transparency(std::clamp((at_s - 0.26f) / 0.15f, 0.0f, 1.0f));
}

// A day that cannot be written down has not been torn off: its page comes back.
void TearCalendar::remember() {
    const std::string now = today();
    SettingsFile saved(file());
    saved.set("calendar", "last_torn", now);
    const bool kept = static_cast<bool>(saved.save());
    // Set before refresh() below, which would otherwise print yesterday's date once more.
    if (kept)
        last_torn_ = now;
    // The fallen sheet goes back over the lower one, flat and opaque, to serve as the next page.
    upper_.sheet->set_position({});
    upper_.sheet->set_rotation({});
    upper_.sheet->set_transparency(0.0f);
    curl(0.0f);
    refresh();
    // Free again before the signal goes out, so a listener finds the calendar ready.
    busy_ = false;
    if (kept)
        torn.emit(now);
}

void TearCalendar::tug() {
    busy_ = true;
    if (auto* sounds = tree()->first<CalendarSounds>("calendar_audio"))
        sounds->on_tug();
    move_ = tween();
    move_->run(0.16f, Ease::sine_out, [this](float t) { curl(0.16f * t); });
    // This easing shoots past 1 before it comes to rest, which would make the curl negative; the
    // limit holds the page flat instead.
    move_->run(0.3f, Ease::back_out, [this](float t) { curl(std::max(0.0f, 0.16f * (1 - t))); });
    move_->call([this] { busy_ = false; });
}

// --- The finger ---

Vec2 TearCalendar::on_page(Vec2 point) const {
    // Takes the point on the screen into the page's own space and meets the plane z = 0 there, so
    // the result is in the same metres as the flat sheet. A ray along the plane gives none.
    const Ray ray = SpaceWorld::main(*tree()).camera()->ray(point);
    const Transform into = top_->global_transform().inverse();
    const Vec3 from = into * ray.from, way = into.basis * ray.direction;
    if (std::abs(way.z) < 1e-4f)
        return Vec2::none();
    return (from + way * (-from.z / way.z)).xy();
}

void TearCalendar::begin_pointer(Vec2 point) {
    swiped_ = false;
    start_ = Vec2::none();
    const Vec2 at = on_page(point), page = tuning_.page;
    // The page spans half its width to either side. A touch may miss it by 5 percent of its size
    // at the sides and below, and by 2 cm above.
    if (std::abs(at.x) > 0.55f * page.x || at.y < -1.05f * page.y || at.y > 0.02f)
        return;
    start_ = point;
    grasped_ = at;
    // While busy the movement must run on, because its last step is what clears busy_.
    if (move_ && !busy_)
        move_->stop();  // it may still fall back from the last pull
}

bool TearCalendar::drag_pointer(Vec2 point) {
    if (!start_.finite())
        return false;
    if (swiped_ || busy_)
        return true;
    const Vec2 way = (point - start_) / Tokens::pt(*this, 1.0f);
    if (can_tear()) {  // it comes along
        const Vec2 moved = on_page(point) - grasped_;
        // Just the part of the movement toward the upper left counts; a pull down or to the right
        // leaves the page flat.
        const float toward = std::max(0.0f, dot(moved, Vec2{-1, 1}.normalized()));
        // Stops short of torn_at, so that following the finger does not tear the page; that takes
        // the swipe below.
        curl(std::min(tuning_.torn_at * 0.95f,
                      tuning_.follows * std::pow(2.0f * toward, tuning_.eases)));
    }
    // On the screen up is negative. The swipe has to be long enough and lead clearly up or to the
    // left.
    if (way.length() > tuning_.swipe_pt &&
        (way.y < -tuning_.least_way_pt || way.x < -tuning_.least_way_pt)) {
        // Set before tear(), and also when that ends in a tug: the rest of this drag then does
        // nothing more.
        swiped_ = true;
        tear(std::clamp(way.length() / tuning_.full_swipe_pt, 0.4f, 1.0f));
    }
    return true;
}

bool TearCalendar::end_pointer(bool) {
    const bool held = start_.finite();
    start_ = Vec2::none();
    if (held && !swiped_ && !busy_ && curl_ > 0.0f) {  // let go too early
        const float from = curl_;
        move_ = tween();
        // The easing overshoots here too, hence the limit at zero. begin_pointer() may stop this
        // when the page is grasped again.
        move_->run(tuning_.back_s, Ease::back_out,
                   [this, from](float t) { curl(std::max(0.0f, from * (1 - t))); });
    }
    return held && swiped_;
}

bool TearCalendar::tap(Vec2 point) {
    // Used here as a test of whether the point is on the page. The start is cleared right after,
    // so no drag is left open.
    begin_pointer(point);
    const bool on = start_.finite();
    start_ = Vec2::none();
    if (on)
        tear(0.8f);
    return on;
}
