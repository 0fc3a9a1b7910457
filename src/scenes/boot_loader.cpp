/*
 * Brings the player from an empty window into the room while a launch page hides the work.
 * entered() puts up the page and starts begin(), which asks for the models; from then on process()
 * moves state_ from LOADING over ENTERING to STARTING. real_ holds what has been reached, and
 * progress_, which the bar shows, runs after it. finish() lifts the cover and starts leave(),
 * which fades the page and frees this node. ASKING and FAILED stop process() until the player
 * presses a button.
 */
#include "scenes/boot_loader.h"

#include <algorithm>
#include <utility>

#include "core/boot_mark.h"
#include "features/gameplay/gameplay.h"
#include "features/gameplay/gameplay_qa.h"
#include "platform/base/log.h"
#include "platform/base/numbers.h"
#include "platform/canvas/button.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"
#include "platform/device/arguments.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/display_context.h"
#include "scenes/launch_reveal.h"
#include "ui/privacy_notice.h"
#include "ui/tokens.h"

namespace {

constexpr float LOAD_SHARE = 0.7f;  // of the bar, for reading; the rest is the room's own start
constexpr float CREEP = 0.02f;      // a second, so that the bar never stands quite still
constexpr float CATCH_UP = 1.5f;    // a second at most
constexpr float NOTICE_RISES_S = 0.4f;
constexpr int READY_FRAMES = 3;  // drawn behind the page before it goes

}  // namespace

bool BootLoader::direct_run() {
    return arguments().has("--qa") || arguments().has_beginning("--lookdev");
}

void BootLoader::read_ahead() {
    if (!direct_run())
        LaunchReveal::read_ahead();
}

void BootLoader::entered() {
    // The defaults only fill what is still empty, so a test has to put its own functions in before
    // the node enters the tree.
    if (!make_room)
        make_room = [] { return make_scene(MAIN); };
    if (!privacy_needed)
        privacy_needed = &PrivacyNotice::needed;
    // enter_directly() adds to the root and frees this node, so it is deferred and does not run in
    // the middle of the node's own entry. No page is built on this path: page_, blocker_ and
    // reveal_ stay null, and state_ stays START, in which process() does nothing.
    if (direct_run()) {
        defer([this] { enter_directly(); });
        return;
    }
    DisplayContext::apply_at_boot();
    join_group(GROUP);
    build_page();
    SpaceWorld::main(*tree()).covered = true;
    // Connected before play(), whose animation ends by emitting it. However early the room is
    // ready, wait_for_room() keeps the page up until revealed_ is set.
    reveal_->revealed.connect(this, [this] {
        revealed_ = true;
        // Then nothing moves any more but the bar.
        after(privacy_needed() ? NOTICE_RISES_S : 0.0f,
              [this] { SpaceWorld::main(*tree()).ready_slice_s = 0.03f; });
        boot_mark("boot_revealed");
    });
    reveal_->play();
    boot_mark("boot_scene");
    start(begin());
}

// finish() lifts the cover too; here it is lifted for a loader that leaves the tree before it got
// that far.
void BootLoader::leaving() {
    SpaceWorld::main(*tree()).covered = false;
}

void BootLoader::enter_directly() {
    std::unique_ptr<Node> room = make_room();
    if (!room) {
        log_error("The room could not be opened");
        tree()->quit(1);
        return;
    }
    Node& entered = tree()->root().add(std::move(room));
    tree()->set_current_scene(&entered);
    if (auto* gameplay = entered.find<Gameplay>("Gameplay"); gameplay && GameplayQa::wanted())
        gameplay->add(std::make_unique<GameplayQa>(*gameplay));
    free_later();
}

void BootLoader::build_page() {
    page_ = &make<CanvasLayer>("BootPage", LAYER);
    // Lies over the whole screen until finish() sets it to IGNORE, so that touches reach the room
    // already while the page fades.
    blocker_ = &page_->make<Control>("Blocker");
    blocker_->fill_parent();
    reveal_ = &page_->make<LaunchReveal>("LaunchReveal");
}

void BootLoader::stand_at(Vec2 middle) {
    reveal_->stand_at(page_->from_screen(middle));
}

Sequence BootLoader::begin() {
    // Two frames pass first, so that the page is drawn before the loading begins. For a path
    // without a recipe there is nothing to read ahead, and enter() is called at once.
    co_await frames(2);
    boot_mark("boot_first_frame");
    if (load_.request(MAIN))
        state_ = State::LOADING;
    else
        enter();
}

void BootLoader::process(double dt) {
    switch (state_) {
        case State::START:
        case State::ASKING:
        case State::DONE:
        case State::FAILED:
            return;
        case State::LOADING:
            // With three of four models ready this gives 0.75 * 0.7 = 0.525. The maximum keeps
            // real_ from falling back.
            real_ = std::max(real_, std::clamp(load_.progress(), 0.0f, 1.0f) * LOAD_SHARE);
            if (load_.state() == SceneLoad::State::LOADED) {
                real_ = LOAD_SHARE;
                boot_mark("main_loaded");
                state_ = State::ENTERING;
            } else if (load_.state() != SceneLoad::State::LOADING) {
                // No reason to give up: ENTERING calls make_room() whether or not the models were
                // read ahead.
                log_warning("Boot: the threaded load failed, loading the room directly");
                state_ = State::ENTERING;
            }
            break;
        case State::ENTERING:
            enter();
            break;
        case State::STARTING:
            wait_for_room();
            break;
    }
    if (state_ == State::LOADING || state_ == State::ENTERING || state_ == State::STARTING)
        show_progress(static_cast<float>(dt));
}

// In two frames, or the bar would be seen to stop.
void BootLoader::enter() {
    // The first call makes the room, the next one, a frame later, puts it into the tree. After a
    // null result fail() replaces the ENTERING set here with FAILED, so that process() does not
    // try again.
    if (!made_) {
        made_ = make_room();
        state_ = State::ENTERING;
        if (!made_)
            fail();
        return;
    }
    state_ = State::STARTING;
    SceneTree& tree = *this->tree();
    // When something else is already the current scene, the room is added beside it and does not
    // take its place.
    const bool take_over = !tree.current_scene() || tree.current_scene() == this;
    Node& added = tree.root().add(std::move(made_));
    room_ = &added;
    if (take_over)
        tree.set_current_scene(&added);
    meet_pages();
    boot_mark("main_in_tree");
    room_entered.emit(added);
}

// A dot of what pages are drawn with: its programs are built while nobody waits for a page.
void BootLoader::meet_pages() {
    // One layer below the page, at 124: the dots are drawn, but the page hides them.
    first_uses_ = &make<CanvasLayer>("FirstUses", LAYER - 1);
    for (const char* program : {"ui/shaders/frost", "features/ui/help/feather"}) {
        auto& dot = first_uses_->make<ColorBox>("Dot");
        dot.set_size({1, 1});
        dot.set_pointer_mode(PointerMode::IGNORE);
        dot.set_material(std::make_shared<Material>(program));
    }
}

// Runs once a frame in STARTING. A room without Gameplay only has to wait for the world. Frames in
// which something is still getting ready are not counted, so the third ready frame is the first
// that can go on.
void BootLoader::wait_for_room() {
    const auto* gameplay = room_ ? room_->find<Gameplay>("Gameplay") : nullptr;
    if ((gameplay && !gameplay->initialized) || SpaceWorld::main(*tree()).getting_ready)
        return;
    if (++ready_frames_ == 1)
        first_uses_->free_later();
    real_ = 1.0f;
    if (ready_frames_ < READY_FRAMES || !revealed_ || privacy_needed())
        return;
    GameSession* session = gameplay ? gameplay->session : nullptr;
    // Both questions leave STARTING for ASKING, so they are put only once. A room without a
    // session goes straight to finish().
    if (session && session->read_only) {
        // Its owner would only see that the crow does not know them any more.
        tell_nothing_is_kept("你的房间没能读出来。\n它还原样留着。");
    } else if (session && !session->storage->may_write()) {
        session->read_only = true;  // or the first meeting would wait for a save
        tell_nothing_is_kept("游戏的文件夹写不进去。");
    } else {
        finish();
    }
}

void BootLoader::show_progress(float dt) {
    const float ceiling = state_ == State::LOADING ? LOAD_SHARE : 1.0f;
    const float toward = std::min(real_, progress_ + CATCH_UP * dt);
    const float crept = std::min(progress_ + CREEP * dt, ceiling - CREEP);
    set_progress(std::max(toward, crept));
}

void BootLoader::set_progress(float value) {
    if (value <= progress_)
        return;
    progress_ = value;
    reveal_->set_progress(progress_);
    progressed.emit(progress_);
}

Sequence BootLoader::leave() {
    co_await frames(
        2);  // the room's first picture may take longer than others: not out of the fade
    reveal_->fade_out(FADE_S)->call([this] { free_later(); });
}

void BootLoader::finish() {
    set_progress(1.0f);
    state_ = State::DONE;
    boot_mark("boot_done");
    SpaceWorld::main(*tree()).covered = false;
    blocker_->set_pointer_mode(PointerMode::IGNORE);
    start(leave());
}

// Nothing is lost and the player can do something about it: say so, instead of a still picture.
void BootLoader::fail() {
    state_ = State::FAILED;
    log_error("The room could not be opened");
    tell("房间没能打开。\n你的东西都还在，再试一次吧。");
}

void BootLoader::tell_nothing_is_kept(std::string_view why) {
    state_ = State::ASKING;
    tell(std::string(why) + "\n现在进去，什么都不会保存。", [this] {
        // Freed later, because the button whose press is being handled is part of this message.
        find("Message")->free_later();
        finish();
    });
}

void BootLoader::tell(std::string_view text, std::function<void()> go_on) {
    auto& layer = make<CanvasLayer>("Message", LAYER, CanvasLayer::Unit::READING);
    auto& card = layer.make<Panel>("Card");
    card.set_theme(Tokens::make_theme(card));
    auto& column = card.make<Column>("Column");
    column.set_gap(Tokens::SPACE.md);
    auto& words = column.make<Label>("Words", text);
    words.set_align(Align::CENTER);
    words.set_wrap(true);
    auto& again = column.make<Button>("Again", "再试一次");
    again.pressed.connect(this, [this] { tree()->reload_scene(); });
    // fail() passes nothing here: without a room there is nowhere to go on to, and trying again is
    // the only choice.
    if (go_on)
        column.make<Button>("GoOn", "先进去").pressed.connect(this, std::move(go_on));
    // Run again whenever the window changes its size. A room 360 wide gives a card of 320, one 300
    // wide gives 268, with 16 left on either side.
    const auto place = [&layer, &card] {
        const Vec2 size = card.natural_size(std::min(layer.room().x - 32, 320.0f));
        card.set_rect({(layer.room() - size) / 2, size});
    };
    tree()->resized.connect(&card, place);
    place();
}
