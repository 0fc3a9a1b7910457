/*
 * Cuts one model of a whole crop into separate plants. read_all breaks the mesh surfaces into
 * pieces of connected triangles in the model's space, middles finds where the plants stand,
 * find_owners gives each piece to one of them, and own_triangles builds a mesh per plant and
 * surface. The order matters, because an owner is an index into the list of plants and the meshes
 * are picked by it. The result runs along x from low to high, and is empty when the model has
 * neither pods nor stems.
 */
#include "features/garden/plant_split.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <unordered_map>

namespace {

// Metres.
constexpr float WELD = 0.00005f;     // points so near are one
constexpr float NEXT_PLANT = 0.02f;  // along the row, from one peanut to the next
constexpr float FEET = 0.015f;       // stems that begin so little above the lowest are feet
constexpr float TOUCHES = 0.02f;     // a leaf its stem
constexpr float CELL = TOUCHES / 2;  // of the table in which leaves look for stems
constexpr float ROOTS = 0.03f;       // reach so deep into the earth

using Cell = std::array<int, 3>;
struct CellHash {
    std::size_t operator()(const Cell& cell) const {
        const auto part = [&cell](std::size_t i, std::uint64_t by) {
            // Negative cells wrap around to large unsigned numbers, which is well defined and
            // harmless in a hash.
            return static_cast<std::uint64_t>(cell[i]) * by;
        };
        const std::uint64_t sum = part(0, 0x9E3779B97F4A7C15u) ^ part(1, 0xC2B2AE3D27D4EB4Fu) ^
                                  part(2, 0x165667B19E3779F9u);
        return static_cast<std::size_t>(sum ^ sum >> 29);
    }
};
template <typename T>
using CellTable = std::unordered_map<Cell, T, CellHash>;

Cell cell_of(Vec3 p, float size) {
    // floor rather than a plain cast, which rounds towards zero and would make the cell around
    // zero twice as wide. With a size of 0.01, -0.003 falls in cell -1 and 0.003 in cell 0.
    const auto along = [size](float x) { return static_cast<int>(std::floor(x / size)); };
    return {along(p.x), along(p.y), along(p.z)};
}

enum class Kind { POD, STEM, LEAF };

// Goes by the node's name in lower case. Pod words win over "stem", and whatever matches nothing
// counts as a leaf.
Kind kind_of(std::string name) {
    std::ranges::transform(name, name.begin(), [](unsigned char c) { return std::tolower(c); });
    const auto says = [&name](const char* word) { return name.find(word) != std::string::npos; };
    return says("shell") || says("pod") ? Kind::POD : says("stem") ? Kind::STEM : Kind::LEAF;
}

// Triangles that hang together.
struct Piece {
    std::vector<Vec3> points;
    Vec3 lowest, middle;
    std::size_t owner = 0;
};

// A surface of the model, and the piece that each of its points belongs to.
struct Source {
    const MeshNode* node;
    std::size_t surface;
    // From the mesh node's space into that of the model.
    Transform place;
    Kind kind;
    std::vector<std::uint32_t> indices;
    std::vector<std::size_t> piece_of;
    std::vector<Piece> pieces;
};

// Follows the parents up to the point that is its own parent, and shortens the path on the way, so
// that later searches are quicker.
std::uint32_t root_of(std::vector<std::uint32_t>& parents, std::uint32_t i) {
    while (parents[i] != i)
        i = parents[i] = parents[parents[i]];
    return i;
}

// Returns for each point the index of a point that stands for its whole island. Points are joined
// when they share a weld cell or a triangle; the weld matters because a mesh often repeats a point
// along its seams, which would tear a piece apart.
std::vector<std::uint32_t> islands(const std::vector<Vec3>& points,
                                   const std::vector<std::uint32_t>& indices) {
    std::vector<std::uint32_t> parents(points.size());
    std::iota(parents.begin(), parents.end(), 0u);
    const auto join = [&parents](std::uint32_t a, std::uint32_t b) {
        parents[root_of(parents, b)] = root_of(parents, a);
    };
    CellTable<std::uint32_t> first;
    first.reserve(points.size());
    // The first point in a cell is stored, and later ones are joined to it. The shift by half a
    // cell keeps tiny rounding around 0 together: 0.00001 and -0.00001 both fall in cell 0.
    for (std::uint32_t i = 0; i < points.size(); ++i)
        join(first.try_emplace(cell_of(points[i] + Vec3::all(WELD / 2), WELD), i).first->second, i);
    for (std::size_t t = 0; t + 2 < indices.size(); t += 3) {
        join(indices[t], indices[t + 1]);
        join(indices[t], indices[t + 2]);
    }
    for (std::uint32_t i = 0; i < parents.size(); ++i)
        parents[i] = root_of(parents, i);
    return parents;
}

Source read(const MeshNode& node, std::size_t surface, const Transform& place) {
    const Surface& shape = node.mesh()->surfaces[surface];
    Source source{&node, surface, place, kind_of(node.name()), shape.indices, {}, {}};
    // A surface without indices uses its points in order, three to a triangle, so they are
    // numbered 0, 1, 2 and so on.
    if (source.indices.empty()) {
        source.indices.resize(shape.positions.size());
        std::iota(source.indices.begin(), source.indices.end(), 0u);
    }
    std::vector<Vec3> points;
    for (const Vec3 point : shape.positions)
        points.push_back(place * point);
    std::unordered_map<std::uint32_t, std::size_t> numbers;
    for (const std::uint32_t root : islands(points, source.indices)) {
        const auto [number, added] = numbers.try_emplace(root, source.pieces.size());
        if (added)
            source.pieces.emplace_back();
        // piece_of grows by one entry per point, so its size before the push is the index of the
        // current point.
        source.pieces[number->second].points.push_back(points[source.piece_of.size()]);
        source.piece_of.push_back(number->second);
    }
    for (Piece& piece : source.pieces) {
        piece.lowest = *std::ranges::min_element(piece.points, {}, &Vec3::y);
        piece.middle = std::accumulate(piece.points.begin(), piece.points.end(), Vec3{}) /
                       static_cast<float>(piece.points.size());
    }
    return source;
}

std::vector<Source> read_all(const SpaceNode& model) {
    std::vector<Source> sources;
    const Transform into = model.global_transform().inverse();
    for (Node* found : model.find_all_below("*")) {
        const auto* node = as<MeshNode>(found);
        for (std::size_t i = 0; node && node->mesh() && i < node->mesh()->surfaces.size(); ++i)
            sources.push_back(read(*node, i, into * node->global_transform()));
    }
    return sources;
}

// The pointers lead into sources, so they hold only as long as its vectors are not changed in
// size.
std::vector<const Piece*> pieces_of(const std::vector<Source>& sources, Kind kind) {
    std::vector<const Piece*> all;
    for (const Source& source : sources) {
        for (const Piece& piece : source.pieces) {
            if (source.kind == kind)
                all.push_back(&piece);
        }
    }
    return all;
}

// Needs at least one stem, since it dereferences the smallest element; both callers check first.
float lowest_of(const std::vector<const Piece*>& stems) {
    return (*std::ranges::min_element(stems, {}, [](const Piece* stem) { return stem->lowest.y; }))
        ->lowest.y;
}

std::vector<Vec3> middles(const std::vector<Source>& sources) {
    std::vector<Vec3> marks;
    for (const Piece* pod : pieces_of(sources, Kind::POD))
        marks.push_back(pod->middle);
    const std::vector<const Piece*> stems = pieces_of(sources, Kind::STEM);
    // Fewer than two pods say too little about the row, so the feet of the stems take their place
    // if there are stems. A single pod without stems still makes one plant.
    if (marks.size() < 2 && !stems.empty()) {
        marks.clear();
        for (const Piece* stem : stems) {
            if (stem->lowest.y <= lowest_of(stems) + FEET)
                marks.push_back(stem->lowest);
        }
    }
    std::ranges::sort(marks, {}, &Vec3::x);
    std::vector<Vec3> found;
    // Walks along the sorted marks and starts a new plant at a gap of more than 0.02 m to the
    // previous mark, not to the first of the group. Marks at 0, 0.015, 0.03 and 0.08 give two
    // plants, at 0.015 and 0.08.
    for (std::size_t from = 0, to = 0; from < marks.size(); from = to) {
        Vec3 sum;
        do
            sum += marks[to++];
        while (to < marks.size() && marks[to].x - marks[to - 1].x <= NEXT_PLANT);
        found.push_back(sum / static_cast<float>(to - from));
    }
    return found;
}

// plants must not be empty; split_plants returns before this when it is.
std::size_t nearest(const std::vector<Vec3>& plants, Vec3 at) {
    const auto away = [at](Vec3 plant) { return (plant - at).flat().length(); };
    return static_cast<std::size_t>(std::ranges::min_element(plants, {}, away) - plants.begin());
}

void find_owners(std::vector<Source>& sources, const std::vector<Vec3>& plants) {
    struct Near {
        std::size_t owner;
        Vec3 at;
    };
    CellTable<std::vector<Near>> stems;
    for (Source& source : sources) {
        for (Piece& piece : source.pieces) {
            const bool stem = source.kind == Kind::STEM;
            // Stems go by their lowest point, because higher up they may lean over a neighbour.
            // For leaves this owner is a first guess, which stays if no stem is found near them.
            piece.owner = nearest(plants, stem ? piece.lowest : piece.middle);
            for (std::size_t i = 0; stem && i < piece.points.size(); ++i)
                stems[cell_of(piece.points[i], CELL)].push_back({piece.owner, piece.points[i]});
        }
    }
    const auto look_around = [&stems](Piece& leaf, Vec3 point, float& best) {
        const Cell middle = cell_of(point, CELL);
        for (int i = 0; i < 27; ++i) {
            const auto there = stems.find(
                {middle[0] + i % 3 - 1, middle[1] + i / 3 % 3 - 1, middle[2] + i / 9 - 1});
            if (there == stems.end())
                continue;
            for (const Near& stem : there->second) {
                if (const float away = distance(stem.at, point); away < best) {
                    best = away;
                    leaf.owner = stem.owner;
                }
            }
        }
    };
    // A second pass, since a leaf mesh may come before the stems in sources and the table must be
    // full by then. best is kept across all points of a leaf, so the closest stem point found for
    // the whole leaf decides.
    for (Source& source : sources) {
        for (Piece& leaf : source.pieces) {
            float best = TOUCHES;
            for (std::size_t i = 0; source.kind == Kind::LEAF && i < leaf.points.size(); ++i)
                look_around(leaf, leaf.points[i], best);
        }
    }
}

// The source's points with only this plant's triangles; null when it has none.
MeshRef own_triangles(const Source& source, std::size_t plant) {
    std::vector<std::uint32_t> indices;
    for (std::size_t t = 0; t + 2 < source.indices.size(); t += 3) {
        const auto triangle = source.indices.begin() + static_cast<std::ptrdiff_t>(t);
        // One corner is enough to ask, as islands has joined all three into the same piece.
        if (source.pieces[source.piece_of[*triangle]].owner == plant)
            indices.insert(indices.end(), triangle, triangle + 3);
    }
    if (indices.empty())
        return nullptr;
    auto mesh = std::make_shared<Mesh>();
    // The surface is copied with all its points, so the old indices stay valid and the model's own
    // mesh is not altered.
    mesh->surfaces.push_back(source.node->mesh()->surfaces[source.surface]);
    mesh->surfaces[0].indices = std::move(indices);
    mesh->changed();
    return mesh;
}

}  // namespace

std::vector<SplitPlant> split_plants(const SpaceNode& model, std::optional<float> earth) {
    std::vector<Source> sources = read_all(model);
    const std::vector<Vec3> plants = middles(sources);
    if (plants.empty())
        return {};
    find_owners(sources, plants);
    if (!earth) {
        const std::vector<const Piece*> stems = pieces_of(sources, Kind::STEM);
        // Without a given height the earth lies 0.03 m above the lowest stem point: a stem that
        // begins at 0.05 puts it at 0.08. A model without stems gets 0.
        earth = stems.empty() ? 0.0f : lowest_of(stems) + ROOTS;
    }
    std::vector<SplitPlant> split;
    for (std::size_t i = 0; i < plants.size(); ++i) {
        SplitPlant& plant = split.emplace_back();
        plant.foot = {plants[i].x, *earth, plants[i].z};
        for (const Source& source : sources) {
            const MeshNode& node = *source.node;
            // A surface in which this plant has no triangles adds no part. The others keep the
            // material, overlay, shadow and layers of their node, along with its place in the
            // model.
            if (MeshRef mesh = own_triangles(source, i))
                plant.parts.push_back({node.name(), std::move(mesh),
                                       node.active_material(source.surface), node.overlay(),
                                       node.casts_shadow(), node.layers(), source.place});
        }
    }
    return split;
}
