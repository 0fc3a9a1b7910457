#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "features/collection/card_pile.h"
#include "platform/canvas/control.h"

// The player's photos in the keepsake tin, seen from above. They fall in, hop when the tin is
// tapped, and slide under a finger.
class TinCards final : public Control {
public:
    static constexpr int MOST = 24;  // older ones are only the bed that these lie on
    struct Photo {
        std::string id;
        TextureRef picture;
    };
    using Lying = std::map<std::string, CardPile::Card>;  // by photo

    // The oldest first. Those that `lying` knows are there already, where they were left.
    TinCards(const std::vector<Photo>& photos, int older, std::shared_ptr<Lying> lying);

    void set_most_height(float height) { most_height_ = height, content_changed(); }

protected:
    void process(double dt) override;
    void pointer(InputEvent& event) override;
    [[nodiscard]] bool follows_finger() const override { return pile_.held >= 0; }
    [[nodiscard]] Vec2 measure(float width) const override;
    void arrange() override;

private:
    struct Sheet {
        std::string id;
        Control* control;
        MaterialRef paper;
    };
    void add_sheet(const Photo& photo);
    void draw_bed(Canvas& canvas, int older) const;
    void take_up(int card, Vec2 at);
    void show();

    std::shared_ptr<Lying> lying_;
    Control* tin_;
    Control* mouth_;
    CardPile pile_;
    std::vector<Sheet> sheets_;  // as the pile's cards
    Vec2 grip_, last_;           // on the card; in the mouth
    float moved_ = 0, most_height_ = ANY;
    int finger_ = 0;
};
