#pragma once

#include <string>
#include <vector>

#include "platform/base/json.h"
#include "platform/space/mesh.h"

// What the crow can put on, from data/content/items/wearables.json.
struct Wearables {
    static constexpr const char* MODEL = "assets/generated/crow_wear";

    // Each with an `id`, a `slot` of its body and the name of its `mesh`.
    static const std::vector<Json>& definitions();
    static const Json* find(const std::string& id);  // null: unknown
    // From the wear model, bent by the crow's own bones. What it lacks can neither be sold nor
    // worn.
    static MeshRef mesh(const std::string& name);
    static bool has_mesh(const std::string& name) { return mesh(name) != nullptr; }

    // The model is there while somebody may choose from it. What is worn keeps its own mesh.
    static void read_ahead();
    [[nodiscard]] static bool ready();
    static void put_away();
};
