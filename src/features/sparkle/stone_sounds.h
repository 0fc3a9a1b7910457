#pragma once

// The sounds of drops and stones, in the group `stone_audio`.
class StoneSounds {
public:
    virtual ~StoneSounds() = default;
    virtual void on_received(int drops) = 0;  // drops reach the counter
    virtual void on_condense() = 0;           // a stone forms from them
    virtual void on_full() = 0;               // it is ready to be spent

    // The ritual in which a stone is made: it begins, is cut short, comes to its bell.
    virtual void on_stone_start() = 0;
    virtual void on_stone_skip() = 0;
    virtual void on_stone_bell() = 0;

    virtual void on_magic(float gain) = 0;  // something appears or vanishes
    virtual void on_focus_start() = 0;
    virtual void on_focus_end() = 0;
};
