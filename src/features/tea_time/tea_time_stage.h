#pragma once

#include <string>
#include <vector>

#include "features/tea/tea_table.h"
#include "platform/base/random.h"
#include "platform/canvas/canvas_stage.h"

struct Household;
class Label;
class RoomButton;

// The player's side of the tea: the table on the sill, the camera before it, and the fingers. It
// knows nothing of how far the tea has come; `TeaTime` leads it.
class TeaTimeStage final : public CanvasLayer {
public:
    static constexpr const char* LEASE = "tea_time";

    explicit TeaTimeStage(Household& gameplay, TeaThings things);

    struct Guest {  // who sits there, and what stood there before
        SpaceNode* room_pot = nullptr;
        std::string season;
        CrowTeaSignals* crow = nullptr;
    };
    bool begin(const Guest& guest);  // false: there is no tea set, and nothing has changed
    void end();
    void leave_by_user();
    [[nodiscard]] bool active() const { return table_ != nullptr; }  // until the camera is back

    // The crow and the tea.
    void set_cup(TeaCup cup);
    void push_cup(TeaCup cup);
    void put_flower(std::string_view kind);
    void fill_cup(TeaCup cup, float seconds);
    void crow_sip(TeaCup cup);
    void lid_tap();
    void hint_pot();
    void hint_cup();  // that one drinks from it
    void hide_hint();
    [[nodiscard]] bool pot_held() const { return table_ && table_->pot_held(); }
    [[nodiscard]] Vec3 pot_centre() const;
    [[nodiscard]] Vec3 cup_place(TeaCup cup) const;
    [[nodiscard]] float fill(TeaCup cup) const;  // 1 without a table

    Signal<TeaCup, float> poured;  // and how full it is
    Signal<> sip_start, sip_end;   // from the player's cup
    Signal<> left;
    Signal<> closed;  // the camera is back

protected:
    void ready() override;
    void process(double dt) override;
    void notice(Notice what) override;
    void unhandled_input(InputEvent& event) override;

private:
    void make_table(const Guest& guest);
    void hide_what_stands_there(SpaceNode* room_pot);
    void keep_hidden();
    void place_pot();
    void finish_leaving();
    void touch(InputEvent& event);
    void pinch(bool begins);
    void go_on(Vec2 point);                                           // one finger is left of two
    void bring_cup(TeaCup cup, Vec3 from, float seconds, Ease ease);  // from beside its place
    [[nodiscard]] bool served() const;
    void show_hint(std::string_view words);
    void shine(SpaceNode& thing);
    void on_poured(TeaCup cup, float level);
    void lay_out();

    Household& gameplay_;
    TeaThings things_;
    TeaTable* table_ = nullptr;
    std::unique_ptr<TeaView> view_;
    bool leaving_ = false;
    int lease_ = 0;
    std::vector<Ref<SpaceNode>> hidden_;  // of the room, for so long
    Ref<SpaceNode> room_pot_;             // one of them
    Ref<SpaceNode> riser_, lid_;
    Vec3 lid_home_;
    std::shared_ptr<Tween> lid_hops_;
    Random random_;

    Control* surface_ = nullptr;
    RoomButton* back_ = nullptr;
    Label* hint_ = nullptr;

    struct Finger {
        int id;
        Vec2 at;
    };
    std::vector<Finger> fingers_;            // as they came
    bool looking_ = false, looked_ = false;  // it turns the view; it did before a second one came

    bool waits_for_tea_ = false, hinted_ = false, tells_how_ = false;
    float idle_s_ = 0.0f;
    int flowers_[2]{};
};
