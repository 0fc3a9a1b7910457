/*
 * Plays the game by script in a running room and reports which expectations held. Once the
 * gameplay is initialized, run() takes one of two ways: play() starts from an emptied profile and
 * walks from the first meeting to the photos, and find_again() checks after a restart what that
 * walk left on disk. The steps of play() build on each other through the one live session, so they
 * cannot be reordered freely. Results are collected by verify() under their labels, and finish()
 * writes them out and ends the run.
 */
#include "features/gameplay/gameplay_qa.h"

#include <cmath>
#include <set>

#include "core/input_coordinator.h"
#include "core/profile_schema.h"
#include "features/collection/collection_service.h"
#include "features/collection/photo_picking.h"
#include "features/collection/room_photos.h"
#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/dialogue/dialogue_bubble.h"
#include "features/edit_mode/room_things.h"
#include "features/gameplay/gameplay.h"
#include "features/garden/garden_service.h"
#include "features/garden/peanut_planter.h"
#include "features/shop/shop_service.h"
#include "features/sparkle/companionship.h"
#include "features/talk_scenes/room_director.h"
#include "features/ui/world_ui.h"
#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/canvas/button.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/scroll_box.h"
#include "platform/device/arguments.h"
#include "platform/device/device.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/device/system_info.h"
#include "platform/space/picture_taker.h"
#include "platform/space/visual.h"
#include "platform/tree/scene_tree.h"
#include "room/placement.h"

namespace {

// The cup goes by two names: this id is for the shop and the inventory, while the node's name
// below is used in the world and as the key in the saved layout.
constexpr const char* CUP = "little_cup";
constexpr const char* CUP_NODE = "shop_little_cup";
// The first run saves this name and the run after a restart compares with it, so both must be
// built with the same value.
constexpr const char* CROW_NAME = "小花生";
constexpr const char* GREETING = "嘎早";
constexpr int QA_FINGER = 7;

// Differs from the real store only in saving, which it refuses. The rest, such as the path, works
// as before.
class FailedStore final : public ProfileStore {
public:
    using ProfileStore::ProfileStore;
    bool save_profile(const Json&) override {
        last_error = "Injected failure";
        return false;
    }
};

// A missing frame and a frame without a picture both give null, so callers need only one test.
const MeshNode* picture_in(const Node& room, const char* frame) {
    const Node* node = room.find(frame);
    return node ? node->find_below<MeshNode>(RoomPhotos::PICTURE) : nullptr;
}

}  // namespace

// Makes saving fail for as long as it lives. The checks open a block around it, so that the real
// store is back before the next step needs it.
class GameplayQa::NoSaving {
public:
    // The replacement is built before std::exchange takes the real store out, so the path can
    // still be read from it here.
    explicit NoSaving(GameSession& session) : session_(session) {
        real_ =
            std::exchange(session.storage, std::make_unique<FailedStore>(session.storage->path));
    }
    // Runs however the block is left, so the session gets its own store back in each case.
    ~NoSaving() { session_.storage = std::move(real_); }
    NoSaving(const NoSaving&) = delete;
    NoSaving& operator=(const NoSaving&) = delete;

private:
    GameSession& session_;
    std::unique_ptr<ProfileStore> real_;
};

// Both switches are needed; one alone does not start the script.
bool GameplayQa::wanted() {
    return arguments().has("--qa") && arguments().has("--gameplay-qa");
}

// The time limit is set before the script starts. A script that hangs in one of its waits still
// ends with a report, and that report holds a failed check, so it cannot pass.
void GameplayQa::entered() {
    after(LONGEST_RUN_S, [this] {
        verify(false, "run_ends_in_time");
        finish(arguments().has("--gameplay-resume") ? "resume_report.json" : "report.json");
    });
    start(run());
}

Sequence GameplayQa::run() {
    // Nothing of the gameplay is touched before this, because the fields used below are there only
    // after it is initialized.
    co_await until([this] { return gameplay_->initialized; });
    Gameplay& gameplay = *gameplay_;
    folder_ = user_path("qa_gameplay");
    Files().make_folder(folder_);
    // Changes the running catalog only, so that the cup can be bought whatever the catalog says of
    // it.
    for (CatalogItem& item : gameplay.shop->catalog)
        if (item.id == CUP)
            item.available = true;
    // Keeps a trace of each change to the collection. The label is that of the last check made
    // before the change, which tells between which two steps it happened.
    gameplay.session->state_changed.connect(this, [this](const std::vector<std::string>& sections) {
        if (std::ranges::find(sections, "collection") == sections.end())
            return;
        const Json now = gameplay_->session->snapshot();
        collection_trace_.push(
            Json::object({{"revision", now["revision"]},
                          {"photos", now["collection"]["photos"].size()},
                          {"bindings", now["collection"]["frame_bindings"].size()},
                          {"stack", Json::array({"after " + last_checked_})}}));
    });
    // From here time passes for these two only where the script says so. Otherwise their own
    // frames would add to the amounts that are counted below.
    gameplay.companionship->set_processing(false);
    gameplay.set_processing(false);
    co_await frames(1);
    if (arguments().has("--gameplay-resume"))
        co_await find_again();
    else
        co_await play();
}

Sequence GameplayQa::play() {
    Gameplay& game = *gameplay_;
    Json sections = Json::object();
    // All sections are emptied in one commit, so no listener sees a profile that is half old and
    // half new.
    const Json empty = Schema::empty_profile();
    for (const std::string_view name : Schema::SECTIONS)
        sections.set(name, empty[name]);
    verify(game.session->commit_sections(sections),
           "isolated_profile_resets_without_touching_player");
    game.garden->sync_growth();
    freeze_time();
    co_await meet_the_crow();
    co_await live_on();
    co_await come_back();
    // From here the steps hand money on: two sparkles become one golden drop, watering spends it,
    // the harvest brings 20 peanuts and the cup costs 10.
    spend_time_together();
    grow_and_harvest();
    co_await buy_a_cup();
    place_the_cup();
    keep_photos();
    read_anew();
    co_await show_pages();
    // Asked after the last page is closed, so an overlay that any step left behind would show
    // here.
    verify(game.find<InputCoordinator>("../InputCoordinator")->allows_world_input(),
           "all_feature_overlays_close_without_blocking_room");
    finish("report.json");
}

// What the first run left, after a restart.
Sequence GameplayQa::find_again() {
    const GameSession& session = *gameplay_->session;
    verify(session.view("identity")["crow_name"].to_text() == CROW_NAME,
           "app_restart_restores_crow_name");
    verify(session.view("dialogue")["seen_topics"].contains("onb_meet"),
           "app_restart_keeps_completed_topic");
    verify(gameplay_->shop->owns(CUP) && gameplay_->shop->displayed(CUP),
           "app_restart_restores_owned_and_displayed_purchase");
    // finish() wrote this file at the end of the first run. It holds the whole profile, of which
    // only the collection is compared.
    std::string text;
    Files().read(join_path(folder_, "expected_state.json"), text);
    const Json expected = Json::parse(text).value["collection"];
    const Json& collection = session.view("collection");
    // Two empty collections would be equal as well, so the three bindings are asked for besides.
    verify(expected == collection && collection["frame_bindings"].size() == 3,
           "app_restart_restores_actual_photo_ids_and_bindings");
    // All three frames must show a picture; one that is missing or hidden turns the result false
    // for good.
    bool shown = true;
    for (const char* frame : {"photo_left", "photo_right", "polaroid"}) {
        const MeshNode* picture = picture_in(*gameplay_->world, frame);
        shown &= picture && picture->visible();
    }
    verify(shown, "app_restart_reloads_real_photo_textures");
    verify(cup_is_back(), "app_restart_applies_saved_purchase_position");
    gameplay_->ui->open_panel("collection");
    co_await frames(1);
    co_await comes_to_rest(Ref<Control>(&gameplay_->ui->sheet()));
    capture("resume_collection");
    finish("resume_report.json");
}

// A run like this finds the room as built: it asks for the player's layout.
bool GameplayQa::cup_is_back() const {
    gameplay_->placement->load_layout();
    const PlacementJudge::Thing* cup = gameplay_->placement->thing(CUP_NODE);
    const Json& saved = gameplay_->session->view("layout")["items"][CUP_NODE];
    // Each pointer is tested before the next is read through it. A cup that exists but is hidden
    // counts as not back.
    if (!cup || !cup->node || !cup->node->visible_in_tree() || !cup->placement)
        return false;
    const PlacementEvaluation& there = *cup->placement;
    const Vec2 uv{saved["uv"][0].to_float(), saved["uv"][1].to_float()};
    // Two comparisons: the placement against the numbers in the save, then the node's real
    // position against the placement. A cup with the right record that stands elsewhere fails the
    // second. The transform is tested before it is read, and the small tolerance allows for
    // rounding.
    return there.surface_id == saved["surface_id"].to_text() && distance(there.uv, uv) < 0.001f &&
           there.transform &&
           distance(cup->node->global_position(), there.transform->origin) < 0.001f;
}

void GameplayQa::freeze_time() {
    // A clock that is set back goes on by itself, so this must not lie behind by a part of a
    // second.
    now_value_ = static_cast<double>(gameplay_->session->clock.now_unix()) + 1.0;
    // The clock asks for the value each time, so adding to `now_value_` is enough to move the
    // game's time on. If it reads 100 when the real time is 100.7, the frozen time is 101.
    gameplay_->session->clock.source = [this] { return now_value_; };
    // Ten seconds a stage make the growth countable: grow_and_harvest adds 30 and so passes three
    // stages' time.
    gameplay_->garden->rules.seconds_per_stage = 10;
}

Sequence GameplayQa::meet_the_crow() {
    Gameplay& game = *gameplay_;
    RoomDirector& director = *game.director;
    dialogue::Runner& runner = *director.runner;
    // A topic halts at a step of type "wait" until its event arrives. The second test also asks
    // that it is the box's event.
    const auto waits = [&runner] { return runner.current["type"].to_text() == "wait"; };
    const auto waits_for_box = [&runner, waits] {
        return waits() && runner.current["event"].to_text() == "box_opened";
    };

    game.start_arrival();
    verify(director.is_busy(), "main_onboarding_starts_authored_dark_intro");
    // Talks on until the script waits. The bound of 50 keeps a topic that never waits from holding
    // up the run; the check after the loop then fails.
    for (int step = 0; step < 50; ++step) {
        director.release_first_line();
        if (waits())
            break;
        answer("小文", true);
        co_await frames(1);
    }
    verify(waits_for_box(), "dark_intro_waits_for_visual_entry_handoff");
    const Node& crow = *game.world->find("CrowAnchor/Crow");
    verify(!crow.visible(), "crow_stays_hidden_until_entry_is_complete");
    {
        // With saving broken, the entry must return false, record no event and leave the topic
        // waiting. The same call is repeated below with the real store, which also shows that the
        // failure did no lasting harm.
        const NoSaving broken(*game.session);
        verify(!game.complete_box_entry() && !game.session->view("events").contains("box_opened") &&
                   waits_for_box(),
               "failed_entry_save_cannot_publish_completion_or_release_wait");
    }
    game.complete_box_entry();
    verify(crow.visible() && game.session->view("events").contains("met"),
           "entry_handoff_starts_topic_and_saves_checkpoint");
    // A second completion is still answered with true, but the revision must stay the same, which
    // shows that nothing was written.
    const Json before = game.session->snapshot()["revision"];
    verify(game.complete_box_entry() && game.session->snapshot()["revision"] == before,
           "duplicate_entry_completion_does_not_replay_or_rewrite");
    // True only for this one topic, so the loop below ends as well when another topic follows it.
    const auto meets = [&] { return runner.active && runner.topic_id == "onb_meet"; };
    for (int step = 0; step < 100 && meets(); ++step) {
        director.release_first_line();
        answer(CROW_NAME, true);
        co_await frames(1);
    }
    // Taken before the next call, which closes the director. Afterwards a topic that never came to
    // its end would look finished too.
    const bool over = !meets();
    skip_the_first_story();
    verify(over && game.session->view("identity")["crow_name"].to_text() == CROW_NAME &&
               game.session->view("dialogue")["seen_topics"].contains("onb_meet"),
           "main_topic_choices_and_naming_finish_and_save");
}

// The first meeting goes on for some days' worth of scenes. Their own tests walk them; here an
// ordinary day comes next.
void GameplayQa::skip_the_first_story() {
    Gameplay& game = *gameplay_;
    game.director->close();
    // A copy of the section is edited, and the session learns of it only with the commit at the
    // end.
    Json dialogue = game.session->section("dialogue");
    Json& seen = dialogue.edit("seen_topics");
    const std::int64_t now = game.session->clock.now_unix();
    // The run owns the whole room: the crow would speak of each thing.
    std::set<std::string, std::less<>> placed;
    // The topics that the config ties to placed things are gathered first, so that the loop below
    // can mark them together with the story's own.
    for (const Json& id : game.director->content->config["on_placed"].items())
        placed.insert(id.to_text());
    // Each chosen topic gets the record of one that was seen once, just now. The others stay
    // unseen, so the daily topics remain for come_back().
    for (const auto& [id, topic] : game.director->content->topics.entries())
        if (id.starts_with("s_onb_") || id.starts_with("s_day") || placed.contains(id))
            seen.set(id, Json::object({{"count", 1}, {"first_at", now}, {"last_at", now}}));
    game.session->commit_sections({{"dialogue", dialogue}});
}

// Does for one step what a player would. `text` matters only to an input, and `first` only to a
// choice, where it takes the first option or else the last. At other steps, such as a wait,
// nothing happens.
void GameplayQa::answer(std::string_view text, bool first) {
    dialogue::Runner& runner = *gameplay_->director->runner;
    const std::string type = runner.current["type"].to_text();
    if (type == "say") {
        runner.advance();
    } else if (type == "input") {
        runner.submit_input(text);
    } else if (type == "choice") {
        const std::span<const Json> options = runner.current["options"].items();
        // A choice without options is left standing, since front() and back() need at least one.
        if (!options.empty())
            runner.choose((first ? options.front() : options.back())["id"].to_text());
    }
}

Sequence GameplayQa::live_on() {
    Gameplay& game = *gameplay_;
    const auto& access = *game.world->find<InputCoordinator>(InputCoordinator::NODE);
    co_await frames(2);
    verify(access.allows_world_input(), "dialogue_completion_releases_world_input");

    game.ui->open_panel("crow");
    // An open panel must take the touches for itself, and the check after the petting shows that
    // they were given back.
    verify(!game.ui->page.empty() && !access.allows_world_input(), "crow_panel_owns_touch_input");
    co_await press("close");
    // Waits until the crow is ready, but for 600 tries at most. The lambda is mutable so that the
    // count lasts from one try to the next.
    co_await until([&game, tries = 600]() mutable {
        return game.behavior->prepare_for_dialogue() || --tries == 0;
    });
    game.pet();
    co_await frames(1);
    verify(game.session->view("events").contains("first_petted") && access.allows_world_input(),
           "pet_service_records_touch_without_locking_world");
    game.behavior->end_petting();
    verify(game.animator->processing() && game.animator->blinking(),
           "main_uses_layered_crow_animation");

    // Both values are needed later: come_back() waits for the greeting, and the name is looked for
    // after the restart.
    verify(game.teach_greeting(GREETING) && game.update_identity(CROW_NAME),
           "name_and_greeting_editors_save_valid_input");
    // Made after the good values on purpose: these calls must be refused, and the values above
    // have to stay in place for the later steps.
    verify(!game.teach_greeting("\n") && !game.update_identity(""),
           "editors_reject_empty_or_multiline_input");
}

Sequence GameplayQa::come_back() {
    RoomDirector& director = *gameplay_->director;
    // The story's topics are marked as seen by now, so an arrival should pick one of the daily
    // ones.
    director.arrive();
    verify(director.current_topic().starts_with("s_daily_"),
           "first_later_arrival_selects_daily_mood_topic");
    // Takes the last option each time, and stops after 50 steps even if the topic still goes on.
    for (int step = 0; step < 50 && director.runner->active; ++step) {
        answer("", false);
        co_await frames(1);
    }
    director.close();
    director.arrive();
    // It speaks once it stands and has turned round.
    co_await until([this, tries = 600]() mutable { return shows_text(GREETING) || --tries == 0; });
    verify(shows_text(GREETING), "taught_greeting_is_used_on_later_arrival");
    director.close();
}

void GameplayQa::spend_time_together() {
    GameSession& session = *gameplay_->session;
    Companionship& company = *gameplay_->companionship;
    const auto wallet = [&session](const char* key) {
        return session.view("wallet")[key].to_int();
    };
    // Small rates that can be counted by hand: one second gives one sparkle, and two sparkles give
    // one drop.
    company.seconds_per_sparkle = 1.0;
    company.fixed_per_drop = 2;

    const Json before = session.section("wallet");
    // At this rate 999 seconds would bring 999 sparkles, so even a small leak while paused would
    // change the wallet.
    company.paused = true;
    company.advance(999.0);
    verify(session.section("wallet") == before, "background_time_does_not_generate_currency");
    company.paused = false;

    // A second Companionship reads the same session and must find the quarter second that the
    // first one saved. Its processing is turned off so that it adds no time of its own, and it is
    // freed after the check.
    company.pending_seconds = 0.25;
    company.save_remainder();
    auto& later = make<Companionship>("Later");
    later.bind_session(session);
    later.set_processing(false);
    verify(std::abs(later.pending_seconds - 0.25) < 1e-5,
           "partial_foreground_time_is_saved_and_restored");
    later.free_later();

    // Clears the quarter second left from the check before, so that one second below gives one
    // light with nothing over.
    company.pending_seconds = 0.0;
    company.advance(1.0);
    // A light that has formed is not yet money: the wallet stays at 0 until it is collected.
    verify(company.pending_count() == 1 && wallet("sparkles") == 0,
           "foreground_time_produces_pending_light");
    company.collect_one();
    verify(wallet("sparkles") == 1, "foreground_time_generates_one_sparkle");
    // The second sparkle makes 1 + 1 = 2, which is the price of a drop, so the sparkles return to
    // 0 and one drop appears.
    company.advance(1.0);
    company.collect_one();
    verify(wallet("sparkles") == 0 && wallet("golden_drops") == 1 &&
               session.view("events").contains("first_drop_formed"),
           "sparkles_convert_to_a_real_saved_golden_drop");
}

void GameplayQa::grow_and_harvest() {
    GardenService& garden = *gameplay_->garden;
    const auto wallet = [this](const char* key) {
        return gameplay_->session->view("wallet")[key].to_int();
    };
    // No step of the script has sown anything. The seed must be there already, and sowing again
    // must be refused.
    verify(garden.status().planted && !garden.plant_seed().ok,
           "crow_sows_once_without_player_command");
    // Fixes which buff the watering gives, so that the harvest counted below does not vary between
    // runs.
    garden.buff_picker = [] { return "speed"; };
    // Spends the one drop that spend_time_together() earned; without it the watering fails.
    verify(
        garden.water().ok && gameplay_->planter->growth_stage() == 1 && wallet("golden_drops") == 0,
        "water_button_spends_drop_and_updates_room_model");
    // Time moves first and the garden then catches up with it. Without the sync the harvest would
    // meet the plant as it was before.
    now_value_ += 30.0;
    garden.sync_growth();
    verify(garden.harvest().ok && wallet("peanuts") == 20,
           "actual_maturity_and_harvest_fund_wallet");
    // The second harvest must be refused and the purse must still hold 20, not 40.
    verify(!garden.harvest().ok && wallet("peanuts") == 20,
           "repeated_harvest_does_not_duplicate_money");
}

Sequence GameplayQa::buy_a_cup() {
    Gameplay& game = *gameplay_;
    ShopService& shop = *game.shop;
    const auto peanuts = [&game] { return game.session->view("wallet")["peanuts"].to_int(); };
    {
        const NoSaving broken(*game.session);
        // The purse holds enough at this point, so the refusal comes from the save. Neither the
        // money nor the ownership may have changed.
        verify(!shop.purchase(CUP).ok && peanuts() == 20 && !shop.owns(CUP),
               "failed_purchase_preserves_money_and_ownership");
    }
    game.ui->open_panel("shop");
    // Goes through the page as a player does: the item is opened first, and then its buy button is
    // pressed.
    co_await press(std::string("item_") + CUP);
    co_await press(std::string("buy_") + CUP);
    // 20 peanuts less the price of 10. The refused second purchase further down must leave the
    // same 10.
    verify(peanuts() == 10 && shop.owns(CUP), "purchase_atomically_spends_peanuts_and_grants_item");
    game.ui->close_panel();
    verify(!shop.purchase(CUP).ok && peanuts() == 10, "repeat_purchase_cannot_charge_twice");
}

void GameplayQa::place_the_cup() {
    Gameplay& game = *gameplay_;
    Placement& placement = *game.placement;
    const auto in_layout = [&game] {
        return game.session->view("layout")["items"].contains(CUP_NODE);
    };
    game.things->begin_item_placement(CUP);
    std::optional<PlacementEvaluation> place;
    // Tries a grid of 4 by 4 points on the desk. The loops run to their end, but `place` is set
    // only while it is empty, so the first valid point wins.
    for (const float x : {-0.75f, 0.75f, 1.1f, -1.25f}) {
        for (const float y : {-0.3f, -0.15f, 0.1f, 0.3f}) {
            const PlacementEvaluation tried =
                placement.evaluate({.id = CUP_NODE, .surface_id = "desk", .uv = {x, y}});
            if (!place && tried.valid())
                place = tried;
        }
    }
    verify(place.has_value(), "purchased_cup_has_a_real_valid_desk_position");
    if (place) {
        // The candidate comes from the placement's own judgement, so confirm() is given a point
        // that was already found valid.
        placement.set_candidate(place);
        verify(placement.confirm() && game.shop->displayed(CUP) && in_layout(),
               "placement_confirmation_saves_ownership_and_pose_together");
    }
    const bool put_away = game.things->store_item(CUP).ok;
    const Node* cup = game.world->find(CUP_NODE);
    // The node may be gone or only hidden once the cup is put away; both are accepted. The layout
    // must not hold it any longer.
    verify(put_away && (!cup || !cup->visible_in_tree()) && !in_layout(),
           "storing_removes_world_item_and_active_layout");
    // The cup is set down once more, because the run after a restart looks for it in the room and
    // in the layout.
    game.things->begin_item_placement(CUP);
    placement.set_candidate(place);
    // Without a valid point or a successful confirm the placement is called off, so that it does
    // not stay open and get in the way of later steps.
    if (!place || !placement.confirm())
        placement.cancel();
}

// A sky, a field and a sun.
Image GameplayQa::test_photo() {
    Image photo(600, 400, Image::Format::RGB);
    // Writes without testing bounds, so each rectangle has to lie inside the picture. The field,
    // for one, ends at 230 + 170 = 400, which is just its height.
    const auto fill = [&photo](int left, int top, int width, int height, Color color) {
        for (int y = top; y < top + height; ++y)
            for (int x = left; x < left + width; ++x)
                for (const int part : {0, 1, 2}) {
                    const float value = part == 0 ? color.r : part == 1 ? color.g : color.b;
                    // Rounds to the nearest step: 1.0 becomes 255, and 0.5 gives 127.5 and so 128.
                    photo.at(x, y)[part] = static_cast<std::uint8_t>(std::lround(value * 255.0f));
                }
    };
    fill(0, 0, 600, 400, Color::hex(0x97b4c4));
    // The rectangles are painted over each other in this order, the sky first over the whole
    // picture.
    fill(0, 230, 600, 170, Color::hex(0xb5c58e));
    fill(80, 70, 90, 90, Color::hex(0xf5d485));
    return photo;
}

void GameplayQa::keep_photos() {
    GameSession& session = *gameplay_->session;
    CollectionService& collection = *gameplay_->collection;
    const std::string fixture = join_path(folder_, "generated_test_photo.png");
    save_png(test_photo(), fixture);
    const Files files;
    const auto bindings = [&session] { return session.section("collection")["frame_bindings"]; };
    {
        // The folder is made first so that its files can be counted. An import whose save fails
        // must leave as many files as there were before.
        files.make_folder(collection.folder());
        const std::size_t before = files.list(collection.folder()).size();
        const NoSaving broken(session);
        verify(!collection.import_photo(fixture).ok &&
                   session.view("collection")["photos"].empty() &&
                   files.list(collection.folder()).size() == before,
               "failed_photo_commit_cleans_unreferenced_images");
    }
    const CollectionService::Result first = collection.import_photo(fixture);
    verify(first.ok && collection.texture(first.id),
           "real_photo_import_creates_managed_image_and_thumbnail");
    // The checks below all need this photo, so the step ends here without it.
    if (!first.ok)
        return;
    bool bound = true;
    for (const char* frame : {"photo_left", "photo_right", "polaroid"})
        bound &= collection.bind_frame(frame, first.id).ok;
    verify(bound, "one_photo_can_bind_two_frames_and_polaroid");
    const MeshNode* left = picture_in(*gameplay_->world, "photo_left");
    const MeshNode* right = picture_in(*gameplay_->world, "photo_right");
    const MeshNode* polaroid = picture_in(*gameplay_->world, "polaroid");
    verify(left && left->visible() && polaroid && polaroid->visible(),
           "room_displays_personal_photo_in_furniture");
    // The two frames show the same photo, yet they must not share a material, or a change to one
    // would show in the other.
    verify(left && right && left->active_material(0) != right->active_material(0),
           "each_frame_uses_an_independent_material");
    {
        const NoSaving broken(session);
        // A delete that cannot be saved must keep both sides: the file on disk and all three
        // bindings.
        verify(!collection.delete_photo(first.id).ok &&
                   files.exists(collection.image_path(first.id, CollectionService::Size::FULL)) &&
                   bindings().size() == 3,
               "failed_delete_preserves_files_and_all_bindings");
    }
    // The same file is imported again to have a photo that can be deleted while the first stays in
    // use.
    const CollectionService::Result second = collection.import_photo(fixture);
    if (second.ok) {
        collection.bind_frame("photo_left", second.id);
        // Asked for before the delete, so that the file can still be looked for when the photo is
        // gone.
        const std::string file = collection.image_path(second.id, CollectionService::Size::FULL);
        verify(collection.delete_photo(second.id).ok && !bindings().contains("photo_left") &&
                   !files.exists(file),
               "confirmed_delete_clears_bindings_before_removing_managed_files");
    }
    // Gives the left frame its first photo back. The run after a restart expects three bindings.
    collection.bind_frame("photo_left", first.id);
}

void GameplayQa::read_anew() {
    const GameSession& live = *gameplay_->session;
    // A second session on the same path takes everything from disk, so what lives only in the
    // memory of the running one is found out.
    GameSession fresh;
    fresh.initialize(live.storage->path);
    bool same = true;
    for (const char* section : {"identity", "collection", "inventory"})
        same &= fresh.section(section) == live.section(section);
    verify(same, "fresh_session_restores_names_photos_inventory_from_disk");
}

Sequence GameplayQa::show_pages() {
    WorldUi& ui = *gameplay_->ui;
    // Held as a Ref, because it is used again after pauses in which the sheet could go away.
    const Ref<Control> sheet(&ui.sheet());
    ui.close_panel();
    co_await seconds(0.8);
    co_await comes_to_rest(sheet);
    capture("room_with_photo");
    for (const char* page : {"garden", "shop", "collection"}) {
        gameplay_->director->close();  // while the crow speaks, no page opens
        ui.open_panel(page);
        co_await seconds(0.8);
        co_await comes_to_rest(sheet);
        // `page` is a pointer to characters; comparing it as a string_view compares the text and
        // not the address.
        if (page == std::string_view("shop"))
            co_await draw_cards();
        capture(page);
    }
    // Runs only when asked for and where the picker really uses the device's own bridge.
    if (arguments().has("--native-picker-qa") && gameplay_->photos->picker->uses_native_bridge())
        co_await open_phones_picker();
    ui.close_panel();
    co_await frames(1);
}

// The picture of one card in a frame, and only in frames that are seen.
Sequence GameplayQa::draw_cards() {
    constexpr int CARDS = 32;  // in view and around it
    // Ends at once when there is no picture taker. Each turn takes one picture, then waits a frame
    // so the next card can be drawn.
    for (int i = 0; i < CARDS && picture_taker(); ++i) {
        (void)picture_taker()->take(*tree());
        co_await frames(1);
    }
}

// From the page that shows the photos.
Sequence GameplayQa::open_phones_picker() {
    PhotoPicker& picker = *gameplay_->photos->picker;
    co_await press("import_photo");
    // Kept before the picker is cancelled, to compare it with the id in the state file.
    const std::string request = picker.active_id;
    co_await seconds(2.0);
    std::string text;
    Files().read(picker.files.state, text);
    const Json state = Json::parse(text).value;
    // The state has to carry the id of this request, so a state left by an earlier one does not
    // count as shown.
    verify(!request.empty() && state["id"].to_text() == request && state["presented"].to_bool(),
           "native_ipad_photo_picker_really_presents");
    picker.cancel();
    co_await seconds(0.8);
    // The picker holds the room's touches under its own name while it is open; after the cancel no
    // such entry may remain.
    const auto& access = *gameplay_->world->find<InputCoordinator>(InputCoordinator::NODE);
    verify(std::ranges::count(access.active_overlays(), "photo_picker") == 0,
           "native_picker_cancellation_releases_its_input_lease");
}

// Results are kept by label, so a label used twice keeps only its last value. Give each check its
// own. A failed one is logged at once, and the run goes on.
void GameplayQa::verify(bool value, const std::string& label) {
    last_checked_ = label;
    checks_[label] = value;
    if (!value)
        log_error("GAMEPLAY_QA_FAILED " + label);
}

bool GameplayQa::shows_text(std::string_view text) const {
    // Part of the line is enough, since the greeting may stand among other words.
    return gameplay_->director->shown_line().text.find(text) != std::string::npos;
}

void GameplayQa::capture(const std::string& name) {
    PictureTaker* taker = picture_taker();
    // Without a picture taker no picture is made and that is no failure. The check is recorded
    // only when something goes wrong, so it is absent from a good report.
    if (taker && !save_png(taker->take(*tree()), join_path(folder_, name + ".png")))
        verify(false, "pictures_can_be_saved");
}

// The id is taken by value, because a coroutine lives on across pauses and needs a copy of its
// own. A missing button is logged and passed over; the check that follows shows the effect.
Sequence GameplayQa::press(std::string id) {
    const auto found = gameplay_->ui->buttons.find(id);
    if (found == gameplay_->ui->buttons.end() || !found->second) {
        log_error("There is no button " + id);
        co_return;
    }
    co_await tap_control(Ref<Button>(found->second.get()));
}

Pause GameplayQa::comes_to_rest(Ref<Control> control) {
    constexpr int STILL_FRAMES = 3, MOST_FRAMES = 300;
    CanvasStage& stage = *CanvasStage::of(tree()->root());
    // Waits until the control has stood still. The first look notes its position, and three more
    // at the same place bring `still` to 3; any movement sets it back to 0. A control that
    // vanishes meanwhile counts as still, and after 300 looks the wait ends in any case.
    return until([control, &stage, still = 0, last = Vec2::none(), tries = MOST_FRAMES]() mutable {
        stage.settle();  // a frame that nobody sees places nothing
        const Vec2 now = control ? control->screen_rect().position : last;
        still = now == last ? still + 1 : 0;
        last = now;
        return still >= STILL_FRAMES || --tries == 0;
    });
}

// As a finger would. Without a screen there is nothing to touch.
Sequence GameplayQa::tap_control(Ref<Button> control) {
    // The signal is sent directly here, past the touch handling, so the listeners of the button
    // still run.
    if (!device().screen().visible) {
        control->pressed.emit();
        co_return;
    }
    const Ref<Control> seen(control.get());
    co_await comes_to_rest(seen);  // a page glides in
    // Each list above the button scrolls until it shows it, also when one list lies within
    // another.
    for (Node* above = control ? control->parent() : nullptr; above; above = above->parent())
        if (auto* list = as<ScrollBox>(above))
            list->show(*control);
    // Scrolling may have moved the button, so its place is measured only after it rests again. It
    // may also have gone meanwhile, hence the test below.
    co_await comes_to_rest(seen);
    if (!control)
        co_return;
    const Rect box = control->screen_rect();
    // Aims at the middle: a box at (100, 40) of size (80, 20) is touched at (140, 50).
    InputEvent touch{.kind = InputEvent::Kind::touch,
                     .position = box.position + box.size * 0.5f,
                     .index = QA_FINGER,
                     .pressed = true};
    tree()->dispatch(touch);
    co_await frames(1);
    // The same event is sent again as the release. `handled` is cleared too, because the press may
    // have set it.
    touch.pressed = touch.handled = false;
    tree()->dispatch(touch);
    co_await frames(1);
}

void GameplayQa::finish(const std::string& filename) {
    const GameSession& session = *gameplay_->session;
    const Files files;
    bool written = true;
    const auto write = [&](const std::string& name, const Json& content) {
        // Once a write has failed, `written` stays false, whatever the later ones do.
        written &= files.write(join_path(folder_, name), content.dump(2)).ok;
    };
    const Json profile = session.snapshot();
    // Only the first run writes what is expected. The run after a restart must not replace the
    // file that it compares with.
    if (filename == "report.json")
        write("expected_state.json", profile);
    Json checks = Json::object();
    bool passed = true;
    // One failed check is enough to fail the whole run, while the report still lists them all.
    for (const auto& [label, value] : checks_) {
        checks.set(label, value);
        passed &= value;
    }
    const Vec2 size = tree()->content_size();
    const Json report = Json::object({
        {"passed", passed},
        {"checks", checks},
        {"platform", system_info().name},
        {"viewport", format("(%g, %g)", size.x, size.y)},
        {"profile", session.storage->path},
        {"user_data_dir", user_folder()},
        {"photo_count", profile["collection"]["photos"].size()},
        {"binding_count", profile["collection"]["frame_bindings"].size()},
        {"collection_trace", collection_trace_},
        {"note",
         "Uses a generated fixture; any additional native photo is actively selected by "
         "the user, never automatically chosen."},
    });
    write(filename, report);
    print_line("GAMEPLAY_QA " + report.dump());
    if (!written)
        log_error("The run's report could not be written to " + folder_);
    // On a desktop the result becomes the exit code: 0 only if all checks held and the files were
    // written, otherwise 1.
    if (!system_info().mobile())
        return tree()->quit(passed && written ? 0 : 1);
    // On a phone or tablet the app stays open, so the processing that run() stopped is started
    // again.
    gameplay_->set_processing(true);
    gameplay_->companionship->set_processing(true);
    free_later();
}
