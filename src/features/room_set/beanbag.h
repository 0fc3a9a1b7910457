#pragma once

#include <string>

#include "platform/base/vec.h"

// The beanbag, as the crow on it knows it: first of the group `mossglade_beanbag`.
class Beanbag {
public:
    virtual ~Beanbag() = default;
    virtual void play(const std::string& clip) = 0;  // together with the crow's
    [[nodiscard]] virtual bool soft() const = 0;     // its bag stands in the room
    [[nodiscard]] virtual Vec3 seat_point() const = 0;
    virtual void rest_at(Vec3 point, float weight) = 0;  // the crow's body, every frame
    virtual void rest_release() = 0;
};

// Its sounds, in the group `beanbag_audio`. Everything runs from 0 to 1.
class BeanbagSounds {
public:
    virtual ~BeanbagSounds() = default;
    virtual void on_press(float strength) = 0;
    virtual void on_squeeze(float amount, float speed) = 0;
    virtual void on_release(float from_amount) = 0;
    virtual void on_rustle(float strength) = 0;
    virtual void on_push(float strength) = 0;
};
