#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "core/game_session.h"
#include "core/preferences.h"
#include "platform/base/vec.h"
#include "platform/tree/node.h"
#include "room/room_gestures.h"
#include "room/room_neighbours.h"

class CompanionAudio;
class CompanionSession;
class Companionship;
class CrowAnimator;
class CrowBehavior;
class CrowWardrobe;
class GardenService;
class HarvestPop;
struct GardenResult;
class Inspection;
class MusicCoordinator;
class CollectionService;
class EditMode;
class PeanutPlanter;
class PhotoPicking;
class Placement;
class RoomDefaults;
class RoomThings;
class ShopService;
class TinBox;
class PlantCare;
class RoomEnvironment;
class SparkleIntegration;
class StoneCounter;
class UsageHooks;
class UsageUpload;
class RoomDirector;
class WorldInteractions;
class WorldUi;

// Brings the room to life: makes every service and feature in one fixed order once the room's own
// nodes are ready, and knows them all. Features reach each other through its fields; nobody relies
// on one before `initialized`.
class Gameplay final : public Node,
                       public Preferences,
                       public RoomGesturesHost,
                       public CloseUpHost {
public:
    Gameplay() : Node("Gameplay") {}

    // The player's own choices. Only known keys are stored, numbers within their limits; false
    // when the value is refused or cannot be saved.
    [[nodiscard]] Json preference(std::string_view key, const Json& fallback) const override;
    bool set_preference(std::string_view key, const Json& value);
    // Counts at once and is saved later: for a finger that still moves a slider.
    void try_preference(std::string_view key, const Json& value);
    void save_tried();

    // A present of peanuts, paid once for each `gift_id`. It comes from a place in the room, or
    // from the crow.
    GardenResult give_peanuts(int amount, const std::string& gift_id,
                              std::optional<Vec3> from = {});

    // Golden drops that are in the wallet while the player has not seen them form yet.
    [[nodiscard]] int unformed_drops() const;
    bool form_drop();  // one has been seen

    // What the player writes down; false when it cannot be kept.
    bool update_player_name(std::string_view name);
    bool update_identity(std::string_view name);  // the crow's
    bool teach_greeting(std::string_view text);

    void pet();         // as a page or a run asks for it, without a finger
    void record_pet();  // the crow has been petted

    // Removes all that the player has made; when that worked, the app opens anew.
    GameSession::EraseResult erase_all_data(const std::string& root = user_folder());

    // An archive of the usage log goes to the player, in the system's own way.
    bool share_file(const std::string& path, std::string_view title = {});
    [[nodiscard]] bool can_share_file() const;
    [[nodiscard]] std::string_view share_kind() const;   // "sheet", "downloads", "reveal"
    [[nodiscard]] std::string shared_file_name() const;  // of the last copy with the downloads

    [[nodiscard]] RoomGestures* room_gestures() override;
    [[nodiscard]] bool drags_past_edge() const override;

    // Turns to a thing from whatever the player looks at now. False when that is impossible.
    bool open_closeup(const std::string& id);
    [[nodiscard]] bool closeup_switch_locked() const override;
    void companion_tap();  // two taps on the crow during a focus session

    // The first meeting is not ended by anybody but the player and the crow.
    [[nodiscard]] bool meeting_in_progress() const;
    // Ends whatever the player and the crow are doing; false when that was nothing.
    bool end_activity();

    // The quiet hour; `mode` is "study" or "relax". False: not now.
    bool request_companion(std::string_view mode, bool breathe = false);
    bool companion_from_star(std::string_view mode);  // the crow says a word to it
    void end_companion(std::string_view reason = "user");
    [[nodiscard]] bool in_focus() const;

    bool auto_arrive = true;    // the crow comes by itself
    void start_arrival();       // a visit begins
    bool complete_box_entry();  // the crow has left its box; false when that cannot be saved

    // Nodes of the room's scene.
    Node* world = nullptr;
    GameSession* session = nullptr;
    Inspection* inspection = nullptr;

    Placement* placement = nullptr;

    PeanutPlanter* planter = nullptr;
    TinBox* tin = nullptr;

    // Made in the start-up.
    GardenService* garden = nullptr;
    ShopService* shop = nullptr;
    Companionship* companionship = nullptr;
    CrowAnimator* animator = nullptr;
    CrowWardrobe* wardrobe = nullptr;
    RoomDirector* director = nullptr;
    SparkleIntegration* sparkles = nullptr;
    StoneCounter* stone_counter = nullptr;
    PlantCare* plant_care = nullptr;
    HarvestPop* harvest = nullptr;
    CompanionAudio* companion_audio = nullptr;
    CompanionSession* companion_session = nullptr;
    MusicCoordinator* music_coordinator = nullptr;
    RoomEnvironment* room_environment = nullptr;
    UsageHooks* usage = nullptr;
    UsageUpload* usage_upload = nullptr;
    CrowBehavior* behavior = nullptr;
    WorldUi* ui = nullptr;
    WorldInteractions* interactions = nullptr;
    CollectionService* collection = nullptr;
    PhotoPicking* photos = nullptr;
    RoomThings* things = nullptr;
    RoomDefaults* room_defaults = nullptr;
    EditMode* edit_mode = nullptr;

    bool initialized = false;

    Signal<int> unformed_changed;
    Signal<int, Vec3> peanuts_given;  // and where they come from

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

    std::map<std::string, Json, std::less<>> tried_;
    double tick_ = 0.0;  // seconds since the last once-a-second tick
    int previous_unformed_ = -1;
};
