#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "features/crow_anim/crow_beak.h"
#include "features/crow_anim/crow_face.h"
#include "features/crow_anim/crow_manifest.h"
#include "platform/base/random.h"
#include "platform/tree/node.h"

class Button;
class CrowBagModifier;
class CrowBookFromBag;
class CrowCarryModifier;
class CrowEyeShapeModifier;
class CrowGiveModifier;
class CrowLookModifier;
class CrowMusicNotes;
class CrowNeckModifier;
class CrowReader;
class CrowSwitchBlend;
class CrowTailWagModifier;
class CrowThoughtBubble;
class CrowWingModifier;
class CrowZzz;
class Skeleton;
class SpaceNode;
class TearDrip;

struct CrowAnimatorSettings {
    std::string model_path = "../Model";
    std::string default_clip = "idle_still";
    float crossfade_s = 0.25f;
    bool smooth_switch = true;
    bool breathing = true;
    float breath_rate = 1.0f;
    bool blinking = true;
    CrowClip::Span blink_interval{2.0f, 6.0f};
    std::string eye_shine = "water";
};

// The crow's body: every feature moves it, turns its head and shows its feelings through this one
// object. It stands beside the crow's model, below the crow.
class CrowAnimator final : public Node {
public:
    explicit CrowAnimator(CrowAnimatorSettings settings = {});
    ~CrowAnimator() override;

    // Clips. Asking for the one that plays lets it go on, unless `cut` starts it again.
    // False when the crow knows no such clip: try another one.
    bool play(std::string_view clip, float speed = 1.0f, bool cut = false);
    bool play_action(std::string_view action);  // what dialogue and features call by name
    bool play_cue(std::string_view word);
    [[nodiscard]] const std::string& current() const { return current_; }
    [[nodiscard]] const CrowClip& playing() const;  // what the manifest says about it
    [[nodiscard]] const std::string& default_clip() const { return settings_.default_clip; }
    [[nodiscard]] std::vector<std::string> base_clips() const;
    [[nodiscard]] bool has_clip(std::string_view clip) const;
    [[nodiscard]] float clip_position() const;    // seconds; -1 before anything plays
    [[nodiscard]] float lead_in_seconds() const;  // before a move can start: it must get up first

    void set_breathing(bool on);
    void set_breath_rate(float rate);
    // A part of paced breathing ("in", "in2", "hold", "out") that takes so long.
    void breathe_beat(std::string_view phase, float seconds, std::string_view kind = "calm");
    void talk_pulse();  // the beak moves once
    void freeze(float seconds = 0.5f);
    void quiet(bool on);  // somebody is working: it plays by itself less often
    bool inserts_enabled = true;

    // Looking. Points are in the world.
    void look_at(Vec3 point, float weight = 1.0f, float speed = 6.0f);
    void face_viewer(Vec3 viewer, float weight = 1.0f);  // with one eye, as birds do
    void clear_look(float blend_s = 0.4f);
    void eyes_look_at(Vec3 point);
    void eyes_saccade(float strength = 1.0f);
    void look_away(bool ahead, float hold_s = 1.4f, bool turn_body = false);
    void tilt_head(float angle_deg, float hold_s = 1.0f);
    void signature_tilt(float hold_s = 2.0f);

    // The face.
    void blink(bool slow = false);
    void blink_double();
    void set_blinking(bool on);  // now and then, by itself
    [[nodiscard]] bool blinking() const { return face_.blinks_by_itself; }
    void set_eye_shape(std::string_view shape, float hold_s = 0.0f);
    void set_eye_shine(std::string_view shine);
    void set_eye_expression(std::string_view expression);  // none: the clip's own
    void eye_moment(std::string_view kind, float hold_s = 3.0f);
    void set_smile_turn(float degrees);
    void set_blush(std::optional<bool> on);  // nothing: whenever the clip says so
    [[nodiscard]] std::string expression() const;
    // Somebody holds the face as it is: the mood leaves it alone.
    [[nodiscard]] bool face_held() const;

    // Gestures.
    void think(const std::vector<std::string>& icons, float seconds = 3.0f);  // shown in a cloud
    void set_mood(std::string_view mood, float hold_s = 3.0f);
    void dodge(float direction);
    bool discover();  // notices the player behind it
    struct DiscoverTimes {
        float call, turn, faced, end;  // seconds
    };
    [[nodiscard]] DiscoverTimes discover_times() const;

    // The player holds it up.
    void begin_carry(std::optional<Vec3> grab_point = std::nullopt);  // in the crow's own space
    void set_struggle(bool on);
    void end_carry(bool can_stand = true);
    [[nodiscard]] bool is_carried() const;

    // Its beak.
    [[nodiscard]] Transform beak_tip() const { return beak_.tip(); }  // in the world
    // Without a grip the item stays where it is now and follows from there. Held upright, it keeps
    // level while the head nods.
    void hold_in_beak(SpaceNode& item, std::optional<Transform> grip = Transform{},
                      bool upright = false) {
        beak_.hold(item, grip, upright);
    }
    SpaceNode* release_from_beak() { return beak_.release(); }  // what was held, if it still exists
    [[nodiscard]] SpaceNode* held_in_beak() const { return beak_.held(); }

    CrowManifest manifest;

    [[nodiscard]] Skeleton* skeleton_node() const { return skeleton_.get(); }
    [[nodiscard]] CrowSwitchBlend* switch_blend() const { return switch_blend_.get(); }
    [[nodiscard]] CrowTailWagModifier* tail_wag() const { return tail_wag_.get(); }
    [[nodiscard]] CrowEyeShapeModifier* eye_shape() const { return eye_shape_.get(); }
    [[nodiscard]] CrowLookModifier* look() const { return look_.get(); }
    [[nodiscard]] CrowCarryModifier* carry() const { return carry_.get(); }
    [[nodiscard]] CrowGiveModifier* give() const { return give_.get(); }
    [[nodiscard]] CrowNeckModifier* neck() const { return neck_.get(); }
    [[nodiscard]] CrowBagModifier* bag() const { return bag_.get(); }
    [[nodiscard]] CrowWingModifier* wing_flex() const { return wing_flex_.get(); }

    [[nodiscard]] CrowThoughtBubble* thought_bubble() const { return thought_bubble_.get(); }
    [[nodiscard]] CrowReader* reader() const { return reader_.get(); }
    [[nodiscard]] CrowBookFromBag* book_from_bag() const { return book_from_bag_.get(); }

    // A clip that does not loop has made way; `current` already names what follows.
    Signal<const std::string&> clip_finished;
    Signal<const std::string&, const std::string&> clip_event;  // clip, event
    Signal<> talk_pulsed;
    Signal<> discovered;

    void process(double dt) override;

protected:
    void entered() override;

private:
    void install_modifiers(SpaceNode& crow, Node& model);
    void make_props(SpaceNode& crow);
    void show_props();  // those that the clip asks for
    void route_tears(const CrowClip& clip);
    void build_layers();
    void offer_switch_button();
    void tell_switches();

    void switch_to(std::string_view clip, float speed, bool cut);
    bool play_mapped(std::string_view action);
    std::optional<bool> play_special(std::string_view action);
    void set_speed(float speed);
    void end_freeze();
    void glide(std::string_view clip, int from_frame, int to_frame, float seconds);
    void tick(const CrowClip& clip, float dt);
    void announce_events(const CrowClip& clip, float from, float to);
    void run_inserts(const CrowClip& clip, float dt);
    bool play_insert(const std::string& pick);
    void hand_over(const CrowClip& clip);
    void count_switches(float dt);
    void count_down(float dt);
    void turn_to_viewer(Vec3 viewer, float seconds);
    [[nodiscard]] std::optional<Vec3> viewer() const;  // where the camera is
    [[nodiscard]] CrowFace::ClipFace clip_face() const;
    [[nodiscard]] float breath_rate_of(const CrowClip* clip) const;

    CrowAnimatorSettings settings_;
    Ref<SpaceNode> crow_;
    Ref<Skeleton> skeleton_;
    Ref<CrowSwitchBlend> switch_blend_;
    Ref<CrowTailWagModifier> tail_wag_;
    Ref<CrowEyeShapeModifier> eye_shape_;
    Ref<CrowLookModifier> look_;
    Ref<CrowCarryModifier> carry_;
    Ref<CrowGiveModifier> give_;
    Ref<CrowNeckModifier> neck_;
    Ref<CrowBagModifier> bag_;
    Ref<CrowWingModifier> wing_flex_;
    Ref<CrowThoughtBubble> thought_bubble_;
    Ref<CrowReader> reader_;
    Ref<CrowBookFromBag> book_from_bag_;
    Ref<CrowMusicNotes> notes_;
    Ref<CrowZzz> zzz_;
    Ref<TearDrip> tear_drip_;
    CrowFace face_;
    CrowBeak beak_;
    Random random_;

    std::string current_;
    std::vector<std::string> queue_;  // what an action plays next
    std::string after_rise_;          // waits until it has got up from its back
    float last_position_ = 0.0f;
    float glide_stop_s_ = -1.0f;
    float speed_ = 1.0f;
    float freeze_left_s_ = -1.0f;
    int breath_layer_ = -1, talk_layer_ = -1;

    Ref<Button> switch_button_;
    int switches_ = 0;     // in the second that runs
    int switch_rate_ = 0;  // in the one before
    float counted_s_ = 0.0f;
    std::vector<std::string> recent_;

    bool quiet_ = false;
    std::string insert_clip_;  // the timer below belongs to it
    float next_insert_s_ = 0.0f, peek_left_s_ = -1.0f;
    std::string last_insert_;

    struct HeadLook {
        Vec3 point;
        float weight, speed, delay_s;
    };
    std::optional<HeadLook> head_look_;  // the eyes are there already
    // Seconds until something ends; -1 when nothing does.
    float tilt_left_s_ = -1.0f, look_back_left_s_ = -1.0f, lean_back_left_s_ = -1.0f;
    float moment_left_s_ = -1.0f, shape_left_s_ = -1.0f;
    std::shared_ptr<Tween> discovery_;
    std::string face_before_carry_;
};
