// Checks the crow's talk and plays it in the terminal. docs/dialogue.md explains its use.

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "features/dialogue/dialogue_content.h"
#include "features/dialogue/talk_world.h"
#include "features/dialogue/topic_walker.h"
#include "platform/base/text.h"
#include "platform/device/files.h"
#include "tools/talk/rehearsal.h"
#include "tools/talk/terminal.h"

namespace {

constexpr const char* USAGE =
    "talk                 lists topics and pools\n"
    "talk --check         checks every file and walks every way through every topic\n"
    "talk --live=DAYS     lives with the crow for so many days and lists what was never said\n"
    "  --diary            prints all that is said instead\n"
    "  --visit=MINUTES    comes for no longer\n"
    "  --lives=N          so many players, who answer differently\n"
    "  --initiative=MODE  \"full\" or \"minimal\"\n"
    "talk ID...           plays topics, or shows a pool, and saves nothing\n"
    "  --save=FILE        plays on this profile and saves into it\n"
    "  --auto=N           answers by itself; another number, other answers\n"
    "  --weather=Rain  --hour=23  --content=FOLDER\n";

constexpr int WORLDS_PER_TOPIC = 64;

int check(const dialogue::Content& content) {
    int errors = 0;
    // The reports come from loading the content, before any topic is walked.
    for (const auto& [file, report] : content.reports) {
        for (const std::string& error : report.errors)
            std::printf("error    %s  %s\n", file.c_str(), error.c_str());
        for (const std::string& warning : report.warnings)
            std::printf("warning  %s  %s\n", file.c_str(), warning.c_str());
        // Warnings are printed but not counted, so they alone do not fail the check.
        errors += static_cast<int>(report.errors.size());
    }
    // One walker serves all topics and gathers problems and talks over every walk, so its results
    // are read only after the loop.
    dialogue::TopicWalker walker(content);
    for (const auto& [id, topic] : content.topics.entries()) {
        // Each topic gets a new world, so that nothing carries over from the one before.
        dialogue::TalkWorld wordy;
        wordy.teach_long_words();
        walker.walk(id, wordy);
        walker.walk_everywhere(id, WORLDS_PER_TOPIC);
    }
    for (const std::string& problem : walker.problems)
        std::printf("error    %s\n", problem.c_str());
    for (const std::string& line : walker.unheard())
        std::printf("unheard  %s\n", line.c_str());
    errors += static_cast<int>(walker.problems.size());
    std::printf("%zu topics, %zu pools, %d talks, %d errors\n", content.topics.size(),
                content.pools.size(), walker.talks, errors);
    // The exit code is for scripts: unheard lines and warnings leave it at 0, a single error makes
    // it 1.
    return errors == 0 ? 0 : 1;
}

// Several players, because one life never hears the answers to what it did not say.
int live(const Arguments& given, int days) {
    const auto number = [&](const char* name) {
        // A missing option, a word that is no number, zero and negative numbers all become 1, so
        // at least one life is played.
        return std::max(1, std::atoi(given.value(name).value_or("1").c_str()));
    };
    Rehearsal::Plan plan;
    // A diary also turns off missed days, so it shows every day in a row.
    plan.print = plan.every_day = given.has("--diary");
    // Without the option this is 0, which leaves the length of each visit to chance.
    plan.visit_min = std::atof(given.value("--visit").value_or("0").c_str());
    plan.initiative = given.value("--initiative").value_or("");
    std::vector<std::string> unheard;
    bool ended = true;
    for (int life = 0; life < number("--lives"); ++life) {
        // With --auto=5 and three lives the seeds come from "5", "6" and "7". The same options
        // therefore give the same lives again.
        plan.seed = text_seed(std::to_string(number("--auto") + life));
        Rehearsal rehearsal(plan);
        rehearsal.live(days);
        for (const std::string& place : rehearsal.stuck)
            std::printf("error    no end at %s\n", place.c_str());
        // One life with a talk that does not end fails the whole run, but the remaining lives are
        // still played.
        ended = ended && rehearsal.stuck.empty();
        const std::vector<std::string> lines = rehearsal.unheard();
        // The first life supplies the list that later ones can only shorten; begun empty, it would
        // stay empty.
        if (life == 0)
            unheard = lines;
        // Keeps what no life has heard. If the first leaves A and B unheard and the second B and
        // C, only B remains.
        std::erase_if(unheard, [&](const std::string& line) {
            return std::ranges::find(lines, line) == lines.end();
        });
    }
    // The exit code below is the same with a diary; just the list is left out.
    if (!plan.print) {
        for (const std::string& line : unheard)
            std::printf("unheard  %s\n", line.c_str());
        std::printf("%zu lines unheard after %d days\n", unheard.size(), days);
    }
    return ended ? 0 : 1;
}

void list(const dialogue::Content& content) {
    for (const auto& [id, topic] : content.topics.entries())
        std::printf("%-20s %s\n", id.c_str(), topic["intent"].to_text().c_str());
    for (const auto& [id, pool] : content.pools.entries())
        std::printf("%-20s %zu short lines\n", id.c_str(), pool["lines"].size());
}

int play(dialogue::Content& content, const Arguments& given, const std::vector<std::string>& ids) {
    // Both sessions are declared before the terminal, which keeps working on the one it is given
    // and so must be destroyed first.
    dialogue::TrialSession trial;
    GameSession own;
    // Only with a file is the player's own session initialized and played on; otherwise the
    // terminal gets the trial one.
    const auto file = given.value("--save");
    if (file)
        own.initialize(*file);

    Terminal terminal(content, file ? own : trial);
    dialogue::TalkWorld world;
    world.weather = given.value("--weather").value_or("Sunny");
    if (const auto hour = given.value("--hour"))
        world.set_hour(std::atoi(hour->c_str()));
    world.enter(trial, terminal.runner);
    // Without this the terminal asks at the keyboard.
    if (const auto seed = given.value("--auto"))
        terminal.answer_with(text_seed(*seed));

    // The ids are played in their order, and a pool goes before a topic of the same name. The
    // first one that cannot be played ends the run, after those before it have been shown.
    for (const std::string& id : ids) {
        if (content.pools.contains(id)) {
            terminal.play_pool(id);
        } else if (!terminal.play(id, false)) {
            std::printf("no topic and no pool is called %s\n", id.c_str());
            return 2;
        }
    }
    return 0;
}

}  // namespace

int main(int count, char** words) {
    Arguments given;
    const std::string problem = read_arguments({words + 1, words + count}, given);
    std::vector<std::string> ids;
    // Words with two dashes are options and were read above; the others name topics or pools.
    for (const std::string& word : given.user) {
        if (!word.starts_with("--"))
            ids.push_back(word);
    }
    // Asking for help returns 2 as well, like a mistake in the arguments.
    if (!problem.empty() || given.has("--help")) {
        std::printf("%s\n%s", problem.c_str(), USAGE);
        return 2;
    }
    set_arguments(given);

    dialogue::Content content(given.value("--content").value_or(dialogue::Content::default_root()));
    content.load_all();
    // --check goes before --live, and both go before ids, which are then ignored.
    if (given.has("--check"))
        return check(content);
    if (const auto days = given.value("--live"))
        return live(given, std::atoi(days->c_str()));
    if (ids.empty()) {
        list(content);
        return 0;
    }
    return play(content, given, ids);
}
