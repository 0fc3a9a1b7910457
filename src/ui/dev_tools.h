#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "core/setting.h"
#include "platform/canvas/button.h"
#include "platform/canvas/containers.h"

class DevPanel;

// Where the game's features leave their pages and buttons for developers. They need not know each
// other, nor the panel that shows them. Only developer builds, and runs with --dev-tools, have any.
//
// An entry lives as long as its owner; null: as long as the app.
class DevTools {
public:
    using Build = std::function<void(Column& page)>;

    static constexpr const char* QUICK = "快捷";  // the tab of all buttons

    [[nodiscard]] static bool available();
    // Whether this run shows the panel's entry.
    [[nodiscard]] static bool shown();
    [[nodiscard]] static bool decide(bool debug_build, const std::vector<std::string>& user_args);
    static void set_shown(bool value);

    // A title names one entry: registering it again replaces the earlier one.
    static void register_page(Node* owner, const std::string& title, Build build, int order = 100);
    // Null where there are no developer tools. Its text may change later, its title stays.
    static Button* register_button(Node* owner, const std::string& title,
                                   std::function<void()> pressed, int order = 100);

    // On such a page: a choice that belongs to the device. `follow` lets a switch of another kind
    // show it and change it.
    static void add_switch(Column& page, const char* text, const Setting<bool>& choice);
    static void follow(Button& button, const Setting<bool>& choice);

    // The panel, made below `host` unless there is one already.
    static DevPanel* attach(Node& host, std::function<bool()> visible_when = {});
    [[nodiscard]] static bool live();
    static void open_panel(const std::string& title = {});
    static void close_panel();

    static void prune();        // drops what belonged to owners that are gone
    static void release_all();  // when the tree ends

private:
    friend class DevPanel;

    struct Owner {
        Ref<Node> node;
        bool needed = false;
        [[nodiscard]] bool gone() const { return needed && !node; }
    };
    struct PageEntry {
        std::string title;
        Build build;
        int order;
        Owner owner;
    };
    struct ButtonEntry {
        std::string title;
        int order;
        Owner owner;
        Ref<Button> button;
        std::unique_ptr<Node> stored;  // while it is not in the panel
    };
    struct Registry {
        int shown = -1;  // not decided yet
        std::vector<PageEntry> pages;
        std::vector<ButtonEntry> buttons;
        Ref<DevPanel> panel;
        Ref<Node> root;  // of the tree whose end empties this
    };
    static Registry& registry();
    static void hook_exit(const Node* node);
    static void drop(ButtonEntry& entry);
};
