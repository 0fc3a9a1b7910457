#pragma once

#include <map>
#include <string>
#include <string_view>

#include "platform/base/texture.h"
#include "platform/space/camera.h"
#include "platform/space/visual.h"

// Sheets of paper on the cork board, each in one of its places: photos on pins, notes under tape,
// and the crow's drawing of itself.
class CorkCards final : public Node {
public:
    struct Card {
        enum class Kind { PHOTO, NOTE, DRAWING } kind = Kind::NOTE;
        std::string date, text;
        TextureRef photo;
    };

    using Node::Node;
    void bind(Node& board_model);
    void hang(const std::string& place, const Card& card);
    void clear();
    // "" when it meets none.
    [[nodiscard]] std::string place_at(const Ray& ray) const;

    static Vec2 size_in(std::string_view place);  // metres

private:
    std::map<std::string, Ref<SpaceNode>, std::less<>> slots_;
    std::map<std::string, Ref<SpaceNode>, std::less<>> cards_;
};
