#pragma once

#include <string>

#include "features/collection/collection_service.h"
#include "features/ui/page.h"

// A few words or a photo of today, to keep in the tin.
class RecordPage final : public Page {
public:
    RecordPage(Gameplay& gameplay, WorldUi& ui) : gameplay_(gameplay), ui_(ui) {}

    [[nodiscard]] Look look() const override;
    void build(PageSpace& page) override;
    void closed() override;

private:
    void photo_side(PageSpace& page, Node& parent, float height);
    void pick(bool camera);
    void keep();
    void kept(const std::string& photo_id);
    void refused(const CollectionService::Result& result);
    void let_go_of_photo();
    void fly_into_tin();
    void glow_and_close();
    void update_keep();

    Gameplay& gameplay_;
    WorldUi& ui_;
    std::string photo_, words_;
    std::string request_id_;  // of the photo
    std::string photo_id_;    // once the collection has it, though not yet the record
    TextureRef picture_;
    bool keeping_ = false;
    std::shared_ptr<int> life_ = std::make_shared<int>();  // who answers late asks whether it ended
    Ref<Control> body_;
    Ref<Button> keep_button_, tin_button_;
};
