#pragma once

#include <optional>
#include <vector>

#include "platform/base/random.h"
#include "platform/space/batch_node.h"
#include "platform/space/light.h"

class CanvasLayer;
class SoundPlayer;

// The sparkles that gather in the room, and what happens when one is taken: a chime that climbs
// with quick hands, a bloom, startled neighbours, and a golden trail to the counter. A crowd comes
// alive by itself. How many there are, and whether one may be taken, others decide.
class SparkleFX final : public SpaceNode {
public:
    static constexpr double CHIME_CLIMB_S = 0.7;  // a slower hand begins anew

    int spawn(Vec3 place, float size = 1.0f);  // its id, counted from 1
    // An id is no longer alive from the moment it is taken or removed, though it still fades.
    [[nodiscard]] std::vector<int> ids() const;
    [[nodiscard]] bool has(int id) const { return find(id) != nullptr; }
    [[nodiscard]] Vec3 world_position(int id) const;
    [[nodiscard]] Vec3 home(int id) const;             // a crowd draws together, away from there
    [[nodiscard]] Vec2 screen_position(int id) const;  // Vec2::none() when it cannot be seen
    void collect(int id, Vec2 target);
    void remove(int id);
    void clear();

    Signal<int> collected;  // it has arrived at the target

    void set_shown(bool on);  // with everything that flies
    void set_reduce_motion(bool on);
    void set_low_quality(bool on);  // what a weak phone can draw: no rays, a short tail
    // Somebody works: the lights are small and lie still, and none hangs before what they look at.
    void hush(std::optional<Vec3> looked_at) { looked_at_ = looked_at; }
    bool sound = true;
    float sound_volume_db = -8.0f;
    float wonder = 0.0f;  // how strongly a storm of light is under way, 0 to 1

protected:
    void entered() override;
    void process(double dt) override;

private:
    struct Spark {
        int id = 0;
        Vec3 at, home;
        float seed = 0.0f, there = 0.0f, size = 1.0f;
        float flash = 0.0f, flash_left = 0.0f;  // a startle: its strength, and how much is left
    };
    struct Companion {  // a smaller light that keeps a spark company
        Spark light;
        int host = 0;
        Vec3 offset;
        std::optional<Vec3> escape;
    };
    struct Fading {
        Spark light;
        enum class Kind { GONE, TAKEN, TAKEN_CALMLY, BLOOM } kind = Kind::GONE;
        float seconds = 0.3f, age = 0.0f, strength = 0.0f;
    };

    [[nodiscard]] const Spark* find(int id) const;
    [[nodiscard]] float wave_glow(const Spark& light) const;
    void keep_companions(float dt);
    void gather(float dt);
    void start_wave();
    void draw();
    void show();
    [[nodiscard]] float beside_view(Vec3 light) const;
    void chime();
    void startle(Vec3 around);
    void fly(int id, Vec2 from, Vec2 target);

    std::vector<Spark> live_;  // the oldest first
    std::vector<Companion> companions_;
    std::vector<Fading> fading_;
    std::vector<BatchNode::Copy> copies_;  // of this frame
    BatchNode* batch_ = nullptr;
    PointLight* pool_ = nullptr;   // under a crowd
    PointLight* bloom_ = nullptr;  // where the last one was taken
    CanvasLayer* trails_ = nullptr;
    SoundPlayer* player_ = nullptr;
    Random random_;
    bool reduce_motion_ = false, low_quality_ = false;
    int next_id_ = 1;
    int chime_step_ = 0;
    std::optional<Vec3> looked_at_;
    Vec3 kept_clear_;
    float hushed_ = 0.0f;  // 0 to 1
    double life_s_ = 0.0;  // their own time, which stands while they are hushed
    float drawn_s_ = -1.0f;
    double clock_s_ = 0.0, last_chime_s_ = -10.0, last_tick_s_ = -1.0, wave_at_s_ = -100.0;
    float left_ = 0.0f, width_ = 0.01f;  // of the crowd, along the room
};
