#pragma once

#include <string>
#include <vector>

#include "platform/base/json.h"
#include "platform/space/visual.h"

struct LookStyle;

// `--lookdev`: draws the room in every style from every view of a request, to be compared side by
// side, and ends the app. Works on a copy of the player's profile, and leaves the room at once in
// any other run.
//
//     --lookdev-request=FILE   {"out": "run", "styles": [...], "views": [...], "settle": 1.3}
class LookdevRunner final : public Node {
public:
    static constexpr double LONGEST_RUN_S = 900.0;

    LookdevRunner() : Node("LookdevRunner") {}

protected:
    void entered() override;

private:
    bool read_request();  // false: it asks for what cannot be
    Sequence run();
    void apply(const std::string& style);
    void paint(const LookStyle& style);
    Sequence show(std::string view);
    Sequence pose_crow();
    void take(const std::string& name);
    void fail(const std::string& why);
    void finish();

    std::string folder_;
    std::vector<std::string> styles_, views_;
    double settle_s_ = 1.3;
    Json files_ = Json::array();
    bool failed_ = false;

    struct Worn {
        Ref<MeshNode> mesh;
        std::size_t surface;
        MaterialRef before;
    };
    std::vector<Worn> worn_;  // what the style has changed
};
