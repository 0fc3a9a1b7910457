/*
 * Builds the features of the room from two tables, whose rows are joined from top to bottom. A row
 * makes its module, hangs it below `modules` or in the world, binds it to the household and
 * connects it with what is already there. Rows find each other through fields of the Household
 * that an earlier row filled, or by the name a module was given, so the order of the rows matters.
 * The column `after` states such needs, and a check at compile time refuses a table that breaks
 * them.
 */
#include "features/gameplay/gameplay_modules.h"

#include <algorithm>
#include <cstdlib>
#include <span>
#include <string_view>

#include "core/game_session.h"
#include "features/activities/activities.h"
#include "features/at_window/glass_fog.h"
#include "features/at_window/hangings.h"
#include "features/at_window/sparkle_wonder.h"
#include "features/at_window/weather_doll.h"
#include "features/at_window/window_interaction.h"
#include "features/audio/ambience_audio.h"
#include "features/audio/clap_audio.h"
#include "features/audio/crow_audio.h"
#include "features/audio/harvest_audio.h"
#include "features/audio/music_coordinator.h"
#include "features/audio/room_sfx_audio.h"
#include "features/audio/tin_audio.h"
#include "features/audio/toy_audio.h"
#include "features/audio/watering_audio.h"
#include "features/clocks/clock_hands.h"
#include "features/collection/cork_board.h"
#include "features/collection/phone_album.h"
#include "features/collection/photo_picking.h"
#include "features/collection/picture_tin.h"
#include "features/collection/room_photos.h"
#include "features/companionship/companion_audio.h"
#include "features/companionship/companion_session.h"
#include "features/crow_anim/crow_contact_shadow.h"
#include "features/crow_interaction/crow_carry.h"
#include "features/crow_interaction/crow_haul.h"
#include "features/crow_interaction/interaction_pages.h"
#include "features/crow_interaction/send_crow.h"
#include "features/crow_views/crow_camera_adapter.h"
#include "features/crow_views/follow_view.h"
#include "features/crow_views/resting_gaze.h"
#include "features/edit_mode/edit_mode.h"
#include "features/edit_mode/room_things.h"
#include "features/gameplay/leaving.h"
#include "features/gameplay/next_day.h"
#include "features/gameplay/reminders.h"
#include "features/gameplay/save_trouble.h"
#include "features/gameplay/talk_hookup.h"
#include "features/garden/garden_service.h"
#include "features/garden/harvest_fx.h"
#include "features/garden/harvest_pop.h"
#include "features/garden/harvest_reaction.h"
#include "features/garden/plant_care.h"
#include "features/garden/pot_boosts.h"
#include "features/garden/watering_fx.h"
#include "features/play/beanbag_hands.h"
#include "features/play/lively_goods.h"
#include "features/play/play_hub.h"
#include "features/play/play_together.h"
#include "features/play/play_toys.h"
#include "features/record_player/crow_music_reaction.h"
#include "features/record_player/kept_light.h"
#include "features/record_player/record_player.h"
#include "features/record_player/record_songs.h"
#include "features/record_player/record_tap_handler.h"
#include "features/room_set/room_defaults.h"
#include "features/room_set/room_set_core.h"
#include "features/room_set/soft_beanbag.h"
#include "features/room_set/tear_calendar.h"
#include "features/shop/dressing.h"
#include "features/shop/rules_dev.h"
#include "features/shop/shop_service.h"
#include "features/sparkle/companionship.h"
#include "features/sparkle/sparkle_integration.h"
#include "features/sparkle/stone_counter.h"
#include "features/talk_scenes/dialogue_dev.h"
#include "features/talk_scenes/room_director.h"
#include "features/tea/pot_steam_hint.h"
#include "features/tea/tea_set.h"
#include "features/tea_time/tea_time.h"
#include "features/touch/touch_page.h"
#include "features/touch/view_taps.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "features/usage/usage_hooks.h"
#include "features/usage/usage_upload.h"
#include "features/window/weather_dolls.h"
#include "lookdev/dev_pages.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "sky/room_environment.h"
#include "ui/privacy_notice.h"

namespace {

// Listens to other features, so its row stands near the end of the table. Whatever the room may
// lack is tested before it is connected; the garden, companionship, director and interactions are
// used directly and must exist by now.
void join_usage(Household& gameplay, const char* name) {
    join_gameplay<UsageHooks, &Household::usage>(gameplay, name);
    UsageHooks* const usage = gameplay.usage;
    if (auto* notice = gameplay.modules->find<PrivacyNotice>("PrivacyNotice"))
        notice->agreed.connect(usage, &UsageHooks::agreed);
    // join_tea makes no tea module when the crow's behavior or animator is missing, so this search
    // can come back empty.
    if (auto* tea = gameplay.modules->find<TeaTime>(TeaTime::NODE)) {
        tea->phase_changed.connect(usage, &UsageHooks::tea_phase_changed);
        // The signal carries two arguments that the hook has no use for; the lambda drops them.
        tea->finished.connect(usage, [usage](TeaTime::Source, bool) { usage->tea_finished(); });
    }
    gameplay.garden->action_completed.connect(usage, &UsageHooks::garden_action);
    gameplay.companionship->stone_formed.connect(usage, &UsageHooks::stone_formed);
    gameplay.companionship->sparkle_collected.connect(usage, &UsageHooks::sparkle_collected);
    gameplay.director->topic_started.connect(usage, &UsageHooks::topic_started);
    if (gameplay.inspection)
        gameplay.inspection->target_activated.connect(usage, &UsageHooks::target_activated);
    if (gameplay.placement)
        gameplay.placement->placement_finished.connect(usage, &UsageHooks::placement_finished);
    // `play` is held as a more general type, and the cast gives null when something other than a
    // PlayHub sits there.
    if (auto* games = as<PlayHub>(gameplay.interactions->play.get())) {
        games->game_started.connect(usage, &UsageHooks::game_started);
        games->game_finished.connect(usage, &UsageHooks::game_finished);
    }
    if (CompanionSession* hour = gameplay.companion_session) {
        hour->started.connect(usage, &UsageHooks::focus_started);
        hour->ended.connect(usage, [usage](const CompanionSession::Result& result) {
            usage->focus_ended(result.mode, result.elapsed_s, result.reason);
        });
        // Asked for later, when the session may be gone. The Ref then tests false and a default
        // plan answers in its place.
        usage->focus_timer = [hour = Ref(hour)] {
            const FocusPlan plan = hour ? hour->plan() : FocusPlan();
            return UsageHooks::FocusTimer{plan.segment_s, plan.count_up};
        };
    }
    // The page is read at the moment of asking, so the hooks need not follow each change of page.
    usage->shop_view = [&ui = *gameplay.ui] {
        return UsageHooks::ShopView{ui.page, ui.page_detail()};
    };
    // An id that the catalog does not know, or a shop that is gone, gives a price of 0.
    usage->price_of = [shop = Ref(gameplay.shop)](const std::string& id) {
        const CatalogItem* item = shop ? shop->item(id) : nullptr;
        return item ? item->price : 0;
    };
}

// join_gameplay always ends in a call of `bind`. This module is made without one, so the field,
// the adding and the name are done by hand.
void join_upload(Household& gameplay, const char* name) {
    gameplay.usage_upload = &gameplay.modules->add(std::make_unique<UsageUpload>());
    gameplay.usage_upload->set_name(name);
}

// The callback keeps the household and not the session itself, so `companion_session` is read when
// somebody starts an activity. It must be filled by then, not yet while this row joins.
void join_activities(Household& gameplay, const char* name) {
    join_gameplay<Activities>(gameplay, name);
    gameplay.modules->find<Activities>(name)->start_together = [&gameplay](std::string_view mode) {
        return gameplay.companion_session->companion_from_star(mode);
    };
}

// The shadow belongs to the world and not to `modules`, so the row's name goes unused and a search
// for that name below `modules` does not find it.
void join_crow_shadow(Household& gameplay, const char*) {
    CrowContactShadow::make(*gameplay.world);
}

// Writes itself into `interactions`, which therefore has to be filled before this row runs. Only
// the menu entry depends on the ui; the camera works for other modules without it.
void join_crow_camera(Household& gameplay, const char* name) {
    auto& camera = gameplay.modules->make<CrowCameraAdapter>(name);
    camera.bind(gameplay);
    gameplay.interactions->camera = &camera;
    if (gameplay.ui)
        gameplay.ui->add_to_menu({"camera", "camera", "跟着它",
                                  [&camera] { camera.enter_follow_view(); },
                                  &CrowFollowView::switched_on});
}

void join_carry(Household& gameplay, const char* name) {
    auto& carry = gameplay.modules->make<CrowCarry>(name);
    carry.bind(gameplay);
    carry.failed = [&gameplay](std::string_view why) { gameplay.ui->toast(why); };
    // Lifting the crow while it keeps somebody company has two outcomes: with keep_on_touch the
    // session is held, otherwise it finishes with the reason "carried". Outside a focus session
    // nothing happens.
    carry.taken_from_work = [&gameplay] {
        if (gameplay.in_focus() && CompanionSession::keep_on_touch())
            gameplay.companion_session->hold_for_carry();
        else if (gameplay.in_focus())
            gameplay.companion_session->finish("carried");
    };
    gameplay.interactions->carry = &carry;
    register_carry_page(carry);
}

// The camera adapter is looked up below `modules` and dereferenced at once, which is why the row
// names "CrowCamera" in its column `after`.
void join_send(Household& gameplay, const char* name) {
    auto& send = gameplay.modules->make<SendCrow>(name);
    send.bind(gameplay, *gameplay.modules->first_below<CrowCameraAdapter>());
    // Handlers from several rows meet in one list. The priority is given along with each, so that
    // it need not follow from the order of joining.
    gameplay.interactions->add_direct_handler(send, SendCrow::PRIORITY);
    register_touch_page(*gameplay.interactions, send);
}

void join_haul(Household& gameplay, const char* name) {
    auto& haul = gameplay.modules->make<CrowHaul>(name);
    haul.bind(gameplay);
    gameplay.interactions->add_direct_handler(haul, CrowHaul::PRIORITY);
    register_haul_page(haul);
}

// Without the piece in the room no module is made and no page registered. The search goes through
// the world, so the piece must already stand there when this row runs.
void join_beanbag(Household& gameplay, const char* name) {
    if (auto* piece = gameplay.world->find<SpaceNode>("beanbag_01")) {
        auto& bag = gameplay.modules->make<SoftBeanbag>(name);
        bag.setup(*piece);
        register_beanbag_page(bag);
    }
}

// The player is part of the world already, so this row makes no module for it and only binds the
// one it finds. The tap handler becomes a child of the player, while the songs hang below
// `modules`; in a room without a player neither exists.
void join_record_player(Household& gameplay, const char*) {
    auto* player = gameplay.world->find<RecordPlayer>(RecordPlayer::NODE);
    if (!player)
        return;
    player->bind(gameplay);
    auto& taps = player->add(std::make_unique<RecordTapHandler>(*player));
    gameplay.inspection->answer_for(RecordPlayer::TARGET, taps,
                                    {.touches = &taps, .priority = 100});
    player->songs = &gameplay.modules->add(std::make_unique<RecordSongs>(gameplay, *player));
}

// Tea needs a crow that can act, so without behavior or animator the whole feature stays out. Code
// that looks for TeaTime must be ready for null, as join_usage is.
void join_tea(Household& gameplay, const char* name) {
    if (!gameplay.behavior || !gameplay.animator)
        return;
    auto& tea = gameplay.modules->make<TeaTime>(name);
    tea.bind(gameplay);
    tea.furnish(make_tea_things());
    // The hint asks for its pot through the callback and gets null for as long as the tea is not
    // ready, so it needs no signal when that changes.
    tea.add(
        std::make_unique<PotSteamHint>([&tea] { return tea.tea_ready() ? tea.pot() : nullptr; }));
    gameplay.interactions->add_direct_handler(tea, TeaTime::PRIORITY);
}

// Hangings are arranged in the edit mode but by rules of their own. The edit mode tells them when
// arranging starts or stops, and gets two callbacks in return: one tries a point, the other lists
// the places. `edit_mode` is dereferenced here, so its row has to come first.
void join_hangings(Household& gameplay, const char* name) {
    join_gameplay<Hangings>(gameplay, name);
    Hangings& hangings = *gameplay.modules->find<Hangings>(name);
    EditMode& arranging = *gameplay.edit_mode;
    arranging.changed.connect(&hangings, &Hangings::set_arranging);
    arranging.own_ways.push_back({[&hangings](Vec2 point) { return hangings.arrange_at(point); },
                                  [&hangings] { return hangings.places(); }});
}

// One doll for each kind in WEATHER_DOLLS, added to the world. A new kind needs an entry there and
// no row here.
void join_weather_dolls(Household& gameplay, const char*) {
    if (arguments().has("--no-weather-doll"))
        return;
    for (const WeatherDollKind& kind : WEATHER_DOLLS)
        gameplay.world->add(std::make_unique<WeatherDoll>(gameplay, kind));
}

// Made only when the switch is given. Alone it adds the wonder and leaves `force` as it is; with a
// value it also sets the strength.
void join_wonder(Household& gameplay, const char*) {
    const auto strength = arguments().value(SparkleWonder::SWITCH);
    if (!strength && !arguments().has(SparkleWonder::SWITCH))
        return;
    auto& wonder = gameplay.world->add(std::make_unique<SparkleWonder>(gameplay));
    // Kept between 0 and 1: "0.4" gives 0.4 and "1.7" gives 1. Text that is no number is read by
    // strtof as 0.
    if (strength)
        wonder.force = std::clamp(std::strtof(strength->c_str(), nullptr), 0.0f, 1.0f);
}

// Needs both the piece on the wall of the world and the inspection that makes it answer; if either
// is missing, no calendar is made.
void join_calendar(Household& gameplay, const char* name) {
    auto* piece = gameplay.world->find<SpaceNode>(TearCalendar::PIECE);
    if (!piece || !gameplay.inspection)
        return;
    gameplay.modules->make<TearCalendar>(name).setup(*piece, *gameplay.session,
                                                     *gameplay.inspection);
}

// One row a line.
// clang-format off
constexpr GameplayModule ROOM_MODULES[]{
    {"Leaving", join_gameplay<Leaving>},  // hears after the others
    {"RoomPhotos", join_gameplay<RoomPhotos>},
    {"CorkBoard", join_gameplay<CorkBoard>},
    {"RoomThings", join_gameplay<RoomThings, &Household::things>},
    {"RoomSetCore", join_gameplay<RoomSetCore>, {"RoomThings"}},
    {"RoomDefaults", join_gameplay<RoomDefaults, &Household::room_defaults>, {"RoomThings"}},
    {"Beanbag", join_beanbag, {"RoomThings"}},
    {"Dressing", join_gameplay<Dressing, &Household::dressing>},
    {"CrowContactShadow", join_crow_shadow},
    {"CrowAudio", join_gameplay<CrowAudio>},
    {"AmbienceAudio", join_gameplay<AmbienceAudio>},
    {"HarvestAudio", join_gameplay<HarvestAudio>},
    {"WateringAudio", join_gameplay<WateringAudio>},
    {"RoomSfxAudio", join_gameplay<RoomSfxAudio>, {"AmbienceAudio"}},
    {"TinAudio", join_gameplay<TinAudio>},
};

// `after` has room for four names, and TalkHookup uses them all. It can name only rows of this
// same table, since each table is checked by itself. It need not list everything a row uses:
// CrowCarry and CrowHaul read `interactions` with an empty column, so read the join function
// before you move a row.
constexpr GameplayModule LATE_MODULES[]{
    {"RoomEnvironment", join_gameplay<RoomEnvironment, &Household::room_environment>},
    {"WorldInteractions", join_gameplay<WorldInteractions, &Household::interactions>},
    {"CrowCamera", join_crow_camera, {"WorldInteractions"}},
    {"RestingGaze", join_gameplay<RestingGaze>},
    {"CrowCarry", join_carry},
    {"SendCrow", join_send, {"CrowCamera"}},
    {"CrowHaul", join_haul},
    {"ClockHands", join_gameplay<ClockHands>},
    {"TearCalendar", join_calendar},
    {"PhotoPicking", join_gameplay<PhotoPicking, &Household::photos>},
    {"EditMode", join_gameplay<EditMode, &Household::edit_mode>},
    {"ViewTaps", join_gameplay<ViewTaps>},
    {"WindowInteraction", join_gameplay<WindowInteraction>},
    {"GlassFog", join_gameplay<GlassFog>},
    {"Hangings", join_hangings, {"EditMode"}},
    {"WeatherDoll", join_weather_dolls},
    {"Sparkles", join_gameplay<SparkleIntegration, &Household::sparkles>},
    {"SparkleWonder", join_wonder},
    {"StoneCounter", join_gameplay<StoneCounter, &Household::stone_counter>, {"Sparkles"}},
    {"PlantCare", join_gameplay<PlantCare, &Household::plant_care>},
    {"WateringFX", join_gameplay<WateringFX>, {"PlantCare"}},
    {"PotBoosts", join_gameplay<PotBoosts>},
    {"HarvestPop", join_gameplay<HarvestPop, &Household::harvest>},
    {"HarvestFX", join_gameplay<HarvestFX>, {"HarvestPop"}},
    {"HarvestReaction", join_gameplay<HarvestReaction>, {"HarvestPop"}},
    {"RecordPlayer", join_record_player},
    {"CompanionAudio", join_gameplay<CompanionAudio, &Household::companion_audio>},
    {"CompanionSession", join_gameplay<CompanionSession, &Household::companion_session>},
    {PlayToys::NODE, join_gameplay<PlayToys>, {"GlassFog"}},
    {LivelyGoods::NODE, join_gameplay<LivelyGoods>},
    {"BeanbagHands", join_gameplay<BeanbagHands>},
    {"PlayHub", join_gameplay<PlayHub>},
    {PlayTogether::NODE, join_gameplay<PlayTogether>},
    {TeaTime::NODE, join_tea},
    {"KeptLight", join_gameplay<KeptLight>},
    {"CrowMusicReaction", join_gameplay<CrowMusicReaction>},
    {"MusicCoordinator", join_gameplay<MusicCoordinator, &Household::music_coordinator>, {"CompanionAudio"}},
    {"Activities", join_activities},
    {"ToyAudio", join_gameplay<ToyAudio>, {PlayToys::NODE, LivelyGoods::NODE, "MusicCoordinator"}},
    {"ClapAudio", join_gameplay<ClapAudio>, {PlayTogether::NODE}},
    {"TalkHookup", join_gameplay<TalkHookup>, {"CrowCamera", "Sparkles", "CompanionSession", "PlayHub"}},
    {"DialogueDev", join_gameplay<DialogueDev>},
    {"PictureTin", join_gameplay<PictureTin>},
    {"PhoneAlbum", join_gameplay<PhoneAlbum>},
    {"Reminders", join_gameplay<Reminders>},
    {"SaveTrouble", join_gameplay<SaveTrouble>},
    {"NextDay", join_gameplay<NextDay>, {"TalkHookup"}},
    {"RulesDev", join_gameplay<RulesDev>},
    {"DevPages", add_dev_pages},
    {"UsageHooks", join_usage, {"CompanionSession", "PlayHub", TeaTime::NODE}},
    {"UsageUpload", join_upload},
};
// clang-format on

constexpr bool in_order(std::span<const GameplayModule> rows) {
    // Row i may name only rows before it. SendCrow has index 5 and names "CrowCamera" at index 2,
    // which lies within first(5), so it passes. A row that names itself, a later row or a
    // misspelled one fails.
    for (std::size_t i = 0; i < rows.size(); ++i) {
        for (const char* other : rows[i].after) {
            // Unused places in `after` are null and are skipped. The names are compared as text,
            // because comparing the pointers would compare addresses.
            if (other && std::ranges::none_of(rows.first(i), [other](const GameplayModule& row) {
                    return std::string_view(row.name) == other;
                }))
                return false;
        }
    }
    return true;
}
// Evaluated by the compiler, so a wrong order stops the build and never reaches a running room.
static_assert(in_order(ROOM_MODULES) && in_order(LATE_MODULES),
              "a module stands before one that its column `after` names");

}  // namespace

// Each row passes its own name on, so the name that `after` checks is also the one a module made
// by join_gameplay can be found by.
void add_room_modules(Household& gameplay) {
    for (const GameplayModule& module : ROOM_MODULES)
        module.join(gameplay, module.name);
}

// A row may decide to add nothing, as the wonder does without its switch. Standing in the table
// therefore does not promise that a module can be found afterwards.
void add_late_modules(Household& gameplay) {
    for (const GameplayModule& module : LATE_MODULES)
        module.join(gameplay, module.name);
}
