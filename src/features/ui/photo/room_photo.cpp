/*
 * Takes a picture of the room, writes it as a PNG on another thread, then offers it to the tin and
 * the album as the settings say. The beginning of the file's name tells how far it came: still
 * waiting, or held by the tin already. Once a place has the picture the file is removed, and what
 * was left over is offered again when a tin is set.
 */
#include "features/ui/photo/room_photo.h"

#include <future>
#include <optional>

#include "core/setting.h"
#include "core/trial_profile.h"
#include "core/usage_log.h"
#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/device/clock.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/device/system_info.h"
#include "platform/space/picture_taker.h"

namespace {

constexpr Setting<bool> ALBUM_TEST{"photo", "album_test", false};
constexpr double ALBUM_WAIT_S = 20.0;
constexpr const char* WAITING = "snap_";  // the beginning of its name while nobody else holds it
constexpr const char* HELD = "held_";

std::string folder() {
    return user_path("snapshots");
}

bool save(const Image& image, const std::string& path) {
    return Files().make_folder(folder()) && Files().replace(path, encode_png(image));
}

std::string free_path() {
    std::int64_t number = static_cast<std::int64_t>(Clock::unix_time() * 1000.0);
    const auto path = [&] {
        return join_path(folder(), WAITING + std::to_string(number) + ".png");
    };
    // Two pictures within one millisecond would get the same name, so the number counts up until
    // it is free.
    while (Files().exists(path()))
        ++number;
    return path();
}

}  // namespace

bool RoomPhoto::album_possible() const {
    return (album_ && album_->available()) || ALBUM_TEST.get();
}

const char* RoomPhoto::album_name() {
    return system_info().mobile() ? "手机相册" : "图片文件夹";
}

bool RoomPhoto::to_album() const {
    return album_possible() && TO_ALBUM.get() && !Trial::active();
}

// With the album out of reach, the tin takes the picture even if its own setting is off.
bool RoomPhoto::to_tin() const {
    return TO_TIN.get() || !to_album();
}

void RoomPhoto::set_tin(PhotoTin& tin) {
    tin_ = &tin;
    start(hand_over_waiting());
}

Sequence RoomPhoto::hand_over_waiting() {
    for (const std::string& name : Files().list(folder())) {
        const std::string path = join_path(folder(), name);
        // A held file stems from a run that ended after the tin had its picture, so it is removed
        // without being offered again.
        const auto held = std::make_shared<bool>(name.starts_with(HELD));
        if (name.starts_with(WAITING))
            co_await into_tin(path, held);
        if (*held)
            Files().remove(path);
    }
}

Image RoomPhoto::take() {
    PictureTaker* taker = picture_taker();
    if (taking_ || !taker)
        return {};
    Image image = taker->take_world(*tree());
    // Set before the start, because develop() clears it again.
    taking_ = true;
    start(develop(image));
    return image;
}

// Packing takes longer than a frame, so another thread does it.
Sequence RoomPhoto::develop(Image image) {
    const std::string path = free_path();
    std::future<bool> saved = std::async(std::launch::async, save, std::move(image), path);
    // When the clock goes by frames the loop is skipped and get() blocks instead, so the speed of
    // the disk does not change the number of frames.
    while (!Clock::by_frames() &&
           saved.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        co_await frames(1);
    const bool ok = saved.get();
    taking_ = false;
    if (!ok) {
        log_warning("A picture of the room could not be saved");
        failed.emit("image_write_failed");
        co_return;
    }
    UsageLog::shared().record("snapshot_taken");
    const auto in_tin = std::make_shared<bool>(false);
    if (to_tin())
        co_await into_tin(path, in_tin);
    if (to_album())
        co_await to_the_album(path, *in_tin);
    else if (*in_tin)
        Files().remove(path);
}

Sequence RoomPhoto::into_tin(std::string path, std::shared_ptr<bool> held) {
    // Shared with the callback, so a late answer still has somewhere to go. Unset means no answer
    // yet, empty means taken, and other text is the code of the problem.
    const auto answer = std::make_shared<std::optional<std::string>>();
    if (tin_)
        tin_->add_picture(path, [answer](std::string_view problem) { *answer = problem; });
    while (tin_ && !*answer)
        co_await frames(1);
    *held = *answer && (*answer)->empty();
    if (*answer && !*held)
        failed.emit(**answer);
}

Sequence RoomPhoto::to_the_album(std::string path, bool in_tin) {
    if (in_tin) {
        // Should the app end meanwhile, the tin is not given it twice.
        std::string held = replace_all(path, WAITING, HELD);
        if (Files().rename(path, held))
            path = std::move(held);
    }
    std::string answer;
    if (album_ && album_->save(path)) {
        const std::int64_t since = Clock::ticks_ms();
        while (album_ && (answer = album_->result()).empty() &&
               static_cast<double>(Clock::ticks_ms() - since) < ALBUM_WAIT_S * 1000.0)
            co_await frames(1);
    } else if (album_) {
        answer = album_->result();
    }
    const bool in_album = answer == "saved";
    // An error or a wait that ran out tells nothing about the permission, so the setting then
    // stays as it was.
    if (in_album || answer == "denied")
        ALBUM_DENIED.set(!in_album);
    if (!in_album)
        told.emit(answer == "denied" ? "存不了相册，可以在系统设置里打开。" : "这次没能存到相册。");
    // If neither place has it, the tin is asked now, even with its setting off. If that fails too,
    // the file stays for another day.
    const auto held = std::make_shared<bool>(in_album || in_tin);
    if (!*held)
        co_await into_tin(path, held);
    if (*held)
        Files().remove(path);
}
