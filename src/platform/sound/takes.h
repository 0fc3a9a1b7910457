#pragma once

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/base/random.h"
#include "platform/sound/sound.h"

// Several takes of the same sound. One comes again only when most of the others have been heard.
class Takes {
public:
    void add(Sound take) {
        if (!take)
            return;
        order_.push_back(count());
        takes_.push_back(std::move(take));
    }
    [[nodiscard]] bool empty() const { return takes_.empty(); }
    [[nodiscard]] int count() const { return static_cast<int>(takes_.size()); }
    [[nodiscard]] const Sound& operator[](int take) const { return takes_[take]; }

    // One of the third that was heard longest ago. Not to be asked when empty.
    const Sound& draw(Random& random) {
        if (std::exchange(fresh_, false))
            random.shuffle(order_);
        const int rested = std::min(count() / 3 + 1, std::max(1, count() - 1));
        const auto drawn = order_.begin() + random.whole(0, rested - 1);
        std::rotate(drawn, drawn + 1, order_.end());
        return takes_[order_.back()];
    }

private:
    std::vector<Sound> takes_;
    std::vector<int> order_;  // the last one heard stands at the end
    bool fresh_ = true;
};
