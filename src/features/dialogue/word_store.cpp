/*
 * Lists the taught words of a profile and changes or removes single ones by their address.
 * entries() reads the names, the simple keys, the groups and the words in that order and gives
 * each a ref. edit() and remove() split such a ref again, and place_of() finds the record in their
 * own snapshot of the session. commit() then hands over the changed sections with the revision
 * which that snapshot had.
 */
#include "features/dialogue/word_store.h"

#include <algorithm>
#include <array>

#include "core/game_session.h"
#include "platform/base/text.h"

namespace dialogue {

namespace {

constexpr std::array<std::string_view, 3> SIMPLE = {"greeting", "nickname", "farewell"};

struct Group {
    std::string_view memory, kind;
};
// Pairs a key under memories with the prefix of its refs: "object:lamp" lies in object_names under
// lamp.
constexpr std::array<Group, 2> GROUPS = {{{"object_names", "object"}, {"favorites", "favorite"}}};

WordStore::Entry entry_of(const Json& record, std::string ref, std::string kind, std::string label,
                          std::string_view used = "used") {
    return {std::move(ref),
            std::move(kind),
            std::move(label),
            record["text"].to_text(),
            record[used].to_int(),
            record["at"].to_int(),
            record["active"].to_bool(true)};
}

struct Ref {
    std::string kind, id;
};

// Splits at the first colon, so an id may hold colons itself. "word:w17_0" gives word and w17_0;
// "greeting" has no colon and gives an empty id.
Ref read_ref(std::string_view ref) {
    const std::size_t colon = ref.find(':');
    if (colon == std::string_view::npos)
        return {std::string(ref), {}};
    return {std::string(ref.substr(0, colon)), std::string(ref.substr(colon + 1))};
}

// The object in `memories` that holds the entry, with the key it has there; null when missing.
struct Place {
    Json* parent = nullptr;
    std::string key;
};

// A simple key sits in memories itself, the others one level down in their group. A ref of kind
// "name" matches neither and gets an empty place, which is why remove() turns names down. The
// parent points into the caller's copy and must not outlive it.
Place place_of(Json& memories, const Ref& ref) {
    std::string group;
    if (ref.kind == "word")
        group = "words";
    for (const Group& known : GROUPS) {
        if (ref.kind == known.kind)
            group = known.memory;
    }
    if (std::ranges::find(SIMPLE, ref.kind) != SIMPLE.end())
        return memories[ref.kind].is_object() ? Place{&memories, ref.kind} : Place{};
    if (group.empty() || !memories[group].contains(ref.id))
        return {};
    return {&memories.edit(group), ref.id};
}

bool commit(GameSession& session, const Json& state, std::initializer_list<const char*> sections) {
    Json changes = Json::object();
    for (const char* section : sections)
        changes.set(section, state[section]);
    return session.commit_sections(changes, state["revision"].to_int());
}

}  // namespace

std::vector<WordStore::Entry> WordStore::entries(const Json& state) {
    std::vector<Entry> all;
    const auto name = [&](const char* field, const char* ref, const char* label) {
        const std::string& text = state["identity"][field].to_text();
        if (!trim(text).empty())
            all.push_back({ref, "name", label, text});
    };
    name("player_name", "name:player", "你的名字");
    name("crow_name", "name:crow", "它的名字");

    const Json& memories = state["memories"];
    for (const std::string_view view : SIMPLE) {
        const std::string key(view);
        if (!memories[key]["text"].to_text().empty())
            all.push_back(entry_of(memories[key], key, key, key));
    }
    for (const Group& group : GROUPS) {
        const std::string kind(group.kind);
        for (const auto& [slot, record] : memories[group.memory].entries())
            all.push_back(entry_of(record, kind + ":" + slot, kind, slot));
    }
    for (const auto& [id, word] : memories["words"].entries()) {
        // A word without "by" counts as the player's. Other words are not listed, so they take no
        // room under the limit either.
        if (word["by"].to_text("user") != "user")
            continue;
        const std::string& kind = word["kind"].to_text();
        all.push_back(entry_of(word, "word:" + id, "word", kind.empty() ? "word" : kind, "uses"));
    }
    return all;
}

int WordStore::count(const Json& state) {
    return static_cast<int>(entries(state).size());
}

int WordStore::limit(const Json& config) {
    return static_cast<int>(config["max_user_words"].to_int(DEFAULT_MAX));
}

// Names and simple keys count too: two names, a greeting and five words make 8, which is full
// under DEFAULT_MAX.
bool WordStore::is_full(const Json& state, const Json& config) {
    return count(state) >= limit(config);
}

bool WordStore::has(const Json& state, std::string_view ref) {
    return std::ranges::any_of(entries(state),
                               [&](const Entry& entry) { return entry.ref == ref; });
}

bool WordStore::edit(GameSession& session, std::string_view ref, std::string_view text) {
    const std::string words(trim_typed(text));
    if (words.empty())
        return false;
    Json state = session.snapshot();
    const Ref about = read_ref(ref);
    if (about.kind == "name") {
        const char* field = about.id == "player" ? "player_name" : "crow_name";
        // A name that is still empty cannot be given here, only one that exists can be changed.
        if (state["identity"][field].to_text().empty())
            return false;
        state.edit("identity").set(field, words);
    } else {
        const Place place = place_of(state.edit("memories"), about);
        if (!place.parent)
            return false;
        // Just the text is replaced, so the entry keeps its count, its time and its active flag.
        place.parent->edit(place.key).set("text", words);
    }
    return commit(session, state, {"identity", "memories"});
}

bool WordStore::remove(GameSession& session, std::string_view ref) {
    Json state = session.snapshot();
    const Place place = place_of(state.edit("memories"), read_ref(ref));
    if (!place.parent)
        return false;
    place.parent->erase(place.key);
    return commit(session, state, {"memories"});
}

}  // namespace dialogue
