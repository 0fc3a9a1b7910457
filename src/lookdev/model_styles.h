#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/json.h"
#include "platform/space/material.h"
#include "platform/space/space_node.h"
#include "platform/tree/signal.h"

struct Household;
class MeshNode;

// Other shapes and colours of the room's models, tried on while the game runs. What was chosen is
// remembered in a file of its own; the player's profile knows nothing of it, but for the window.
class ModelStyles final : public Node {
public:
    static constexpr const char* FILE_NAME = "mossglade_model_styles.cfg";
    static constexpr const char* AS_BUILT = "default";  // the first option of every row

    struct Option {
        std::string id, label;
        std::string model;  // shown instead
        Json slots;         // what its materials turn into, by their names
    };
    struct Row {
        enum class Kind { SHAPE, FINISH, WINDOW_FRAME, WINDOW_BARS, CURTAIN };
        std::string id, label, note;
        Kind kind;
        std::vector<std::string> targets;  // models as built
        std::vector<Option> options;
    };
    struct Group {
        std::string id, label;
        std::vector<Row> rows;
    };

    void bind(Household& gameplay);

    [[nodiscard]] const std::vector<Group>& groups() const { return groups_; }
    [[nodiscard]] const std::string& choice(const std::string& row) const;
    void set_choice(const std::string& row, const std::string& option, bool keep = true);
    void cycle(const std::string& row, int step = 1);
    void reset_all();
    [[nodiscard]] std::string summary() const;  // what differs from the room as built
    [[nodiscard]] bool present(const Row& row) const;

    // A copy of a material in another colour, or with other parameters.
    static MaterialRef tinted(const MaterialRef& base, const Json& spec);

    Signal<> changed;

private:
    struct Worn {  // by a surface before it was styled
        Ref<MeshNode> mesh;
        std::size_t surface;
        MaterialRef before;
    };

    void read_rows();
    void load();
    void save() const;
    [[nodiscard]] const Row* row(std::string_view id) const;
    [[nodiscard]] const Option& chosen(const Row& row) const;
    [[nodiscard]] std::vector<SpaceNode*> wearers(const Row& row) const;
    void apply_all();
    void apply(const Row& row);
    void dress(SpaceNode& thing);
    void change_shape(SpaceNode& thing, const Option& wanted);
    void paint(Node& model, const std::map<std::string, std::pair<std::string, Json>>& tints);
    [[nodiscard]] std::string bars_of_the_frame() const;
    void change_frame(const std::string& frame);

    Household* gameplay_ = nullptr;
    std::vector<Group> groups_;
    std::map<std::string, std::string> choice_;  // of every row
    std::map<std::string, MaterialRef> made_;
    std::vector<Worn> worn_;
    bool curtain_styled_ = false;
};
