/*
 * Finds the sound for an animation clip, a clip event or a stage word in fixed tables, and reads
 * the text of a spoken line to tell how it should be voiced. The lookups share no changing state
 * and may come in any order; a miss gives null or an empty view. What they return leads into the
 * tables, so nobody has to free it. A sound id takes two steps: word_of() turns it into a stage
 * word, and of_word() finds that word's group and gain.
 */
#include "features/audio/crow_sounds.h"

#include <algorithm>
#include <string>

#include "platform/base/text.h"

namespace crow_sounds {
namespace {

// A clip is compared whole, so dodge_L and dodge_R each need a row. What a row leaves out takes
// the default from OfClip: pet_belly has a loop but neither voice nor body, while cushion_settle
// names all three.
constexpr OfClip CLIPS[] = {
    {.clip = "idle_message", .voice = "greet"},
    {.clip = "surprised", .voice = "greet"},
    {.clip = "look_around", .voice = "greet", .chance = 0.25f},
    {.clip = "wake", .voice = "greet"},
    {.clip = "foot_lift_L", .voice = "greet", .chance = 0.4f},
    {.clip = "foot_lift_R", .voice = "greet", .chance = 0.4f},
    {.clip = "dizzy_spin", .voice = "greet"},
    {.clip = "one_leg_wobble", .voice = "greet", .chance = 0.8f},

    {.clip = "happy_hop", .voice = "happy", .chance = 0.8f},
    {.clip = "happy_flap", .voice = "happy", .chance = 0.8f},
    {.clip = "dance", .voice = "happy", .chance = 0.5f},
    {.clip = "chest_puff", .voice = "happy", .chance = 0.5f},

    {.clip = "pet_react", .voice = "talk_small", .loop = "purr_loop"},
    {.clip = "pet_lean", .voice = "talk_small", .chance = 0.6f, .loop = "purr_loop"},
    {.clip = "pet_bliss", .voice = "talk_small", .loop = "purr_loop"},
    {.clip = "pet_bliss_paddle", .voice = "talk_small", .loop = "purr_loop"},
    {.clip = "pet_chin", .voice = "talk_small", .chance = 0.6f, .loop = "purr_loop"},
    {.clip = "pet_ask", .voice = "talk_small"},
    {.clip = "pet_belly_flop", .loop = "purr_loop"},
    {.clip = "pet_belly", .loop = "purr_loop"},
    {.clip = "cheek_rub", .voice = "talk_small"},
    {.clip = "tap_head_duck", .voice = "talk_small", .chance = 0.5f},
    {.clip = "lazy_lie", .voice = "talk_small", .loop = "purr_loop"},
    {.clip = "cushion_settle",
     .voice = "talk_small",
     .chance = 0.6f,
     .body = "cushion_puff",
     .loop = "purr_slow_loop"},
    {.clip = "sleep_enter", .voice = "talk_small"},

    {.clip = "pickup_start", .voice = "pickup"},

    {.clip = "dodge_L", .voice = "startle", .chance = 0.8f},
    {.clip = "dodge_R", .voice = "startle", .chance = 0.8f},
    {.clip = "chest_push", .voice = "startle", .chance = 0.6f},
    {.clip = "tail_startle", .voice = "startle"},
    {.clip = "wing_flail", .voice = "startle", .body = "flap"},
    {.clip = "plop_sit", .voice = "startle", .chance = 0.8f},
    {.clip = "fake_out_catch", .voice = "startle", .chance = 0.8f},
    {.clip = "sneeze", .voice = "startle", .chance = 0.9f},

    {.clip = "tap_head_shake", .voice = "chatter", .chance = 0.4f},
    {.clip = "beak_smack", .voice = "chatter", .chance = 0.7f},
    {.clip = "flatten_pop", .voice = "chatter"},
    {.clip = "annoyed", .voice = "chatter", .chance = 0.6f},
    {.clip = "tail_flick", .voice = "chatter", .chance = 0.4f},
    {.clip = "bite_hold", .voice = "chatter", .chance = 0.8f},
    {.clip = "ruffled", .voice = "chatter", .chance = 0.6f, .body = "shake"},

    {.clip = "shake", .body = "shake"},
    {.clip = "placed_wobble", .body = "shake"},
    {.clip = "back_shiver", .body = "shake"},
    {.clip = "preen", .body = "preen"},
    {.clip = "glide", .body = "glide"},
    {.clip = "wing_flick_L", .body = "flap"},
    {.clip = "wing_flick_R", .body = "flap"},
    {.clip = "stalk_crouch", .body = "rustle", .gain = 0.2f},
    {.clip = "stalk_wiggle", .body = "rustle", .gain = 0.3f},
    {.clip = "stalk_rise", .body = "hop", .gain = 0.7f},

    {.clip = "sleeping", .loop = "sleep_loop"},
    {.clip = "cushion_sleep", .loop = "sleep_loop"},
    {.clip = "cushion_belly_sleep", .loop = "sleep_loop"},
    {.clip = "sleep_stir", .loop = "sleep_loop"},
    {.clip = "sleep_mumble", .loop = "sleep_loop"},
    {.clip = "sleep_peek", .loop = "sleep_loop"},
};

// Order matters: the first row whose event and clip both fit wins, so a row without a clip, which
// fits every clip, stands after the narrower ones of its event. A foot_down in placed_wobble gives
// step at 0.5, in an unlisted clip step at 0.9. The event tap has no such general row, so outside
// its two clips it finds nothing.
constexpr OfEvent EVENTS[] = {
    {.event = "foot_down.L", .group = "step", .gain = 0.9f},
    {.event = "foot_down.R", .group = "step", .gain = 0.9f},
    {.event = "foot_down", .clip = "*stomp*", .group = "stomp", .gain = 0.9f},
    {.event = "foot_down", .clip = "*paddle*", .group = "step", .gain = 0.22f},
    {.event = "foot_down", .clip = "placed_wobble", .group = "step", .gain = 0.5f},
    {.event = "foot_down", .clip = "*shuffle*", .group = "step", .gain = 0.5f},
    {.event = "foot_down", .clip = "*slide*", .group = "step", .gain = 0.5f},
    {.event = "foot_down", .clip = "*scoot*", .group = "step", .gain = 0.5f},
    {.event = "foot_down", .group = "step", .gain = 0.9f},
    {.event = "peck", .group = "peck", .gain = 0.6f},
    {.event = "peck_hit", .group = "peck"},
    {.event = "tap2", .group = "peck", .gain = 0.5f},
    {.event = "tap", .clip = "count", .group = "peanut_set"},
    {.event = "tap", .clip = "book_summon", .group = "peck", .gain = 0.5f},
    {.event = "thud", .group = "land"},
    {.event = "land", .group = "land", .gain = 0.8f},
    {.event = "touchdown", .clip = "placed_land", .group = "plop", .gain = 2.0f},
    {.event = "touchdown", .clip = "*carried*", .group = "plop", .gain = 2.0f},
    {.event = "touchdown", .clip = "*drop*", .group = "plop", .gain = 2.0f},
    {.event = "touchdown", .group = "hop"},
    {.event = "flop", .group = "plop", .gain = 1.2f},
    {.event = "catch", .group = "flap", .gain = 0.8f},
    {.event = "feather", .group = "flap", .gain = 0.8f},
    {.event = "cover", .group = "flap", .gain = 0.8f},
    {.event = "wing_flap", .clip = "flying", .group = "flap", .gain = 0.5f},
    {.event = "wing_flap", .clip = "glide", .group = "flap", .gain = 0.5f},
    {.event = "wing_flap", .group = "flap", .gain = 0.9f},
    {.event = "peek", .group = "rustle", .gain = 0.2f},
    {.event = "rustle", .group = "rustle", .gain = 0.9f},
    {.event = "rub", .group = "rub", .gain = 0.9f},
    {.event = "stomp", .group = "stomp", .gain = 0.9f},
    {.event = "puff_out", .group = "cushion_puff"},
    {.event = "puff_settle", .group = "cushion_puff", .gain = 0.45f},
    {.event = "book_close", .group = "book_close", .gain = 0.9f},
    {.event = "page_grab", .group = "page_flip", .gain = 0.8f},
    {.event = "page_drop", .group = "page_land", .gain = 0.8f},
};

using Kind = OfWord::Kind;
// A row without a kind is BODY. Words are compared exactly: 汪—嘎 needs that very dash, and a word
// still in its outer brackets, such as （拍翅膀）, finds no row.
constexpr OfWord WORDS[] = {
    {.word = "汪", .kind = Kind::VOICE, .group = "wang"},
    {.word = "汪看", .kind = Kind::VOICE, .group = "wanglook"},
    {.word = "汪（要你看）", .kind = Kind::VOICE, .group = "wanglook"},
    {.word = "嘎", .kind = Kind::VOICE, .group = "wang"},
    {.word = "汪—嘎", .kind = Kind::VOICE, .group = "wang"},
    {.word = "大叫", .kind = Kind::VOICE, .group = "wangbig"},

    {.word = "蹭", .group = "rub", .gain = 0.8f},
    {.word = "窸窸窣窣", .group = "rustle", .gain = 0.9f},
    {.word = "从包里掏", .group = "rustle", .gain = 0.9f},
    {.word = "翻翅膀下面找", .group = "rustle", .gain = 0.9f},
    {.word = "毯子", .group = "rustle", .gain = 0.45f},
    {.word = "埋进毯子", .group = "rustle", .gain = 0.45f},
    {.word = "掉眼泪", .group = "tear", .gain = 0.9f},
    {.word = "叼起花生", .group = "peck", .gain = 0.6f},
    {.word = "数出来", .group = "peanut_set"},
    {.word = "点中眼睛", .group = "eyes_found"},
    {.word = "跺脚", .group = "stomp", .gain = 0.9f},
    {.word = "抖毛", .group = "shake"},
    {.word = "鼓起来", .group = "cushion_puff"},
    {.word = "跳跳", .group = "hop"},
    {.word = "原地小跳", .group = "hop"},
    {.word = "轻轻跳一下", .group = "hop", .gain = 0.7f},
    {.word = "拍翅膀", .group = "flap", .gain = 0.9f},

    {.word = "眼泪一滴一滴", .kind = Kind::TEARS, .group = "tear"},
    {.word = "嗒嗒嗒", .kind = Kind::STEPS, .group = "step"},
    {.word = "呼噜", .kind = Kind::LOOP, .group = "purr_loop"},
    {.word = "呼噜慢", .kind = Kind::LOOP, .group = "purr_slow_loop"},
};

struct Request {
    std::string_view sound_id, word;
};
// Leads to words rather than groups, so kind and gain are kept in WORDS alone: blanket gives 毯子,
// which is rustle at 0.45. Each word here must also have a row there, or of_word() finds nothing
// for it.
constexpr Request REQUESTS[] = {
    {"wang", "汪"},          {"wang_ask", "汪看"},        {"ga_startle", "嘎"},
    {"ga_happy", "大叫"},    {"wang_ga", "汪—嘎"},        {"purr", "呼噜"},
    {"purr_slow", "呼噜慢"}, {"peanut_set", "数出来"},    {"eyes_found", "点中眼睛"},
    {"blanket", "毯子"},     {"peanut_pick", "叼起花生"},
};

// Searches from the top by the member that key points to and returns the row itself, or null; of
// two rows with the same key, only the upper would be found.
template <typename Row, std::size_t SIZE, typename Key>
const Row* row_of(const Row (&rows)[SIZE], Key Row::* key, std::string_view value) {
    const auto* found = std::ranges::find(rows, value, key);
    return found != std::end(rows) ? found : nullptr;
}

// Steps past each find by the length of the word, so finds don't overlap. The word must not be
// empty, or the search would find the same place for ever.
int count(std::string_view text, std::string_view word) {
    int found = 0;
    for (std::size_t at = text.find(word); at != std::string_view::npos;
         at = text.find(word, at + word.size()))
        ++found;
    return found;
}

// A line without its signs.
std::string spoken(std::string_view text) {
    // A copy, because the callers still need the signs in their own text to see a question or a
    // leading pause. Brackets and quotation marks are not removed and count as speech.
    std::string rest(text);
    for (const std::string_view sign :
         {"？", "?", "！", "!", ".", "。", "…", "—", "~", "～", " ", "　", "，", ",", "\n"})
        rest = replace_all(std::move(rest), sign, "");
    return rest;
}
// Only the very last character counts: 汪？！ is no question, and the callers trim first because a
// trailing space would hide the mark.
bool asks(std::string_view text) {
    return text.ends_with("？") || text.ends_with("?");
}

}  // namespace

const OfClip* of_clip(std::string_view clip) {
    return row_of(CLIPS, &OfClip::clip, clip);
}

const OfEvent* of_event(std::string_view clip, std::string_view event) {
    const auto* found = std::ranges::find_if(EVENTS, [&](const OfEvent& row) {
        return row.event == event && matches_pattern(clip, row.clip);
    });
    return found != std::end(EVENTS) ? found : nullptr;
}

const OfWord* of_word(std::string_view word) {
    return row_of(WORDS, &OfWord::word, word);
}

std::string_view word_of(std::string_view sound_id) {
    const Request* found = row_of(REQUESTS, &Request::sound_id, sound_id);
    return found ? found->word : std::string_view();
}

// A call line has nothing left once signs, 汪 and 嘎 are gone. So 汪汪？ gives 2 calls that ask, in the
// learnt voice; 嘎！ gives 1 in its own; 汪，你好 leaves 你好 and comes back with 0 calls.
CallLine read_call(std::string_view text) {
    text = trim(text);
    // The larger count, not the sum: 汪嘎 is one call, 汪嘎嘎 two.
    const int barks = count(text, "汪"), calls = std::max(barks, count(text, "嘎"));
    const std::string rest = replace_all(replace_all(spoken(text), "汪", ""), "嘎", "");
    // A line of signs alone leaves no rest either, so the count has to be tested too.
    if (calls == 0 || !rest.empty())
        return {};
    return {calls, asks(text), barks == 0};
}

// The cases are tried from the top: a question wins over a leading ……, and both win over length.
// So ……好 is talk_shy although it has one syllable, and ……好？ is talk_ask.
std::string_view murmur_of(std::string_view text) {
    constexpr std::size_t FEW = 2, MANY = 7;
    text = trim(text);
    // Counts characters, not bytes, once the signs are gone: 你好！ has 2 and is short, 3 to 6 are
    // normal, 7 or more long.
    const std::size_t syllables = code_point_count(spoken(text));
    return asks(text)               ? "talk_ask"
           : text.starts_with("……") ? "talk_shy"
           : syllables <= FEW       ? "talk_short"
           : syllables >= MANY      ? "talk_long"
                                    : "talk_normal";
}

bool makes_drowsy(std::string_view clip) {
    // Order doesn't matter here, since any fit will do. Stars cover a family, such as sleep_enter
    // and cushion_sleep; wake fits that clip alone.
    constexpr std::string_view DROWSY[] = {"*sleep*", "*yawn*",   "wake",
                                           "curl_up", "lazy_lie", "eyes_rest"};
    return std::ranges::any_of(
        DROWSY, [clip](std::string_view pattern) { return matches_pattern(clip, pattern); });
}

}  // namespace crow_sounds
