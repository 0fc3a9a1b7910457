#include "features/shop/item_pictures.h"

#include <algorithm>

#include "features/shop/catalog.h"
#include "features/shop/item_stage.h"
#include "platform/space/model_library.h"
#include "platform/space/picture_taker.h"
#include "ui/tokens.h"

namespace {

constexpr std::size_t AHEAD = 4;
constexpr float SIDE = 76;  // points; as large as a card gets

}  // namespace

ItemPictures::ItemPictures() : CanvasLayer(0, Unit::POINTS) {
    set_name(NODE);
    join_group(GROUP);
}

TextureRef ItemPictures::picture(const CatalogItem& item) {
    if (const auto kept = kept_.find(item.id); kept != kept_.end())
        return kept->second;
    if (picture_taker() && in_work_ != item.id &&
        !std::ranges::count(waiting_, item.id, &CatalogItem::id))
        waiting_.push_back(item);
    return nullptr;
}

void ItemPictures::finish() {
    if (!stage_ || !stage_->texture())
        return;  // nothing has been drawn yet
    const TextureRef picture = stage_->texture();
    kept_.insert_or_assign(in_work_, picture);
    stage_->free_later();
    stage_ = nullptr;
    drawn.emit(std::exchange(in_work_, ""), picture);
}

void ItemPictures::process(double) {
    if (stage_)
        return finish();
    if (!drawn_model_.empty() && !std::ranges::count(waiting_, drawn_model_, &CatalogItem::scene))
        models().drop(drawn_model_);
    drawn_model_.clear();
    // Only a few ahead: each takes memory until its picture is drawn.
    for (std::size_t i = 0; i < std::min(waiting_.size(), AHEAD); ++i)
        models().request(waiting_[i].scene);
    const auto next = std::ranges::find_if(
        waiting_, [](const CatalogItem& item) { return models().ready(item.scene); });
    if (next == waiting_.end())
        return;
    const CatalogItem item = *next;
    waiting_.erase(next);
    in_work_ = item.id;
    drawn_model_ = item.scene;
    auto& stage = add(std::make_unique<ItemStage>(item, ItemStage::Show::CARD));
    stage.set_shown(false);
    stage.set_size({SIDE, SIDE});
    stage_ = &stage;
}

void ItemPictures::forget() {
    kept_.clear();
    forgotten.emit();
}
