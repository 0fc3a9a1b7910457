#pragma once

#include <string>

#include "platform/space/space_node.h"

class CrowBehavior;
class NestKeeper;
class OpenBook;

// The crow flies its cushion to a good place, pulls a book out of its bag, sinks down and reads
// line by line; at the end it carries the cushion home.
class SitReading final : public Node {
public:
    static constexpr std::string_view CLAIM = "focus_read";

    void bind(CrowBehavior& actor, NestKeeper& nest);

    void begin(SpaceNode& cushion);
    void finish();    // gets up and carries everything home; tells `done`
    void stop_now();  // everything is home at once, but a crow in the air lands first

    [[nodiscard]] bool busy() const { return step_ != Step::NONE; }
    [[nodiscard]] bool reading() const { return step_ == Step::READ; }
    [[nodiscard]] Vec3 to_book() const;  // from the crow; 0 while there is none

    Signal<> done;

    void process(double dt) override;

private:
    enum class Step {
        NONE,
        LIFT,
        FLY,
        DROP,
        PULL,
        FACE,
        SIT,
        READ,
        RISE,
        HOME_LIFT,
        HOME_FLY,
        HOME_DROP
    };
    struct Place {
        bool valid = false;
        Vec3 point;   // of the cushion and the crow
        Vec3 facing;  // level, of the crow
        Vec3 foot;    // of the book
        Vec3 pages;   // level, where they look
    };

    void enter(Step step);
    void hear(const std::string& event);
    void lift();
    void take_off(Vec3 to);
    void fly();
    void land();
    void pull_book();
    void rise();
    void end();
    void drop_cushion(bool home);
    void lose_book();
    [[nodiscard]] Place find_place() const;
    [[nodiscard]] Place place_at(Vec3 point, float side) const;
    [[nodiscard]] Place any_place(Vec3 point) const;  // there, with no more questions
    [[nodiscard]] Vec3 seat_offset() const;  // from the cushion's origin to where the crow sits
    [[nodiscard]] float seconds(std::string_view clip) const;

    CrowBehavior* actor_ = nullptr;
    NestKeeper* nest_ = nullptr;
    Ref<SpaceNode> cushion_;
    Transform home_;
    Ref<OpenBook> book_;
    Place place_;
    Step step_ = Step::NONE;
    float step_s_ = 0.0f;
    Vec3 from_, to_;
    float flight_s_ = 1.0f;
    bool in_beak_ = false, asked_ = false;
};
