/*
 * Turns the names of things into sound groups through two pattern tables that one search reads.
 * The question about a thing being put down needs only its id. The other starts from a point at
 * the crow's feet, finds the solid whose top lies there and looks up the name of the thing it
 * belongs to. The answers are views of string literals, so a caller may keep them.
 */
#include "features/audio/thing_sounds.h"

#include <algorithm>

#include "platform/base/text.h"
#include "room/room_solids.h"

namespace thing_sounds {
namespace {

struct OfThing {
    std::string_view name;  // a pattern; the first row that fits counts
    std::string_view group;
};

// Order matters where a name fits two rows: "plant_ladder" is wood because its row stands before
// "*plant*", which would make it china.
constexpr OfThing PUT_DOWN[] = {
    {"*cushion*", "put_cloth"},    {"beanbag*", "put_cloth"},   {"yarn*", "put_cloth"},
    {"boot_*", "put_cloth"},       {"book*", "put_paper"},      {"*_books*", "put_paper"},
    {"paper_*", "put_paper"},      {"matchbox*", "put_paper"},  {"jar*", "put_glass"},
    {"*_jar_*", "put_glass"},      {"snow_globe", "put_glass"}, {"glass_*", "put_glass"},
    {"*cloche*", "put_glass"},     {"hyacinth*", "put_glass"},  {"dandelion*", "put_glass"},
    {"plant_ladder*", "put_wood"}, {"*cup*", "put_china"},      {"*teapot*", "put_china"},
    {"*jug*", "put_china"},        {"*vase*", "put_china"},     {"herb_*", "put_china"},
    {"*plant*", "put_china"},      {"pothos*", "put_china"},    {"lemon*", "put_china"},
    {"cactus*", "put_china"},      {"water_dish", "put_china"}, {"cake_stand*", "put_china"},
    {"egg_*", "put_china"},        {"lamp", "put_metal"},       {"tin*", "put_metal"},
    {"sardine*", "put_metal"},     {"thermos*", "put_metal"},   {"typewriter*", "put_metal"},
    {"desk_bell*", "put_metal"},   {"spyglass*", "put_metal"},  {"day_scale*", "put_metal"},
};

// What the crow stands on. All else is wood.
constexpr OfThing GROUND[] = {
    {"ActivityBlanket", "_cloth"}, {"*cushion*", "_cloth"}, {"beanbag*", "_cloth"},
    {"yarn*", "_cloth"},           {"RoomShell", "_sill"},  {"WindowUnit", "_sill"},
    {"Casement", "_sill"},
};

constexpr float ABOVE_M = 0.03f, BELOW_M = 0.08f;  // of the soles, as soft things give way

template <std::size_t SIZE>
std::string_view row_of(const OfThing (&rows)[SIZE], std::string_view name,
                        std::string_view otherwise) {
    const auto* found = std::ranges::find_if(
        rows, [name](const OfThing& row) { return matches_pattern(name, row.name); });
    return found != std::end(rows) ? found->group : otherwise;
}

}  // namespace

std::string_view put_down(std::string_view id) {
    return row_of(PUT_DOWN, id, "put_wood");
}

std::string_view ground_below(const Node& world, Vec3 feet) {
    auto* room = world.find<RoomSolids>("RoomSolids");
    // Before the room is measured the answer is empty, which a caller cannot tell from wood.
    if (!room || !room->measured())
        return "";
    const RoomSolids::Solid* ground = nullptr;
    for (const RoomSolids::Solid& solid : room->solids()) {
        const Box& box = solid.box;
        // With the feet at 0.75 m, a top counts between 0.67 and 0.78 m. Where several do, the
        // highest wins, so a cushion on a blanket sounds for both.
        if (box.max.y < feet.y + ABOVE_M && box.max.y > feet.y - BELOW_M && box.min.x < feet.x &&
            box.max.x > feet.x && box.min.z < feet.z && box.max.z > feet.z &&
            (!ground || box.max.y > ground->box.max.y))
            ground = &solid;
    }
    const SpaceNode* thing = ground ? room->things()[ground->thing].get() : nullptr;
    return thing ? row_of(GROUND, thing->name(), "") : "";
}

}  // namespace thing_sounds
