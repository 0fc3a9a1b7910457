/*
 * Keeps one registry of developer pages and buttons for the whole app and tells the panel, if
 * there is one, to rebuild when an entry is added. Features may register before any panel exists:
 * pages wait as functions and buttons as finished controls until `attach` makes a panel. Each
 * entry remembers its owner, and `prune` drops those whose owner has gone. The first owner or host
 * found in a tree ties the registry to that tree's root, whose leaving empties it.
 */
#include "ui/dev_tools.h"

#include <algorithm>

#include "platform/device/arguments.h"
#include "platform/device/folders.h"
#include "platform/device/settings_file.h"
#include "platform/device/system_info.h"
#include "platform/tree/scene_tree.h"
#include "ui/dev_panel.h"

namespace {

constexpr const char* PATH = "dev_tools.cfg";
constexpr const char* SWITCH = "--dev-tools";

}  // namespace

DevTools::Registry& DevTools::registry() {
    static Registry registry;
    return registry;
}

bool DevTools::decide(bool debug_build, const std::vector<std::string>& user_args) {
    return debug_build || std::ranges::find(user_args, SWITCH) != user_args.end();
}

bool DevTools::available() {
    return decide(debug_build(), arguments().user);
}

bool DevTools::shown() {
    if (!available())
        return false;
    int& shown = registry().shown;
    // Decided at the first question and then kept until `set_shown` changes it.
    if (shown < 0)
        shown = decide(debug_build(), arguments().user);
    return shown == 1;
}

void DevTools::set_shown(bool value) {
    registry().shown = value;
    SettingsFile file(user_path(PATH));
    file.set("dev", "shown", value);
    file.save();
}

void DevTools::hook_exit(const Node* node) {
    Registry& all = registry();
    // Connects once for each tree. An owner that is null or not in a tree yet is passed over, and
    // a later call tries again.
    if (all.root || !node || !node->tree())
        return;
    all.root = &node->tree()->root();
    all.root->leaving_tree.connect([] { release_all(); });
}

void DevTools::register_page(Node* owner, const std::string& title, Build build, int order) {
    if (!available())
        return;
    hook_exit(owner);
    Registry& all = registry();
    std::erase_if(all.pages, [&](const PageEntry& page) { return page.title == title; });
    // The flag records that there was an owner: a Ref whose node has gone is null too, and would
    // look like an entry meant to last as long as the app.
    all.pages.push_back({title, std::move(build), order, {owner, owner != nullptr}});
    if (live())
        all.panel->rebuild();
}

// Inside the tree the button belongs to its parent and is freed later; outside it, `stored` owns
// it and lets go at once.
void DevTools::drop(ButtonEntry& entry) {
    if (entry.button && entry.button->inside_tree())
        entry.button->free_later();
    entry.stored.reset();
}

Button* DevTools::register_button(Node* owner, const std::string& title,
                                  std::function<void()> pressed, int order) {
    if (!available())
        return nullptr;
    hook_exit(owner);
    Registry& all = registry();
    std::erase_if(all.buttons, [&](ButtonEntry& entry) {
        if (entry.title != title)
            return false;
        drop(entry);
        return true;
    });
    auto button = std::make_unique<Button>(title);
    button->set_name(title);
    const Owner holder{owner, owner != nullptr};
    if (pressed)
        button->pressed.connect([holder, pressed = std::move(pressed)] {
            // The button stays until the next `prune`, so it can still be pressed after its owner
            // has gone.
            if (!holder.gone())
                pressed();
        });
    // Taken before the move below, which leaves `button` empty.
    Button* made = button.get();
    all.buttons.push_back({title, order, holder, made, std::move(button)});
    if (live())
        all.panel->rebuild();
    return made;
}

bool DevTools::live() {
    return static_cast<bool>(registry().panel);
}

// With a panel already there, `visible_when` is ignored and that panel is returned, wherever it
// hangs.
DevPanel* DevTools::attach(Node& host, std::function<bool()> visible_when) {
    if (!available())
        return nullptr;
    Registry& all = registry();
    if (!live()) {
        hook_exit(&host);
        auto panel = std::make_unique<DevPanel>(std::move(visible_when));
        panel->set_name("DevPanel");
        // Set before the panel joins the host, so that `live` is already true for whatever
        // registers from then on.
        all.panel = panel.get();
        host.add(std::move(panel));
    }
    return all.panel.get();
}

void DevTools::open_panel(const std::string& title) {
    if (live())
        registry().panel->open(title);
}

void DevTools::close_panel() {
    if (live())
        registry().panel->close();
}

void DevTools::add_switch(Column& page, const char* text, const Setting<bool>& choice) {
    follow(page.make<Toggle>("Choice", text), choice);
}

void DevTools::follow(Button& button, const Setting<bool>& choice) {
    // Set before connecting, so showing the stored choice does not write it back.
    button.set_on(choice.get());
    button.toggled.connect(&button, [choice](bool on) { choice.set(on); });
}

void DevTools::prune() {
    Registry& all = registry();
    std::erase_if(all.pages, [](const PageEntry& page) { return page.owner.gone(); });
    std::erase_if(all.buttons, [](ButtonEntry& entry) {
        // An entry also goes when its button was destroyed elsewhere, even if the owner is still
        // there.
        if (!entry.owner.gone() && entry.button)
            return false;
        drop(entry);
        return true;
    });
}

void DevTools::release_all() {
    // Comes first, since it reaches the panel through the registry that is emptied next.
    close_panel();
    Registry& all = registry();
    all.pages.clear();
    all.buttons.clear();
    all.panel = nullptr;
    // Lets `hook_exit` connect to the root of a later tree.
    all.root = nullptr;
}
