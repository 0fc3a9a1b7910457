/*
 * Builds a developers' page with three parts: base clips to play directly, daily acts of the crow,
 * and the companion modes. Buttons of the last two go through offer(), which runs an Act when
 * pressed and shows its Outcome through tell(); clip buttons call play(), which tells for itself.
 * Toys, nest and running activity are looked up at the press, as they can be missing. The rows of
 * toys and stations are made empty by build_life() and build_modes(), and refill() fills them
 * whenever a part is shown.
 */
#include "lookdev/crow_move_panel.h"

#include <algorithm>
#include <array>
#include <map>

#include "features/companionship/companion_session.h"
#include "features/companionship/nest_keeper.h"
#include "features/companionship/study_activity.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_talk.h"
#include "features/crow/crow_touch.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/play/play_toy.h"
#include "features/play/play_toys.h"
#include "features/play/toy_watcher.h"
#include "features/touch/world_interactions.h"
#include "platform/base/random.h"
#include "platform/base/text.h"
#include "platform/canvas/button.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"
#include "room/inspection.h"
#include "ui/dev_tools.h"

namespace {

constexpr std::string_view OTHERS = "其他";
constexpr const char* STILL = "idle_still";
constexpr Color DONE{0.45f, 0.85f, 0.5f}, REFUSED{0.95f, 0.5f, 0.42f};
constexpr float LOOP_HOLD_S = 30.0f;  // nothing else moves the crow meanwhile
constexpr std::array<std::string_view, 10> TALK{
    "talk_bob", "talk_nod",   "talk_tilt",  "talk_excited", "talk_wiggle",
    "talk_shy", "talk_proud", "talk_think", "talk_soft",    "talk_shift"};

std::unique_ptr<WrapRow> row_of_buttons() {
    auto row = std::make_unique<WrapRow>();
    row->set_gaps({6.0f, 6.0f});
    return row;
}

}  // namespace

std::span<const CrowMovePanel::Group> CrowMovePanel::groups() {
    // The order of the groups counts, since the first fitting beginning wins: "find_glance" stands
    // before the plain "find" of a later group, and "dance_swing" before "dance". Behind them, the
    // narrow ones would never be reached. The list is static so that the returned span stays
    // valid.
    static const std::vector<Group> GROUPS{
        {"哭", {"cry"}},
        {"把戏·舞", {"trick_", "dance_swing"}},
        {"藏花生", {"find_glance", "find_cheer"}},
        {"花花茶", {"tea_serve", "tea_sip", "tea_sigh", "tea_wait"}},
        {"一起喝茶",
         {"tea_want", "bag_take", "tea_flower", "tea_proud", "tea_cups", "tea_cup_", "tea_pot_"}},
        {"台词动作", {"proud_wait", "offer",       "peer_close", "nuzzle", "call_out", "spin",
                      "bounce",     "glance_back", "step_back",  "yawn",   "lie_down", "lie_idle",
                      "count",      "wing_search", "wing_look",  "pounce", "eat",      "look_down",
                      "eyes_rest",  "puff_ball",   "doze_lean"}},
        {"靠垫·睡", {"cushion_", "curl_up", "sleep", "wake"}},
        {"说话", {"talk_"}},
        {"用东西",
         {"drink", "sip", "splash", "toy_", "wind_crank", "scribble", "push_book", "pull_book",
          "think_tilt", "nudge_leaf", "sniff", "read_", "page_", "sunbathe", "music_", "dance"}},
        {"点·摸", {"tap_",  "pet_",    "peck_finger", "beak_",   "cheek", "chest_",   "back_",
                   "wing_", "foot_",   "stomp",       "flatten", "bite",  "dizzy",    "one_leg",
                   "plop",  "ruffled", "lie_",        "fall_",   "lazy_", "fake_out", "tail_"}},
        {"玩",
         {"breathe", "sigh", "scrunch", "release_pop", "stalk", "catch", "light", "find", "snow",
          "rain_", "look_under"}},
        {"抱起·躲", {"pickup", "carried", "dodge"}},
        {"走·跳·飞",
         {"walk", "hop", "fly", "takeoff", "land", "glide", "happy_", "placed_", "turn_", "jump"}},
        {"坐·站", {"sit", "stand_up", "fluff"}},
        {"站·看",
         {"idle", "look", "stare", "sort", "preen", "shake", "stretch", "sneeze", "surprised",
          "annoyed", "peck"}},
    };
    return GROUPS;
}

std::string_view CrowMovePanel::group_of(std::string_view clip) {
    for (const Group& group : groups())
        if (std::ranges::any_of(group.beginnings,
                                [clip](std::string_view start) { return clip.starts_with(start); }))
            return group.title;
    return OTHERS;
}

void CrowMovePanel::bind(Household& gameplay) {
    game_ = &gameplay;
    DevTools::register_page(this, "动作", [this](Column& page) { build(page); }, 50);
}

PlayToys* CrowMovePanel::toys() const {
    return game_->modules->first_below<PlayToys>();
}

// Null unless an activity is active and the crow itself has a mode. Callers take null for no mode
// running, and ask again at each press.
StudyActivity* CrowMovePanel::work() const {
    StudyActivity* activity =
        game_->companion_session ? game_->companion_session->study_activity : nullptr;
    return activity && activity->active() && !game_->behavior->companion_mode.empty() ? activity
                                                                                      : nullptr;
}

void CrowMovePanel::tell(const Outcome& outcome) {
    told_ = (outcome.done ? "✓ " : "× ") + outcome.text;
    if (!line_)
        return;
    line_->set_text(told_);
    line_->set_color(outcome.done ? DONE : REFUSED);
}

void CrowMovePanel::offer(Control& row, std::string_view text, Act act, bool enabled) {
    auto& button = row.make<Button>("Act", text);
    button.set_disabled(!enabled);
    // The act runs first and its outcome is told last, so it replaces whatever play() told inside
    // the act: for 哭 the line ends as "cry_quiet", without the seconds.
    button.pressed.connect(this, [this, act = std::move(act)] { tell(act()); });
}

void CrowMovePanel::build(Column& page) {
    auto& tabs = page.add(row_of_buttons());
    auto& line = page.make<Label>("Status");
    line.set_wrap(true);
    line_ = &line;
    std::array<Column*, 3> parts{};
    for (Column*& part : parts)
        part = &page.make<Column>("Part");
    constexpr std::array<const char*, 3> TITLES{"动作", "日常", "模式"};
    std::array<Button*, 3> heads{};
    for (std::size_t i = 0; i < TITLES.size(); ++i) {
        heads[i] = &tabs.make<Button>("Tab", TITLES[i]);
        heads[i]->set_toggle(true);
    }
    // Copies parts and heads, as the handlers run after this call's arrays are gone. It sets all
    // three each time, so that one part shows and its head alone is on.
    const auto show = [this, parts, heads](std::size_t which) {
        for (std::size_t i = 0; i < parts.size(); ++i) {
            parts[i]->set_visible(i == which);
            heads[i]->set_on(i == which);
        }
        refill();
    };
    for (std::size_t i = 0; i < heads.size(); ++i)
        heads[i]->pressed.connect(&page, [show, i] { show(i); });
    tabs.make<Button>("Stop", "停").pressed.connect(this, [this] { play(STILL); });
    build_moves(*parts[0]);
    build_life(*parts[1]);
    build_modes(*parts[2]);
    // Comes last because it calls refill(), which passes over rows that are not made yet.
    show(0);
}

void CrowMovePanel::build_moves(Column& page) {
    std::map<std::string_view, std::vector<std::string>> clips;
    for (const std::string& clip : game_->animator->base_clips())
        if (!clip.starts_with("layer_"))
            clips[group_of(clip)].push_back(clip);
    // A group for which the animator has no clips gets neither title nor row.
    const auto add = [&](std::string_view title) {
        const auto found = clips.find(title);
        if (found == clips.end())
            return;
        std::ranges::sort(found->second);
        page.make<Label>("Title",
                         format("%s（%zu）", std::string(title).c_str(), found->second.size()));
        auto& row = page.add(row_of_buttons());
        for (const std::string& clip : found->second)
            row.make<Button>("Clip", clip).pressed.connect(this, [this, clip] { play(clip); });
    };
    for (const Group& group : groups())
        add(group.title);
    add(OTHERS);
}

bool CrowMovePanel::play(const std::string& clip) {
    CrowBehavior& crow = *game_->behavior;
    const CrowClip* known = game_->animator->manifest.clip(clip);
    // An unknown clip has no data to read below, so it is refused here and the line shows just its
    // name. A known one is refused while the crow moves.
    if (crow.is_moving() || !known) {
        tell({false, known ? "它正在移动，等一下" : clip});
        return false;
    }
    // Holds off other movement for the clip and half a second more: a clip of 2 s asks for 2.5 s,
    // a loop for 30 s. The larger value stays, so a short clip pressed after a loop does not
    // shorten the hold.
    crow.touch_left = std::max(crow.touch_left, known->loop ? LOOP_HOLD_S : known->seconds + 0.5f);
    game_->animator->clear_look(0.15f);
    const bool played = game_->animator->play(clip, 1.0f, true);
    tell({played, format("%s  %.1f s%s", clip.c_str(), static_cast<double>(known->seconds),
                         known->loop ? "（循环，按「停」）" : "")});
    return played;
}

void CrowMovePanel::build_life(Column& page) {
    page.make<Label>("Title", "自己去玩（会飞过去，用对应的动作）");
    toy_row_ = &page.add(row_of_buttons());

    page.make<Label>("Title", "靠垫");
    auto& nest = page.add(row_of_buttons());
    // Makes an Act from a method of the nest. The nest is fetched at the press, because the room
    // may have none then; the method's answer decides between ✓ and ×.
    const auto ask_nest = [this](const char* text, bool (CrowNest::*what)()) -> Act {
        return [this, text, what]() -> Outcome {
            CrowNest* there = game_->behavior->nest.get();
            if (!there)
                return {false, "房间里没有靠垫"};
            return {(there->*what)(), text};
        };
    };
    offer(nest, "去靠垫坐", ask_nest("去靠垫坐", &CrowNest::request_perch));
    offer(nest, "睡觉", [this] { return sleep_in_nest(0.0f); });
    offer(nest, "四脚朝天睡", [this] { return sleep_in_nest(1.0f); });
    offer(nest, "叫醒", [this] { return Outcome{game_->behavior->wake(), "叫醒"}; });
    offer(nest, "起来离开", ask_nest("起来离开", &CrowNest::prepare_to_leave));

    page.make<Label>("Title", "互动");
    auto& touched = page.add(row_of_buttons());
    offer(touched, "被戳倒", [this] {
        const std::string clip = game_->interactions->touch->trip();
        return Outcome{!clip.empty(), "被戳倒 " + clip};
    });
    // This act reports success whatever sulk() does.
    offer(touched, "生气转身", [this] {
        game_->interactions->touch->sulk();
        return Outcome{true, "生气转身"};
    });
    offer(touched, "哭", [this] { return Outcome{play("cry_quiet"), "cry_quiet"}; });
    offer(touched, "说话小动作", [this] {
        Random random;
        const std::string_view clip =
            TALK[static_cast<std::size_t>(random.whole(0, static_cast<int>(TALK.size()) - 1))];
        return Outcome{game_->behavior->talk->gesture(clip, true), std::string(clip)};
    });
    offer(touched, "睡（地上）",
          [this] { return Outcome{game_->behavior->request_sleep(), "睡觉（叫醒按「叫醒」）"}; });

    page.make<Label>("Title", "学会的把戏（你看我学会了）");
    auto& tricks = page.add(row_of_buttons());
    offer(tricks, "陀螺把戏", [this] { return trick("spinning_top"); });
    offer(tricks, "摇摆爵士舞", [this] { return Outcome{play("dance_swing"), "dance_swing"}; });
}

CrowMovePanel::Outcome CrowMovePanel::sleep_in_nest(float belly_up) {
    auto* nest = game_->modules->first_below<NestKeeper>();
    // request_sleep() serves the floor too, so without this check the crow could lie down
    // elsewhere while the line speaks of the cushion.
    if (!nest || !nest->occupied())
        return {false, "先按「去靠垫坐」，坐好再睡"};
    // The chance is lent to this single request and put back whether or not the crow goes to
    // sleep, so that later sleeps keep their usual odds.
    const float before = std::exchange(nest->belly_up_chance, belly_up);
    const bool sleeps = game_->behavior->request_sleep();
    nest->belly_up_chance = before;
    return {sleeps, belly_up > 0.0f ? "四脚朝天睡" : "靠垫上睡"};
}

CrowMovePanel::Outcome CrowMovePanel::trick(std::string_view toy) {
    PlayToys* all = toys();
    if (!all || !all->watcher)
        return {false, "找不到玩具管理"};
    const std::string id(toy);
    if (!all->watcher->perform_trick(toy))
        return {false, id + " 现在去不了（没拿出来、对话中或在移动）"};
    return {true, format("去表演 %s（已玩 %d 次，%s）", id.c_str(), all->watcher->plays(toy),
                         all->watcher->trick_shown(toy) ? "表演过" : "第一次")};
}

void CrowMovePanel::build_modes(Column& page) {
    page.make<Label>("Title", "陪伴模式");
    auto& modes = page.add(row_of_buttons());
    offer(modes, "放松", [this] { return begin_mode("relax"); });
    offer(modes, "学习", [this] { return begin_mode("study"); });
    // The button stays enabled without a mode and says what is missing instead.
    offer(modes, "下一站", [this]() -> Outcome {
        if (!work())
            return {false, "先开一个模式"};
        work()->move_on();
        return {true, "去下一站"};
    });
    offer(modes, "结束模式", [this] {
        // The stations are listed anew at once, since they belong to the mode that was just ended.
        game_->companion_session->finish();
        refill();
        return Outcome{true, "结束模式"};
    });
    page.make<Label>("Title", "去这一站（先开一个模式）");
    station_row_ = &page.add(row_of_buttons());
}

CrowMovePanel::Outcome CrowMovePanel::begin_mode(std::string_view mode) {
    // A running mode is ended first, so going from 放松 to 学习 is a stop and a fresh request.
    if (game_->in_focus())
        game_->companion_session->finish();
    const bool begun = game_->companion_session->request(mode);
    // work() may still give nothing right after the request, so the stations are listed a second
    // later.
    after(1.0, [this] { refill(); });
    return {begun, mode == "study" ? "学习模式" : "放松模式"};
}

// Works in two steps: take() may refuse the station, and go() is called only once it was accepted.
// The activity is asked for again because the mode may have ended since the button was made.
CrowMovePanel::Outcome CrowMovePanel::go_to(const std::string& station) {
    StudyActivity* activity = work();
    if (!activity)
        return {false, "先开一个模式"};
    if (!activity->take(station))
        return {false, station + " 现在去不了（东西没拿出来或被挡住）"};
    activity->go();
    return {true, "去 " + station};
}

// What can be chosen changes with the room.
void CrowMovePanel::refill() {
    // Both rows are emptied and built from scratch. None of the acts in them calls refill()
    // itself, which would free the very button that was pressed.
    if (toy_row_) {
        toy_row_->free_children();
        const auto go = [this](Ref<PlayToy> toy, bool any) -> Outcome {
            PlayToys* all = toys();
            if (!all || !all->watcher)
                return {false, "找不到玩具管理"};
            if (all->watcher->phase() != ToyWatcher::Phase::IDLE)
                all->watcher->release();
            // A null toy means a free choice only when any is set. Otherwise the named toy has
            // gone since the row was filled, and the press is refused.
            const bool goes = (any || toy) && all->watcher->start_own_play(toy.get());
            return {goes, goes ? "自己去玩" : "现在去不了（在移动、对话中、或飞不过去）"};
        };
        offer(*toy_row_, "随便玩一个", [go] { return go({}, true); });
        if (const PlayToys* all = toys()) {
            for (const Ref<PlayToy>& toy : all->toys()) {
                if (!toy || !toy->crow_can_use())
                    continue;
                const auto* target = game_->inspection->find_target(toy->toy_id);
                // The first that applies wins: the fixed name for the water dish, then the name
                // from the inspection target, then the bare id.
                std::string name = toy->toy_id == "water_dish" ? "去喝水"
                                   : target && !target->target.display_name.empty()
                                       ? target->target.display_name
                                       : toy->toy_id;
                // A toy that is not out stays in the list, marked and disabled, so that one sees
                // why it cannot be chosen.
                const bool out = toy->visible_in_tree();
                offer(
                    *toy_row_, out ? name : name + "（没拿出来）",
                    [go, toy] { return go(toy, false); }, out);
            }
        }
    }
    if (station_row_) {
        station_row_->free_children();
        if (const StudyActivity* activity = work()) {
            for (const CrowStation& station : activity->stations().stations) {
                const std::string& id = station.id;
                // Shows what follows the first dot: "a.b" becomes "b". Without a dot find() gives
                // npos, npos + 1 wraps to 0, and the whole id is shown. The lambda keeps its own
                // copy of the id, as the button outlives this loop.
                offer(*station_row_, id.substr(id.find('.') + 1), [this, id] { return go_to(id); });
            }
        }
    }
}
