/*
 * Builds and runs the controls that lie over the room in edit mode. ready() makes them once,
 * hidden, and the mode's changed signal leads to show(), which starts each visit with a closed
 * drawer. refresh() alone takes a new snapshot of the room's items; it counts the stored ones,
 * rebuilds the tiles and ends in lay_out(). process() swaps the controls when a thing is in the
 * hand and slides the drawer towards drawer_open, and draw_dots() paints from the last snapshot.
 * Whatever changes the items must therefore lead to refresh(), or tiles and dots show the old
 * state.
 */
#include "features/edit_mode/edit_mode_ui.h"

#include <algorithm>

#include "features/edit_mode/edit_mode.h"
#include "features/household/household.h"
#include "features/shop/shop_service.h"
#include "features/talk_scenes/room_director.h"
#include "features/ui/world_ui.h"
#include "platform/base/numbers.h"
#include "platform/canvas/picture_box.h"
#include "platform/space/model_node.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "ui/sliding_tabs.h"
#include "ui/touch_scroll.h"

namespace {

constexpr float MARGIN = 24, BUTTON = 44, BELOW_BUTTON = 14, STORE_ICON = 34, CORNER_ICON = 28;
constexpr float HANDLE = 48, PHONE = 500, CORNER = 18;
constexpr float OPEN_SHARE = 0.55f, OPEN_SHARE_LYING = 0.5f, TALLEST = 320, TALLEST_PHONE = 360;
constexpr float TILE = 76, NAME = 20, TABS = 44, BELOW_TILES = 14;
constexpr Vec2 TILE_GAPS{12, 14};  // at least
constexpr float OPENS_PER_S = 14, BLUR = 3.6f;
constexpr float DOT = 5, LEAST_DOT = 2.5f, LIT_S = 2.4f;
constexpr float DOT_SHARE = 0.17f;   // of a small thing's width: it must not vanish below its dot
constexpr float BESIDE_HELD = 0.3f;  // opacity while the player looks for a place

struct Kind {
    std::string_view id, label;
};
// The tabs are made in this order and kind_ indexes this array, so a tab's number is its row here.
// The empty id lets every stored item through.
constexpr Kind KINDS[]{{"", "全部"}, {"furniture", "家具"}, {"toy", "玩具"}, {"shop", "小店买的"}};

struct Refusal {
    std::string_view code, says;
};
// store_held() looks up the code of a refusal here; one that is not listed gets a general
// sentence.
constexpr Refusal CANT[]{{"supporting_items", "上面还放着东西呢。"},
                         {"tin_stays", "铁盒要留在桌上。"},
                         {"crow_needs_it", "这是乌鸦的窝。"}};

void draw_dot(Canvas& canvas, Vec2 at, float radius, float shown) {
    canvas.circle(at, 1.7f * radius, Tokens::ON_ROOM.with_alpha(0.22f * shown));
    canvas.circle(at, radius, Tokens::ON_ROOM.with_alpha(shown));
}

}  // namespace

// Only the material is set up here. The controls wait for ready(), which needs the tree.
EditModeUi::EditModeUi(Household& gameplay, WorldUi& ui)
    : CanvasLayer(Tokens::LAYERS.hud, Unit::READING),
      gameplay_(gameplay),
      ui_(ui),
      frost_(std::make_shared<Material>("ui/shaders/frost")) {
    set_name("EditModeUI");
    frost_->set("tint", Tokens::MENU_BG);
    frost_->set("blur", BLUR);
}

void EditModeUi::ready() {
    hear_unhandled_input();
    root_ = &make<Control>("Root");
    root_->fill_parent();
    root_->set_pointer_mode(PointerMode::IGNORE);
    root_->set_theme(Tokens::make_panel_theme(*this));
    // Hidden until show(true). While it is, refresh() and process() return at once, so the signals
    // connected below do no work outside edit mode.
    root_->set_visible(false);
    shade = &root_->make<ColorBox>("Shade", Tokens::SHADOW.with_alpha(0.2f));
    dots = &root_->make<Control>("Dots");
    for (Control* over : {shade, dots}) {
        over->fill_parent();
        over->set_pointer_mode(PointerMode::IGNORE);  // the room stays in reach
    }
    dots->on_draw = [this](Canvas& canvas) { draw_dots(canvas); };

    using enum RoomButton::Caption;
    // Each button is also entered in ui_.buttons under its id, in place of an earlier one of that
    // id.
    const auto add = [&](const char* id, const char* icon, float side, const char* words,
                         RoomButton::Caption where) {
        auto& button = root_->make<RoomButton>(id, icon, side);
        button.set_caption(words, where);
        ui_.buttons.insert_or_assign(id, Ref<Button>(&button));
        return &button;
    };
    top_undo = add("edit_undo", "undo", CORNER_ICON, "撤回", RIGHT);
    top_done = add("edit_done", "check", CORNER_ICON, "完成", LEFT);
    store_button = add("edit_store", "store", STORE_ICON, "收起", BELOW);
    EditMode& mode = *gameplay_.edit_mode;
    // Undo asks first because end(false) drops the whole visit, not just the last move; done needs
    // no question.
    top_undo->pressed.connect(&mode, [this, &mode] {
        ui_.ask("这次摆的都不算，回到进来时的样子？", [&mode] { mode.end(false); });
    });
    top_done->pressed.connect(&mode, [&mode] { mode.end(true); });
    store_button->pressed.connect(this, &EditModeUi::store_held);
    // Must come before the signals are connected: show() and refresh() use the drawer, the count
    // and the tiles without asking whether they exist.
    build_drawer();

    mode.changed.connect(this, &EditModeUi::show);
    gameplay_.things->layout_changed.connect(this, &EditModeUi::refresh);
    tree()->resized.connect(this, &EditModeUi::refresh);
}

void EditModeUi::build_drawer() {
    drawer = &root_->make<Control>("StoreDrawer");
    auto& glass = drawer->make<Control>("Glass");
    glass.fill_parent();
    glass.set_material(frost_);
    glass.on_draw = [&glass](Canvas& canvas) {
        StyleBox pane;
        pane.fill = WHITE;
        // Only the upper corners are round, since the drawer's lower edge lies on the bottom of
        // the view.
        pane.radius = {CORNER, CORNER, 0, 0};
        canvas.style(pane, {{}, glass.size()});
    };
    handle_ = &drawer->make<Button>("Handle");
    handle_->set_flat(true);
    handle_->on_draw = [this](Canvas& canvas) {
        const float middle = handle_->size().x / 2;
        canvas.round_rect({{middle - 18, 7}, {36, 4}}, 2, Tokens::PANEL_INK3);
    };
    handle_->pressed.connect([this] { open_drawer(!drawer_open); });
    PageKit kit(drawer->make<Column>("Column"), ui_.buttons);
    column_ = &kit.column;
    auto& title = handle_->make<Row>("DrawerTitle");
    // The row fills the handle; if it took the pointer, a press on the title would not open the
    // drawer.
    title.set_pointer_mode(PointerMode::IGNORE);
    title.set_gap(Tokens::SPACE.sm);
    title.set_align(Align::CENTER);
    title.fill_parent({0, 16, 0, 0});
    kit.text(title, "收纳", Tokens::TYPE.body).set_wrap(false);
    count_ = &kit.text(title, "", Tokens::TYPE.body, Tokens::PANEL_INK2);
    count_->set_wrap(false);

    std::vector<std::string> words;
    for (const Kind& kind : KINDS)
        words.emplace_back(kind.label);
    SlidingTabs& tabs = kit.tabs(words);
    tabs.chosen.connect(this, [this](int index) {
        kind_ = index;
        refresh();
    });
    auto& scroll = column_->make<TouchScroll>("Scroll");
    scroll.set_counts_from_press(true);
    scroll.set_stretch(0, 1);
    tiles_ = &scroll.make<Grid>("Tiles");
    tiles_->set_gaps(TILE_GAPS);
}

// Aim and slide are both set to zero, so the drawer is shut at once instead of sliding. The
// visibility has to be set first: keep_words_above() and refresh() both read it. Dots still
// glowing from an earlier visit are forgotten.
void EditModeUi::show(bool on) {
    root_->set_visible(on);
    drawer_open = false;
    open_ = 0.0f;
    keep_words_above();
    lit_.clear();
    if (on)
        refresh();
}

// Sets only the aim; process() moves open_ there over the next frames. The refresh is needed
// because tiles exist only while drawer_open is set, so closing clears them before the slide is
// over.
void EditModeUi::open_drawer(bool on) {
    drawer_open = on;
    refresh();
}

// Back closes the drawer, then it is as "done". A thing in the hand is dropped first, elsewhere.
void EditModeUi::unhandled_input(InputEvent& event) {
    // In all these cases the event stays unhandled and is left to others: with a thing in the
    // hand, with room input not allowed, or with the edit bar not shown.
    if (!event.is_cancel() || !gameplay_.edit_mode->on() || gameplay_.placement->active ||
        !gameplay_.inspection->world_input_allowed() || !ui_.shows(room_hud::Piece::EDIT_BAR))
        return;
    event.handled = true;
    if (drawer_open)
        open_drawer(false);
    else
        gameplay_.edit_mode->end();
}

// --- The drawer ---

void EditModeUi::refresh() {
    // While hidden, items_ keeps its old content. That does no harm as long as show() makes the
    // root visible before it calls this.
    if (!root_->visible())
        return;
    items_ = gameplay_.things->room_items();
    // Counts everything stored, whatever tab is chosen.
    const auto stored = std::ranges::count_if(items_, &RoomThings::Item::stored);
    count_->set_text(std::to_string(stored));
    tiles_->free_children();
    if (drawer_open) {
        const std::string_view kind = KINDS[kind_].id;
        for (const RoomThings::Item& item : items_) {
            // Three conditions in one: stored, and either the tab for everything or the item's own
            // kind.
            if (item.stored && (kind.empty() || item.kind == kind))
                add_tile(item.id, item.id == "polaroid" ? "拍立得" : item.name,
                         gameplay_.things->parts_of(item.id), "store", [this, id = item.id] {
                             // The id is copied into the action because open_drawer() calls
                             // refresh(), which replaces items_; a reference to the item would be
                             // dead before the placement begins.
                             open_drawer(false);
                             gameplay_.things->begin_item_placement(id);
                         });
        }
        // Comes last on every tab, even when nothing is stored, so an open drawer is never without
        // a tile.
        add_tile("restore", "恢复默认", {}, "restore", [this] {
            ui_.ask("恢复成一开始的样子？家具回到原来的位置，收起来的都摆出来；买的东西还在。",
                    [this] {
                        gameplay_.edit_mode->restore_default_layout();
                        refresh();
                    });
        });
    }
    // Also needed with the drawer closed, since a change of the window's size arrives through
    // here.
    lay_out();
}

// Makes one tile with its name below it. An item with parts gets a picture of its model, 4 in from
// each edge; without parts the icon is drawn smaller, 19 in from each edge, which leaves 38 of 76.
void EditModeUi::add_tile(std::string_view id, std::string_view name,
                          const std::vector<ModelPicture::Part>& parts, const char* icon,
                          PageKit::Action action) {
    const Rect square{{}, {TILE, TILE}};
    auto& button = tiles_->make<Button>(id);
    button.set_flat(true);
    button.set_min_size({TILE, TILE + NAME});
    button.on_draw = [square](Canvas& canvas) {
        canvas.round_rect(square, 10, Tokens::PANEL_TILE);
    };
    button.pressed.connect(std::move(action));
    if (!parts.empty())
        button.make<ModelPicture>("Picture", parts).set_rect(square.grown(-4));
    else
        button.make<PictureBox>("Icon", Graphic(Icon::load("ui/icons/white/" + std::string(icon))))
            .set_rect(square.grown(-TILE / 4));
    // The prefix keeps tiles apart from other buttons with the same id: the restore tile is
    // entered as "stored_restore".
    ui_.buttons.insert_or_assign("stored_" + std::string(id), Ref<Button>(&button));
    auto& label = button.make<Label>("Name", name);
    label.set_font_size(Tokens::TYPE.caption);
    label.set_color(Tokens::PANEL_INK);
    label.set_align(Align::CENTER);
    label.set_ellipsis(true);
    label.set_max_lines(1);
    // The name may be a little wider than its tile: it runs from -3 to 79 on a tile of 76. With
    // the least gap of 12 the next name begins at 85, so two long names still stay 6 apart.
    label.set_rect({{-TILE_GAPS.x / 4, TILE + 3}, {TILE + TILE_GAPS.x / 2, NAME}});
}

void EditModeUi::store_held() {
    Placement& placement = *gameplay_.placement;
    if (!placement.active)
        return;
    // Copied before cancel(), which ends the placement that selected_id belongs to. The placement
    // is given up before the storing is tried, so it is over even when the item is refused.
    const std::string id = placement.selected_id;
    placement.cancel();
    const RoomThings::Result result = gameplay_.things->store_item(id);
    if (result.ok) {
        refresh();
        return;
    }
    // What stands in the way glows for LIT_S seconds. A second refusal starts the time anew
    // instead of adding to it.
    for (const std::string& above : result.blocking)
        lit_.insert_or_assign(above, LIT_S);
    const auto found = std::ranges::find(CANT, result.code, &Refusal::code);
    ui_.toast_now(found == std::end(CANT) ? "这件现在收不了。" : found->says);
}

// --- Places ---

float EditModeUi::drawer_height() const {
    // Height of the fully open drawer without the safe inset, which lay_out() adds. A view of 400
    // by 800 counts as a phone: 0.55 of 800 is 440, cut to 360.
    const Vec2 view = room();
    const bool phone = std::min(view.x, view.y) < PHONE;
    const float share = view.x > view.y ? OPEN_SHARE_LYING : OPEN_SHARE;
    // The least height wins over both share and cap, so one row of tiles always fits: 202 plus the
    // column's gap. A phone lying at 640 by 320 would otherwise get only 160.
    const float one_row = HANDLE + TABS + column_->gap() + TILE + NAME + BELOW_TILES;
    return std::max(one_row, std::min(view.y * share, phone ? TALLEST_PHONE : TALLEST));
}

void EditModeUi::lay_out() {
    const Vec2 view = room();
    const Sides safe = Tokens::safe_insets(*this);
    // open_ blends from the bare handle to the full height; the inset at the bottom is added at
    // every stage. The buttons follow from this: with a view 320 high and a drawer of 250, they go
    // up from 24 to 12.
    const float height = lerp(HANDLE, drawer_height(), open_) + safe.bottom;
    // Where a phone lies and the system writes large, the open drawer pushes them up.
    const float top = std::max(safe.top, std::min(MARGIN, view.y - height - BUTTON - BELOW_BUTTON));
    top_undo->set_rect({{std::max(MARGIN, safe.left), top}, {BUTTON, BUTTON}});
    top_done->set_rect({{view.x - std::max(MARGIN, safe.right) - BUTTON, top}, {BUTTON, BUTTON}});
    store_button->set_rect({{(view.x - BUTTON) / 2, top}, {BUTTON, BUTTON}});

    drawer->set_rect({{0, view.y - height}, {view.x, height}});
    handle_->set_rect({{0, 0}, {view.x, HANDLE}});
    const float side = std::max(MARGIN, std::max(safe.left, safe.right));
    const float inner = view.x - 2 * side;
    // Uses the full height, not the present one, so the tiles are not squeezed and laid out anew
    // while the drawer slides.
    column_->set_rect({{side, HANDLE}, {inner, drawer_height() - HANDLE - BELOW_TILES}});
    column_->set_visible(open_ > 0.0f);
    // So many tiles fit with the least gap between them: an inner width of 352 gives 364 / 88, so
    // 4. The remaining 48 go into the three gaps, 16 each. At least two across also keeps the
    // division by across - 1 from being one by zero.
    const int across = std::max(2, static_cast<int>((inner + TILE_GAPS.x) / (TILE + TILE_GAPS.x)));
    tiles_->set_columns(across);
    const float left = inner - static_cast<float>(across) * TILE;
    tiles_->set_gaps({left / static_cast<float>(across - 1), TILE_GAPS.y});
}

void EditModeUi::process(double dt) {
    if (!root_->visible())
        return;
    // A thing in the hand leaves just one choice here, to put it away; undo, done and drawer come
    // back when the placement ends.
    const bool holds = gameplay_.placement->active;
    for (Control* control : std::initializer_list<Control*>{top_undo, top_done, drawer})
        control->set_visible(!holds);
    store_button->set_visible(holds);
    // Has to follow the lines above, as it reads whether the drawer is visible.
    keep_words_above();
    // Counts down and removes in one pass; erase() gives the next entry, so the loop must not step
    // on by itself.
    for (auto at = lit_.begin(); at != lit_.end();)
        at = (at->second -= static_cast<float>(dt)) <= 0.0f ? lit_.erase(at) : std::next(at);
    const float aim = drawer_open ? 1.0f : 0.0f;
    // An exact comparison works because the last step assigns aim itself. Without the snap below
    // 0.005 the blend would only creep closer and lay_out() would run on every frame.
    if (open_ != aim) {
        open_ = gameplay_.reduce_motion() || std::abs(open_ - aim) < 0.005f
                    ? aim
                    : lerp(open_, aim, smooth_weight(OPENS_PER_S, dt));
        lay_out();
    }
}

// What the crow says stays clear of the drawer.
void EditModeUi::keep_words_above() const {
    // A share of the view's height: a drawer of 360 in a view of 800 gives 0.55. With no drawer in
    // sight it is 1, the whole view.
    gameplay_.director->bubble->lowest =
        root_->visible() && drawer->visible() ? 1.0f - drawer->size().y / room().y : 1.0f;
}

void EditModeUi::draw_dots(Canvas& canvas) const {
    const Camera* camera = SpaceWorld::main(*tree()).camera();
    if (!camera)
        return;
    const float shown = gameplay_.placement->active ? BESIDE_HELD : 1.0f;
    for (const EditMode::OwnWay& way : gameplay_.edit_mode->own_ways) {
        // A way without dots adds none; calling the empty function would throw.
        for (const Vec3 at : way.dots ? way.dots() : std::vector<Vec3>()) {
            if (!camera->behind(at))
                draw_dot(canvas, from_screen(camera->project(at)), LEAST_DOT, shown);
        }
    }
    for (const RoomThings::Item& item : items_) {
        const Inspection::Entry* entry = gameplay_.inspection->find_target(item.id);
        // No dot for what is stored, has no visible node, or is in the hand already.
        if (item.stored || !entry || !entry->node || !entry->node->visible_in_tree() ||
            (gameplay_.placement->active && gameplay_.placement->selected_id == item.id))
            continue;
        const Vec3 at = entry->node->to_global(entry->target.bounds_center);
        if (camera->behind(at))
            continue;
        const Vec2 point = from_screen(camera->project(at));
        // A glowing dot replaces the plain one and stays bright even beside a held thing.
        if (lit_.contains(item.id)) {
            canvas.circle(point, 3.2f * DOT, Tokens::GLOW.with_alpha(0.35f));
            canvas.circle(point, 1.6f * DOT, Tokens::GLOW);
            continue;
        }
        const Vec3 size = entry->target.bounds_size;
        // Measures the thing on the screen: a second point is set to the camera's right by its
        // larger side and the distance between both projections is taken. A width of 20 gives a
        // dot of 3.4; below about 15 it stays at 2.5, above about 29 at 5.
        const Vec3 beside = at + camera->global_transform().basis.x * std::max(size.x, size.y);
        const float width = distance(from_screen(camera->project(beside)), point);
        const float dot = std::clamp(DOT_SHARE * width, LEAST_DOT, DOT);
        draw_dot(canvas, point, dot, shown);
    }
}
