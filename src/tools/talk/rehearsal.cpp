/*
 * Simulates a player's days with the dialogue in steps of half a second, with a scripted sky and
 * speech view around the director. live() lays out days and visits, visit() repeats tick() until
 * its time is up, and tick() moves clock, tree and view before due reactions and idle moments get
 * their turn. The director's signals come back through waiting_, on_request() and heard_in_, while
 * say() gathers the texts that unheard() later holds against the content. Nearly everything is
 * drawn from one seeded generator; director_ and view_ exist from the first start_app() on.
 */
#include "tools/talk/rehearsal.h"

#include <cmath>
#include <cstdio>

#include "features/dialogue/placeholders.h"
#include "features/dialogue/profile_ops.h"
#include "platform/base/text.h"
#include "platform/device/clock.h"
#include "sky/outside_weather.h"
#include "sky/sky_clock.h"

using dialogue::Step;

namespace {

// chance() scales its rates by this step, so a different step keeps the same number of events per
// minute.
constexpr double FRAME_S = 0.5;
constexpr double DAY_S = 86400.0;

// Pools that other features ask for on their own occasions.
constexpr const char* SEASONS[] = {"winter", "spring", "summer", "autumn"};
constexpr const char* OBJECTS[] = {"lamp", "cup", "tin", "peanut"};
constexpr const char* SUBJECTS[] = {"toy", "music", "window"};

// A text as a pattern: what the player's words fill may be anything.
std::string pattern_of(const std::string& text) {
    std::string pattern;
    std::size_t done = 0;
    for (auto found = dialogue::next_placeholder(text); found;
         found = dialogue::next_placeholder(text, found->end)) {
        // The text before the placeholder is kept and the placeholder itself becomes a star: "Hi
        // ", a placeholder and "!" give "Hi *" here, and the return adds "!".
        pattern += text.substr(done, found->begin - done) + "*";
        done = found->end;
    }
    return pattern + text.substr(done);
}

}  // namespace

// Stands in the tree as the outside weather. tick() sets the phase and change_weather() what
// falls; the rest stays at neutral values, and there is no lightning to hand out.
class Rehearsal::Sky final : public Node, public OutsideWeather {
public:
    std::string weather_preset() const override { return preset_of(phase, falls); }
    Weather weather() const override { return falls; }
    DayPhase time_of_day() const override { return phase; }
    Vec3 weather_mix() const override { return {}; }
    float heavy_rain() const override { return 0.0f; }
    float night_amount() const override { return 0.0f; }
    Lightning* lightning() override { return nullptr; }

    Weather falls = Weather::CLEAR_SKY;
    DayPhase phase = DayPhase::DAY;
};

// Reads at its own pace and answers as it likes.
class Rehearsal::View final : public dialogue::SpeechView {
public:
    explicit View(Rehearsal& owner) : owner_(owner) {}

    // What the player will do next is one closure in next_ with its countdown in next_s_. Each
    // show method that expects an answer overwrites both, so no more than one answer is ever due.
    void show_line(const Line& line) override {
        showing_ = true;
        owner_.say(line.ambient ? "·" : "鸦", line.text);
        // Copied out of the line, because the closure runs long after this call. A line with a
        // time of its own ends by auto_elapsed when that is over; one without is tapped away after
        // a second.
        const double auto_s = line.auto_s;
        next_s_ = auto_s > 0.0 ? auto_s : 1.0;
        next_ = [this, auto_s] { auto_s > 0.0 ? auto_elapsed.emit() : continue_requested.emit(); };
    }
    void show_choice(const std::vector<Step::Option>& options, bool) override {
        next_s_ = 20.0;
        // A closable choice is closed one time in ten, after the 20 seconds set above. Otherwise
        // the option is picked at once and sent after 2 seconds.
        if (closable_ && owner_.random_.chance(0.1f)) {
            next_ = [this] { close_requested.emit(); };
            return;
        }
        // A copy, since the closure must not depend on the caller's list.
        const Step::Option chosen = owner_.random_.pick(options);
        next_s_ = 2.0;
        next_ = [this, chosen] {
            owner_.say("    你", chosen.text);
            option_chosen.emit(chosen.id);
        };
    }
    void show_input(const Step& step) override {
        // Without a skip text there is no way around writing; with one, about three in ten skip.
        const bool writes = step.skip.empty() || owner_.random_.chance(0.7f);
        const std::string word = step.field == "crow_name"     ? "小豆"
                                 : step.field == "player_name" ? "阿文"
                                 : step.field == "favorite"    ? "面条"
                                                               : "土豆";
        next_s_ = 4.0;
        next_ = [this, writes, word, skip = step.skip] {
            owner_.say("    你", writes ? "［" + word + "］" : skip);
            writes ? input_submitted.emit(word) : input_skipped.emit();
        };
    }
    void show_input_error(const std::string& message) override { owner_.say("!", message); }
    void hide_bubble(bool) override {
        showing_ = false;
        // A pending answer goes with the bubble, or it would be sent to a talk that no longer
        // shows anything.
        next_ = {};
    }
    void set_closable(bool on) override { closable_ = on; }
    void set_hint_text(const std::string&) override {}
    bool is_showing() const override { return showing_; }

    void tick(double dt) {
        // next_ is emptied before the closure is called, because the answer may bring up the next
        // step at once and fill next_ again. Clearing it afterwards would throw that new answer
        // away.
        if (next_ && (next_s_ -= dt) <= 0.0)
            std::exchange(next_, {})();
    }

private:
    Rehearsal& owner_;
    bool showing_ = false, closable_ = false;
    double next_s_ = 0.0;
    std::function<void()> next_;
};

Rehearsal::Rehearsal(const Plan& plan) : plan_(plan), random_(plan.seed) {
    Clock::start({.by_frames = true});
    session_ = &tree_.root().make<dialogue::TrialSession>("GameSession");
    sky_ = &tree_.root().make<Sky>("OutsideVista");
    // Takes the session's starting time as 16:00, so midnight lies 57600 seconds before it. Every
    // later time of the session is midnight_ plus day_s_.
    midnight_ = session_->now - 16 * 3600;
    day_ = first_day_ = random_.whole(0, 360);  // the seasons must all have their turn
}

// As the app does on every start.
void Rehearsal::start_app() {
    // The old director leaves the tree before view_ is replaced below, since it was given a
    // reference to the old view.
    if (director_)
        tree_.root().take(*director_);
    // Neither a wait nor a focus session outlives the app.
    waiting_.clear();
    mode_.clear();
    view_ = std::make_unique<View>(*this);
    auto director = std::make_unique<DialogueDirector>(
        [this](DialogueDirector&) -> dialogue::SpeechView& { return *view_; });
    // Ownership moves into the tree a few lines below, so only the plain pointer stays here.
    director_ = director.get();
    // arrive() is called by hand as the last step instead, when all signals are connected and
    // nothing that is said can be missed.
    director->auto_arrive = false;
    director->initiative_override = plan_.initiative;
    director->can_remark = [this] { return mode_.empty(); };
    director->objects = Json::object({{"lamp", "on"}});
    tree_.root().add(std::move(director));
    // The runner's draws follow from the plan's seed too, so a life can be repeated.
    director_->runner->random = Random(random_.bits());
    director_->waiting_for.connect([this](const std::string& event) {
        waiting_ = event;
        // tick() hands the event to react() once day_s_ has come this far, 2 to 8 seconds on.
        react_at_ = day_s_ + random_.range(2.0f, 8.0f);
    });
    director_->request_made.connect([this](const std::string& id) { on_request(id); });
    director_->topic_started.connect([this](const std::string& id) { say("—", id); });
    // Nodes are kept besides the texts, so that unheard() can tell a line met in its own topic
    // from the same words said elsewhere.
    director_->runner->presented.connect(
        [this](const Step& step) { heard_in_[step.topic].insert(step.node); });
    director_->arrive();
}

// Defined here because the unique_ptr can only destroy a View where that class is complete.
Rehearsal::~Rehearsal() = default;

bool Rehearsal::chance(double per_minute) {
    // A rate becomes the chance of a single step: 0.3 per minute is 0.3 * 0.5 / 60 = 0.0025, which
    // comes true about once in 3.3 minutes.
    return random_.chance(static_cast<float>(per_minute * FRAME_S / 60.0));
}

void Rehearsal::say(const std::string& who, const std::string& text) {
    // Kept whether or not the diary is printed, since unheard() depends on it.
    heard_.insert(text);
    if (plan_.print)
        std::printf("%s  %s\n", who.c_str(), replace_all(text, "\n", " / ").c_str());
}

void Rehearsal::live(int days) {
    // A missed day still moves day_ and midnight_ on, because continue runs the loop's own steps.
    for (int i = 0; i < days; ++i, ++day_, midnight_ += static_cast<std::int64_t>(DAY_S)) {
        if (!plan_.every_day && day_ > first_day_ && random_.chance(0.15f))
            continue;
        harvested_ = called_ = false;
        change_weather();
        std::vector<double> hours = {random_.range(7.0f, 12.0f), random_.range(17.0f, 21.5f)};
        // The first day has both visits; about half of the later ones lose the morning.
        if (day_ > first_day_ && random_.chance(0.5f))
            hours.erase(hours.begin());
        // From the fourth day on there is sometimes a late visit as well, at 23:12.
        if (day_ > first_day_ + 2 && random_.chance(0.1f))
            hours.push_back(23.2);
        for (const double hour : hours) {
            day_s_ = hour * 3600.0;
            // A length in the plan wins. Otherwise one visit in ten lasts 110 minutes and the
            // others 15 to 75.
            visit(plan_.visit_min > 0.0  ? plan_.visit_min
                  : random_.chance(0.1f) ? 110.0
                                         : random_.range(15.0f, 75.0f));
        }
    }
}

void Rehearsal::visit(double length_min) {
    if (plan_.print)
        std::printf("\n## day %d, %02d:%02d, %s\n", day_ - first_day_,
                    static_cast<int>(day_s_ / 3600), static_cast<int>(day_s_ / 60) % 60,
                    sky_->weather_preset().c_str());
    // Set before start_app(), so that the arrival falls at the hour of this visit and not at the
    // end of the last one.
    session_->now = midnight_ + static_cast<std::int64_t>(day_s_);
    // The first visit and one after a cut-off need a new start. Otherwise one visit in five wakes
    // the paused director instead.
    if (!director_ || cut_off_ || random_.chance(0.8f))
        start_app();
    else
        director_->set_paused(false);
    if (random_.chance(0.2f))
        buy_something();
    for (const double end = day_s_ + length_min * 60.0; day_s_ < end;)
        tick();
    // A focus session that outlasts the visit ends here, so that the talk it sets off still gets
    // the extra time below.
    if (!mode_.empty())
        end_focus();
    // Now and then the battery dies in the middle of a talk.
    cut_off_ = random_.chance(0.3f);
    // A running talk may take three more hours. If it is still busy then, its topic and node go
    // into stuck; a cut-off visit is exempt, as its talk is meant to break off.
    const double patience = day_s_ + 3.0 * 3600.0;
    while (director_->is_busy() && !cut_off_ && day_s_ < patience)
        tick();
    if (director_->is_busy() && !cut_off_)
        stuck.insert(director_->current_topic() + "/" + director_->runner->current["id"].to_text());
    // No farewell and no pause: the next visit sees cut_off_ and starts the app anew.
    if (cut_off_)
        return;
    if (!director_->is_busy() && director_->story_day() > 0 && random_.chance(0.3f))
        director_->play_moment("leave");
    director_->set_paused(true);
}

void Rehearsal::tick() {
    day_s_ += FRAME_S;
    session_->now = midnight_ + static_cast<std::int64_t>(day_s_);
    Clock::advance(FRAME_S);
    // A late visit can run past midnight while midnight_ stays, so day_s_ may exceed a day. 87000
    // seconds wrap to 600, which is minute 10 of the day.
    sky_->phase = SkyClock::phase_at(std::fmod(day_s_, DAY_S) / 60.0);
    tree_.frame(FRAME_S);
    view_->tick(FRAME_S);
    // waiting_ is emptied before the call, because the reaction may move the talk on to its next
    // wait, which fills it again.
    if (!waiting_.empty() && day_s_ >= react_at_)
        react(std::exchange(waiting_, {}));
    // This also carries out a companion_end request, which merely sets focus_until_ to the
    // present.
    if (!mode_.empty() && day_s_ >= focus_until_)
        end_focus();
    if (!director_->is_busy() && !view_->is_showing())
        idle_moment();
}

void Rehearsal::idle_moment() {
    // A focus session shuts out all the pastimes further down.
    if (!mode_.empty()) {
        if (chance(0.05))
            director_->play_bark("companion_tap");
        if (chance(0.03)) {
            director_->objects.set("companion", mode_);
            const double passed = day_s_ - focus_since_;
            // From 45 minutes on it is "long", from 10 on "mid": 1500 seconds give "mid". Both
            // objects are set before the topic starts, so that it finds them up to date.
            director_->objects.set("companion_time", passed >= 2700  ? "long"
                                                     : passed >= 600 ? "mid"
                                                                     : "short");
            director_->start_topic("companion_check");
        }
        return;
    }
    // Each pastime draws for itself and nothing returns in between, so several may fall into one
    // step.
    if (chance(0.3))
        touch_something();
    if (chance(0.5))
        answer_mark();
    if (chance(0.05) && director_->story_day() > 0)
        director_->start_topic("chat_hub");
    // At most one harvest a day; live() clears the flag each morning.
    if (!harvested_ && director_->story_day() > 1 && chance(0.05))
        harvest();
    if (director_->story_day() > 6 && chance(0.03))
        drink_tea();
    if (director_->story_day() > 1 && chance(0.01))
        director_->note_event("stone_formed_seen");
    if (director_->story_day() > 0 && chance(0.02))
        director_->open_chat();
    if (chance(0.01))
        change_weather();
}

void Rehearsal::touch_something() {
    switch (random_.whole(0, 4)) {
        case 0:
            return director_->on_touch();
        case 1: {
            const std::string object = random_.pick(OBJECTS);
            // Touching the lamp switches it. The new state is set before on_object() is told, and
            // only switching on is reported as an event.
            if (object == "lamp") {
                const bool on = director_->objects["lamp"].to_text() == "on";
                director_->objects.set("lamp", on ? "off" : "on");
                if (!on)
                    director_->report_scene_event("lamp_on");
            }
            return director_->on_object(object);
        }
        case 2:
            director_->remark(random_.pick(SUBJECTS));
            return;
        case 3:
            if (random_.chance(0.05f) && director_->story_day() > 1)
                director_->play_bark("name_changed");
            return;
        default:
            if (random_.chance(0.1f) && director_->story_day() > 2)
                director_->start_topic("s_clap_" + std::to_string(random_.whole(1, 3)));
    }
}

void Rehearsal::answer_mark() {
    // A waiting tap scene goes before a pending hook; with neither, the tap does nothing.
    if (!director_->tap_scene.empty())
        director_->try_tap_scene();
    else if (director_->has_pending_hook())
        director_->open_chat(true);
}

void Rehearsal::react(const std::string& event) {
    // Only a wait with a timeout may be ignored. Without one, nothing here would release the talk
    // again.
    const bool may_pass = director_->runner->current["timeout_s"].to_real() > 0.0;
    if (may_pass && random_.chance(0.15f))
        return;
    if (event == "petted") {
        director_->on_touch();
    } else if (event == "box_opened" || event == "plant_harvested") {
        director_->note_event(event);
    } else {
        // Noted before the event is reported, so that the fact is there when the talk goes on.
        if (event == "tea_done")
            director_->note_event("tea_learned");
        director_->report_scene_event(event);
    }
}

void Rehearsal::on_request(const std::string& id) {
    say("→", id);
    // The prefix "companion_" has 10 characters, so "companion_study" leaves "study". The peanut's
    // answer is deferred, because this runs inside the director's own signal.
    if (id == "companion_study" || id == "companion_relax")
        focus(id.substr(10));
    else if (id == "companion_end")
        focus_until_ = day_s_;
    else if (id == "find_hid_peanut")
        director_->defer([this] { director_->peanut_found(random_.chance(0.8f)); });
    else if (id == "tea_time")
        tea_due_ = true;
}

void Rehearsal::focus(const std::string& mode) {
    mode_ = mode;
    focus_since_ = day_s_;
    // Run to its end, a session of 5 minutes stays below the 600 seconds that end_focus() asks
    // for, 15 and 25 pass them, and 50 minutes, 3000 seconds, also pass its 2700.
    constexpr double LENGTHS_MIN[] = {5.0, 15.0, 25.0, 50.0};
    focus_until_ = day_s_ + 60.0 * random_.pick(LENGTHS_MIN);
    // Deferred for the same reason as the peanut: focus() is called from within request_made.
    director_->defer([this] { director_->play_bark("companion_enter_" + mode_); });
}

void Rehearsal::end_focus() {
    const double passed = day_s_ - focus_since_;
    // Cleared before anything is said, so that can_remark already allows remarks again.
    mode_.clear();
    if (passed >= 2700.0)
        director_->runner->commit_ops({dialogue::change("today", {{"id", "focus_long"}})});
    const Json& rest = director_->content->config["rest_breathe"];
    // The scene is only laid ready in tap_scene, for answer_mark() to play later. It needs a long
    // enough session, breathing not yet learned, few enough visits and the initiative's consent.
    if (passed >= rest["min_elapsed_s"].to_real(600.0) &&
        !session_->view("events").contains("breath_learned") &&
        director_->records()["visits"].to_real() <= rest["max_visits"].to_real(3.0) &&
        director_->initiative_allows("rest_breathe"))
        director_->tap_scene = rest["scene"].to_text();
    // Which of the two topics comes is left to chance; it does not depend on whether the session
    // ran its full length.
    if (passed >= 600.0)
        director_->start_topic(random_.chance(0.6f) ? "focus_done" : "focus_early");
    else if (random_.chance(0.3f))
        director_->play_bark("companion_segment_done");
}

void Rehearsal::harvest() {
    harvested_ = true;
    director_->note_event("plant_harvested");
    const int tier = random_.whole(0, 3);
    director_->start_topic(tier == 0 ? "harvest_cheer" : "s_harvest_plus_" + std::to_string(tier));
}

void Rehearsal::drink_tea() {
    Json inventory = session_->section("inventory");
    // The first call just gets the teapot; tea itself has to wait for a later one.
    if (!inventory.contains("teapot_01")) {
        inventory.set("teapot_01", Json::object({{"owned", true}}));
        session_->put("inventory", inventory);
        return;
    }
    // Due after a tea_time request or after the last branch below. Reading it also clears it, so
    // one tea is not answered twice.
    if (std::exchange(tea_due_, false)) {
        const char* POOLS[] = {"tea_given", "tea_after"};
        if (random_.chance(0.5f))
            director_->play_bark(random_.pick(POOLS));
        else
            director_->start_topic("s_tea_done");
    } else if (!called_ && director_->can_initiate(true)) {
        // The crow's own call comes no more than once a day, as live() resets the flag.
        called_ = true;
        director_->note_initiative(true);
        director_->runner->commit_ops({dialogue::change(
            "activity_raise",
            {{"id", "tea_call"}, {"topic", "act_tea_call"}, {"at", session_->now}, {"date", ""}})});
        director_->play_bark("tea_call");
    } else if (random_.chance(0.3f)) {
        tea_due_ = true;
        // Day 200 gives 200 / 90 = 2, summer; day 360 wraps round to winter.
        const std::string season = SEASONS[(day_ / 90) % 4];
        director_->play_bark(random_.chance(0.5f) ? "tea_user_start" : "tea_new_season_" + season);
    }
}

// Whatever the crow has not seen yet now stands in the room, or on its head.
void Rehearsal::buy_something() {
    const Json& seen = session_->view("dialogue")["seen_topics"];
    for (const Json& id : director_->content->config["on_placed"].items()) {
        if (seen.contains(id.to_text()))
            continue;
        Json layout = session_->section("layout"), inventory = session_->section("inventory");
        // The topic's own conditions serve as the shopping list: what must be placed, owned or
        // worn is made so, and other conditions are passed over.
        for (const Json& need : director_->content->topics[id.to_text()]["when"]["all"].items()) {
            if (need.contains("placed"))
                layout.edit("items").set(
                    need["placed"].to_text(),
                    Json::object(
                        {{"surface_id", "desk"}, {"uv", Json::array({0.5, 0.5})}, {"turns", 0}}));
            if (need.contains("owns"))
                inventory.set(need["owns"].to_text(), Json::object({{"owned", true}}));
            if (need.contains("worn"))
                inventory.set(need["worn"].to_text(),
                              Json::object({{"owned", true}, {"worn", true}}));
        }
        session_->put("inventory", inventory);
        session_->put("layout", layout);
        // One unseen topic is enough for a visit.
        return;
    }
}

void Rehearsal::change_weather() {
    // The same quarters of 90 days as in drink_tea(), so days 0 to 89 and 360 to 449 are winter.
    const bool winter = (day_ / 90) % 4 == 0;
    const float draw = random_.unit();
    // A single draw decides: two in ten bring snow or rain, one in ten clouds, the rest a clear
    // sky.
    sky_->falls = draw < 0.2f   ? (winter ? Weather::SNOW : Weather::RAIN)
                  : draw < 0.3f ? Weather::OVERCAST
                                : Weather::CLEAR_SKY;
}

std::vector<std::string> Rehearsal::unheard() const {
    std::vector<std::string> lines;
    // What was heard has its placeholders filled in, so it is compared with the pattern of the
    // text and not with the text itself.
    const auto heard = [&](const Json& text) {
        const std::string pattern = pattern_of(text["zh"].to_text());
        return std::ranges::any_of(
            heard_, [&](const std::string& one) { return matches_pattern(one, pattern); });
    };
    // A line whose node was not met counts as unheard even if its words fell elsewhere. Variants
    // are judged one by one.
    const auto look_at = [&](const std::string& place, const Json& line, bool met) {
        if (!line.contains("variants")) {
            if (!met || !heard(line["text"]))
                lines.push_back(place + "  " + line["text"]["zh"].to_text());
            return;
        }
        for (const Json& variant : line["variants"].items()) {
            if (!met || !heard(variant["text"]))
                lines.push_back(place + "  " + variant["text"]["zh"].to_text());
        }
    };
    for (const auto& [id, topic] : director_->content->topics.entries()) {
        const auto nodes = heard_in_.find(id);
        for (const Json& node : topic["nodes"].items()) {
            if (node["type"].to_text() != "say")
                continue;
            // For these topics heard_in_ is not decisive; the words alone count, wherever they
            // were said.
            const bool murmured =
                id.starts_with("s_hook_") || id.starts_with("s_later_") || id == "s_tea_first_hook";
            const bool met = murmured || (nodes != heard_in_.end() &&
                                          nodes->second.contains(node["id"].to_text()));
            look_at(id + "/" + node["id"].to_text(), node, met);
        }
    }
    // heard_in_ is kept for topics only, so in pools the words decide.
    for (const auto& [id, pool] : director_->content->pools.entries()) {
        for (const Json& line : pool["lines"].items())
            look_at(id + "/" + line["id"].to_text(), line, true);
    }
    return lines;
}
