#pragma once

#include <string>
#include <string_view>

#include "features/audio/music_sources.h"
#include "platform/tree/node.h"

struct Household;
class SoundPlayer;

// The music of a quiet hour: one looping track for each kind. There is none yet, so the room's own
// sounds keep the player company; whoever adds a row to the table hears it.
class CompanionAudio final : public Node, public CompanionMusic {
public:
    void bind(Household& gameplay);

    bool start(std::string_view mode);  // false: no such kind
    void stop();
    void stop_at_once() override;
    [[nodiscard]] bool has_music() const override;

    void process(double dt) override;

private:
    void silence(float fade_s);

    Household* gameplay_ = nullptr;
    SoundPlayer* player_ = nullptr;
    std::string mode_;
};
