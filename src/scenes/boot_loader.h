#pragma once

#include <functional>

#include "core/boot_page.h"
#include "platform/canvas/canvas_stage.h"
#include "scenes/scene_recipes.h"

class LaunchReveal;

// The first scene. Covers the screen with the launch reveal while the room loads behind it, and
// hands over once the room is ready, the reveal has ended and the player has agreed to the notice.
// Runs of tools and tests go straight into the room.
class BootLoader final : public Node, public BootPage {
public:
    enum class State { START, LOADING, ENTERING, STARTING, ASKING, DONE, FAILED };

    static constexpr const char* MAIN = "scenes/main";
    static constexpr int LAYER = 125;  // above the game's own, below the privacy notice
    static constexpr float FADE_S = 0.35f;

    BootLoader() : Node("Boot") {}

    [[nodiscard]] static bool direct_run();
    // Call it before the window opens: the first picture is read meanwhile.
    static void read_ahead();

    [[nodiscard]] State state() const { return state_; }
    [[nodiscard]] float progress() const { return progress_; }
    [[nodiscard]] bool revealed() const override { return revealed_; }
    void stand_at(Vec2 middle) override;

    // How the room is made and when the player still has to agree; a test puts its own here.
    std::function<std::unique_ptr<Node>()> make_room;
    std::function<bool()> privacy_needed;

    Signal<float> progressed;
    Signal<Node&> room_entered;

protected:
    void entered() override;
    void process(double dt) override;
    void leaving() override;

private:
    Sequence begin();
    void enter_directly();
    void build_page();
    void enter();
    void meet_pages();
    void wait_for_room();
    void show_progress(float dt);
    void set_progress(float value);
    void finish();
    Sequence leave();
    void fail();
    void tell_nothing_is_kept(std::string_view why);
    void tell(std::string_view text, std::function<void()> go_on = {});  // or try again

    State state_ = State::START;
    SceneLoad load_;
    std::unique_ptr<Node> made_;  // the room, a frame before it enters the tree
    Ref<Node> room_;
    CanvasLayer *page_ = nullptr, *first_uses_ = nullptr;
    Control* blocker_ = nullptr;
    LaunchReveal* reveal_ = nullptr;
    float progress_ = 0.0f;  // as shown
    float real_ = 0.0f;      // as reached
    int ready_frames_ = 0;
    bool revealed_ = false;
};
