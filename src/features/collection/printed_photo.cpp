/*
 * Draws photos that take up their texture when they are first drawn and give it back when they are
 * scrolled far off. In both controls processing doubles as the mark that a picture is loaded: a
 * draw without it loads and switches it on, and `process` drops the texture and switches it off
 * beyond one screen of distance. A print also asks for a sharper copy once it has rested in view.
 */
#include "features/collection/printed_photo.h"

#include <algorithm>
#include <utility>

#include "platform/canvas/canvas.h"
#include "platform/tree/scene_tree.h"

namespace {

constexpr float SHADOW = 20;                               // room around the paper
constexpr float MOST_LEFT = -0.009f, MOST_RIGHT = 0.011f;  // radians
constexpr double RESTS_S = 0.15;                           // or the player is scrolling past it

// Below 0 while a part is in view, else the gap in screen heights. In a view 800 high, a top edge
// at 1600 gives (1600 - 800) / 800 = 1, and a control from 100 to 300 gives -0.375. The limit of 1
// keeps a view without height from dividing by zero.
float screens_away(const Control& control) {
    const float view = std::max(1.0f, control.tree()->content_size().y);
    const Rect at = control.screen_rect();
    return std::max(-at.end().y, at.position.y - view) / view;
}

}  // namespace

PrintedPhoto::PrintedPhoto(const TextureRef& photo, const Look& look, std::size_t seed)
    : PrintedPhoto(Source{photo && photo->height() > photo->width(), [photo] { return photo; }},
                   look, seed) {}

PrintedPhoto::PrintedPhoto(Source photo, const Look& look, std::size_t seed)
    : look_(look),
      photo_(std::move(photo)),
      paper_(std::make_shared<Material>("ui/shaders/photo_card")),
      print_(&make<Control>("Print")) {
    set_pointer_mode(PointerMode::IGNORE);
    // From 0 to 1 with both ends included: a seed of 498 gives 0.5 and so a turn of 0.001.
    const float share = static_cast<float>(seed % 997) / 996.0f;
    const float turn = lerp(MOST_LEFT, MOST_RIGHT, share);
    paper_->set("margin", SHADOW);
    paper_->set("lift", 0.12f);
    paper_->set("turn", turn);
    paper_->set("seed", share * 17.0f);
    paper_->set("look", look.ink);
    print_->set_pointer_mode(PointerMode::IGNORE);
    print_->set_pivot({0.5f, 0.5f});
    print_->set_rotation(turn);
    print_->set_material(paper_);
    print_->on_draw = [this](Canvas& canvas) { draw_print(canvas); };
    set_processing(false);
}

void PrintedPhoto::draw_print(Canvas& canvas) {
    if (!processing()) {
        set_processing(true);
        sharpened_ = false;
        rested_s_ = 0.0;
        pixels_ = canvas.pixels_per_unit();
        if (TextureRef texture = photo_.load())
            paper_->set("photo", std::move(texture));
    }
    canvas.rect({{}, print_->size()}, WHITE);
}

void PrintedPhoto::process(double dt) {
    const float away = screens_away(*this);
    if (away > 1.0f) {
        paper_->set("photo", TextureRef());
        set_processing(false);
        return;
    }
    rested_s_ = away < 0.0f ? rested_s_ + dt : 0.0;
    // The order counts: `sharpened_` is set only when the first two tests let the line go on, so
    // the request goes out once per load.
    if (rested_s_ < RESTS_S || !photo_.sharpen || std::exchange(sharpened_, true))
        return;
    // The shadow is left out: a print 580 wide at 2 pixels per unit asks for 1080. If the print
    // was freed or let go before the answer, that is dropped, or a far photo would hold a texture
    // again.
    photo_.sharpen((print_->size() - Vec2{2 * SHADOW, 2 * SHADOW}) * pixels_,
                   [print = Ref(this)](const TextureRef& sharp) {
                       if (print && print->processing() && sharp)
                           print->paper_->set("photo", sharp);
                   });
}

Vec2 PrintedPhoto::print_size(float width) const {
    const float most = std::min(width, look_.widest);
    return (photo_.upright ? look_.upright : look_.wide) * most;
}

Vec2 PrintedPhoto::measure(float width) const {
    return print_size(width);
}

void PrintedPhoto::arrange() {
    // A column gives it more width than it asked for, a row more height.
    const Vec2 shape = photo_.upright ? look_.upright : look_.wide;
    // The tightest of three limits, with the shape kept. An upright `LARGE_PRINT` in 600 x 448
    // gets min(600, 336, 453.6) = 336, so the paper is 336 x 448.
    const float width = std::min({size().x, size().y * shape.x / shape.y, shape.x * look_.widest});
    const Vec2 paper{width, width * shape.y / shape.x};
    paper_->set("size", paper);
    paper_->set("opening", Vec4{look_.rim, look_.rim, paper.x - look_.rim, paper.y - look_.rim});
    // The print reaches past this control on each side, so the layout counts only the paper.
    place_child(*print_, {{-SHADOW, -SHADOW}, paper + Vec2{2 * SHADOW, 2 * SHADOW}});
}

LazyPhoto::LazyPhoto(std::function<TextureRef()> load)
    : PictureBox({}, Fill::COVER), load_(std::move(load)) {
    set_processing(false);
}

void LazyPhoto::draw(Canvas& canvas) {
    if (!processing()) {
        set_processing(true);
        set_graphic(Graphic(load_()));
    }
    PictureBox::draw(canvas);
}

void LazyPhoto::process(double) {
    if (screens_away(*this) <= 1.0f)
        return;
    set_graphic({});
    set_processing(false);
}
