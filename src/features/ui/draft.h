#pragma once

#include <string>

#include "platform/canvas/text_field.h"

// Words that are still being written. The device keeps them as they grow, since a call may end the
// app, and has them until they are done with.
class Draft {
public:
    Draft(std::string section, std::string key);
    ~Draft() { keep(); }
    Draft(const Draft&) = delete;
    Draft& operator=(const Draft&) = delete;

    [[nodiscard]] const std::string& words() const { return words_; }
    // Shows them in this field, or else what there was to change, and hears of every change.
    void write_in(TextField& field, std::string_view before = {});
    void keep();  // now
    void clear();

private:
    class Watch;

    const std::string section_, key_;
    std::string words_, kept_;
    bool waits_ = false;  // to be kept
};
