#pragma once

#include <string>
#include <vector>

#include "platform/base/json.h"

// What the crow can put on, from data/content/items/wearables.json.
struct Wearables {
    // Each with an `id`, a `slot` of its body and the name of its `mesh`.
    static const std::vector<Json>& definitions();
    // Whether the wear model holds it. What it lacks can neither be sold nor worn.
    static bool has_mesh(const std::string& mesh);
};
