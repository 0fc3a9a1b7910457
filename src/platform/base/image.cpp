/*
 * Reads PNG, JPEG and WebP from memory into RGBA pixels, reshapes images, and writes PNG and JPEG.
 * The kind is told by the first bytes, not by a file name. decode_image() asks image_size() first,
 * refuses what is too large before any pixels are allocated, lets the matching library write
 * straight into the image, and finally turns a JPEG upright. A failed decoding gives an empty
 * image and a failed encoding an empty string, so callers have to check for those.
 */
#include "platform/base/image.h"

#include <jerror.h>
#include <jpeglib.h>
#include <png.h>
#include <webp/decode.h>

#include <algorithm>
#include <cmath>
#include <csetjmp>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <numbers>
#include <sstream>

namespace {

bool is_png(std::string_view file) {
    return file.starts_with("\x89PNG\r\n\x1a\n");
}
bool is_jpeg(std::string_view file) {
    return file.starts_with("\xff\xd8\xff");
}
bool is_webp(std::string_view file) {
    // Bytes 4 to 7 hold a length that differs from file to file and are passed over.
    return file.size() > 12 && file.starts_with("RIFF") && file.substr(8, 4) == "WEBP";
}
const std::uint8_t* bytes(std::string_view file) {
    return reinterpret_cast<const std::uint8_t*>(file.data());
}

// libjpeg leaves through a jump; nothing with a destructor may be made between the jump's two ends.
struct JpegError {
    // Must stay the first member: the handlers get only a pointer to the manager and cast it back
    // to the whole JpegError.
    jpeg_error_mgr manager;
    std::jmp_buf out;
    bool ended_early = false;  // the file; the rest would be grey
};

template <typename Codec>
void catch_errors(Codec& codec, JpegError& error) {
    // Set before the codec is created, since creating it can already report an error.
    codec.err = jpeg_std_error(&error.manager);
    // The library's own handler ends the process; this one jumps back to the setjmp() of the
    // caller, which then sees a value other than 0.
    error.manager.error_exit = [](j_common_ptr common) {
        std::longjmp(reinterpret_cast<JpegError*>(common->err)->out, 1);
    };
    error.manager.output_message = [](j_common_ptr) {};
    // Warnings do not stop the decoding. Only running out of data is remembered, because libjpeg
    // carries on after it as if the picture were complete.
    error.manager.emit_message = [](j_common_ptr common, int) {
        if (common->err->msg_code == JWRN_JPEG_EOF)
            reinterpret_cast<JpegError*>(common->err)->ended_early = true;
    };
}

ImageSize jpeg_size(std::string_view file) {
    // Zeroed, so that destroying it below is allowed even when creating it failed.
    jpeg_decompress_struct codec{};
    JpegError error;
    catch_errors(codec, error);
    ImageSize size;
    if (setjmp(error.out) == 0) {
        jpeg_create_decompress(&codec);
        jpeg_mem_src(&codec, bytes(file), file.size());
        jpeg_read_header(&codec, TRUE);
        // Comes after the last call that can jump, so a broken header leaves size as it was made.
        size = {static_cast<int>(codec.image_width), static_cast<int>(codec.image_height)};
    }
    jpeg_destroy_decompress(&codec);
    return size;
}

// Fills the image row by row, without checking its size: it must be RGBA and measure the file's
// size divided by part, rounded up, as libjpeg rounds it. A part of 1, 2, 4 or 8 makes the library
// shrink while decoding, which costs less than shrinking afterwards.
bool read_jpeg(std::string_view file, Image& image, unsigned part) {
    jpeg_decompress_struct codec{};
    JpegError error;
    catch_errors(codec, error);
    // Volatile because it changes between setjmp() and a possible jump; an ordinary local could
    // hold anything after that.
    volatile bool whole = false;
    if (setjmp(error.out) == 0) {
        jpeg_create_decompress(&codec);
        jpeg_mem_src(&codec, bytes(file), file.size());
        jpeg_read_header(&codec, TRUE);
        codec.out_color_space = JCS_EXT_RGBA;
        codec.scale_num = 1;
        codec.scale_denom = part;
        jpeg_start_decompress(&codec);
        while (codec.output_scanline < codec.output_height) {
            JSAMPROW row = image.at(0, static_cast<int>(codec.output_scanline));
            jpeg_read_scanlines(&codec, &row, 1);
        }
        // Set once all rows are in, so an error in the finishing call no longer costs the picture.
        whole = !error.ended_early;
        jpeg_finish_decompress(&codec);
    }
    jpeg_destroy_decompress(&codec);
    return whole;
}

// How a camera was held, as its file says: 1 is upright, the others are turns and mirrorings.
int camera_turn(std::string_view file) {
    // The length is given because the text contains zero bytes, at which it would otherwise end.
    constexpr std::string_view EXIF("Exif\0\0", 6);
    // Reading past the end gives 0, so offsets taken from a damaged file need no check of their
    // own.
    const auto byte = [&](std::size_t at) {
        return at < file.size() ? static_cast<std::uint8_t>(file[at]) : 0u;
    };
    std::size_t at = 2;
    // Goes from segment to segment after the two bytes that open the file, and stops at 0xDA,
    // where the compressed picture begins.
    while (at + 4 < file.size() && byte(at) == 0xFF && byte(at + 1) != 0xDA) {
        const std::size_t length = byte(at + 2) << 8 | byte(at + 3);
        const std::size_t tiff = at + 4 + EXIF.size();
        if (byte(at + 1) == 0xE1 && file.substr(at + 4, EXIF.size()) == EXIF) {
            // The block states its own byte order: "II" puts the low byte first, "MM" the high
            // one.
            const bool small_first = byte(tiff) == 'I';
            const auto two = [&](std::size_t p) {
                return small_first ? byte(p) | byte(p + 1) << 8 : byte(p) << 8 | byte(p + 1);
            };
            const auto four = [&](std::size_t p) {
                return small_first ? two(p) | two(p + 2) << 16 : two(p) << 16 | two(p + 2);
            };
            // The offset counts from the start of this inner block, not of the file.
            const std::size_t list = tiff + four(tiff + 4);
            // Entries take 12 bytes after a count of 2, so entry i ends at list + 14 + 12 * i. The
            // second test ends the loop at the end of the file even if the count claims more.
            for (std::size_t i = 0; i < two(list) && list + 14 + 12 * i <= file.size(); ++i) {
                constexpr unsigned ORIENTATION = 0x0112;
                const std::size_t entry = list + 2 + 12 * i;
                if (two(entry) == ORIENTATION)
                    return std::clamp(static_cast<int>(two(entry + 8)), 1, 8);
            }
            return 1;
        }
        // The length includes its own two bytes but not the marker's two. The minimum of 2 keeps
        // the walk in step with what a segment has at least.
        at += 2 + std::max<std::size_t>(length, 2);
    }
    return 1;
}

// Goes over the target and fetches each pixel from its source. Turns 5 to 8 swap width and height.
// For turn 6 the target (0, 0) comes from the bottom left corner, which is a quarter turn
// clockwise. Copies four bytes a pixel, so the image must be RGBA.
Image upright(Image image, int turn) {
    if (turn <= 1)
        return image;
    const bool lying = turn >= 5;
    Image result(lying ? image.height : image.width, lying ? image.width : image.height);
    const int right = image.width - 1, bottom = image.height - 1;
    for (int y = 0; y < result.height; ++y) {
        for (int x = 0; x < result.width; ++x) {
            const int a = lying ? y : x, b = lying ? x : y;
            const bool from_right = turn == 2 || turn == 3 || turn == 7 || turn == 8;
            const bool from_bottom = turn == 3 || turn == 4 || turn == 6 || turn == 7;
            std::memcpy(result.at(x, y),
                        image.at(from_right ? right - a : a, from_bottom ? bottom - b : b), 4);
        }
    }
    return result;
}

// Weights of the source pixels for one target pixel, along one axis.
struct Taps {
    // Index of the source pixel that weights[0] belongs to; the others follow without gaps.
    int first = 0;
    std::vector<float> weights;
};

// From 100 to 50 pixels, step and spread are 2. Target 10 has its centre at 21 and takes source
// pixels 15 to 27; the last lies 6.5 away, beyond 3 * 2, and gets weight 0.
std::vector<Taps> lanczos(int from, int to) {
    constexpr float LOBES = 3.0f;
    const float step = static_cast<float>(from) / static_cast<float>(to);
    // When shrinking, the filter widens with the step so that no source pixel is skipped; when
    // enlarging, it stays three pixels to each side.
    const float spread = std::max(step, 1.0f);
    std::vector<Taps> all(to);
    for (int i = 0; i < to; ++i) {
        const float center = (static_cast<float>(i) + 0.5f) * step;
        Taps& taps = all[i];
        taps.first = std::max(0, static_cast<int>(std::floor(center - LOBES * spread)));
        const int last = std::min(from - 1, static_cast<int>(center + LOBES * spread));
        float sum = 0.0f;
        for (int s = taps.first; s <= last; ++s) {
            const float x =
                std::numbers::pi_v<float> * (static_cast<float>(s) + 0.5f - center) / spread;
            float weight = 1.0f;
            if (std::abs(x) >= LOBES * std::numbers::pi_v<float>)
                weight = 0.0f;
            else if (std::abs(x) > 1e-4f)
                weight = LOBES * std::sin(x) * std::sin(x / LOBES) / (x * x);
            taps.weights.push_back(weight);
            sum += weight;
        }
        // Makes the weights add up to 1. Near the edges part of the filter is cut off, and the
        // picture would change its brightness there.
        for (float& weight : taps.weights)
            weight /= sum;
    }
    return all;
}

}  // namespace

Image::Image(int w, int h, Format f) : width(w), height(h), format(f) {
    // Multiplied as size_t, since the byte count of a large image can exceed an int.
    pixels.resize(static_cast<std::size_t>(w) * h * pixel_bytes());
}

int Image::pixel_bytes() const {
    return format == Format::GRAY ? 1 : format == Format::RGB ? 3 : 4;
}

Image Image::converted(Format to) const {
    if (to == format)
        return *this;
    Image result(width, height, to);
    const std::size_t count = static_cast<std::size_t>(width) * height;
    const int from_bytes = pixel_bytes(), to_bytes = result.pixel_bytes();
    for (std::size_t i = 0; i < count; ++i) {
        const std::uint8_t* in = pixels.data() + i * from_bytes;
        std::uint8_t* out = result.pixels.data() + i * to_bytes;
        const bool gray = format == Format::GRAY;
        const std::uint8_t r = in[0], g = gray ? r : in[1], b = gray ? r : in[2];
        if (to == Format::GRAY) {
            // The weights add up to 256, so white stays 255 after the shift.
            out[0] = static_cast<std::uint8_t>((54 * r + 183 * g + 19 * b) >> 8);
        } else {
            out[0] = r, out[1] = g, out[2] = b;
            if (to == Format::RGBA)
                out[3] = 255;
        }
    }
    return result;
}

Image Image::cropped(int x, int y, int w, int h) const {
    // The part outside the picture is cut away: x = -5 with w = 20 leaves 15 columns from 0. A cut
    // wholly outside gives an image without pixels.
    const int left = std::clamp(x, 0, width), top = std::clamp(y, 0, height);
    Image result(std::clamp(x + w, left, width) - left, std::clamp(y + h, top, height) - top,
                 format);
    for (int row = 0; row < result.height && result.width > 0; ++row)
        std::memcpy(result.at(0, row), at(left, top + row),
                    static_cast<std::size_t>(result.width) * pixel_bytes());
    return result;
}

// Scales in two passes, first along the rows and then down the columns, which takes far fewer
// multiplications than one pass over both. w and h must be at least 1, because the largest of no
// taps is undefined.
Image Image::resized(int w, int h) const {
    if (empty() || (w == width && h == height))
        return *this;
    const int channels = pixel_bytes();
    const bool see_through = format == Format::RGBA;
    const auto across = lanczos(width, w), down = lanczos(height, h);

    // Of the narrowed rows only those are kept that the next ones need, or a photo would take more
    // memory here than anywhere else.
    const std::size_t kept = std::ranges::max(down, {}, [](const Taps& taps) {
                                 return taps.weights.size();
                             }).weights.size();
    const auto row_in = [&](std::vector<float>& rows, std::size_t y) {
        // Row y lives in slot y % kept. With 13 slots, row 15 overwrites row 2. That works because
        // first never falls from one target row to the next, and no target row needs more than
        // kept rows in succession.
        return &rows[y % kept * static_cast<std::size_t>(w * channels)];
    };
    std::vector<float> narrow(kept * static_cast<std::size_t>(w * channels));
    // Colours are weighted by their alpha, so that what is behind clear pixels leaves no fringe.
    const auto make_narrow = [&](int y) {
        float* out = row_in(narrow, static_cast<std::size_t>(y));
        // The slot still holds the sums of an older row.
        std::fill_n(out, w * channels, 0.0f);
        for (int x = 0; x < w; ++x, out += channels) {
            const Taps& taps = across[x];
            for (std::size_t t = 0; t < taps.weights.size(); ++t) {
                const std::uint8_t* in = at(taps.first + static_cast<int>(t), y);
                const float alpha = see_through ? static_cast<float>(in[3]) / 255.0f : 1.0f;
                for (int c = 0; c < channels; ++c)
                    out[c] += taps.weights[t] * static_cast<float>(in[c]) * (c == 3 ? 1.0f : alpha);
            }
        }
    };
    Image result(w, h, format);
    int ready = 0;
    for (int y = 0; y < h; ++y) {
        const Taps& taps = down[y];
        // Each source row is narrowed once, when the first target row needs it, and in rising
        // order, as the slots require.
        while (ready < taps.first + static_cast<int>(taps.weights.size()))
            make_narrow(ready++);
        for (int x = 0; x < w; ++x) {
            float sum[4] = {};
            for (std::size_t t = 0; t < taps.weights.size(); ++t) {
                const float* in = row_in(narrow, taps.first + t) + x * channels;
                for (int c = 0; c < channels; ++c)
                    sum[c] += taps.weights[t] * in[c];
            }
            // Undoes the weighting by alpha. The lower limit avoids dividing by zero where
            // everything is clear.
            const float alpha = see_through ? std::max(sum[3] / 255.0f, 1e-4f) : 1.0f;
            std::uint8_t* out = result.at(x, y);
            // The filter has negative weights, so sums can leave 0..255 at hard edges and are
            // clamped before the cast. Adding 0.5 rounds.
            for (int c = 0; c < channels; ++c)
                out[c] = static_cast<std::uint8_t>(
                    std::clamp(sum[c] / (c == 3 ? 1.0f : alpha) + 0.5f, 0.0f, 255.0f));
        }
    }
    return result;
}

ImageSize image_size(std::string_view file) {
    if (is_png(file) && file.size() >= 24) {
        // Width and height stand at bytes 16 and 20, after the 8 byte signature and the length and
        // name of the first chunk, high byte first. Masking the top bit keeps the int from going
        // negative.
        const auto number = [&](std::size_t at) {
            const std::uint8_t* b = bytes(file) + at;
            return static_cast<int>((b[0] & 127) << 24 | b[1] << 16 | b[2] << 8 | b[3]);
        };
        return {number(16), number(20)};
    }
    if (is_jpeg(file))
        return jpeg_size(file);
    ImageSize size;
    if (is_webp(file) && WebPGetInfo(bytes(file), file.size(), &size.width, &size.height))
        return size;
    return {};
}

Image decode_image(std::string_view file, std::size_t max_pixels, ImageSize covers) {
    const ImageSize size = image_size(file);
    // Divides instead of multiplying, so that huge sizes cannot overflow: with a limit of 1000000
    // and a height of 2000, a width over 500 is refused.
    if (size.width <= 0 || size.height <= 0 ||
        static_cast<std::size_t>(size.width) > max_pixels / static_cast<std::size_t>(size.height))
        return {};
    int part = 1;
    // Halves as long as the result still covers what is asked. For 4000x3000 and covers 500x500,
    // part becomes 4 and the image 1000x750; at 8 the height would be only 375. Without covers a
    // JPEG keeps its full size.
    while (is_jpeg(file) && part < 8 && covers.width > 0 &&
           size.width / (2 * part) >= covers.width && size.height / (2 * part) >= covers.height)
        part *= 2;
    Image image((size.width + part - 1) / part, (size.height + part - 1) / part);
    bool whole = false;
    if (is_png(file)) {
        png_image png{};
        png.version = PNG_IMAGE_VERSION;
        if (png_image_begin_read_from_memory(&png, file.data(), file.size())) {
            png.format = PNG_FORMAT_RGBA;
            // A stride of 0 means rows without gaps, as Image stores them.
            whole = png_image_finish_read(&png, nullptr, image.pixels.data(), 0, nullptr);
        }
        png_image_free(&png);
    } else if (is_jpeg(file)) {
        whole = read_jpeg(file, image, static_cast<unsigned>(part));
    } else {
        // Here part is still 1, so the image has the full size and its rows are width * 4 bytes
        // long.
        whole = WebPDecodeRGBAInto(bytes(file), file.size(), image.pixels.data(),
                                   image.pixels.size(), size.width * 4) != nullptr;
    }
    if (!whole)
        return {};
    if (is_jpeg(file))
        return upright(std::move(image), camera_turn(file));
    return image;
}

std::string encode_png(const Image& image) {
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    png.width = static_cast<png_uint_32>(image.width);
    png.height = static_cast<png_uint_32>(image.height);
    png.format = image.format == Image::Format::GRAY  ? PNG_FORMAT_GRAY
                 : image.format == Image::Format::RGB ? PNG_FORMAT_RGB
                                                      : PNG_FORMAT_RGBA;
    png_alloc_size_t size = 0;
    std::string file;
    // A macro that takes png itself, not its address. This first call only measures; the one below
    // writes, and size then holds what was really used.
    if (!png_image_write_get_memory_size(png, size, 0, image.pixels.data(), 0, nullptr))
        return file;
    file.resize(size);
    if (!png_image_write_to_memory(&png, file.data(), &size, 0, image.pixels.data(), 0, nullptr))
        return {};
    file.resize(size);
    return file;
}

std::string encode_jpeg(const Image& image, float quality) {
    // JPEG knows no alpha, so it is dropped here. The copy is made before setjmp() because it has
    // a destructor.
    const Image rgb = image.converted(Image::Format::RGB);
    jpeg_compress_struct codec{};
    JpegError error;
    catch_errors(codec, error);
    // libjpeg allocates this buffer and leaves it to the caller, hence the free() at the end,
    // which accepts null too.
    unsigned char* out = nullptr;
    unsigned long size = 0;
    volatile bool whole = false;
    if (setjmp(error.out) == 0) {
        jpeg_create_compress(&codec);
        jpeg_mem_dest(&codec, &out, &size);
        codec.image_width = static_cast<JDIMENSION>(rgb.width);
        codec.image_height = static_cast<JDIMENSION>(rgb.height);
        codec.input_components = 3;
        codec.in_color_space = JCS_RGB;
        jpeg_set_defaults(&codec);
        // Quality runs from 0 to 1 and becomes a whole percentage: 0.85 gives 85.
        jpeg_set_quality(&codec, static_cast<int>(quality * 100.0f + 0.5f), TRUE);
        jpeg_start_compress(&codec, TRUE);
        while (codec.next_scanline < codec.image_height) {
            auto* row = const_cast<JSAMPROW>(rgb.at(0, static_cast<int>(codec.next_scanline)));
            jpeg_write_scanlines(&codec, &row, 1);
        }
        jpeg_finish_compress(&codec);
        whole = true;
    }
    jpeg_destroy_compress(&codec);
    std::string file;
    if (whole)
        file.assign(reinterpret_cast<const char*>(out), size);
    std::free(out);
    return file;
}

Image load_image(const std::string& path) {
    std::ostringstream file;
    // A file that does not open leaves the text empty, which matches none of the signatures.
    file << std::ifstream(path, std::ios::binary).rdbuf();
    return decode_image(file.view());
}

bool save_png(const Image& image, const std::string& path) {
    std::error_code ignored;  // then the file does not open either
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), ignored);
    std::ofstream out(path, std::ios::binary);
    out << encode_png(image);
    // Flushed before the answer, so that an error while writing out the last bytes is still
    // noticed.
    return static_cast<bool>(out.flush());
}
