/*
 * Presents the whole table as one TeaTable: it owns the layout, finds the nodes and passes touches
 * and questions about the pot to its session. The session holds the state of the finger and the
 * pot.
 */
#pragma once

#include "features/tea/tea_session.h"

class TeaLight;

// Both cups, the pot, its stream and what a finger does with them.
class TeaSet final : public TeaTable {
public:
    explicit TeaSet(const Layout& layout);

    [[nodiscard]] TeaSessionSignals& signals() override { return *session_; }
    [[nodiscard]] SpaceNode& cup(TeaCup which) override {
        return which == TeaCup::PLAYER ? *cup_mine_ : *cup_crow_;
    }
    // This is the model, not the carrier above it that the session moves. Its own offset keeps the
    // tipping point in place and should stay as it is.
    [[nodiscard]] SpaceNode& pot() override { return *pot_; }
    [[nodiscard]] Vec3 pot_centre() const override { return session_->pot_centre(); }

    void place_pot(const std::array<Transform, 2>& spots, const Transform& home) override {
        session_->place_pot(spots, home);
    }
    void set_season(std::string_view season) override;
    void set_light(bool on);  // nobody asks for it: the room's own light is warm enough

    [[nodiscard]] bool hit_pot(Vec2 point) const override { return session_->hit_pot(point); }
    [[nodiscard]] std::optional<TeaCup> cup_at(Vec2 point) const override;
    void handle_input(const InputEvent& event) override { session_->handle_input(event); }
    void release() override { session_->release(); }
    void go_on(Vec2 point) override { session_->go_on(point); }
    [[nodiscard]] bool pot_held() const override {
        // True only while the pot is carried; a glide back home does not count.
        return session_->mode() == TeaSession::Mode::DRAG;
    }
    [[nodiscard]] std::optional<TeaCup> pot_over() const override { return session_->pot_over(); }

protected:
    void ready() override;

private:
    const Layout layout_;
    SpaceNode *cup_mine_, *cup_crow_;
    SpaceNode* pot_ = nullptr;
    TeaLight* light_ = nullptr;
    // Set last in the constructor and used without a check by the calls above.
    TeaSession* session_ = nullptr;
};

// All that the tea screen shows.
[[nodiscard]] TeaThings make_tea_things();
