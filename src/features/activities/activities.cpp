/*
 * Decides which shared activities the player sees, knows and can begin now, and starts them
 * through the director, the touch play or the tea module. The questions are separate: offered()
 * asks whether something is there to do it with, learned() whether the player has met it, and
 * can_start() whether the moment is free. process() looks twice a second, first until the room
 * button can be offered, later for newly learned activities to point out. bind() has to come
 * before the other methods are used.
 */
#include "features/activities/activities.h"

#include <algorithm>

#include "features/dialogue/word_store.h"
#include "features/household/household.h"
#include "features/shop/shop_service.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"

namespace {

constexpr const char* CLAP_TOPICS[]{"s_clap_1", "s_clap_2", "s_clap_3"};
constexpr double LOOK_EVERY_S = 0.5, AFTER_FAILURE_S = 60.0;

}  // namespace

void Activities::bind(Household& gameplay) {
    gameplay_ = &gameplay;
}

// The button waits until there is something to do.
void Activities::offer_button() {
    if (!start_together &&
        std::ranges::none_of(SMALL, [this](const Small& small) { return offered(small.id); }))
        return;
    gameplay_->ui->set_room_button(RoomButtons::ACTIVITIES, [this] { open(); });
    button_offered_ = true;
}

void Activities::open() {
    RoomDirector& director = *gameplay_->director;
    if (director.first_companion_due() && !director.is_busy())
        director.start_topic(director.content->config["first_companion"].to_text());
    else
        gameplay_->ui->open_panel("activities");
}

TeaHost* Activities::tea() const {
    return gameplay_->modules->find<TeaHost>("TeaTime");
}

std::vector<std::string> Activities::claps() const {
    std::vector<std::string> found;
    for (const char* topic : CLAP_TOPICS)
        if (gameplay_->director->content->is_available(topic))
            found.emplace_back(topic);
    return found;
}

// Clapping has to be learned before it is offered, so unlike the other two it does not show up as
// still to be learned. An unknown id gives false.
bool Activities::offered(std::string_view id) const {
    if (id == "breathe")
        return bool(gameplay_->interactions->play);
    if (id == "tea")
        return tea();
    return !claps().empty() && learned(id);
}

bool Activities::learned(std::string_view id) const {
    const Json& events = gameplay_->session->view("events");
    if (id == "breathe")
        return events.contains("breath_learned") || events.contains("first_low_breathe");
    if (id == "tea")
        return gameplay_->shop->owns("teapot_01");
    const Json& seen = gameplay_->session->view("dialogue")["seen_topics"];
    return id == "clap" &&
           (events.contains("user_clapped") || seen.contains("s_clap") ||
            std::ranges::any_of(CLAP_TOPICS, [&](auto* topic) { return seen.contains(topic); }));
}

bool Activities::can_start(std::string_view id) const {
    const WorldInteractions& touches = *gameplay_->interactions;
    if (touches.focusing() || gameplay_->director->is_busy() ||
        (touches.play && touches.play->active()))
        return false;
    return id != "tea" || (tea() && tea()->can_start());
}

std::string Activities::name(const Small& activity) const {
    // The first stored word labelled `activity` that the runner finds speakable takes the place of
    // the built-in name.
    if (activity.id == std::string_view("breathe") && learned("breathe"))
        for (const auto& word : dialogue::WordStore::entries(gameplay_->session->snapshot()))
            if (word.kind == "word" && word.label == "activity" &&
                gameplay_->director->runner->speakable("word", word.text))
                return word.text;
    return activity.name;
}

std::string Activities::unlock_line(std::string_view id) const {
    if (id == "tea")
        return "神秘盒子里有个圆圆的壶 鸦想知道是什么";
    if (id != "breathe")
        return {};
    const std::string& player = gameplay_->session->view("identity")["player_name"].to_text();
    const bool named =
        !player.empty() && gameplay_->director->runner->speakable("player_name", player);
    return "鸦有个办法 过两天给" + (named ? player : "你") + "看";
}

// Needs the tea module, so can_start("tea") has to be true first; start_breath() likewise relies
// on `play` being there.
void Activities::start_tea() {
    tea()->start();
}

void Activities::start_clap() {
    const Json& seen = gameplay_->session->view("dialogue")["seen_topics"];
    const std::vector<std::string> known = claps();
    // With last_at values of 300, 100 and 200 the second topic is taken; on a tie, the one that
    // stands first in CLAP_TOPICS.
    const auto next = std::ranges::min_element(
        known, {}, [&](const std::string& topic) { return seen[topic]["last_at"].to_real(); });
    if (next != known.end())
        gameplay_->director->start_topic(*next);
}

void Activities::start_breath(int minutes) {
    gameplay_->interactions->play->start(
        "breathe", Json::object({{"mode", "calm"}, {"seconds", minutes * 60}}));
}

void Activities::process(double dt) {
    since_look_s_ += dt;
    if (since_look_s_ < LOOK_EVERY_S)
        return;
    since_look_s_ = 0.0;
    if (!button_offered_)
        offer_button();
    else if (gameplay_->ui->shows(room_hud::Piece::ACTIVITIES))
        point_out_new();
}

// The button lights up once for everything that the player has learned to do.
void Activities::point_out_new() {
    // `hub` is in the list from the start, so the button is lit once even when no activity has
    // been learned.
    std::vector<std::string> known{"hub"};
    for (const Small& activity : SMALL)
        if (offered(activity.id) && learned(activity.id))
            known.emplace_back(activity.id);
    const Json& events = gameplay_->session->view("events");
    Json ids = events["activities_seen"]["ids"];
    if (!ids.is_array())
        ids = Json::array();
    const std::size_t before = ids.size();
    for (const std::string& id : known)
        if (!std::ranges::count(ids.items(), Json(id)))
            ids.push(id);
    // The stored ids only grow. With `hub` and `tea` stored and breathing newly learned, the list
    // goes from 2 to 3 and is saved; the next look finds no difference and stops here.
    if (ids.size() == before)
        return;
    Json changed = events;
    changed.set("activities_seen",
                Json::object({{"ids", ids}, {"at", gameplay_->session->clock.now_unix()}}));
    // Greets only after the ids are stored, or the button would light up again at the next look. A
    // failed commit sets the count to -60, so the next try comes after about 60.5 seconds.
    if (gameplay_->session->commit_sections({{"events", changed}}))
        gameplay_->ui->greet(RoomButtons::ACTIVITIES);
    else
        since_look_s_ = -AFTER_FAILURE_S;
}
