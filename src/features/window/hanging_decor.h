#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>

#include "platform/base/box.h"
#include "platform/base/random.h"
#include "platform/space/space_node.h"

class CurtainWind;

// What hangs by a thread from the curtain rod and from two nails beside the window. The wind swings
// it, a finger plucks it, and a chime rings.
class HangingDecor final : public SpaceNode {
public:
    static constexpr const char* GROUP = "mossglade_hanging_decor";
    enum class Kind { SINGLE, STRAND };

    struct Slot {
        std::string_view id;
        Kind kind;
        Vec3 at;  // where the thread ends
        bool on_rod;
        std::string_view usual;  // item of the first room
    };
    struct Item {
        std::string_view id, name;
        Kind kind;
        const char* model;
        int price;
        float scale;
        Vec3 touch_centre, touch_size;
    };
    [[nodiscard]] static std::span<const Slot> slots();
    [[nodiscard]] static std::span<const Item> items();
    [[nodiscard]] static const Slot* slot(std::string_view id);
    [[nodiscard]] static const Item* item(std::string_view id);
    [[nodiscard]] static bool fits(std::string_view slot_id, std::string_view item_id);
    // What it takes up on a wall there; empty for what hangs free, from the rod.
    [[nodiscard]] static Box room_for(std::string_view slot_id, std::string_view item_id);

    HangingDecor();

    // "" takes down what hangs there. False for what does not fit: then nothing hangs.
    bool hang(std::string_view slot_id, std::string_view item_id);
    [[nodiscard]] std::string hung(std::string_view slot_id) const;
    bool pluck(std::string_view slot_id, float strength = 1.0f);
    // A finger holds it so far from its hook; a zero way lets it go back.
    void carry(std::string_view slot_id, Vec3 way);

protected:
    void process(double dt) override;

private:
    struct Hung {
        std::string item;
        SpaceNode* pivot = nullptr;  // swings
        SpaceNode* piece = nullptr;
        std::array<Ref<SpaceNode>, 3> loose;  // of a chime: bell, clapper, tag
        float phase = 0.0f;
        float wide = 0.0f;  // how far the wind swings it
        float kick = 0.0f, kick_s = 10.0f;
        float silent_s = 0.0f;  // until it may ring again
    };
    [[nodiscard]] Hung* hung_at(std::string_view slot_id);
    void ring(Hung& chime, float strength);
    void swing(const Slot& where, Hung& thing, float seconds);
    void let_wind_ring(const Slot& where, Hung& chime, float gust, float seconds);

    std::array<Hung, 7> hung_;  // in the order of the slots
    Ref<CurtainWind> wind_;
    float waited_s_ = 0.0f, blown_s_ = -1.0f;
    int last_ring_ = -1;
    Random random_;
};
