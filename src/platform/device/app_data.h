#pragma once

#include <string>

// The app's files, laid out of an archive into a folder of this version's own below `parent`; only
// the first start of a version has to wait for it. A start that was cut short begins anew. Returns
// the folder, or nothing when the disk is full or the archive damaged.
//
// What the first minutes do without may lie in an archive of its own, `later`: its files come into
// the same folder while the app already runs, each whole or not at all.
[[nodiscard]] std::string unpacked_data(const std::string& archive, const std::string& parent,
                                        const std::string& later = {});
