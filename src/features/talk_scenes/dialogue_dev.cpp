/*
 * Gives the developer tools a page from which dialogue can be started by hand: switches, groups of
 * flows that fold open, and a list of topics and pools with a filter. A list entry goes to play(),
 * a flow to play_flow(), which fills queue_ and has play_next() work it off, again after a topic
 * has finished. Both first stop the retry timer asking_ and close what the director has open.
 * Flags for a trial are set just around the call that starts something and cleared straight after.
 * bind() comes first, as it supplies director_.
 */
#include "features/talk_scenes/dialogue_dev.h"

#include <algorithm>

#include "features/crow/crow_station.h"
#include "features/household/household.h"
#include "features/talk_scenes/room_director.h"
#include "platform/base/text.h"
#include "platform/canvas/label.h"
#include "platform/canvas/text_field.h"
#include "ui/dev_tools.h"
#include "ui/tokens.h"
#include "ui/touch_scroll.h"

namespace {

constexpr std::string_view BARK = "bark:";
constexpr std::size_t LABEL_LETTERS = 18;
constexpr std::size_t LIST_LETTERS = 26;  // in one line
constexpr float LIST_HEIGHT = 520.0f;

std::string first_line(const Json& topic) {
    for (const Json& node : topic["nodes"].items()) {
        if (node["type"].to_text() == "say" && node["text"].is_object())
            return node["text"]["zh"].to_text();
    }
    return {};
}

// What fits on the panel; its buttons do not break their text.
std::string shortened(const std::string& text, std::size_t letters) {
    // Letters are code points, not bytes: a Chinese character takes several bytes in UTF-8, and a
    // cut by bytes could split one. The ellipsis comes on top, so a limit of 26 gives 27.
    return code_point_count(text) <= letters ? text
                                             : std::string(first_code_points(text, letters)) + "…";
}

// Items that play the topic which their label ends with.
std::vector<DialogueDev::Flow> each(const std::vector<std::string>& labels) {
    std::vector<DialogueDev::Flow> flows;
    for (const std::string& label : labels) {
        // The last blank counts: "1 见面 onb_meet" plays onb_meet, and "s_clap", which has none, is
        // its own topic.
        const std::size_t blank = label.rfind(' ');
        flows.push_back({label, {blank == std::string::npos ? label : label.substr(blank + 1)}});
    }
    return flows;
}

}  // namespace

void DialogueDev::bind(Household& gameplay) {
    director_ = gameplay.director;
    DevTools::register_page(this, "台词", [this](Column& page) { build(page); }, 150);
}

std::vector<DialogueDev::Entry> DialogueDev::entries() const {
    std::vector<Entry> all;
    for (const auto& [id, topic] : director_->content->topics.entries())
        all.push_back({id, id + (topic["manual"].to_bool() ? " ·手动" : "") + "  " +
                               std::string(first_code_points(first_line(topic), LABEL_LETTERS))});
    std::ranges::sort(all, {}, &Entry::id);
    std::vector<Entry> pools;
    for (const auto& [id, pool] : director_->content->pools.entries())
        pools.push_back({id, "（短句）" + id, true});
    std::ranges::sort(pools, {}, &Entry::id);
    all.insert(all.end(), pools.begin(), pools.end());
    return all;
}

// A crow that sits gets up first, and is asked again until it stands.
bool DialogueDev::say(const std::string& pool, bool unsaved) {
    constexpr double AGAIN_S = 0.25;
    const auto ask = [this, pool, unsaved] {
        // Set for this one call only, so that a line the director starts by itself later does not
        // count as a trial.
        director_->bark_trial = unsaved;
        const bool said = director_->play_bark(pool);
        director_->bark_trial = false;
        return said;
    };
    if (ask())
        return true;
    // With the first try that makes at most 25, the last 6 s later. The false below therefore
    // means not yet said, and play_next() goes on without waiting.
    asking_ = every(AGAIN_S, [this, ask, tries = 24]() mutable {
        if (ask() || --tries == 0)
            asking_.stop();
    });
    return false;
}

bool DialogueDev::play(const Entry& entry) {
    // Emptied before close(), so that a topic_finished that follows finds no rest of an earlier
    // flow to go on with.
    queue_.clear();
    asking_.stop();
    director_->close();
    DevTools::close_panel();
    if (entry.bark)
        return say(entry.id, trial);
    director_->runner->trial_next = trial;
    director_->dev_play = true;
    const bool started = director_->start_topic(entry.id);
    director_->dev_play = director_->runner->trial_next = false;
    return started;
}

std::vector<DialogueDev::FlowGroup> DialogueDev::flows() const {
    // The code below adds to groups 0, 2, 5 and 8 by index, and 5 and 8 are empty until then; a
    // group put in before them shifts these numbers.
    std::vector<FlowGroup> groups{
        {"前 10 天 · 一场一场过（清单 24 场）",
         {{"第一次打开 · 前半段", {"onb_meet"}},
          {"第一次打开 · 后半段", {"s_onb_2"}},
          {"第一次打开 · 花生和神秘盒子", {"s_onb_3"}},
          {"第一次打开 · 小黄包和这个盒子", {"s_onb_4"}},
          {"第一次打开 · 它邀请你", {"s_onb_5"}},
          {"第一次陪伴", {"s_onb_companion"}},
          {"第 1 次 · 开头 + 问你今天怎么样", {"s_day1_open"}},
          {"第 2 次 · 开头", {"s_day2_open"}},
          {"鼓起来（教呼吸）", {"s_breathe"}},
          {"不太好的日子 · 一起呼吸", {"s_breathe_low"}},
          {"好日子 · 一起拍手（鼓掌）", {"s_clap"}},
          {"长对话 1 · 一句别人都没有的招呼", {"s_hook_greeting", "s_main_greeting"}},
          {"长对话 2 · 昨晚没睡好", {"s_hook_badnight", "s_main_badnight"}},
          {"长对话 3 · 你爱吃什么", {"s_hook_food", "s_main_food"}},
          {"长对话 5 · 难过的时候，身上哪里先知道", {"s_hook_05", "s_main_05"}},
          {"长对话 6 · 汪", {"s_hook_06", "s_main_06"}},
          {"长对话 8 · 今天想被夸", {"s_hook_08", "s_main_08"}}}},
        {"第一次见面（五段）", each({"1 见面 onb_meet", "2 s_onb_2", "3 s_onb_3", "4 s_onb_4",
                                     "5 s_onb_5", "第一次陪伴 s_onb_companion",
                                     "第一颗微光 s_onb_sparkle", "第一颗亮亮石 s_onb_stone"})},
        {"每天的开头（问心情和它的回应都在里面，选哪个答案就听哪个回应）",
         each({"第一天 s_day1_open", "第二天 s_day2_open"})},
        {"心情不太好之后",
         each({"教鼓起来 s_breathe", "一起呼吸 s_breathe_low", "毯子上的鼓起来 s_breathe_rest",
               "再问一层 s_low_ask", "另一种回应 s_low_reply", "最后一问 s_low_last"})},
        {"鼓掌", each({"s_clap", "s_clap_1", "s_clap_2", "s_clap_3"})},
        {"正题（引子 → 正题，按顺序）", {}},
        {"喝茶",
         {{"第一次喝茶 s_tea_first_hook → s_tea_first", {"s_tea_first_hook", "s_tea_first"}},
          {"叫你喝茶（短句）", {"bark:tea_call"}},
          {"你先倒茶（短句）", {"bark:tea_user_start"}},
          {"递给它（短句）", {"bark:tea_given"}},
          {"喝完（短句）", {"bark:tea_after"}},
          {"喝完 s_tea_done_1", {"s_tea_done_1"}},
          {"喝完 s_tea_done_2", {"s_tea_done_2"}},
          {"喝完 s_tea_done_3", {"s_tea_done_3"}},
          {"喝茶时聊 s_tea_chat", {"s_tea_chat"}}}},
        {"短招呼和自言自语",
         {{"再进来的短招呼（短句）", {"bark:greet"}},
          {"待很久（短句）", {"bark:stay_long"}},
          {"夜深了（短句）", {"bark:late_night"}}}},
        {"“以后”的句子", {}},
    };
    // Twelve letters: a to g go into the first group as well, h to l only into the third. With the
    // 17 flows above, those seven make the 24 of the title.
    for (char letter = 'a'; letter <= 'l'; ++letter) {
        const std::string capital(1, static_cast<char>(letter - 'a' + 'A'));
        const std::string topic = std::string("s_daily_") + letter;
        if (letter <= 'g')
            groups[0].flows.push_back({"轮换开头 " + capital, {topic}});
        groups[2].flows.push_back({"开头 " + capital + "  " + topic, {topic}});
    }
    groups[2].flows.push_back({"摸摸头 s_pet_head", {"s_pet_head"}});
    for (const Json& entry : director_->mainline().items()) {
        std::vector<std::string> parts;
        // A scene without a hook gives a flow of one part; with one, the hook plays first, since
        // parts are played in order.
        if (const std::string& hook = entry["hook"].to_text(); !hook.empty())
            parts.push_back(hook);
        parts.push_back(entry["scene"].to_text());
        groups[5].flows.push_back({format("%d · %s", static_cast<int>(groups[5].flows.size() + 1),
                                          join(parts, " → ").c_str()),
                                   parts});
    }
    for (const Json& entry : director_->content->config["later_lines"].items())
        groups[8].flows.push_back({entry["topic"].to_text(), {entry["topic"].to_text()}});
    return groups;
}

bool DialogueDev::playable(const Flow& flow) const {
    return std::ranges::all_of(flow.parts, [this](const std::string& part) {
        return part.starts_with(BARK) ? director_->content->pools.contains(part.substr(BARK.size()))
                                      : director_->content->topics.contains(part);
    });
}

bool DialogueDev::play_flow(const Flow& flow) {
    queue_.assign(flow.parts.begin(), flow.parts.end());
    asking_.stop();
    director_->close();
    DevTools::close_panel();
    // Connected at the first flow and once only: a second connection would go on with the queue
    // twice for one topic.
    if (!std::exchange(follows_, true)) {
        director_->topic_finished.connect(this,
                                          [this](const std::string&, DialogueDirector::Status) {
                                              // Put off until the signal is done with, and tested
                                              // then: if the director has become busy by that
                                              // time, the queue waits for the next topic to
                                              // finish.
                                              defer([this] {
                                                  if (!queue_.empty() && !director_->is_busy())
                                                      play_next();
                                              });
                                          });
    }
    return play_next();
}

// Short lines hold nothing up; a topic does until it has ended.
bool DialogueDev::play_next() {
    bool played = false;
    // For s_hook_food and s_main_food the first call starts the hook and returns, with the main
    // topic still queued for the next topic_finished. A short line does not end the loop, and a
    // topic that fails to start is dropped for the next.
    while (!queue_.empty()) {
        const std::string part = std::move(queue_.front());
        queue_.pop_front();
        if (part.starts_with(BARK)) {
            played |= say(part.substr(BARK.size()), true);
            continue;
        }
        director_->runner->trial_next = true;
        const bool started = director_->start_topic(part);
        director_->runner->trial_next = false;
        if (started)
            return true;
    }
    // Reached only when no topic started; true if some short line was said at the first try.
    return played;
}

// The page.

void DialogueDev::build(Column& page) {
    const auto choice = [&page](const char* text, bool on, std::function<void(bool)> set) {
        auto& button = page.make<Toggle>("Choice", text);
        // Before the handler is connected, so that showing the present state does not write it
        // back.
        button.set_on(on);
        button.toggled.connect(std::move(set));
    };
    // Governs entries of the list alone; play_next() plays flows as a trial whatever stands here.
    choice("试播不存档（关掉＝真的写进存档）", trial, [this](bool on) { trial = on; });
    choice("乌鸦主动开口只留每天开头和问心情（关掉＝原来那一整套）",
           director_->initiative_minimal(),
           [](bool on) { DialogueDirector::INITIATIVE.set(on ? "minimal" : "full"); });
    choice("对话节奏用新的（关掉＝回到旧的：每句都要点、当天的开头占满屏幕、问完心情马上接活动）",
           DialogueDirector::PACING.get() != "old",
           [](bool on) { DialogueDirector::PACING.set(on ? "new" : "old"); });
    choice("没有豆袋时专注放松也去小水盘（关掉＝旧的：专注里不去水盘）",
           CrowStation::FOCUS_WITHOUT.get(), [](bool on) { CrowStation::FOCUS_WITHOUT.set(on); });
    build_flows(page);

    auto& field = page.make<TextField>("Filter");
    field.set_placeholder("筛选（编号或第一句）");
    auto& scroll = page.make<TouchScroll>("Scroll");
    scroll.set_min_size({0.0f, LIST_HEIGHT});
    scroll.set_stretch(0.0f, 1.0f);
    auto& list = scroll.make<Column>("List");
    field.changed.connect(
        [this, &list](const std::string& text) { refill(list, std::string(trim(text))); });
    refill(list, "");
}

void DialogueDev::build_flows(Column& page) {
    page.make<Label>("Title", "对话测试：点一下从头演这一段，不看条件和冷却，不写进存档")
        .set_wrap(true);
    for (const FlowGroup& group : flows()) {
        // Both marks take the same number of bytes in UTF-8, so cutting SHUT.size() off the header
        // finds the title whether it is open or shut.
        constexpr std::string_view SHUT = "▶ ", OPEN = "▼ ";
        auto& header = page.make<Button>("Group", std::string(SHUT) + group.title);
        header.set_align(Align::START);
        auto& items = page.make<Grid>("Items");
        items.set_gaps({6, 6});
        items.set_visible(false);
        header.pressed.connect([&header, &items, SHUT, OPEN] {
            items.set_visible(!items.visible());
            // The panel has broken it into lines.
            const std::string title = header.text().substr(SHUT.size());
            header.set_text(std::string(items.visible() ? OPEN : SHUT) + title);
        });
        for (const Flow& flow : group.flows) {
            const bool there = playable(flow);
            auto& button = items.make<Button>("Flow", flow.label + (there ? "" : "（没有）"));
            button.set_stretch(1.0f, 0.0f);
            button.set_disabled(!there);
            // The flow is copied into the handler, as the groups are gone when this method
            // returns.
            button.pressed.connect(this, [this, flow] { play_flow(flow); });
        }
    }
}

void DialogueDev::refill(Control& list, const std::string& filter) {
    list.free_children();
    for (const Entry& entry : entries()) {
        // Searched in the full label, so a match may lie in what the button cuts off. An empty
        // filter is found in every label and keeps the whole list.
        if (entry.label.find(filter) == std::string::npos)
            continue;
        auto& button = list.make<Button>("Entry", shortened(entry.label, LIST_LETTERS));
        button.set_align(Align::START);
        button.pressed.connect(this, [this, entry] { play(entry); });
    }
}
