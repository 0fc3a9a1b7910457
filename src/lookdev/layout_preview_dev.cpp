/*
 * Gives the developer tools two switches: one builds a mock arrangement in the room, the other
 * shows where the camera stands and turns, on a layer of its own. The settings file says whether a
 * switch is on and is read again at each question, so no field repeats it. bind has to come first,
 * as it hands over the household the mock is built on and brings back what was on before. Nothing
 * here takes a built mock away, so applied_ is kept apart from the mock's switch.
 */
#include "lookdev/layout_preview_dev.h"

#include "lookdev/layout_mock.h"
#include "platform/base/log.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/canvas/button.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/label.h"
#include "platform/device/folders.h"
#include "platform/device/settings_file.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "ui/dev_tools.h"

namespace {

constexpr const char* FILE_NAME = "layout_preview_dev.cfg";
constexpr const char *SECTION = "layout", *MOCK = "mock", *READOUT = "readout";
constexpr double MOCK_AFTER_S = 4.0;
constexpr int LAYER = 120;

}  // namespace

bool LayoutPreviewDev::setting(const char* key) {
    return SettingsFile(user_path(FILE_NAME)).get(SECTION, key).to_bool();
}

void LayoutPreviewDev::save_setting(const char* key, bool value) {
    SettingsFile file(user_path(FILE_NAME));
    file.set(SECTION, key, value);
    if (const FileResult saved = file.save(); !saved)
        log_warning("The layout preview's switch is not kept: " + saved.error);
}

void LayoutPreviewDev::bind(Household& gameplay) {
    game_ = &gameplay;
    mock_button_ = DevTools::register_button(this, "布局预览", [this] { toggle_mock(); }, 400);
    readout_button_ =
        DevTools::register_button(this, "机位读数", [this] { toggle_readout(); }, 401);
    if (mock_button_)
        mock_button_->set_text(mock_title());
    // After the buttons are registered, because this also writes the readout's state on its
    // button, off as well as on.
    show_readout(setting(READOUT));
    if (setting(MOCK))
        after(MOCK_AFTER_S, [this] { apply_mock(); });
}

std::string LayoutPreviewDev::mock_title() const {
    if (setting(MOCK))
        return "布局预览：开";
    // Switched off with the mock already built, the title says that a restart is needed; without a
    // mock it is plainly off.
    return applied_ ? "布局预览：关（重开 App 生效）" : "布局预览：关";
}

void LayoutPreviewDev::toggle_mock() {
    const bool on = !setting(MOCK);
    save_setting(MOCK, on);
    if (on)
        apply_mock();
    if (mock_button_)
        mock_button_->set_text(mock_title());
}

void LayoutPreviewDev::toggle_readout() {
    const bool on = !setting(READOUT);
    save_setting(READOUT, on);
    show_readout(on);
}

void LayoutPreviewDev::apply_mock() {
    // The exchange gives back the old flag: false on the first call, which builds, and true
    // afterwards. Off and on again in one run therefore does not build a second mock over the
    // first.
    if (std::exchange(applied_, true))
        return;
    LayoutMock(*game_).build();
}

void LayoutPreviewDev::show_readout(bool on) {
    // The layer is made when the readout is first switched on and merely hidden later, so text_
    // stays null until then.
    if (on && !layer_) {
        layer_ = &make<CanvasLayer>("Readout", LAYER);
        text_ = &layer_->make<Label>("Text");
        text_->set_position({10.0f, 8.0f});
        text_->set_font_size(13.0f);
        text_->set_color({1.0f, 1.0f, 1.0f, 0.95f});
        text_->set_outline(4.0f, {0.0f, 0.0f, 0.0f, 0.8f});
        text_->set_pointer_mode(PointerMode::IGNORE);
    }
    if (layer_)
        layer_->set_visible(on);
    // The text is composed anew in process, which has no work to do while the readout is hidden.
    set_processing(on);
    if (readout_button_)
        readout_button_->set_text(on ? "机位读数：开" : "机位读数：关");
}

std::string LayoutPreviewDev::camera_text() const {
    const Camera* camera = SpaceWorld::main(*tree()).camera();
    if (!camera)
        return "no camera";
    const Vec3 at = camera->global_position();
    // The angles come in radians, and the factor is about 57.3: a turn of 0.5 reads as 28.6.
    const Vec3 turned = camera->global_transform().basis.euler() * degrees(1.0f);
    const Vec2 size = tree()->content_size();
    return format("CAM pos %.3f %.3f %.3f | rot %.1f %.1f %.1f | fov %.1f | %dx%d%s",
                  static_cast<double>(at.x), static_cast<double>(at.y), static_cast<double>(at.z),
                  static_cast<double>(turned.x), static_cast<double>(turned.y),
                  static_cast<double>(turned.z), static_cast<double>(camera->fov_deg),
                  static_cast<int>(size.x), static_cast<int>(size.y), applied_ ? " | LAYOUT" : "");
}

void LayoutPreviewDev::process(double) {
    if (text_)
        text_->set_text(camera_text());
}
