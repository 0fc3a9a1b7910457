#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// Reminders that a phone shows while the app is closed. An iPhone's native layer learns of them
// from small files in the player's folder, Android's from a plugin; elsewhere they are only logged.
class Notifier {
public:
    struct Item {
        std::string id;    // letters, digits, _ and -
        std::string kind;  // "harvest", "crow"
        std::int64_t at = 0;
        std::string title, body;
    };
    struct Opened {
        std::string id, kind;
        std::int64_t at = 0;
    };
    static constexpr std::size_t MOST = 32;

    [[nodiscard]] static bool available();
    // Those that can be shown, with their texts as long as a reminder has room for.
    [[nodiscard]] static std::vector<Item> clean(const std::vector<Item>& items, std::int64_t now);
    // In place of all that were scheduled before. How many are now.
    static std::size_t replace_all(const std::vector<Item>& items, std::int64_t now);
    static std::size_t replace_all(const std::vector<Item>& items);
    static std::size_t clear() { return replace_all({}); }

    [[nodiscard]] static std::string permission();  // "granted", "denied", "unknown"
    static bool request_permission();
    static void open_system_settings();

    // The reminder that has just opened the app; told once.
    static std::optional<Opened> take_opened(std::int64_t now);

    static inline bool force_available = false;  // for a harness
};
