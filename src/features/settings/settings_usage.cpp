// The small record of how the app is used, in the player's own hands.
#include "core/usage_log.h"
#include "features/household/household.h"
#include "features/settings/settings_page.h"
#include "features/share/file_share.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"

const SettingsPage::Section SettingsPage::USAGE{"usage", "使用记录", &SettingsPage::usage};

void SettingsPage::usage(PageSpace& page) {
    const UsageLog& log = UsageLog::shared();
    SwitchRow& row = page.toggle(page.column, "UsageRecord", "记录使用情况", log.enabled());
    // The slot captures nothing and asks for the shared log again, so it relies on no local of
    // this build.
    row.toggled.connect([](bool on) { UsageLog::shared().set_enabled(on); });
    page.keep("usage_record", row);
    const int days = log.days();
    page.text(page.column,
              "记在这台设备上：用了哪些功能、用了多久。" +
                  (days > 0 ? format("现在有 %d 天的。", days) : std::string("现在还是空的。")),
              Tokens::TYPE.caption, Tokens::PANEL_INK2);
    Column& list = page.list("UsageActions");
    if (FileShare::available())
        page.row(list, "usage_share", "把记录发出去", [this] { share_usage(); });
    page.row(list, "usage_clear", "清空使用记录", [this] {
        // The log is cleared only in the answer to this question. The refresh after it builds the
        // page anew, so the number of days is read again.
        const Question::Words what{
            .question = "清空这台设备上的使用记录？", .yes = "清空", .warns = true};
        ui_.ask(what, [this] {
            ui_.toast(UsageLog::shared().clear() ? "使用记录清空了。" : "没有清空，请再试一次。");
            ui_.refresh_page();
        });
    });
}

void SettingsPage::share_usage() {
    // An empty path alone does not tell why there is no archive. With no events there was nothing
    // to pack; with events the export failed, and the player is asked to try again. After a share
    // by sheet or by showing the file no toast follows; only the copy names its file, from the
    // `saved_name` that share() has just set.
    const std::string archive = UsageLog::shared().export_file();
    if (archive.empty() && UsageLog::shared().events().empty())
        ui_.toast("还没有可以发的记录。");
    else if (archive.empty() || !FileShare::share(archive, "苔苔盒子 使用记录"))
        ui_.toast("这次没有完成，请再试一次。");
    else if (FileShare::kind() == "downloads")
        ui_.toast("存到“下载”里了：" + FileShare::saved_name);
}
