/*
 * Reads the app's legal texts and facts from data files and turns them into strings ready to show.
 * A lookup tries the variant for the phone's system first and falls back to the common one when
 * that is blank, so a variant is needed only where it differs. Blank facts come out as empty
 * strings, and `help` and `version_line` then leave out what they would have built from them.
 * Nothing is kept between calls: two fields cost at least two reads of the same file.
 */
#include "ui/about_info.h"

#include <vector>

#include "platform/base/text.h"
#include "platform/device/device.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/device/system_info.h"

namespace {

constexpr const char* FOLDER = "features/ui/legal/";
constexpr const char* RECORD_CATALOG = "features/audio/record/record_catalog.json";

std::string content(const std::string& name) {
    std::string found;
    Files().read(data_path(name), found);
    return found;
}

// Other systems get no ending, which makes `field` and `text` skip the search for a variant.
std::string phone_ending() {
    switch (system_info().kind) {
        case SystemInfo::Kind::ANDROID:
            return "_android";
        case SystemInfo::Kind::IOS:
            return "_ios";
        default:
            return {};
    }
}

// Text must not go through `dump`, which would write it as JSON, quotes and all; a number such as
// 42 becomes "42" that way. Trimming makes a value of mere blanks count as empty in `field`.
std::string as_text(const Json& value) {
    return std::string(trim(value.is_text() || value.is_null() ? value.to_text() : value.dump()));
}

}  // namespace

namespace AboutInfo {

Json about() {
    return read_data(std::string(FOLDER) + "about.json");
}

// On Android "email" is looked up as "email_android" first, then as "email".
std::string field(std::string_view key) {
    const Json all = about();
    if (const std::string ending = phone_ending(); !ending.empty()) {
        std::string own = as_text(all[std::string(key) + ending]);
        if (!own.empty())
            return own;
    }
    return as_text(all[key]);
}

bool is_beta() {
    return about()["beta"].to_bool();
}

std::string version_line() {
    const std::string version = as_text(project_setting("app/version"));
    const std::string build = as_text(project_setting("app/build"));
    if (version.empty())
        return {};
    // Version 1.2 with build 7 gives "版本 1.2（7）"; without a build the brackets go too.
    return "版本 " + version + (build.empty() ? "" : "（" + build + "）");
}

std::string help() {
    const std::string name = field("help_name"), number = field("help_number");
    return name.empty() || number.empty() ? std::string() : name + " " + number;
}

void call_help() {
    device().open_link("tel:" + field("help_number"));
}

// On iOS "privacy" means privacy_ios.txt, then privacy.txt. A file of mere blanks counts as none,
// but a text that is found is returned untrimmed.
std::string text(std::string_view id) {
    const std::string name = FOLDER + std::string(id);
    if (const std::string ending = phone_ending(); !ending.empty()) {
        const std::string own = content(name + ending + ".txt");
        if (!trim(own).empty())
            return own;
    }
    const std::string found = content(name + ".txt");
    return trim(found).empty() ? std::string() : found;
}

// A written "licenses" text replaces only the credits put together here; the list of components
// and their licences follows in both cases.
std::string licenses() {
    std::vector<std::string> parts;
    if (const std::string own = text("licenses"); !own.empty()) {
        parts.push_back(own);
    } else {
        parts.emplace_back("致谢");
        for (const Json& credit : read_data(RECORD_CATALOG)["credits"].items())
            parts.push_back(as_text(credit));
        parts.emplace_back("房间里的声音是我们自己合成的。");
        parts.emplace_back("字体：Noto Sans SC（SIL Open Font License）。");
    }
    // An empty part doubles the gap: four line breaks instead of two before the components.
    parts.emplace_back();

    const Json runtime = read_data(std::string(FOLDER) + "components.json");
    std::string list = "苔苔盒子里还有这些开源软件：";
    for (const Json& component : runtime["components"].items()) {
        std::vector<std::string> names;
        for (const Json& licence : component["licences"].items())
            names.push_back(licence.to_text());
        list += "\n" + component["name"].to_text() + " — " + join(names, ", ");
    }
    parts.push_back(list);
    // Each licence text appears once under its key, however many components above name it.
    for (const Json::Entry& licence : runtime["licences"].entries())
        parts.push_back(licence.key + "\n" + unwrap(licence.value.to_text()));
    return join(parts, "\n\n");
}

// The last paragraph is the one being filled. An empty line opens another only if that one has
// words, so several in a row make one break: "a\nb\n\n\nc" becomes "a b\n\nc".
std::string unwrap(std::string_view text) {
    const std::string clean = replace_all(std::string(trim(text)), "\r", "");
    std::vector<std::string> paragraphs{""};
    for (const std::string_view line : split(clean, '\n')) {
        const std::string_view words = trim(line);
        if (words.empty()) {
            if (!paragraphs.back().empty())
                paragraphs.emplace_back();
            continue;
        }
        if (!paragraphs.back().empty())
            paragraphs.back() += ' ';
        paragraphs.back() += words;
    }
    return join(paragraphs, "\n\n");
}

}  // namespace AboutInfo
