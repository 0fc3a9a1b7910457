/*
 * Stores the names and the greeting that the player types, and decides how the crow answers
 * petting. Typed text is first cut to its bare line, and an empty result ends the save with false.
 * Otherwise a section of the session is read, one key is set and the section is committed, so its
 * other entries stay.
 */
#include "core/setting.h"
#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/gameplay/gameplay.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "platform/base/random.h"
#include "platform/base/text.h"

namespace {

constexpr Setting<bool> PET_NOTES{"pet", "notes", false};

// What a player writes on one line, without the blanks around it; nothing when it cannot be kept.
std::string one_line(std::string_view typed, std::size_t most) {
    const std::string_view text = trim(typed);
    // Text that is too long is refused, not shortened: with a limit of 8, nine code points give an
    // empty string. Counting code points makes a Chinese character count as one, not as its three
    // UTF-8 bytes.
    const bool fits = code_point_count(text) <= most && text.find_first_of("\r\n") == text.npos;
    return fits ? std::string(text) : std::string();
}

bool save_name(GameSession& session, std::string_view key, std::string_view typed) {
    constexpr std::size_t LONGEST_NAME = 8;
    const std::string name = one_line(typed, LONGEST_NAME);
    if (name.empty())
        return false;
    Json identity = session.section("identity");
    identity.set(key, name);
    return session.commit_sections({{"identity", identity}});
}

}  // namespace

bool Gameplay::update_player_name(std::string_view name) {
    return save_name(*session, "player_name", name);
}

bool Gameplay::update_identity(std::string_view name) {
    return save_name(*session, "crow_name", name);
}

bool Gameplay::teach_greeting(std::string_view typed) {
    constexpr std::size_t LONGEST_GREETING = 24;
    const std::string text = one_line(typed, LONGEST_GREETING);
    if (text.empty())
        return false;
    Json memories = session->section("memories");
    // There is one greeting under this key, so a new one replaces the last.
    memories.set("greeting", Json::object({{"text", text},
                                           {"lang", "zh"},
                                           {"source_topic", "greeting_editor"},
                                           {"at", session->clock.now_unix()},
                                           {"active", true}}));
    return session->commit_sections({{"memories", memories}});
}

void Gameplay::pet() {
    const auto note = [this](const char* words) {
        if (PET_NOTES.get())
            ui->toast(words);
        // The result tells the caller whether a note was shown, so that it can answer in another
        // way.
        return PET_NOTES.get();
    };
    ui->close_panel();
    if (behavior->is_sleeping() || behavior->is_waking()) {
        behavior->wake();
        note("等它醒来，再摸摸吧。");
    } else if (behavior->is_moving() || !behavior->prepare_for_dialogue()) {
        // With notes off, a head tilt to a random side takes the place of the words.
        if (!note("等它站稳，再摸摸吧。"))
            animator->tilt_head(Random().chance(0.5f) ? 7.0f : -7.0f, 0.45f);
    } else {
        // Only this branch records the pet; waking or waiting does not count.
        director->on_touch();
        behavior->react_to_pet();
        interactions->record_pet();
    }
}
