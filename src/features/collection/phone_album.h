#pragma once

#include "features/ui/photo/photo_places.h"
#include "platform/tree/node.h"

class Gameplay;

// The album of an iPhone. Its native layer reads what to keep from one small file in the player's
// folder, and answers in another.
class PhoneAlbum final : public Node, public PhotoAlbum {
public:
    PhoneAlbum();
    void bind(Gameplay& gameplay);

    [[nodiscard]] bool available() const override;
    bool save(const std::string& path) override;
    [[nodiscard]] std::string result() const override { return answer_; }

    bool everywhere = false;  // for a harness

protected:
    void process(double dt) override;

private:
    const std::string request_file_, response_file_;
    std::string waiting_;  // the request's id
    std::string answer_;
};
