#pragma once

#include <memory>
#include <string>

struct FontFile;
class Font;
using FontPtr = std::shared_ptr<const Font>;

// One way to write with a font file. Variants share the file: `bold` has a fatter pen, `spaced`
// more air between the signs.
class Font {
public:
    // "assets/fonts/NotoSansSC-Regular.ttf", under the app's data. Read once; nothing when it is
    // missing or damaged.
    static FontPtr load(const std::string& path);
    static FontPtr open(const std::string& path);  // a file anywhere
    // What is used where nobody names a font.
    static FontPtr standard();
    // Drawn faces and things.
    static FontPtr emoji();
    // For a sign that a font does not have: one of the app's others, or of the system's. Null when
    // nobody can write it. `picture`: it asks to be drawn.
    static FontPtr for_sign(char32_t code_point, bool picture = false);

    explicit Font(std::shared_ptr<FontFile> file, float boldness, float spacing);

    [[nodiscard]] FontPtr bold(float strength = 0.6f) const;
    [[nodiscard]] FontPtr spaced(float by_em) const;

    // For a font size of 1.
    [[nodiscard]] float ascent() const;
    [[nodiscard]] float descent() const;
    [[nodiscard]] float line_height() const { return ascent() + descent(); }

    [[nodiscard]] float pen_growth() const { return boldness_ / 16.0f; }  // in em
    [[nodiscard]] float spacing() const { return spacing_; }              // in em
    [[nodiscard]] bool has(char32_t code_point) const;
    [[nodiscard]] FontFile& file() const { return *file_; }

private:
    std::shared_ptr<FontFile> file_;
    float boldness_, spacing_;
};
