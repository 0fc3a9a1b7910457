#include "features/collection/record_page.h"

#include <functional>

#include "core/game_session.h"
#include "features/collection/collection_service.h"
#include "features/collection/photo_import_queue.h"
#include "features/collection/photo_picking.h"
#include "features/collection/printed_photo.h"
#include "features/gameplay/gameplay.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/canvas/picture_box.h"
#include "platform/canvas/text_field.h"
#include "platform/device/system_info.h"
#include "ui/sheet.h"

namespace {

constexpr Vec2 FLYING{180, 140};
constexpr float FLY_S = 0.42f, SMALLEST = 0.12f;
constexpr Vec2 BOW{-46, -30};
constexpr float LEAN = 0.47f;
constexpr float LEAST_WORDS = 120;  // points high
constexpr float LEAVES_S = 0.1f, GLOWS_S = 0.12f, FADES_S = 0.25f;

// Until the phone says that it has none.
bool camera_works = true;

}  // namespace

Page::Look RecordPage::look() const {
    return {.whole_screen = true, .tint = Tokens::LOG_BG};
}

void RecordPage::closed() {
    if (!keeping_)
        let_go_of_photo();
}

void RecordPage::let_go_of_photo() {
    if (!photo_id_.empty())
        gameplay_.collection->delete_photo(photo_id_);
    if (!photo_.empty())
        gameplay_.photos->queue->let_go(photo_, request_id_);
    photo_.clear();
    photo_id_.clear();
    picture_ = nullptr;
}

void RecordPage::build(PageSpace& page) {
    const LocalTime now = gameplay_.session->clock.local_datetime();
    page.title.set_text(format("%d月%d日  %02d:%02d", now.month, now.day, now.hour, now.minute));
    tin_button_ = &page.icon_button(page.header, "record_tin", "tin", 24,
                                    [this] { ui_.open_panel("collection"); });
    page.header.move_child(*page.header.children().back(), page.header.children().size() - 2);

    const CanvasLayer* layer = CanvasLayer::of(page.column);
    const Vec2 room = layer ? layer->room() : Vec2{};
    const bool low = layer && room.y < Sheet::SHORT;
    const bool wide = room.x >= 600 || (low && room.x > room.y);
    LineBox& body = wide ? static_cast<LineBox&>(page.column.make<Row>("Body"))
                         : static_cast<LineBox&>(page.column.make<Column>("Body"));
    body.set_gap(wide ? 24 : 16);
    body.set_stretch(0, 1);  // the words have all the height that is left
    body_ = &body;
    auto& left = body.make<Column>("PhotoSide");
    left.set_stretch(1.1f, 0);
    left.set_gap(8);
    photo_side(page, left, low ? 200.0f : wide ? 340.0f : 220.0f);

    // On a lying phone the keyboard leaves no room below the words: the tick stands beside them.
    auto& right = wide && low ? static_cast<LineBox&>(body.make<Row>("WordsSide"))
                              : static_cast<LineBox&>(body.make<Column>("WordsSide"));
    right.set_stretch(1, wide ? 0.0f : 1.0f);
    right.set_gap(14);
    auto& field = right.make<TextArea>("RecordWords");
    field.set_text(words_);
    field.set_max_length(static_cast<int>(CollectionService::LONGEST_TEXT));
    field.set_min_size({0, LEAST_WORDS});
    field.set_stretch(1, 1);
    field.set_font_size(Tokens::TYPE.title);
    field.set_text_color(Tokens::PANEL_INK);
    StyleBox bare;  // the words stand on the page itself
    bare.margin = Sides::all(4);
    field.set_style(bare);
    field.set_caret_color(Tokens::ACCENT);
    field.changed.connect([this](const std::string& text) {
        words_ = text;
        update_keep();
    });
    auto& actions = right.make<Row>("Actions");
    actions.set_align(Align::END);
    keep_button_ = &page.icon_button(actions, "record_keep", "check", 28, [this] { keep(); });
    keep_button_->set_tooltip("收下");
    if (wide && low)
        keep_button_->set_fit(Fit::CENTER, Fit::START);
    update_keep();
    field.take_focus();
}

void RecordPage::photo_side(PageSpace& page, Node& parent, float height) {
    if (picture_)
        parent.make<PrintedPhoto>(
            "RecordPicture", picture_,
            PrintedPhoto::Look{.widest = 420, .upright = {0.7f, 0.9f}, .ink = 0.4f},
            std::hash<std::string>()(photo_));
    auto& frame = parent.make<Panel>("RecordPhoto");
    StyleBox style;
    if (!picture_) {
        style.border = Sides::all(1);
        style.border_color = Tokens::PANEL_LINE;
    }
    frame.set_style(style.set_radius(12));
    frame.set_min_size({0, picture_ ? 52.0f : height});
    auto& buttons = frame.make<Row>("Sources");
    buttons.set_align(Align::CENTER);
    buttons.set_gap(22);
    if (camera_works && system_info().kind == SystemInfo::Kind::IOS)
        page.icon_button(buttons, "record_camera", "camera", 26, [this] { pick(true); });
    page.icon_button(buttons, "record_album", "album", 26, [this] { pick(false); });
}

void RecordPage::update_keep() {
    if (Button* button = keep_button_.get())
        button->set_disabled(keeping_ || (trim(words_).empty() && photo_.empty()));
}

void RecordPage::pick(bool camera) {
    if (keeping_)
        return;
    const std::weak_ptr<int> life = life_;
    const auto selected = [this, life](const std::string& path, const std::string& request_id) {
        if (life.expired())
            return;
        let_go_of_photo();
        photo_ = path;
        request_id_ = request_id;
        gameplay_.collection->preview(
            path, [this, life, path](const TextureRef& picture, std::string_view code) {
                if (life.expired() || photo_ != path)
                    return;
                picture_ = picture;
                if (picture)
                    return ui_.refresh_page();
                let_go_of_photo();  // or it would hold up the words
                ui_.show_result(CollectionService::Result{false, code});
            });
    };
    const auto failed = [this, life](std::string_view code) {
        camera_works = camera_works && code != "camera_unavailable";
        if (!life.expired())
            ui_.refresh_page();
    };
    gameplay_.photos->pick_photo_for(
        {selected, failed, photo_},
        camera ? PhotoPicker::Source::CAMERA : PhotoPicker::Source::LIBRARY);
}

void RecordPage::keep() {
    if (keeping_ || (trim(words_).empty() && photo_.empty()))
        return;
    keeping_ = true;
    update_keep();
    if (photo_.empty() || !photo_id_.empty())
        return kept(photo_id_);
    gameplay_.photos->queue->import_selected(
        photo_, request_id_,
        [this, life = std::weak_ptr<int>(life_), &gameplay = gameplay_,
         words = words_](const CollectionService::Result& result) {
            if (!life.expired() && gameplay.ui->page == "record")
                return result.ok ? kept(result.id) : refused(result);
            // The player has gone on meanwhile. The words stay, also while their photo waits.
            const auto entry = gameplay.collection->add_entry(
                {.text = words, .photo_id = result.id, .mood = std::string()});
            if (!result.ok || !entry.ok)
                gameplay.ui->show_result(result.ok ? entry : result);
        });
}

void RecordPage::kept(const std::string& photo_id) {
    photo_id_ = photo_id;
    const auto result = gameplay_.collection->add_entry(
        {.text = words_, .photo_id = photo_id, .mood = std::string()});
    if (!result.ok)
        return refused(result);
    photo_id_.clear();
    if (!photo_.empty())
        gameplay_.photos->queue->let_go(photo_, request_id_);
    photo_.clear();
    fly_into_tin();
}

// Words and photo stay for another try.
void RecordPage::refused(const CollectionService::Result& result) {
    keeping_ = false;
    ui_.show_result(result);
}

// The record itself flies, over everything, and the page goes when it has arrived.
void RecordPage::fly_into_tin() {
    WorldUi& ui = ui_;
    const Button* tin = tin_button_.get();
    if (!tin || gameplay_.reduce_motion())
        return glow_and_close();
    auto& layer = ui.make<CanvasLayer>("RecordFlying", Tokens::LAYERS.confirmation,
                                       CanvasLayer::Unit::POINTS);
    auto& card = layer.make<ColorBox>("Card", Tokens::SURFACE);
    card.set_pointer_mode(PointerMode::IGNORE);
    card.set_clip(true, 4);
    card.set_pivot({0.5f, 0.5f});
    card.set_size(FLYING);
    if (picture_)
        card.make<PictureBox>("Photo", Graphic(picture_), PictureBox::Fill::COVER)
            .set_rect({{7, 7}, {FLYING.x - 14, 97}});
    auto& words = card.make<Label>("Words", words_);
    words.set_color(Tokens::TEXT);
    words.set_font_size(14);
    words.set_max_lines(picture_ ? 1 : 5);
    words.set_ellipsis(true);
    words.set_rect({{8, picture_ ? 112.0f : 10.0f}, {FLYING.x - 16, picture_ ? 22.0f : 120.0f}});
    if (Control* page = body_.get())
        page->fade_to(0.0f, LEAVES_S);  // it is on its way now
    const Vec2 from = layer.room() * 0.5f, to = layer.from_screen(tin->screen_rect().center());
    const auto flight = layer.tween();
    flight->run(FLY_S, Ease::cubic_in, [&card, from, to](float t) {
        card.set_position(lerp(from, to, t) + BOW * (4 * t * (1 - t)) - FLYING * 0.5f);
        card.set_scale(lerp(1.0f, SMALLEST, t));
        card.set_rotation(LEAN * t);
    });
    flight->call([this, &layer, life = std::weak_ptr<int>(life_)] {
        layer.free_later();
        if (!life.expired())
            glow_and_close();
    });
}

// The tin lights up as it takes the record in.
void RecordPage::glow_and_close() {
    const auto glow = ui_.tween();
    const auto light = [tin = tin_button_](float t) {
        if (tin)
            tin->set_tint(lerp(Tokens::NO_TINT, Tokens::BRIGHTEN, t));
    };
    glow->run(GLOWS_S, Ease::linear, light);
    glow->run(FADES_S, Ease::linear, [light](float t) { light(1.0f - t); });
    glow->call([&ui = ui_] {
        if (ui.page == "record")
            ui.close_panel();
    });
}
