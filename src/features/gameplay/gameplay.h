#pragma once

#include <string>
#include <vector>

#include "features/household/household.h"
#include "room/room_gestures.h"
#include "room/room_neighbours.h"

// Brings the room to life: makes every service and feature in one fixed order once the room's own
// nodes are ready, and hands each the household that it fills.
class Gameplay final : public Node,
                       public Household,
                       public RoomGesturesHost,
                       public CloseUpHost {
public:
    Gameplay() : Node("Gameplay") {}

    GardenResult give_peanuts(int amount, const std::string& gift_id,
                              std::optional<Vec3> from = {}) override;

    [[nodiscard]] int unformed_drops() const override;
    bool form_drop() override;

    bool update_player_name(std::string_view name) override;
    bool update_identity(std::string_view name) override;
    bool teach_greeting(std::string_view text) override;

    void pet();  // as a page or a run asks for it, without a finger
    void record_pet() override;

    GameSession::EraseResult erase_all_data(const std::string& root = user_folder()) override;

    // An archive of the usage log goes to the player, in the system's own way.
    bool share_file(const std::string& path, std::string_view title = {});
    [[nodiscard]] bool can_share_file() const;
    [[nodiscard]] std::string_view share_kind() const;   // "sheet", "downloads", "reveal"
    [[nodiscard]] std::string shared_file_name() const;  // of the last copy with the downloads

    [[nodiscard]] RoomGestures* room_gestures() override;
    [[nodiscard]] bool drags_past_edge() const override;

    bool open_closeup(const std::string& id) override;
    [[nodiscard]] bool closeup_switch_locked() const override;
    void companion_tap() override;

    [[nodiscard]] bool meeting_in_progress() const override;
    bool end_activity() override;

    bool request_companion(std::string_view mode, bool breathe = false) override;
    bool companion_from_star(std::string_view mode) override;
    void end_companion(std::string_view reason = "user") override;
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
    void announce_unformed();
    void refresh_scene();
    void join_room_things();
    void lamp_switched();
    void on_cue(const std::string& cue);
    void open_tin();
    void drop_button();
    Sequence mark_first_frames();

    double tick_ = 0.0;  // seconds since the last once-a-second tick
    int previous_unformed_ = -1;
};
