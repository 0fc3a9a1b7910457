#include "platform/render/first_use.h"

#include <algorithm>
#include <bit>

#include "platform/base/text.h"
#include "platform/device/files.h"
#include "platform/render/program_store.h"

namespace {

constexpr std::string_view AT_ONCE = "at_once", SCREEN = "screen", NO_DEPTH = "no_depth_test",
                           DEPTH_ALWAYS = "depth_always", NONE = "-";
constexpr std::string_view CHANNELS = "1f34";  // of Image::Format, in its order

}  // namespace

std::string FirstUse::line() const {
    std::string text(at_once ? "at_once " : "");
    if (on_screen)
        text.append(SCREEN).append(" ");
    text += program.empty() ? "canvas" : program;
    const auto add = [&](bool on, std::string_view word) {
        if (on)
            text.append(" ").append(word);
    };
    for (const ProgramUseName& known : PROGRAM_USES)
        add(use & known.bit, known.name);
    add(!depth_test, NO_DEPTH);
    add(depth_always, DEPTH_ALWAYS);
    for (const std::string& kind : pictures)
        text += " :" + kind;
    return text;
}

// A word that is not known otherwise is taken as the program's name, and the last such word
// counts. Comments and lines without a name give nothing.
std::optional<FirstUse> FirstUse::read(std::string_view line) {
    FirstUse read;
    for (const std::string_view word : split(line, ' ')) {
        const auto* named = std::ranges::find(PROGRAM_USES, word, &ProgramUseName::name);
        if (word.empty())
            continue;
        if (word == AT_ONCE)
            read.at_once = true;
        else if (word == SCREEN)
            read.on_screen = true;
        else if (word == NO_DEPTH)
            read.depth_test = false;
        else if (word == DEPTH_ALWAYS)
            read.depth_always = true;
        else if (word.starts_with(':'))
            read.pictures.emplace_back(word.substr(1));
        else if (named != std::end(PROGRAM_USES))
            read.use |= named->bit;
        else
            read.program = word;
    }
    if (line.starts_with('#') || read.program.empty())
        return std::nullopt;
    // Only after the test for an empty name, or the common canvas program would be refused.
    if (read.program == "canvas")
        read.program.clear();
    return read;
}

DrawState FirstUse::state() const {
    // Of several blend bits the first in this order decides: cut out together with alpha gives
    // CUT_OUT.
    return {.blend = use & USE_CUT_OUT    ? Blend::CUT_OUT
                     : use & USE_ALPHA    ? Blend::ALPHA
                     : use & USE_ADD      ? Blend::ADD
                     : use & USE_MULTIPLY ? Blend::MULTIPLY
                                          : Blend::SOLID,
            .faces = Faces::BOTH,
            .depth_always = depth_always,
            .depth_test = depth_test};
}

std::string FirstUse::kind_of(const TextureRef& picture) {
    if (!picture)
        return std::string(NONE);
    const TextureOptions& options = picture->options();
    std::string kind(1, CHANNELS[static_cast<std::size_t>(picture->image().format)]);
    const auto add = [&](bool on, char letter) {
        if (on)
            kind += letter;
    };
    // Odd here means no power of two: 512 is not, 640 is.
    const auto odd = [](int side) { return !std::has_single_bit(static_cast<unsigned>(side)); };
    add(options.to_linear, 'l');
    add(options.smooth, 's');
    add(options.mipmaps, 'm');
    add(options.repeat, 'r');
    add(odd(picture->width()), 'x');
    add(odd(picture->height()), 'y');
    return kind;
}

TextureRef FirstUse::picture_of(std::string_view kind) {
    // The sign for no picture is not among the channels, so it gives null again, as `kind_of` had
    // it.
    const auto format = kind.empty() ? std::string_view::npos : CHANNELS.find(kind.front());
    if (format == std::string_view::npos)
        return nullptr;
    const auto has = [&](char letter) { return kind.find(letter) != std::string_view::npos; };
    // Four is a power of two and five is not, so `kind_of` finds the same letters in the small
    // picture.
    constexpr int EVEN = 4, ODD = 5;
    Image small(has('x') ? ODD : EVEN, has('y') ? ODD : EVEN, static_cast<Image::Format>(format));
    return std::make_shared<Texture>(
        std::move(small),
        TextureOptions{
            .to_linear = has('l'), .smooth = has('s'), .mipmaps = has('m'), .repeat = has('r')});
}

FirstUseNotes::FirstUseNotes(std::string file) : file_(std::move(file)) {
    std::string text;
    if (!Files().exists(file_) || !Files().read(file_, text))
        return;
    for (const std::string_view line : split(text, '\n')) {
        // Comments are kept as lines too, so that they survive the rewriting; empty lines are
        // dropped.
        if (!line.empty())
            lines_.emplace_back(line);
        if (auto use = FirstUse::read(line)) {
            // The key leaves out `at_once`, so that a use has one entry whether or not it is
            // urgent.
            use->at_once = false;
            known_[use->line()] = lines_.size() - 1;
        }
    }
}

void FirstUseNotes::add(const FirstUse& use) {
    FirstUse any_time = use;
    any_time.at_once = false;
    // The index is that of the line about to be appended, and is right only because a fresh entry
    // is always followed by the push.
    const auto [known, fresh] = known_.try_emplace(any_time.line(), lines_.size());
    if (fresh)
        lines_.push_back(use.line());
    else if (use.at_once)
        lines_[known->second] = use.line();
}

FirstUseNotes::~FirstUseNotes() {
    std::string text;
    for (const std::string& line : lines_)
        text += line + "\n";
    (void)Files().write(file_, text);
}
