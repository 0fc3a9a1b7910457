#pragma once

#include <string>
#include <vector>

struct ZipEntry {
    std::string name;
    std::string content;
};

// The bytes of a ZIP file with these entries; empty if it could not be made.
[[nodiscard]] std::string make_zip(const std::vector<ZipEntry>& entries);
