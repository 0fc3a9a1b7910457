#pragma once

#include <string>

#include "platform/canvas/canvas_view.h"
#include "platform/space/visual.h"
#include "platform/tree/signal.h"
#include "room/touch.h"

class GameSession;
class Inspection;

struct TearCalendarTuning {
    Vec2 page{0.19f, 0.22f};  // metres
    float torn_at = 0.62f;    // how far it has rolled up when it comes off
    float tear_s = 0.32f, fall_s = 0.42f, back_s = 0.3f;
    float follows = 1.05f, eases = 0.42f;  // curl under the finger: 1.05 (2 s) ^ 0.42, s in metres
    float swipe_pt = 40.0f, least_way_pt = 20.0f, full_swipe_pt = 200.0f;
};

// The calendar on the wall shows yesterday until the player tears it off, once a day. The page
// follows the finger, comes off at a swipe or a tap, and falls.
class TearCalendar final : public Node, public DirectHandler {
public:
    static constexpr const char* PIECE = "tear_calendar_01";

    explicit TearCalendar(const TearCalendarTuning& tuning = {}) : tuning_(tuning) {}
    void setup(SpaceNode& piece, const GameSession& session, Inspection& inspection);

    [[nodiscard]] std::string today() const;
    [[nodiscard]] static std::string shift(const std::string& date, int days);
    [[nodiscard]] std::string page_date() const;  // on the top page
    // What one reads there, at most a moment behind it.
    [[nodiscard]] const std::string& printed_date() const { return upper_.date; }
    [[nodiscard]] bool can_tear() const;
    bool tear(float strength = 1.0f);  // true when the page comes off

    bool tap(Vec2 point) override;
    void begin_pointer(Vec2 point) override;
    bool drag_pointer(Vec2 point) override;
    bool end_pointer(bool cancelled) override;
    [[nodiscard]] bool has_pointer() const override { return start_.finite(); }

    Signal<const std::string&> torn;  // today's date, once it is remembered

protected:
    void process(double dt) override;

private:
    struct Page {
        MeshNode* sheet = nullptr;
        CanvasView* canvas = nullptr;
        MaterialRef paper;
        std::string date;  // "" while it is blank
    };
    static void write_name(SpaceNode& piece);
    Page make_page(SpaceNode& top, const char* name, float behind);
    void print(Page& page, const std::string& date);
    void refresh();
    void curl(float amount);
    void fall(float b);
    void remember();
    void tug();
    [[nodiscard]] Vec2 on_page(Vec2 point) const;  // metres from its upper middle; none beside it

    TearCalendarTuning tuning_;
    const GameSession* session_ = nullptr;
    Ref<SpaceNode> top_;  // where the pages hang
    Page upper_, lower_;
    std::string last_torn_;
    float curl_ = 0.0f;
    bool busy_ = false;
    std::shared_ptr<Tween> move_;
    Vec2 start_ = Vec2::none(), grasped_;
    bool swiped_ = false;
    double looked_s_ = 0.0;
};
