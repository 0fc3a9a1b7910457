#pragma once

#include "platform/space/space_node.h"

class CrowAnimator;
class OpenBook;

// The crow tugs a book out of its satchel, far larger than the satchel is. It flies out, lands
// standing before the crow and opens.
class CrowBookFromBag final : public Node {
public:
    void setup(CrowAnimator& animator);

    [[nodiscard]] bool busy() const { return phase_ != Phase::IDLE; }
    void pull_out(OpenBook& book, Vec3 foot, Vec3 toward_reader);
    // Still in the bag, it goes back; once in the air, it stands at once.
    void cancel();

    Signal<> done;
    Signal<> cancelled;

    void process(double dt) override;

private:
    enum class Phase { IDLE, WAIT, HELD, FLY, LAND };
    void hear(const std::string& event);
    void swell(float grow, float stretch, float seconds);
    void give_back();
    void finish();
    void fly();
    void land();
    // Stretched along an axis, thinner across it.
    void shape(float size, float stretch, Vec3 along, Vec3 at);
    [[nodiscard]] Vec3 bag_mouth() const;

    Ref<CrowAnimator> animator_;
    Ref<OpenBook> book_;
    Transform final_;
    Phase phase_ = Phase::IDLE;
    float phase_s_ = 0.0f;
    float grow_ = 0.0f, stretch_ = 1.0f;
    Vec3 left_bag_at_;
    std::shared_ptr<Tween> swelling_;
};
