#pragma once

#include <cassert>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <iterator>
#include <utility>

// Small, quick and repeatable: the same seed gives the same draws on every machine. Not for
// secrets; the device layer has secure bytes.
class Random {
public:
    Random();  // a new course every time
    explicit Random(std::uint64_t seed);
    // From now on also those without a seed take the same courses in every run; 0: no longer.
    static void repeat(std::uint64_t seed);

    std::uint32_t bits();
    float unit();  // 0 up to, not including, 1
    float range(float from, float to) { return from + (to - from) * unit(); }
    int whole(int from, int to);  // both ends included
    bool chance(float probability) { return unit() < probability; }

    template <typename List>
    auto& pick(List& list) {
        assert(!std::empty(list) && "nothing to pick from");
        return list[whole(0, static_cast<int>(std::size(list)) - 1)];
    }
    // ... the likelier, the more it weighs.
    template <typename List, typename Weight>
    auto& pick(List& list, const Weight& weight) {
        assert(!std::empty(list) && "nothing to pick from");
        float total = 0.0f;
        for (const auto& one : list)
            total += std::invoke(weight, one);
        float drawn = total * unit();
        auto chosen = std::begin(list);
        while (std::next(chosen) != std::end(list) &&
               (drawn -= std::invoke(weight, *chosen)) > 0.0f)
            ++chosen;
        return *chosen;
    }
    template <typename List>
    void shuffle(List& list) {
        for (int last = static_cast<int>(std::size(list)) - 1; last > 0; --last) {
            using std::swap;
            swap(list[last], list[whole(0, last)]);
        }
    }

private:
    std::uint64_t state_;
};

// A number between two others, drawn anew each time.
struct Between {
    float from, to;
    float draw(Random& random) const { return random.range(from, to); }
};

// The same for the same text, everywhere and always.
std::uint64_t text_seed(const char* text, std::size_t size);
template <typename Text>
std::uint64_t text_seed(const Text& text) {
    return text_seed(std::data(text), std::size(text));
}
