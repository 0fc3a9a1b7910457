/*
 * Draws the shutter and the tin beside it, takes a picture when pressed, and shows the picture on
 * its way. A press ends in snap(), which flashes and then sends a paper card into the tin or, with
 * the tin hidden, a star to the one in the room. Both are made on the parent control and are freed
 * by the last steps of their own flight. The settings are followed in each frame, while places and
 * glass change only when told from outside.
 */
#include "features/ui/photo/shutter.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "features/ui/photo/room_photo.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/picture_box.h"
#include "platform/tree/scene_tree.h"

namespace {

// Points.
constexpr float TOUCH = 64, TIN_TOUCH = 48, TIN_BESIDE = 22, EDGE = 3, ARC = 60;
constexpr float STAR = 18, STAR_ARC = 90;
constexpr float CAMERA_SHARE = 0.46f;    // of the shutter's drawing
constexpr float CARD_SHARE = 0.2f;       // of the view's shorter side
constexpr float IN_MOUTH_SHARE = 0.42f;  // of the tin's width
constexpr Vec2 MOUTH{0.5f, 0.35f};

constexpr double LONGEST_PRESS_S = 0.5;
constexpr float FLASH_S = 0.35f, FLASH = 0.55f;
constexpr float LID_OPEN = -0.6f, LID_NODS = -0.35f;  // radians

// The picture as a paper card on its way.
class SnapCard final : public Control {
public:
    explicit SnapCard(TextureRef picture) : picture_(std::move(picture)) {
        // The card covers the whole view at first and would otherwise catch the taps meant for
        // what lies below.
        set_pointer_mode(PointerMode::IGNORE);
    }

protected:
    void draw(Canvas& canvas) override {
        const Rect all{{}, size()};
        StyleBox paper;
        paper.fill = Tokens::SURFACE;
        paper.set_radius(4);
        paper.shadow = Color::hex(0x1c1612, 0.3f);
        paper.shadow_size = 10;
        paper.shadow_offset = {0, 4};
        canvas.style(paper, all);
        // The paper edge shrinks with the card: 3 points from a width of 75 upwards, 1.6 at a
        // width of 40.
        const float edge = std::min(EDGE, size().x * 0.04f);
        canvas.texture(picture_, all.grown(-edge));
    }

private:
    TextureRef picture_;
};

}  // namespace

Shutter::Shutter(ButtonsById& buttons, RoomPhoto& photo) : photo_(photo) {
    set_name("Shutter");
    set_pointer_mode(PointerMode::IGNORE);
    fill_parent();
    shutter_ = &make<RoomButton>("free_shutter", "shutter", 52);
    shutter_->held_changed.connect([this](bool on) {
        // The limit is fixed as the finger goes down: half a second ahead in glass, none
        // otherwise. Turning to glass or back during the press does not move it.
        if (on)
            may_rest_until_s_ =
                glass_ ? tree()->time() + LONGEST_PRESS_S : std::numeric_limits<double>::infinity();
    });
    shutter_->pressed.connect([this] {
        if (tree()->time() <= may_rest_until_s_)
            snap();
    });
    buttons.insert_or_assign("free_shutter", Ref<Button>(shutter_));
    camera_ = &shutter_->make<PictureBox>("ShutterCamera", PageKit::icon("white/camera"));

    tin_ = &make<RoomButton>("free_tin", "tin_body", 30);
    tin_->pressed.connect([this] { open_tin(); });
    buttons.insert_or_assign("free_tin", Ref<Button>(tin_));
    lid_ = &tin_->make<Control>("Lid");
    lid_->set_pointer_mode(PointerMode::IGNORE);
    // The lid turns about a point near its left edge, as on a hinge, and not about its middle.
    lid_->set_pivot({0.12f, 0.42f});
    lid_->on_draw = [this, lid = PageKit::icon("white/tin_lid")](Canvas& canvas) {
        canvas.icon_shade(lid.icon, {{0, 0.5f}, lid_->size()},
                          Tokens::SPEECH_OUTLINE.with_alpha(glass_ ? 0.25f : 0.5f), 0.9f, 0.5f);
    };
    lid_picture_ = &lid_->make<PictureBox>("Picture", PageKit::icon("white/tin_lid"));
    lid_picture_->fill_parent();
}

void Shutter::lay_out(float bottom, bool phone) {
    const float wide = CanvasLayer::of(*this)->room().x, middle = wide / 2;
    const float drawn = phone ? 44 : 52, tin = phone ? 34 : 40;
    const float beside = wide < RoomButton::CROWDED ? 8 : TIN_BESIDE;
    // What is drawn is smaller than what can be touched: on a phone 44 points within 64.
    shutter_->set_drawn_size(drawn, TOUCH);
    shutter_->set_position({middle - TOUCH / 2, bottom - TOUCH});
    const float camera = CAMERA_SHARE * drawn;
    camera_->set_rect({(shutter_->size() - Vec2{camera, camera}) / 2, {camera, camera}});

    tin_->set_drawn_size(tin, TIN_TOUCH);
    // Puts both middles at one height. The tin's upper edge is (64 + 48) / 2 = 56 points above the
    // bottom, so its middle is at 56 - 24 = 32, as the shutter's is.
    tin_->set_position({middle + TOUCH / 2 + beside, bottom - (TOUCH + TIN_TOUCH) / 2});
    lid_->set_rect({(tin_->size() - Vec2{tin, tin}) / 2, {tin, tin}});
}

// Clear glass is hardly seen on sunlit cloth without a soft shade below it.
void Shutter::draw(Canvas& canvas) {
    if (!glass_)
        return;
    const auto shade = [](float alpha) { return Tokens::SPEECH_OUTLINE.with_alpha(alpha); };
    for (const RoomButton* button : {shutter_, tin_}) {
        if (button->visible())
            canvas.glow(button->position() + button->size() / 2, button->size() * 0.62f,
                        {{0.0f, shade(0.34f)}, {0.6f, shade(0.24f)}, {1.0f, shade(0.0f)}});
    }
}

void Shutter::set_glass(bool on) {
    if (std::exchange(glass_, on) == on)
        return;
    // Made at the first change and shared from then on.
    static const auto glass = std::make_shared<Material>("features/ui/shaders/glass_digits");
    const MaterialRef look = on ? glass : nullptr;
    shutter_->set_glass(look);
    tin_->set_glass(look);
    camera_->set_material(look);
    lid_picture_->set_material(look);
}

// An album has no lid.
void Shutter::sync_look() {
    tin_->set_visible(WITH_TIN.get());
    camera_->set_visible(WITH_TIN.get());
    const bool tin = photo_.to_tin();
    // The lid's visibility doubles as the memory of the last look, so the icon is set only when
    // the place for pictures changes.
    if (lid_->visible() == tin)
        return;
    lid_->set_visible(tin);
    tin_->set_icon(PageKit::icon(tin ? "white/tin_body" : "album"));
}

void Shutter::snap() {
    const Image image = photo_.take();
    // Nothing was taken, for instance because the last picture is still being saved, so nothing
    // flashes or flies.
    if (image.empty())
        return;
    flash();
    if (!tin_->visible())
        fly_star();
    else
        fly(std::make_shared<Texture>(image));
}

// Without a tin beside the shutter, a light flies to the one in the room.
void Shutter::fly_star() {
    if (reduce_motion)
        return;
    auto& star = parent_control()->make<PictureBox>("Star", PageKit::icon("white/star"));
    star.set_color(Tokens::GLOW);
    star.set_size({STAR, STAR});
    star.set_pivot({0.5f, 0.5f});
    const Vec2 from = CanvasLayer::of(*this)->room() / 2, to = tin_in_room();
    const auto way = star.tween();
    // 4t(1 - t) is 0 at both ends and 1 halfway, so the star rises 90 points above the straight
    // line in the middle of its way. There it is also largest, at 1.5 times its size.
    way->run(0.8f, Ease::sine_in_out, [&star, from, to](float t) {
        const Vec2 lift{0, -STAR_ARC * 4 * t * (1 - t)};
        star.set_position(lerp(from, to, t) + lift - star.size() / 2);
        star.set_scale(1.0f + 0.5f * std::sin(std::numbers::pi_v<float> * t));
    });
    way->run(0.15f, Ease::linear, [&star](float t) { star.set_opacity(1.0f - t); });
    way->call([&star] { star.free_later(); });
}

void Shutter::flash() {
    auto& light = parent_control()->make<ColorBox>("Flash", Tokens::FROST);
    light.fill_parent();
    light.set_pointer_mode(PointerMode::IGNORE);
    light.set_opacity(FLASH);
    light.fade_to(0.0f, FLASH_S)->call([&light] { light.free_later(); });
}

void Shutter::turn_lid(Tween& tween, float seconds, Ease curve, float angle) {
    // The angle is read from the lid and not passed in, so a turn can begin wherever the lid
    // stands.
    tween.to(
        seconds, curve, angle, [lid = lid_] { return lid->rotation(); },
        [lid = lid_](float now) { lid->set_rotation(now); });
}

void Shutter::fly(const TextureRef& picture) {
    if (reduce_motion) {
        const auto nod = tin_->tween();
        turn_lid(*nod, 0.12f, Ease::sine_out, LID_NODS);
        turn_lid(*nod, 0.15f, Ease::sine_in_out, 0.0f);
        return;
    }
    const Vec2 view = CanvasLayer::of(*this)->room();
    auto& card = parent_control()->make<SnapCard>("SnapCard", picture);
    const auto place = [&card](Vec2 middle, Vec2 size) {
        card.set_rect({middle - size / 2, size});
    };
    // The card keeps the view's proportions, and its longer side becomes a fifth of the view's
    // shorter one: 400 by 800 gives a factor of 0.2 * 400 / 800 = 0.1, so 40 by 80.
    const Vec2 small = view * (CARD_SHARE * std::min(view.x, view.y) / std::max(view.x, view.y));
    const Vec2 mouth = tin_->position() + tin_->size() * MOUTH;
    // Scaled to 0.42 of the tin's width: with a tin of 48, the card of 40 by 80 ends at about 20
    // by 40.
    const Vec2 in_mouth = small * (IN_MOUTH_SHARE * tin_->size().x / small.x);
    place(view / 2, view);

    const auto way = tin_->tween();
    // The steps hold copies of `place`, which itself only refers to the card. The call that frees
    // the card must therefore stay behind the last step that places it.
    way->run(0.28f, Ease::cubic_out, [=](float t) { place(view / 2, lerp(view, small, t)); });
    turn_lid(*way, 0.12f, Ease::sine_out, LID_OPEN);
    way->run(0.36f, Ease::sine_in, [=](float t) {
        const Vec2 lift{0, -ARC * 4 * t * (1 - t)};
        place(lerp(view / 2, mouth, t) + lift, lerp(small, in_mouth, t));
    });
    way->call([&card] { card.free_later(); });
    turn_lid(*way, 0.18f, Ease::back_out, 0.0f);
    // The pivot near the foot lets the tin swell upwards by 8 percent, as if it stayed standing,
    // while it swallows the card.
    tin_->set_pivot({0.5f, 0.9f});
    way->run(0.07f, Ease::sine_out,
             [tin = tin_](float t) { tin->set_scale(lerp(1.0f, 1.08f, t)); });
    way->run(0.1f, Ease::sine_in_out,
             [tin = tin_](float t) { tin->set_scale(lerp(1.08f, 1.0f, t)); });
}
