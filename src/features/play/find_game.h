#pragma once

#include <string>
#include <vector>

#include "features/play/play_hub.h"
#include "platform/base/random.h"

// The crow looks for something red, or round, or soft, and the player shows it what fits.
class FindGame final : public PlayGame {
public:
    static constexpr int ROUNDS = 5;

    using PlayGame::PlayGame;

    void begin(const Json&) override;
    void finish() override;
    bool tap(Vec2 point) override;
    bool pointer_down(Vec2) override { return false; }  // the player may look about meanwhile
    void step(float dt) override;

    [[nodiscard]] const std::vector<std::string>& answers() const { return answers_; }

private:
    bool ask();
    void think();
    void stop_thinking();
    void hint();
    void answer(const std::string& item);
    void end();
    void look_at(const std::string& item);
    void face_player();
    [[nodiscard]] std::vector<std::string> visible_items() const;
    [[nodiscard]] bool has_tag(const std::string& item, std::string_view tag) const;

    Json items_, prompts_;
    int round_ = 0;
    std::string tag_;  // "" between questions
    std::vector<std::string> asked_, answers_;
    float waiting_s_ = 0.0f, pause_s_ = 1.2f;
    int hints_ = 0;
    bool finishing_ = false;
    Random random_;
};
