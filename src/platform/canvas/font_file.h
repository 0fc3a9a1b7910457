#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H
#include <hb.h>

// An open font file as the shaper and the glyph painter see it.
struct FontFile {
    FontFile() = default;
    FontFile(const FontFile&) = delete;
    FontFile& operator=(const FontFile&) = delete;
    ~FontFile();

    hb_blob_t* data = nullptr;  // the mapped file; both libraries read from it
    FT_Face face = nullptr;
    hb_font_t* shaper = nullptr;  // measures in units of `units_per_em`
    float units_per_em = 1000.0f;
};

FT_Library font_library();
