#pragma once

#include <cstdlib>
#include <optional>
#include <string>

#include "platform/base/text.h"
#include "platform/device/files.h"
#include "platform/device/one_run.h"

// Where the player of a filming or measuring program lives, below the temporary folder. It is empty
// at first and left behind, for whoever wants to look into it; the next run of the program begins
// there anew, unless it wants what was left. While one is at work, another of the same name gets a
// folder of its own.
class OwnFolder {
public:
    enum class Begins { ANEW, WITH_WHAT_WAS_LEFT };
    explicit OwnFolder(const std::string& name, Begins how = Begins::ANEW,
                       const std::string& place = temporary()) {
        const std::string first = join_path(place, "mossglade_" + name);
        std::string folder = first;
        run_.emplace(folder);
        for (int number = 2; !run_->first(); ++number) {
            folder = format("%s_%d", first.c_str(), number);
            run_.emplace(folder);
        }
        path = join_path(folder, "player");
        if (how == Begins::ANEW)
            Files().remove_all(path);
    }

    static std::string temporary() {
        const char* place = std::getenv("TMPDIR");
        return place ? place : "/tmp";
    }

    std::string path;

private:
    std::optional<OneRun> run_;
};
