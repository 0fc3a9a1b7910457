#pragma once

#include <functional>
#include <string>

#include "core/arrival.h"
#include "features/entry/entry_moment.h"
#include "platform/base/transform.h"
#include "platform/tree/node.h"

class CameraRig;
class Column;
class EntryView;
struct Household;
class TinSounds;
class TurnedCrow;
struct Pointer;

// Brings the player into the room. The first time they stand in the dark, hear a voice out of a
// shut tin, open it and go through its mouth; every later time the room is simply there.
//
// It stands below the room's root, before `Gameplay`.
class EntryFlow final : public Node, public Arrival {
public:
    EntryFlow() : Node(Arrival::NODE) {}

    bool auto_start = true;

    // The desk in the dark and the way through the tin's mouth, or white light.
    static bool new_opening_on();
    static bool skip_onboarding_on();  // developers go straight into the room

    [[nodiscard]] EntryState state() const { return now_.state; }
    [[nodiscard]] const EntryMoment& moment() const { return now_; }
    [[nodiscard]] bool active() const override { return active_; }
    [[nodiscard]] bool introduces() const override { return now_.state != EntryState::INACTIVE; }
    [[nodiscard]] bool in_the_dark() const override {
        return active_ && now_.state == EntryState::DARK_CONVERSATION;
    }
    [[nodiscard]] bool back_turned() const override;

protected:
    void entered() override;
    void process(double dt) override;
    void notice(Notice what) override;

private:
    void begin(Household& gameplay);
    void set_state(EntryState state);
    void step_state(float dt);
    void resume();
    [[nodiscard]] bool boot_page_gone() const;
    [[nodiscard]] bool nobody_speaks() const;
    void on_waiting(const std::string& event);
    void on_line(const std::string& tone, bool ambient);
    void stir();

    // The player's hand on the lid.
    void hear(const Pointer& pointer);
    void press(const Pointer& pointer);
    void pull(Vec2 to);
    void let_go(bool cancelled);

    // What the states bring about.
    void reveal_world();
    void start_portal();
    void turn_crow_away();
    [[nodiscard]] bool not_seen_yet() const;
    void start_push();
    void try_handoff();
    void finish();
    void finish_return();

    void hold_camera();
    void release_camera();
    void move_camera();

    void hear_through_lid();
    void tell_tin(const std::function<void(TinSounds&)>& what) const;

    void night_lights();
    void turn_lights_on();
    void skip_onboarding();
    void build_developer_page(Column& page);

    Household* gameplay_ = nullptr;
    Ref<EntryView> view_;
    TurnedCrow* crow_ = nullptr;

    EntryMoment now_;
    EntryTimes times_;
    bool active_ = false;
    bool suspended_ = false;  // the app is paused
    bool allow_dialogue_ = false;
    bool new_opening_ = true;
    int lease_ = 0;
    float silent_s_ = 0.0f;  // in the dark, with nobody to speak
    double left_at_ = -1.0;  // when the app was last paused, Unix time

    struct Hand {
        bool on = false, pulls = false;
        int finger = 0;
        Vec2 from;
    };
    Hand hand_;
    float let_go_at_ = 0.0f;  // `opening` when the hand left the lid

    bool camera_held_ = false;
    Transform seat_;  // where the camera was when it was taken
    float seat_fov_ = 46.0f;
};
