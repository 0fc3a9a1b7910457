#pragma once

#include <string>
#include <vector>

#include "platform/base/json.h"
#include "platform/base/vec.h"

// Values that data files write as lists.

// [x, y, z], or one number for all three.
[[nodiscard]] inline Vec3 to_vec3(const Json& json, Vec3 fallback = {}) {
    if (json.is_number())
        return Vec3::all(json.to_float());
    return json.size() == 3 ? Vec3{json[0].to_float(), json[1].to_float(), json[2].to_float()}
                            : fallback;
}

// The texts of a list, or a single one; `usual` where there is neither. What else stands in the
// list is left out.
[[nodiscard]] inline std::vector<std::string> to_texts(const Json& json,
                                                       std::vector<std::string> usual = {}) {
    if (json.is_text())
        return {json.to_text()};
    if (!json.is_array())
        return usual;
    std::vector<std::string> texts;
    for (const Json& item : json.items()) {
        if (item.is_text())
            texts.push_back(item.to_text());
    }
    return texts;
}
