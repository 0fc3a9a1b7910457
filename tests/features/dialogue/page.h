/*
 * Records what a dialogue view is told to display, so that tests can read it back. The show calls
 * share one helper that replaces the present text and appends it to a running history, with a
 * space after each entry.
 */
#pragma once

#include <string>
#include <vector>

#include "features/dialogue/speech_view.h"

// Shows nothing and remembers everything.
class Page final : public dialogue::SpeechView {
public:
    void show_line(const Line& line) override { show((line.ambient ? "~" : "") + line.text); }
    void show_choice(const std::vector<dialogue::Step::Option>&, bool) override { show("?"); }
    void show_input(const dialogue::Step&) override { show("write"); }
    void show_input_error(const std::string& message) override { show("! " + message); }
    // Clears just the present text, which makes is_showing() false; the history in `all` stays.
    void hide_bubble(bool) override { shown.clear(); }
    void set_closable(bool on) override { closable = on; }
    void set_hint_text(const std::string&) override {}
    bool is_showing() const override { return !shown.empty(); }

    std::string shown, all;
    bool closable = false;

private:
    void show(const std::string& text) {
        shown = text;
        all += text + " ";
    }
};
