// Opens the real room with a profile in which one value after the other is another: of a wrong
// kind, negative, huge, very long. The room has to open, be played in and save, and keep what else
// was there.
//
//     odd_profiles [PROFILE.json] [only=memories] [every=1] [from=0] [seconds=8]
//
// Meant for BUILD=sanitize. It takes hours for a profile of many days; `every` tries fewer.

#include <fcntl.h>

#include "core/game_session.h"
#include "core/privacy_consent.h"
#include "features/crow/crow_behavior.h"
#include "features/ui/world_ui.h"
#include "platform/device/folders.h"
#include "room/inspection.h"
#include "save/killed.h"
#include "support/film.h"
#include "support/played_room.h"
#include "support/profiles.h"

namespace {

using Way = std::vector<std::string>;  // keys and numbers, from the profile inwards

// Holds a whole profile and not just the changed value, so each case can be visited without the
// others.
struct Case {
    std::string name;
    Json profile;
};

// The label on the left ends the case name, as in "wallet.peanuts = huge". The huge one is 2^53 -
// 1, the last of the whole numbers that a double still holds without gaps.
const std::vector<std::pair<const char*, Json>> ODD{
    {"null", nullptr},
    {"true", true},
    {"-1", -1},
    {"half", 0.5},
    {"huge", 9007199254740991},
    {"vast", 1e300},
    {"no text", ""},
    {"long text", std::string(1900, 'x')},
    {"list", Json::array({nullptr, -1, "x"})},
    {"object", Json::object({{"at", nullptr}, {"x", -1}, {"", ""}})}};

// Of many alike only the first and the last are tried.
void find_places(const Json& value, const Way& at, std::vector<Way>& places) {
    // Up to 24 entries are all tried. Of 30, only those at 0, 1, 28 and 29 are, since i + 2 >= 30
    // holds from 28 on.
    constexpr std::size_t MANY = 24;
    // The profile as a whole is no place, so it is never replaced outright. A section or list is
    // added before what lies in it, and so is tried both whole and in parts.
    if (!at.empty())
        places.push_back(at);
    std::size_t i = 0;
    const auto go_on = [&](const std::string& key, const Json& inner) {
        const bool tried = value.size() <= MANY || i < 2 || i + 2 >= value.size();
        // Skipped entries count as well, because for a list i is also the key: without this the
        // last ones would get wrong numbers.
        ++i;
        Way next = at;
        next.push_back(key);
        if (tried)
            find_places(inner, next, places);
    };
    for (const auto& [key, inner] : value.entries())
        go_on(key, inner);
    for (const Json& inner : value.items())
        go_on(std::to_string(i), inner);
}

// Takes the profile by value, so the good one stays as it is for the next case. For the way
// {"wallet", "peanuts"} depth 0 enters the wallet, depth 1 the peanuts, and at depth 2 the way is
// used up and `other` comes back to be put there.
Json with(Json value, const Way& at, const Json& other, std::size_t depth = 0) {
    if (depth == at.size())
        return other;
    // Ways keep list positions as text, so a step has to become a number again where the value is
    // a list.
    Json& inner = value.is_array() ? value.edit(std::stoul(at[depth])) : value.edit(at[depth]);
    inner = with(inner, at, other, depth + 1);
    return value;
}

// `only` is compared with the start of the dotted name: "memories" takes that section and whatever
// lies below it, and an empty text takes everything. The unchanged profile comes first whatever
// `only` says; if that one fails, the odd values are not to blame.
std::vector<Case> cases_of(const Json& good, const std::string& only) {
    std::vector<Way> places;
    find_places(good, {}, places);
    std::vector<Case> cases{{"as it was", good}};
    for (const Way& at : places) {
        const std::string name = join(at, ".");
        // A value for which Schema::validate returns anything makes no case; what is tried are the
        // odd values that get past that check.
        for (const auto& [what, value] : ODD)
            if (Json odd = with(good, at, value);
                name.starts_with(only) && Schema::validate(odd).empty())
                cases.push_back({name + " = " + what, std::move(odd)});
    }
    return cases;
}

// Built once, before the first fork. Each case then works on the child's own copy of the opened
// room, so what one visit does to it in memory does not reach the next.
class Visitor : PlayedRoom {
public:
    Visitor(std::int64_t now, double seconds)
        : PlayedRoom({.switches = {"--portrait"},
                      .screen = {390, 844},
                      .frame_s = 1.0 / 30,
                      .start_unix = now}),
          seconds_(seconds) {
        PrivacyConsent::accept();
    }

    // False when something went wrong, which it prints.
    bool visit(const Json& profile) {
        if (!Files().replace(gameplay->session->storage->path, profile.dump(2)))
            return complain("no place for a profile");
        // The profile was put in the place of the session's own file, and is now read as after a
        // kill. Any status but "loaded" counts as a failure, even if the room has opened.
        open_again(End::KILLED);
        if (gameplay->session->load_status != "loaded")
            return complain("not opened: " + gameplay->session->last_error);
        play();
        if (!gameplay->session->commit_sections({}))
            return complain("not saved: " + gameplay->session->last_error);
        // The second opening comes nine hours later, 32400 seconds, and the comparison follows
        // after more play. So an entry also counts as lost if it goes in closing, loading or the
        // time between.
        open_again(End::CLOSED, 9 * 3600.0);
        run(seconds_);
        return keeps(profile, gameplay->session->snapshot());
    }

private:
    // Checks nothing itself. It leads through pages, a touch, close-ups and a companion's stay so
    // that the code that reads the odd value gets to run; a crash or the checks in visit() then
    // tell.
    void play() {
        run(3);
        for (const char* page :
             {"activities", "focus", "shop", "collection", "record", "settings"}) {
            gameplay->ui->open_panel(page);
            run(0.4);
            gameplay->ui->close_panel();
            run(0.2);
        }
        tap(on_screen(gameplay->behavior->position() + UP * 0.1f));
        run(seconds_);
        for (const char* thing : {"peanut", "cork_board_01", "tin_box_01"}) {
            gameplay->open_closeup(thing);
            run(1.5);
            gameplay->inspection->return_to_room();
            run(0.5);
        }
        gameplay->companion_from_star("study");
        run(seconds_);
        gameplay->end_companion();
        run(3);
    }
    // Compares only which ids are there, not their values, as playing may change those. New ids
    // are no loss.
    static bool keeps(const Json& before, const Json& after) {
        bool all = true;
        for (const auto& [section, key] :
             {std::pair("inventory", ""), std::pair("events", ""), std::pair("layout", "items"),
              std::pair("collection", "photos"), std::pair("collection", "entries"),
              std::pair("dialogue", "seen_topics")}) {
            // An empty key means that the section itself holds the ids; otherwise they lie one
            // level deeper, as in layout.items.
            const Json &then = *key ? before[section][key] : before[section],
                       &now = *key ? after[section][key] : after[section];
            // Goes on after the first loss, so that every one is printed: complain() returns
            // false, and &= keeps that.
            for (const auto& [id, value] : then.entries())
                all &= now.contains(id) || complain(std::string("lost ") + section + "." + id);
        }
        return all;
    }
    static bool complain(const std::string& what) {
        std::printf("%s\n", what.c_str());
        return false;
    }

    const double seconds_;
};

}  // namespace

int main(int count, char** words) {
    const FilmWords given(count, words);
    std::string text;
    Json good = full_profile();
    if (!given.names.empty()) {
        if (!Files().read(given.names[0], text))
            return std::fprintf(stderr, "There is no %s\n", given.names[0].c_str()), 2;
        good = Json::parse(text).value;
    }
    good = Schema::normalize(std::move(good));
    Arguments own = arguments();
    // Has to be set before the Visitor is built, so that the room opens in the temporary folder.
    own.user_dir = temporary_folder("mossglade_odd");
    set_arguments(own);
    const std::vector<Case> cases = cases_of(good, given.text("only", ""));
    std::printf("%zu profiles\n", cases.size());

    constexpr std::int64_t NINE_HOURS_S = 9 * 3600;
    // The room's clock starts nine hours after the last session: an end at 1000000 gives 1032400.
    // Without a known end it starts at 0.
    const std::int64_t left_at = good["metadata"]["last_session_end_at"].to_int();
    Visitor player(left_at > 0 ? left_at + NINE_HOURS_S : 0,
                   static_cast<double>(given.number("seconds", 8)));
    const std::string said = join_path(own.user_dir, "said");
    const auto step = static_cast<std::size_t>(given.number("every", 1));
    int wrong = 0;
    // With from=3 and every=10 the cases 3, 13, 23 and so on are visited. A failure is printed
    // with the same number, so `from` can begin at it.
    for (auto i = static_cast<std::size_t>(given.number("from", 0)); i < cases.size(); i += step) {
        // The child inherits what is still in the buffer of stdout and would write it a second
        // time.
        std::fflush(stdout);
        const pid_t process = ::fork();
        if (process == 0) {
            // What the child prints goes into one file that each case empties first; the parent
            // shows it only after a failure. The alarm ends a visit that hangs after 600 seconds,
            // which then counts as wrong too.
            const int out = ::open(said.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0644);
            ::dup2(out, STDOUT_FILENO);
            ::dup2(out, STDERR_FILENO);
            ::alarm(600);
            const bool fine = player.visit(cases[i].profile);
            // _exit() does not flush, so the complaints would be lost. It also leaves out the
            // destructors of what the child shares with its parent.
            std::fflush(stdout);
            ::_exit(fine ? 0 : 1);
        }
        int how = 0;
        ::waitpid(process, &how, 0);
        // Zero means an exit with status 0. A complaint, a crash and the alarm all give something
        // else.
        if (how == 0)
            continue;
        ++wrong;
        Files().read(said, text);
        // Shows the last 1500 bytes at most: 5000 are cut at 3500, while 200 start at 0, as min()
        // keeps the difference from going below zero.
        std::printf("%zu %s:\n%s\n", i, cases[i].name.c_str(),
                    text.substr(text.size() - std::min<std::size_t>(text.size(), 1500)).c_str());
    }
    std::printf("%d of them went wrong\n", wrong);
    Files().remove_all(own.user_dir);
    // An exit status has only eight bits, so 256 failures would look like none.
    return std::min(wrong, 100);
}
