#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/base/json.h"
#include "platform/space/visual.h"

class CrowAnimator;

// Tears whose way down the crow's face was made together with one of its clips. Stands beside the
// skeleton.
class CrowTears final : public SpaceNode {
public:
    // Without that file the clip plays without tears.
    void setup(CrowAnimator& animator, const std::string& file, std::string_view clip);
    void hide_all();

    static Transform to_transform(const Json& numbers);  // twelve, by rows

private:
    struct Drop {
        float from, to;              // frames on which it exists
        std::vector<Transform> way;  // one a frame
        MeshNode* mesh;
    };
    void follow();
    void place(const Drop& drop, float frame);

    Ref<CrowAnimator> animator_;
    std::string clip_;
    float first_ = 0.0f, fps_ = 24.0f;
    std::vector<Drop> drops_;
    bool any_shown_ = false;
};
