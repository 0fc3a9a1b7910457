/*
 * Finds the pictures in the player's usual folders, newest first, and offers them as a grid of
 * tiles to choose from. The search starts on its own thread when the chooser is ready; the frame
 * step collects the list, adds tiles in batches as the player scrolls, and has one small picture
 * read at a time. Threads hand back values through futures and touch no nodes, so the tree is
 * changed only in the frame step and in the layout. The paths and the offered tiles share their
 * index, which the order of both lists must keep.
 */
#include "features/collection/photo_chooser.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <thread>

#include "features/collection/photo_print.h"
#include "platform/base/text.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/clock.h"
#include "platform/device/system_info.h"
#include "platform/tree/scene_tree.h"
#include "ui/touch_scroll.h"

namespace {

constexpr std::size_t AT_ONCE = 60, MOST_FOLDERS = 200;
constexpr float KEPT_SCREENS = 3.0f;  // pictures farther from sight are let go
constexpr float WIDEST = 520, MARGIN = 20, TILE = 104, GAP = 10, HEAD = 34, HANG = 12;
constexpr int SMALL = 208;  // pixels of a tile's picture

// An empty image stands for a file that could not be read or decoded within the limits. The middle
// square is cut out before the scaling, so nothing is squeezed: of 4000 by 3000 the 3000 by 3000
// from x = 500 remain, and these become 208 by 208.
Image small_picture(const std::string& path) {
    std::string bytes;
    if (!Files().read(path, bytes, PhotoPrint::MOST_BYTES))
        return {};
    const Image image = decode_image(bytes, PhotoPrint::MOST_PIXELS);
    if (image.empty())
        return {};
    const int side = std::min(image.width, image.height);
    return image.cropped((image.width - side) / 2, (image.height - side) / 2, side, side)
        .resized(SMALL, SMALL);
}

bool on_android() {
    return system_info().kind == SystemInfo::Kind::ANDROID;
}

std::string home_folder() {
    const char* home = std::getenv(on_android() ? "EXTERNAL_STORAGE" : "HOME");
    return home ? home : on_android() ? "/sdcard" : "/";
}

// A desktop names its folders in its own language, and lists them: XDG_PICTURES_DIR="$HOME/圖片"
std::string desktop_folder(std::string_view kind) {
    const char* config = std::getenv("XDG_CONFIG_HOME");
    const std::string folder = config && *config ? config : join_path(home_folder(), ".config");
    std::string list;
    // Without such a file the list stays empty, no line matches, and the caller falls back on its
    // fixed names.
    Files().read(join_path(folder, "user-dirs.dirs"), list);
    const std::string begin = "XDG_" + std::string(kind) + "_DIR=\"$HOME/";
    // The size check asks for at least one character between the prefix and the closing quote. A
    // line that names just "$HOME/" is passed over, so the whole home folder is not taken for a
    // picture folder.
    for (const std::string_view line : split(list, '\n'))
        if (line.starts_with(begin) && line.ends_with('"') && line.size() > begin.size() + 1)
            return join_path(home_folder(),
                             line.substr(begin.size(), line.size() - begin.size() - 1));
    return {};
}

// The desktop's own folder comes first, then the fixed names that do not repeat it. Whether a
// folder exists is not asked here.
std::vector<std::string> at_home(std::string_view kind, std::initializer_list<const char*> names) {
    std::vector<std::string> folders;
    if (const std::string own = desktop_folder(kind); !own.empty())
        folders.push_back(own);
    for (const char* name : names)
        if (std::string folder = join_path(home_folder(), name);
            std::ranges::find(folders, folder) == folders.end())
            folders.push_back(std::move(folder));
    return folders;
}

// On a thread of its own: whoever closes the list does not wait for it.
template <typename Work>
auto begin(Work work) {
    // The future is taken before the task moves into its thread. Unlike one from std::async, a
    // packaged task's future does not block when it is destroyed, which is why closing need not
    // wait. When the clock goes by frames the work runs right here, and the result is ready on
    // return.
    std::packaged_task<std::invoke_result_t<Work>()> task(std::move(work));
    auto result = task.get_future();
    if (Clock::by_frames())
        task();
    else
        std::thread(std::move(task)).detach();
    return result;
}

template <typename Result>
bool done(const std::future<Result>& work) {
    // A future is no longer valid once its result has been taken, so each result is reported once;
    // waiting on an invalid one is not allowed.
    return work.valid() && work.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

}  // namespace

std::vector<std::string> PhotoChooser::picture_folders() {
    return on_android() ? at_home("", {"DCIM", "Pictures"})
                        : at_home("PICTURES", {"Pictures", "图片"});
}

std::vector<std::string> PhotoChooser::usual_folders() {
    // The list grows while it is walked, so subfolders of subfolders are found too, nearest levels
    // first, until there are 200. The loop goes by index because push_back may move the elements.
    // Downloads and desktop are added afterwards, and their subfolders are not searched.
    std::vector<std::string> folders = picture_folders();
    // Many sort their pictures by year or journey.
    for (std::size_t i = 0; i < folders.size() && folders.size() < MOST_FOLDERS; ++i)
        for (const std::string& name : Files().list(folders[i]))
            if (const std::string path = join_path(folders[i], name);
                folders.size() < MOST_FOLDERS && !name.starts_with('.') && Files().is_folder(path))
                folders.push_back(path);
    for (std::string& folder : at_home("DOWNLOAD", {"Downloads", "Download", "下载"}))
        folders.push_back(std::move(folder));
    for (std::string& folder : at_home("DESKTOP", {"Desktop", "桌面"}))
        folders.push_back(std::move(folder));
    return folders;
}

std::vector<std::string> PhotoChooser::pictures(const std::vector<std::string>& folders) {
    struct Found {
        double at;
        std::string path;
    };
    std::vector<Found> found;
    const Files files;
    for (const std::string& folder : folders) {
        for (const std::string& name : files.list(folder)) {
            // Without a dot rfind gives npos; the min turns that into the name's length, and the
            // ending is empty instead of substr throwing. "IMG.JPG" gives ".jpg".
            const std::string end = lower(name.substr(std::min(name.size(), name.rfind('.'))));
            const std::string path = join_path(folder, name);
            if (end == ".jpg" || end == ".jpeg" || end == ".png" || end == ".webp")
                found.push_back({files.facts(path).modified_unix, path});
        }
    }
    std::ranges::sort(found, std::ranges::greater(), &Found::at);
    std::vector<std::string> paths;
    for (Found& picture : found)
        paths.push_back(std::move(picture.path));
    return paths;
}

PhotoChooser::PhotoChooser(ButtonsById& buttons, std::function<void(const std::string&)> chosen,
                           std::function<void()> closed)
    : CanvasLayer(Tokens::LAYERS.confirmation, Unit::POINTS),
      buttons_(buttons),
      chosen_(std::move(chosen)),
      closed_(std::move(closed)) {
    set_name("PhotoChooser");
    hear_unhandled_input();
}

void PhotoChooser::ready() {
    auto& scrim = make<ColorBox>("Scrim", Tokens::SCRIM);
    scrim.fill_parent();
    scrim.set_theme(Tokens::make_panel_theme(*this));
    card_ = &scrim.make<Panel>("Card");
    card_->set_style(Tokens::card(*card_, Tokens::DIALOG_BG, Tokens::RADIUS.sm, MARGIN));
    column_ = &card_->make<Column>("Column");
    column_->set_gap(Tokens::SPACE.md);
    PageKit kit(*column_, buttons_);
    // The button hangs out of the margin, so that its drawing stands on it.
    auto& head = column_->make<Margin>("Edge", Sides{0, -HANG, -HANG, 0}).make<Row>("Head");
    kit.heading(head, "选一张照片").set_fit(Fit::START, Fit::CENTER);
    head.make<Spacer>("Gap");
    kit.icon_button(head, "chooser_close", "close", 20, [this] { closed_(); });
    // The work captures nothing of the chooser, so it may still run after the chooser is gone.
    // process() collects the list.
    finding_ = begin([] { return pictures(usual_folders()); });
    tree()->resized.connect(this, &PhotoChooser::lay_out);
    if (const CanvasStage* stage = CanvasStage::of(*this); stage && stage->focus())
        stage->focus()->drop_focus();  // a phone's keyboard would lie over the photos
    lay_out();
}

// Runs once, when the search is over. If nothing was found, scroll_ and tiles_ stay unset, and
// process() has nothing further to do.
void PhotoChooser::show(std::vector<std::string> paths) {
    paths_ = std::move(paths);
    if (paths_.empty()) {
        PageKit kit(*column_, buttons_);
        kit.text(*column_,
                 system_info().mobile() ? "手机里还没有找到照片。"
                                        : "“图片”和“下载”文件夹里还没有照片。把照片拖进窗口也行。",
                 Tokens::TYPE.secondary, Tokens::PANEL_INK2);
    } else {
        scroll_ = &column_->make<TouchScroll>("Scroll");
        scroll_->set_counts_from_press(true);
        scroll_->set_stretch(0, 1);
        tiles_ = &scroll_->make<Grid>("Tiles");
        tiles_->set_gaps({GAP, GAP});
        offer_more();
    }
    lay_out();
}

void PhotoChooser::offer_more() {
    PageKit kit(*column_, buttons_);
    // Of 130 paths, the calls bring the tiles to 60, then 120, then 130.
    const std::size_t end = std::min(paths_.size(), offered_.size() + AT_ONCE);
    for (std::size_t i = offered_.size(); i < end; ++i) {
        auto& button = tiles_->make<Button>("Photo");
        StyleBox ground;
        ground.fill = Tokens::PANEL_TILE;
        ground.radius = {8, 8, 8, 8};
        button.set_style(ground);
        // The index stays right because paths_ does not change after show() has filled it.
        button.pressed.connect([this, i] { chosen_(paths_[i]); });
        kit.keep("chooser_" + std::to_string(i), button);
        auto& picture = button.make<PictureBox>("Picture", Graphic());
        picture.fill_parent();
        picture.set_pointer_mode(PointerMode::IGNORE);
        offered_.push_back({&button, &picture});
    }
    lay_out();
}

void PhotoChooser::lay_out() {
    const Vec2 view = room();
    const float width = std::min(view.x - 2 * MARGIN, WIDEST);
    const float most = view.y * 0.78f;
    // Most have many pictures: the card has their room before they are found.
    float height = finding_.valid() ? most : card_->natural_size(width).y;
    if (tiles_) {
        // One gap is added because a row has one gap fewer than tiles. A view 390 wide gives a
        // card of 350 and 320 here: two tiles of 104 would fit, the least is three, and each
        // becomes 320 / 3 - 10 = 96.7 wide.
        const float inside = width - 2 * MARGIN + GAP;
        const int across = std::max(3, static_cast<int>(inside / (TILE + GAP)));
        const float tile = inside / static_cast<float>(across) - GAP;
        int shown = 0;
        for_each_control(*tiles_, [&shown](Control&) { ++shown; });
        // Rounded up: seven tiles, three across, need three rows.
        const int down = (shown + across - 1) / across;
        tiles_->set_columns(across);
        for_each_control(*tiles_, [tile](Control& button) { button.set_min_size({tile, tile}); });
        // The card grows with its rows up to 78 percent of the view; beyond that the tiles scroll.
        height = std::min(most, 2 * MARGIN + HEAD + static_cast<float>(down) * (tile + GAP));
    }
    card_->set_rect({{(view.x - width) / 2, (view.y - height) / 2}, {width, height}});
}

// One picture after the other, first what is in sight: the list is there before them.
void PhotoChooser::process(double) {
    if (done(finding_))
        show(finding_.get());
    if (!scroll_)
        return;
    const float top = scroll_->position_now(), screen = room().y;
    // The next batch comes while there is still up to a screen left to scroll, so the player need
    // not reach the end first.
    if (offered_.size() < paths_.size() && top > scroll_->limit() - screen)
        offer_more();
    // Only one picture is being read at a time. Until it is there this returns early, so reads_
    // still names the tile that the result belongs to.
    if (reading_.valid()) {
        if (!done(reading_))
            return;
        Image image = reading_.get();
        if (image.empty()) {  // a film, or half a photo
            // Its `read` stays set, so the search below passes over it while it is near.
            offered_[reads_].button->set_visible(false);
            return lay_out();
        }
        offered_[reads_].picture->set_graphic(Graphic(std::make_shared<Texture>(
            std::move(image), TextureOptions{.to_linear = false, .repeat = false})));
    }
    std::optional<std::size_t> next;
    // Starting at the distance where pictures are let go keeps a tile from being dropped and read
    // again in turn. With a screen of 800, a tile more than 2400 away loses its picture, and only
    // one nearer than that is read.
    float nearest = KEPT_SCREENS * screen;
    for (std::size_t i = 0; i < offered_.size(); ++i) {
        Tile& tile = offered_[i];
        const float away = std::abs(tile.button->position().y - top);
        if (tile.read && away > KEPT_SCREENS * screen) {
            // Only the picture goes; the button keeps its place in the grid and can still be
            // pressed.
            tile.picture->set_graphic(Graphic());
            tile.read = false;
        } else if (!tile.read && away < nearest) {
            nearest = away;
            next = i;
        }
    }
    if (!next)
        return;
    reads_ = *next;
    // Set when the reading begins, not when it ends. The path is copied into the work, which may
    // outlive the chooser.
    offered_[reads_].read = true;
    reading_ = begin([path = paths_[reads_]] { return small_picture(path); });
}

void PhotoChooser::unhandled_input(InputEvent& event) {
    if (event.is_cancel()) {
        // Marked before closing, so that the same cancel does not count for something else as
        // well.
        event.handled = true;
        closed_();
    }
}
