#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "platform/canvas/button.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"
#include "platform/canvas/slider.h"
#include "ui/list_buttons.h"
#include "ui/tokens.h"

class SlidingTabs;

using ButtonsById = std::map<std::string, Ref<Button>, std::less<>>;

// As many tiles in a row as fit; a full row fills the width, and a short one keeps their size.
class TileGrid final : public Control {
public:
    explicit TileGrid(float least = TileButton::LEAST) : least_(least) {
        set_pointer_mode(PointerMode::PASS);
    }

protected:
    [[nodiscard]] Vec2 measure(float width) const override;
    [[nodiscard]] float measure_narrow() const override;
    void arrange() override;

private:
    template <typename Place>
    float flow(float width, Place place) const;

    float least_;  // width of a tile
};

// The pieces that pages are made of, on cocoa glass. Each lands in the given parent and is handed
// back, so that a page may still change it. Lengths are points.
class PageKit {
public:
    using Action = std::function<void()>;

    PageKit(Column& its_column, ButtonsById& its_buttons)
        : column(its_column), buttons_(its_buttons) {}

    static Graphic icon(std::string_view name);  // of "ui/icons"

    Column& column;

    Label& text(Node& parent, std::string_view words, float size = Tokens::TYPE.body,
                Color color = Tokens::PANEL_INK);
    Label& heading(Node& parent, std::string_view words);
    // A name for what follows, with a number if there is one, and a hairline to the right edge.
    Row& section(std::string_view words, std::string_view count = {});

    SlidingTabs& tabs(const std::vector<std::string>& words, int chosen = 0);

    // Darker ground. `list`: for rows from edge to edge, with hairlines between them.
    Column& card(std::string_view name);
    Column& list(std::string_view name);

    ListButton& row(Column& list, std::string_view id, std::string_view title, Action action,
                    std::string_view extra = {});
    struct Choice {
        std::string_view id, name, line;
        bool on = false, warns = false;
    };
    ListButton& choice(Column& list, const Choice& choice, Action action);
    SwitchRow& toggle(Node& parent, std::string_view name, std::string_view title, bool on);
    Slider& slider(Node& parent, std::string_view name, std::string_view title, double value);

    Button& button(Node& parent, std::string_view id, std::string_view words, Action action,
                   bool primary = false);
    Button& paper_button(Node& parent, std::string_view id, std::string_view words, Action action);
    // No ground; an icon from "ui/icons/".
    Button& icon_button(Node& parent, std::string_view id, const char* icon, float size,
                        Action action);
    // Where a thumb is: a ring around its icon, or a gold disc for the one thing to press.
    Button& round_button(Node& parent, std::string_view id, const char* icon, Action action,
                         bool primary = false);

    // Things to choose from.
    TileGrid& tiles(Node& parent, float least = TileButton::LEAST);
    struct Tile {
        std::string_view id, name;
        Graphic picture;
        std::string_view state;  // instead of a price
        int price = 0;           // 0: no line for it
        bool too_dear = false;
        bool dim = false;  // not yet the player's
        bool chosen = false;
    };
    Button& tile(TileGrid& tiles, const Tile& tile, Action action);
    Row& price(Node& parent, int peanuts, float size, Color color);

    void keep(std::string_view id, Button& button);  // under its id, for whoever looks it up

private:
    void hairline(Column& list);

    ButtonsById& buttons_;
};
