#pragma once

#include <string>

#include "core/game_session.h"
#include "core/kept_preferences.h"
#include "platform/tree/node.h"

class CameraRig;
class CollectionService;
class CompanionAudio;
class CompanionSession;
class Companionship;
class CrowAnimator;
class CrowBehavior;
class CrowWardrobe;
class Dressing;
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

// Who lives and works in the running room: features find each other here. `Gameplay` fills it while
// the room starts, in the order of its tables; nobody relies on a field before `initialized`. What
// the player has chosen is asked here too.
struct Household : KeptPreferences {
    Node* world = nullptr;    // the room's scene
    Node* modules = nullptr;  // every feature that joined has its place below it

    // Nodes of the room's scene.
    CameraRig* rig = nullptr;
    Inspection* inspection = nullptr;
    Placement* placement = nullptr;
    PeanutPlanter* planter = nullptr;
    TinBox* tin = nullptr;

    // Made in the start-up.
    GardenService* garden = nullptr;
    ShopService* shop = nullptr;
    Dressing* dressing = nullptr;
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

    // What concerns the whole room.

    // A quiet hour goes on.
    [[nodiscard]] virtual bool in_focus() const = 0;
    // Ends whatever else the player and the crow are doing; false when that was nothing.
    virtual bool end_activity() = 0;
    // Turns to a thing from whatever the player looks at now. False when that is impossible.
    virtual bool open_closeup(const std::string& id) = 0;

    virtual void start_arrival() = 0;       // a visit begins
    virtual bool complete_box_entry() = 0;  // the crow has left its box; false: it cannot be saved

    // Removes all that the player has made; when that worked, the app opens anew.
    virtual GameSession::EraseResult erase_all_data(const std::string& root = user_folder()) = 0;
};
