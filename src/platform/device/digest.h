#pragma once

#include <cstddef>
#include <string>
#include <string_view>

// Lower-case hexadecimal.
[[nodiscard]] std::string md5_hex(std::string_view bytes);
[[nodiscard]] std::string sha256_hex(std::string_view bytes);
// `bytes` random ones that nobody can guess, as twice as many digits.
[[nodiscard]] std::string secure_random_hex(std::size_t bytes);
