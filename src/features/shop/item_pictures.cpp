/*
 * Draws shop things into textures and hands them to the cards that show them. A card asks again in
 * each frame while it is near the screen and has no picture; the asks gather in a line that is
 * emptied once per frame. One stage is up at a time: one frame sets it up, a later one takes its
 * texture into the store, and the next thing can then follow. A card holds its texture while it is
 * near, and that hold keeps the picture from being thrown out.
 */
#include "features/shop/item_pictures.h"

#include <algorithm>
#include <utility>

#include "features/crow_wear/wearables.h"
#include "features/shop/catalog.h"
#include "features/shop/item_stage.h"
#include "platform/canvas/picture_box.h"
#include "platform/device/clock.h"
#include "platform/space/model_library.h"
#include "platform/space/picture_taker.h"
#include "platform/tree/scene_tree.h"
#include "ui/tokens.h"

namespace {

constexpr std::size_t AHEAD = 4, MOST_KEPT = 40;
constexpr float SIDE = 104;     // points; as large as a card gets
constexpr float AROUND = 0.4f;  // screens above and below that are ready before they are seen
constexpr float COMES_S = 0.2f;

}  // namespace

// Below the picture of a card.
class ItemPictures::Card final : public Node {
public:
    Card(ItemPictures& pictures, PictureBox& box, const CatalogItem& item)
        : pictures_(&pictures), box_(box), item_(std::make_shared<CatalogItem>(item)) {}

protected:
    void process(double) override {
        const float height = tree()->content_size().y;
        const Rect place = box_.screen_rect();
        // On a screen 800 points high, a card counts as near while its top is above 1120 and its
        // bottom below -320.
        const bool near = place.position.y < height * (1 + AROUND) &&
                          place.position.y + place.size.y > -height * AROUND;
        if (near == static_cast<bool>(box_.graphic()) || !pictures_)
            return;
        // Letting go of the graphic also gives up this card's hold on the texture, which `tidy`
        // looks for.
        if (!near)
            return box_.set_graphic({});
        const TextureRef picture = pictures_->picture(item_);
        if (!picture) {
            waited_ = true;
            return;
        }
        box_.set_graphic(picture);
        // A picture that was there at the first ask appears at once; one that had to be waited for
        // fades in.
        if (std::exchange(waited_, false)) {
            box_.set_opacity(0.0f);
            box_.fade_to(1.0f, COMES_S);
        }
    }

private:
    Ref<ItemPictures> pictures_;
    PictureBox& box_;  // the node above
    const std::shared_ptr<const CatalogItem> item_;
    bool waited_ = false;
};

ItemPictures::ItemPictures() : CanvasLayer(0, Unit::POINTS) {
    set_name(NODE);
    join_group(GROUP);
}

void ItemPictures::keep(PictureBox& card, const CatalogItem& item) {
    // The helper is a child of the picture box, so its reference to the box holds as long as it
    // lives.
    card.add(std::make_unique<Card>(*this, card, item));
}

TextureRef ItemPictures::picture(const std::shared_ptr<const CatalogItem>& item) {
    if (const auto kept = kept_.find(item->id); kept != kept_.end()) {
        kept->second.wanted = ++asked_;
        return kept->second.picture;
    }
    // The thing on the stage is not lined up again, or it would be drawn twice.
    if (picture_taker() && in_work_ != item->id)
        waiting_.push_back(item);
    return nullptr;
}

void ItemPictures::finish() {
    if (!stage_->texture())
        return;  // nothing has been drawn yet
    kept_[std::exchange(in_work_, "")] = {stage_->texture(), ++asked_};
    stage_->free_later();
    stage_ = nullptr;
    tidy();
}

// The oldest go first, but none that a card shows.
void ItemPictures::tidy() {
    // A use count of 1 means that the store alone holds the texture. If cards show all of them,
    // the store stays above its limit until a later call.
    while (kept_.size() > MOST_KEPT) {
        auto oldest = kept_.end();
        for (auto kept = kept_.begin(); kept != kept_.end(); ++kept)
            if (kept->second.picture.use_count() == 1 &&
                (oldest == kept_.end() || kept->second.wanted < oldest->second.wanted))
                oldest = kept;
        if (oldest == kept_.end())
            return;
        kept_.erase(oldest);
    }
}

void ItemPictures::process(double) {
    stage_ ? finish() : draw_next();
    // Cards fill the line again before the next frame's turn, so one that was scrolled away drops
    // out by itself.
    waiting_.clear();
}

void ItemPictures::draw_next() {
    // A model still being read stays listed and is dropped on a later pass. This runs only with no
    // stage up, so the model in work is not dropped although its thing has left the line.
    std::erase_if(read_, [this](const std::string& scene) {
        const auto wants = [&](const auto& item) { return item->scene == scene; };
        if (std::ranges::any_of(waiting_, wants) || !models().ready(scene))
            return false;
        models().drop(scene);
        return true;
    });
    // Only a few ahead: each takes memory until its picture is drawn.
    for (std::size_t i = 0; i < std::min(waiting_.size(), AHEAD); ++i) {
        const std::string& scene = waiting_[i]->scene;
        models().request(scene);
        if (!std::ranges::count(read_, scene))
            read_.push_back(scene);
    }
    if (Clock::by_frames() && !waiting_.empty())  // a scripted run repeats exactly
        (void)models().get(waiting_.front()->scene);
    // The first that is ready goes, not the first in line, so a slow model does not hold up the
    // others.
    const auto next = std::ranges::find_if(waiting_, [](const auto& item) {
        return models().ready(item->scene) &&
               (item->kind != CatalogItem::Kind::WEAR || Wearables::ready());
    });
    if (next == waiting_.end())
        return;
    const CatalogItem& item = **next;
    in_work_ = item.id;
    auto& stage = add(std::make_unique<ItemStage>(item, ItemStage::Show::CARD));
    stage.set_shown(false);
    stage.set_size({SIDE, SIDE});
    stage_ = &stage;
}

void ItemPictures::forget() {
    // Emptied before the signal, so that whoever asks in answer to it does not get an old texture.
    kept_.clear();
    forgotten.emit();
}
