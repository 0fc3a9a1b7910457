#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/texture.h"
#include "platform/space/material.h"

// What drivers finish a program for, besides its text: how it is drawn, and the kinds of pictures
// that it reads. data/materials/first_uses.txt lists them, so that they are made before anybody
// waits for them.
struct FirstUse {
    bool at_once = false;    // the room shows it, or may at any moment
    bool on_screen = false;  // a program of the canvas; without a name the common one
    std::string program;
    unsigned use = 0;  // as ProgramStore takes it
    bool depth_test = true, depth_always = false;
    std::vector<std::string> pictures;  // in the program's order

    [[nodiscard]] std::string line() const;
    static std::optional<FirstUse> read(std::string_view line);
    [[nodiscard]] DrawState state() const;

    static std::string kind_of(const TextureRef& picture);
    static TextureRef picture_of(std::string_view kind);
};

// For developers: adds to the list whatever a run has used.
class FirstUseNotes {
public:
    explicit FirstUseNotes(std::string file);
    ~FirstUseNotes();
    void add(const FirstUse& use);

private:
    std::string file_;
    std::vector<std::string> lines_;
    std::map<std::string, std::size_t> known_;  // by what they say but when
};
