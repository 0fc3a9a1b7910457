#pragma once

#include <string_view>

#include "features/collection/printed_photo.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/text_field.h"

struct Household;

// A sheet of the diary: ruled paper with a photo and words. Those being written and those read
// later stand in the same place. At night it lies in less light.
class DiaryPaper final : public Margin {
public:
    // `room`: of the screen. On a lying phone the photo is smaller, and beside the words.
    DiaryPaper(const Household& gameplay, Vec2 room);

    void set_caption(std::string_view text);
    void add_photo(PrintedPhoto::Source photo, PrintedPhoto::Look look, std::size_t seed);
    TextArea& write();
    void read(std::string_view words);

protected:
    void arrange() override;

private:
    TextArea& add_words();

    const bool lies_;
    Control* sheet_;
    Column* rows_;
    LineBox* content_;
};
