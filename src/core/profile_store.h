#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "platform/base/json.h"
#include "platform/device/files.h"

// Keeps one profile in one file and guards it against loss. Every save writes and verifies the new
// profile beside the old one, turns the old one into the backup and only then swaps them. A damaged
// profile is replaced by its backup; one of a newer version is never touched.
class ProfileStore {
public:
    static constexpr std::size_t MAX_BYTES = 4 * 1024 * 1024;
    static constexpr const char* COUNTED = ".counted";  // what `save_counted` writes, beside it
    static constexpr const char* OTHER_RUN = "Profile was saved by another run; it is kept";

    struct Document {
        enum class Status { missing, invalid, unsupported, valid };
        Status status = Status::missing;
        std::string error;
        Json state;        // of a valid one
        std::string text;  // as it stands in the file
    };

    explicit ProfileStore(std::string profile_path, Files files = Files());
    virtual ~ProfileStore() = default;

    [[nodiscard]] Document read_document(const std::string& file_path) const;

    // Null when there is none, or when loading is blocked.
    Json load_profile();
    virtual bool save_profile(const Json& state);

    // Time that is being counted changes all the while and is not worth a whole save. It lies
    // beside the profile and belongs to the section `metadata`, until the next save takes it along.
    bool save_counted(std::int64_t revision, const Json& values);

    // Whether the folder takes a new file at all. A full disk does, once there is room again.
    [[nodiscard]] bool may_write() const;

    [[nodiscard]] std::size_t saved_bytes() const { return known_text_.size(); }

    const std::string path;
    std::string last_error;                // empty after a success
    FileResult last_call;                  // what the system said, when it was its fault
    std::string last_load_status = "new";  // "loaded", "recovered" or "blocked" once it has run

private:
    struct Piece {
        std::size_t from = 0, size = 0;
    };
    using Pieces = std::map<std::string, Piece, std::less<>>;

    Document judge(std::string text) const;
    std::string write_out(const Json& state, Pieces& pieces) const;
    bool keep_backup(const Document& before);
    void add_counted(Json& state) const;
    void remember(const Json& state, std::string text, Pieces pieces);
    bool fail(std::string_view reason, const FileResult& call = {});

    Files files_;

    // What the file held when we last looked, so that a save only checks and writes out the
    // sections that changed since.
    Json known_;
    std::string known_text_;
    Pieces known_pieces_;  // where each section stands in it
};
