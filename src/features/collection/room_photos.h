#pragma once

#include <map>
#include <string>

#include "platform/space/visual.h"
#include "platform/tree/node.h"
#include "room/thing_answers.h"

struct Household;

// The player's photos in the room's frames, and the instant picture on the desk. Each hangs there
// as a print behind glass, in the room's own light.
class RoomPhotos final : public Node, public CloseUpTool {
public:
    static constexpr const char* PICTURE = "PersonalPhoto";  // a photo's node in its frame

    void bind(Household& gameplay);
    void refresh();

    // A frame's close-up: the way to its photos.
    [[nodiscard]] std::string icon() const override { return "photo_add"; }
    [[nodiscard]] bool enabled(const std::string&) const override { return true; }
    void run(const std::string& frame) override;

private:
    struct Frame;
    void add_polaroid();
    void share_sill();
    Sequence look_again(std::string gone);
    void show(const Frame& frame, const std::string& photo_id);
    static void fill(const Frame& frame, Node& carrier, const TextureRef& photo);

    Household* gameplay_ = nullptr;
    bool came_ = false;  // a frame that was not in the room before
    std::map<std::string, std::string, std::less<>> shown_;  // photo by frame
};
