/*
 * Wires the director's hooks and signals to the quiet hour, the games, the camera and the crow.
 * bind sets everything up once: requests from a talk go to on_request, the end of an hour or
 * segment goes to focus_stopped, and the director asks back through user_free, in_close_up and
 * later_place. The light chase is a small state of its own, shared by a cue, the game's end, the
 * topic's end and process. Features that are absent are tested for, and their part is left out or
 * answered with a default.
 */
#include "features/gameplay/talk_hookup.h"

#include <algorithm>

#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "features/audio/crow_audio.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_tend.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_views/crow_camera_adapter.h"
#include "features/dialogue/profile_ops.h"
#include "features/edit_mode/edit_mode.h"
#include "features/household/household.h"
#include "features/play/light_chase.h"
#include "features/play/play_hub.h"
#include "features/shop/dressing.h"
#include "features/sparkle/sparkle_fx.h"
#include "features/sparkle/sparkle_integration.h"
#include "features/talk_scenes/room_director.h"
#include "features/talk_scenes/scene_moments.h"
#include "features/talk_scenes/scene_staging.h"
#include "features/talk_scenes/stage_hint.h"
#include "features/talk_scenes/talk_activity.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "ui/about_info.h"

namespace {

constexpr double MID_S = 600.0, LONG_S = 2700.0;  // of a quiet hour
constexpr const char* MENU = "companion_check";

}  // namespace

void TalkHookup::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    director_ = gameplay.director;
    director_->request_made.connect(this, &TalkHookup::on_request);
    director_->topic_finished.connect(this,
                                      [this](const std::string& topic, DialogueDirector::Status) {
                                          // The menu's object lives as long as its topic;
                                          // open_companion_menu sets it and removes it itself only
                                          // if the menu did not open.
                                          if (topic == MENU)
                                              director_->objects.erase("companion_menu");
                                      });
    if (CompanionSession* session = gameplay.companion_session) {
        session->ended.connect(this, [this](const CompanionSession::Result& result) {
            focus_stopped(result.elapsed_s);
        });
        // A segment's end counts like the hour's end, with the time elapsed so far, so one hour
        // may reach focus_stopped several times.
        session->segment_done.connect(
            this, [this, session](int) { focus_stopped(session->context().elapsed_s); });
    }
    // With no hookup left behind the Ref the answer is yes, so a talk is not held back for good.
    director_->user_free = [me = Ref(this)] { return !me || me->user_free(); };
    director_->in_close_up = [me = Ref(this)] {
        const Inspection* inspection = me ? me->gameplay_->inspection : nullptr;
        return inspection && inspection->rig().mode == CameraRig::Mode::OBJECT;
    };
    director_->later_place = [me = Ref(this)](const std::string& place) {
        return !me || me->crow_at(place);
    };

    // What nobody here can do is not offered.
    games_ = as<PlayHub>(gameplay.interactions->play.get());
    // Without a PlayHub, the hidden peanut and every request that starts with "play_" are turned
    // down; other requests do not depend on it.
    director_->runner->can_do = [games = games_](const std::string& request) {
        return games || (request != "find_hid_peanut" && !request.starts_with("play_"));
    };
    if (!games_)
        director_->content->config.set("hidden_peanut_off", true);
    if (games_)
        join_light_chase();

    director_->runner->help = AboutInfo::help();
    director_->supported_cues.emplace_back("call_help");
    director_->cue_requested.connect(this, [](const std::string& cue) {
        if (cue == "call_help")
            AboutInfo::call_help();
    });
    add_scenes(gameplay);
}

void TalkHookup::add_scenes(Household& gameplay) {
    // Something within a talk needs its view.
    const auto hold_view = [camera =
                                Ref(gameplay.modules->first_below<CrowCameraAdapter>())](bool on) {
        if (camera)
            camera->hold_talk(on);
    };
    if (auto* activity = director_->find<TalkActivity>("TalkActivity"))
        activity->hold_talk = hold_view;

    auto* hint = director_->find<StageHint>("StageHint");
    // Moments and staging need the crow's behavior and the StageHint. TalkActivity has its hook by
    // now and works without them.
    if (!gameplay.behavior || !hint)
        return;
    auto& moments = make<SceneMoments>("SceneMoments");
    moments.bind(gameplay);
    moments.take_touches = [&moments, touches = Ref(gameplay.interactions)](bool on) {
        constexpr int FIRST = 120;
        // Taking and giving back touches are a pair: the handler added for a moment has to be
        // removed by a later call with false.
        if (touches && on)
            touches->add_direct_handler(moments, FIRST);
        else if (touches)
            touches->remove_direct_handler(moments);
    };
    moments.hush_steps = [audio = Ref(gameplay.modules->first_below<CrowAudio>())](bool on) {
        if (audio)
            audio->set_body_quiet(on);
    };
    moments.search_room = [camera =
                               Ref(gameplay.modules->first_below<CrowCameraAdapter>())](bool on) {
        if (camera)
            camera->search_room(on);
    };
    auto& staging = make<SceneStaging>("SceneStaging");
    staging.bind(gameplay, *hint);
    staging.camera = gameplay.interactions->camera;
    staging.hold_talk = hold_view;
    staging.any_sparkle = [lights = Ref(gameplay.sparkles ? gameplay.sparkles->fx : nullptr)] {
        const std::vector<int> ids = lights ? lights->ids() : std::vector<int>();
        // With several lights the first id decides; with none the caller gets Vec3::none() and has
        // to check for it.
        return ids.empty() ? Vec3::none() : lights->world_position(ids.front());
    };
}

// In one story both chase a spot of light, until the player lets it go and the crow has lost it.
void TalkHookup::join_light_chase() {
    director_->supported_cues.emplace_back("light_chase");
    director_->cue_requested.connect(this, [this](const std::string& cue) {
        if (cue != "light_chase")
            return;
        // A finger from an earlier chase must not count for this one, or it would stop at the
        // first search.
        steered_ = false;
        chasing_ = games_->start("light", {});
        // If the game did not start, no game_finished will follow, so the story is told at once
        // that the light is done. The report is deferred to let the cue's own handling end first.
        if (!chasing_)
            defer([this] { director_->report_scene_event("light_done"); });
    });
    games_->game_finished.connect(this, [this](const std::string& game) {
        // The exchange lets one chase report once, and a light game that no story started reports
        // nothing.
        if (game == "light" && std::exchange(chasing_, false))
            defer([this] { director_->report_scene_event("light_done"); });
    });
    director_->topic_finished.connect(this, [this](const std::string&, DialogueDirector::Status) {
        // The flag is cleared before the stop, so a game_finished that comes from it sends no
        // "light_done" to a topic that is already over.
        if (std::exchange(chasing_, false) && games_)
            games_->stop();
    });
}

// Runs on each process. The player must have had a finger on the light at least once; only then
// does a searching crow end the game. chasing_ stays set here, so that game_finished still reports
// to the story.
void TalkHookup::watch_light_chase() {
    const auto* chase = chasing_ && games_ ? as<LightChase>(games_->game()) : nullptr;
    if (!chase)
        return;
    steered_ |= chase->finger;
    if (steered_ && chase->state() == LightChase::State::SEARCH)
        games_->stop();
}

void TalkHookup::on_request(const std::string& request) {
    CompanionSession* hour = gameplay_->companion_session;
    if (!hour)
        return;
    if (request == "companion_study" || request == "companion_relax") {
        // What follows the prefix is the mode: "companion_study" gives "study".
        const std::string mode = request.substr(std::string_view("companion_").size());
        // Chosen from the menu it would begin without a word.
        const std::string& topic = director_->runner->topic_id;
        // The topic in which the player chose decides how the hour begins: from the chat hub, as
        // the first one in the two onboarding topics, or after a breath from anywhere else.
        if (topic == "chat_hub")
            hour->companion_from_star(mode);
        else if (topic == "s_onb_5" || topic == "s_onb_companion")
            hour->request_first(mode);
        else
            hour->request_after_breath(mode);
    } else if (request == "companion_end") {
        hour->finish("user");
    }
}

// A long hour is remembered; after the first ones the crow wants to breathe with the player.
void TalkHookup::focus_stopped(double elapsed_s) {
    const Json& config = director_->content->config;
    // The setting is in minutes and the constant in seconds. Without a setting the limit is 45
    // minutes, and exactly 2700 s reaches it.
    if (elapsed_s >= 60.0 * config["focus_long_min"].to_real(LONG_S / 60.0))
        director_->runner->commit_ops({dialogue::change("today", {{"id", "focus_long"}})});
    const Json& rest = config["rest_breathe"];
    const std::string& scene = rest["scene"].to_text();
    // All of these must hold before the crow offers to breathe. With the default limits, 12
    // minutes on the third visit are enough; 9 minutes, or a fourth visit, are not.
    if (!director_->initiative_allows("rest_breathe") || !director_->content->is_available(scene) ||
        gameplay_->session->view("events").contains("breath_learned") ||
        elapsed_s < rest["min_elapsed_s"].to_real(MID_S) ||
        director_->records()["visits"].to_real() > rest["max_visits"].to_real(3.0))
        return;
    // The scene is only laid ready here and not started; the pose, if one is set, is performed
    // right away.
    director_->tap_scene = scene;
    if (const std::string& pose = rest["pose"].to_text(); !pose.empty())
        director_->perform(pose, "", "");
}

void TalkHookup::open_companion_menu() {
    const CompanionSession* session = gameplay_->companion_session;
    // Outside a quiet hour there is nothing to go on with, so an ordinary chat opens.
    if (!session || session->mode().empty()) {
        director_->open_chat();
        return;
    }
    const double elapsed_s = session->context().elapsed_s;
    director_->objects.set("companion", session->mode());
    // 599 s is "short", 600 s is "mid" and 2700 s is "long". Both facts are set before the busy
    // check, so a talk already under way finds them fresh as well.
    director_->objects.set("companion_time", elapsed_s >= LONG_S  ? "long"
                                             : elapsed_s >= MID_S ? "mid"
                                                                  : "short");
    if (director_->is_busy())
        return;
    // The object has to be there before the menu is asked for, and must not stay behind if the
    // menu is refused.
    director_->objects.set("companion_menu", "open");
    if (!director_->open_menu(MENU))
        director_->objects.erase("companion_menu");
}

// Nothing has the player's hands.
bool TalkHookup::user_free() const {
    const auto* rig = gameplay_->rig;
    const Inspection* inspection = gameplay_->inspection;
    const WorldInteractions* touches = gameplay_->interactions;
    // Without a rig nobody knows where the player looks, which counts as elsewhere. A missing
    // inspection, interactions or ui, on the other hand, hinders nothing.
    const bool elsewhere =
        !rig || (rig->mode != CameraRig::Mode::ROOM && rig->mode != CameraRig::Mode::FOLLOW);
    return !elsewhere && !gameplay_->edit_mode->on() && !gameplay_->dressing->underway() &&
           !(inspection && (inspection->window_mode() || !inspection->active_id.empty() ||
                            inspection->placing())) &&
           !(touches && ((touches->carry && touches->carry->active()) ||
                         (touches->play && touches->play->active()))) &&
           !(gameplay_->ui && gameplay_->ui->menu_open()) &&
           InputCoordinator::room_is_free(*gameplay_->world);
}

// Some murmurs belong to the window sill: until the crow is there, it is drawn to it.
bool TalkHookup::crow_at(const std::string& place) const {
    constexpr const char* SILL = "relax.sill";
    constexpr float DRAWN_S = 30.0f;
    const CrowBehavior* crow = gameplay_->behavior;
    auto* stays = crow && crow->brain ? crow->brain->find<CrowTend>("CrowTend") : nullptr;
    // Only the sill has a condition; the crow counts as being at any other place.
    if (place != "sill")
        return true;
    if (!stays)
        return false;
    // It has arrived once it has that station, is in the STEP phase and no longer moves. Being on
    // its way is not enough.
    if (stays->station_id == SILL && stays->phase == CrowTend::Phase::STEP && !crow->is_moving())
        return true;
    // Asking also has an effect: an idle crow is sent to the sill. The answer is still no, so the
    // caller has to ask again later. A stay already under way is not disturbed.
    if (!stays->active())
        stays->suggest(SILL, DRAWN_S);
    return false;
}

void TalkHookup::process(double) {
    watch_light_chase();
    if (sparkle_told_ || !gameplay_->sparkles || !gameplay_->sparkles->fx ||
        !gameplay_->session->view("events").contains("onboarding_done"))
        return;
    const SparkleFX& lights = *gameplay_->sparkles->fx;
    // Tried again on each process until the director accepts it or the topic turns out to have
    // been seen; after that sparkle_told_ ends the search.
    if (lights.visible() && !lights.ids().empty())
        sparkle_told_ = director_->first_sparkle_seen() ||
                        gameplay_->session->view("dialogue")["seen_topics"].contains(
                            director_->content->config["first_sparkle"].to_text());
}
