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
    // Waits until the other answers the call, or until it has gone: whoever closes the window and
    // opens it again at once finds it still on its way out. True: this is the first now.
    bool follow(double longest_s = 5.0);

private:
    bool take();

    int file_ = -1;
    bool first_ = true;
};
