#pragma once

#include <string>
#include <string_view>

#include "platform/canvas/text_field.h"

// Words that are still being written. Each change lies in a file of their own before the next one
// is typed, since a phone may end the app at any moment, and stays there until the words are kept
// or thrown away.
class Draft {
public:
    // Where they lie: beside the profile that is open, for each has words of its own.
    static void lie_beside(const std::string& profile);

    explicit Draft(std::string_view name);  // "record", "letter"
    ~Draft();
    Draft(const Draft&) = delete;
    Draft& operator=(const Draft&) = delete;

    // They differ from what they were written over; so may nothing at all.
    [[nodiscard]] bool begun() const { return begun_; }
    [[nodiscard]] const std::string& words() const { return words_; }
    // Shows them in this field, or else what there was to change, and hears of every change.
    void write_in(TextField& field, std::string_view before = {});
    void keep();   // also through a power cut
    void clear();  // they are done with

    // There is room again for what the disk had refused of those that nobody writes any more.
    static void keep_refused();
    // Clears all whose names begin so.
    static void clear_all(std::string_view beginning);

private:
    class Pen;

    void written(const std::string& words);

    const std::string path_;
    std::string words_, before_;
    bool begun_ = false;
    bool waits_ = false;  // for `keep`
    Ref<Pen> pen_;
};
