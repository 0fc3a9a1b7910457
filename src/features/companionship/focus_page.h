#pragma once

#include <optional>

#include "features/companionship/focus_timers.h"
#include "features/ui/page.h"
#include "ui/draft.h"

// Where a quiet hour begins: the player's timers, and one of them in the making. Opened as
// "focus_now" it shows the timer that runs, and saving it changes the running hour.
class FocusPage final : public Page {
public:
    FocusPage(Household& gameplay, WorldUi& ui);

    [[nodiscard]] Look look() const override;
    void build(PageSpace& page) override;

private:
    void list(PageSpace& page);
    void timer_row(PageSpace& page, Column& list, const FocusTimer& timer);
    void editor(PageSpace& page);
    void kinds(PageSpace& page);
    void minutes(PageSpace& page, const char* title, int& value, int from, int to, int step);
    void breath(PageSpace& page);
    void sounds(PageSpace& page);
    template <typename Chosen>
    void words(PageSpace& page, const char* name, const std::vector<std::string>& words, int chosen,
               Chosen choose);

    void take_up(const FocusTimer& timer, bool is_new);
    void edit(const FocusTimer& timer, bool is_new);
    void give_name(std::string_view typed);
    void back();
    void save();
    void start(const FocusTimer& timer);

    Household& gameplay_;
    WorldUi& ui_;
    FocusTimer editing_;      // without an id: the list shows
    std::string given_name_;  // before it was edited
    std::optional<Draft> name_;
    bool new_ = false;
    bool live_ = false;
};
