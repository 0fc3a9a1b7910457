#pragma once

#include <string>
#include <vector>

#include "platform/canvas/button.h"

// One of several texts: a press opens the list.
class DropDown : public Button {
public:
    DropDown();

    Signal<int> chosen;  // by the player

    void set_items(std::vector<std::string> items);
    void select(int index);  // without a signal
    [[nodiscard]] int selected() const { return selected_; }

protected:
    void draw(Canvas& canvas) override;
    [[nodiscard]] Vec2 measure(float width) const override;

private:
    void open();
    void close();

    std::vector<std::string> items_;
    int selected_ = -1;
    Ref<Node> list_;
};
