#pragma once

#include "features/play/play_toy.h"
#include "platform/space/mesh.h"

class GameSession;
class MeshNode;

// Rides the stand of the player's instant picture: the old one slides out and a new one in, a flick
// makes it shiver, and a finger sets it askew, where it stays.
class PhotoStand final : public PlayToy {
public:
    static constexpr const char* CARRIER = "polaroid";  // below which it stands

    PhotoStand() : PlayToy("photo_stand", 0.16f) {}
    void bind(GameSession& session);

    void setup() override;
    void tap(const ToyTouch&) override { flick(0.7f); }
    void drag_begin(const ToyTouch&) override;
    void drag(const ToyTouch& touch) override;
    void drag_end(const ToyTouch& touch, bool cancelled) override;
    void cancel(Reason) override;
    [[nodiscard]] std::string react_clip(std::string_view kind) const override {
        return kind == "slide_in" ? "talk_tilt" : "";
    }

    [[nodiscard]] float skew() const { return skew_; }  // radians

protected:
    void process(double dt) override;

private:
    void flick(float strength);
    void expect_slide();
    void slide();
    void end_slide();
    void change_print();
    [[nodiscard]] MeshNode* print() const;
    void pose();

    Ref<SpaceNode> card_, foot_;
    Vec3 rest_;
    float skew_ = 0.0f, skew_before_ = 0.0f;
    float rise_m_ = 0.0f;
    float shiver_ = 0.0f, shiver_s_ = 0.0f;
    float stay_s_ = 0.0f;
    bool dragging_ = false;
    std::string shown_;  // the photo
    MeshRef old_print_;  // slides out before the new one comes
    Ref<MeshNode> sliding_print_;
    MeshRef new_print_;
    bool slide_expected_ = false;
    std::shared_ptr<Tween> sliding_;
};
