#pragma once

#include <memory>
#include <vector>

#include "platform/base/transform.h"
#include "platform/tree/node.h"

class CalmAir;
class CalmFall;
class CrowAnimator;
class SpaceWorld;

// A crow that reads moves by less than a hair's breadth most of the time. While nothing else goes
// on, the room is drawn anew only as often as somebody could see it.
class CalmPicture final : public Node {
public:
    void bind(CrowAnimator& crow);
    void set_calm(bool on);  // it works, and nobody touches anything
    void set_air_calm(bool on);

private:
    struct Seen {
        Transform eye;
        float blink = 0.0f;
        std::vector<Vec3> bones;
    };

    [[nodiscard]] Seen look() const;
    [[nodiscard]] bool shows() const;  // that it moved since the last picture
    void choose_pace();

    CrowAnimator* crow_ = nullptr;
    SpaceWorld* world_ = nullptr;
    bool calm_ = false;
    Seen shown_;
    int usual_fps_ = 0;  // 0: frames come as often as usual
    std::unique_ptr<CalmAir> air_;
    std::unique_ptr<CalmFall> fall_;  // in step with the pictures
};
