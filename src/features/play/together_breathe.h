#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/canvas/canvas_stage.h"

class BreathLight;
class Button;
class Column;
struct Household;
class Label;
class RoomButton;
class Row;

// The player breathes with the crow, in one of four rhythms and for as long as they like. A word,
// the crow and a flower of light at its feet say the same; nothing hurries and nothing is counted
// aloud.
class TogetherBreathe final : public CanvasLayer {
public:
    struct Beat {
        const char* phase;  // as the crow's breath knows it
        float seconds;
        const char* word;
        float level;  // how full the breath is at its end
    };
    struct Kind {
        const char *id, *name;
        bool by_minutes;  // else by rounds
        std::vector<Beat> round;
    };
    [[nodiscard]] static const std::vector<Kind>& kinds();
    [[nodiscard]] static std::vector<int> lengths(const Kind& kind);  // the second is the usual one

    explicit TogetherBreathe(Household& gameplay);

    bool open_setup(std::string_view kind = "calm");
    bool begin(std::string_view kind, int amount, bool before_focus = false);
    void stop();  // closes the card, or ends early

    [[nodiscard]] bool running() const { return running_; }
    [[nodiscard]] bool setting_up() const { return setting_up_; }
    [[nodiscard]] bool for_focus() const { return for_focus_; }

    Signal<bool> finished;  // true: to the end that was chosen
    Signal<> setup_closed;
    Signal<const std::string&, float> beat;  // phase, seconds

protected:
    void ready() override;
    void process(double dt) override;
    void unhandled_input(InputEvent& event) override;

private:
    void build_card();
    void fill_rows();
    Button& option(Row& row, const std::string& name, std::string_view words, float size,
                   bool chosen);
    void lay_out();
    void close_setup();
    void next_beat();
    void end(bool done);
    void take_lease();
    void give_lease_back();
    [[nodiscard]] bool over() const;

    Household& gameplay_;
    Control *root_ = nullptr, *veil_ = nullptr;
    Column* card_ = nullptr;
    Row *kind_row_ = nullptr, *length_row_ = nullptr;
    Label* cue_ = nullptr;
    RoomButton* end_ = nullptr;
    Ref<BreathLight> light_;

    const Kind* kind_ = nullptr;
    int amount_ = 3;
    bool setting_up_ = false, running_ = false, for_focus_ = false;
    bool brought_view_ = false;  // the player sat further off before
    bool has_room_ = false;      // for its light
    bool faces_ = false;         // the player
    int lease_ = 0;
    int beat_ = -1, rounds_ = 0;
    float beat_s_ = 0.0f, elapsed_s_ = 0.0f;
    float level_ = 0.0f, level_from_ = 0.0f;
    std::shared_ptr<Tween> cue_fade_;
};
