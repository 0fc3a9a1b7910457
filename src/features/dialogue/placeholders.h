#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

namespace dialogue {

// A place in a text that the player's words fill: {crow_name}, {object_name:lamp},
// {word:kind:food}.
struct Placeholder {
    std::size_t begin = 0, end = 0;  // with its braces
    std::string_view name;
    std::string_view parameter;
};

[[nodiscard]] std::optional<Placeholder> next_placeholder(std::string_view text,
                                                          std::size_t from = 0);

}  // namespace dialogue
