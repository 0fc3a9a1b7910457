/*
 * Builds the settings panel one page at a time. section_ says which: null means the first list,
 * otherwise it points to an entry of SECTIONS or to LETTER, whose method fills the page. go_to()
 * keeps the letter, changes section_ and turns the page, and build() reads section_ to choose what
 * to make. Volumes that were only tried are saved before a page is built and when the panel
 * closes.
 */
#include "features/settings/settings_page.h"

#include "core/setting.h"
#include "features/audio/sound_mix_rows.h"
#include "features/household/household.h"
#include "features/notify/notifier.h"
#include "features/ui/help/help_cards.h"
#include "features/ui/photo/room_photo.h"
#include "features/ui/world_ui.h"
#include "platform/device/system_info.h"
#include "room/quality_profile.h"
#include "ui/about_info.h"

namespace {

constexpr Setting<bool> QUALITY_ROW{"display", "quality_row", false};  // on phones always

struct Volume {
    const char *key, *title;
};
constexpr Volume VOLUMES[]{
    {"sfx_volume", "总音量"},
    {"background_volume", "背景声"},
    {"crow_volume", "乌鸦的声音"},
};

struct Quality {
    const char *mode, *name, *line;
};
constexpr Quality QUALITY[]{
    {"battery", "省电", "每秒 30 帧，画面不变。"},
    {"smooth", "流畅", "每秒 60 帧，动起来更顺；手机会热一些，也更费电。"},
    {"low", "更省电", "画面稍微糊一点，阴影也简单些，最省电。"},
};

bool quality_shown() {
    return system_info().mobile() || QUALITY_ROW.get();
}

}  // namespace

// The ids become button ids with "settings_" in front. A section without a method has no page: its
// text opens in the reader, looked up by the same id.
const SettingsPage::Section SettingsPage::SECTIONS[]{
    {"words", "你教给它的词", &SettingsPage::words},
    {"sound", "声音", &SettingsPage::sound},
    {"screen", "画面与动作", &SettingsPage::screen},
    {"photo", "照片", &SettingsPage::photo},
    {"booklet", "小手册", &SettingsPage::booklet},
    {"privacy", "隐私政策", nullptr},
    {"terms", "用户协议", nullptr},
    {"about", "关于", &SettingsPage::about},
};

const SettingsPage::Section SettingsPage::LETTER{"letter", "写给我们", &SettingsPage::letter};

Page::Look SettingsPage::look() const {
    return {
        .title = section_ ? section_->title : "设置", .tall = true, .tint = Tokens::SETTINGS_BG};
}

// A slider may have gone from under the finger.
void SettingsPage::closed() {
    gameplay_.save_tried();
    letter_.keep();
}

void SettingsPage::build(PageSpace& page) {
    // A new page can take a held slider away before its release is heard, so the tried value is
    // saved here too.
    gameplay_.save_tried();
    if (!section_)
        return home(page);
    page.add_back("settings_back", [this] { go_to(nullptr); });
    (this->*section_->build)(page);
}

void SettingsPage::go_to(const Section* section) {
    letter_.keep();
    section_ = section;
    // 1 goes on into a section, -1 goes back to the first list.
    ui_.turn_page(section ? 1 : -1);
}

void SettingsPage::home(PageSpace& page) {
    // Presses the booklet's row in the list below by its id, "settings_" plus "booklet". If that
    // section is renamed or left out, this must change with it.
    page.add_help([this] { ui_.buttons["settings_booklet"]->press(); });
    feedback_card(page);
    Column& list = page.list("SettingsList");
    for (const Section& section : SECTIONS) {
        if (section.build == &SettingsPage::photo && !ui_.photo().has_tin())
            continue;  // nowhere to choose from yet
        page.row(list, std::string("settings_") + section.id, section.title, [this, &section] {
            // The reference may outlive this loop because SECTIONS is static.
            section.build ? go_to(&section) : read(section.title, AboutInfo::text(section.id));
        });
    }
    consent_card(page);
    developer_row(page);
    foot(page);
}

// Where pictures of the room go: at least to one place.
void SettingsPage::photo(PageSpace& page) {
    const RoomPhoto& photo = ui_.photo();
    page.section("拍的照片存到");
    Column& list = page.list("PhotoTo");
    page.choice(list, {"photo_tin", "铁盒", "收进小铁盒，成为一条记录。", photo.to_tin()},
                [this] { choose_photo_place(PhotoPlace::TIN); });
    if (!photo.album_possible())
        return;
    // While access is denied the album shows as off, even if it is still chosen, and a press leads
    // to the system settings without changing the choice.
    const bool denied = RoomPhoto::ALBUM_DENIED.get();
    const std::string name = RoomPhoto::album_name();
    page.choice(
        list,
        {"photo_album", name,
         denied ? "没有权限：点这里去系统设置打开。" : "存一份到" + name + "，照片上什么也不加。",
         photo.to_album() && !denied, denied},
        [this, denied] {
            denied ? Notifier::open_system_settings() : choose_photo_place(PhotoPlace::ALBUM);
        });
}

void SettingsPage::choose_photo_place(PhotoPlace place) {
    const RoomPhoto& photo = ui_.photo();
    const bool tin = place == PhotoPlace::TIN;
    const bool on = tin ? photo.to_tin() : photo.to_album();
    // The two places are switched separately, but the last one cannot be switched off. With the
    // tin on and the album off, a press on the tin only wobbles it; with both on, it switches the
    // tin off.
    if (on && !(tin ? photo.to_album() : photo.to_tin())) {
        ui_.wobble(tin ? "photo_tin" : "photo_album");
        ui_.toast("至少要存到一个地方。");
        return;
    }
    (tin ? RoomPhoto::TO_TIN : RoomPhoto::TO_ALBUM).set(!on);
    ui_.refresh_page();
}

void SettingsPage::booklet(PageSpace& page) {
    Column& list = page.list("Booklet");
    // Cards marked as bubbles are left out. The press copies the id and so does not depend on the
    // card.
    for (const HelpCard& card : HelpCard::all())
        if (!card.bubble)
            page.row(list, "booklet_" + card.id, card.title,
                     [this, id = card.id] { ui_.open_help_pop(id); });
}

void SettingsPage::sound(PageSpace& page) {
    page.preference("SoundOn", "开启声音", "sound_enabled", true);
    for (const Volume& volume : VOLUMES) {
        // Full volume stands in twice: when nothing is stored, and when what is stored is no
        // number.
        const double now = gameplay_.preference(volume.key, 1.0).to_real(1.0);
        Slider& slider =
            page.slider(page.column, std::string("Volume_") + volume.key, volume.title, now);
        slider.set_range(0.0, 1.0, 0.1);
        slider.changed.connect([this, &slider, &volume](double value) {
            // Under the finger a value is only tried, and saved once on release, so a drag does
            // not save at every step of 0.1. A change without a finger has no release to wait for
            // and is set at once. void() gives both branches the same type.
            slider.held() ? gameplay_.try_preference(volume.key, value)
                          : void(gameplay_.set_preference(volume.key, value));
        });
        slider.released.connect([this] { gameplay_.save_tried(); });
    }
    // The mixer works directly on the ambience module, so without one the section is left out.
    if (auto* ambience = gameplay_.modules->find<AmbienceAudio>("AmbienceAudio")) {
        page.section("窗外和屋里的声音");
        page.column.make<SoundMixRows>("SoundMix", *ambience);
    }
}

void SettingsPage::screen(PageSpace& page) {
    page.preference("ReduceMotion", "减弱动态效果", "reduce_motion");
    if (!quality_shown())
        return;
    page.section("画面");
    Column& list = page.list("Quality");
    for (const Quality& quality : QUALITY) {
        const bool on = QualityProfile::stored_mode() == quality.mode;
        const std::string id = std::string("quality_") + quality.mode;
        page.choice(list, {id, quality.name, quality.line, on}, [this, &quality, on] {
            if (on)
                return;
            // The choice is stored first, so it holds even when the world has no profile to apply
            // it to. The refresh then moves the mark to the new row.
            QualityProfile::CHOICE.set(quality.mode);
            if (auto* profile = gameplay_.world->first_below<QualityProfile>())
                profile->apply(quality.mode);
            ui_.refresh_page();
        });
    }
}
