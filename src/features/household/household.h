#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/game_session.h"
#include "core/kept_preferences.h"
#include "platform/base/vec.h"
#include "platform/tree/node.h"

class CollectionService;
class CompanionAudio;
class CompanionSession;
class Companionship;
class CrowAnimator;
class CrowBehavior;
class CrowWardrobe;
class EditMode;
class GardenService;
class HarvestPop;
class Inspection;
class MusicCoordinator;
class PeanutPlanter;
class PhotoPicking;
class Placement;
class PlantCare;
class RoomDefaults;
class RoomDirector;
class RoomEnvironment;
class RoomThings;
class ShopService;
class SparkleIntegration;
class StoneCounter;
class TinBox;
class UsageHooks;
class UsageUpload;
class WorldInteractions;
class WorldUi;
struct GardenResult;

// Who lives and works in the running room: features find each other here. `Gameplay` fills it while
// the room starts, in the order of its tables; nobody relies on a field before `initialized`. What
// the player has chosen is asked here too.
struct Household : KeptPreferences {
    Node* world = nullptr;    // the room's scene
    Node* modules = nullptr;  // every feature that joined has its place below it

    // Nodes of the room's scene.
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

    // A present of peanuts, paid once for each `gift_id`. It comes from a place in the room, or
    // from the crow.
    virtual GardenResult give_peanuts(int amount, const std::string& gift_id,
                                      std::optional<Vec3> from = {}) = 0;

    // Golden drops that are in the wallet while the player has not seen them form yet.
    [[nodiscard]] virtual int unformed_drops() const = 0;
    virtual bool form_drop() = 0;  // one has been seen

    // What the player writes down; false when it cannot be kept.
    virtual bool update_player_name(std::string_view name) = 0;
    virtual bool update_identity(std::string_view name) = 0;  // the crow's
    virtual bool teach_greeting(std::string_view text) = 0;

    virtual void record_pet() = 0;  // the crow has been petted

    // Removes all that the player has made; when that worked, the app opens anew.
    virtual GameSession::EraseResult erase_all_data(const std::string& root = user_folder()) = 0;

    // Turns to a thing from whatever the player looks at now. False when that is impossible.
    virtual bool open_closeup(const std::string& id) = 0;

    // The first meeting is not ended by anybody but the player and the crow.
    [[nodiscard]] virtual bool meeting_in_progress() const = 0;
    // Ends whatever the player and the crow are doing; false when that was nothing.
    virtual bool end_activity() = 0;

    // The quiet hour; `mode` is "study" or "relax". False: not now.
    virtual bool request_companion(std::string_view mode, bool breathe = false) = 0;
    virtual bool companion_from_star(std::string_view mode) = 0;  // the crow says a word to it
    virtual void end_companion(std::string_view reason = "user") = 0;
    [[nodiscard]] virtual bool in_focus() const = 0;
    virtual void companion_tap() = 0;  // two taps on the crow in a quiet hour

    virtual void start_arrival() = 0;       // a visit begins
    virtual bool complete_box_entry() = 0;  // the crow has left its box; false: it cannot be saved
};
