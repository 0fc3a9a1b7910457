/*
 * Approximates visible meshes by boxes and tests straight lines against them. `boxes_of` cuts the
 * triangles of a mesh into boxes in its own space and keeps them until its revision or blend
 * shapes change; `solids` moves them into the world at most once a frame, unless `look_again` is
 * called. `process` measures ahead, one mesh a frame, so that the first question need not pay for
 * all. Both lists are refilled in place, so a reference from an earlier frame shows the new
 * content.
 */
#include "room/room_solids.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "platform/tree/scene_tree.h"

namespace {

constexpr float FINEST_M = 0.08f;  // a box no longer than this is not split further
constexpr float SHEET_M = 0.006f;  // what has no thickness gets this
// Nobody but the player's eye is ever outside; big meshes are looked at only here.
constexpr Box REACH{{-2.0f, 0.6f, -1.4f}, {2.0f, 2.4f, 0.9f}};
constexpr float BIG_M = 1.5f;

// A triangle, or what is left of it between the planes that cut it.
struct Piece {
    // All cuts run along the axes, so a piece is a triangle clipped by at most six sides of a box:
    // 3 + 6 = 9 corners, and twelve leave some to spare.
    std::array<Vec3, 12> points;
    int count = 0;
    Box bounds;

    void add(Vec3 p) {
        if (count == static_cast<int>(points.size()))
            return;
        points[count++] = p;
        bounds.add(p);
    }
};
using Pieces = std::vector<Piece>;

// The part with the coordinate below the border, or above it.
Piece cut(const Piece& piece, int axis, float border, bool below) {
    Piece part;
    const float sign = below ? 1.0f : -1.0f;
    for (int i = 0; i < piece.count; ++i) {
        const Vec3 a = piece.points[i], b = piece.points[(i + 1) % piece.count];
        const float over_a = sign * (a[axis] - border), over_b = sign * (b[axis] - border);
        if (over_a <= 0.0f)
            part.add(a);
        // An edge that crosses the border adds the crossing point. From 0.2 to 0.6 with the border
        // at 0.5, keeping what is below, the distances are -0.3 and 0.1, so the point lies 0.75 of
        // the way along, at 0.5.
        if ((over_a < 0.0f && over_b > 0.0f) || (over_a > 0.0f && over_b < 0.0f))
            part.add(a + (b - a) * (over_a / (over_a - over_b)));
    }
    return part;
}

void keep_within(Pieces& pieces, const Box& reach) {
    Pieces kept;
    for (Piece piece : pieces) {
        if (!reach.overlaps(piece.bounds, -0.001f))
            continue;
        for (int axis = 0; axis < 3 && piece.count > 0; ++axis) {
            piece = cut(piece, axis, reach.max[axis], true);
            piece = cut(piece, axis, reach.min[axis], false);
        }
        if (piece.count > 2)
            kept.push_back(piece);
    }
    pieces = std::move(kept);
}

float volume(const Box& box) {
    const Vec3 size = box.grown(0.01f).size();  // sheets count too
    return size.x * size.y * size.z;
}

// Halves pieces until each half is small, then joins halves that fill their common box.
class Splitting {
public:
    Splitting(Pieces pieces, std::vector<Box>& boxes) : pieces_(std::move(pieces)), boxes_(boxes) {
        list_.resize(pieces_.size());
        std::iota(list_.begin(), list_.end(), 0u);
        split(0);
    }

private:
    // Those listed from `first` on, which leave the list.
    void split(std::size_t first) {
        // `list_` works as a stack shared by all levels of the recursion: this call owns the
        // entries from `first` on and must leave exactly `first` entries behind.
        const std::size_t end = list_.size();
        if (first == end)
            return;
        Box all;
        for (std::size_t i = first; i < end; ++i)
            all.add(pieces_[list_[i]].bounds);
        const Vec3 size = all.size();
        const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
        if (size[axis] <= FINEST_M) {
            for (int i = 0; i < 3; ++i) {
                // A sheet 0.002 thick lacks 0.004 and grows by 0.002 on both sides.
                const float missing = std::max(0.0f, SHEET_M - size[i]);
                all.min[i] -= missing / 2;
                all.max[i] += missing / 2;
            }
            boxes_.push_back(all);
            list_.resize(first);
            return;
        }
        const float middle = all.center()[axis];
        const std::size_t whole = pieces_.size();
        std::size_t above = first;  // those above stay where they are, those below go to the end
        for (std::size_t i = first; i < end; ++i) {
            // Take A below, B across and C above the middle, listed at 0 to 2. A is copied to
            // place 3, B's lower part goes to place 4, and B's upper part and C close up at 0 and
            // 1. So `above` ends at 2 and the lower half starts at `end`, which is 3.
            const unsigned piece = list_[i];
            const bool below = pieces_[piece].bounds.min[axis] < middle;
            if (pieces_[piece].bounds.max[axis] <= middle) {
                list_.push_back(piece);
                continue;
            }
            if (below) {
                list_.push_back(static_cast<unsigned>(pieces_.size()));
                pieces_.push_back(cut(pieces_[piece], axis, middle, true));
                pieces_[piece] = cut(pieces_[piece], axis, middle, false);
            }
            list_[above++] = piece;
        }
        const std::size_t box = boxes_.size();
        // The lower half goes first because it lies on top of the stack. Once it is done, the
        // lower parts made here can be cut away: what remains in the list refers only to pieces
        // before `whole`.
        split(end);
        const std::size_t next = boxes_.size();
        list_.resize(above);
        pieces_.resize(whole);
        split(first);
        if (next - box != 1 || boxes_.size() - next != 1)
            return;
        const Box joined = Box(boxes_[box]).add(boxes_[next]);
        // Two cubes of 0.08 side by side count 0.001 each with their margin and 0.0018 together,
        // below the limit of 0.0022, so they become one; set off diagonally they would need
        // 0.00324 and stay two.
        if (volume(joined) <= 1.1f * (volume(boxes_[box]) + volume(boxes_[next]))) {
            boxes_.pop_back();
            boxes_.back() = joined;
        }
    }

    Pieces pieces_;
    std::vector<unsigned> list_;
    std::vector<Box>& boxes_;
};

void add_pieces(const Surface& surface, Pieces& pieces) {
    for (std::size_t corner = 0; corner + 2 < surface.indices.size(); corner += 3) {
        Piece piece;
        for (std::size_t k = 0; k < 3; ++k)
            piece.add(surface.positions[surface.indices[corner + k]]);
        pieces.push_back(piece);
    }
}

Pieces pieces_of(const MeshNode& mesh) {
    const std::vector<Surface>& surfaces = mesh.mesh()->surfaces;
    std::size_t corners = 0;
    for (const Surface& surface : surfaces)
        corners += surface.indices.size();
    Pieces pieces;
    pieces.reserve(corners / 2);  // half of them again, for those that are cut
    for (std::size_t i = 0; i < surfaces.size(); ++i) {
        if (surfaces[i].shapes.empty())
            add_pieces(surfaces[i], pieces);
        else
            add_pieces(mesh.shaped_surface(i), pieces);
    }
    return pieces;
}

}  // namespace

const std::vector<RoomSolids::Solid>& RoomSolids::solids() {
    if (!inside_tree() || measured_ == tree()->frame_number())
        return solids_;
    measured_ = tree()->frame_number();
    solids_.clear();
    things();
    for (std::size_t i = 0; i < things_.size(); ++i) {
        // An empty entry is skipped but keeps its place, so that `Solid::thing` remains an index
        // into `things`.
        if (things_[i])
            add_below(*things_[i], static_cast<int>(i));
    }
    return solids_;
}

const std::vector<Ref<SpaceNode>>& RoomSolids::things() {
    if (!inside_tree() || listed_ == tree()->frame_number())
        return things_;
    listed_ = tree()->frame_number();
    things_.clear();
    for (Node* member : tree()->group(GROUP)) {
        if (auto* thing = as<SpaceNode>(member); thing && thing->visible_in_tree())
            things_.emplace_back(thing);
    }
    return things_;
}

bool RoomSolids::between(Vec3 from, Vec3 to, float air_m) {
    return std::ranges::any_of(solids(), [&](const Solid& solid) {
        return solid.box.grown(air_m).enter(from, to).has_value();
    });
}

void RoomSolids::process(double) {
    // Measuring a whole room takes a while: one mesh a frame, before anybody asks.
    for (const Node* thing : tree()->group(GROUP)) {
        if (measure_next(*thing))
            return;
    }
    // Reached only in a frame that found nothing left to measure. Meshes that come later are
    // measured by `boxes_of` when somebody asks.
    known_ = true;
    set_processing(false);
}

bool RoomSolids::measure_next(const Node& node) {
    const auto* mesh = as<const MeshNode>(&node);
    if (mesh && mesh->mesh() && !shapes_.contains(mesh->mesh()->id())) {
        boxes_of(*mesh);
        return true;
    }
    return std::ranges::any_of(node.children(), [&](const std::unique_ptr<Node>& child) {
        return child->visible() && measure_next(*child);
    });
}

void RoomSolids::add_below(const Node& node, int thing) {
    if (const auto* mesh = as<const MeshNode>(&node); mesh && mesh->mesh()) {
        for (const Box& box : boxes_of(*mesh))
            solids_.push_back({mesh->global_transform() * box, thing});
    }
    for (const auto& child : node.children()) {
        // Members of the group below this one are left out, since `solids` visits them under their
        // own index.
        if (child->visible() && !child->in_group(GROUP))
            add_below(*child, thing);
    }
}

const std::vector<Box>& RoomSolids::boxes_of(const MeshNode& mesh) {
    // The entry exists from here on even if it ends up without boxes, as for a mesh that only
    // gives light; otherwise `measure_next` would pick the same mesh again each frame.
    Shape& shape = shapes_[mesh.mesh()->id()];
    if (shape.revision == mesh.mesh()->revision() && shape.shapes == mesh.shapes())
        return shape.boxes;
    shape = {mesh.mesh()->revision(), mesh.shapes(), {}};
    if (mesh.only_light())
        return shape.boxes;
    const Box bounds = mesh.global_bounds();
    const Vec3 size = bounds.size();
    const bool big = std::max({size.x, size.y, size.z}) > BIG_M;
    if (big && !REACH.overlaps(bounds))
        return shape.boxes;
    Pieces pieces = pieces_of(mesh);
    // The pieces are in the mesh's space, so the reach is brought there too.
    if (big)
        keep_within(pieces, mesh.global_transform().inverse() * REACH);
    Splitting(std::move(pieces), shape.boxes);
    return shape.boxes;
}
