/*
 * Opens font files for two libraries at once: FreeType for the outlines and HarfBuzz for shaping,
 * both on the same mapped bytes. `load` keeps fonts by path, the variants share one FontFile, and
 * `for_sign` tries the app's own fonts before the system's.
 */
#include "platform/canvas/font.h"

#include <hb-ot.h>

#include <map>

#include "platform/base/log.h"
#include "platform/canvas/font_file.h"
#include "platform/canvas/system_fonts.h"
#include "platform/device/folders.h"

FT_Library font_library() {
    static FT_Library library = [] {
        FT_Library made = nullptr;
        FT_Init_FreeType(&made);
        return made;
    }();
    return library;
}

// The blob goes last, because the face reads from its memory without a copy. HarfBuzz accepts null
// here, which `open` relies on when it gives up early.
FontFile::~FontFile() {
    hb_font_destroy(shaper);
    if (face)
        FT_Done_Face(face);
    hb_blob_destroy(data);
}

FontPtr Font::open(const std::string& path) {
    auto file = std::make_shared<FontFile>();
    // Mapped, not read: of six megabytes a screen needs a few pages.
    file->data = hb_blob_create_from_file(path.c_str());
    unsigned size = 0;
    const auto* bytes = reinterpret_cast<const FT_Byte*>(hb_blob_get_data(file->data, &size));
    // A file that cannot be read yields an empty blob, not null, so the size tells.
    if (size == 0 ||
        FT_New_Memory_Face(font_library(), bytes, static_cast<FT_Long>(size), 0, &file->face) != 0)
        return nullptr;
    hb_face_t* face = hb_face_create(file->data, 0);
    file->shaper = hb_font_create(face);
    hb_ot_font_set_funcs(file->shaper);
    file->units_per_em = static_cast<float>(hb_face_get_upem(face));
    // Gives up only this function's reference; the shaper holds its own.
    hb_face_destroy(face);
    return std::make_shared<Font>(file, 0.0f, 0.0f);
}

FontPtr Font::load(const std::string& path) {
    static std::map<std::string, FontPtr> loaded;
    const auto known = loaded.find(path);
    if (known != loaded.end())
        return known->second;
    FontPtr font = open(data_path(path));
    if (!font)
        log_error("no font: " + path);
    // A failure is kept too, so a missing font is logged once and not tried again.
    return loaded[path] = font;
}

FontPtr Font::standard() {
    return load("assets/fonts/NotoSansSC-Regular.ttf");
}
FontPtr Font::emoji() {
    return load("assets/fonts/NotoEmoji-Regular.ttf");
}

FontPtr Font::for_sign(char32_t code_point, bool picture) {
    const FontPtr own[]{picture ? emoji() : standard(), picture ? standard() : emoji()};
    for (const FontPtr& font : own)
        if (font && font->has(code_point))
            return font;
    return system_font(code_point);
}

Font::Font(std::shared_ptr<FontFile> file, float boldness, float spacing)
    : file_(std::move(file)), boldness_(boldness), spacing_(spacing) {}

// Replaces the strength instead of adding to it, and keeps the spacing.
FontPtr Font::bold(float strength) const {
    return std::make_shared<Font>(file_, strength, spacing_);
}

FontPtr Font::spaced(float by_em) const {
    return std::make_shared<Font>(file_, boldness_, by_em);
}

float Font::ascent() const {
    return static_cast<float>(file_->face->ascender) / file_->units_per_em;
}

float Font::descent() const {
    // The descender is negative below the baseline. With 880, -120 and 1000 units per em, the
    // ascent is 0.88, the descent 0.12 and the line height 1.
    return -static_cast<float>(file_->face->descender) / file_->units_per_em;
}

bool Font::has(char32_t code_point) const {
    // Index 0 is the glyph for missing signs.
    return FT_Get_Char_Index(file_->face, code_point) != 0;
}
