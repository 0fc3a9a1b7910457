#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "features/crow/neighbours.h"
#include "platform/space/space_node.h"

// Where a finger is on a toy, and how it moves. The last four count in heights of the screen.
struct ToyTouch {
    Vec2 screen;
    Vec3 local;              // on the toy's touch plane, in its own space
    Vec3 ray_from, ray_way;  // the look through the finger, in its own space
    Vec2 delta, total;       // since the last one, since the press
    Vec2 velocity;           // a second
    float speed = 0.0f;
};

// A small thing that is set going by a finger, or by the crow's beak. What it does it tells by its
// signals; who watches and who makes the sounds listens to them.
class PlayToy : public SpaceNode, public CrowToy {
public:
    // It rests, and costs nothing, until somebody touches it.
    PlayToy(std::string_view id, float touch_height_m) : toy_id(id), touch_height(touch_height_m) {
        set_processing(false);
    }

    Signal<float> started;                  // strength, 0 to 1
    Signal<const std::string&, float> hit;  // what happened, how strongly
    Signal<> stopped;
    // Of the `hit` that is told right now: how long before the end of this frame it came.
    float hit_ago_s = 0.0f;

    std::string toy_id;
    float touch_height;  // of the plane that a finger touches, in its own space
    bool by_crow = false;

    [[nodiscard]] bool active() const { return active_; }
    [[nodiscard]] virtual float energy() const { return 0.0f; }  // 0 to 1, for sounds that go on
    [[nodiscard]] SpaceNode* anchor(std::string_view name) const { return find<SpaceNode>(name); }

    // The crow's own touch, when its beak arrives. False: it had no effect.
    [[nodiscard]] virtual bool crow_can_use() const { return false; }
    bool crow_use() override { return false; }
    // How it plays: clips by how much it likes them, and perhaps once more.
    struct CrowPlay {
        struct Way {
            std::string_view clip;
            float weight = 1.0f;
        };
        std::array<Way, 2> ways{};
        float again_chance = 0.0f;
        float likes = 1.0f;      // among all toys
        bool any_side = false;   // else only from its anchor `CrowApproach`
        std::string_view trick;  // a clip that it learns by playing often
    };
    [[nodiscard]] virtual CrowPlay crow_play() const { return {}; }
    // Clips of the crow while it watches, and in answer to a hit.
    [[nodiscard]] virtual std::vector<std::string> watch_clips() const { return {"look_around"}; }
    [[nodiscard]] virtual std::string react_clip(std::string_view /*kind*/) const { return ""; }

    enum class Reason { MODAL, PUT_AWAY, PLACED, MUSIC_REPLACED };
    virtual void cancel(Reason) { finish(); }

    [[nodiscard]] virtual bool drags() const { return true; }  // else a drag turns the view

    virtual void setup() {}  // once, when its model stands below it
    virtual void tap(const ToyTouch&) {}
    virtual void drag_begin(const ToyTouch&) {}
    virtual void drag(const ToyTouch&) {}
    virtual void drag_end(const ToyTouch&, bool /*cancelled*/) {}

protected:
    void visible_set() override;  // put away, it stops

    void begin(float strength = 1.0f, bool crow = false);
    void finish();
    void tell(const std::string& kind, float strength = 1.0f, float ago_s = 0.0f) {
        hit_ago_s = ago_s;
        hit.emit(kind, strength);
    }
    void haptic(int ms, float amplitude = 0.4f) const;  // only for the player's own touch
    // Of the finger around a point of the world, on the screen.
    [[nodiscard]] float screen_angle(const ToyTouch& touch, Vec3 around) const;
    [[nodiscard]] SpaceNode* model() const { return find<SpaceNode>("Model"); }
    SpaceNode& add_anchor(std::string_view name, Vec3 at);

private:
    bool active_ = false;
};
