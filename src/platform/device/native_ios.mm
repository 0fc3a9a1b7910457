// Built for iOS only: CMake takes up .mm files there.
#include <SDL.h>
#include <SDL_syswm.h>
#import <UIKit/UIKit.h>
#include <malloc/malloc.h>

#include <algorithm>

#include "platform/device/native.h"

Native& system_native();
void answer_requests();  // native_ios_requests.mm

namespace {

UIWindow* cover = nil;  // what the launch screen showed, until the game has drawn

SDL_SysWMinfo facts(SDL_Window* window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (!SDL_GetWindowWMInfo(window, &info))
        info = {};
    return info;
}

class Ios final : public Native {
public:
    Ios() {
        answer_requests();
        [NSNotificationCenter.defaultCenter
            addObserverForName:UIKeyboardWillChangeFrameNotification
                        object:nil
                         queue:nil
                    usingBlock:^(NSNotification* news) {
                      keyboard_ = [news.userInfo[UIKeyboardFrameEndUserInfoKey] CGRectValue];
                    }];
    }

    std::string user_folder() override {
        char* folder = SDL_GetPrefPath("mossglade", "player");
        std::string path = folder ? folder : "";
        SDL_free(folder);
        return path.ends_with('/') ? path.substr(0, path.size() - 1) : path;
    }

    std::vector<std::string> font_folders() override { return {"/System/Library/Fonts"}; }

    Screen::Edges unsafe_edges(SDL_Window* window) override {
        UIWindow* shown = facts(window).info.uikit.window;
        const UIEdgeInsets points = shown.safeAreaInsets;
        const auto scale = static_cast<float>(shown.screen.nativeScale);
        return {.left = static_cast<float>(points.left) * scale,
                .top = static_cast<float>(points.top) * scale,
                .right = static_cast<float>(points.right) * scale,
                .bottom = static_cast<float>(points.bottom) * scale};
    }

    float keyboard_height(SDL_Window* window) override {
        UIWindow* shown = facts(window).info.uikit.window;
        const CGRect keys = [shown convertRect:keyboard_ fromWindow:nil];
        const CGRect covered = CGRectIntersection(shown.bounds, keys);
        return static_cast<float>(covered.size.height * shown.screen.nativeScale);
    }

    float text_scale() override {
        const UIFont* body = [UIFont preferredFontForTextStyle:UIFontTextStyleBody];
        return std::max(1.0f, static_cast<float>(body.pointSize) / 17.0f);  // 17: the usual size
    }

    bool share_text(SDL_Window* window, const std::string& text) override {
        UIViewController* shown = facts(window).info.uikit.window.rootViewController;
        NSString* words = [NSString stringWithUTF8String:text.c_str()];
        if (!shown || !words)
            return false;
        UIActivityViewController* sheet =
            [[UIActivityViewController alloc] initWithActivityItems:@[ words ]
                                              applicationActivities:nil];
        // A tablet hangs it on a place of the screen.
        UIPopoverPresentationController* bubble = sheet.popoverPresentationController;
        bubble.sourceView = shown.view;
        bubble.sourceRect = CGRectMake(CGRectGetMidX(shown.view.bounds),
                                       CGRectGetMidY(shown.view.bounds), 1, 1);
        [shown presentViewController:sheet animated:YES completion:nil];
        return true;
    }

    void turn_as_hinted(SDL_Window* window) override {
        UIViewController* shown = facts(window).info.uikit.window.rootViewController;
        [shown setNeedsUpdateOfSupportedInterfaceOrientations];
    }

    // Each pulse of the game's is so short that only its strength is felt.
    bool vibrate(float strength) override {
        static UIImpactFeedbackGenerator* const motor =
            [[UIImpactFeedbackGenerator alloc] initWithStyle:UIImpactFeedbackStyleMedium];
        [motor impactOccurredWithIntensity:strength];
        return true;
    }

    void picture_shown() override {
        cover.hidden = YES;
        cover = nil;
    }

    void give_back_memory() override { malloc_zone_pressure_relief(nullptr, 0); }
    unsigned screen_buffer(SDL_Window* window) override {
        return facts(window).info.uikit.framebuffer;
    }

private:
    CGRect keyboard_ = CGRectZero;  // on the phone's screen; below it while it is hidden
};

}  // namespace

// The launch screen goes as soon as the launch has ended, and only then the game begins.
void cover_screen() {
    UIImageView* tin = [[UIImageView alloc] initWithImage:[UIImage imageNamed:@"Tin"]];
    tin.contentMode = UIViewContentModeCenter;
    tin.backgroundColor = [UIColor colorNamed:@"Ground"];
    UIViewController* page = [UIViewController new];
    page.view = tin;
    cover = [[UIWindow alloc] initWithFrame:UIScreen.mainScreen.bounds];
    cover.windowLevel = UIWindowLevelNormal + 1;  // above the game's own
    cover.rootViewController = page;
    cover.hidden = NO;
}

Native& system_native() {
    static Ios ios;
    return ios;
}
