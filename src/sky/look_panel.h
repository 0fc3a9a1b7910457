/*
 * Declares a canvas layer that edits a Lens through sliders, buttons and choices spread over three
 * tabbed pages. The lens comes in by reference and is kept that way, so it must outlive the panel.
 * The pointers to widgets start as null, so code that can run before they are set has to test
 * them.
 */
#pragma once

#include <array>
#include <vector>

#include "platform/canvas/canvas_stage.h"
#include "sky/lens.h"

class Button;
class Column;
class Label;
class Panel;
class Slider;
class TouchScroll;

// The lens's sliders on a card at the right edge, so that the room stays in sight beside them.
class LookPanel final : public CanvasLayer {
public:
    explicit LookPanel(Lens& lens);

    void open();  // and closes it again
    void show_page(Lens::Part part);
    void refresh();

protected:
    void ready() override;

private:
    // Ties a dial to the two widgets that show it. These are plain pointers: a Line owns none of
    // them.
    struct Line {
        const Lens::Dial* dial;
        Slider* slider;
        Label* value;
    };
    Column& page(Lens::Part part);
    Button& button(Node& parent, const char* words, std::function<void()> act);
    Label& note(Node& parent, float size);
    std::pair<Slider*, Label*> slider(Node& parent, const char* key, const char* name, float from,
                                      float to);
    void add_dials(Column& page, Lens::Part part);
    void add_hours(Column& page);
    void build_look(Column& page);
    void build_light(Column& page);
    void build_camera(Column& page);
    void lay_out();

    Lens& lens_;
    Panel* box_ = nullptr;
    TouchScroll* scroll_ = nullptr;
    // Tabs and pages have three slots apiece; a fourth page needs both sizes raised.
    std::array<Button*, 3> tabs_{};
    std::array<Column*, 3> pages_{};
    std::vector<Line> lines_;
    Slider* hour_ = nullptr;
    Label *hour_value_ = nullptr, *day_ = nullptr, *readout_ = nullptr;
    Button *on_ = nullptr, *graphic_ = nullptr, *watch_ = nullptr;
    std::vector<std::pair<const Lens::Choice*, Button*>> choices_;
};
