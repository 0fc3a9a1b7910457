/*
 * Runs a guessing game in rounds, driven by step. A pause runs out, a question is picked from what
 * can be seen, and a tap on a thing is judged by its tags; a right answer starts the next pause, a
 * wrong one leaves the question open. An empty tag means that no question is open. After the last
 * round, or when nothing is left to ask, a farewell and one more pause lead to done.
 */
#include "features/play/find_game.h"

#include <algorithm>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_station_resolver.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_anim/crow_thought_bubble.h"
#include "features/household/household.h"
#include "features/touch/world_interactions.h"
#include "platform/device/folders.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"
#include "room/inspection.h"

namespace {

// Tags the crow may name when it is shown the wrong thing.
constexpr std::string_view DESCRIBING[]{"red",    "green", "white", "round",
                                        "square", "long",  "soft",  "shiny"};
constexpr const char* RIGHT[]{"对！", "找到啦！", "就是它！"};
constexpr float FIRST_HINT_S = 10.0f, SECOND_HINT_S = 20.0f;
constexpr float THINKS_S = 6.0f;
constexpr double SHOWS_THE_WAY_S = 3.5;
constexpr float ABOVE_M = 0.03f;

}  // namespace

void FindGame::begin(const Json&) {
    const Json tags = read_data("features/play/find_tags.json");
    // Items map a thing's id to its tags; prompts map a tag to the texts to ask, think and say.
    items_ = tags["items"];
    prompts_ = tags["prompts"];
    if (gameplay.interactions->camera && gameplay.interactions->camera->following())
        gameplay.interactions->camera->exit_follow();
    gameplay.behavior->stop_for_user();
    hub.show_caption("和鸦一起找一找", 2.0f);
}

void FindGame::finish() {
    gameplay.animator->clear_look();
    stop_thinking();
}

void FindGame::stop_thinking() {
    if (CrowThoughtBubble* cloud = gameplay.animator->thought_bubble())
        cloud->hide_now();
}

bool FindGame::has_tag(const std::string& item, std::string_view tag) const {
    return std::ranges::any_of(items_[item].items(),
                               [&](const Json& one) { return one.to_text() == tag; });
}

std::vector<std::string> FindGame::visible_items() const {
    std::vector<std::string> seen;
    const Camera* camera = SpaceWorld::of(*gameplay.world).camera();
    const StationResolver room(*gameplay.world, *gameplay.behavior);
    for (const auto& [id, tags] : items_.entries()) {
        const Inspection::Entry* entry = gameplay.inspection->find_target(id);
        // The middle of its bounds decides, so a thing that is seen only by an edge may not count.
        // It must also not be too far hidden behind others.
        if (entry && entry->node && entry->node->visible_in_tree() && camera &&
            camera->in_view(entry->node->to_global(entry->target.bounds_center)) &&
            room.prop_hidden(id, *entry->node) < StationResolver::PROP_HIDDEN_LIMIT)
            seen.push_back(id);
    }
    return seen;
}

bool FindGame::ask() {
    struct Question {
        std::string tag;
        std::vector<std::string> fits;
    };
    std::vector<Question> questions;
    const std::vector<std::string> seen = visible_items();
    for (const auto& [tag, prompt] : prompts_.entries()) {
        // A tag is asked once in a game, even if other things would fit it later.
        if (std::ranges::find(asked_, tag) != asked_.end())
            continue;
        Question question{tag, {}};
        for (const std::string& item : seen) {
            if (has_tag(item, tag))
                question.fits.push_back(item);
        }
        // A tag that fits nothing in view is left out, so a question has an answer at the moment
        // it is asked.
        if (!question.fits.empty())
            questions.push_back(std::move(question));
    }
    // Nothing has changed yet at this point: the round is not counted, and the caller ends the
    // game.
    if (questions.empty())
        return false;
    const Question& chosen = random_.pick(questions);
    ++round_;
    tag_ = chosen.tag;
    asked_.push_back(tag_);
    answers_ = chosen.fits;
    waiting_s_ = 0.0f;
    hints_ = 0;
    hub.show_caption(prompts_[tag_]["ask"].to_text());
    face_player();
    gameplay.animator->tilt_head(12.0f, 1.2f);
    think();
    return true;
}

// Whoever cannot read sees it too.
void FindGame::think() {
    gameplay.animator->think({prompts_[tag_]["think"].to_text()}, THINKS_S);
}

void FindGame::step(float dt) {
    // While a pause runs, nothing else happens. It starts at 1.2 s, so the first question comes
    // through here as well.
    if (pause_s_ > 0.0f) {
        pause_s_ -= dt;
        if (pause_s_ > 0.0f)
            return;
        // Must be looked at first, since end() sets a pause of its own: when that one runs out the
        // game is over and no question follows.
        if (finishing_)
            done = true;
        else if (round_ >= ROUNDS || !ask())
            end();
        return;
    }
    if (tag_.empty())
        return;
    waiting_s_ += dt;
    // The clock runs on through wrong answers, so the hints come 10 and 20 seconds after the
    // question, once each.
    if ((hints_ == 0 && waiting_s_ > FIRST_HINT_S) || (hints_ == 1 && waiting_s_ > SECOND_HINT_S))
        hint();
}

void FindGame::look_at(const std::string& item) {
    if (const auto* entry = gameplay.inspection->find_target(item); entry && entry->node)
        gameplay.behavior->face_point(entry->node->to_global(entry->target.bounds_center) +
                                      UP * ABOVE_M);
}

void FindGame::hint() {
    if (answers_.empty())
        return;
    think();
    // The first hint is a mere look at one answer; the second turns the whole body to it and says
    // so.
    if (hints_++ == 0) {
        look_at(answers_.front());
        gameplay.animator->eyes_saccade(0.6f);
        return;
    }
    if (const auto* entry = gameplay.inspection->find_target(answers_.front());
        entry && entry->node)
        gameplay.behavior->face_body(entry->node->global_position());
    hub.say("那边～", 1.4f);
    after(SHOWS_THE_WAY_S, [this] {
        // If it was answered meanwhile and no new question is open, the crow is left as it is.
        if (!tag_.empty())
            face_player();
    });
}

void FindGame::face_player() {
    CrowBehavior& crow = *gameplay.behavior;
    // On a seat or on the move it just turns to the viewer.
    if (crow.seated() || crow.is_moving())
        crow.face_viewer(crow.viewer());
    else
        crow.present_to(crow.viewer());
}

bool FindGame::tap(Vec2 point) {
    // The tap is used up here too, but is not judged: between questions there is nothing to
    // answer.
    if (finishing_ || tag_.empty() || pause_s_ > 0.0f)
        return true;
    const std::string item = gameplay.inspection->target_at(point);
    if (item == "crow")
        gameplay.animator->blink();
    else if (!item.empty())
        answer(item);
    return true;
}

void FindGame::answer(const std::string& item) {
    look_at(item);
    if (has_tag(item, tag_)) {  // also what only came into view since
        hub.remember("first_found_" + item);
        stop_thinking();
        hub.show_caption("");
        gameplay.animator->play(random_.chance(0.6f) ? "happy_hop" : "happy_flap");
        hub.say(random_.pick(RIGHT), 1.4f);
        // Closes the question, so neither hints nor taps count until the pause is over.
        tag_.clear();
        pause_s_ = 1.8f;
        return;
    }
    std::vector<std::string> is;
    // Asked for red and shown something green and round, the crow says one of these two at random.
    // With no such tag it says merely that it does not fit.
    for (const std::string_view tag : DESCRIBING) {
        if (tag != tag_ && has_tag(item, tag))
            is.emplace_back(tag);
    }
    gameplay.animator->tilt_head(-14.0f, 1.4f);
    hub.say(is.empty() ? std::string("嗯……不太像。")
                       : "嗯……这个是" + prompts_[random_.pick(is)]["say"].to_text() + "。",
            2.0f);
}

void FindGame::end() {
    finishing_ = true;
    tag_.clear();
    hub.show_caption("");
    gameplay.animator->play("shake");
    // No round counted means that there was nothing in view to ask for from the start.
    hub.say(round_ > 0 ? "好啦！" : "今天先不找了。", 1.8f);
    pause_s_ = 2.4f;
}
