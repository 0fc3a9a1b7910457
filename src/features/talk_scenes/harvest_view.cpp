#include "features/talk_scenes/harvest_view.h"

#include <utility>

#include "features/dialogue/dialogue_director.h"

namespace {

constexpr const char* TOPIC = "s_onb_3";
constexpr const char* EVENT = "plant_harvested";
constexpr double LOOK_AFTER_S = 1.4;

}  // namespace

HarvestView::HarvestView(DialogueDirector& director) : director_(director) {
    director.waiting_for.connect(this, [this](const std::string& event) { wait_for(event); });
    director.topic_finished.connect(this, [this](const std::string&, DialogueDirector::Status) {
        if (std::exchange(opened_, false) && close)
            close();
    });
}

void HarvestView::wait_for(const std::string& event) {
    const int wait = ++wait_;
    if (event != EVENT || director_.runner->topic_id != TOPIC)
        return;
    after(LOOK_AFTER_S, [this, wait] {
        if (wait != wait_ || !director_.waits_for(EVENT) || !open)
            return;
        opened_ = true;
        open();
    });
}
