#pragma once

#include <functional>
#include <initializer_list>
#include <string>
#include <vector>

#include "features/tea/tea_signals.h"
#include "platform/base/random.h"
#include "platform/tree/node.h"

class CrowBehavior;
struct Household;
class PlayToy;
class SpaceNode;
class TeaTimeStage;

struct TeaCrowTuning {
    float nudge_every_s = 9.0f;
    float come_cap_s = 8.0f;              // for its way to the table,
    float walk_cap_s = 6.0f;              // and for the others: then it acts where it is
    float lid_m = 0.2f;                   // from the pot's middle, to knock
    float step_back_m = 0.4f;             // so far it does without turning round
    float proud_s = 1.6f;                 // until it begins to wait
    float sits_after_s = 1.8f;            // of joy
    float beats_s[2]{8.0f, 15.0f};        // between two small things while it sits at the window
    float slower = 1.2f, slowest = 6.0f;  // longer each time, also at an empty cup: some sit there
                                          // for an hour
    float warms_itself = 0.25f;           // chance of each to doze off against its cup, once a tea
};

// The crow's side of the tea: its ways, its knock on the lid, how it waits for the player to pour,
// and how it sits beside them at the window. `TeaTime` says when.
class TeaCrow final : public Node, public CrowTeaSignals {
public:
    static constexpr const char* CLAIM = "tea_time";

    TeaCrow() : Node("TeaCrow") {}
    void bind(Household& gameplay);

    // Without a table it drinks alone, from what it has.
    void begin(TeaTimeStage* table, SpaceNode* room_pot);
    void finish();
    void go_home();
    void step(float dt);

    void go_to_table();
    [[nodiscard]] bool underway() const;
    // It walks where it has to be first.
    void go_and_knock();
    void go_and_serve();
    [[nodiscard]] bool has_errand() const { return errand_ != Errand::NONE; }

    void begin_waiting();
    void wait_for_tea(bool player_pours);
    void push_pot();  // pours by itself
    void set_pot_down();
    void rock_pot();  // the room's, when it drinks alone

    void rejoice(bool then_sits);
    void sip(bool with_player);
    void forget_sip() { sipped_ = false; }
    void drink_up();  // what the player has left
    void breathe_out();

    void begin_rest();
    void rest(bool talking);

    [[nodiscard]] bool sitting() const { return sitting_; }

    TeaCrowTuning tuning;

private:
    enum class Errand { NONE, COME, KNOCK, SERVE, DRINK_UP, BACK };
    void set_out(Errand errand, Vec3 where);
    void do_errand();
    void walk_to(Vec3 place);
    void knock();
    void serve();
    void nudge();
    void drink_up_now();

    bool play_first(std::initializer_list<const char*> clips);
    void drink(std::initializer_list<const char*> clips);
    void turn_then(Vec3 point, std::function<void()> act);
    void face_player(std::function<void()> then = {});
    void face_player_after(double delay_s);
    void in_a_while(double delay_s, std::function<void()> act);  // if tea still goes on by then
    void expect();
    void glance();
    void sit_down();
    void stand_up();
    void small_thing();
    void on_clip_event(const std::string& clip, const std::string& event);
    void on_clip_finished(const std::string& clip);

    [[nodiscard]] Vec3 pot_centre() const;
    [[nodiscard]] Vec3 lid_point(Vec3 from) const;  // where it stands to reach the pot
    [[nodiscard]] float next_beat() {
        return random_.range(tuning.beats_s[0], tuning.beats_s[1]) * slowed_;
    }

    Household* gameplay_ = nullptr;
    CrowBehavior* crow_ = nullptr;
    TeaTimeStage* table_ = nullptr;
    Ref<SpaceNode> room_pot_;
    std::shared_ptr<Tween> rocks_;
    Vec3 pot_stood_;     // its rotation
    Ref<PlayToy> dish_;  // put away for the tea
    Random random_;
    bool here_ = false;
    std::vector<Ticket> later_;
    Ticket sits_;

    Errand errand_ = Errand::NONE;
    float errand_s_ = 0.0f;
    std::vector<Vec3> way_;
    bool awake_ = false;

    // Seconds until the next of each; 0: none is due.
    float nudge_left_ = 0.0f, glance_left_ = 0.0f, beat_left_ = 0.0f;
    float slowed_ = 1.0f;
    bool glances_at_pot_ = false;
    bool sipped_ = false, sitting_ = false, stretching_ = false, warmed_ = false;
};
