#pragma once

#include <string>
#include <vector>

#include "platform/canvas/button.h"
#include "platform/canvas/containers.h"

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

// A number to type or to step up and down.
class NumberBox : public Row {
public:
    NumberBox();

    Signal<double> changed;  // by the player

    void set_range(double from, double to, double step);
    void set_value(double value);  // without a signal
    [[nodiscard]] double value() const { return value_; }

private:
    void offer(double value);
    void show();

    double from_ = 0.0, to_ = 100.0, step_ = 1.0, value_ = 0.0;
    class TextField* field_;
};
