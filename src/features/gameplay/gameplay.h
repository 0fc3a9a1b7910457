#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "features/household/household.h"
#include "room/room_gestures.h"
#include "room/room_neighbours.h"

// Brings the room to life: makes every service and feature in one fixed order once the room's own
// nodes are ready, and hands each the household that it fills.
class Gameplay final : public Node, public Household, public RoomGesturesHost, public CloseUpHost {
public:
    Gameplay() : Node("Gameplay") { modules = this; }

    // What the player writes down; false when it cannot be kept.
    bool update_player_name(std::string_view name);
    bool update_identity(std::string_view name);  // the crow's
    bool teach_greeting(std::string_view text);

    void pet();  // as a page or a run asks for it, without a finger

    GameSession::EraseResult erase_all_data(const std::string& root = user_folder()) override;

    [[nodiscard]] RoomGestures* room_gestures() override;
    [[nodiscard]] bool drags_past_edge() const override;

    bool open_closeup(const std::string& id) override;
    [[nodiscard]] bool closeup_switch_locked() const override;
    [[nodiscard]] bool holds_view() const override;
    bool end_activity() override;

    // The quiet hour, as `CompanionSession` keeps it.
    bool request_companion(std::string_view mode, bool breathe = false);
    bool companion_from_star(std::string_view mode);
    void end_companion(std::string_view reason = "user");
    [[nodiscard]] bool in_focus() const override;

    bool auto_arrive = true;  // the crow comes by itself
    void start_arrival() override;
    bool complete_box_entry() override;

protected:
    void ready() override;
    void process(double dt) override;
    void notice(Notice what) override;

private:
    void initialize();
    void show_crow(bool on);
    template <typename T>
    T& make_service(const char* label);
    void economy_setup();
    void follow_profile(const std::vector<std::string>& sections);
    void refresh_scene();
    void join_room_things();
    void lamp_switched();
    void on_cue(const std::string& cue);
    void open_tin();
    Sequence mark_first_frames();

    double tick_ = 0.0;  // seconds since the last once-a-second tick
};
