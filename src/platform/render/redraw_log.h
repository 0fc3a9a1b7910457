#pragma once

#include <map>
#include <string>

// Why pictures had to be drawn, for whoever wants a view to cost less.
class RedrawLog {
public:
    void whole(const std::string& because) { ++whole_[because]; }
    // Shares of the picture: of the thing alone, and with the shadow that it throws.
    void part(const std::string& thing, float own, float with_shadow);

    void print() const;  // the worst first

private:
    struct Part {
        int times = 0;
        double own = 0.0, with_shadow = 0.0;  // pictures
    };
    std::map<std::string, int> whole_;
    std::map<std::string, Part> parts_;
};
