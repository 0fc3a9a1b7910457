#include "features/ui/photo/room_photo.h"

#include <gtest/gtest.h>

#include "core/device_settings.h"
#include "platform/device/clock.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/space/picture_taker.h"
#include "platform/tree/scene_tree.h"

namespace {

// Registers itself on construction and withdraws on destruction, so it has to live longer than the
// trees that take pictures through it.
struct Painter final : PictureTaker {
    Painter() { use_picture_taker(this); }
    ~Painter() override { use_picture_taker(nullptr); }
    Image take(SceneTree&) override { return Image(4, 4); }
    Image take_world(SceneTree&) override { return Image(4, 4); }
    [[nodiscard]] Facts facts(SceneTree&) const override { return {}; }
};

struct Tin final : Node, PhotoTin {
    bool full = false;
    int pictures = 0;
    void add_picture(const std::string& path, std::function<void(std::string_view)> done) override {
        // A file that is already gone is refused like a full tin. Empty text passed to done means
        // the picture is held; "save_failed" leaves the file where it is.
        const bool taken = !full && Files().exists(path);
        pictures += taken;
        done(taken ? "" : "save_failed");
    }
};

struct Album final : Node, PhotoAlbum {
    std::string answer;
    [[nodiscard]] bool available() const override { return !answer.empty(); }
    // Accepting a picture says nothing about its fate; that comes through result().
    bool save(const std::string&) override { return true; }
    [[nodiscard]] std::string result() const override { return answer; }
};

}  // namespace

TEST(RoomPhoto, APictureIsOnlyGoneWhenSomebodyHoldsIt) {
    struct {
        const char* name;
        bool to_tin, to_album;
        const char* album;  // its answer; "": a device without one
        bool tin_full;
        int in_tin, left;
    } const cases[]{
        {"into the tin", true, true, "", false, 1, 0},
        {"into both", true, true, "saved", false, 1, 0},
        {"a tin that is full", true, true, "", true, 0, 1},
        {"a tin that is full, and the album", true, true, "saved", true, 0, 0},
        {"only the album", false, true, "saved", false, 0, 0},
        {"only the album, which refuses", false, true, "denied", false, 1, 0},
        {"nobody takes it", false, true, "error", true, 0, 1},
        {"no album, whatever was chosen", false, true, "", false, 1, 0},
    };
    Clock::start({.by_frames = true});
    Painter painter;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // Files outlast the tree, so a leftover would be counted in the next row.
        Files().remove_all(user_path("snapshots"));
        DeviceSettings::shared().set_value("photo", "to_tin", c.to_tin);
        DeviceSettings::shared().set_value("photo", "to_album", c.to_album);
        SceneTree tree;
        auto& photo = tree.root().make<RoomPhoto>("RoomPhoto");
        auto& tin = tree.root().make<Tin>("Tin");
        auto& album = tree.root().make<Album>("Album");
        tin.full = c.tin_full;
        album.answer = c.album;
        photo.set_tin(tin);
        photo.set_album(album);
        EXPECT_FALSE(photo.take().empty());
        for (int frame = 0; frame < 3; ++frame)
            tree.frame(1.0 / 60);
        EXPECT_EQ(tin.pictures, c.in_tin);
        EXPECT_EQ(Files().list(user_path("snapshots")).size(), static_cast<std::size_t>(c.left));

        // What is left gets its place as soon as there is one.
        tin.full = false;
        // Handing over the same tin again is enough to start another try. For a full tin without
        // an album the count goes from 0 to 0 + 1.
        photo.set_tin(tin);
        tree.frame(1.0 / 60);
        EXPECT_TRUE(Files().list(user_path("snapshots")).empty());
        EXPECT_EQ(tin.pictures, c.in_tin + c.left);
    }
}
