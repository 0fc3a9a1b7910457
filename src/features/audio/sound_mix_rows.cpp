/*
 * Builds a head with two worded buttons and a slider for each layer of the ambience's mix. Input
 * goes straight to the ambience, and its change signal leads back to refresh(), which rewrites the
 * widgets from the values held there. Rows are made only in the constructor; later updates look
 * them up by id. Saving is put off while a finger holds a slider and made up for on release or on
 * leaving.
 */
#include "features/audio/sound_mix_rows.h"

#include <algorithm>

#include "platform/canvas/label.h"
#include "ui/tokens.h"

namespace {

constexpr float SLIDER_HEIGHT = 36, TOUCH = 44, BEFORE_WORD = 14;

using State = AmbienceAudio::MixState;

}  // namespace

SoundMixRows::SoundMixRows(AmbienceAudio& ambience, Ground ground)
    : ambience_(ambience), ground_(ground) {
    // The rows have to exist before the first refresh(), which finds its widgets through
    // `layers_`.
    for (const AmbienceAudio::MixRow& row : ambience.mix_summary())
        add(row);
    ambience.mix_changed.connect(this, &SoundMixRows::refresh);
    refresh();
}

void SoundMixRows::add(const AmbienceAudio::MixRow& row) {
    auto& head = make<Row>("Head");
    auto& name = head.make<Label>("Name", row.name);
    name.set_font_size(Tokens::TYPE.body);
    name.set_color(ground_ == Ground::ROOM ? Tokens::ON_ROOM : Tokens::PANEL_INK);
    name.set_stretch(1, 0);
    name.set_fit(Fit::FILL, Fit::CENTER);
    if (ground_ == Ground::ROOM)
        name.set_shadow(Tokens::ON_ROOM_SHADOW, {0, 0.5f}, 1.2f, 1.2f);

    // Each handler keeps its own copy of the id, so it does not depend on how long `row` lives.
    const std::string id = row.id;
    Button& state = word(head, "State_" + id);
    state.pressed.connect([this, id] { ambience_.release_mix(id); });
    Button& fixed = word(head, "Pin_" + id);
    fixed.pressed.connect([this, id] { pin(id); });
    auto& slider = make<Slider>("Mix_" + id);
    slider.set_range(0.0, 1.0, 0.05);
    slider.set_min_size({0, SLIDER_HEIGHT});
    // Saving takes longer than a frame: it waits for the finger.
    slider.changed.connect([this, id, &slider](double value) {
        using enum DeviceSettings::Save;
        // Remembers whether this change still has to be saved. One that comes without a finger on
        // the slider is saved at once and clears the mark.
        unsaved_ = slider.held();
        ambience_.set_mix(id, static_cast<float>(value), unsaved_ ? later : now);
    });
    slider.released.connect(this, &SoundMixRows::save);
    layers_.push_back({id, &slider, &state, &fixed});
}

void SoundMixRows::save() {
    // Clearing the mark while reading it keeps a release followed by leaving from saving twice.
    if (std::exchange(unsaved_, false))
        DeviceSettings::shared().save();
}

// Perhaps from under the finger.
void SoundMixRows::leaving() {
    save();
    Column::leaving();
}

Button& SoundMixRows::word(Row& head, const std::string& name) {
    auto& button = head.make<Button>(name);
    button.set_font_size(Tokens::TYPE.secondary);
    button.set_style(StyleBox{.margin = {BEFORE_WORD, 0, 0, 0}});
    button.set_min_size({TOUCH, TOUCH});
    return button;
}

void SoundMixRows::refresh() {
    const bool on_room = ground_ == Ground::ROOM;
    const Color main = on_room ? Tokens::ON_ROOM : Tokens::PANEL_INK;
    const Color second = on_room ? Tokens::ON_ROOM.with_alpha(0.7f) : Tokens::PANEL_INK2;
    for (const AmbienceAudio::MixRow& row : ambience_.mix_summary()) {
        const auto layer = std::ranges::find(layers_, row.id, &Layer::id);
        // A layer that was not in the mix when the rows were built has no widgets here and is
        // passed over.
        if (layer == layers_.end())
            continue;
        if (!layer->slider->held())  // the finger is ahead of what it has set
            layer->slider->show_value(row.value);
        layer->state->set_text(row.state == State::FOLLOW ? "跟着天气" : "回到天气");
        // While the layer follows the weather there is nothing to go back to, so the button only
        // tells the state. Its disabled colour equals the normal one, which keeps it readable as a
        // label.
        layer->state->set_disabled(row.state == State::FOLLOW);
        layer->state->set_text_color(second);
        layer->state->set_text_color(ControlState::DISABLED, second);
        layer->pin->set_text(row.state == State::PINNED ? "已固定" : "固定");
        layer->pin->set_text_color(row.state == State::PINNED ? main : second);
    }
}

// What follows the weather stays at the level that it has now.
void SoundMixRows::pin(const std::string& id) {
    const State state = ambience_.mix_state(id);
    // The current value is written back as if the player had chosen it, before the pin is set.
    // `state` was read earlier, so the toggle below still goes by what the player saw: following
    // or moved becomes pinned, pinned becomes loose.
    if (state == State::FOLLOW)
        ambience_.set_mix(id, ambience_.mix_value(id));
    ambience_.pin_mix(id, state != State::PINNED);
}
