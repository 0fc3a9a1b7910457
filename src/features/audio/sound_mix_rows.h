#pragma once

#include <string>
#include <vector>

#include "features/audio/ambience_audio.h"
#include "platform/canvas/button.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/slider.h"

// How loud rain, wind and the house itself are. Each follows the weather until the player moves it;
// a pin keeps it for good. Several of these stay in step: the ambience knows the values.
class SoundMixRows final : public Column {
public:
    enum class Ground { PANEL, ROOM };

    explicit SoundMixRows(AmbienceAudio& ambience, Ground ground = Ground::PANEL);

protected:
    void leaving() override;

private:
    struct Layer {
        std::string id;
        Slider* slider;
        Button *state, *pin;
    };
    void add(const AmbienceAudio::MixRow& row);
    Button& word(Row& head, const std::string& name);
    void refresh();
    void pin(const std::string& id);
    void save();

    AmbienceAudio& ambience_;
    Ground ground_;
    std::vector<Layer> layers_;
    bool unsaved_ = false;
};
