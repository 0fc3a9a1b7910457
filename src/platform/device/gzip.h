#pragma once

#include <string>

// Opens what was packed with gzip, and leaves all else as it is. False when it is damaged.
[[nodiscard]] bool open_gzip(std::string& data);
