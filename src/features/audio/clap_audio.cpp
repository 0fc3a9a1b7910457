/*
 * Follows two signals of the clapping game, one for a clap and one for the burst at its end, and
 * stays silent when bind() finds no PlayTogether.
 */
#include "features/audio/clap_audio.h"

#include <cmath>

#include "features/household/household.h"
#include "features/play/play_together.h"
#include "features/play/together_clap.h"

namespace {

constexpr int CLAPS = 6;
constexpr double SECOND_POP_S = 0.045;

}  // namespace

void ClapAudio::bind(Household& gameplay) {
    auto* together = gameplay.modules->find<PlayTogether>(PlayTogether::NODE);
    if (!together)
        return;
    open(gameplay.modules, "clap", 4);
    together->clap->clapped.connect(this, [this] {
        // Takes count from 1: 0 leads to 1, 5 to 6, and 6 back to 1.
        next_ = next_ % CLAPS + 1;
        play(sounds.take("clap", next_), 0.9f, around(0.5f));
    });
    together->clap->burst.connect(this, [this] {
        play("confetti_pop", 0.8f, around(0.9f));
        after(SECOND_POP_S, [this] { play("confetti_pop", 0.8f, around(0.9f)); });
    });
}
