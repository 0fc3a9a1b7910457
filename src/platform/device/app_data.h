#pragma once

#include <string>

// The app's files, laid out of an archive into a folder of this version's own below `parent`; only
// the first start of a version has to wait for it. A start that was cut short begins anew. Returns
// the folder, or nothing when the disk is full or the archive damaged.
[[nodiscard]] std::string unpacked_data(const std::string& archive, const std::string& parent);
