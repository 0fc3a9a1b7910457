/*
 * Turns the visible things of a room into sets of small grid cells and tells which sets meet, and
 * asks how much of the crow the seat cannot see at its places. crossings() first lets look()
 * refresh the cached forms, then compares them in pairs through shared_m(). The cache outlives a
 * call, so a thing that stayed where it was keeps its cells for the next one. hidden_places()
 * leaves the cache alone and resolves its places anew.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <map>
#include <string>
#include <unordered_set>
#include <utility>
#include <vector>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_station_resolver.h"
#include "features/household/household.h"
#include "features/window/hanging_decor.h"
#include "platform/space/model_node.h"
#include "platform/space/visual.h"
#include "platform/tree/scene_tree.h"
#include "room/room_solids.h"

// Whose forms reach into each other, and where the crow is hidden from the seat.
class RoomFaults {
public:
    explicit RoomFaults(const Household& game) : game_(game) {}

    // Pairs of things, and over how many centimetres of height their surfaces cross.
    [[nodiscard]] std::map<std::pair<std::string, std::string>, float> crossings() {
        look();
        std::vector<const Form*> forms;
        // look() keeps the forms of things that are hidden or gone, so `shown` decides here. The
        // pointers stay good because the map does not change until the loops end.
        for (const auto& [id, form] : forms_)
            if (form.shown)
                forms.push_back(&form);
        std::map<std::pair<std::string, std::string>, float> found;
        // Heights come in layers of 0.6 cm: contact through three layers gives 1.8 cm and is
        // dropped, through four it gives 2.4 cm and is told.
        for (std::size_t i = 0; i < forms.size(); ++i)
            for (std::size_t k = i + 1; k < forms.size(); ++k)
                if (const float cm = 100.0f * shared_m(*forms[i], *forms[k]); cm > LEAST_CM)
                    found.emplace(std::minmax(forms[i]->id, forms[k]->id), cm);
        return found;
    }

    // The crow's places of work and rest, and how much of it the seat does not see there.
    [[nodiscard]] std::map<std::string, float> hidden_places() const {
        std::map<std::string, float> found;
        const StationResolver places(*game_.world, *game_.behavior);
        for (const char* mode : {"study", "relax"})
            for (const CrowStation& station : CrowStations::load(mode).stations)
                if (const StationSpot spot = places.resolve(station);
                    spot.valid && station.kind != CrowStation::Kind::SEAT)  // it sinks into that
                    found[station.id] = places.hidden(spot.stand);
        return found;
    }

private:
    static constexpr float CELL_M = 0.006f, LEAST_CM = 2.0f;
    struct Form {
        std::string id;
        bool shown = false;
        Vec3 at;  // when it was measured
        Box box;
        std::unordered_set<std::uint64_t> cells;  // through which its surface runs
    };

    // Three cell numbers of 13 bits share one key, x highest. Adding 4096 keeps them from going
    // negative down to about -24.5 m; outside 24.5 m either way they wrap round. For 0.31 m the
    // number is 51 + 4096 = 4147, for -0.01 m it is -2 + 4096 = 4094.
    static std::uint64_t cell_of(Vec3 at) {
        const auto part = [](float along) {
            return static_cast<std::uint64_t>(std::lround(std::floor(along / CELL_M)) + 4096) &
                   0x1fff;
        };
        return part(at.x) << 26 | part(at.y) << 13 | part(at.z);
    }

    static void add_meshes(const Node& node, const Node& top, Form& form) {
        // A member of the group below this thing in the tree counts as a thing of its own, so its
        // meshes must not be added here, or the two would seem to cross.
        if (&node != &top && node.in_group(RoomSolids::GROUP))
            return;
        const auto* mesh = as<const MeshNode>(&node);
        if (mesh && mesh->mesh() && mesh->visible_in_tree()) {
            const Transform place = mesh->global_transform();
            for (const Surface& surface : mesh->mesh()->surfaces)
                for (std::size_t i = 0; i + 2 < surface.indices.size(); i += 3)
                    add(place * surface.positions[surface.indices[i]],
                        place * surface.positions[surface.indices[i + 1]],
                        place * surface.positions[surface.indices[i + 2]], form);
        }
        for (const auto& child : node.children())
            add_meshes(*child, top, form);
    }

    // Covers the triangle with points at most 0.7 of a cell apart along its edges. A longest edge
    // of 0.02 m gives ceil(4.76) = 5 steps and 21 points. The minimum of one step keeps a triangle
    // shrunk to a point from dividing by zero.
    static void add(Vec3 a, Vec3 b, Vec3 c, Form& form) {
        const float longest = std::max({distance(a, b), distance(b, c), distance(c, a)});
        const int steps = std::max(1, static_cast<int>(std::ceil(longest / (CELL_M * 0.7f))));
        // 400 steps reach 1.68 m; a triangle with a longer edge adds neither cells nor box.
        if (steps > 400)
            return;  // walls
        for (int i = 0; i <= steps; ++i)
            for (int k = 0; k <= steps - i; ++k) {
                const Vec3 at = a + (b - a) * (static_cast<float>(i) / static_cast<float>(steps)) +
                                (c - a) * (static_cast<float>(k) / static_cast<float>(steps));
                form.box.add(at);
                form.cells.insert(cell_of(at));
            }
    }

    // Only what has moved is measured anew.
    void look() {
        for (auto& [id, form] : forms_)
            form.shown = false;
        const auto see = [this](const std::string& id, const SpaceNode& node) {
            Form& form = forms_[id];
            // A new map entry has an empty id and is measured at once. The assignment drops the
            // old box and cells together with the old place.
            if (form.id.empty() || distance(form.at, node.global_position()) > 0.001f) {
                form = {.id = id, .at = node.global_position()};
                add_meshes(node, node, form);
            }
            form.shown = true;
        };
        for (const Node* thing : game_.world->tree()->group(RoomSolids::GROUP)) {
            const auto* node = as<const SpaceNode>(thing);
            if (node && node->visible_in_tree() && node->name() != "RoomShell")
                see(node->name(), *node);
        }
        if (const auto* decor = game_.world->find<HangingDecor>("HangingDecor"))
            for (const auto& slot : HangingDecor::slots())
                if (const auto* hung = decor->find<SpaceNode>(std::string(slot.id)))
                    see("hanging " + std::string(slot.id), *hung);
    }

    // How high the place is in which both are. Where one stands on the other, it is flat.
    static float shared_m(const Form& a, const Form& b) {
        if (!a.box.overlaps(b.box))
            return 0.0f;
        // The smaller set is walked and the larger one searched. With equal sizes `few` is b, and
        // comparing addresses makes `many` the other one.
        const Form &few = a.cells.size() < b.cells.size() ? a : b, &many = &few == &a ? b : a;
        Box shared;
        for (const std::uint64_t cell : few.cells)
            if (many.cells.contains(cell))
                shared.add(Vec3{static_cast<float>(cell >> 26 & 0x1fff),
                                static_cast<float>(cell >> 13 & 0x1fff),
                                static_cast<float>(cell & 0x1fff)} *
                           CELL_M);
        // The points are lower corners of cells, so one cell is added: layers 10 and 13 lie 1.8 cm
        // apart and cover 2.4 cm. The 4096 within both corners cancels out.
        return shared.empty() ? 0.0f : shared.size().y + CELL_M;
    }

    const Household& game_;
    std::map<std::string, Form> forms_;
};
