#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "features/crow/crow_zones.h"
#include "platform/base/random.h"
#include "platform/tree/node.h"

class CanvasLayer;
class CrowBehavior;

struct CrowTouchTuning {
    int big_at = 5;             // taps on one zone
    float count_hold_s = 3.0f;  // a zone remembers its taps so long, then forgets them one by one
    float cooldown_s = 8.0f;    // of a zone, after its big answer
    float trip_at = 6.0f, trip_gap_s = 45.0f;  // irritation
    float sulk_at = 12.0f, sulk_s = 20.0f;
};

// The crow under the player's finger: a tap gets an answer that fits where it lands, many taps get
// big ones, too many annoy it; a stroke makes it more and more comfortable until it flops.
class CrowTouch final : public Node {
public:
    explicit CrowTouch(CrowBehavior& actor, const CrowTouchTuning& tuning = {});
    ~CrowTouch() override;

    void touch_down(Vec2 point);  // felt at once, whatever the crow does
    void hand_at(Vec2 point);     // it leans into the hand for as long as this goes on
    // The clip that answers, "annoyed" for a sulk, "" for no more than a blink.
    std::string tap(Vec2 point);
    std::string tap_zone(const CrowZone& zone);
    void tap_in_talk(Vec2 point);  // while its question waits

    // The finger strokes; a movement is in the screen's content units.
    void begin_pet(Vec2 point);
    void pet_move(Vec2 movement, Vec2 point);
    void end_pet();
    // `along` runs from -1, against the feathers, to 1; the way in design points.
    void stroke(float along, float way_pt, float seconds);

    std::string trip();
    void sulk();
    [[nodiscard]] bool lying() const;
    // Beside the crow's head. `above` counts in the crow's own size.
    void float_text(std::string_view text, float size, float seconds, float above);

    [[nodiscard]] float comfort() const { return comfort_; }

protected:
    void process(double dt) override;

private:
    struct Zone {  // as the player has treated it
        float taps = 0.0f;
        double last_tap_s = 0.0;
        float cooldown_s = 0.0f;
        std::string_view last_clip;
    };
    struct Later {
        double at_s;
        std::string_view clip;  // stand_up or preen
    };

    [[nodiscard]] bool strokable() const;
    [[nodiscard]] bool reduced_motion() const;
    [[nodiscard]] std::string_view choose(const CrowZone& zone, Zone& state);
    void light_answer();
    bool third_tap();  // of those that got no more than a light answer
    void stir_seat();
    [[nodiscard]] Vec3 side_of(Vec2 point) const;  // where the finger is, from its middle
    void react(std::string_view clip, bool big);
    [[nodiscard]] float chain_seconds(std::string_view clip) const;
    void pop_word(std::string_view clip, float chance);
    void note_first(std::string_view clip);  // in the profile, once

    void calm_down(float dt);
    void pet(float dt);
    void set_pet_clip();
    void flop();
    void ask_for_more();
    void run_later();

    CrowBehavior& actor_;
    CrowTouchTuning tuning_;
    Random random_;
    CanvasLayer* words_ = nullptr;

    double time_s_ = 0.0;  // a float would stand still after some days
    std::array<Zone, CrowZone::ALL.size()> zones_;
    int light_taps_ = 0;
    double last_light_s_ = 0.0;
    float irritation_ = 0.0f;
    float sulk_left_s_ = 0.0f;
    double last_trip_s_ = -1000.0;
    std::vector<Later> later_;

    float comfort_ = 0.0f;
    bool stroking_ = false;
    bool on_chin_ = false;
    bool belly_ = false;       // it lies on its back during this stroke
    float against_pt_ = 0.0f;  // stroked the wrong way
    float fast_s_ = 0.0f;
    float ruffle_s_ = 0.0f, sneeze_s_ = 0.0f;  // until it minds again
    double last_move_s_ = 0.0;
    float hand_s_ = 0.0f;  // until it no longer feels the hand
};
