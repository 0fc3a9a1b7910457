// Footprints that earlier runs have cut: one file in the player's folder, for one version of the
// app and its system.
#include <algorithm>

#include "platform/base/text.h"
#include "platform/device/arguments.h"
#include "platform/device/digest.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/device/system_info.h"
#include "platform/space/model_library.h"
#include "platform/space/model_node.h"
#include "room/footprint.h"

namespace {

constexpr const char* FILE_NAME = "cache/footprints_v1.json";

// `known` maps a key to the flat polygons of one cut. A debug build keeps nothing unless the
// argument asks for it.
struct Cache {
    bool on = !debug_build() || arguments().has("--footprint-cache");
    bool loaded = false, changed = false;
    Json known = Json::object();
};

Cache& cache() {
    static Cache shared;
    return shared;
}

// Stored beside the items. When it differs on loading, the old items are ignored and the next save
// writes over them.
std::string stamp() {
    const SystemInfo& system = system_info();
    return project_setting("app/version").to_text() + "|" + system.name + " " + system.version;
}

void load(Cache& into) {
    // Marked as loaded before reading, so a missing or unreadable file is tried only once per run.
    if (std::exchange(into.loaded, true))
        return;
    std::string text;
    if (!Files().read(user_path(FILE_NAME), text))
        return;
    const Json::Parsed file = Json::parse(text);
    if (file.ok && file.value["stamp"].to_text() == stamp() && file.value["items"].is_object())
        into.known = file.value["items"];
}

std::string text_of(Vec3 v) {
    return format("%.5f,%.5f,%.5f", v.x, v.y, v.z);
}

// Only cheap facts: where each mesh comes from, how large it is and how it stands. Empty when one
// was made by the game itself.
std::string key_of(const Transform& space, const Node& model, const footprints::Cut& how) {
    const Transform into = space.inverse();
    std::string parts =
        format("%.5f|%.5f|%s", how.bottom, how.height, how.hidden_too ? "true" : "false");
    bool storable = true;
    const_cast<Node&>(model).visit([&](Node& node) {
        const auto* mesh = as<const MeshNode>(&node);
        // This must pass the same meshes as the test in footprints::cut(); a mesh that is cut but
        // not in the key could bring back a wrong footprint.
        if (!mesh || &node == &model || !mesh->mesh() || !(mesh->visible() || how.hidden_too))
            return;
        const std::string source = source_of(node);
        const ModelRef file = source.empty() ? nullptr : models().get(source);
        // The mesh must be one of those the file itself holds. A single mesh from elsewhere makes
        // the whole model unfit for keeping, and the key ends up empty.
        if (!file || !std::ranges::count(file->meshes, mesh->mesh())) {
            storable = false;
            return;
        }
        parts += "|" + source + "/" + mesh->mesh()->name;
        for (const Surface& surface : mesh->mesh()->surfaces)
            parts += format("|%zu/%zu", surface.positions.size(), surface.indices.size());
        // Taken relative to `space`, so a thing that moves together with its space keeps its key.
        const Transform at = into * mesh->global_transform();
        for (const Vec3 v : {mesh->mesh()->bounds().min, mesh->mesh()->bounds().max, at.basis.x,
                             at.basis.y, at.basis.z, at.origin})
            parts += "|" + text_of(v);
    });
    return storable ? md5_hex(parts) : "";
}

// A polygon of (1, 2) and (3, 4) becomes [1, 2, 3, 4]; from_flat() reads the numbers back in
// pairs.
Json flat(const Footprint& feet) {
    Json all = Json::array();
    for (const Polygon& polygon : feet) {
        Json numbers = Json::array();
        for (const Vec2 point : polygon) {
            numbers.push(point.x);
            numbers.push(point.y);
        }
        all.push(std::move(numbers));
    }
    return all;
}

Footprint from_flat(const Json& all) {
    Footprint feet;
    for (const Json& numbers : all.items()) {
        Polygon& polygon = feet.emplace_back();
        // A last number without a partner is left out.
        for (std::size_t i = 0; i + 1 < numbers.size(); i += 2)
            polygon.push_back({numbers[i].to_float(), numbers[i + 1].to_float()});
    }
    return feet;
}

}  // namespace

Footprint footprints::kept(const Transform& space, const Node& model, const Cut& how) {
    Cache& shared = cache();
    const std::string key = shared.on ? key_of(space, model, how) : "";
    // With the cache off, or a model that has no key, the cut is made each time and the file is
    // not even read.
    if (key.empty())
        return cut(space, model, how);
    load(shared);
    if (const Json* found = shared.known.find(key))
        return from_flat(*found);
    Footprint feet = cut(space, model, how);
    // Kept in memory only, until save_kept() writes it.
    shared.known.set(key, flat(feet));
    shared.changed = true;
    return feet;
}

void footprints::save_kept() {
    Cache& shared = cache();
    // Nothing new means no writing. `changed` is set only after load() has run, so `known` also
    // holds the items of earlier runs and they are written back with the new ones.
    if (!shared.on || !std::exchange(shared.changed, false))
        return;
    const Files files;
    if (files.make_folder(user_path("cache")))
        files.write(user_path(FILE_NAME),
                    Json::object({{"stamp", stamp()}, {"items", shared.known}}).dump());
}
