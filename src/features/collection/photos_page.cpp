/*
 * Draws a page with two faces: the heap of photos with their list by day, or a single photo with
 * what can be done with it. `build` reads the photos anew from the session and chooses the face by
 * `selected_`, which `open` sets before it turns the page. Frames are filled and emptied through
 * `bind`, where an empty photo id stands for no photo. `lying_` is shared with the heap that a
 * build makes, so what it holds outlives a rebuild.
 */
#include "features/collection/photos_page.h"

#include <algorithm>

#include "core/game_session.h"
#include "features/collection/pending_photos.h"
#include "features/collection/photo_picking.h"
#include "features/collection/printed_photo.h"
#include "features/edit_mode/room_things.h"
#include "features/household/household.h"
#include "features/room_set/tin_box.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/device/clock.h"
#include "platform/space/space_node.h"

namespace {

constexpr const char* POLAROID = "polaroid";
constexpr Vec2 TILE{130, 150};
constexpr float MARGIN = 8, FOOT = 26;
constexpr float MOST_PILE = 460;

}  // namespace

PhotosPage::PhotosPage(Household& gameplay, WorldUi& ui)
    : gameplay_(gameplay), ui_(ui), collection_(*gameplay.collection) {}

Page::Look PhotosPage::look() const {
    return {.title = ui_.page == "tin" ? "小铁盒" : "我的收藏",
            .whole_screen = true,
            .tint = Tokens::LOG_BG};
}

void PhotosPage::closed() {
    if (gameplay_.tin)
        gameplay_.tin->shut();
}

// An empty id leads back to the pile. The direction is -1 on that way and 1 on the way to a photo.
void PhotosPage::open(const std::string& id) {
    selected_ = id;
    ui_.turn_page(id.empty() ? -1 : 1);
}

void PhotosPage::build(PageSpace& page) {
    std::vector<Photo> photos;  // the newest first
    for (const auto& [id, photo] : gameplay_.session->view("collection")["photos"].entries())
        photos.push_back({photo["added_at"].to_int(), id});
    // The id settles ties. This sort is not stable, so without it photos with an equal `at` would
    // have no fixed order.
    std::ranges::sort(photos, [](const Photo& a, const Photo& b) {
        return a.at != b.at ? a.at > b.at : a.id < b.id;
    });
    list_pending_photos(page, gameplay_);
    // The chosen photo may have been deleted since the last build. Then no id matches, the choice
    // is dropped below and the pile is drawn.
    if (std::ranges::count(photos, selected_, &Photo::id))
        return show_photo(page);
    selected_.clear();
    pile(page, photos);
    page.button(
        page.column, "import_photo", "收进一张照片", [this] { gameplay_.photos->pick_photo(); },
        true);
    page.text(page.column, "照片只留在这台设备，不分析或上传。", Tokens::TYPE.caption,
              Tokens::PANEL_INK3);
    // Offered only to a player who came for one frame. The target is read when the question is
    // answered, not when the page is built.
    if (!ui_.frame_target.empty())
        page.button(page.column, "clear_frame", "清空这个展示", [this] {
            ui_.ask("清空展示？照片仍会留在收藏里。", [this] { bind(ui_.frame_target, ""); });
        });
    if (photos.empty())
        page.text(page.column, "把一个想留住的瞬间收进来吧。");
    days(page, photos);
}

void PhotosPage::pile(PageSpace& page, const std::vector<Photo>& photos) {
    const Json& wallet = gameplay_.session->view("wallet");
    page.text(
        page.column,
        format("%lld 颗花生　·　%lld 滴金雨滴", static_cast<long long>(wallet["peanuts"].to_int()),
               static_cast<long long>(wallet["golden_drops"].to_int())),
        Tokens::TYPE.secondary, Tokens::PANEL_INK2);
    const std::size_t shown = std::min<std::size_t>(photos.size(), TinCards::MOST);
    std::vector<TinCards::Photo> cards;  // the oldest first
    // `photos` runs from new to old, so counting down from `shown` takes the newest ones and still
    // lays them oldest first: with 3 shown the order is 2, 1, 0. `i` is tested before it is
    // lowered, so an empty list gives no turn of the loop.
    for (std::size_t i = shown; i-- > 0;)
        cards.push_back(
            {photos[i].id, collection_.texture(photos[i].id, CollectionService::Size::THUMB,
                                               CollectionService::Where::ROOM)});
    // The heap also learns how many photos were left out. Its height is 62% of the room but at
    // most 460: a room 600 high gives 372, one 800 high would give 496 and gets 460.
    page.column.make<TinCards>("TinCards", cards, static_cast<int>(photos.size() - shown), lying_)
        .set_most_height(std::min(MOST_PILE, CanvasLayer::of(page.column)->room().y * 0.62f));
}

// By the calendar of the whole world, so that a journey moves no photo to another day.
void PhotosPage::days(PageSpace& page, const std::vector<Photo>& photos) {
    std::string day;
    TileGrid* grid = nullptr;
    // Needs the photos sorted by time. A day's photos then follow each other, and a section starts
    // only where the date differs from the one before; unsorted, one day could get several
    // sections.
    for (const Photo& photo : photos) {
        const std::string date = date_text(date_time(static_cast<double>(photo.at), 0));
        if (!grid || date != day) {
            day = date;
            page.section(date);
            grid = &page.tiles(page.column, TILE.x);
        }
        tile(page, *grid, photo);
    }
}

void PhotosPage::tile(PageSpace& page, TileGrid& grid, const Photo& photo) {
    auto& button = grid.make<Button>("Photo");
    StyleBox paper;
    paper.fill = Tokens::SURFACE;
    button.set_style(paper.set_radius(3));
    button.set_min_size({0, TILE.y});
    // The callbacks hold copies of the id, since `photo` belongs to a list that ends with `build`,
    // while the tile is tapped and drawn later.
    button.pressed.connect([this, id = photo.id] { open(id); });
    page.keep("photo_" + photo.id, button);
    auto& picture = button.make<LazyPhoto>("Picture", [&service = collection_, id = photo.id] {
        return service.texture(id, CollectionService::Size::THUMB);
    });
    // The wider foot leaves paper below the picture: a tile 150 high has 150 - 8 - 26 = 116 left
    // for it.
    picture.fill_parent({MARGIN, MARGIN, MARGIN, FOOT});
}

// --- One photo ---

bool PhotosPage::bind(const std::string& frame, const std::string& photo_id) {
    // The result is passed on to the player in either case. The return value lets a caller go on
    // only after success.
    const auto result = collection_.bind_frame(frame, photo_id);
    ui_.show_result(result);
    return result.ok;
}

void PhotosPage::show_photo(PageSpace& page) {
    // A copy, because the callbacks below are called later and `selected_` may have changed by
    // then.
    const std::string id = selected_;
    page.add_back("photo_back", [this] { open(""); });
    page.column.make<PrintedPhoto>(
        "Photo",
        collection_.texture(id, CollectionService::Size::FULL, CollectionService::Where::ROOM),
        LARGE_PRINT, std::hash<std::string>()(id));
    const auto button = [&](Node& parent, const char* name, const char* words, auto act,
                            bool primary = false) -> Button& {
        return page.button(parent, name, words, act, primary);
    };
    if (!ui_.frame_target.empty())
        button(
            page.column, "bind_target", "放入这个展示",
            [this, id] {
                // After a failure the page stays open, so the player can try again or choose
                // another photo.
                if (bind(ui_.frame_target, id))
                    ui_.close_panel();
            },
            true);
    auto& frames = page.column.make<Row>("Frames");
    frames.set_gap(Tokens::SPACE.md);
    button(frames, "bind_left", "左相框", [this, id] { bind("photo_left", id); });
    button(frames, "bind_right", "右相框", [this, id] { bind("photo_right", id); });
    button(page.column, "bind_polaroid", "摆成拍立得", [this, id] { bind(POLAROID, id); });
    // The stand is hidden while it holds no photo, and then there is nothing to move or put away.
    const auto* polaroid = gameplay_.world->find<SpaceNode>(POLAROID);
    if (polaroid && polaroid->visible()) {
        auto& standing = page.column.make<Row>("Polaroid");
        standing.set_gap(Tokens::SPACE.md);
        button(standing, "move_polaroid", "移动拍立得",
               [this] { gameplay_.things->begin_item_placement(POLAROID); });
        button(standing, "clear_polaroid", "收起拍立得", [this] { bind(POLAROID, ""); });
    }
    button(page.column, "delete_photo", "删除照片", [this, id] {
        const Question::Words what{.question = "删除照片后，也会清空它在相框和拍立得里的展示。",
                                   .yes = "删除",
                                   .warns = true};
        ui_.ask(what, [this, id] {
            const auto result = collection_.delete_photo(id);
            // The choice is dropped only when the photo is really gone. After a failure it remains
            // the chosen one.
            if (result.ok)
                selected_.clear();
            ui_.show_result(result);
        });
    }).set_text_color(Tokens::PANEL_DANGER);
}
