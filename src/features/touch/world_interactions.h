#pragma once

#include <string>
#include <vector>

#include "platform/tree/node.h"
#include "room/room_gestures.h"
#include "room/touch.h"

class CrowBehavior;
class CrowTouch;
struct Household;

// Decides what a touch in the room means. Each one is offered in this order: to the sparkles, the
// running game, the features that asked for it, the crow, and the room's things.
class WorldInteractions final : public Node, public RoomGestures {
public:
    static constexpr double DOUBLE_TAP_S = 0.3;
    static constexpr float SHORT_PRESS_S = 0.35f;  // in the follow view, hides its buttons

    void bind(Household& gameplay);

    // Higher priorities are asked first, of equal ones the earlier. Joining again moves it back.
    void add_direct_handler(DirectHandler& handler, int priority = 0);
    void remove_direct_handler(const DirectHandler& handler);
    // Those that joined, and the one of the thing that is looked at closely.
    [[nodiscard]] std::vector<DirectHandler*> direct_handlers() const;
    // The same for reading: "name:script:priority" each; what is written in C++ has no script.
    [[nodiscard]] std::vector<std::string> direct_order() const;

    bool handle_tap(Vec2 point) override;
    void begin_pointer(Vec2 point) override;
    bool drag_pointer(Vec2 point) override;
    bool end_pointer(bool cancelled = false, Vec2 last = Vec2::none()) override;
    void pinch() override;
    void cancel() override;

    void crow_tap(Vec2 point);
    void look_at_crow();                                    // closely, whatever it does
    void record_pet();                                      // the crow has been petted
    [[nodiscard]] std::string target_at(Vec2 point) const;  // "crow", another thing's id or ""
    [[nodiscard]] Vec2 pointer_pos() const { return press_.at; }
    [[nodiscard]] bool drags_past_edge() const;  // the finger holds something

    // During a focus session only the record player and the window stay in use.
    [[nodiscard]] bool focusing() const;
    [[nodiscard]] bool focus_record_open() const;

    CrowTouch* touch = nullptr;
    Ref<CrowCamera> camera;
    Ref<CarryTouch> carry;
    Ref<PlayTouch> play;
    Ref<HarvestPull> harvest;
    Ref<RoomChrome> chrome;
    Ref<WindowTouch> window;
    Ref<QuietHour> quiet_hour;
    Ref<DirectHandler> quiet_cup;  // stands beside somebody who works, and is asked first

protected:
    void process(double dt) override;

private:
    struct Handler {
        Ref<DirectHandler> handler;
        int priority;
    };
    static std::vector<Handler>::const_iterator place_for(const std::vector<Handler>& all,
                                                          int priority);
    [[nodiscard]] std::vector<Handler> present_handlers() const;
    enum class Taker { NOBODY, GAME, SPARKLES, HARVEST };
    struct Press {
        bool down = false;
        Taker taker = Taker::NOBODY;
        Vec2 start, at;
        std::string on;         // what lies under its start
        bool consumed = false;  // somebody has taken it for good
        bool may_pet = false;
        bool moved = false;
        float seconds = 0.0f;
        float tried_s = 0.0f;  // when it last wanted to lift the crow, which may not be ready
    };

    bool focus_tap(Vec2 point);
    void empty_follow_tap();
    void sweep_sparkles(Vec2 point);
    void drop_handlers();
    [[nodiscard]] SparkleTouch* sparkles() const;
    [[nodiscard]] bool on_sparkle(Vec2 point) const;
    [[nodiscard]] bool following() const { return camera && camera->following(); }
    [[nodiscard]] bool still_on_crow(Vec2 point) const;
    void try_pet();
    void try_carry();
    void single_tap();
    void double_tap();
    void present_when_still();
    void open_menu_when_ready(double dt);

    Household* gameplay_ = nullptr;
    CrowBehavior* crow_ = nullptr;
    std::vector<Handler> handlers_;
    Press press_;
    bool petting_ = false;
    double tap_left_s_ = 0.0;  // a first tap on the crow waits for a second one
    Vec2 tap_point_;
    double on_crow_s_ = 0.0;  // so long a finger where it was pressed is on it, wherever it moves
    Vec2 on_crow_at_;
    int touch_barks_ = 0;
    bool wants_to_present_ = false;
    double menu_left_s_ = 0.0;  // how long the crow may take to get ready for a talk
};
