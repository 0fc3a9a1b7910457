#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "features/collection/collection_service.h"
#include "room/touch.h"

class CorkCards;
struct Household;

// Which of the player's records hang on the cork board: those they pinned, then the newest. A card
// that stays never moves.
class CorkBoard final : public Node, public DirectHandler {
public:
    using Record = CollectionService::Record;
    using Cards = std::map<std::string, std::string, std::less<>>;  // record by place

    enum class Kind { NONE, PHOTO, NOTE };
    struct Result {
        bool ok = false;
        std::string_view code;  // "pinned", "board_full" ...
    };
    static constexpr const char* PIECE = "cork_board_01";

    void bind(Household& gameplay);
    void sync();

    Result pin(const std::string& record_id, bool on = true);
    [[nodiscard]] bool is_pinned(std::string_view record_id) const;
    [[nodiscard]] std::size_t pins_left(Kind kind) const;

    [[nodiscard]] static Kind kind_of(const Record& record);
    [[nodiscard]] static Cards arrange(const Cards& before, const std::vector<Record>& records,
                                       const std::vector<std::string>& pins);

    bool tap(Vec2 point) override;

private:
    [[nodiscard]] std::vector<std::string> pins() const;
    void draw(const std::vector<Record>& records);

    Household* gameplay_ = nullptr;
    CorkCards* cards_ = nullptr;
    Cards shown_;
    std::vector<Record> drawn_;  // as they were then
    bool drew_ = false;
};
