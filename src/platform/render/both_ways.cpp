/*
 * Checks partial redrawing against whole redrawing. begun decides by the time whether pictures are
 * compared yet or only counted; renew then draws a picture the usual way and reads it back, draws
 * it again as a whole and reads that back, and adds up the processor time of both. compare sorts
 * the differences into lone samples and real ones, and print reports the sums, which run over the
 * object's whole life.
 */
#include "platform/render/both_ways.h"

#include <algorithm>
#include <cstdlib>
#include <ctime>

#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/device/arguments.h"
#include "platform/render/screen_image.h"

namespace {

double processor_s() {
    // Waits until the driver has carried out all earlier commands, or their cost would fall into
    // the next span measured.
    glFinish();
    return static_cast<double>(std::clock()) / CLOCKS_PER_SEC;
}

Image read(const ScenePicture::Output& target) {
    const unsigned shown = screen_buffer();
    use_screen_buffer(target.framebuffer);
    Image image = read_screen(target.width, target.height);
    use_screen_buffer(shown);
    return image;
}

// Side by side, and in the middle what differs, as bright as can be.
void keep(const Image& partly, const Image& whole, const std::string& file) {
    Image sheet(3 * whole.width, whole.height);
    for (int y = 0; y < whole.height; ++y) {
        for (int x = 0; x < whole.width; ++x) {
            for (int k = 0; k < 4; ++k) {
                sheet.at(x, y)[k] = partly.at(x, y)[k];
                sheet.at(x + whole.width, y)[k] =
                    k == 3 || partly.at(x, y)[k] != whole.at(x, y)[k] ? 255 : 0;
                sheet.at(x + 2 * whole.width, y)[k] = whole.at(x, y)[k];
            }
        }
    }
    save_png(sheet, file);
}

int difference(const Image& a, const Image& b, int x, int y) {
    int most = 0;
    if (x >= 0 && y >= 0 && x < a.width && y < a.height)
        for (int k = 0; k < a.pixel_bytes(); ++k)
            most = std::max(most, std::abs(a.at(x, y)[k] - b.at(x, y)[k]));
    return most;
}

// One sample of one pixel. A driver that draws with the processor rounds triangles otherwise when
// others are sent with them: a sample on an edge goes to the neighbour, or to neither, and through
// that pinhole one sees the crow's inside, which only a whole picture has.
bool lone_sample(const Image& a, const Image& b, int x, int y) {
    // The pixel itself is among the nine, so a sum of 1 means that all its neighbours agree. Two
    // unequal pixels side by side see each other, get 2, and neither is let off. Neighbours
    // outside the picture count as equal.
    constexpr int SAMPLE = 64;  // of 255: one of four
    if (difference(a, b, x, y) > SAMPLE)
        return false;
    int differ = 0;
    for (int i = 0; i < 9; ++i)
        differ += difference(a, b, x + i % 3 - 1, y + i / 3 - 1) > 0;
    return differ == 1;
}

}  // namespace

bool BothWays::begun(SpaceRenderer& renderer, SpaceWorld& world, double time_s) {
    if (from_s_ < 0.0) {
        double from_s = 0.0;
        const auto given = arguments().value("--compare-pictures");
        if (!given || !is_number(*given, from_s))
            from_s = 0.0;
        // Below zero means that the argument has not been read yet, so a negative one is raised to
        // 0, or it would be read again at each call.
        from_s_ = std::max(from_s, 0.0);
    }
    const bool waits = time_s < from_s_;
    if (renderer.only_counts && !waits)
        world.draw_whole = true;  // nothing of it is kept
    else if (pictures_ > 0)
        world.draw_whole = false;
    renderer.only_counts = waits;
    return !waits;
}

bool BothWays::renew(SpaceRenderer& renderer, SpaceWorld& world, const ScenePicture::Output& target,
                     double time_s) {
    if (every_ == 0) {
        double every = 1.0;
        if (const auto given = arguments().value("--compare-every"); given)
            (void)is_number(*given, every);
        // At least 1, as it divides the count below. With 3, the third, sixth and ninth pictures
        // are compared and the others only drawn.
        every_ = std::max(1, static_cast<int>(every));
    }
    if (++drawn_ % every_ != 0) {
        const bool changed = renderer.renew(world, target, time_s);
        renderer.show(world, target);
        return changed;
    }
    const double start = processor_s();
    const bool changed = renderer.renew(world, target, time_s);
    // A picture that has not changed needs no showing in normal use, so its showing is left out of
    // the measured time. It still has to reach the target, to be read.
    if (changed)
        renderer.show(world, target);
    partly_s_ += processor_s() - start;
    if (!changed)
        renderer.show(world, target);
    const Image partly = read(target);

    // Put back at the end, so that readers of the counts find those of the first drawing and not
    // of the second.
    const RenderCounts counts = world.counts;
    renderer.renew_shadows(world);
    const double again = processor_s();
    renderer.renew_whole(world, target);
    renderer.show(world, target);
    whole_s_ += processor_s() - again;
    compare(partly, read(target), time_s);
    world.counts = counts;
    return changed;
}

void BothWays::compare(const Image& partly, const Image& whole, double time_s) {
    ++pictures_;
    if (last_.pixels.size() == whole.pixels.size()) {
        constexpr int GLOW = 2;  // of 255: the faint light round everything bright
        std::size_t moved = 0;
        for (std::size_t i = 0; i < whole.pixels.size(); i += 4) {
            int most = 0;
            for (std::size_t k = i; k < i + 3; ++k)
                most = std::max(most, std::abs(int{last_.pixels[k]} - int{whole.pixels[k]}));
            moved += most > GLOW;
        }
        // Four bytes make a pixel, so this adds the share of pixels that moved: 500 in a picture
        // of 40000 bytes give 0.05. The first picture, and one of another size, add nothing.
        moved_ += 4.0 * static_cast<double>(moved) / static_cast<double>(whole.pixels.size());
    }
    last_ = whole;
    if (partly.pixels == whole.pixels)
        return;
    // The box starts inside out, so that the first pixel counted sets all four sides. If only lone
    // samples differ, count stays 0 and the picture passes as equal.
    int count = 0, left = whole.width, right = 0, top = whole.height, low = 0;
    for (int y = 0; y < whole.height; ++y) {
        for (int x = 0; x < whole.width; ++x) {
            const int most = difference(partly, whole, x, y);
            if (most == 0)
                continue;
            if (lone_sample(partly, whole, x, y)) {
                ++lone_samples_;
                continue;
            }
            ++count;
            worst_ = std::max(worst_, most);
            left = std::min(left, x);
            right = std::max(right, x);
            top = std::min(top, y);
            low = std::max(low, y);
        }
    }
    if (count == 0)
        return;
    ++different_;
    print_line(format("MOSSGLADE_BOTH_WAYS %s at %.2f s %d pixels differ, from %d, %d to %d, %d",
                      what_, time_s, count, left, top, right, low));
    // The time is filled up with zeros, 3.5 becoming 0003.50, so that names sort by time.
    if (const auto folder = arguments().value("--differences-to"))
        keep(partly, whole, format("%s/%s_%07.2f.png", folder->c_str(), what_, time_s));
}

void BothWays::print() const {
    print_line(format(
        "MOSSGLADE_BOTH_WAYS %s pictures %d different %d by %d of 255 at most, lone samples %d, "
        "processor partly %.2f s whole %.2f s: %.0f %%; %.1f %% of the pixels moved",
        what_, pictures_, different_, worst_, lone_samples_, partly_s_, whole_s_,
        100.0 * partly_s_ / std::max(whole_s_, 1e-9), 100.0 * moved_ / std::max(pictures_, 1)));
}
