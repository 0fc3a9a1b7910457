#pragma once

#include <string>

#include "features/collection/collection_service.h"
#include "features/ui/page.h"
#include "ui/draft.h"

class DiaryPaper;

// A few words or a photo of today, to keep in the tin. Words that are not kept yet wait for the
// next time.
class RecordPage final : public Page {
public:
    RecordPage(Household& gameplay, WorldUi& ui) : gameplay_(gameplay), ui_(ui) {}

    [[nodiscard]] Look look() const override;
    void build(PageSpace& page) override;
    void closed() override;

private:
    static constexpr const char* NAME = "record";

    void pick(bool camera);
    void keep();
    void kept(const std::string& photo_id);
    void refused(const CollectionService::Result& result);
    void let_go_of_photo();
    void fly_into_tin();
    void glow_and_close();
    void update_keep();
    void tell_time(Label& title);

    Household& gameplay_;
    WorldUi& ui_;
    Draft draft_{NAME};
    std::string photo_;
    std::string request_id_;  // of the photo
    std::string photo_id_;    // once the collection has it, though not yet the record
    TextureRef picture_;
    bool photo_is_new_ = false;
    bool keeping_ = false;
    std::shared_ptr<int> life_ = std::make_shared<int>();  // who answers late asks whether it ended
    Ref<DiaryPaper> paper_;
    Ref<Button> keep_button_, tin_button_;
};
