#pragma once

#include <string>

// Who plays in a player's folder. Of two runs of the app each would write over what the other has
// saved: only the first stays, and a later one calls it by merely trying.
class OneRun {
public:
    explicit OneRun(const std::string& folder);
    ~OneRun();
    OneRun(const OneRun&) = delete;
    OneRun& operator=(const OneRun&) = delete;

    [[nodiscard]] bool first() const { return first_; }
    [[nodiscard]] bool called();  // true once after another has tried

private:
    int file_ = -1;
    bool first_ = true;
};
