/*
 * Answers the questions of Native on Android, partly through SDL and C functions, mostly by
 * calling Java objects over JNI. The class Java wraps those calls: it opens a frame of local
 * references when made and closes it when destroyed, and a look-up that fails becomes null. Null
 * may be passed to the next look-up, so a chain from activity to window to view needs no checks
 * between its steps. The other way round, the activity sets a flag here that hushed reads.
 */
#ifdef __ANDROID__

#include <SDL.h>
#include <SDL_syswm.h>
#include <dlfcn.h>
#include <jni.h>
#include <malloc.h>

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <iterator>

#include "platform/base/text.h"
#include "platform/device/app_data.h"
#include "platform/device/native.h"

Native& system_native();

namespace {

// Atomic, for the activity may set it on another thread than the one that asks.
std::atomic<bool> others_speak = false;

// Calls into the system's own objects; whatever fails answers with nothing.
class Java {
public:
    // Without a frame, local references on a thread that stays in native code would pile up. 32 is
    // the room asked for at first, not a limit.
    Java() : env_(static_cast<JNIEnv*>(SDL_AndroidGetJNIEnv())) { env_->PushLocalFrame(32); }
    ~Java() {
        // Every object got within the frame is invalid after this: only plain values may outlive a
        // Java.
        env_->ExceptionClear();
        env_->PopLocalFrame(nullptr);
    }

    [[nodiscard]] static jobject activity() {
        return static_cast<jobject>(SDL_AndroidGetActivity());
    }
    // `returns` is the result's type as Java writes it: "Landroid/view/Window;"
    [[nodiscard]] jobject get(jobject from, const char* name, const char* returns) {
        // `find` answers null for a null `from`, which lets calls be chained unchecked.
        const jmethodID method = find(from, name, returns);
        return method ? checked(env_->CallObjectMethod(from, method)) : nullptr;
    }
    [[nodiscard]] float number(jobject from, const char* name) {
        // "I" is an int without parameters: a Java method that returns anything else is not found,
        // and gives 0.
        const jmethodID method = find(from, name, "I");
        return method ? static_cast<float>(env_->CallIntMethod(from, method)) : 0.0f;
    }
    [[nodiscard]] float field(jobject from, const char* name) {
        if (!from)
            return 0.0f;
        const jfieldID id = env_->GetFieldID(env_->GetObjectClass(from), name, "F");
        // `clear` stands first so that it runs even when no field was found: that leaves an
        // exception waiting.
        return clear() && id ? env_->GetFloatField(from, id) : 0.0f;
    }
    // The system asks the player for an app, and gives that the text.
    [[nodiscard]] bool share(const std::string& words) {
        constexpr const char* PUT =
            "(Ljava/lang/String;Ljava/lang/String;)Landroid/content/Intent;";
        constexpr const char* CHOOSE =
            "(Landroid/content/Intent;Ljava/lang/CharSequence;)Landroid/content/Intent;";
        const jclass kind = env_->FindClass("android/content/Intent");
        if (!clear())
            return false;
        const jmethodID make = env_->GetMethodID(kind, "<init>", "(Ljava/lang/String;)V");
        const jmethodID set_type =
            env_->GetMethodID(kind, "setType", "(Ljava/lang/String;)Landroid/content/Intent;");
        const jmethodID put = env_->GetMethodID(kind, "putExtra", PUT);
        const jmethodID choose = env_->GetStaticMethodID(kind, "createChooser", CHOOSE);
        const jmethodID start = env_->GetMethodID(env_->GetObjectClass(activity()), "startActivity",
                                                  "(Landroid/content/Intent;)V");
        if (!clear())
            return false;
        const jobject request = env_->NewObject(kind, make, text("android.intent.action.SEND"));
        if (!clear())
            return false;
        env_->CallObjectMethod(request, set_type, text("text/plain"));
        env_->CallObjectMethod(request, put, text("android.intent.extra.TEXT"), text(words));
        const jobject sheet = env_->CallStaticObjectMethod(kind, choose, request, nullptr);
        if (!clear() || !sheet)
            return false;
        env_->CallVoidMethod(activity(), start, sheet);
        // True says that the sheet could be started, not that the player shared anything.
        return clear();
    }

    [[nodiscard]] bool has_plugin(const std::string& name) { return plugin(name) != nullptr; }
    [[nodiscard]] std::optional<std::string> ask_plugin(const std::string& name,
                                                        const std::string& operation,
                                                        const std::string& given) {
        // Callers give only a name; the table adds the types that JNI needs to find the method. A
        // name that is not in it is refused.
        const PluginCall* const call =
            std::ranges::find(PLUGIN_CALLS, operation, &PluginCall::operation);
        const jclass kind = plugin(name);
        if (!kind || call == std::end(PLUGIN_CALLS))
            return {};
        const jmethodID method = env_->GetStaticMethodID(kind, call->operation, call->types);
        if (!clear() || !method)
            return {};
        const std::string_view types = call->types;
        // No method in the table takes more than one argument, so the address of this one value
        // serves as the whole list. A second parameter would be read from beyond it.
        const jvalue words{.l = types.starts_with("()") ? nullptr : text(given)};
        std::string answer;
        // What follows the bracket picks the call: "(Ljava/lang/String;)I" ends in ")I", and a
        // result of 3 becomes "3". The last branch takes the result for a string, so a method that
        // returns another type needs a branch of its own.
        if (types.ends_with(")I")) {
            answer = std::to_string(env_->CallStaticIntMethodA(kind, method, &words));
        } else if (types.ends_with(")Z")) {
            answer = env_->CallStaticBooleanMethodA(kind, method, &words) ? "true" : "false";
        } else if (types.ends_with(")V")) {
            env_->CallStaticVoidMethodA(kind, method, &words);
        } else {
            const auto told =
                static_cast<jstring>(env_->CallStaticObjectMethodA(kind, method, &words));
            if (clear() && told)
                answer = read(told);
        }
        return clear() ? std::optional(answer) : std::nullopt;
    }

private:
    // What plugins offer, and the types as Java writes them.
    struct PluginCall {
        const char *operation, *types;
    };
    static constexpr PluginCall PLUGIN_CALLS[]{
        {"saveToAlbum", "(Ljava/lang/String;)Ljava/lang/String;"},
        {"replaceAll", "(Ljava/lang/String;)I"},
        {"permission", "()Ljava/lang/String;"},
        {"requestPermission", "()Z"},
        {"openSettings", "()V"},
        {"takeOpened", "()Ljava/lang/String;"},
        {"pick", "(Ljava/lang/String;)Z"},
        {"takePicked", "()Ljava/lang/String;"},
    };
    [[nodiscard]] jclass plugin(const std::string& name) {
        // JNI wants slashes where Java has dots. A missing class throws, and `clear` makes that a
        // plain null.
        const jclass kind = env_->FindClass(("mossglade/app/" + name).c_str());
        return clear() ? kind : nullptr;
    }
    [[nodiscard]] std::string read(jstring words) {
        const char* bytes = env_->GetStringUTFChars(words, nullptr);
        // Copied before the release, after which `bytes` may not be read.
        std::string text = bytes ? bytes : "";
        if (bytes)
            env_->ReleaseStringUTFChars(words, bytes);
        return text;
    }
    [[nodiscard]] jmethodID find(jobject from, const char* name, const char* returns) {
        if (!from)
            return nullptr;
        // "getWindow" that returns "Landroid/view/Window;" is looked up as
        // "()Landroid/view/Window;", so this finds only methods without parameters.
        const std::string takes_nothing = std::string("()") + returns;
        const jmethodID method =
            env_->GetMethodID(env_->GetObjectClass(from), name, takes_nothing.c_str());
        return clear() ? method : nullptr;
    }
    // Java counts in UTF-16.
    [[nodiscard]] jstring text(const std::string& words) {
        // NewStringUTF would want Java's own form of UTF-8, which differs from the usual one
        // beyond U+FFFF.
        std::u16string units;
        for (const char32_t sign : to_code_points(words)) {
            if (sign < 0x10000) {
                units += static_cast<char16_t>(sign);
            } else {
                // 0xD7C0 is 0xD800 less 0x40, which takes off the 0x10000 that a pair leaves out.
                // U+1F600 gives 0xD7C0 + 0x7D = 0xD83D, then 0xDC00 + 0x200 = 0xDE00.
                units += static_cast<char16_t>(0xD7C0 + (sign >> 10));
                units += static_cast<char16_t>(0xDC00 + (sign & 0x3FF));
            }
        }
        return env_->NewString(reinterpret_cast<const jchar*>(units.data()),
                               static_cast<jsize>(units.size()));
    }
    // The call is made before this is entered, as its argument, so `clear` sees what it threw.
    [[nodiscard]] jobject checked(jobject found) { return clear() ? found : nullptr; }
    // Most JNI calls are forbidden while an exception waits, so it has to be cleared before the
    // next one.
    [[nodiscard]] bool clear() {
        const bool fine = !env_->ExceptionCheck();
        env_->ExceptionClear();
        return fine;
    }

    // Belongs to the thread that made this object, and may not be used on another.
    JNIEnv* env_;
};

class Android final : public Native {
public:
    std::string user_folder() override {
        const char* folder = SDL_AndroidGetInternalStoragePath();
        return folder ? std::string(folder) + "/player" : "";
    }

    // The package holds the app's files as one archive; its first start lays them out.
    std::vector<std::string> font_folders() override { return {"/system/fonts"}; }
    std::string data_folder() override {
        const char* folder = SDL_AndroidGetInternalStoragePath();
        return folder ? unpacked_data("data.zip", folder, "later.zip") : "";
    }

    Screen::Edges unsafe_edges(SDL_Window*) override {
        // Has a name so that its frame lasts through the whole chain and the numbers read from it.
        Java java;
        const jobject window = java.get(Java::activity(), "getWindow", "Landroid/view/Window;");
        const jobject view = java.get(window, "getDecorView", "Landroid/view/View;");
        const jobject insets = java.get(view, "getRootWindowInsets", "Landroid/view/WindowInsets;");
        // Systems before Android 9 lack this method: `notch` is then null, and the bars alone
        // count.
        const jobject notch = java.get(insets, "getDisplayCutout", "Landroid/view/DisplayCutout;");
        const auto side = [&](const char* bars, const char* cutout) {
            // Both are measured from the same edge, so the larger one covers the other: 60 and 90
            // give 90, not 150.
            return std::max(java.number(insets, bars), java.number(notch, cutout));
        };
        // A phone that is laid on its other side keeps its size, and nothing is laid out anew.
        const float sides = std::max(side("getSystemWindowInsetLeft", "getSafeInsetLeft"),
                                     side("getSystemWindowInsetRight", "getSafeInsetRight"));
        // With 90 pixels covered on the left and none on the right, both sides keep 90 free.
        return {.left = sides,
                .top = side("getSystemWindowInsetTop", "getSafeInsetTop"),
                .right = sides,
                .bottom = side("getSystemWindowInsetBottom", "getSafeInsetBottom")};
    }

    float keyboard_height(SDL_Window*) override {
        // The Java object is made before the activity is asked for, so that the reference to the
        // activity falls into its frame.
        return Java().number(Java::activity(), "keyboardHeight");
    }

    float text_scale() override {
        Java java;
        const jobject resources =
            java.get(Java::activity(), "getResources", "Landroid/content/res/Resources;");
        const float scale = java.field(
            java.get(resources, "getConfiguration", "Landroid/content/res/Configuration;"),
            "fontScale");
        // A failed look-up gives 0 and a player may choose 0.85: both become 1, while 1.3 stays.
        return std::max(1.0f, scale);
    }

    // SDL reads the hint only when this changes.
    void turn_as_hinted(SDL_Window* window) override {
        // Setting what is already set would change nothing, so it goes off first. It has to end
        // switched on.
        SDL_SetWindowResizable(window, SDL_FALSE);
        SDL_SetWindowResizable(window, SDL_TRUE);
    }

    // The method has to return an int, though nobody reads it: `number` would not find one that
    // returns void.
    void picture_shown() override { (void)Java().number(Java::activity(), "pictureShown"); }

    void expect_rate(SDL_Window* window, int fps) override {
        SDL_SysWMinfo info;
        // SDL fills in the rest only for a caller that names its version.
        SDL_VERSION(&info.version);
        if (!SDL_GetWindowWMInfo(window, &info))
            return;
        // Newer than the oldest system that the app runs on.
        using SetRate = int (*)(ANativeWindow*, float, std::int8_t);
        // Looked up once, by name: linked directly, a system without it could not load the
        // library. There it stays null and no rate is set.
        static const auto set_rate =
            reinterpret_cast<SetRate>(::dlsym(RTLD_DEFAULT, "ANativeWindow_setFrameRate"));
        if (set_rate)
            set_rate(info.info.android.window, static_cast<float>(fps), 0);
    }

    bool share_text(SDL_Window*, const std::string& text) override { return Java().share(text); }

    bool has_plugin(const std::string& name) override { return Java().has_plugin(name); }
    std::optional<std::string> ask_plugin(const std::string& plugin, const std::string& operation,
                                          const std::string& given) override {
        return Java().ask_plugin(plugin, operation, given);
    }

    bool hushed() override { return others_speak; }
    // M_PURGE asks the allocator to release unused memory at once; the value beside it is ignored.
    void give_back_memory() override { mallopt(M_PURGE, 0); }
};

}  // namespace

// The activity calls it as the system gives and takes the right to be heard.
extern "C" JNIEXPORT void JNICALL Java_mossglade_app_MainActivity_hush(JNIEnv*, jclass,
                                                                       jboolean on) {
    // Java finds this function by its name, which spells package, class and method: renaming any
    // of them on one side alone breaks the call.
    others_speak = on != JNI_FALSE;
}

// native.cpp leaves out its own definition on Android, so this is the one that native() reaches
// there.
Native& system_native() {
    static Android android;
    return android;
}

#endif
