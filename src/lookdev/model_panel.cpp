/*
 * Builds a developers' page of chips for the models' styles, the toys and the mist on the panes.
 * bind registers build as the maker of the page and ties refresh to the styles' signal. The chips
 * hold no state: offer stores each with a question, and refresh asks the questions again and
 * colours the chips by the answers. A press changes the styles, a toy or the fog, and a refresh
 * follows, through the signal or by a direct call.
 */
#include "lookdev/model_panel.h"

#include <algorithm>

#include "features/at_window/glass_fog.h"
#include "features/edit_mode/room_things.h"
#include "features/household/household.h"
#include "features/play/play_toys.h"
#include "lookdev/model_styles.h"
#include "platform/canvas/label.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "ui/dev_tools.h"

namespace {

constexpr float GAP = 10, ROUND = 14;
constexpr int ORDER = 40;
constexpr Color CHOSEN{0.36f, 0.5f, 0.38f, 0.95f}, OTHER{1.0f, 1.0f, 1.0f, 0.55f},
    ON_CHOSEN{0.98f, 0.98f, 0.94f, 1.0f}, ON_OTHER{0.2f, 0.25f, 0.2f, 1.0f};

Label& note(Control& under, std::string_view text) {
    auto& label = under.make<Label>("Note", text);
    label.set_wrap(true);
    return label;
}

}  // namespace

void ModelPanel::bind(Household& gameplay, ModelStyles& styles) {
    gameplay_ = &gameplay;
    styles_ = &styles;
    DevTools::register_page(this, TITLE, [this](Column& page) { build(page); }, ORDER);
    styles.changed.connect(this, &ModelPanel::refresh);
}

Button& ModelPanel::offer(Control& row, std::string_view text, std::function<bool()> chosen) {
    auto& button = row.make<Button>("Choice", text);
    // The new entry is the last in choices_, and build_toys counts on that to add a title. The
    // caller connects the press; without a title the text stays as given.
    choices_.push_back({&button, std::move(chosen), {}});
    return button;
}

void ModelPanel::build(Column& page) {
    // The entries belong to an earlier page, and their questions refer to its parts, so both lists
    // start empty.
    choices_.clear();
    missing_.clear();
    page.set_gap(GAP);
    auto& tabs = page.make<WrapRow>("Tabs");
    tabs.set_gaps({GAP, GAP});
    std::vector<Column*> parts;
    // Shared, because the tabs' questions and presses use the number long after build has
    // returned.
    const auto shown = std::make_shared<std::size_t>(0);
    const auto add_part = [&](std::string_view title) -> Column& {
        const std::size_t number = parts.size();
        parts.push_back(&page.make<Column>("Part"));
        parts.back()->set_gap(GAP);
        parts.back()->set_visible(number == 0);
        offer(tabs, title, [shown, number] { return *shown == number; });
        return *parts.back();
    };
    for (const ModelStyles::Group& group : styles_->groups()) {
        Column& part = add_part(group.label);
        for (const ModelStyles::Row& row : group.rows) {
            note(part, row.label);
            // The note is kept with its question, and refresh shows it whenever no model in the
            // room answers to the row.
            missing_.emplace_back(&note(part, "（房间里现在没有这件）"),
                                  [this, &row] { return !styles_->present(row); });
            if (!row.note.empty())
                note(part, row.note);
            auto& options = part.make<WrapRow>("Options");
            options.set_gaps({GAP, GAP});
            // row and option are captured by reference, so the groups must not change or move
            // while the page lives. No refresh is needed here: set_choice emits changed, which
            // brings one.
            for (const ModelStyles::Option& option : row.options)
                offer(options, option.label, [this, &row, &option] {
                    return styles_->choice(row.id) == option.id;
                }).pressed.connect(this, [this, &row, &option] {
                    styles_->set_choice(row.id, option.id);
                });
        }
    }
    build_toys(add_part("玩具"));
    for (std::size_t i = 0; i < parts.size(); ++i)
        choices_[i].button->set_name("Tab");
    std::size_t number = 0;
    // number++ runs while the press is being connected, so the tabs get 0, 1, 2 in the order in
    // which their parts were made. parts is copied into the handler, as the local list ends with
    // build.
    for (const auto& tab : tabs.children())
        as<Button>(tab.get())->pressed.connect(this, [this, parts, shown, i = number++] {
            *shown = i;
            for (std::size_t part = 0; part < parts.size(); ++part)
                parts[part]->set_visible(part == i);
            refresh();
        });
    page.make<Button>("Reset", "全部恢复原款").pressed.connect(this, [this] {
        styles_->reset_all();
    });
    readout_ = &note(page, "");
    // Gives the chips their first colours, and comes after readout_ is set so that the summary is
    // filled in too.
    refresh();
}

void ModelPanel::build_toys(Column& page) {
    note(page,
         "点一下拿出来或收起来。拿出来的玩具自己找空位放下，要挪就从整理模式进。靠垫一直在。");
    auto& toys = page.make<WrapRow>("Toys");
    toys.set_gaps({GAP, GAP});
    std::vector<std::pair<std::string, std::string>> all;  // id, name
    for (const RoomThings::Item& item : gameplay_->things->room_items()) {
        if (item.kind == "toy")
            all.emplace_back(item.id, item.name);
    }
    for (const PlayToys::Spare& more : PlayToys::spare()) {
        // A spare that already has a target in the room is left out, or it could stand in the list
        // twice.
        if (!gameplay_->inspection->find_target(more.id))
            all.emplace_back(more.id, more.name);
    }
    for (const auto& [id, name] : all) {
        offer(toys, name, [this, id] { return is_out(id); }).pressed.connect(this, [this, id] {
            toggle_toy(id);
            refresh();
        });
        // Belongs to the chip that offer has just added. no_place_ holds a single id, so at most
        // one toy carries the remark.
        choices_.back().title = [this, id, name] {
            return name + (no_place_ == id ? "（没空位）" : "");
        };
    }
    // Without a fog that is allowed, the page ends here and has no switch for it.
    auto* fog = gameplay_->modules->first_below<GlassFog>();
    if (!fog || !fog->allowed())
        return;
    offer(page, "窗上起雾（可擦）", [fog] {
        return fog->forced();
    }).pressed.connect(this, [this, fog] {
        fog->force_fog(!fog->forced());
        refresh();
    });
    note(
        page,
        "起雾后到窗边那个视角，用手指在玻璃下半截擦。平时不会自己出现，点这里才有，再点一次散掉。");
}

bool ModelPanel::is_out(const std::string& id) const {
    // Out means known to the room, visible and not in the drawer. A spare never brought has no
    // target and counts as put away.
    const auto* entry = gameplay_->inspection->find_target(id);
    return entry && entry->node->visible() && !gameplay_->things->stored(id);
}

bool ModelPanel::toggle_toy(const std::string& id) {
    // The remark speaks of the last press alone, so it goes before a new attempt.
    no_place_.clear();
    RoomThings& things = *gameplay_->things;
    if (is_out(id))
        return things.store_item(id).ok;
    // A spare may have no target yet, so it is brought before its placement begins.
    if (auto* toys = gameplay_->modules->first_below<PlayToys>())
        toys->bring(id);
    DevTools::close_panel();  // it has the room's touches
    Placement& placement = *gameplay_->placement;
    things.begin_item_placement(id);
    // The placement is confirmed at once where it starts, with no dragging by the user. If it
    // never became active, the toy is marked as having no place.
    if (placement.active && placement.confirm())
        return true;
    // A refused confirm leaves the placement running; it has to be ended, or the room would stay
    // in it.
    if (placement.active)
        placement.cancel();
    no_place_ = id;
    return false;
}

void ModelPanel::refresh() {
    for (const Choice& choice : choices_) {
        // The button may have gone with its page while its entry waits for the next build, and a
        // style can still change in between.
        if (!choice.button)
            continue;
        const bool chosen = choice.chosen();
        StyleBox chip;
        chip.fill = chosen ? CHOSEN : OTHER;
        chip.set_radius(ROUND);
        chip.margin = {12, 6, 12, 6};
        choice.button->set_style(chip);
        choice.button->set_text_color(chosen ? ON_CHOSEN : ON_OTHER);
        if (choice.title)
            choice.button->set_text(choice.title());
    }
    for (const auto& [label, shows] : missing_)
        if (label)
            label->set_visible(shows());
    if (readout_)
        readout_->set_text(styles_->summary());
}
