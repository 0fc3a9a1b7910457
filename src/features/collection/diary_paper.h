#pragma once

#include <string_view>

#include "features/collection/printed_photo.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/text_field.h"

struct Household;
class Label;
class LineBox;

// A sheet of the diary's paper with room around what lies on it. At night it lies in less light.
class PaperSheet : public Margin {
public:
    static constexpr float WORDS = 19;  // points, of what the player wrote
    static constexpr float LINE = 33;   // from rule to rule

    PaperSheet(const Household& home, const Sides& edges);

    static Label& words(Node& parent, std::string_view text);

protected:
    void arrange() override;

private:
    Control* sheet_;
};

// Ruled, with a photo and words. Those being written and those read later stand in the same place.
class DiaryPaper final : public PaperSheet {
public:
    // `room`: of the screen. On a lying phone the photo is smaller, and beside the words.
    DiaryPaper(const Household& home, Vec2 room);

    void set_caption(std::string_view text);
    void add_photo(PrintedPhoto::Source photo, PrintedPhoto::Look look, std::size_t seed);
    TextArea& write();
    // Between the buttons below: how full the page is, once it nears its end.
    static void tell_length(LineBox& foot, TextArea& field);
    void read(std::string_view words);

private:
    TextArea& add_words();

    const Vec2 room_;
    const bool lies_;
    Column* rows_;
    LineBox* content_;
};
