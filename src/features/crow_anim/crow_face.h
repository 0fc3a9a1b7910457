#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "features/crow_anim/crow_manifest.h"
#include "platform/base/random.h"
#include "platform/base/transform.h"
#include "platform/tree/object.h"

class CrowEyeShapeModifier;
class MeshNode;
class Node;

// Which of the crow's eyes are seen: open ones with their shine, or the strokes that stand for
// closed ones. A change of face hides behind a blink.
class CrowFace {
public:
    void setup(Node& model, CrowEyeShapeModifier* lids);

    // Called every frame with what the clip being played asks for.
    struct ClipFace {
        std::string_view expression = "open";
        bool blush = false;
    };
    void update(float dt, const ClipFace& clip);
    void apply(const ClipFace& clip);  // at once, after one of the changes below

    void force(std::string_view expression) { forced_ = expression; }  // none: the clip's own
    [[nodiscard]] const std::string& forced() const { return forced_; }
    void set_shine(std::string_view shine) { shine_ = shine; }
    void set_blush(std::optional<bool> on) { blush_ = on; }
    void turn_smiles(float degrees);

    void blink(bool slow = false);
    void blink_double();

    bool blinks_by_itself = true;
    CrowClip::Span blink_interval{2.0f, 6.0f};

private:
    struct Lids {  // seconds
        float close = 0.07f, hold = 0.04f, open = 0.11f;
    };
    struct Arc {  // a stroke that can be turned about the eye's middle
        Ref<MeshNode> mesh;
        Transform rest;
        Vec3 pivot, axis;
        float side = 1.0f;  // the right one turns the other way
    };
    using Group = std::vector<Ref<MeshNode>>;
    Group& group(std::string_view name);
    void show(std::string_view name, bool on);
    void turn(const std::string& group, float degrees);
    void move_lids(float dt);

    std::map<std::string, Group, std::less<>> groups_;
    std::map<std::string, std::vector<Arc>, std::less<>> arcs_;
    Ref<CrowEyeShapeModifier> lids_;

    std::string forced_, shown_, shine_ = "water";
    std::optional<bool> blush_;
    float swap_left_s_ = -1.0f;  // -1: no change of face under way
    bool comfy_turned_ = false;

    Lids blinking_;
    float blink_s_ = -1.0f;         // since it began; -1: none
    float second_blink_s_ = -1.0f;  // until it comes
    float next_blink_s_ = 0.0f;
    Random random_;
};
