#pragma once

#include "features/ui/photo/photo_places.h"
#include "platform/tree/node.h"

struct Household;

// The album of an iPhone, whose native layer reads what to keep from one small file in the player's
// folder and answers in another; that of Android, behind a plugin; on a desktop the folder where
// the player's pictures lie.
class PhoneAlbum final : public Node, public PhotoAlbum {
public:
    PhoneAlbum();
    void bind(Household& gameplay);

    [[nodiscard]] bool available() const override;
    bool save(const std::string& path) override;
    [[nodiscard]] std::string result() const override { return answer_; }

    bool everywhere = false;  // an iPhone's, for a harness
    std::string pictures;     // the desktop's folder; "": it has none

protected:
    void process(double dt) override;

private:
    [[nodiscard]] bool asks_phone() const;
    bool copy_to_pictures(const std::string& path);

    const bool has_plugin_;  // asked once: every frame wants to know
    const std::string request_file_, response_file_;
    std::string waiting_;  // the request's id
    std::string answer_;
};
