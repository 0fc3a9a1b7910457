#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "platform/tree/node.h"

class CanvasLayer;

// What a gesture router offers: it drops the gesture that is half done.
struct PendingInput {
    virtual ~PendingInput() = default;
    virtual void cancel_pending_input() = 0;
};

// Knows whether touches may reach the room. Whoever covers it (a panel, a dialogue, the photo
// picker) takes a lease and gives it back; one that leaves the tree gives back all of its own.
class InputCoordinator : public Node {
public:
    // Below the layers of whatever takes leases, above everything that belongs to the room.
    static constexpr int BLOCKER_LAYER = 90;
    static constexpr const char* NODE = "InputCoordinator";  // below the room

    // Whether touches may reach this room. They may where nobody coordinates.
    [[nodiscard]] static bool room_is_free(const Node& room);

    InputCoordinator();

    // A token for `release`; 0 when the owner is not in the tree or the purpose has no name.
    int acquire(Node* owner, std::string_view purpose);
    void release(int token);  // one that is not held is ignored
    void release_owner(const Node* owner);

    [[nodiscard]] bool allows_world_input() const { return !paused_ && leases_.empty(); }
    [[nodiscard]] std::vector<std::string> active_overlays() const;  // purposes, as they came

    void reset_gestures();
    void update_access();

    Signal<bool> input_access_changed;

protected:
    void notice(Notice what) override;

private:
    struct Lease {
        Node* owner;
        std::string purpose;
    };
    [[nodiscard]] bool owns_any(const Node* owner) const;

    std::map<int, Lease> leases_;  // by token, and so in the order of granting
    int last_token_ = 0;
    bool paused_ = false;
    bool announced_ = true;
    CanvasLayer& barrier_;
};
