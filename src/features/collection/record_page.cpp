/*
 * Takes down words and a photo and stores them as a record. `pick` fetches a photo and its
 * preview, `keep` has it imported and `kept` adds the record, after which the sheet flies off;
 * `refused` leaves the input for another try. `keeping_` bars a second start meanwhile. The photo
 * is held as `photo_`, its path, and once imported also as `photo_id_`; `let_go_of_photo` gives up
 * both. Callbacks that answer late test `life_` through a weak pointer before they touch the page.
 */
#include "features/collection/record_page.h"

#include <functional>

#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "features/collection/collection_service.h"
#include "features/collection/diary_paper.h"
#include "features/collection/photo_import_queue.h"
#include "features/collection/photo_picking.h"
#include "features/household/household.h"
#include "features/record_player/kept_light.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/device/system_info.h"

namespace {

constexpr PrintedPhoto::Look GLUED{
    .widest = 260, .wide = {1.0f, 0.72f}, .upright = {0.7f, 0.9f}, .ink = 0.4f};
constexpr float FLY_S = 0.42f, SMALLEST = 0.06f, LIGHTS_UP_S = 0.07f;
constexpr Vec2 BOW{-46, -30};
constexpr float LEAN = 0.47f;
constexpr float GLOWS_S = 0.12f, FADES_S = 0.25f;

// Until the phone says that it has none.
bool camera_works = true;

}  // namespace

Page::Look RecordPage::look() const {
    return {.whole_screen = true, .tint = Tokens::LOG_BG};
}

void RecordPage::closed() {
    draft_.keep();
    // A running import still needs its file, and its answer can finish the record without the
    // page.
    if (!keeping_)
        let_go_of_photo();
}

void RecordPage::let_go_of_photo() {
    // An id here means that the photo was imported but has no record yet. Left alone, it would
    // stay in the collection without one.
    if (!photo_id_.empty())
        gameplay_.collection->delete_photo(photo_id_);
    if (!photo_.empty())
        gameplay_.photos->queue->let_go(photo_, request_id_);
    photo_.clear();
    photo_id_.clear();
    picture_ = nullptr;
}

void RecordPage::build(PageSpace& page) {
    tin_button_ = &page.icon_button(page.header, "record_tin", "tin", 24,
                                    [this] { ui_.open_panel("collection"); });
    tell_time(page.title);
    tin_button_->every(1.0, [this, button = tin_button_, &title = page.title] {
        if (!button->freed())  // or the title is another page's from this frame on
            tell_time(title);
    });
    // Moves the last child one place forward, from index 2 to 1 among three. The header must hold
    // another child besides it.
    page.header.move_child(*page.header.children().back(), page.header.children().size() - 2);

    auto& paper =
        page.column.make<DiaryPaper>("Paper", gameplay_, CanvasLayer::of(page.column)->room());
    paper.set_stretch(0, 1);  // the words have all the height that is left
    paper_ = &paper;
    // `picture_` outlives a build, so a refreshed page shows the photo again, and the hash of its
    // path gives it the same angle.
    if (picture_)
        paper.add_photo(
            {picture_->height() > picture_->width(), [picture = picture_] { return picture; }},
            GLUED, std::hash<std::string>()(photo_));
    TextArea& field = paper.write();
    draft_.write_in(field);
    field.changed.connect([this](const std::string&) { update_keep(); });

    if (camera_works && system_info().kind == SystemInfo::Kind::IOS)
        page.round_button(page.foot, "record_camera", "camera", [this] { pick(true); });
    page.round_button(page.foot, "record_album", "album", [this] { pick(false); });
    DiaryPaper::tell_length(page.foot, field);
    keep_button_ = &page.round_button(page.foot, "record_keep", "check", [this] { keep(); }, true);
    keep_button_->set_tooltip("收下");
    update_keep();
    if (!std::exchange(photo_is_new_, false))  // else the player wants to see it
        field.take_focus();
}

// The page may lie open all night.
void RecordPage::tell_time(Label& title) {
    const LocalTime now = gameplay_.session->clock.local_datetime();
    title.set_text(format("%d月%d日  %02d:%02d", now.month, now.day, now.hour, now.minute));
}

void RecordPage::update_keep() {
    // Words of blanks alone count as none. `keep` makes the same test before it starts.
    if (Button* button = keep_button_.get())
        button->set_disabled(keeping_ || (trim(draft_.words()).empty() && photo_.empty()));
}

void RecordPage::pick(bool camera) {
    if (keeping_)
        return;
    const std::weak_ptr<int> life = life_;
    const auto selected = [this, life](const std::string& path, const std::string& request_id) {
        if (life.expired())
            return;
        // The earlier photo goes first, since its path and request are needed to release it and
        // are overwritten next.
        let_go_of_photo();
        photo_ = path;
        request_id_ = request_id;
        gameplay_.collection->preview(
            path, [this, life, path](const TextureRef& picture, std::string_view code) {
                // Another photo may have been picked while this one was read. Its picture must not
                // appear under the new path.
                if (life.expired() || photo_ != path)
                    return;
                picture_ = picture;
                photo_is_new_ = picture != nullptr;
                if (picture) {
                    // The build reads `picture_` and `photo_is_new_`, so both are set before it.
                    ui_.refresh_page();
                    return ui_.sheet().scroll->apply(0.0f);
                }
                let_go_of_photo();  // or it would hold up the words
                ui_.show_result(CollectionService::Result{false, code});
            });
    };
    const auto failed = [this, life](std::string_view code) {
        // Noted before the test for the page, as the answer also holds for pages opened later.
        camera_works = camera_works && code != "camera_unavailable";
        if (!life.expired())
            ui_.refresh_page();
    };
    gameplay_.photos->pick_photo_for(
        {selected, failed, photo_},
        camera ? PhotoPicker::Source::CAMERA : PhotoPicker::Source::LIBRARY);
}

void RecordPage::keep() {
    if (keeping_ || (trim(draft_.words()).empty() && photo_.empty()))
        return;
    keeping_ = true;
    update_keep();
    // A photo imported in an earlier try, whose record was then refused, already has its id. It
    // goes straight to the record and is not imported twice.
    if (photo_.empty() || !photo_id_.empty())
        return kept(photo_id_);
    // Words and household are captured apart from `this`, so the record can be added after the
    // page has ended.
    gameplay_.photos->queue->import_selected(
        photo_, request_id_,
        [this, life = std::weak_ptr<int>(life_), &gameplay = gameplay_,
         words = draft_.words()](const CollectionService::Result& result) {
            if (!life.expired() && gameplay.ui->page == "record")
                return result.ok ? kept(result.id) : refused(result);
            // The player has gone on meanwhile. The words stay, also while their photo waits.
            const auto entry = gameplay.collection->add_entry(
                {.text = words, .photo_id = result.id, .mood = std::string()});
            // The draft may hold newer words by now, so it is cleared only if it still has the
            // ones just stored.
            if (Draft left(NAME); entry.ok && left.words() == words)
                left.clear();
            if (!result.ok || !entry.ok)
                gameplay.ui->show_result(result.ok ? entry : result);
        });
}

void RecordPage::kept(const std::string& photo_id) {
    // Set before the record is tried: if that is refused, the next try finds the id, and closing
    // the page deletes the photo.
    photo_id_ = photo_id;
    const auto result = gameplay_.collection->add_entry(
        {.text = draft_.words(), .photo_id = photo_id, .mood = std::string()});
    if (!result.ok)
        return refused(result);
    draft_.clear();
    // The record has the photo now. An id left here would let `let_go_of_photo` delete it.
    photo_id_.clear();
    if (!photo_.empty())
        gameplay_.photos->queue->let_go(photo_, request_id_);
    photo_.clear();
    fly_into_tin();
}

// Words and photo stay for another try.
void RecordPage::refused(const CollectionService::Result& result) {
    // Without this `keep` would ignore the next tap, and `closed` would not let go of the photo.
    keeping_ = false;
    ui_.show_result(result);
}

// The sheet that was written on lifts off while the glass below it sinks, and shrinks into the
// light that the room carries on into the tin.
void RecordPage::fly_into_tin() {
    DiaryPaper* paper = paper_.get();
    auto* light = gameplay_.modules->first_below<KeptLight>();
    if (!paper || !light || gameplay_.reduce_motion())
        return glow_and_close();
    ui_.close_panel();
    auto& layer = ui_.make<CanvasLayer>("RecordFlying", Tokens::LAYERS.confirmation,
                                        CanvasLayer::Unit::READING);
    auto* input = gameplay_.world->find<InputCoordinator>(InputCoordinator::NODE);
    // The layer serves as the owner, so the release after the flight must name the same one.
    if (input)
        input->acquire(&layer, "record_flying");  // so long the light waits
    auto& air = layer.make<Control>("Air");
    air.fill_parent();
    air.set_pointer_mode(PointerMode::IGNORE);
    air.set_theme(Tokens::make_panel_theme(air));
    // Read before the move, since the paper leaves the column that gave it its size.
    const Vec2 size = paper->size();
    paper->move_in_place(air);
    paper->set_size(size);
    // Scaling and turning go round the middle, which is also the point that flies.
    paper->set_pivot({0.5f, 0.5f});
    light->follow_page();
    const Vec2 from = paper->rect().center(), to = layer.from_screen(light->begins_at());
    const auto flight = layer.tween();
    flight->run(FLY_S, Ease::cubic_in, [=](float t) {
        // 4t(1 - t) is 0 at both ends and 1 at t = 0.5, so the path bends aside by the whole `BOW`
        // halfway and still meets both points. Half the size comes off because the path is that of
        // the centre.
        paper->set_position(lerp(from, to, t) + BOW * (4 * t * (1 - t)) - size / 2);
        paper->set_scale(lerp(1.0f, SMALLEST, t));
        paper->set_rotation(LEAN * t);
        paper->set_tint(lerp(Tokens::NO_TINT, Tokens::BRIGHTEN, t));
    });
    flight->call([input, &layer] {
        if (input)
            input->release_owner(&layer);
    });
    // The layer outlasts the flight by 0.07 s. It is freed later, not at once, because the tween
    // that makes this call is its own.
    flight->wait(LIGHTS_UP_S).call([&layer] { layer.free_later(); });
}

// For players who want less motion: the tin lights up as it takes the record in.
void RecordPage::glow_and_close() {
    const auto glow = ui_.tween();
    const auto light = [tin = tin_button_](float t) {
        if (tin)
            tin->set_tint(lerp(Tokens::NO_TINT, Tokens::BRIGHTEN, t));
    };
    glow->run(GLOWS_S, Ease::linear, light);
    glow->run(FADES_S, Ease::linear, [light](float t) { light(1.0f - t); });
    glow->call([&ui = ui_] {
        // In the 0.37 s of the glow the player may have gone to another page, which must stay
        // open.
        if (ui.page == "record")
            ui.close_panel();
    });
}
