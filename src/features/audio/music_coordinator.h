#pragma once

#include <string>
#include <string_view>

#include "features/audio/music_sources.h"
#include "features/dialogue/spoken_words.h"
#include "platform/tree/node.h"

// Lets one source of music sound at a time, lowers the record while the crow speaks and tells the
// ambience how far to step back behind it.
class MusicCoordinator final : public Node {
public:
    using Node::Node;

    void bind(Node& gameplay);
    void register_record(RecordMusic* source);

    // Takes the music for "record", "carousel" or "companion"; other names are ignored.
    void request(std::string_view source);
    void release(std::string_view source);
    // The record makes way: it runs down and is heard doing so, and only then falls silent.
    void retire_record();
    // For the music box, which takes the music by itself: the record and the companion make way.
    void retire_others();

    // Who owns the music: a source's name, "music_box" or nothing. The music box writes it itself.
    std::string selected;
    [[nodiscard]] RecordMusic* record() const { return record_.get(); }

    void process(double dt) override;

private:
    Ref<Node> gameplay_;
    Ref<RecordMusic> record_;
    Ref<CompanionMusic> companion_;
    Ref<SpokenWords> words_;
    Ref<DuckedSound> ambience_;
    float record_gain_ = 1.0f;
    bool listening_ = false;
    double remark_left_s_ = 0.0;
    bool record_retires_ = false;
};
