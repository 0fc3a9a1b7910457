/*
 * Lets libvorbisfile decode from a span of memory through callbacks in the manner of stdio, and
 * hands out interleaved 16-bit samples. The constructor opens the stream and sets `ok` last; after
 * a failed open the methods answer with zero or false. `read` and `seek` move the same decoder
 * position, so a seek decides where the next read begins.
 */
#include "platform/sound/ogg_reader.h"

#include <algorithm>
#include <cstring>

#include <vorbis/vorbisfile.h>

struct OggReader::Impl {
    std::span<const uint8_t> bytes;
    size_t at = 0;
    OggVorbis_File file{};
    bool ok = false;
    int channels = 0;
    int rate = 0;

    static size_t read(void* to, size_t size, size_t count, void* self) {
        auto& in = *static_cast<Impl*>(self);
        // `at` never passes the end, because `seek` refuses such places, so this subtraction
        // cannot wrap around.
        const size_t taken = std::min(size * count, in.bytes.size() - in.at);
        std::memcpy(to, in.bytes.data() + in.at, taken);
        in.at += taken;
        return size ? taken / size : 0;
    }

    static int seek(void* self, ogg_int64_t offset, int from) {
        auto& in = *static_cast<Impl*>(self);
        const auto size = static_cast<ogg_int64_t>(in.bytes.size());
        const ogg_int64_t base = from == SEEK_SET   ? 0
                                 : from == SEEK_CUR ? static_cast<ogg_int64_t>(in.at)
                                                    : size;
        // The place just behind the last byte is allowed: vorbisfile goes there to learn the
        // length.
        if (base + offset < 0 || base + offset > size)
            return -1;
        in.at = static_cast<size_t>(base + offset);
        return 0;
    }

    static long tell(void* self) { return static_cast<long>(static_cast<Impl*>(self)->at); }
};

OggReader::OggReader(std::span<const uint8_t> bytes) : impl_(std::make_unique<Impl>()) {
    impl_->bytes = bytes;
    // There is no close callback, since the bytes belong to the caller.
    const ov_callbacks callbacks{Impl::read, Impl::seek, nullptr, Impl::tell};
    if (ov_open_callbacks(impl_.get(), &impl_->file, nullptr, 0, callbacks) != 0)
        return;
    const vorbis_info* info = ov_info(&impl_->file, -1);
    impl_->channels = info->channels;
    impl_->rate = static_cast<int>(info->rate);
    impl_->ok = true;
}

OggReader::~OggReader() {
    if (impl_->ok)
        ov_clear(&impl_->file);
}

bool OggReader::ok() const {
    return impl_->ok;
}
int OggReader::channels() const {
    return impl_->channels;
}
int OggReader::rate() const {
    return impl_->rate;
}

int64_t OggReader::frames() const {
    // An error comes back as a negative number and counts as no frames.
    return impl_->ok ? std::max<int64_t>(0, ov_pcm_total(&impl_->file, -1)) : 0;
}

int OggReader::read(int16_t* out, int frames) {
    if (!impl_->ok)
        return 0;
    const int frame_bytes = impl_->channels * static_cast<int>(sizeof(int16_t));
    int done = 0;
    // One `ov_read` gives at most a packet's worth, in bytes, so it is asked until `out` is full.
    // In stereo a frame is 4 bytes: 4096 bytes move `done` on by 1024.
    while (done < frames) {
        int section = 0;
        const long got =
            ov_read(&impl_->file, reinterpret_cast<char*>(out + done * impl_->channels),
                    (frames - done) * frame_bytes, 0, 2, 1, &section);
        if (got == OV_HOLE)
            continue;  // damaged bytes: the reader goes on behind them
        if (got <= 0)
            break;
        // A chained file may change its form midway; what follows would play at the wrong speed.
        if (ov_info(&impl_->file, section)->channels != impl_->channels)
            break;
        done += static_cast<int>(got) / frame_bytes;
    }
    return done;
}

bool OggReader::seek(int64_t frame) {
    return impl_->ok && ov_pcm_seek(&impl_->file, frame) == 0;
}
