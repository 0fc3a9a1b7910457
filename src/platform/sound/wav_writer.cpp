/*
 * Writes mixed sound to a 16-bit stereo WAV file without holding up the thread that mixes. `put`
 * only copies samples into a ring, and `flush`, which may run in another thread, converts them and
 * does the slow writing. Both counters count single samples, two to a frame. Each flush that
 * writes also renews the header, so the sizes in it match the samples written so far.
 */
#include "platform/sound/wav_writer.h"

#include <algorithm>
#include <cmath>

#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/sound/mixer.h"

WavWriter::WavWriter(const std::string& file)
    : out_(file, std::ios::binary | std::ios::trunc), store_(STORE) {
    flush();
}

WavWriter::~WavWriter() {
    flush();
    if (const auto lost = static_cast<long long>(lost_.load()); lost > 0)
        log_warning(format("wav_writer: %lld frames are missing from the file", lost));
}

void WavWriter::put(const float* stereo, int frames) {
    const uint32_t written = written_.load(std::memory_order_relaxed);
    const auto count = static_cast<uint32_t>(2 * frames);
    // A block that does not fit is dropped whole, so left and right never change places.
    if (STORE - (written - taken_.load(std::memory_order_acquire)) < count) {
        lost_.fetch_add(frames, std::memory_order_relaxed);
        return;
    }
    for (uint32_t i = 0; i < count; ++i)
        store_[(written + i) % STORE] = stereo[i];
    written_.store(written + count, std::memory_order_release);
}

void WavWriter::flush() {
    if (!out_)
        return;
    const uint32_t taken = taken_.load(std::memory_order_relaxed);
    const uint32_t count = written_.load(std::memory_order_acquire) - taken;
    // While the file has no samples yet the header is written all the same, so even a silent run
    // leaves a complete file.
    if (count == 0 && bytes_ > 0)
        return;
    block_.resize(count);
    for (uint32_t i = 0; i < count; ++i)
        block_[i] = static_cast<int16_t>(
            std::lrint(std::clamp(store_[(taken + i) % STORE], -1.0f, 1.0f) * 32767.0f));
    // Given back before the disk is touched, so that `put` has room again however long the writing
    // takes.
    taken_.store(taken + count, std::memory_order_release);

    const auto number = [this](uint32_t value, int size) {
        for (int i = 0; i < size; ++i)
            out_.put(static_cast<char>(value >> (8 * i)));
    };
    // 100 frames make 400 bytes of samples. The header takes 44 bytes, of which 36 count towards
    // the first size, which is then 436.
    const uint32_t total = bytes_ + count * 2;
    out_.seekp(0);
    out_.write("RIFF", 4), number(36 + total, 4), out_.write("WAVEfmt ", 8), number(16, 4);
    number(1, 2), number(2, 2), number(Mixer::RATE, 4), number(Mixer::RATE * 4, 4), number(4, 2),
        number(16, 2);
    out_.write("data", 4), number(total, 4);
    out_.seekp(44 + static_cast<std::streamoff>(bytes_));
    out_.write(reinterpret_cast<const char*>(block_.data()),
               static_cast<std::streamsize>(count * 2));
    out_.flush();
    bytes_ = total;
}
