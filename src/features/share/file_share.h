#pragma once

#include <string>
#include <string_view>

// Hands an archive of the usage log to the player: an iPhone's own sheet is asked by a small file
// in the player's folder, Android keeps a copy with the downloads, a desktop shows where it lies.
class FileShare {
public:
    [[nodiscard]] static std::string_view kind();  // "sheet", "downloads", "reveal"
    [[nodiscard]] static bool available() { return !kind().empty(); }
    static bool share(const std::string& path, std::string_view title = "");
    [[nodiscard]] static bool allowed(const std::string& path);  // nothing else leaves the app

    static bool save_copy(const std::string& path, const std::string& folder);
    static inline std::string saved_name;  // of the last copy

    [[nodiscard]] static std::string last_status();  // what the sheet told; "" so far
};
