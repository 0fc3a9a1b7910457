#pragma once

#include <vector>

#include "platform/base/random.h"
#include "platform/sound/sound.h"

// Several takes of the same sound, so that it never sounds quite the same twice running.
class Takes {
public:
    void add(Sound take) {
        if (take)
            takes_.push_back(std::move(take));
    }
    [[nodiscard]] bool empty() const { return takes_.empty(); }
    [[nodiscard]] int count() const { return static_cast<int>(takes_.size()); }
    [[nodiscard]] const Sound& operator[](int take) const { return takes_[take]; }

    // Any take but the last one drawn, unless there is no other. Not to be asked when empty.
    const Sound& draw(Random& random) {
        int take = random.whole(0, count() - 1);
        if (take == last_)
            take = (take + 1) % count();
        last_ = take;
        return takes_[take];
    }

private:
    std::vector<Sound> takes_;
    int last_ = -1;
};
