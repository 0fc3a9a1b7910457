#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "core/setting.h"
#include "features/ui/photo/photo_places.h"
#include "platform/base/image.h"
#include "platform/tree/node.h"

// Pictures of the room without anything that lies on the screen. Each waits as a file until the tin
// or the phone's album holds it, if need be until another day.
class RoomPhoto final : public Node {
public:
    static constexpr const char* NODE = "RoomPhoto";
    static constexpr Setting<bool> TO_TIN{"photo", "to_tin", true};
    static constexpr Setting<bool> TO_ALBUM{"photo", "to_album", true};
    static constexpr Setting<bool> ALBUM_DENIED{"photo", "album_denied", false};  // by the system

    // The picture, which is on its way to its places already. Empty while the last one is being
    // saved, and where nothing is drawn.
    Image take();
    [[nodiscard]] bool taking() const { return taking_; }

    void set_tin(PhotoTin& tin);  // gets all that has waited for it
    void set_album(PhotoAlbum& album) { album_ = &album; }

    [[nodiscard]] bool has_tin() const { return bool(tin_); }
    [[nodiscard]] bool album_possible() const;
    [[nodiscard]] static const char* album_name();  // as the player knows it
    [[nodiscard]] bool to_album() const;
    [[nodiscard]] bool to_tin() const;  // a picture always goes somewhere

    Signal<std::string_view> told;    // a short message
    Signal<std::string_view> failed;  // the tin could not take it: the code says why

private:
    Sequence develop(Image image);
    Sequence to_the_album(std::string path, bool in_tin);
    // `held` becomes true when the tin has it.
    Sequence into_tin(std::string path, std::shared_ptr<bool> held);
    Sequence hand_over_waiting();

    Ref<PhotoTin> tin_;
    Ref<PhotoAlbum> album_;
    bool taking_ = false;
};
