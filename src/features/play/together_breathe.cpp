/*
 * Leads a breathing exercise: a card offers kinds and lengths, then a loop of timed beats drives
 * the cue words, a light and the crow. open_setup() shows the card and begin() starts the breath,
 * from the card or without it. process() waits until the crow is in place before it counts time,
 * and end() puts things back and reports. setting_up_ and running_ tell the two stages apart, and
 * one input lease spans both. ready() has to run first, as it makes the controls they use.
 */
#include "features/play/together_breathe.h"

#include <algorithm>

#include "core/input_coordinator.h"
#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/play/breath_light.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "platform/base/text.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"
#include "platform/tree/scene_tree.h"
#include "ui/room_button.h"
#include "ui/tokens.h"

namespace {

constexpr int LAYER = 95;
constexpr float CUE_IN_S = 0.5f, CUE_OUT_S = 0.6f;
constexpr float TOUCH = 44.0f;

}  // namespace

const std::vector<TogetherBreathe::Kind>& TogetherBreathe::kinds() {
    // Each beat has its phase, seconds, cue word and the level reached at its end. The table is
    // static because kind_ and the buttons keep pointers into it.
    static const std::vector<Kind> KINDS{
        {"calm", "平静", true, {{"in", 4.0f, "吸气", 1.0f}, {"out", 6.0f, "呼气", 0.0f}}},
        {"box",
         "专注",
         true,
         {{"in", 4.0f, "吸气", 1.0f},
          {"hold", 4.0f, "屏住", 1.0f},
          {"out", 4.0f, "呼气", 0.0f},
          {"rest", 4.0f, "停一下", 0.0f}}},
        {"sigh",
         "解压",
         false,
         {{"in", 2.0f, "吸气", 0.7f},
          {"in2", 1.2f, "吸气", 1.0f},
          {"out", 6.0f, "呼气", 0.0f},
          {"rest", 1.5f, "停一下", 0.0f}}},
        {"scrunch",
         "放松",
         false,
         {{"in", 5.0f, "缩紧", 1.0f}, {"out", 6.0f, "松开", 0.0f}, {"rest", 1.5f, "停一下", 0.0f}}},
    };
    return KINDS;
}

std::vector<int> TogetherBreathe::lengths(const Kind& kind) {
    // Minutes or rounds, depending on the kind. The second entry is the preset one, so a list
    // needs at least two.
    return kind.by_minutes ? std::vector{1, 3, 5} : std::vector{3, 5, 8};
}

TogetherBreathe::TogetherBreathe(Household& gameplay)
    : CanvasLayer(LAYER, Unit::POINTS), gameplay_(gameplay), kind_(&kinds().front()) {
    set_name("TogetherBreathe");
}

void TogetherBreathe::ready() {
    root_ = &make<Control>("Root");
    root_->fill_parent();
    root_->set_pointer_mode(PointerMode::IGNORE);
    root_->set_visible(false);
    veil_ = &root_->make<Control>("BreatheVeil");
    veil_->fill_parent();
    // A press beside the card closes the setup. begin() hides the veil, so touches during the
    // breath don't end it this way.
    veil_->touched.connect(this, [this](InputEvent& event) {
        const auto pointer = pointer_of(event);
        if (pointer && pointer->phase == Pointer::Phase::PRESS)
            stop();
    });
    build_card();

    cue_ = &root_->make<Label>("BreatheCue");
    cue_->set_align(Align::CENTER, Align::CENTER);
    cue_->set_color(Tokens::ON_ROOM);
    cue_->set_outline(1.0f, Tokens::SPEECH_OUTLINE.with_alpha(0.55f));
    cue_->set_shadow(Tokens::SPEECH_OUTLINE.with_alpha(0.8f), {0.0f, 0.5f}, 3.0f, 5.0f);
    cue_->set_pointer_mode(PointerMode::IGNORE);
    end_ = &root_->make<RoomButton>("BreatheEnd", "close", Tokens::ICON.standard);
    end_->set_dusk(true);
    end_->pressed.connect(this, &TogetherBreathe::stop);
    tree()->resized.connect(this, &TogetherBreathe::lay_out);
    hear_unhandled_input();
}

// ---- the card

void TogetherBreathe::build_card() {
    card_ = &root_->make<Column>("BreatheSetup");
    card_->set_gap(Tokens::SPACE.md);
    // The background reaches past the card by SPACE.lg, so the rows need no margins of their own.
    card_->on_draw = [this](Canvas& canvas) {
        canvas.style(StyleBox{.fill = Tokens::SETTINGS_BG, .grow = Tokens::SPACE.lg}.set_radius(
                         Tokens::RADIUS.lg),
                     {{}, card_->size()});
    };
    kind_row_ = &card_->make<Row>("Kinds");
    length_row_ = &card_->make<Row>("Lengths");
    for (Row* row : {kind_row_, length_row_}) {
        row->set_align(Align::CENTER);
        row->set_gap(Tokens::SPACE.sm);
    }
    auto& start = card_->make<Button>("BreatheStart", "开始");
    start.set_min_size({160.0f, TOUCH});
    start.set_fit(Fit::CENTER, Fit::CENTER);
    start.set_style(StyleBox{.fill = Tokens::PANEL_TILE_ON}.set_radius(TOUCH / 2.0f));
    start.set_text_color(Tokens::PANEL_INK);
    start.set_font_size(Tokens::TYPE.body);
    // kind_ and amount_ are read when the button is pressed, so the latest choice counts.
    start.pressed.connect(this, [this] { begin(kind_->id, amount_); });
}

Button& TogetherBreathe::option(Row& row, const std::string& name, std::string_view words,
                                float size, bool chosen) {
    auto& button = row.make<Button>(name, words);
    button.set_flat(true);
    button.set_font_size(size);
    button.set_min_size({64.0f, TOUCH});
    button.set_text_color(chosen ? Tokens::PANEL_INK : Tokens::PANEL_INK3);
    // The chosen option gets a short line under its words, centred and worked out from the
    // button's size at each draw.
    if (chosen)
        button.on_draw = [&button](Canvas& canvas) {
            const Vec2 box = button.size();
            canvas.round_rect({{box.x / 2.0f - 10.0f, box.y - 8.0f}, {20.0f, 2.0f}}, 1.0f,
                              Tokens::PANEL_INK);
        };
    return button;
}

void TogetherBreathe::fill_rows() {
    // Both rows are made anew, since the kind decides which lengths there are and an option gets
    // its mark only when it is made.
    kind_row_->free_children();
    length_row_->free_children();
    for (const Kind& kind : kinds())
        option(*kind_row_, std::string("kind_") + kind.id, kind.name, 17.0f, &kind == kind_)
            .pressed.connect(this, [this, &kind] {
                kind_ = &kind;
                // The old amount may not be on the new list, such as 1 minute when changing to
                // rounds, so it goes back to the preset.
                amount_ = lengths(kind)[1];
                fill_rows();
            });
    for (const int length : lengths(*kind_))
        option(*length_row_, "length_" + std::to_string(length),
               format(kind_->by_minutes ? "%d 分钟" : "%d 轮", length), 15.0f, length == amount_)
            .pressed.connect(this, [this, length] {
                amount_ = length;
                fill_rows();
            });
    // Other words change the card's natural size, so it is placed again.
    lay_out();
}

void TogetherBreathe::lay_out() {
    const Vec2 screen = room();
    const Sides safe = Tokens::safe_insets(*root_);
    // On a wide screen the card stands at the right, halfway up; otherwise it sits at the bottom
    // centre. 800 by 390 is wide, since 800 is more than 468.
    const bool wide = screen.x > 1.2f * screen.y;
    const Vec2 size = card_->natural_size();
    const float edge = Tokens::SPACE.xxl;
    card_->set_rect({wide
                         ? Vec2{screen.x - safe.right - edge - size.x, (screen.y - size.y) / 2.0f}
                         : Vec2{(screen.x - size.x) / 2.0f, screen.y - safe.bottom - edge - size.y},
                     size});
    const bool tablet = std::min(screen.x, screen.y) >= 600.0f;
    cue_->set_font_size(tablet ? Tokens::TYPE.large : 22.0f);
    cue_->set_rect({{0.0f, screen.y - safe.bottom - (wide ? 64.0f : 120.0f)}, {screen.x, 40.0f}});
    // The button keeps at least 14 from the edges: on a screen 390 wide with no inset on the right
    // it starts at 390 - 14 - 44 = 332.
    const Vec2 corner{screen.x - std::max(safe.right, 14.0f) - TOUCH, std::max(safe.top, 14.0f)};
    end_->set_rect({corner, {TOUCH, TOUCH}});
}

bool TogetherBreathe::open_setup(std::string_view kind) {
    if (running_ || setting_up_)
        return false;
    // An unknown kind falls back to the first one.
    const auto found = std::ranges::find(kinds(), kind, &Kind::id);
    kind_ = found != kinds().end() ? &*found : &kinds().front();
    amount_ = lengths(*kind_)[1];
    setting_up_ = true;
    take_lease();
    root_->set_visible(true);
    veil_->set_visible(true);
    card_->set_visible(true);
    for (Control* control : std::initializer_list<Control*>{cue_, end_})
        control->set_visible(false);
    fill_rows();
    // Read after fill_rows(), which has just laid the card out. The card slides up to this place
    // from 24 below it.
    const Vec2 place = card_->position();
    card_->set_opacity(0.0f);
    card_->fade_to(1.0f, 0.22f);
    card_->tween()->run(0.28f, Ease::cubic_out, [this, place](float t) {
        card_->set_position(place + Vec2{0.0f, 24.0f * (1.0f - t)});
    });
    return true;
}

void TogetherBreathe::close_setup() {
    setting_up_ = false;
    root_->set_visible(false);
    give_lease_back();
    // Emitted last, when flag and lease are already cleared, so a listener can open the setup
    // again.
    setup_closed.emit();
}

// ---- the breath

bool TogetherBreathe::begin(std::string_view kind, int amount, bool before_focus) {
    if (running_)
        return false;
    // A running game is stopped before the breath takes the input.
    if (PlayTouch* game = gameplay_.interactions ? gameplay_.interactions->play.get() : nullptr)
        game->stop();
    if (RoomDirector* talk = gameplay_.director; talk && !talk->is_busy())
        talk->close();  // a remark would stand over the first breaths
    const auto found = std::ranges::find(kinds(), kind, &Kind::id);
    kind_ = found != kinds().end() ? &*found : &kinds().front();
    amount_ = std::max(1, amount);
    // The card is left without close_setup(): setup_closed isn't emitted, and a lease already held
    // carries over.
    setting_up_ = false;
    running_ = true;
    for_focus_ = before_focus;
    has_room_ = faces_ = false;
    take_lease();
    root_->set_visible(true);
    veil_->set_visible(false);
    card_->set_visible(false);
    for (Control* control : std::initializer_list<Control*>{cue_, end_})
        control->set_visible(true);
    end_->set_caption(before_focus ? "跳过" : "结束");
    cue_->set_text("");
    // -1 means the beats haven't started; the first next_beat() raises it to 0.
    beat_ = -1;
    rounds_ = 0;
    elapsed_s_ = level_ = level_from_ = 0.0f;

    CrowCamera* const view =
        gameplay_.interactions ? gameplay_.interactions->camera.get() : nullptr;
    // Remembers whether the view was switched here, so that end() doesn't undo a follow that was
    // already on.
    brought_view_ = view && !view->following();
    if (brought_view_)
        view->start_follow();
    if (CrowBehavior* crow = gameplay_.behavior) {
        crow->stop_for_user();
        // The crow's own breathing would work against the beats; end() turns it back on.
        crow->animator->set_breathing(false);
        light_ = &crow->anchor->add(std::make_unique<BreathLight>());
    }
    lay_out();
    return true;
}

bool TogetherBreathe::over() const {
    // This is asked only between rounds, so the last breath is always whole: one minute of box, at
    // 16 seconds a round, ends after the fourth round at 64. The 0.01 allows for rounding in the
    // summed frame times.
    return kind_->by_minutes ? elapsed_s_ >= 60.0f * static_cast<float>(amount_) - 0.01f
                             : rounds_ >= amount_;
}

void TogetherBreathe::next_beat() {
    if (++beat_ >= static_cast<int>(kind_->round.size())) {
        beat_ = 0;
        ++rounds_;
        if (over()) {
            end(true);
            return;
        }
    }
    const Beat& now = kind_->round[beat_];
    beat_s_ = 0.0f;
    // The light goes on from where it stands, so it doesn't jump between beats.
    level_from_ = level_;
    cue_->set_text(now.word);
    // An older fade still running would pull at the same opacity.
    if (cue_fade_)
        cue_fade_->stop();
    // The word stays for what the fades leave: 2.9 seconds of a 4 second beat, 0.1 of one of 1.2.
    // The floor at zero covers beats shorter than both fades.
    const float stays = std::max(0.0f, now.seconds - CUE_IN_S - CUE_OUT_S);
    cue_fade_ = cue_->tween();
    cue_fade_->run(CUE_IN_S, Ease::sine_in_out, [this](float t) { cue_->set_opacity(t); })
        .wait(stays)
        .run(CUE_OUT_S, Ease::sine_in_out, [this](float t) { cue_->set_opacity(1.0f - t); });
    if (gameplay_.animator)
        gameplay_.animator->breathe_beat(now.phase, now.seconds, kind_->id);
    beat.emit(now.phase, now.seconds);
}

void TogetherBreathe::process(double dt) {
    if (!running_)
        return;
    // One step a frame: the crow gets ready, room is made once, it turns to the viewer once, then
    // the first beat starts. None of this counts towards elapsed_s_. Without a crow the beats
    // start at once.
    if (beat_ < 0) {
        CrowBehavior* const crow = gameplay_.behavior;
        if (crow && !crow->prepare_for_dialogue())
            return;  // it lands, wakes or gets up
        if (crow && !std::exchange(has_room_, true))
            BreathLight::make_room(*crow);  // not from the air: it would hop up there
        else if (crow && !std::exchange(faces_, true))
            crow->face_body(crow->viewer());  // wherever it looked before
        else
            next_beat();
        return;
    }
    const auto step = static_cast<float>(dt);
    elapsed_s_ += step;
    beat_s_ += step;
    const Beat& now = kind_->round[beat_];
    // The level moves gently at both ends of a beat; halfway through the first calm breath it is
    // 0.5.
    level_ = lerp(level_from_, now.level, smoothstep(0.0f, 1.0f, beat_s_ / now.seconds));
    if (light_)
        light_->set_level(level_);
    // This stays last, because next_beat() may end the exercise.
    if (beat_s_ >= now.seconds)
        next_beat();
}

void TogetherBreathe::end(bool done) {
    // Makes a second call harmless, so finished is emitted once for each breath.
    if (!running_)
        return;
    running_ = false;
    root_->set_visible(false);
    give_lease_back();
    if (CrowBehavior* crow = gameplay_.behavior) {
        crow->animator->set_breathing(true);
        crow->animator->play("idle_still");
    }
    if (light_)
        light_->go_out();
    // When the breath led into focus the view keeps following. interactions needs no check of its
    // own, as brought_view_ is set only when it was there.
    if (brought_view_ && !for_focus_ && gameplay_.interactions->camera)
        gameplay_.interactions->camera->exit_follow();
    finished.emit(done);
}

void TogetherBreathe::stop() {
    // The veil, the end button and back all come here; only a breath that ran its full course
    // reports true.
    if (setting_up_)
        close_setup();
    else
        end(false);
}

void TogetherBreathe::take_lease() {
    auto* input = gameplay_.world->find<InputCoordinator>(InputCoordinator::NODE);
    // lease_ is 0 when none is held, so going from the card to the breath doesn't acquire a second
    // one.
    if (input && lease_ == 0)
        lease_ = input->acquire(this, "breathe");
}

void TogetherBreathe::give_lease_back() {
    // lease_ is cleared in the same step, so the next take_lease() can acquire again.
    if (auto* input = gameplay_.world->find<InputCoordinator>(InputCoordinator::NODE))
        input->release(std::exchange(lease_, 0));
}

// Back leaves at any moment.
void TogetherBreathe::unhandled_input(InputEvent& event) {
    // The event is marked handled only while the card or the breath is up; at other times it is
    // left to others.
    if ((running_ || setting_up_) && event.is_cancel()) {
        event.handled = true;
        stop();
    }
}
