#pragma once

#include <optional>

#include "features/collection/collection_service.h"
#include "features/collection/printed_photo.h"
#include "features/ui/page.h"
#include "ui/draft.h"

class PopCard;
class TextArea;

// What the player has kept, day by day, and one record at a time.
class DiaryPage final : public Page {
public:
    // Opened with this and a record's id as its frame, it shows that record.
    static constexpr std::string_view RECORD = "record:";

    DiaryPage(Household& gameplay, WorldUi& ui);

    [[nodiscard]] Look look() const override;
    void build(PageSpace& page) override;
    void closed() override;

private:
    using Record = CollectionService::Record;

    void days(PageSpace& page);
    void card(PageSpace& page, Node& list, const Record& record);
    void show_record(PageSpace& page, const Record& record);
    void board_switch(PageSpace& page, const Record& record);
    void editor(PageSpace& page, TextArea& field, const Record& record);
    [[nodiscard]] PrintedPhoto::Source photo_of(const Record& record) const;
    void open(const std::string& id);
    void leaf(int pages);  // towards today, or back in time
    void leaf_by_finger(Control& paper);
    void select(const std::string& id);
    void open_menu(Button& more, const Record& record);
    void ask_delete(const std::string& id);
    [[nodiscard]] std::string frame() const;  // that waits for a photo

    Household& gameplay_;
    WorldUi& ui_;
    CollectionService& collection_;
    std::string selected_;
    std::optional<Draft> draft_;  // of the selected record's words
    bool editing_ = false;
    float list_at_ = 0.0f;  // where the list was left
    Ref<PopCard> menu_;
};
