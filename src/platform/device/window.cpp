/*
 * Runs the app's window and its GL context through SDL, and turns what SDL reports into the app's
 * events and notices. `open` comes first and ends with `measure`, whose sizes and scale the other
 * methods lean on. `poll` then empties the queue through `take`, where touches go by way of
 * `fingers_` and positions become viewport units, and `present` shows what was drawn. `seen` and
 * `wait_unseen` rest on the window's flags and on `onlookers_`. Offscreen, several methods do less
 * or nothing, so that the app runs without a display.
 */
#include "platform/device/window.h"

#include <SDL.h>

#include <algorithm>
#include <cmath>

#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/device/clock.h"
#include "platform/device/desktop_scale.h"
#include "platform/device/files.h"
#include "platform/device/mouse_hold.h"
#include "platform/device/native.h"
#include "platform/device/system_info.h"

namespace {

// The one clock behind all touch times in this class, as seconds.
double now_s() {
    return static_cast<double>(Clock::ticks_us()) * 1e-6;
}

Key key_of(SDL_Keycode code) {
    // SDL names letters by their small form, `Key` by the capital: `c` is 99, and 99 - 97 + 65 is
    // 67, which is `C`.
    if ((code >= 'a' && code <= 'z'))
        return static_cast<Key>(code - 'a' + 'A');
    // Digits and the space have the same number on both sides.
    if ((code >= '0' && code <= '9') || code == ' ')
        return static_cast<Key>(code);
    // SDL numbers F1 to F12 in a row, so F9 becomes `f1` plus 8. `Key` has to keep its twelve in a
    // row as well.
    if (code >= SDLK_F1 && code <= SDLK_F12)
        return static_cast<Key>(static_cast<int>(Key::f1) + (code - SDLK_F1));
    switch (code) {
        case SDLK_RETURN:
        case SDLK_KP_ENTER:
            return Key::enter;
        case SDLK_ESCAPE:
            return Key::escape;
        // What Android's back button sends, once the hint in `open` has trapped it.
        case SDLK_AC_BACK:
            return Key::back;
        case SDLK_TAB:
            return Key::tab;
        case SDLK_BACKSPACE:
            return Key::backspace;
        case SDLK_DELETE:
            return Key::del;
        case SDLK_LEFT:
            return Key::left;
        case SDLK_RIGHT:
            return Key::right;
        case SDLK_UP:
            return Key::up;
        case SDLK_DOWN:
            return Key::down;
        case SDLK_HOME:
            return Key::home;
        case SDLK_END:
            return Key::end;
        case SDLK_PAGEUP:
            return Key::page_up;
        case SDLK_PAGEDOWN:
            return Key::page_down;
        default:
            return Key::other;
    }
}

MouseButton button_of(int button) {
    switch (button) {
        case SDL_BUTTON_LEFT:
            return MouseButton::left;
        case SDL_BUTTON_RIGHT:
            return MouseButton::right;
        case SDL_BUTTON_MIDDLE:
            return MouseButton::middle;
        // Side buttons and the like end as `none`, and `take` makes no event of their clicks.
        default:
            return MouseButton::none;
    }
}

// A motion carries a single button. With several held, the left one wins, then the right.
MouseButton held_button(Uint32 state) {
    for (const int button : {SDL_BUTTON_LEFT, SDL_BUTTON_RIGHT, SDL_BUTTON_MIDDLE}) {
        if (state & SDL_BUTTON(button))
            return button_of(button);
    }
    return MouseButton::none;
}

bool touches_the_screen(SDL_TouchID id) {
    // A trackpad sends finger events as well, but its places are those on the pad, not in the
    // window.
    return SDL_GetTouchDeviceType(id) == SDL_TOUCH_DEVICE_DIRECT;
}

}  // namespace

// Empty on success, otherwise a sentence for the player. After a failure the window may be half
// made, so the destructor asks for each part before it takes it down.
std::string Window::open(const std::string& title, Vec2 pixels, bool offscreen) {
    title_ = title;
    offscreen_ = offscreen;
    // `SDL_Init` picks the video driver, so this has to stand before it.
    if (offscreen)
        SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
    // Touches stay touches and the mouse stays a mouse.
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
    SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");  // from another window, too
    SDL_SetHint(SDL_HINT_APP_NAME, title.c_str());  // volume controls and energy settings list it
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    SDL_SetHint(SDL_HINT_IME_SHOW_UI, "1");
    // Otherwise Android would leave the app at the back button before a key event came of it.
    SDL_SetHint(SDL_HINT_ANDROID_TRAP_BACK_BUTTON, "1");
    SDL_SetHint(SDL_HINT_IOS_HIDE_HOME_INDICATOR, "1");  // one swipe still leads home
    if (SDL_Init(SDL_INIT_VIDEO) != 0)
        return std::string("No window can be opened: ") + SDL_GetError();
    // Where there is no display, SDL may settle for drawing where nobody sees it.
    if (!offscreen && SDL_GetCurrentVideoDriver() == std::string_view("offscreen"))
        return "There is no display to open a window on; --offscreen draws without one";

    // Needed before `make_window`, which multiplies the wished size by it.
    desktop_scale_ = desktop_scale();

    // These count for windows and contexts made afterwards, so they precede both.
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
    // Without these an iPhone shows 5 or 6 bits a colour. Depth is only needed elsewhere.
    for (const SDL_GLattr part : {SDL_GL_RED_SIZE, SDL_GL_GREEN_SIZE, SDL_GL_BLUE_SIZE})
        SDL_GL_SetAttribute(part, 8);
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
    window_ = make_window(pixels);
    if (window_)
        context_ = SDL_GL_CreateContext(window_);
    // Without a window no context was tried, so this one test covers both failures, and SDL still
    // holds the reason.
    if (!context_)
        return std::string("No picture can be drawn: ") + SDL_GetError();
    if (!offscreen && !system_info().mobile())
        // Smaller, the buttons lie over each other.
        SDL_SetWindowMinimumSize(window_, static_cast<int>(320 * desktop_scale_),
                                 static_cast<int>(240 * desktop_scale_));
    // Offscreen there is no refresh to wait for; otherwise a swap keeps step with the screen.
    SDL_GL_SetSwapInterval(offscreen ? 0 : 1);
    // SDL keeps the bare pointer to this object, so it must stay where it is until the destructor
    // takes the watch away.
    SDL_AddEventWatch(on_event, this);
    SDL_StopTextInput();
    if (!offscreen)
        onlookers_ = Onlookers::of(window_);
    measure();
    return {};
}

SDL_Window* Window::make_window(Vec2 pixels) const {
    // With high density allowed, the drawable may have more pixels than the window has units;
    // `measure` works out how many.
    Uint32 flags = SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI;
    if (system_info().mobile())
        flags |= SDL_WINDOW_BORDERLESS;  // or an iPhone writes its clock over the room
    const Vec2 size = first_size(pixels);
    return SDL_CreateWindow(title_.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED,
                            static_cast<int>(size.x), static_cast<int>(size.y), flags);
}

Vec2 Window::first_size(Vec2 pixels) const {
    // Without fitting, the size is taken as given, neither scaled nor cut.
    if (!fits_screen_)
        return pixels;
    Vec2 size = pixels * desktop_scale_;
    const float title_bar = 40.0f * desktop_scale_;
    SDL_Rect room;
    // On a screen with 1040 usable units and a scale of 1, a wished height of 1000 becomes 1040 -
    // 80 = 960. The bar counts twice because a centred window leaves as much room below as above.
    // If the screen cannot be asked, the wish stands.
    if (SDL_GetDisplayUsableBounds(0, &room) == 0)
        size = {std::min(size.x, static_cast<float>(room.w)),
                std::min(size.y, static_cast<float>(room.h) - 2.0f * title_bar)};  // in the middle
    return size;
}

unsigned Window::buffer() const {
    // Offscreen the target is 0, GL's default framebuffer. A window's may be another, so the
    // native side is asked.
    return offscreen_ ? 0 : native().screen_buffer(window_);
}

// Called from inside the system's own call. Only iOS makes it on the main thread, and only there
// the app may not run on long enough for `poll` to tell.
int Window::on_event(void* self, SDL_Event* event) {
    auto& window = *static_cast<Window*>(self);
    // The same event still reaches `take` through the queue. `pause_heard_` tells it there that
    // the pause has already been reported.
    if (system_info().kind == SystemInfo::Kind::IOS && window.hear_pause_ &&
        event->type == SDL_APP_WILLENTERBACKGROUND) {
        window.hear_pause_(Notice::paused);
        window.pause_heard_ = true;
    }
    // SDL pays no heed to what a watch returns; the event is queued either way.
    return 0;
}

Window::~Window() {
    // The order matters: the watch holds this object, the onlookers were made from the window, and
    // the context was made for it. So each goes before what it depends on, and SDL itself last.
    SDL_DelEventWatch(on_event, this);
    onlookers_.reset();
    SDL_FreeCursor(caret_cursor_);
    if (context_)
        SDL_GL_DeleteContext(context_);
    if (window_)
        SDL_DestroyWindow(window_);
    SDL_Quit();
}

void Window::measure() {
    int width = 0, height = 0, pixel_width = 0, pixel_height = 0;
    SDL_GetWindowSize(window_, &width, &height);
    SDL_GL_GetDrawableSize(window_, &pixel_width, &pixel_height);
    // In real pixels, whereas SDL's window size above is in the desktop's units; the scale below
    // comes from comparing the two.
    screen_.window = {static_cast<float>(pixel_width), static_cast<float>(pixel_height)};
    // A window 720 units high with 1440 pixels has a scale of 2 where the desktop adds none. A
    // height of 0 gives 1 instead of a division by zero.
    screen_.scale =
        height > 0 ? screen_.window.y / static_cast<float>(height) * desktop_scale_ : 1.0f;
    if (offscreen_)
        screen_.scale = pretended_scale_;
    float dpi = 0.0f;
    // The display's number is negative when SDL cannot tell it; then the first one is asked.
    // Without a usable answer the former density stays.
    if (SDL_GetDisplayDPI(std::max(0, SDL_GetWindowDisplayIndex(window_)), &dpi, nullptr,
                          nullptr) == 0 &&
        dpi > 0.0f)
        screen_.dpi = dpi;
    // As wide for a finger on a dense screen as on a plain one.
    constexpr float DOUBLE_TAP = 60.0f, PLAIN_DPI = 160.0f;
    // With a scale of 2 and 320 dpi the greater factor is 2, which makes 120 pixels. The last
    // factor turns them into viewport units: on 1440 pixels shown as 720 units that is 60.
    fingers_.double_tap_units = DOUBLE_TAP * std::max(screen_.scale, screen_.dpi / PLAIN_DPI) *
                                screen_.viewport().y / std::max(screen_.window.y, 1.0f);
    // Offscreen, edges and text size keep what they were given, as there is no system to ask.
    if (!offscreen_) {
        screen_.unsafe = native().unsafe_edges(window_);
        screen_.text_scale = native().text_scale();
    }
}

void Window::set_frame_cap(int fps) {
    SDL_DisplayMode mode{};
    // On a phone the wish is first fitted to the screen's refresh rate, and the system hears which
    // rate to expect. If the display mode cannot be read, the wish goes on unchanged.
    if (system_info().mobile() &&
        SDL_GetCurrentDisplayMode(std::max(0, SDL_GetWindowDisplayIndex(window_)), &mode) == 0) {
        fps = even_rate(fps, mode.refresh_rate);
        native().expect_rate(window_, fps);
    }
    Device::set_frame_cap(fps);
}

void Window::set_window_size(Vec2 pixels) {
    // Nothing to do, which also spares an offscreen window from being made anew.
    if (pixels == screen_.window)
        return;
    if (offscreen_) {
        // Its drawing surface keeps the size it was made with.
        if (SDL_Window* next = make_window(pixels)) {
            // The context moves to the new window before the old one goes, so it is not left
            // without a surface, and what it holds lives on. If no new window can be made, the old
            // one stays in use.
            SDL_GL_MakeCurrent(next, context_);
            SDL_DestroyWindow(window_);
            window_ = next;
        }
    } else {
        // Turns pixels back into window units, the reverse of `measure`: at a scale of 2 without a
        // desktop scale, 1440 pixels ask for 720 units.
        const Vec2 size = pixels / screen_.scale * desktop_scale_;
        SDL_SetWindowSize(window_, static_cast<int>(size.x), static_cast<int>(size.y));
        SDL_SetWindowPosition(window_, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED);
    }
    // Measured at once, so the caller need not wait for the size event to come through `poll`.
    measure();
}

bool Window::seen() const {
    // Without a window on a screen the answer is yes, or offscreen pictures would be held back for
    // want of somebody to look.
    if (!window_ || offscreen_)
        return true;
    return (SDL_GetWindowFlags(window_) & (SDL_WINDOW_MINIMIZED | SDL_WINDOW_HIDDEN)) == 0 &&
           !onlookers_->gone();
}

void Window::wait_unseen(double most_s) {
    onlookers_->wait(most_s);
}

void Window::put_away() {
    if (window_ && !offscreen_)
        SDL_MinimizeWindow(window_);
}

void Window::come_forward() {
    if (!window_ || offscreen_)
        return;
    if (SDL_GetWindowFlags(window_) & SDL_WINDOW_MINIMIZED)
        SDL_RestoreWindow(window_);
    SDL_RaiseWindow(window_);
}

// Docks and the list of windows show it.
void Window::set_icon(const Image& icon) {
    // The surface below borrows these pixels and does not copy them, so this picture has to
    // outlive it. SDL makes its own copy for the icon, and both may go at the end.
    Image rgba = icon.converted(Image::Format::RGBA);
    SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(
        rgba.pixels.data(), rgba.width, rgba.height, 32, rgba.width * 4, SDL_PIXELFORMAT_RGBA32);
    if (surface)
        SDL_SetWindowIcon(window_, surface);
    SDL_FreeSurface(surface);
}

void Window::present() {
    // A swap may block until the screen is ready, so the onlookers are told on either side of it.
    onlookers_->before_picture();
    SDL_GL_SwapWindow(window_);
    onlookers_->after_picture();
    // `exchange` gives the former value, so the native side hears of the first picture and of none
    // after it.
    if (!std::exchange(shown_, true))
        native().picture_shown();
}

Vec2 Window::units(float share_x, float share_y) const {
    // SDL gives a finger's place as a share of the window, from 0 to 1; half the width is half the
    // viewport.
    return screen_.viewport() * Vec2{share_x, share_y};
}

Vec2 Window::mouse_units(int x, int y) const {
    int width = 1, height = 1;
    // The mouse is reported in window units, not pixels, so it is divided by the window's size:
    // 400 in a window 800 wide is half the viewport. At least 1 keeps a window without extent from
    // dividing by zero.
    SDL_GetWindowSize(window_, &width, &height);
    return units(static_cast<float>(x) / static_cast<float>(std::max(width, 1)),
                 static_cast<float>(y) / static_cast<float>(std::max(height, 1)));
}

void Window::poll(std::vector<InputEvent>& input, std::vector<Notice>& notices) {
    SDL_Event event;
    // Emptied first, so that the questions below about being seen and about the keyboard go by the
    // latest state.
    while (SDL_PollEvent(&event))
        take(event, input, notices);
    // A desktop may go dark and lock itself while the window lies under others.
    if (const bool lit = kept_awake() && seen(); std::exchange(keeps_lit_, lit) != lit)
        lit ? SDL_DisableScreenSaver() : SDL_EnableScreenSaver();
    // While nobody types, the height is 0 whatever the system would say, and the layout gets its
    // room back.
    if (!offscreen_)
        screen_.keyboard_height = typing() ? native().keyboard_height(window_) : 0.0f;
}

void Window::take(const SDL_Event& event, std::vector<InputEvent>& input,
                  std::vector<Notice>& notices) {
    InputEvent made;
    // As it was at this event: by now the player may have let go.
    if (event.type == SDL_KEYDOWN || event.type == SDL_KEYUP)
        held_keys_ = event.key.keysym.mod;
    // The keys are remembered between events, so clicks and wheel turns carry them as well.
    made.shift = (held_keys_ & KMOD_SHIFT) != 0;
    // On a Mac the Command key takes the part that Control has elsewhere.
    made.control =
        (held_keys_ & (system_info().kind == SystemInfo::Kind::MAC ? KMOD_GUI : KMOD_CTRL)) != 0;
    // Hands on `made` as it is at that moment, so its fields must be filled before the call.
    const auto add = [&](InputEvent::Kind kind) {
        made.kind = kind;
        Fingers::add(input, made);
    };
    const auto add_touch = [&](InputEvent touch) {
        // A negative index means that `fingers_` has nothing to report for this touch.
        if (touch.index >= 0)
            Fingers::add(input, std::move(touch));
    };

    switch (event.type) {
        case SDL_FINGERDOWN:
        case SDL_FINGERMOTION:
        case SDL_FINGERUP: {
            const SDL_TouchFingerEvent& finger = event.tfinger;
            // Fingers on a trackpad stop here; what they do arrives as mouse, wheel and gesture
            // events.
            if (!touches_the_screen(finger.touchId))
                break;
            const Vec2 at = units(finger.x, finger.y);
            if (event.type == SDL_FINGERDOWN) {
                add_touch(fingers_.press(finger.fingerId, at, now_s()));
                break;
            }
            // A quick finger lifts further on than it was last seen.
            const InputEvent moved = fingers_.move(finger.fingerId, at, now_s());
            // A lift sends the move ahead if the finger really went somewhere; one that rested
            // gives just its lift.
            if (event.type == SDL_FINGERMOTION || moved.relative != Vec2{})
                add_touch(moved);
            if (event.type == SDL_FINGERUP)
                add_touch(fingers_.lift(finger.fingerId, now_s()));
            break;
        }
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP:
            made.button = button_of(event.button.button);
            made.position = mouse_units(event.button.x, event.button.y);
            made.pressed = event.type == SDL_MOUSEBUTTONDOWN;
            // SDL counts quick clicks in one place, so the second click of a double click says 2.
            made.taps = event.button.clicks;
            if (made.button != MouseButton::none)
                add(InputEvent::Kind::mouse_button);
            // A drag that leaves the window still ends here.
            SDL_CaptureMouse(SDL_GetMouseState(nullptr, nullptr) != 0 ? SDL_TRUE : SDL_FALSE);
            break;
        case SDL_MOUSEMOTION:
            made.position = mouse_units(event.motion.x, event.motion.y);
            // A difference may go through the same conversion as a place, since that multiplies
            // and adds no offset.
            made.relative = mouse_units(event.motion.xrel, event.motion.yrel);
            made.button = held_button(event.motion.state);
            add(InputEvent::Kind::mouse_motion);
            break;
        case SDL_MOUSEWHEEL: {
            const Vec2 turn{event.wheel.preciseX, event.wheel.preciseY};
            made.position = mouse_units(event.wheel.mouseX, event.wheel.mouseY);
            // A wheel turns by whole notches, fingers on a trackpad by anything.
            const bool notches = turn.x == 0.0f && turn.y == std::round(turn.y);
            // Upright whole turns count as notches: (0, -1) stays a wheel. Anything sideways or
            // broken is a pan with its x reversed: (0.25, 0.5) becomes (-0.25, 0.5).
            made.relative = notches ? turn : Vec2{-turn.x, turn.y};
            add(notches ? InputEvent::Kind::wheel : InputEvent::Kind::pan);
            break;
        }
        case SDL_MULTIGESTURE:
            // Two fingers on the screen itself are already touches.
            if (touches_the_screen(event.mgesture.touchId) || event.mgesture.dDist == 0.0f)
                break;
            {
                // The gesture knows its place on the pad alone, so the picture grows around the
                // mouse.
                int x = 0, y = 0;
                SDL_GetMouseState(&x, &y);
                made.position = mouse_units(x, y);
            }
            // A power of two, so that spreading and pinching by the same amount cancel out: 0.25
            // gives a factor of 2, and -0.25 gives 0.5.
            made.factor = std::exp2(event.mgesture.dDist * 4.0f);
            add(InputEvent::Kind::magnify);
            break;
        case SDL_KEYDOWN:
        case SDL_KEYUP:
            made.key = key_of(event.key.keysym.sym);
            made.pressed = event.type == SDL_KEYDOWN;
            made.repeated = event.key.repeat != 0;
            add(InputEvent::Kind::key);
            break;
        case SDL_TEXTINPUT:
            // This text lies within the event itself, and nothing is to be freed, unlike the long
            // form further down.
            made.text = event.text.text;
            add(InputEvent::Kind::text);
            break;
        case SDL_TEXTEDITING:
            made.text = event.edit.text;
            add(InputEvent::Kind::composition);
            break;
        case SDL_TEXTEDITING_EXT:
            // The long form comes in memory that SDL leaves to the receiver. It is copied first
            // and then freed.
            made.text = event.editExt.text ? event.editExt.text : "";
            SDL_free(event.editExt.text);
            add(InputEvent::Kind::composition);
            break;
        case SDL_DROPFILE:
            // The path belongs to the receiver as well and is freed right after, so `drop` may not
            // hold on to the pointer.
            drop(event.drop.file);
            SDL_free(event.drop.file);
            break;
        case SDL_WINDOWEVENT:
            if (event.window.windowID != SDL_GetWindowID(window_))
                break;  // of a window that a resize has replaced
            uncovered_ = true;
            // Told of any event of this window before the kinds are told apart, since each may
            // mean that somebody looks again.
            onlookers_->stirred();
            if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED) {
                measure();
            } else if (event.window.event == SDL_WINDOWEVENT_HIDDEN) {
                let_go_of_mouse(window_);
            } else if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED) {
                notices.push_back(Notice::focus_gained);
            } else if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) {
                // Keys let go from now on are reported to another window, and a Shift held at this
                // moment would seem to stay down.
                held_keys_ = 0;
                // The fingers' ends would go to whoever has the screen now.
                std::ranges::move(fingers_.cancel_all(now_s()), std::back_inserter(input));
                notices.push_back(Notice::focus_lost);
            }
            break;
        case SDL_APP_WILLENTERBACKGROUND:
            // Touches do not go on in the background, so their ends are made here and stand in the
            // input before the pause is handled.
            std::ranges::move(fingers_.cancel_all(now_s()), std::back_inserter(input));
            // Skips the pause that `on_event` has already told, and clears the mark so that the
            // next one counts again.
            if (!std::exchange(pause_heard_, false))
                notices.push_back(Notice::paused);
            break;
        case SDL_APP_LOWMEMORY:
            memory_short_ = true;
            break;
        case SDL_APP_DIDENTERFOREGROUND:
            uncovered_ = true;
            measure();  // text may have been set larger meanwhile
            notices.push_back(Notice::resumed);
            break;
        case SDL_RENDER_DEVICE_RESET:
            // The old handle may be gone with the graphics device, so the current one is asked
            // for; resizing and the destructor use it later. What the old context held has to be
            // made again.
            context_ = SDL_GL_GetCurrentContext();
            picture_lost_ = true;
            break;
        case SDL_QUIT:
            notices.push_back(Notice::close_request);
            break;
        default:
            break;
    }
}

void Window::vibrate(int milliseconds, float strength) {
    Device::vibrate(milliseconds, strength);
    // Desktops end here. On phones the native way comes first, and SDL's haptics are started when
    // it declines.
    if (!system_info().mobile() || native().vibrate(strength) ||
        SDL_InitSubSystem(SDL_INIT_HAPTIC) != 0)
        return;
    // Asked anew each time: an app that starts again in the same process gets another.
    SDL_Haptic* const phone = SDL_HapticOpen(0);
    // SDL takes a strength from 0 to 1, so anything beyond is cut to that.
    if (phone && SDL_HapticRumbleInit(phone) == 0)
        SDL_HapticRumblePlay(phone, std::clamp(strength, 0.0f, 1.0f),
                             static_cast<Uint32>(milliseconds));
}

void Window::allow_turn(Turn turn) {
    Device::allow_turn(turn);
    const char* const sides = "LandscapeLeft LandscapeRight";
    const char* const upright = "Portrait";
    const char* const any = "LandscapeLeft LandscapeRight Portrait PortraitUpsideDown";
    SDL_SetHint(SDL_HINT_ORIENTATIONS, turn == Turn::ANY        ? any
                                       : turn == Turn::PORTRAIT ? upright
                                                                : sides);
    // The hint is a text that SDL keeps. This call follows it so that the new sides are already
    // there when the system is asked to turn.
    native().turn_as_hinted(window_);
}

void Window::tell(const std::string& title, const std::string& text) {
    SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_INFORMATION, title.c_str(), text.c_str(), nullptr);
}

bool Window::open_link(const std::string& url) {
    Device::open_link(url);
    // Offscreen the link counts as opened though nothing opens: the base class has been told of
    // it, and no browser springs up.
    if (offscreen_)
        return true;
    if (SDL_OpenURL(url.c_str()) == 0)
        return true;
    log_warning(std::string("A link could not be opened: ") + SDL_GetError());
    return false;
}

bool Window::show_file(const std::string& path) {
    // Opens the folder that holds the file, not the file itself, and by the way of links, so a
    // failure is logged there.
    return open_link("file://" + uri_encoded(folder_of(path), "/"));
}

bool Window::share_text(const std::string& text) {
    return !offscreen_ && native().share_text(window_, text);
}

void Window::start_text_input() {
    Device::start_text_input();
    SDL_StartTextInput();
}

void Window::write_at(Vec2 position, Vec2 size) {
    // A phone would push the whole picture up, and the layout makes room by itself.
    if (system_info().mobile())
        return;
    int width = 0, height = 0;
    SDL_GetWindowSize(window_, &width, &height);
    // The reverse of `mouse_units`: 400 of 800 viewport units lie at 800 in a window 1600 wide.
    const Vec2 scale =
        Vec2{static_cast<float>(width), static_cast<float>(height)} / screen_.viewport();
    // At least one unit each way, so the place is never empty.
    const Vec2 at = position * scale, room = max(size * scale, {1.0f, 1.0f});
    const std::array place{static_cast<int>(at.x), static_cast<int>(at.y), static_cast<int>(room.x),
                           static_cast<int>(room.y)};
    // Compared as whole window units, so a caret that moves by less, or not at all, does not
    // trouble the input method with each frame.
    if (std::exchange(written_at_, place) == place)
        return;
    const SDL_Rect rect{place[0], place[1], place[2], place[3]};
    SDL_SetTextInputRect(&rect);
}

void Window::show_caret_cursor(bool on) {
    // The pointer itself is the state: set while the caret shape shows. If the cursor could not be
    // made it stays null, and the next call tries again.
    if (on == (caret_cursor_ != nullptr))
        return;
    SDL_FreeCursor(caret_cursor_);  // the usual one comes back
    caret_cursor_ = on ? SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_IBEAM) : nullptr;
    if (caret_cursor_)
        SDL_SetCursor(caret_cursor_);
}

void Window::set_clipboard(const std::string& text) {
    SDL_SetClipboardText(text.c_str());
}

std::string Window::clipboard() const {
    char* text = SDL_GetClipboardText();
    // Copied before SDL's memory is freed; without any text the answer is empty.
    std::string copy = text ? text : "";
    SDL_free(text);
    return copy;
}

void Window::stop_text_input() {
    Device::stop_text_input();
    SDL_StopTextInput();
}

#ifdef __SANITIZE_ADDRESS__
// Drivers stay loaded: the search for lost memory cannot see what an unloaded one still held, and
// would call it lost.
extern "C" int dlclose(void*) noexcept {
    // Takes the place of the C library's own function. 0 means success, so callers go on as though
    // the library had been unloaded.
    return 0;
}
#endif
