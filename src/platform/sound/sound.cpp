/*
 * Fills a `SoundData` from its file. `load` picks the decoder by the first four bytes, and both
 * decoders give 16-bit samples in one or two channels at the file's own rate. WAV is always
 * unpacked whole, while an Ogg file above the length limit is only measured and keeps its packed
 * bytes. `state` is written last and tells other threads that the rest may be read.
 */
#include "platform/sound/sound.h"

#include <algorithm>
#include <cstring>

#include <SDL_audio.h>

#include "platform/device/files.h"
#include "platform/sound/ogg_reader.h"

namespace {

// A sound shorter than this is unpacked whole: it starts at once and costs nothing while it plays.
// All of the game's together take 20 MB; the few longer ones took as much again.
constexpr double UNPACK_WHOLE_S = 2.0;
constexpr int MAX_RATE = 192000;

// A failed read is not reported here; an empty result fails to open in `load_ogg` and ends as
// BROKEN.
std::vector<uint8_t> bytes_of(const std::string& file) {
    std::string bytes;
    (void)Files().read(file, bytes);
    return {bytes.begin(), bytes.end()};
}

bool starts_with(const std::vector<uint8_t>& bytes, const char* mark) {
    // `mark` must have four characters; the size check keeps the comparison inside the bytes.
    return bytes.size() > 12 && std::memcmp(bytes.data(), mark, 4) == 0;
}

bool load_wav(SoundData& sound, const std::vector<uint8_t>& bytes) {
    SDL_AudioSpec spec{};
    Uint8* samples = nullptr;
    Uint32 size = 0;
    if (!SDL_LoadWAV_RW(SDL_RWFromConstMem(bytes.data(), static_cast<int>(bytes.size())), 1, &spec,
                        &samples, &size))
        return false;
    SDL_AudioCVT convert{};
    const int channels = std::min<int>(spec.channels, 2);
    bool ok = spec.freq > 0 && spec.freq <= MAX_RATE &&
              SDL_BuildAudioCVT(&convert, spec.format, spec.channels, spec.freq, AUDIO_S16SYS,
                                static_cast<Uint8>(channels), spec.freq) >= 0;
    if (ok) {
        // SDL converts in place and may need more room on the way than the result takes, hence
        // `len_mult`.
        std::vector<Uint8> buffer(static_cast<size_t>(size) *
                                  static_cast<size_t>(std::max(1, convert.len_mult)));
        std::memcpy(buffer.data(), samples, size);
        convert.buf = buffer.data();
        convert.len = static_cast<int>(size);
        // Stands as the result's length when nothing needs converting; otherwise SDL overwrites
        // it. 1000 bytes of 8-bit mono become 2000, which makes 1000 frames below.
        convert.len_cvt = convert.len;
        ok = !convert.needed || SDL_ConvertAudio(&convert) == 0;
        sound.channels = channels;
        sound.rate = spec.freq;
        sound.frames = convert.len_cvt / (2 * channels);
        sound.samples.resize(static_cast<size_t>(sound.frames * channels));
        std::memcpy(sound.samples.data(), buffer.data(), sound.samples.size() * sizeof(int16_t));
    }
    SDL_FreeWAV(samples);
    return ok;
}

bool load_ogg(SoundData& sound, std::vector<uint8_t> bytes) {
    OggReader reader(bytes);
    if (!reader.ok() || reader.channels() > 2 || reader.rate() <= 0 || reader.rate() > MAX_RATE)
        return false;
    sound.channels = reader.channels();
    sound.rate = reader.rate();
    sound.frames = reader.frames();
    // At 48000 Hz, 96000 frames are still unpacked and 96001 stay packed.
    if (static_cast<double>(sound.frames) > UNPACK_WHOLE_S * sound.rate) {
        // `reader` looks into these bytes, so nothing may be read through it after the move.
        sound.packed = std::move(bytes);
        return true;
    }
    sound.samples.resize(static_cast<size_t>(sound.frames * sound.channels));
    // The decoder may give fewer frames than the file announced; the second resize cuts off the
    // unfilled rest.
    sound.frames = reader.read(sound.samples.data(), static_cast<int>(sound.frames));
    sound.samples.resize(static_cast<size_t>(sound.frames * sound.channels));
    return true;
}

}  // namespace

void SoundData::load() {
    std::vector<uint8_t> bytes = bytes_of(file);
    const bool ok =
        starts_with(bytes, "RIFF") ? load_wav(*this, bytes) : load_ogg(*this, std::move(bytes));
    // Release order makes the fields above visible to a thread that loads READY with acquire. A
    // sound without frames counts as BROKEN.
    state.store(ok && frames > 0 ? State::READY : State::BROKEN, std::memory_order_release);
}
