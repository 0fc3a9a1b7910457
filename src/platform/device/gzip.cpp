/*
 * Unpacks gzip data in place with zlib, in a single step into a buffer whose size is known
 * beforehand.
 */
#include "platform/device/gzip.h"

#include <zlib.h>

#include <utility>

// Data without the gzip mark counts as success and stays as it is; after false it is unchanged
// too.
bool open_gzip(std::string& data) {
    constexpr std::size_t MOST = std::size_t{1} << 28;
    constexpr std::size_t LEAST = 18;  // its head and its end
    if (!data.starts_with("\x1f\x8b"))
        return true;
    if (data.size() < LEAST)
        return false;
    // The last four bytes say how long it will be.
    std::size_t size = 0;
    // The lowest byte is stored first, so they are taken from the back: 00 01 00 00 gives 256.
    for (std::size_t i = 0; i < 4; ++i)
        size = size << 8 | static_cast<unsigned char>(data[data.size() - 1 - i]);
    // The length is only what the data claims, so it is limited to 256 MiB before memory is asked
    // for.
    if (size > MOST)
        return false;
    std::string opened(size, '\0');
    z_stream stream{};
    constexpr int GZIP = 16;
    if (inflateInit2(&stream, MAX_WBITS + GZIP) != Z_OK)
        return false;
    stream.next_in = reinterpret_cast<Bytef*>(data.data());
    stream.avail_in = static_cast<uInt>(data.size());
    stream.next_out = reinterpret_cast<Bytef*>(opened.data());
    stream.avail_out = static_cast<uInt>(size);
    // Both must hold: the stream reached its end, where zlib compares the checksum, and it filled
    // the buffer exactly.
    const bool whole = inflate(&stream, Z_FINISH) == Z_STREAM_END && stream.avail_out == 0;
    inflateEnd(&stream);
    if (whole)
        data = std::move(opened);
    return whole;
}
