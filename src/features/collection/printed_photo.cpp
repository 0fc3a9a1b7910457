#include "features/collection/printed_photo.h"

#include <algorithm>
#include <utility>

#include "platform/canvas/canvas.h"

namespace {

constexpr float SHADOW = 20;                               // room around the paper
constexpr float MOST_LEFT = -0.009f, MOST_RIGHT = 0.011f;  // radians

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
    print_->on_draw = [this](Canvas& canvas) {
        if (const auto load = std::exchange(photo_.load, {}))
            if (TextureRef texture = load())
                paper_->set("photo", std::move(texture));
        canvas.rect({{}, print_->size()}, WHITE);
    };
}

Vec2 PrintedPhoto::print_size(float width) const {
    const float most = std::min(width, look_.widest);
    return (photo_.upright ? look_.upright : look_.wide) * most;
}

Vec2 PrintedPhoto::measure(float width) const {
    return print_size(width);
}

void PrintedPhoto::arrange() {
    const Vec2 paper = print_size(size().x);
    paper_->set("size", paper);
    paper_->set("opening", Vec4{look_.rim, look_.rim, paper.x - look_.rim, paper.y - look_.rim});
    place_child(*print_, {{-SHADOW, -SHADOW}, paper + Vec2{2 * SHADOW, 2 * SHADOW}});
}

void LazyPhoto::draw(Canvas& canvas) {
    if (const auto load = std::exchange(load_, {}))
        if (TextureRef photo = load())
            set_graphic(Graphic(std::move(photo)));
    PictureBox::draw(canvas);
}
