/*
 * Shows a tin from above, with a clipped mouth in which photo cards fall, get dragged, thrown and
 * knocked. The pile holds the motion; process() steps it, and show() carries the result over to
 * the controls and their shaders. pile_.cards and sheets_ share one index, and the last entry lies
 * on top, so both must be reordered together. Cards that have landed are written to the shared
 * map, from which a later TinCards given the same map lays them down without a fall.
 */
#include "features/collection/tin_cards.h"

#include <algorithm>
#include <cmath>

#include "platform/canvas/canvas.h"
#include "platform/canvas/picture_box.h"
#include "platform/device/folders.h"

namespace {

// The tin is laid out in these units, whatever its size on screen; arrange() scales the whole of
// it.
constexpr Vec2 PICTURE{1024, 768};
constexpr float CORNER = 80, SHADOW = 24, FALLS_EVERY_S = 0.045f;
constexpr float IN_HAND = 0.3f, GROWS = 0.3f, TAP = 12, FASTEST = 900, STIFF = 110;
constexpr int BED = 40;

Graphic sprite(const char* name) {
    return Graphic(Texture::of_file(data_path(std::string("features/collection/tin/") + name),
                                    {.to_linear = false, .repeat = false}));
}

// The file gives the corners as fractions of the picture: 0.25 and 0.5 become 256 and 384. A
// corner without exactly two numbers counts as zero.
Rect mouth_of_tin() {
    const Json mouth = read_data("features/collection/tin/layer_geometry.json")["clip_rect_uv"];
    const auto corner = [&](const char* which) {
        const auto at = mouth[which].items();
        return at.size() == 2 ? Vec2{at[0].to_float(), at[1].to_float()} * PICTURE : Vec2{};
    };
    return {corner("min"), corner("max") - corner("min")};
}

}  // namespace

TinCards::TinCards(const std::vector<Photo>& photos, int older, std::shared_ptr<Lying> lying)
    : lying_(std::move(lying)),
      tin_(&make<Control>("Tin")),
      mouth_(nullptr),
      pile_(Rect{{}, mouth_of_tin().size}) {
    tin_->set_pointer_mode(PointerMode::IGNORE);
    tin_->make<PictureBox>("Body", sprite("tin_box_body_top.png")).set_rect({{}, PICTURE});
    // The mouth is made between body and lid, so that the cards in it are drawn over the one and
    // under the other.
    mouth_ = &tin_->make<Control>("Mouth");
    mouth_->set_pointer_mode(PointerMode::IGNORE);
    mouth_->set_rect(mouth_of_tin());
    mouth_->set_clip(true, CORNER);
    mouth_->on_draw = [this, older](Canvas& canvas) { draw_bed(canvas, older); };
    tin_->make<PictureBox>("Lid", sprite("tin_box_lid_top.png")).set_rect({{}, PICTURE});
    float wait = 0.15f;
    for (const Photo& photo : photos) {
        const auto known = lying_->find(photo.id);
        // Numbers go on where the bed stops: with ten older photos the bed ends at 9 and the first
        // card here is 10.
        const int number = older + static_cast<int>(sheets_.size());
        pile_.cards.push_back(
            known != lying_->end() ? known->second : pile_.falling(number, wait += FALLS_EVERY_S));
        add_sheet(photo);
    }
    // Places the cards before the first frame, so that those still waiting are hidden from the
    // start.
    show();
}

void TinCards::add_sheet(const Photo& photo) {
    const auto paper = std::make_shared<Material>("ui/shaders/photo_card");
    paper->set("size", CardPile::SIZE);
    paper->set("margin", SHADOW);
    // The seed lies between 0 and 96 and follows from the id, so a photo's paper does not change
    // when the cards are reordered.
    paper->set("seed", static_cast<float>(std::hash<std::string>()(photo.id) % 97));
    paper->set("opening",
               photo.picture ? Vec4{13, 13, CardPile::SIZE.x - 13, CardPile::SIZE.y - 36} : Vec4{});
    if (photo.picture)
        paper->set("photo", photo.picture);
    auto& card = mouth_->make<Control>("Card");
    card.set_pointer_mode(PointerMode::IGNORE);
    card.set_pivot({0.5f, 0.5f});
    // The control is 24 wider than the card on each side, which leaves room for the shadow. The
    // shader is told the same margin, so the two have to change together.
    card.set_size(CardPile::SIZE + Vec2{2 * SHADOW, 2 * SHADOW});
    card.set_material(paper);
    card.on_draw = [&card](Canvas& canvas) { canvas.rect({{}, card.size()}, WHITE); };
    sheets_.push_back({photo.id, &card, paper});
}

// Draws at most the 40 newest of the older photos as plain cards: of 100 it draws numbers 60 to
// 99. Place and colours follow from the number alone, so the bed looks the same at each drawing
// and needs no controls.
void TinCards::draw_bed(Canvas& canvas, int older) const {
    for (int number = std::max(0, older - BED); number < older; ++number) {
        const CardPile::Card card = pile_.resting(number);
        const Rect paper = Rect::around({}, CardPile::SIZE);
        canvas.push(Transform2D::at(card.at, card.angle));
        canvas.round_rect({paper.position + Vec2{-2, 3}, paper.size + Vec2{4, 4}}, 4,
                          Color::hex(0x3a2016, 0.16f));
        canvas.round_rect(paper, 3, Color::hex(number % 2 ? 0xe9dcc0 : 0xe3d4b5));
        canvas.rect({paper.position + Vec2{13, 13}, paper.size - Vec2{26, 49}},
                    Color::hex(number % 3 ? 0xa98d78 : 0x8f8273));
        canvas.pop();
    }
}

// Keeps the picture's 4:3 shape: a width of 400 asks for a height of 300. With no width given it
// asks for 512 by 384. The height limit cuts the height but leaves the width, and arrange() then
// fits the tin inside.
Vec2 TinCards::measure(float width) const {
    const float across = width < ANY ? width : PICTURE.x / 2;
    return {across, std::min(across * PICTURE.y / PICTURE.x, most_height_)};
}

void TinCards::arrange() {
    // The smaller ratio lets the whole tin fit. In 600 by 300 the scale is 0.39, the tin becomes
    // 400 wide, and 100 stays free on either side.
    const float scale = std::min(size().x / PICTURE.x, size().y / PICTURE.y);
    place_child(*tin_, {{(size().x - PICTURE.x * scale) / 2, 0}, PICTURE});
    tin_->set_scale(scale);
}

void TinCards::process(double dt) {
    // A pile at rest costs nothing. A held card keeps this going even when nothing else moves.
    if (pile_.held < 0 && pile_.still())
        return;
    if (pile_.held >= 0) {
        float& height = pile_.cards[static_cast<std::size_t>(pile_.held)].height;
        // A held card rises by 3 a second up to 0.3, so it is fully lifted after a tenth of a
        // second.
        height = std::min(IN_HAND, height + static_cast<float>(dt) * 3);
    }
    pile_.step(static_cast<float>(dt));
    show();
}

void TinCards::show() {
    for (std::size_t i = 0; i < sheets_.size(); ++i) {
        const CardPile::Card& card = pile_.cards[i];
        Control& control = *sheets_[i].control;
        control.set_visible(card.wait <= 0);
        // The pile gives a card's centre, while the control is placed by its corner.
        control.set_position(card.at - control.size() * 0.5f);
        control.set_rotation(card.angle);
        // A card in the hand, at height 0.3, is drawn 9 percent larger.
        control.set_scale(1 + GROWS * card.height);
        sheets_[i].paper->set("turn", card.angle);
        sheets_[i].paper->set("lift", std::min(card.height, 1.0f));
        // Waiting and airborne cards are left out. One that was remembered before keeps its old
        // place in the map until it lands again.
        if (card.wait <= 0 && card.height <= 0)
            (*lying_)[sheets_[i].id] = card;
    }
}

// It comes to lie over the others.
void TinCards::take_up(int card, Vec2 at) {
    // Moves the card to the end and closes the gap: taking up 1 of a, b, c, d gives a, c, d, b.
    // The sheets and the mouth's children follow in the same way, or pictures and motion would
    // part.
    std::rotate(pile_.cards.begin() + card, pile_.cards.begin() + card + 1, pile_.cards.end());
    std::rotate(sheets_.begin() + card, sheets_.begin() + card + 1, sheets_.end());
    mouth_->move_child(*sheets_.back().control, mouth_->children().size() - 1);
    pile_.held = static_cast<int>(pile_.cards.size()) - 1;
    CardPile::Card& taken = pile_.cards.back();
    taken.velocity = {};
    taken.spin = taken.rising = 0;
    // The grip is kept as if the card were not turned, so that the card's present angle can be
    // applied to it at each move.
    grip_ = (at - taken.at).rotated(-taken.angle);
}

void TinCards::pointer(InputEvent& event) {
    const auto touch = pointer_of(event);
    // While a card is held, other fingers are ignored, so a second touch can neither move nor drop
    // it.
    if (!touch || (pile_.held >= 0 && touch->finger != finger_))
        return;
    const Vec2 at = mouth_->to_local(touch->point);
    if (touch->phase == Pointer::Phase::PRESS) {
        event.handled = true;
        finger_ = touch->finger;
        // This adds up the length of the path, not the distance from the start: a finger that
        // circles back to where it began has still moved too far for a tap.
        moved_ = 0;
        last_ = at;
        if (const int card = pile_.at(at); card >= 0)
            take_up(card, at);
        return;
    }
    // The press met no card. A short touch knocks the pile when it lifts; a longer one does
    // nothing.
    if (pile_.held < 0) {
        if (touch->phase == Pointer::Phase::LIFT && moved_ < TAP)
            pile_.knock(at);
        moved_ += (at - last_).length();
        last_ = at;
        return;
    }
    CardPile::Card& card = pile_.cards.back();
    if (touch->phase == Pointer::Phase::MOVE) {
        // Held at its edge, it turns after the finger.
        const Vec2 way = at - last_, arm = grip_.rotated(card.angle);
        // The sideways part of the movement turns the card, more the farther out it is held. With
        // an arm of 100 to the right, 10 downwards turns it by 1000 / 22100, about 0.045. At its
        // centre it does not turn, and STIFF keeps the divisor above zero there.
        card.angle += (arm.x * way.y - arm.y * way.x) / (arm.length_squared() + STIFF * STIFF);
        // Placed after the turn, so that the gripped point stays under the finger.
        card.at = at - grip_.rotated(card.angle);
        moved_ += way.length();
        last_ = at;
        return;
    }
    // The card is let go before the cases below, so a touch that ends without a lift also frees
    // it, though without a throw.
    pile_.held = -1;
    if (moved_ < TAP) {
        pile_.knock(at);
    } else if (touch->phase == Pointer::Phase::LIFT) {
        const Vec2 speed = mouth_->way_to_local(touch->velocity);
        // Keeps the direction and limits the speed to 900: a throw at 1800 is halved. The lower
        // bound of 1 avoids dividing by zero when the finger stood still.
        card.velocity = speed * std::min(1.0f, FASTEST / std::max(speed.length(), 1.0f));
    }
}
