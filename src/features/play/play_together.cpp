#include "features/play/play_together.h"

#include "features/gameplay/gameplay.h"
#include "features/play/play_hub.h"
#include "features/play/together_breathe.h"
#include "features/play/together_clap.h"
#include "features/talk_scenes/room_director.h"
#include "features/talk_scenes/talk_activity.h"
#include "features/touch/world_interactions.h"

using Outcome = TalkActivity::Outcome;

void PlayTogether::bind(Gameplay& gameplay) {
    clap = &add(std::make_unique<TogetherClap>(gameplay));
    breathe = &add(std::make_unique<TogetherBreathe>(gameplay));
    if (!gameplay.director)
        return;
    gameplay.director->request_made.connect(this, [this](const std::string& request) {
        if (request == "play_clap")
            defer([this] { clap->start(); });
        else if (request == "breathe_setup")
            defer([this] { breathe->open_setup(); });
    });
    if (auto* talk = gameplay.director->first_below<TalkActivity>())
        join_talk(gameplay, *talk);
}

void PlayTogether::join_talk(Gameplay& gameplay, TalkActivity& talk) {
    talk.clap = [this](const TalkActivity::Over& over) {
        if (!clap->start()) {
            over(Outcome::REFUSED);
            return;
        }
        clap->finished.connect_once(
            this, [over](int claps) { over(claps > 0 ? Outcome::DONE : Outcome::UNTOUCHED); });
    };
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
        hub->game_finished.connect_once(this, [over](const std::string&) { over(Outcome::DONE); });
        after(longest_s, [hub = Ref(hub)] {
            if (hub && hub->game_id() == "breathe")
                hub->stop();
        });
    };
}
