/*
 * Shows developers a running text of who holds the crow, what its long stay is at, and for each
 * rule whether the wish is allowed or what stands against it. CrowWhy takes holder and refusals
 * from the behaviour, and reaches CrowTend::account, also defined here, through the brain and the
 * LongStays interface.
 */
#include "features/crow/crow_why.h"

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_tend.h"
#include "platform/base/text.h"

namespace {

constexpr double LOOK_EVERY_S = 0.5;

const char* in_words(CrowTend::Phase phase) {
    using enum CrowTend::Phase;
    switch (phase) {
        case NONE:
            return "没有";
        case TRAVEL:
            return "在路上";
        case TURN:
            return "转过身";
        case SUMMON:
            return "拿东西";
        case UNSUMMON:
            return "放东西";
        case STEP:
            return "待着";
        case PAUSED:
            return "被打断，等着回去";
        case NEST:
            return "去睡觉";
    }
    return "";
}

}  // namespace

CrowWhy::CrowWhy(const CrowBehavior& crow) : crow_(crow) {
    set_wrap(true);
    set_text(account());
}

void CrowWhy::process(double dt) {
    if ((look_in_s_ -= dt) > 0.0)
        return;
    // Set anew instead of added to, so one long frame costs one reading and not several in a row.
    look_in_s_ = LOOK_EVERY_S;
    set_text(account());
}

std::string CrowWhy::account() const {
    const std::string holder = crow_.holder();
    std::string words = "谁占着它：" + (holder.empty() ? "没人" : holder) + "\n";
    if (const LongStays* stays = crow_.brain ? crow_.brain->tend() : nullptr)
        words += "久待：" + stays->account() + "\n";
    for (const CrowRules::Row& rule : CrowRules::ROWS) {
        const std::optional<CrowNow> why = crow_.why_not(rule.wish);
        words += std::string("\n") + name_of(rule.wish) + "：" + (why ? name_of(*why) : "可以");
    }
    return words;
}

std::string CrowTend::account() const {
    // A pause that is carried or elsewhere is not gone back to, so it must not get the words for
    // PAUSED, which promise a return.
    const bool lost = phase == Phase::PAUSED && pause_ && (pause_->carried || pause_->elsewhere);
    std::string words = lost ? "被打断，不回去了" : in_words(phase);
    if (active() && !station_id.empty())
        words += " " + station_id;
    if (calm && small_left_ <= 0)
        return words + "；下一步就去";
    if (calm)
        return words + format("；再做 %d 件小事就去（发呆不算）", small_left_);
    // Held at zero once it is due: with next_due_ at 130 and clock at 118 it says 12, with clock
    // at 135 it says 0.
    return words + format("；%.0f 秒后再去", std::max(next_due_ - clock, 0.0));
}
