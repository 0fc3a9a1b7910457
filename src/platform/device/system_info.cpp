/*
 * Collects the kind of system, its release, the device's model and the language, and keeps them in
 * one record that the getter and the setter share. The platform macros settle the kind when
 * compiling; the rest is asked on first use, each with something to fall back on. The getter hands
 * out a reference to that record, so whoever holds one sees what `set_system_info` puts there
 * later.
 */
#include "platform/device/system_info.h"

#include <SDL_locale.h>
#include <SDL_stdinc.h>
#include <sys/utsname.h>
#include <unistd.h>
#ifdef __APPLE__
#include <TargetConditionals.h>
#endif

#include <cstdlib>
#include <utility>

#include "platform/device/arguments.h"
#include "platform/device/files.h"

namespace {

// Empty when the file cannot be read, which lets the caller fall back.
std::string first_line(const char* path) {
    std::string text;
    if (!Files().read(path, text))
        return {};
    return text.substr(0, text.find('\n'));
}

// Phones set no variables for it.
std::string phone_locale() {
    // The list and its texts are one allocation, so they are copied before it is freed. Language
    // `zh` and country `CN` give `zh_CN`; without a country the language stands alone.
    SDL_Locale* wanted = SDL_GetPreferredLocales();
    std::string locale = wanted && wanted->language ? wanted->language : "";
    if (!locale.empty() && wanted->country)
        locale += std::string("_") + wanted->country;
    SDL_free(wanted);
    return locale;
}

SystemInfo ask_system() {
    SystemInfo info;
#if defined(__ANDROID__)
    info.kind = SystemInfo::Kind::ANDROID;
    info.name = "Android";
#elif defined(__APPLE__) && TARGET_OS_IPHONE
    info.kind = SystemInfo::Kind::IOS;
    info.name = "iOS";
#elif defined(__APPLE__)
    info.kind = SystemInfo::Kind::MAC;
    info.name = "macOS";
#elif defined(_WIN32)
    info.kind = SystemInfo::Kind::WINDOWS;
    info.name = "Windows";
#else
    info.name = "Linux";
#endif
    utsname names{};
    if (::uname(&names) == 0)
        info.version = names.release;
    info.model = first_line("/sys/devices/virtual/dmi/id/product_name");
    if (info.model.empty())
        info.model = names.machine;
    // The order is that of POSIX, where `LC_ALL` outranks the others. A variable that is set but
    // empty counts as not set.
    for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* value = std::getenv(name);
        if (value && *value) {
            info.locale = value;
            break;
        }
    }
    // `de_DE.UTF-8` becomes `de_DE`; with neither mark the whole text stays.
    info.locale = info.locale.substr(0, info.locale.find_first_of(".@"));
    if (info.mobile())
        info.locale = phone_locale();
    // Those two name no language. The encoding is already cut off here, so `C.UTF-8` is caught as
    // well.
    if (info.locale.empty() || info.locale == "C" || info.locale == "POSIX")
        info.locale = "en";
    return info;
}

SystemInfo& current() {
    // Made at the first call, and once even if several threads come together.
    static SystemInfo info = ask_system();
    return info;
}

}  // namespace

const SystemInfo& system_info() {
    return current();
}

void set_system_info(SystemInfo info) {
    current() = std::move(info);
}

int process_id() {
    return static_cast<int>(::getpid());
}

bool debug_build() {
#ifdef MOSSGLADE_DEBUG
    return !arguments().released;
#else
    return false;
#endif
}
