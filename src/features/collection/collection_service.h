#pragma once

#include <functional>
#include <future>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "features/collection/photo_print.h"
#include "platform/base/json.h"
#include "platform/base/texture.h"
#include "platform/device/clock.h"
#include "platform/tree/node.h"
#include "platform/tree/signal.h"

class GameSession;

// The player's photos and lines about their days. A photo's files and its entry in the profile come
// and go together, whatever happens in between.
class CollectionService final : public Node {
public:
    struct Result {
        bool ok = false;
        std::string_view code;  // "photo_imported", "save_failed" ...
        std::string id;         // of the photo or the entry
    };
    struct Record {
        std::string id;  // begins with LONE_PHOTO while a photo has no words
        std::int64_t at = 0;
        DateTime local;  // the same, as the clock stood where it was written
        std::string text, mood, photo_id;
        bool legacy = false;  // such a photo
        [[nodiscard]] bool operator==(const Record&) const = default;
    };
    struct Day {
        std::string date;  // "2026-05-31", by the player's clock
        std::vector<Record> records;
    };
    static constexpr std::string_view LONE_PHOTO = "photo:";
    static constexpr std::size_t LONGEST_TEXT = 500, LONGEST_MOOD = 16;
    static constexpr const char* FRAMES[]{
        "photo_left",      "photo_right",       "shop_extra_frame",  "polaroid",
        "poster_frame_01", "poster_frame_01_2", "poster_frame_01_3", "frame_stand_01"};

    void bind_session(GameSession& session, Files files = Files());
    static bool records_enabled();  // a device setting: the diary, or photos alone

    // The same `request_id` brings one photo, however often it is asked.
    Result import_photo(const std::string& path, const std::string& request_id = "");
    // The same, while the room lives on.
    void import_later(const std::string& path, const std::string& request_id,
                      std::function<void(const Result&)> done);
    // Reads a picked photo as it would be kept; null, and the code of the reason, when it cannot
    // be.
    void preview(const std::string& path,
                 std::function<void(const TextureRef&, std::string_view code)> done);

    struct NewEntry {
        std::string_view text;
        std::string photo_id;             // of one that has been imported for it
        std::optional<std::string> mood;  // none: today's
    };
    Result add_entry(const NewEntry& entry);
    Result update_entry(const std::string& record_id, std::optional<std::string_view> text,
                        std::optional<std::string_view> mood = {});
    Result delete_entry(const std::string& record_id);
    Result delete_photo(const std::string& id);
    Result bind_frame(const std::string& frame, const std::string& photo_id);  // "": nothing

    [[nodiscard]] std::vector<Record> records() const;  // newest first
    [[nodiscard]] std::vector<Day> records_by_date() const;
    [[nodiscard]] DateTime local_time(std::int64_t at, const Json& zone) const;
    [[nodiscard]] std::string default_mood() const;

    enum class Size { FULL, THUMB };
    enum class Where { SCREEN, ROOM };  // the room works in linear light
    // Null when it cannot be read.
    [[nodiscard]] TextureRef texture(const std::string& id, Size size = Size::FULL,
                                     Where where = Where::SCREEN) const;
    // So fine that it covers so many pixels, once it is read; null when it cannot be.
    void texture_later(const std::string& id, Vec2 covers,
                       std::function<void(const TextureRef&)> done);
    [[nodiscard]] bool upright(const std::string& id) const;
    [[nodiscard]] std::string image_path(std::string_view id, Size size) const;  // "": no such id
    [[nodiscard]] const std::string& folder() const { return folder_; }
    [[nodiscard]] std::vector<std::string> strays() const;  // photos without an entry

    Signal<> changed;

protected:
    void process(double dt) override;

private:
    struct Reading {
        std::future<PhotoPrint> print;
        std::function<void(PhotoPrint&)> done;
    };
    enum class Then { NOTHING, WRITE };
    void read_later(const std::string& path, Then then, std::function<void(PhotoPrint&)> done);
    void read_later(std::function<PhotoPrint()> read, std::function<void(PhotoPrint&)> done);
    void write(PhotoPrint& print) const;  // on any thread
    [[nodiscard]] const Json& photos() const;
    [[nodiscard]] Result known(const std::string& request_id) const;
    Result keep(const PhotoPrint& print, const std::string& request_id);
    Result commit(const Json& profile, std::string_view code, std::string id = "");
    [[nodiscard]] bool fits(std::size_t more) const;
    void mark_first_photo(Json& profile) const;
    void remove_files(std::string_view id) const;

    GameSession* session_ = nullptr;
    Files files_;
    std::string folder_;
    std::vector<Reading> readings_;
    mutable std::map<std::string, std::weak_ptr<Texture>> textures_;
};
