#pragma once

#include <memory>
#include <span>
#include <vector>

#include "platform/base/random.h"
#include "platform/base/texture.h"
#include "platform/space/visual.h"

class Light;
class MeshNode;
class TinBox;

struct RecordLightTuning {
    enum class Style { SLIP, FOLDED, WRITTEN };
    Style style = Style::SLIP;
    float mote_size_m = 0.016f;  // half of it
    float view_dim = 0.35f;      // how dark the window gets while the tin is open; 0: no change
};

// The light of things that are kept: motes fly into a tin and are counted, a glow leaks from under
// its lid, and when it opens they come out as cards that float before the eye.
class RecordLight final : public SpaceNode {
public:
    explicit RecordLight(const RecordLightTuning& tuning = {}) : tuning_(tuning) {}
    void setup(TinBox& tin);

    enum class Begins { AS_SHEET, AS_LIGHT };
    void gather(Vec3 from, Begins as = Begins::AS_SHEET);
    // A card for each spot; without spots one for each mote, side by side before the camera.
    void open(std::vector<Vec3> spots = {}, std::vector<TextureRef> faces = {});
    void close();
    // Brings a card before the eye, so large that it fills `size` of the picture's height.
    void focus(int card, float distance_m = 0.32f, float size = 0.55f);
    void unfocus(float seconds = 0.4f);
    void set_face(int card, TextureRef picture);  // null takes it away
    void set_count(int count);
    void set_focus(bool on, float seconds = 0.8f);
    void flash_at(Vec3 point, float size_m = 0.09f);

    [[nodiscard]] int count() const { return count_; }
    [[nodiscard]] int cards() const { return static_cast<int>(cards_.size()); }
    [[nodiscard]] std::vector<Vec3> default_spots(int cards) const;

    Signal<> gathered, opened, closed;

protected:
    void process(double dt) override;
    void leaving() override;

private:
    struct Card {
        MeshNode* mesh;
        MaterialRef look;
        Vec3 spot;
        float seed;
        float out = 0.0f;  // 1 once it is wholly a card
        bool held = false;
    };
    struct Room {  // what changes while the tin is open
        Ref<Light> window, fill;
        float fill_energy = 0.0f;
        Color fill_color;
        bool remembered = false;
        MeshNode* pane = nullptr;
        MaterialRef pane_look;
    };

    void find_room();
    void build_leak(const Box& tin);
    void build_beam(float width_m);
    MeshNode& make_mote(MaterialRef& look, Vec3 at);
    Sequence gathering(Vec3 from, Begins as);
    Sequence opening(std::vector<Vec3> spots, std::vector<TextureRef> faces);
    Sequence closing();
    void send_out(Card& card, int number);
    void bring_home(Card& card);
    std::shared_ptr<Tween> pose_lid(float seconds, Ease curve, float from, float to);
    void fade_others(float alpha, float seconds);

    [[nodiscard]] float night() const;
    [[nodiscard]] Vec3 lid() const;

    RecordLightTuning tuning_;
    Ref<TinBox> tin_;
    Box box_;  // of the tin without its lid, in the world
    float seam_y_ = 0.0f;
    MaterialRef leak_, beam_look_;
    MeshNode* beam_ = nullptr;
    Room room_;
    Random random_;

    int count_ = 0;
    float leak_k_ = 0.0f, leak_goal_ = 0.0f;
    float flash_ = 0.0f, beam_k_ = 0.0f, focus_k_ = 0.0f;
    double seconds_ = 0.0;
    std::vector<std::unique_ptr<Card>> cards_;
    int focused_ = -1;
    Ticket course_;
    std::shared_ptr<Tween> focus_move_, dim_;
};
