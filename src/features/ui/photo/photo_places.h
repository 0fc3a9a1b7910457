#pragma once

#include <functional>
#include <string>
#include <string_view>

// Where pictures of the room go. Each may be missing.

// The player's collection.
class PhotoTin {
public:
    virtual ~PhotoTin() = default;
    // Makes a copy, as a record of its own, and tells when it is safe: with nothing, or with the
    // code of what went wrong. The same picture is kept once, however often it comes.
    virtual void add_picture(const std::string& path,
                             std::function<void(std::string_view problem)> done) = 0;
};

// The phone's own album, behind its native layer.
class PhotoAlbum {
public:
    virtual ~PhotoAlbum() = default;
    [[nodiscard]] virtual bool available() const = 0;
    virtual bool save(const std::string& path) = 0;        // false: refused at once
    [[nodiscard]] virtual std::string result() const = 0;  // "saved", "denied", "error"; "" so far
};
