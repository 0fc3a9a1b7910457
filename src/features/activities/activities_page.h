#pragma once

#include "features/activities/activities.h"
#include "features/ui/page.h"

// Things to do together with the crow. What the player has not learned yet is dim, and tells how it
// will be.
class ActivitiesPage final : public Page {
public:
    ActivitiesPage(Household& gameplay, WorldUi& ui);

    [[nodiscard]] Look look() const override { return {}; }
    void build(PageSpace& page) override;

private:
    void choose_breath(PageSpace& page);
    void together(PageSpace& page);
    void small_activities(PageSpace& page);
    void pick(const Activities::Small& activity);
    void start_together(const std::string& mode);

    Activities& activities_;
    WorldUi& ui_;
    bool chooses_breath_ = false;
    std::string unlock_hint_;  // the activity that tells how it will be learned
};
