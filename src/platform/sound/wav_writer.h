#pragma once

#include <atomic>
#include <cstdint>
#include <fstream>
#include <string>
#include <vector>

// Writes what is mixed into a WAV file: one thread calls `put`, another `flush`.
class WavWriter {
public:
    explicit WavWriter(const std::string& file);
    ~WavWriter();

    [[nodiscard]] bool ok() const { return static_cast<bool>(out_); }
    void put(const float* stereo, int frames);  // never waits; what finds no room is lost, and told
    void flush();                               // leaves a whole, valid file behind

private:
    static constexpr uint32_t STORE = 1u << 19;  // samples: 5 s

    std::ofstream out_;
    std::vector<float> store_;
    std::atomic<uint32_t> written_{0};
    std::atomic<uint32_t> taken_{0};
    std::atomic<int64_t> lost_{0};
    std::vector<int16_t> block_;
    uint32_t bytes_ = 0;
};
