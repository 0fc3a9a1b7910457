/*
 * Joins the clapping and breathing screens to the talks of the director. bind() makes both
 * screens, answers plain requests once the room is free, and hands the talk its hooks through
 * join_talk(). A hook that can't begin answers REFUSED at once; otherwise it listens for the end
 * of the activity and passes the outcome on. Without a director the screens still exist, but
 * nothing here opens them.
 */
#include "features/play/play_together.h"

#include "core/input_coordinator.h"
#include "features/household/household.h"
#include "features/play/play_hub.h"
#include "features/play/together_breathe.h"
#include "features/play/together_clap.h"
#include "features/talk_scenes/room_director.h"
#include "features/talk_scenes/talk_activity.h"
#include "features/touch/world_interactions.h"

using Outcome = TalkActivity::Outcome;

namespace {

constexpr const char* CLAP_CUE = "clap_tap";

}  // namespace

void PlayTogether::bind(Household& gameplay) {
    clap = &add(std::make_unique<TogetherClap>(gameplay));
    breathe = &add(std::make_unique<TogetherBreathe>(gameplay));
    if (!gameplay.director)
        return;
    gameplay.director->request_made.connect(this, [this, &gameplay](const std::string& request) {
        if (request == "play_clap")
            start(begins_, once_free(gameplay, [this] { clap->start(); }));
        else if (request == "breathe_setup")
            start(begins_, once_free(gameplay, [this] { breathe->open_setup(); }));
    });
    if (auto* talk = gameplay.director->first_below<TalkActivity>())
        join_talk(gameplay, *talk);
}

// The talk that asked for it may still have the room for a moment.
Sequence PlayTogether::once_free(const Household& gameplay, std::function<void()> then) {
    // One frame passes in any case, then up to 30 more while the room is taken, about half a
    // second at 60 frames a second. After that `then` runs even if the room is still not free.
    constexpr int LONGEST_FRAMES = 30;
    co_await frames(1);
    for (int i = 0; i < LONGEST_FRAMES && !InputCoordinator::room_is_free(*gameplay.world); ++i)
        co_await frames(1);
    then();
}

void PlayTogether::join_talk(Household& gameplay, TalkActivity& talk) {
    talk.clap = [this](const TalkActivity::Over& over) {
        if (!clap->start()) {
            over(Outcome::REFUSED);
            return;
        }
        // Connected only after a successful start, so a refusal leaves no listener behind to
        // answer for a later round.
        clap->finished.connect_once(
            this, [over](int claps) { over(claps > 0 ? Outcome::DONE : Outcome::UNTOUCHED); });
    };
    // A line that only wants to hear hands: the talk waits for them by itself.
    gameplay.director->supported_cues.emplace_back(CLAP_CUE);
    gameplay.director->cue_requested.connect(
        this, [this, &talk, director = gameplay.director](const std::string& cue) {
            if (cue != CLAP_CUE || !clap->start())
                return;
            if (talk.hold_talk)
                talk.hold_talk(true);
            clap->finished.connect_once(this, [&talk, director](int) {
                // The talk is let go before the event is reported, so the event doesn't meet a
                // talk that is still held.
                if (talk.hold_talk)
                    talk.hold_talk(false);
                director->report_scene_event("user_clapped");
            });
        });
    talk.breathe = [this](const std::string& rhythm, const TalkActivity::Over& over) {
        if (!breathe->open_setup(rhythm)) {
            over(Outcome::REFUSED);
            return;
        }
        breathe->setup_closed.connect_once(this, [over] { over(Outcome::UNTOUCHED); });
        breathe->finished.connect_once(
            this, [over](bool done) { over(done ? Outcome::DONE : Outcome::STOPPED); });
    };
    talk.breathe_along = [this, &gameplay](double longest_s, const TalkActivity::Over& over) {
        PlayTouch* const games = gameplay.interactions->play.get();
        if (!games || !games->start("breathe", Json::object({{"mode", "calm"}}))) {
            over(Outcome::REFUSED);
            return;
        }
        auto* hub = as<PlayHub>(games);
        // Any end of the game counts as DONE, also when the player stops it early or the time
        // below runs out, since stop() sends game_finished each time.
        hub->game_finished.connect_once(this, [over](const std::string&) { over(Outcome::DONE); });
        // Hub and game are held as Refs, because either may be gone when the time is up.
        after(longest_s, [hub = Ref(hub), game = Ref(hub->game())] {
            if (hub && game && hub->game() == game)  // not one that the player has begun since
                hub->stop();
        });
    };
}
