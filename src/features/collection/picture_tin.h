#pragma once

#include "features/ui/photo/photo_places.h"
#include "platform/tree/node.h"

class CollectionService;
struct Household;

// Pictures that the player takes of the room become records of their days.
class PictureTin final : public Node, public PhotoTin {
public:
    void bind(Household& gameplay);
    void add_picture(const std::string& path,
                     std::function<void(std::string_view problem)> done) override;

private:
    CollectionService* collection_ = nullptr;
};
