/*
 * Plays topics through the runner on the console, with answers typed by a person or drawn by
 * chance. The runner's signals leave the current step in step_ and the outcome in result_; play()
 * loops until the runner is no longer active, and answer() passes each step to the method for its
 * kind. Those methods have to move the runner on or abort it, or the loop would put the same step
 * again. Questions with numbered answers go through pick().
 */
#include "tools/talk/terminal.h"

#include <cstdio>
#include <cstdlib>
#include <iostream>

#include "core/game_session.h"
#include "platform/base/text.h"

using dialogue::Result;
using dialogue::Step;

namespace {

// Lies outside the indices from 0 that pick() returns, so it cannot be taken for an answer.
constexpr int LEAVE = -1;

bool read_line(std::string& line) {
    // Prompts end without a line break and could otherwise stay in the buffer while the program
    // already waits for input.
    std::fflush(stdout);
    return static_cast<bool>(std::getline(std::cin, line));
}

std::string in_brackets(std::initializer_list<const std::string*> notes) {
    std::string all;
    for (const std::string* note : notes) {
        // Empty notes leave no stray comma: "sad", "" and "hop" give "  (sad, hop)", and nothing
        // but empty ones gives no brackets at all.
        if (!note->empty())
            all += (all.empty() ? "" : ", ") + *note;
    }
    return all.empty() ? "" : "  (" + all + ")";
}

}  // namespace

Terminal::Terminal(dialogue::Content& content, GameSession& session)
    : runner(content, session), content_(content) {
    runner.fallback_langs = content.fallback_chain();
    runner.presented.connect([this](const Step& step) { step_ = step; });
    runner.finished.connect([this](const Result& result) { result_ = result; });
    runner.storage_problem.connect(
        [](const std::string& problem) { std::printf("! not saved: %s\n", problem.c_str()); });
}

bool Terminal::play(const std::string& topic_id, bool trial) {
    std::string next = topic_id;
    // A topic may name its successor, so this goes on until a result has none. False can therefore
    // also mean that a later topic did not start.
    while (!next.empty()) {
        runner.trial_next = trial;
        if (!runner.start(next))
            return false;
        std::printf("\n— %s —\n", next.c_str());
        while (runner.active)
            answer(step_);
        for (const std::string& request : result_.requests)
            std::printf("→ %s\n", request.c_str());
        if (result_.status == Result::Status::SAVE_FAILED)
            std::printf("! the end was not saved\n");
        next = result_.next_topic;
    }
    return true;
}

void Terminal::play_pool(const std::string& pool_id) {
    const dialogue::Context facts = runner.context();
    for (const Json& line : content_.pools[pool_id]["lines"].items()) {
        // Closed lines are printed too; the dot marks those whose conditions hold now.
        const bool open = dialogue::Conditions::evaluate(line["when"], facts);
        std::printf("%s %s\n", open ? "·" : " ", runner.line_text(line, facts).c_str());
    }
}

// The step is a reference to step_, which the next presented signal overwrites, so it must not be
// read once the runner has moved on.
void Terminal::answer(const Step& step) {
    if (step.kind == Step::Kind::SAY) {
        show(step);
        std::string ignored;
        // Whatever is typed moves on; only the end of the input aborts.
        if (!automatic_ && !read_line(ignored))
            return runner.abort();
        runner.advance();
    } else if (step.kind == Step::Kind::CHOICE) {
        choose(step);
    } else if (step.kind == Step::Kind::INPUT) {
        write(step);
    } else {
        wait(step);
    }
}

void Terminal::show(const Step& step) {
    const std::string tone = step.tone == "say" ? "" : step.tone;
    std::string layers;
    for (const std::string& layer : step.also)
        layers += layer;
    // A person's own Enter ends the line, so a line break is added only when nobody types.
    std::printf("鸦  %s%s%s", step.text.c_str(),
                in_brackets({&tone, &step.style, &step.action, &layers, &step.cue}).c_str(),
                automatic_ ? "\n" : "");
}

int Terminal::pick(int answers, const char* prompt) {
    if (automatic_) {
        const int chosen = automatic_->whole(0, answers - 1);
        return chosen;
    }
    std::string line;
    for (;;) {
        std::printf("%s", prompt);
        if (!read_line(line) || line == "q")
            return LEAVE;
        // People count from 1 and the code from 0. With three answers, "3" returns 2, while "4" or
        // a word, which reads as 0, asks again.
        const int number = std::atoi(line.c_str());
        if (number >= 1 && number <= answers)
            return number - 1;
    }
}

void Terminal::choose(const Step& step) {
    const int options = static_cast<int>(step.options.size());
    if (!automatic_) {
        for (int i = 0; i < options; ++i)
            std::printf("    %d %s\n", i + 1, step.options[i].text.c_str());
        if (step.ignorable)
            std::printf("    %d （不回答）\n", options + 1);
    }
    // An ignorable choice has one more answer after its options: with three options, index 3 means
    // no reply.
    const int chosen = pick(options + step.ignorable, "? ");
    if (chosen == LEAVE)
        return runner.abort();
    if (automatic_)
        std::printf("        你  %s\n",
                    chosen < options ? step.options[chosen].text.c_str() : "（不回答）");
    if (chosen < options)
        runner.choose(step.options[chosen].id);
    else
        runner.ignore_choice();
}

void Terminal::write(const Step& step) {
    if (!step.skip.empty()) {
        if (!automatic_)
            std::printf("    1 %s\n    2 %s\n", step.type.c_str(), step.skip.c_str());
        const int chosen = pick(2, "? ");
        // Index 0 goes on to the writing below; skipping and leaving both end here.
        if (chosen != 0) {
            if (automatic_)
                std::printf("        你  %s\n", step.skip.c_str());
            return chosen == LEAVE ? runner.abort() : runner.skip_input();
        }
    }
    std::string text = step.field == "crow_name"     ? "小豆"
                       : step.field == "player_name" ? "阿文"
                                                     : "土豆";
    if (!automatic_) {
        std::printf("    [%s, %d] ", step.placeholder.c_str(), step.max_len);
        if (!read_line(text))
            return runner.abort();
    } else {
        std::printf("        你  ［%s］\n", text.c_str());
    }
    // An empty problem means the text was accepted. Otherwise the reason is shown, and play() asks
    // again if the step is still open.
    if (const std::string problem = runner.submit_input(text); !problem.empty())
        std::printf("! %s\n", problem.c_str());
}

void Terminal::wait(const Step& step) {
    const bool may_pass = step.timeout_s > 0.0;
    if (!automatic_) {
        std::printf("    1 [%s]\n", step.event.c_str());
        if (may_pass)
            std::printf("    2 (%g s pass)\n", step.timeout_s);
    }
    // There are two answers only if the wait has a timeout, so index 1 cannot come up without one.
    const int chosen = pick(1 + may_pass, "… ");
    if (automatic_)
        std::printf("        （%s%s）\n", step.event.c_str(), chosen == 1 ? "：没有" : "");
    if (chosen == LEAVE)
        runner.abort();
    else if (chosen == 1)
        runner.timeout_wait();
    else
        runner.notify_event(step.event);
}
