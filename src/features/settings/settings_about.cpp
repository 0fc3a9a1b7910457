// What the settings say about the app itself, and the way to leave nothing behind.
#include "core/setting.h"
#include "core/trial_profile.h"
#include "core/usage_log.h"
#include "features/household/household.h"
#include "features/notify/notifier.h"
#include "features/settings/settings_page.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/canvas/text_field.h"
#include "platform/device/device.h"
#include "platform/device/system_info.h"
#include "ui/about_info.h"
#include "ui/dev_tools.h"
#include "ui/legal_reader.h"

namespace {

constexpr const char* CONSENT_WORDS =
    "开着时，会把用了哪些功能、用了多久，连同设备型号、系统版本、语言和一个随机安装编号，发到我们的"
    "服务器，帮我们改进苔苔盒子。不含照片、你写的字、起的名字和教它的词。关掉后不再发送，还没发出的"
    "也会删掉。";

constexpr const char* SUBJECT = "苔苔盒子 意见反馈";
constexpr int LONGEST_LETTER = 2000;

std::string about_device() {
    return AboutInfo::version_line() + " · " + system_info().model + " " + system_info().name;
}

std::string signature() {
    return "\n\n——\n" + about_device();
}

std::string mail_to(const std::string& address, const std::string& body) {
    // Subject and body are encoded because Chinese characters, spaces, line breaks or an "&" would
    // otherwise break the link's query.
    return "mailto:" + address + "?subject=" + uri_encoded(SUBJECT) + "&body=" + uri_encoded(body);
}

// "苔苔盒子 版本 1.0（12）"
std::string name_and_version() {
    // Without a version the result is empty, even if there is a name, and foot() then writes
    // nothing. Without a name the version stands alone.
    const std::string version = AboutInfo::version_line();
    const std::string name = AboutInfo::field("name");
    return version.empty() ? "" : name.empty() ? version : name + " " + version;
}

}  // namespace

// One reader serves every text: it is made at the first call and found by its name afterwards. An
// empty text is replaced by NO_TEXT, so the reader never opens blank.
void SettingsPage::read(const std::string& title, const std::string& text) {
    auto* reader = ui_.find<LegalReader>("LegalReader");
    if (!reader)
        reader = &ui_.make<LegalReader>("LegalReader");
    reader->open(title, text.empty() ? LegalReader::NO_TEXT : text);
}

// --- A letter to us ---

void SettingsPage::feedback_card(PageSpace& page) {
    Column& card = page.card("Feedback");
    card.set_gap(Tokens::SPACE.xs);
    page.heading(card, "意见反馈");
    page.text(card, "用着哪里不顺、遇到问题、有想法，都可以直接告诉我们。", Tokens::TYPE.secondary,
              Tokens::PANEL_INK2);
    card.make<Control>("Gap").set_min_size({0, 6});
    page.paper_button(card, "settings_feedback", "写给我们", [this] { send_feedback(); });
}

// A mail, when there is somebody to write to and something to write with. Otherwise the letter is
// written here.
void SettingsPage::send_feedback() {
    const std::string address = AboutInfo::email();
    // The link is tried only when there is an address. Success ends here; with no address, or when
    // the link does not open, the toast gives the reason and the letter page follows.
    if (!address.empty() && device().open_link(mail_to(address, signature())))
        return;
    ui_.toast(address.empty() ? "还没有可以写信的地址。" : "没有找到能写信的应用。");
    go_to(&LETTER);
}

void SettingsPage::letter(PageSpace& page) {
    const std::string address = AboutInfo::email();
    page.text(page.column,
              address.empty() ? "先写在这里，再复制或分享给把苔苔盒子带给你的人。"
                              : "写好后复制下来，寄到 " + address + " 。",
              Tokens::TYPE.secondary, Tokens::PANEL_INK2);
    auto& field = page.column.make<TextArea>("Letter");
    field.set_style(Tokens::card(field, Tokens::PANEL_TILE, Tokens::RADIUS.md, 14));
    // Where the layer's room is lower than Sheet::SHORT, the field asks for 100 instead of 200,
    // which leaves more height for the buttons below it.
    const bool low = CanvasLayer::of(page.column)->room().y < Sheet::SHORT;
    field.set_min_size({0, low ? 100.0f : 200.0f});
    field.set_max_length(LONGEST_LETTER);
    field.set_placeholder("想到什么就写什么。");
    // letter_ is a member, while the field belongs to this one page. The copy and share buttons
    // therefore ask letter_ for the words and hold no reference to the field.
    letter_.write_in(field);
    page.text(page.column, "会附上：" + about_device(), Tokens::TYPE.caption, Tokens::PANEL_INK3);

    auto& ways = page.column.make<Row>("Ways");
    ways.set_gap(Tokens::SPACE.md);
    page.button(ways, "letter_copy", "复制", [this] { copy_letter(); });
    page.button(
        ways, "letter_share", "分享",
        [this] {
            // The ways out are tried in turn: the share sheet, then a mail with the same words,
            // and the clipboard when neither opens. The signature is added to the text that goes
            // out, not to the letter itself, so sharing twice does not sign it twice.
            const std::string words = letter_.words() + signature();
            letter_.keep();
            if (!device().share_text(words) &&
                !device().open_link(mail_to(AboutInfo::email(), words)))
                copy_letter();
        },
        true);
}

void SettingsPage::copy_letter() {
    letter_.keep();
    const std::string address = AboutInfo::email();
    // The address comes first, on a line of its own, then the subject, an empty line, the letter
    // and the signature. With no address the text begins at the subject.
    device().set_clipboard((address.empty() ? "" : address + "\n") + SUBJECT + "\n\n" +
                           letter_.words() + signature());
    ui_.toast_now("复制好了。");
}

// --- The first list's foot ---

void SettingsPage::consent_card(PageSpace& page) {
    // A build without the usage log gets neither the switch nor the note nor the row that leads to
    // the log.
    if (!UsageLog::build_enabled())
        return;
    Column& card = page.card("UsageConsent");
    // Only a stored "yes" shows the switch as on; any other value, such as a question not yet
    // answered, counts as off.
    SwitchRow& row = page.toggle(card, "UsageConsentSwitch", "发送使用统计",
                                 UsageLog::shared().upload_consent() == "yes");
    row.toggled.connect([](bool on) { UsageLog::shared().set_upload_consent(on); });
    page.keep("settings_usage_consent", row);
    page.text(page.column, CONSENT_WORDS, Tokens::TYPE.caption, Tokens::PANEL_INK2)
        .set_name("UsageConsentNote");
    page.row(page.list("UsageLog"), "settings_usage", USAGE.title, [this] { go_to(&USAGE); });
}

void SettingsPage::developer_row(PageSpace& page) {
    if (!DevTools::available())
        return;
    // The panel is closed first and the tools open through defer(), after this press has been
    // dealt with. The deferred call captures nothing, so it does not need this page to be there
    // any more.
    page.row(page.list("Developers"), "settings_debug",
             Trial::active() ? "调试（新用户临时存档）" : "调试", [this] {
                 DevTools::set_shown(true);
                 ui_.close_panel();
                 ui_.defer([] { DevTools::open_panel(); });
             });
}

// Used by the first list and by the about page. Without a version the whole foot is left out, and
// `more` with it; otherwise `more` goes on a second line.
void SettingsPage::foot(PageSpace& page, const std::string& more) {
    const std::string words = name_and_version();
    if (words.empty())
        return;
    Label& line = page.text(page.column, more.empty() ? words : words + "\n" + more,
                            Tokens::TYPE.caption, Tokens::PANEL_INK3);
    line.set_name("Version");
    line.set_align(Align::CENTER);
}

// --- About ---

void SettingsPage::about(PageSpace& page) {
    Column& list = page.list("AboutCard");
    // A text that is empty gets no row. The press captures title and text by value, because it
    // comes long after about() has returned; the list is used only while the page is built.
    const auto text_row = [&](const std::string& id, const char* title, const std::string& text) {
        if (!text.empty())
            page.row(list, "about_" + id, title, [this, title, text] { read(title, text); });
    };
    // Privacy and terms are passed over here, as they have rows of their own in the first list,
    // from SECTIONS.
    for (const AboutInfo::Document& document : AboutInfo::DOCS)
        if (document.id != std::string_view("privacy") && document.id != std::string_view("terms"))
            text_row(document.id, document.title, AboutInfo::text(document.id));
    if (AboutInfo::is_beta())
        text_row("beta", "测试版说明", AboutInfo::text("beta"));
    page.row(list, "about_licenses", "开源许可与致谢",
             [this] { read("开源许可与致谢", AboutInfo::licenses()); });
    // Only on iOS; the row leads to the system settings, where the permission can be changed.
    if (system_info().kind == SystemInfo::Kind::IOS)
        page.row(list, "about_camera", "相机权限", Notifier::open_system_settings, "去系统设置");
    // The address lives no longer than this if statement, so the press takes a copy of it. It is
    // also handed to the row as its last argument.
    if (const std::string address = AboutInfo::email(); !address.empty())
        page.row(
            list, "about_contact", "联系我们",
            [address] { device().open_link("mailto:" + address); }, address);
    // The row depends on help() alone; its name and number are read from their own fields.
    if (!AboutInfo::help().empty())
        page.row(list, "about_help", AboutInfo::field("help_name"), AboutInfo::call_help,
                 AboutInfo::field("help_number"));

    Button& erase =
        page.button(page.column, "about_erase", "删除全部数据", [this] { erase_all(); });
    erase.set_text_color(Tokens::PANEL_DANGER);

    const std::string who = AboutInfo::field("operator");
    foot(page, who.empty() ? "" : "运营者：" + who);
    // The filing is itself the button's label, kept flat and small like the foot above it. The
    // page to look it up on is read when the button is pressed.
    if (const std::string filing = AboutInfo::filing(); !filing.empty()) {
        auto& button = page.column.make<Button>("about_filing", filing);
        button.set_flat(true);
        button.set_min_size({0, 32});
        button.set_font_size(Tokens::TYPE.caption);
        button.set_text_color(Tokens::PANEL_INK3);
        button.pressed.connect([] { device().open_link(AboutInfo::field("filing_lookup")); });
        page.keep("about_filing", button);
    }
}

// Asked twice; then the app begins anew.
void SettingsPage::erase_all() {
    Question::Words what{.question =
                             "会删掉这台设备上的：\n"
                             "· 房间的摆放和你买的东西\n"
                             "· 乌鸦记得的事、亮亮石和花生\n"
                             "· 收进来的照片和记录\n"
                             "· 你教它的词\n"
                             "声音和画面这些设置会留下。",
                         .title = "删除全部数据",
                         .yes = "继续",
                         .warns = true,
                         .yes_id = "erase_yes",
                         .no_id = "erase_no"};
    // Whose room could not be read must not take this for the way back to it.
    if (gameplay_.session->load_status == "blocked")
        what.question =
            "你原来的房间还在这台设备上，只是没能读出来。\n删掉以后，它就真的回不来了。";
    // This question names its own "no" as well. It shares the ids erase_yes and erase_no with the
    // first, so whatever looks up a button by id meets whichever question is being asked.
    const Question::Words really{
        .question = "删了就找不回来了。删除后 App 会回到第一次打开的样子。",
        .title = "真的删除吗？",
        .yes = "删除",
        .no = "先不删",
        .warns = true,
        .yes_id = "erase_yes",
        .no_id = "erase_no"};
    // Both questions are answered after erase_all() has returned, so the second is captured by
    // value. A "no" at either one erases nothing.
    ui_.ask(what, [this, really] {
        // Holds the interface and the game by reference instead of this page, because the panel is
        // closed before the erasing and what follows must not need the page. Both have to outlive
        // the question.
        ui_.ask(really, [&ui = ui_, &gameplay = gameplay_] {
            ui.close_panel();
            // The panel is already closed by now, so a failure is told in a toast; the player has
            // to open the settings again to retry.
            if (!gameplay.erase_all_data().ok)
                ui.toast("有些没删掉，请再试一次。");
        });
    });
}
