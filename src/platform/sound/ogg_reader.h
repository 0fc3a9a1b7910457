#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

// Unpacks an Ogg Vorbis file that lies in memory. The bytes must outlive the reader.
class OggReader {
public:
    explicit OggReader(std::span<const uint8_t> bytes);
    ~OggReader();

    [[nodiscard]] bool ok() const;
    [[nodiscard]] int channels() const;
    [[nodiscard]] int rate() const;
    [[nodiscard]] int64_t frames() const;

    // Fills `out` with up to `frames` interleaved frames; 0 at the end or when the rest is damaged.
    int read(int16_t* out, int frames);
    bool seek(int64_t frame);

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};
