#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "platform/canvas/button.h"
#include "platform/canvas/containers.h"
#include "platform/tree/node.h"

struct Household;
class Label;
class ModelStyles;

// The developers' page on which the room's models change their shape and colour, toys come out and
// the panes mist over.
class ModelPanel final : public Node {
public:
    static constexpr const char* TITLE = "模型";

    void bind(Household& gameplay, ModelStyles& styles);

    void refresh();
    // Out of the drawer to the nearest free place, or into it. False: there was no place.
    bool toggle_toy(const std::string& id);

private:
    struct Choice {
        Ref<Button> button;
        std::function<bool()> chosen;
        std::function<std::string()> title;  // may change
    };

    void build(Column& page);
    void build_toys(Column& page);
    [[nodiscard]] bool is_out(const std::string& id) const;
    Button& offer(Control& row, std::string_view text, std::function<bool()> chosen);

    Household* gameplay_ = nullptr;
    ModelStyles* styles_ = nullptr;
    std::vector<Choice> choices_;
    std::vector<std::pair<Ref<Label>, std::function<bool()>>> missing_;  // and when it shows
    Ref<Label> readout_;
    std::string no_place_;  // for this toy
};
