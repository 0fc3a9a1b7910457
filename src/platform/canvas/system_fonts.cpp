/*
 * Finds a font among the system's own for a character. system_font() lists the font files once for
 * a set of folders, asks the fonts already found, and only then lets look_for() open files whose
 * names suit the character's script. Both the found fonts and the failed searches are remembered
 * in one static record, which starts afresh when the folders change.
 */
#include "platform/canvas/system_fonts.h"

#include <algorithm>
#include <set>
#include <vector>

#include "platform/base/text.h"
#include "platform/device/files.h"
#include "platform/device/native.h"

namespace {

// What the files that have a script are called, on phones and desktops.
struct Script {
    // Both ends belong to the range.
    char32_t from, to;
    std::initializer_list<const char*> names;
};
// The first range that holds the character decides, and its names are tried from left to right.
// They must be in small letters, since they are looked for inside lowered file names.
const Script SCRIPTS[]{
    {0x0370, 0x052f, {"notosans-", "roboto-regular", "helvetica", "dejavusans."}},
    {0x0530, 0x058f, {"armenian"}},
    {0x0590, 0x05ff, {"hebrew"}},
    {0x0600, 0x08ff, {"naskharabicui", "naskharabic", "arabic", "geeza", "dejavusans."}},
    {0x0900, 0x097f, {"devanagari", "kohinoor"}},
    {0x0980, 0x09ff, {"bengali", "bangla"}},
    {0x0a00, 0x0a7f, {"gurmukhi"}},
    {0x0a80, 0x0aff, {"gujarati"}},
    {0x0b00, 0x0b7f, {"oriya"}},
    {0x0b80, 0x0bff, {"tamil"}},
    {0x0c00, 0x0c7f, {"telugu"}},
    {0x0c80, 0x0cff, {"kannada"}},
    {0x0d00, 0x0d7f, {"malayalam"}},
    {0x0d80, 0x0dff, {"sinhala"}},
    {0x0e00, 0x0e7f, {"thai", "thonburi"}},
    {0x0e80, 0x0eff, {"lao"}},
    {0x0f00, 0x0fff, {"tibetan", "kailasa"}},
    {0x1000, 0x109f, {"myanmar"}},
    {0x10a0, 0x10ff, {"georgian"}},
    {0x1100, 0x11ff, {"cjk", "sdgothic"}},
    {0x1200, 0x139f, {"ethiopic", "kefa"}},
    {0x1780, 0x17ff, {"khmer"}},
    {0x1800, 0x18af, {"mongolian"}},
    {0x2e80, 0xfaff, {"cjk", "pingfang", "sdgothic", "hiragino", "fallback"}},
    {0x20000, 0x3ffff, {"cjk", "pingfang"}},
};
// The limit on tries counts for each name of a script, so one with two names may open up to 24
// files.
constexpr std::size_t MOST_FILES = 4000, MOST_TRIED = 12;
constexpr int DEEPEST = 3;

struct File {
    std::string name, path;  // the name in small letters
};

// Goes down at most three folders below the start. The limit on files only stops it from entering
// further folders; those lying in a folder already being read are all taken.
void gather(const std::string& folder, int depth, std::vector<File>& files) {
    const Files disk;
    for (const std::string& name : disk.list(folder)) {
        const std::string path = join_path(folder, name), small = lower(name);
        if (small.ends_with(".ttf") || small.ends_with(".otf") || small.ends_with(".ttc"))
            files.push_back({small, path});
        else if (depth < DEEPEST && files.size() < MOST_FILES && disk.is_folder(path))
            gather(path, depth + 1, files);
    }
}

// The plain weight first, since nobody asked for another.
bool plainer(const File* a, const File* b) {
    // Counts the words that speak of a special cut: a name with both bold and italic scores 2 and
    // comes after one with neither. The stable sort leaves equal scores in the order found.
    const auto special = [](const File& file) {
        int much = 0;
        for (const char* word : {"bold", "black", "light", "thin", "italic", "oblique", "medium",
                                 "mono", "serif", "condensed"})
            much += file.name.find(word) != std::string::npos;
        return much;
    };
    return special(*a) < special(*b);
}

FontPtr look_for(char32_t sign, const std::vector<File>& files) {
    const auto script = std::ranges::find_if(
        SCRIPTS, [sign](const Script& one) { return sign >= one.from && sign <= one.to; });
    if (script == std::end(SCRIPTS))
        return nullptr;
    for (const char* name : script->names) {
        std::vector<const File*> wanted;
        for (const File& file : files)
            if (file.name.find(name) != std::string::npos)
                wanted.push_back(&file);
        std::ranges::stable_sort(wanted, plainer);
        // A fitting name is only a hint, so the font is opened and must really have the character;
        // if none does, the next name gets its turn.
        for (std::size_t i = 0; i < std::min(wanted.size(), MOST_TRIED); ++i)
            if (const FontPtr font = Font::open(wanted[i]->path); font && font->has(sign))
                return font;
    }
    return nullptr;
}

}  // namespace

FontPtr system_font(char32_t code_point) {
    static struct {
        std::vector<std::string> folders;
        std::vector<File> files;
        std::vector<FontPtr> found;
        std::set<char32_t> asked;
    } known;
    if (const auto folders = native().font_folders(); known.folders != folders) {
        // Setting only the folders empties the files, the fonts and the asked parts too, so
        // earlier failures are tried again with the new folders.
        known = {.folders = folders};
        for (const std::string& folder : folders)
            gather(folder, 0, known.files);
    }
    for (const FontPtr& font : known.found)
        if (font->has(code_point))
            return font;
    constexpr char32_t PART = 128;  // characters
    // Each part of 128 characters is searched for once, whether that succeeds or not, since
    // opening files is slow. 0x0e01 falls into part 28, which covers 0x0e00 to 0x0e7f; a later
    // character of that part is found only if a font already in the list has it.
    if (!known.asked.insert(code_point / PART).second)
        return nullptr;
    if (const FontPtr font = look_for(code_point, known.files))
        return known.found.emplace_back(font);
    return nullptr;
}
