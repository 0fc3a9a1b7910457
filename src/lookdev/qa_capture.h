#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/json.h"
#include "platform/tree/node.h"

class CameraRig;
class Inspection;

// `--qa`: takes one view of the room to its picture and its report, and ends the app: exit code 0
// when all went well. Stands in the room beside what it drives; in any other run it leaves at once.
//
//     --view=NAME          room, room_high, room_down, room_overview, placement, or a thing: lamp
//     --qa-dir=FOLDER      where the picture and the report go
//     --qa-landscape       turns the screen first
//     --qa-checks          tries the room's views and gestures before that
class QaCapture final : public Node {
public:
    static constexpr double LONGEST_WAIT_S = 120.0;  // for a room that never gets ready

    QaCapture() : Node("QaCapture") {}

    // Keeps the result under its label and names a failure in the log.
    void check(bool value, const std::string& label);

    // Names become file names: letters, digits, - and _ only.
    static bool safe_name(std::string_view name);
    static Sequence turn_screen(bool phone, bool landscape);
    // Also at what only answers a tap; but the crow shows itself in the view that is there.
    static void look_closely(Node& room, const std::string& thing);

protected:
    void entered() override;
    void process(double dt) override;

private:
    Sequence prepare();
    void stage_view();
    void show_placing();
    void capture();
    [[nodiscard]] Json results() const;
    [[nodiscard]] std::string output_folder() const;
    [[nodiscard]] std::string base_name() const;
    [[nodiscard]] CameraRig* rig() const;
    [[nodiscard]] Inspection* inspection() const;

    std::string scenario_ = "room";
    std::string folder_;
    std::map<std::string, bool> checks_;
    std::vector<double> samples_;  // milliseconds a frame
    double elapsed_ = 0.0;
    bool ready_ = false;     // the room is there
    bool prepared_ = false;  // and shows what was asked for
    bool captured_ = false;
    bool kept_awake_before_ = false;
};
