/*
 * Draws numbers from one 64-bit state per generator, which each draw moves on by a fixed odd step.
 * Generators made without a seed take one from the device, or from a shared atomic course once a
 * repeat seed is set. Floats and whole numbers are both scaled from the same 32-bit draws.
 */
#include "platform/base/random.h"

#include <atomic>
#include <random>

namespace {

std::atomic<std::uint64_t> course{0};  // 0: nobody asked for the same draws again

std::uint64_t fresh_seed() {
    if (course != 0)
        return course += 0x9E3779B97F4A7C15ull;
    std::random_device device;
    return static_cast<std::uint64_t>(device()) << 32 | device();
}

}  // namespace

Random::Random() : Random(fresh_seed()) {}

void Random::repeat(std::uint64_t seed) {
    course = seed;
}

Random::Random(std::uint64_t seed) : state_(seed) {
    bits();  // neighbouring seeds part at once
}

// SplitMix64: one addition and a good stir.
std::uint32_t Random::bits() {
    std::uint64_t z = state_ += 0x9E3779B97F4A7C15ull;
    z = (z ^ z >> 30) * 0xBF58476D1CE4E5B9ull;
    z = (z ^ z >> 27) * 0x94D049BB133111EBull;
    return static_cast<std::uint32_t>((z ^ z >> 31) >> 32);
}

float Random::unit() {
    // A float holds 24 bits exactly, so the largest result is just below 1 and rounding cannot
    // reach it.
    return static_cast<float>(bits() >> 8) * 0x1p-24f;
}

int Random::whole(int from, int to) {
    assert(from <= to && "an empty range");
    const std::uint64_t count =
        static_cast<std::uint64_t>(static_cast<std::int64_t>(to) - from) + 1;
    // Scales the draw instead of taking a remainder: for 1 to 6 the count is 6, and a draw of
    // 0x80000000 gives 1 + 3 = 4.
    return static_cast<int>(from + static_cast<std::int64_t>(bits() * count >> 32));
}

// FNV-1a
std::uint64_t text_seed(const char* text, std::size_t size) {
    std::uint64_t hash = 0xCBF29CE484222325ull;
    for (std::size_t i = 0; i < size; ++i)
        hash = (hash ^ static_cast<unsigned char>(text[i])) * 0x100000001B3ull;
    return hash;
}
