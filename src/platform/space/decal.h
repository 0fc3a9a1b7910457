#pragma once

#include "platform/space/visual.h"

// No decal lies on it, nor on anything below it.
void keep_bare(Node& thing);

// A picture laid over whatever solid things its box meets, from its +y down: stains, light pools, a
// soft shadow. It takes the shape of what lies below and is laid anew when either moves.
class Decal final : public MeshNode {
public:
    explicit Decal(Vec3 size = Vec3::all(0.1f), Blend blend = Blend::ALPHA);

    void set_size(Vec3 size);
    void set_picture(TextureRef picture) { look_->set("picture", std::move(picture)); }
    void set_color(Color color) { look_->set_color(color); }  // alpha fades all of it
    // Surfaces that lean farther than this from the picture fade out; 0: none does.
    void set_normal_fade(float fade) { change_shape(normal_fade_, fade); }
    // How soon it fades toward the top and the bottom of its box.
    void set_fades(float upper, float lower);

    void lay();  // now, instead of with the next frame

protected:
    void process(double dt) override;
    void placed() override;

private:
    template <typename T>
    void change_shape(T& field, T value) {
        due_ |= field != value;
        field = value;
    }
    void add_from(const MeshNode& thing, Surface& to) const;
    [[nodiscard]] bool lies_as_laid() const;

    MaterialRef look_;
    Vec3 size_;
    float normal_fade_ = 0.5f, upper_fade_ = 0.3f, lower_fade_ = 0.3f;
    bool due_ = true;
    struct Under {
        Ref<const MeshNode> thing;
        Transform place;
    };
    std::vector<Under> under_;  // what it was laid over
};
