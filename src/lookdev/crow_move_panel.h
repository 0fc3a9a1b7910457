#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/tree/node.h"

class Button;
class Column;
class Control;
struct Household;
class Label;
class PlayToys;
class StudyActivity;

// The developers' page "动作": plays any clip of the crow, and sets off by hand what it otherwise
// does when it likes: playing, sleeping, being cross, going to a place of work.
class CrowMovePanel final : public Node {
public:
    struct Group {
        std::string_view title;
        std::vector<std::string_view> beginnings;  // of its clips' names
    };
    static std::span<const Group> groups();
    // The first group that one of its beginnings claims it for; else "其他".
    static std::string_view group_of(std::string_view clip);

    void bind(Household& gameplay);
    bool play(const std::string& clip);
    [[nodiscard]] const std::string& status() const { return told_; }

private:
    // What a button did: "" with `done` false tells nothing.
    struct Outcome {
        bool done;
        std::string text;
    };
    using Act = std::function<Outcome()>;

    void build(Column& page);
    void build_moves(Column& page);
    void build_life(Column& page);
    void build_modes(Column& page);
    void refill();
    void offer(Control& row, std::string_view text, Act act, bool enabled = true);
    void tell(const Outcome& outcome);

    [[nodiscard]] Outcome sleep_in_nest(float belly_up);
    [[nodiscard]] Outcome trick(std::string_view toy);
    [[nodiscard]] Outcome begin_mode(std::string_view mode);
    [[nodiscard]] Outcome go_to(const std::string& station);
    [[nodiscard]] PlayToys* toys() const;
    [[nodiscard]] StudyActivity* work() const;  // null: no mode runs

    Household* game_ = nullptr;
    std::string told_;
    Ref<Label> line_;
    Ref<Control> toy_row_, station_row_;
};
