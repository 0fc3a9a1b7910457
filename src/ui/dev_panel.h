#pragma once

#include "platform/canvas/canvas_stage.h"
#include "ui/dev_tools.h"
#include "ui/touch_scroll.h"

// The sheet that shows what is registered with DevTools: a chip opens it, each page has a tab and
// is built when it is first looked at.
class DevPanel : public CanvasLayer {
public:
    static constexpr int LAYER = 12;

    explicit DevPanel(std::function<bool()> visible_when);

    Signal<const std::string&> opened;  // the title shown
    Signal<> closed;

    [[nodiscard]] std::vector<std::string> titles() const;
    [[nodiscard]] const std::string& current() const { return current_; }
    [[nodiscard]] bool is_open() const { return is_open_; }
    [[nodiscard]] bool wanted() const;

    void open(const std::string& title = {});
    void close();
    void show_page(const std::string& title);
    void rebuild();
    void layout();

protected:
    void entered() override;
    void leaving() override;
    void process(double dt) override;

private:
    struct Page {
        std::string title;
        Ref<Control> control;
    };
    void build_controls();
    Control& page_for(const std::string& title);
    [[nodiscard]] bool has_entries() const;

    std::function<bool()> visible_when_;
    Button* entry_ = nullptr;
    Panel* sheet_ = nullptr;
    Row* tabs_ = nullptr;
    TouchScroll* body_ = nullptr;
    Control* pages_ = nullptr;
    Ref<WrapRow> quick_;
    std::vector<Page> built_;  // the quick page is one of them
    std::string current_;
    bool is_open_ = false;
};
