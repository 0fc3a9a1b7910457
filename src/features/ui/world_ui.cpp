/*
 * Builds and runs the controls over the room: its own buttons, the sheet that holds one page at a
 * time, help, questions and messages. entered() builds them once. After that process() gathers
 * what goes on into the bits of now_, compares them with those of the frame before, and fades the
 * controls registered through show_by_rule() by the rules of room_hud. Pages go their own way:
 * open_panel() makes one from offered_, build_page() fills the sheet, and close_panel() lets it
 * sink. An empty `page` means that none is open.
 */
#include "features/ui/world_ui.h"

#include <algorithm>

#include "core/arrival.h"
#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "features/household/household.h"
#include "features/room_set/tin_box.h"
#include "features/talk_scenes/room_director.h"
#include "features/talk_scenes/stage_hint.h"
#include "features/touch/world_interactions.h"
#include "features/ui/free_view_buttons.h"
#include "features/ui/photo/room_photo.h"
#include "features/ui/photo/shutter.h"
#include "features/ui/result_words.h"
#include "platform/base/numbers.h"
#include "platform/canvas/picture_box.h"
#include "platform/device/arguments.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/navigation_hud.h"
#include "room/placement.h"
#include "room/placement_hud.h"
#include "sky/room_lights.h"
#include "ui/clip_menu.h"
#include "ui/dev_tools.h"

namespace {

constexpr float SHEET_BLUR = 3.6f, WHOLE_BLUR = 4.2f;
constexpr float TURN_S = 0.2f, TURN_WAY = 20;
constexpr float EDGE = 24, TOP = 16;      // of the way back from the crow
constexpr float HIDES_ROOM = 0.6f;        // of the view
constexpr double READY_FOR_HELP_S = 1.2;  // the camera has arrived

}  // namespace

// All around the sheet: a touch there closes it. While nothing is open it is not there.
class WorldUi::Shade final : public Control {
public:
    Shade() { set_clip(true); }
    bool open = false;

protected:
    // close_panel() turns `open` off before the sheet has finished sinking, so touches reach the
    // room from that moment.
    [[nodiscard]] bool covers(Vec2 local) const override { return open && Control::covers(local); }
};

WorldUi::WorldUi(Household& gameplay)
    : CanvasLayer(Tokens::LAYERS.hud, Unit::POINTS), gameplay_(gameplay) {
    set_name(NODE);
}

void WorldUi::entered() {
    CanvasLayer::entered();
    hear_unhandled_input();
    // Should the layer enter the tree again, what was built the first time stays, and the hooks
    // below are not connected twice.
    if (hud)
        return;
    hud = &make<Control>("HUD");
    hud->fill_parent();
    hud->set_pointer_mode(PointerMode::IGNORE);
    hud->set_theme(Tokens::make_theme(*this));
    build_hud();
    build_panel();
    help_ = &add(std::make_unique<HelpLayer>());
    question_ = &add(std::make_unique<Question>(buttons));
    toasts_ = &add(std::make_unique<Toasts>());
    // Set right after the layer is added, because Toasts calls this and the next one without a
    // check, in toast() and in its process().
    toasts_->crow_speaks = [this] { return gameplay_.director && gameplay_.director->is_busy(); };
    toasts_->player_arrives = [this] {
        const auto* entry = gameplay_.world->find<Arrival>(Arrival::NODE);
        return entry && entry->active();
    };
    toasts_->free = [this] { return free_for_messages(); };
    offer_clip_menu();
    DevTools::attach(*this, [this] { return developers_may_enter(); });
    DevTools::register_page(
        this, "拍照",
        [this](Column& choices) {
            DevTools::add_switch(choices, "自由看：快门旁的小铁盒（关掉回到原来的光点）",
                                 Shutter::WITH_TIN);
            choices.make<Button>("HideEntry", "藏起开发按钮").pressed.connect(this, [this] {
                DevTools::close_panel();
                DevTools::set_shown(false);
                toast("开发按钮藏起来了。要找回：设置最下面点“调试”。");
            });
        },
        176);
    tree()->resized.connect(this, [this] {
        lay_out();
        // A page may have been built for another shape of the view.
        if (std::exchange(shape_, shape()) != shape())
            defer([this] { refresh_page(); });
    });
    shape_ = shape();
    lay_out();
}

void WorldUi::build_hud() {
    using enum room_hud::Piece;
    menu_ = &hud->add(std::make_unique<RoomMenu>(buttons));
    menu_->fill_parent();
    show_by_rule(MENU, *menu_);
    add_to_menu({"settings", "settings", "设置", [this] { open_panel("settings"); }});
    add_to_menu(
        {"window", "window", "窗外", [this] { gameplay_.inspection->enter_window_focus(); }});
    // The row exists only where the lights do. Both functions keep the bare pointer, so the lights
    // have to outlive the menu. The caption is asked for at each opening and names what a tap
    // would do then.
    if (auto* lights = gameplay_.world->find<RoomLights>("LightingRig/RoomLights")) {
        add_to_menu({"light",
                     "light",
                     "开灯",
                     [lights] { lights->toggle(); },
                     {},
                     [lights] { return std::string_view(lights->is_on() ? "关灯" : "开灯"); }});
    }

    row_ = &hud->add(std::make_unique<RoomButtons>(buttons));
    row_->fill_parent();
    show_by_rule(BOTTOM_ROW, *row_);

    end_ = &hud->make<RoomButton>("follow_back", "close", 24);
    end_->set_caption("结束");
    // The view may end in white flowers, or candles.
    end_->add_icon_shade({Tokens::SPEECH_OUTLINE.with_alpha(0.7f), {0, 0.5f}, 1.6f, 2.0f});
    end_->set_dusk(true);
    end_->pressed.connect(this, &WorldUi::end_view);
    buttons.insert_or_assign("follow_back", Ref<Button>(end_));
    show_by_rule(END_VIEW, *end_);

    planter_help_ = &hud->make<RoomButton>("help_planter", "help", 24);
    planter_help_->pressed.connect([this] { open_help_pop("planter", {"stones"}); });
    buttons.insert_or_assign("help_planter", Ref<Button>(planter_help_));
    show_by_rule(PLANTER_HELP, *planter_help_);
    build_view_buttons();
}

void WorldUi::build_view_buttons() {
    photo_ = &make<RoomPhoto>(RoomPhoto::NODE);
    photo_->told.connect(this, &WorldUi::toast);
    photo_->failed.connect(this, [this](std::string_view code) { tell_result(false, code); });
    shutter_ = &hud->add(std::make_unique<Shutter>(buttons, *photo_));
    shutter_->open_tin = [this] {
        if (!photo_->to_tin())
            toast(std::string("照片存在") + RoomPhoto::album_name() + "里。");
        else if (offered_.contains("collection"))
            open_panel("collection");
        else
            toast("照片都收好了。");
    };
    shutter_->tin_in_room = [this] {
        const SpaceNode* tin = gameplay_.tin;
        const auto* camera = gameplay_.inspection->rig().camera;
        // A point behind the camera would project to a misleading place in the view, so it is
        // sorted out before project(). A point outside the view gets the same fallback of 40, 40.
        if (!tin || !tin->visible_in_tree() || camera->behind(tin->global_position()))
            return Vec2{40, 40};
        const Vec2 at = from_screen(camera->project(tin->global_position()));
        return Rect{{}, room()}.contains(at) ? at : Vec2{40, 40};
    };
    show_by_rule(room_hud::Piece::SHUTTER, *shutter_);
    free_view_ = &hud->add(std::make_unique<FreeViewButtons>(gameplay_, buttons));
    show_by_rule(room_hud::Piece::FREE_VIEW, *free_view_);
}

// Where a page begins, or the words that tell how a quiet hour ends or where a thing may stand.
Vec2 WorldUi::free_for_messages() const {
    // The first case that fits wins: an open page, a thing in the hand, a low screen with the menu
    // closed, the crow's mutter, the words of a quiet hour. If none does, the whole room is free.
    constexpr float WORDS = 26;
    if (!page.empty())
        return sheet_->free_edge();
    const auto above = [&](float screen_y) {
        // This layer counts in points and the toasts in reading units, so a height goes by way of
        // the screen's own measure: scale() leads out of the one, from_screen() into the other.
        return toasts_->from_screen(Vec2{room().x * scale(), screen_y}) - Vec2{0, WORDS};
    };
    if (now_ & room_hud::MOVING)
        if (const auto* moving = gameplay_.placement->find<PlacementHud>("PlacementHUD"))
            return above(moving->status->screen_rect().center().y);
    if (room().y < Sheet::SHORT && !menu_->open())
        return {room().x, 0};  // only the top: the crow stands in all the rest
    const auto* words = gameplay_.director ? gameplay_.director->bubble : nullptr;
    // `lowest` is a share of the view's height: at 0.7 in a room 800 high the free part ends at
    // 560, plus 10 in the toasts' units. Without a bubble it counts as 1, and nothing is cut off.
    if (const float lowest = words ? words->lowest : 1.0f; lowest < 1)
        // Close above the sleeves that stand there, and under what the crow mutters.
        return toasts_->from_screen(Vec2{room().x, room().y * lowest} * scale()) + Vec2{0, 10};
    if (!shows(room_hud::Piece::HOLD_TO_END) || !shutter_->visible())
        return room();
    return above(shutter_top() * scale());
}

float WorldUi::shutter_top() const {
    return shutter_->visible() ? shutter_->top() - 10 : -1;
}

void WorldUi::build_panel() {
    auto& layer = make<CanvasLayer>("Panel", Tokens::LAYERS.panel, Unit::READING);
    shade_ = &layer.make<Shade>("Shade");
    shade_->fill_parent();
    shade_->set_theme(Tokens::make_panel_theme(*shade_));
    // It reacts to the press, not the lift, and not while the sheet is held, so that a second
    // finger beside it does not close the page in the middle of a drag.
    shade_->touched.connect([this](InputEvent& event) {
        const auto pointer = pointer_of(event);
        if (pointer && pointer->phase == Pointer::Phase::PRESS && !sheet_->held())
            close_panel();
    });
    sheet_ = &shade_->make<Sheet>("Sheet");
    sheet_->pulled_away.connect(this, &WorldUi::close_panel);
    PageKit kit(*sheet_->column, buttons);
    sheet_->heading->set_font(Tokens::bold_font());
    // Heading, gap and close button belong to the header for good: build_page() clears away its
    // other children at each page.
    gap_ = &sheet_->header->make<Spacer>("Gap");
    close_ = &kit.icon_button(*sheet_->header, "close", "close", 20, [this] { close_panel(); });
    sheet_->way_out = close_;
}

void WorldUi::offer(std::span<const PageRow> pages) {
    for (const PageRow& row : pages)
        offered_.insert_or_assign(row.id, row.make);
    for (const auto& [place, id] :
         {std::pair{RoomButtons::RECORD, "record"}, {RoomButtons::SHOP, "shop"}})
        if (offered_.contains(id))
            set_room_button(place, [this, id] { open_panel(id); });
}

WorldUi::Shape WorldUi::shape() const {
    return {room().x > room().y, room().y < Sheet::SHORT};
}

bool WorldUi::calm() const {
    return gameplay_.reduce_motion();
}

// --- Pages ---

void WorldUi::open_panel(std::string_view id, std::string_view frame) {
    if (id == "garden" || (gameplay_.inspection && gameplay_.inspection->placing()))
        return;
    if (gameplay_.director && gameplay_.director->mutters())
        gameplay_.director->close();  // nobody has to hear it out first
    if (gameplay_.director && gameplay_.director->is_busy()) {
        // Its button may be there all the same: the crow waits for something in the room.
        wobble(id == "record" ? "collect" : id == "settings" ? "menu" : id);
        if (auto* awaited = gameplay_.director->find<StageHint>("StageHint"))
            awaited->come_anew();
        return;
    }
    // A page is to hear closed() once. After close_panel() `page` is empty though shown_ still
    // holds the old one, so that one is not told again.
    if (!page.empty() && shown_)
        shown_->closed();
    // One of its own buttons may have asked for the next: it lives until the frame ends.
    defer([before = std::shared_ptr<Page>(std::move(shown_))] {});
    page = id == "crow" || id == "memory" ? "settings" : id;
    frame_target = frame;
    // Zero means that no claim on the input is held. When one page follows another the first claim
    // goes on, and close_panel() gives it back at the end.
    if (token == 0)
        if (auto* input = gameplay_.world->find<InputCoordinator>(InputCoordinator::NODE))
            token = input->acquire(this, "gameplay_panel");
    const auto offered = offered_.find(page);
    // An id that was not offered gives no Page; the sheet opens all the same, with the id as its
    // title and nothing built in it.
    shown_ = offered != offered_.end() ? offered->second(gameplay_, *this) : nullptr;
    shade_->open = true;
    build_page();
    sheet_->scroll->apply(0.0f);
    sheet_->rise(calm());
}

void WorldUi::close_panel() {
    question_->dismiss();
    shade_->open = false;
    sheet_->sink(calm());
    // The Page object itself stays until the next open_panel(), as its controls are still on the
    // sheet while that sinks.
    if (!std::exchange(page, "").empty() && shown_)
        shown_->closed();
    if (Control* field = focused_field())
        field->drop_focus();  // and the keyboard goes
    if (auto* input = gameplay_.world->find<InputCoordinator>(InputCoordinator::NODE))
        input->release(std::exchange(token, 0));
    lay_out_hud();  // a choice may have changed it
}

void WorldUi::refresh_page() {
    // A page whose build() reports something through tell_result() would otherwise start building
    // itself again from within.
    if (!page.empty() && !building_)
        build_page();
}

void WorldUi::turn_page(int way) {
    refresh_page();
    sheet_->scroll->apply(0.0f);
    if (turning_)
        turning_->stop();
    turning_ = sheet_->column->tween();
    // The new content comes from the right for a positive `way` and from the left for a negative
    // one: with 1, at t = 0.25, it is still 15 to the side at an opacity of 0.25. Calm leaves just
    // the fade.
    const float from = calm() ? 0.0f : TURN_WAY * static_cast<float>(way);
    turning_->run(TURN_S, Ease::cubic_out, [column = sheet_->column, from](float t) {
        column->set_opacity(t);
        column->set_position({from * (1.0f - t), 0});
    });
}

void WorldUi::build_page() {
    building_ = true;
    for (Control* part :
         {static_cast<Control*>(sheet_->above), static_cast<Control*>(sheet_->column),
          static_cast<Control*>(sheet_->below), static_cast<Control*>(sheet_->beside)})
        part->free_children();
    for (const auto& part : sheet_->header->children())
        if (part.get() != sheet_->heading && part.get() != gap_ && part.get() != close_)
            part->free_later();  // what the last page had put there
    // Drops the buttons of the last page, so it has to come after the parts above are freed. The
    // walk up ends with a node only if the button or something above it has been freed; passing
    // the root ends with null, and the entry is kept.
    std::erase_if(buttons, [](const auto& entry) {
        const Node* at = entry.second.get();
        while (at && !at->freed())
            at = at->parent();
        return !entry.second || at;
    });
    const Page::Look look = shown_ ? shown_->look() : Page::Look{.title = page};
    if (close_->parent() != sheet_->header)
        close_->move_to(*sheet_->header);
    close_->set_visible(true);  // unless the page has its own way out
    sheet_->heading->set_text(look.title);
    sheet_->set_draggable(!look.whole_screen);
    sheet_->set_tint(look.tint, look.whole_screen ? WHOLE_BLUR : SHEET_BLUR);
    if (shown_) {
        PageSpace space(*sheet_, buttons, shape().lies && shape().low, gameplay_, *this);
        shown_->build(space);
        sheet_->header->move_child(*close_, sheet_->header->children().size() - 1);
    }
    building_ = false;
    lay_out();
}

void WorldUi::tell_result(bool ok, std::string_view code) {
    toast(result_words(ok, code));
    refresh_page();
}

void WorldUi::wobble(std::string_view id) {
    const auto found = buttons.find(id);
    if (calm() || found == buttons.end() || !found->second)
        return;
    Button& button = *found->second;
    button.set_pivot({0.5f, 0.5f});
    const float far = as<RoomButton>(&button) ? 3.0f : 1.0f;  // a small drawing has to turn more
    const auto turn = button.tween();
    // Four legs of 0.07 s end upright again after 0.28 s. Each reads the rotation it starts from,
    // so they join without a jump; a room button swings to -0.21, 0.18 and -0.12 on the way.
    for (const float angle : {-0.07f, 0.06f, -0.04f, 0.0f})
        turn->to(
            0.07f, Ease::sine_in_out, far * angle, [&button] { return button.rotation(); },
            [&button](float now) { button.set_rotation(now); });
}

void WorldUi::lay_out() {
    lay_out_hud();
    if (page.empty())
        return;
    const Page::Look look = shown_ ? shown_->look() : Page::Look{};
    const Vec2 view = room();
    sheet_->lay_out({.form = look.whole_screen ? Sheet::Form::WHOLE
                             : view.x > view.y ? Sheet::Form::SIDE
                                               : Sheet::Form::BOTTOM,
                     .tall = look.tall,
                     .wide = look.wide});
}

void WorldUi::lay_out_hud() {
    menu_->lay_out();
    row_->lay_out();
    const Sides safe = Tokens::safe_insets(*this);
    const bool phone = shape().low || room().x < Sheet::SHORT;
    end_->set_drawn_size(phone ? 20 : 24);
    end_->set_position(
        {room().x - std::max(EDGE, safe.right) - RoomButton::LEAST_TOUCH, std::max(TOP, safe.top)});
    // A quiet hour lifts the shutter: over a safe edge of 34 it leaves 50 free below, otherwise
    // 34. process() therefore lays the HUD out again when FOCUS changes.
    const float below =
        now_ & room_hud::FOCUS ? std::max(12.0f, safe.bottom) + 16 : std::max(EDGE, safe.bottom);
    shutter_->lay_out(room().y - below, phone);
    free_view_->lay_out(phone);
}

Button* WorldUi::way_back() const {
    Control* first = nullptr;
    // The assignment keeps the first control met and ignores the rest. If that one is no Button
    // the result is null, and unhandled_input() closes the page instead.
    for_each_control(*sheet_->header, [&](Control& part) { first = first ? first : &part; });
    return as<Button>(first);
}

Control* WorldUi::focused_field() const {
    const CanvasStage* stage = CanvasStage::of(*this);
    Control* field = stage ? stage->focus() : nullptr;
    return field && field->first_above<Sheet>() == sheet_ ? field : nullptr;
}

// --- The room's own buttons ---

bool WorldUi::world_hud_available() const {
    const auto* entry = gameplay_.world->find<Arrival>(Arrival::NODE);
    if (entry && entry->active())
        return false;
    if (gameplay_.session->read_only)  // no meeting can be noted, and the settings may be needed
        return true;
    const Json& events = gameplay_.session->view("events");
    // After "met", the buttons wait for the topic "onb_meet" only if the box has been opened; with
    // no "box_opened" noted, "met" alone is enough.
    return events.contains("met") &&
           (gameplay_.session->view("dialogue")["seen_topics"].contains("onb_meet") ||
            !events.contains("box_opened"));
}

// Where the buttons are away in any case nobody would see what the tap has done until much later.
void WorldUi::toggle_chrome() {
    // PUT_AWAY is part of ELSEWHERE and is this method's own doing, so it is masked out; otherwise
    // a second tap could not bring the buttons back.
    if (!(now_ & room_hud::ELSEWHERE & ~room_hud::PUT_AWAY))
        chrome_expanded = !chrome_expanded;
}

void WorldUi::tell(room_hud::Now what, bool on) {
    // A bit told here stays until it is told off again: look_about() starts from these and only
    // adds to them.
    told_ = on ? told_ | what : told_ & ~what;
}

void WorldUi::show_by_rule(room_hud::Piece piece, Control& control) {
    control.set_visible(false);
    shown_by_rule_.push_back({piece, Ref<Control>(&control)});
}

unsigned WorldUi::look_about() const {
    using namespace room_hud;
    unsigned now = told_;
    const auto note = [&now](Now what, bool on) {
        if (on)
            now |= what;
    };
    note(NOT_MET, !world_hud_available());
    note(PUT_AWAY, !chrome_expanded);
    note(TALKING, gameplay_.director && gameplay_.director->is_busy());
    note(MEETING, gameplay_.director && gameplay_.director->meeting_in_progress());
    note(NO_SHUTTER, !Shutter::IN_FOCUS.get());
    if (const Inspection* inspection = gameplay_.inspection) {
        note(COVERED, !inspection->world_input_allowed());
        note(MOVING, inspection->placing());
        note(CLOSE_UP, inspection->rig().mode == CameraRig::Mode::OBJECT);
        // Reads CLOSE_UP from `now`, so it has to follow the line that notes it.
        note(AT_PLANTER, now & CLOSE_UP && inspection->active_id == "peanut");
        note(AT_WINDOW, inspection->rig().mode == CameraRig::Mode::WINDOW);
        note(LISTENING, inspection->rig().mode == CameraRig::Mode::LISTEN);
    }
    if (const WorldInteractions* touches = gameplay_.interactions) {
        note(FOCUS, touches->focusing());
        note(FOLLOWING, (touches->camera && touches->camera->following()) ||
                            (touches->window && touches->window->watching_with_crow()));
        note(PLAYING, touches->play && touches->play->active());
    }
    return now;
}

// Across from the way back, beside the icon that moves the planter.
void WorldUi::place_planter_help() {
    const auto* icons = gameplay_.world->find<NavigationHud>("NavigationHUD");
    if (!icons || !icons->back || !planter_help_->visible())
        return;
    const Sides safe = Tokens::safe_insets(*this);
    float right = room().x - std::max(EDGE, safe.right);
    if (icons->move_button->visible_in_tree())
        right = from_screen(icons->move_button->screen_rect().position).x - 8;
    const float middle = from_screen(icons->back->screen_rect().center()).y;
    // Puts the middle of the button's right side on the point: for 700, 40 a button of 44 by 44
    // gets its upper left corner at 656, 18.
    planter_help_->set_position(Vec2{right, middle} - planter_help_->size() * Vec2{1.0f, 0.5f});
}

void WorldUi::help_once(std::string_view card, const std::vector<std::string>& more) {
    const Json& events = gameplay_.session->view("events");
    if (!events.contains("onboarding_done") || events["help_seen"].contains(card))
        return;
    Json changed = events;
    const std::int64_t now = gameplay_.session->clock.now_unix();
    changed.edit("help_seen").set(card, now);
    for (const std::string& further : more)
        changed.edit("help_seen").set(further, now);
    // Noted before it is shown, and shown only if the note was kept: after a failed commit the
    // card stays unseen and can come at the next occasion. The cards in `more` count as seen along
    // with it.
    if (gameplay_.session->commit_sections({{"events", changed}}))
        open_help_pop(card, more);
}

// A quiet hour goes on when the player only wants to see the room again.
void WorldUi::end_view() {
    const bool focus = now_ & room_hud::FOCUS;
    WorldInteractions& touches = *gameplay_.interactions;
    // Outside a quiet hour end_activity() is asked first, and if it returns true the view is left
    // as it is. During one it is not asked, so only the following camera or the watching at the
    // window ends.
    if (!focus && gameplay_.end_activity())
        return;
    if (touches.camera && touches.camera->following())
        touches.camera->exit_follow();
    else if (touches.window && touches.window->watching_with_crow())
        touches.window->stop_watching();
}

bool WorldUi::developers_may_enter() const {
    const auto* entry = gameplay_.world->find<Arrival>(Arrival::NODE);
    return gameplay_.initialized && !arguments().tool_run && !gameplay_.director->is_busy() &&
           !(entry && entry->active()) && gameplay_.inspection &&
           (gameplay_.inspection->rig().mode == CameraRig::Mode::ROOM ||
            gameplay_.inspection->window_mode());
}

// Behind a sheet that hides most of it, the room lives on in half as many pictures.
void WorldUi::spare_room() {
    const Rect seen = sheet_->rect();
    const Vec2 view = shade_->size();
    // Compares areas: in a view of 400 by 800 a sheet 400 high covers half, and the room runs on
    // in full; at 500 high it covers 62.5 % and is over the limit.
    const bool hidden = !page.empty() && seen.size.x * seen.size.y > HIDES_ROOM * view.x * view.y;
    SpaceWorld::main(*tree()).every = hidden ? 2 : 1;

    // What the crow mutters in the room would lie over the page's own words.
    DialogueDirector* director = gameplay_.director;
    if (!director || !director->bubble || !director->bubble->is_showing() || director->is_busy())
        return;
    const bool over_page =
        !page.empty() && sheet_->screen_rect().overlaps(director->bubble->muttered());
    if (hidden || over_page || help_->shown()) {
        director->murmur_stop();
        director->bubble->hide_bubble(true);
    }
}

void WorldUi::process(double dt) {
    spare_room();
    const float keyboard = Tokens::keyboard_height(*this);
    if (std::exchange(keyboard_, keyboard) != keyboard)
        lay_out();
    if (!gameplay_.initialized)
        return;
    // The last frame's state is kept beside the new one so that the steps below act once per
    // change: `before & ~now_` holds what has just ended, `now_ & ~before` what has just begun,
    // and `before ^ now_` either.
    const unsigned before = std::exchange(now_, look_about());
    if (before & ~now_ & (room_hud::CLOSE_UP | room_hud::AT_WINDOW | room_hud::FOLLOWING))
        chrome_expanded = true;  // who comes back finds the buttons again
    if (now_ & ~before & room_hud::MOVING)
        toasts_->goes_on();
    if (now_ & ~before & room_hud::AT_PLANTER)
        after(READY_FOR_HELP_S, [this] {
            // The player may have left the planter during the wait, so the rules are asked again
            // when it is over.
            if (shows(room_hud::Piece::PLANTER_HELP) && !(now_ & room_hud::TALKING))
                help_once("planter", {"stones"});
        });
    if ((before ^ now_) & room_hud::FOCUS) {
        lay_out_hud();
        shutter_->set_glass(now_ & room_hud::FOCUS);
    }
    if (!(now_ & room_hud::FOLLOWING))
        follow_bare_ = false;
    hud->set_visible(!follow_bare_);
    if (!shows(room_hud::Piece::MENU))
        menu_->set_open(false, true);
    menu_->reduce_motion = shutter_->reduce_motion = calm();
    // A game with the crow takes this one button out of a row that stays. When the whole row goes
    // it remains allowed, so that it fades with the others rather than vanishing ahead of them.
    row_->allow(RoomButtons::ACTIVITIES,
                shows(room_hud::Piece::ACTIVITIES) || !shows(room_hud::Piece::BOTTOM_ROW));
    end_->set_caption(now_ & room_hud::FOCUS ? "回到屋里" : "结束");
    if (auto* icons = gameplay_.world->find<NavigationHud>("NavigationHUD")) {
        icons->set_only_back(now_ & room_hud::FOCUS);
        icons->set_chrome_available(shows(room_hud::Piece::CLOSE_UP_ICONS));
    }
    place_planter_help();
    const float step = static_cast<float>(dt) / Tokens::MOTION.hud;
    std::erase_if(shown_by_rule_, [](const Shown& shown) { return !shown.control; });
    for (Shown& shown : shown_by_rule_) {
        // A control takes MOTION.hud seconds for the whole way, and if its rule changes midway it
        // turns back from where it is.
        shown.seen = std::clamp(shown.seen + (shows(shown.piece) ? step : -step), 0.0f, 1.0f);
        shown.control->set_visible(shown.seen > 0.0f);
        shown.control->set_opacity(shown.seen);
    }
}

void WorldUi::unhandled_input(InputEvent& event) {
    if (!event.is_cancel())
        return;
    // One cancel undoes one thing, from the topmost down: help, page, menu, view, hidden buttons.
    // The event is marked as handled only if one of them took it. For the last, PUT_AWAY must be
    // the sole reason that the buttons are away, so a cancel can bring them back but does not hide
    // them.
    if (help_->shown())
        help_->dismiss();
    else if (Button* back = event.key == Key::back && !page.empty() ? way_back() : nullptr)
        back->press();  // a phone's own Back goes one step, as the page's does
    else if (!page.empty())
        close_panel();
    else if (menu_->open())
        menu_->set_open(false);
    else if (shows(room_hud::Piece::END_VIEW))
        end_view();
    else if ((now_ & room_hud::ELSEWHERE) == room_hud::PUT_AWAY)
        toggle_chrome();
    else
        return;
    event.handled = true;
}
