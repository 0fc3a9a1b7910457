/*
 * Reads the rows of styles from a data file, keeps one chosen option for each and puts them on the
 * room. A change goes into choice_ first, and apply then acts by the row's kind: a window frame
 * goes to the window's record, a curtain becomes a preview, and the rest reach their models
 * through dress. dress swaps the shape first, then gathers the tints of the matching rows and
 * paints them together. Hidden models and the materials in worn_ let a model return to what it
 * was. bind must run before anything else, as it reads the rows and the kept choices.
 */
#include "lookdev/model_styles.h"

#include <algorithm>

#include "core/window_state.h"
#include "features/clocks/clock_hands.h"
#include "features/garden/peanut_planter.h"
#include "features/household/household.h"
#include "features/shop/shop_service.h"
#include "features/window/curtain_styles.h"
#include "features/window/curtain_wind.h"
#include "features/window/window_bars.h"
#include "platform/base/log.h"
#include "platform/device/arguments.h"
#include "platform/device/folders.h"
#include "platform/device/settings_file.h"
#include "platform/space/model_library.h"
#include "platform/space/model_node.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "room/lamp_paint.h"

namespace {

using Kind = ModelStyles::Row::Kind;

constexpr const char* SECTION = "choice";
constexpr const char *ORIGINAL = "ModelOriginal", *OTHER = "ModelStyle_", *SHOWN = "model_style",
                     *BUILT_FROM = "model_style_of";

// A kind it does not know counts as FINISH, which brings tints and no other change.
Kind kind_named(std::string_view name) {
    return name == "shape"          ? Kind::SHAPE
           : name == "window_frame" ? Kind::WINDOW_FRAME
           : name == "window_bars"  ? Kind::WINDOW_BARS
           : name == "curtain"      ? Kind::CURTAIN
                                    : Kind::FINISH;
}

Color color_of(const Json& numbers) {
    return {numbers[0].to_float(), numbers[1].to_float(), numbers[2].to_float(), 1.0f};
}

std::string model_of(const SpaceNode& thing) {
    const Node* model = thing.find("Model");
    // A thing whose shape was swapped remembers the source it was built from, and that comes
    // before the source of the model now shown. Rows therefore go on matching it by their targets
    // after a swap.
    return model ? thing.meta(BUILT_FROM, model->meta("source", std::string())) : "";
}

float glow_of(const Node& lamp) {
    float glow = 0.0f;
    // The cast is there because visit is not const; the parts are just read. The brightest surface
    // counts, and 0 means that none glows.
    const_cast<Node&>(lamp).visit([&](Node& part) {
        const auto* mesh = as<const MeshNode>(&part);
        for (std::size_t i = 0; mesh && mesh->mesh() && i < mesh->mesh()->surfaces.size(); ++i) {
            if (const MaterialRef look = mesh->active_material(i))
                glow = std::max(glow, look->parameters().number("glow"));
        }
    });
    return glow;
}

}  // namespace

void ModelStyles::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    read_rows();
    // After read_rows, because it goes through the ids that read_rows has put into choice_.
    load();
    defer([this] { apply_all(); });
    if (gameplay.inspection)  // what is built later
        gameplay.inspection->target_registered.connect(this, [this](const Inspection::Entry& late) {
            // A late thing is dressed in the deferred call, and one that is empty by then is
            // passed over. This covers shapes, bars and tints; frames and curtains do not go
            // through dress.
            defer([this, thing = late.node] {
                if (thing)
                    dress(*thing);
            });
        });
}

void ModelStyles::read_rows() {
    const Json all = read_data("features/model_styles/styles.json");
    for (const Json& group : all.items()) {
        Group& into = groups_.emplace_back(group["id"].to_text(), group["label"].to_text());
        for (const Json& json : group["rows"].items()) {
            // A reference into a growing vector, good until the next row is added. The panel keeps
            // references to rows as well, so none may be added after bind.
            Row& row = into.rows.emplace_back();
            row.id = json["id"].to_text();
            row.label = json["label"].to_text();
            row.note = json["note"].to_text();
            row.kind = kind_named(json["kind"].to_text());
            for (const Json& target : json["targets"].items())
                row.targets.push_back(target.to_text());
            for (const Json& option : json["options"].items())
                row.options.push_back({option["id"].to_text(), option["label"].to_text(),
                                       option["model"].to_text(), option["slots"]});
            // Curtain styles come from the code and follow the options of the file. They have no
            // model and no slots, as the preview needs just their id.
            if (row.kind == Kind::CURTAIN)
                for (const CurtainStyle& style : CURTAIN_STYLES)
                    row.options.push_back({style.id, style.name});
            // Every row gets an entry, and load and save go by these entries.
            choice_[row.id] = AS_BUILT;
        }
    }
}

// --- What is chosen ---

void ModelStyles::load() {
    // A tool run starts with everything as built, and as save returns early too, the kept choices
    // stay as they were.
    if (arguments().tool_run)
        return;
    const SettingsFile file(user_path(FILE_NAME));
    for (auto& [id, chosen] : choice_) {
        const std::string kept = file.get(SECTION, id).to_text();
        // row cannot be null here, since the ids come from the rows. A kept option that the row no
        // longer offers is dropped, and the row stays as built.
        if (std::ranges::count(row(id)->options, kept, &Option::id))
            chosen = kept;
    }
}

void ModelStyles::save() const {
    if (arguments().tool_run)
        return;
    SettingsFile file(user_path(FILE_NAME));
    for (const auto& [id, chosen] : choice_)
        file.set(SECTION, id, chosen);
    if (const FileResult saved = file.save(); !saved)
        log_warning("The models' styles are not kept: " + saved.error);
}

const ModelStyles::Row* ModelStyles::row(std::string_view id) const {
    for (const Group& group : groups_) {
        const auto found = std::ranges::find(group.rows, id, &Row::id);
        if (found != group.rows.end())
            return &*found;
    }
    return nullptr;
}

const std::string& ModelStyles::choice(const std::string& id) const {
    // Something to refer to when the id is unknown, since the result is a reference.
    static const std::string NONE;
    const auto found = choice_.find(id);
    return found == choice_.end() ? NONE : found->second;
}

const ModelStyles::Option& ModelStyles::chosen(const Row& row) const {
    const auto found = std::ranges::find(row.options, choice(row.id), &Option::id);
    // An option that is not in the list gives the first one, so each row needs at least one
    // option.
    return found == row.options.end() ? row.options.front() : *found;
}

void ModelStyles::set_choice(const std::string& id, const std::string& option, bool keep) {
    const Row* changes = row(id);
    if (!changes)
        return;
    // Stored before apply, which reads it back through choice. The option is not checked: dress
    // takes the first one for an unknown id, while frames and curtains get the id as it stands.
    // With keep false it is not written now, but the next save writes it along with the rest.
    choice_[id] = option;
    apply(*changes);
    if (keep)
        save();
    changed.emit();
}

void ModelStyles::cycle(const std::string& id, int step) {
    const Row* changes = row(id);
    if (!changes)
        return;
    const auto count = static_cast<int>(changes->options.size());
    // chosen gives a reference into options, so the difference of the addresses is its index.
    const auto now = static_cast<int>(&chosen(*changes) - changes->options.data());
    // The remainder of a negative number is negative, hence the second round. With three options,
    // index 0 and step -1: -1 % 3 is -1, plus 3 is 2, the last option.
    set_choice(id, changes->options[((now + step) % count + count) % count].id);
}

void ModelStyles::reset_all() {
    for (auto& [id, chosen] : choice_)
        chosen = AS_BUILT;
    apply_all();
    save();
    changed.emit();
}

std::string ModelStyles::summary() const {
    std::string text;
    for (const Group& group : groups_) {
        for (const Row& row : group.rows) {
            // Rows left as built are not named. Each other one reads group·row=option, with a
            // comma before all but the first.
            if (choice(row.id) != AS_BUILT)
                text += (text.empty() ? "" : "，") + group.label + "·" + row.label + "=" +
                        chosen(row).label;
        }
    }
    return text.empty() ? "全部原款" : text;
}

bool ModelStyles::present(const Row& row) const {
    // Frames and curtains are looked up by what stands in the room, not by the targets of their
    // row.
    if (row.kind == Kind::WINDOW_FRAME)
        return tree()->first<Node>("mossglade_window") != nullptr;
    if (row.kind == Kind::CURTAIN)
        return gameplay_->world->first_below<CurtainWind>() != nullptr;
    return !wearers(row).empty();
}

// --- On the models ---

std::vector<SpaceNode*> ModelStyles::wearers(const Row& row) const {
    std::vector<SpaceNode*> found;
    // The things are gathered first and dressed by the caller afterwards, because dress adds and
    // renames children, which must not happen during the visit.
    gameplay_->world->visit([&](Node& node) {
        auto* thing = as<SpaceNode>(&node);
        if (thing && thing->find("Model") && std::ranges::count(row.targets, model_of(*thing)))
            found.push_back(thing);
    });
    return found;
}

void ModelStyles::apply_all() {
    for (const Group& group : groups_)
        std::ranges::for_each(group.rows, [this](const Row& row) { apply(row); });
}

void ModelStyles::apply(const Row& row) {
    const std::string& option = choice(row.id);
    if (row.kind == Kind::WINDOW_FRAME) {
        // As built writes nothing, and the window's record keeps the frame it has.
        if (option != AS_BUILT)
            change_frame(option);
    } else if (row.kind == Kind::CURTAIN) {
        // A preview that somebody else has asked for stays.
        const bool was_styled = std::exchange(curtain_styled_, option != AS_BUILT);
        auto* wind = gameplay_->world->first_below<CurtainWind>();
        // Told when a style is chosen now or was chosen before. From a style back to as built
        // clears the preview with an empty name; from as built to as built makes no call.
        if (wind && (was_styled || curtain_styled_))
            wind->set_preview(curtain_styled_ ? option : "");
    } else {
        for (SpaceNode* thing : wearers(row))
            dress(*thing);
    }
}

void ModelStyles::dress(SpaceNode& thing) {
    const std::string built_from = model_of(thing);
    // By slot, with a name for the finished material and the values to set. When two rows tint the
    // same slot, the later row in the file wins.
    std::map<std::string, std::pair<std::string, Json>> tints;
    for (const Group& group : groups_) {
        for (const Row& row : group.rows) {
            if (!std::ranges::count(row.targets, built_from))
                continue;
            const Option& option = chosen(row);
            if (row.kind == Kind::SHAPE)
                change_shape(thing, option);
            // An option without a model of its own takes the bars that belong to the current
            // frame.
            if (row.kind == Kind::WINDOW_BARS)
                change_window_bars(thing,
                                   option.model.empty() ? bars_of_the_frame() : option.model);
            for (const auto& [slot, spec] : option.slots.entries())
                tints[slot] = {row.id + "/" + option.id + "/" + slot, spec};
        }
    }
    // Looked up after the swap, so that the shape now shown is painted. It runs without tints too,
    // for that is how earlier ones come off.
    if (Node* model = thing.find("Model"))
        paint(*model, tints);
}

void ModelStyles::paint(Node& model,
                        const std::map<std::string, std::pair<std::string, Json>>& tints) {
    // Entries are matched by the mesh's address below, so those of vanished meshes go first: a new
    // mesh could get the same address.
    std::erase_if(worn_, [](const Worn& worn) { return !worn.mesh; });
    model.visit([&](Node& part) {
        auto* mesh = as<MeshNode>(&part);
        for (std::size_t i = 0; mesh && mesh->mesh() && i < mesh->mesh()->surfaces.size(); ++i) {
            const Surface& surface = mesh->mesh()->surfaces[i];
            auto worn = std::ranges::find_if(worn_, [&](const Worn& known) {
                return known.mesh.get() == mesh && known.surface == i;
            });
            const auto tint = tints.find(surface.material_name);
            // Nothing tints this surface now. If something did before, the earlier override goes
            // back, null included, and the entry is forgotten.
            if (tint == tints.end()) {
                if (worn != worn_.end()) {
                    mesh->set_surface_material(i, worn->before);
                    worn_.erase(worn);
                }
                continue;
            }
            // Recorded before the first tint alone. At the second the override is already a tinted
            // one, and storing that would lose the original.
            if (worn == worn_.end())
                worn = worn_.insert(worn_.end(), {mesh, i, mesh->surface_override(i)});
            // Tints start from the untinted material and not from the one shown, so changing
            // options does not pile colours up.
            const MaterialRef base = worn->before ? worn->before : surface.material;
            const auto& [name, spec] = tint->second;
            // The key is row, option, slot and the id of the base, such as lamp/red/Shade/42, with
            // 0 for no base. Surfaces with the same key share one material, and choosing an option
            // again makes no new one.
            MaterialRef& made = made_[name + "/" + std::to_string(base ? base->id() : 0)];
            if (!made)
                made = tinted(base, spec);
            mesh->set_surface_material(i, made);
        }
    });
}

MaterialRef ModelStyles::tinted(const MaterialRef& base, const Json& spec) {
    MaterialRef look = base ? base->copy() : Material::plain(WHITE);
    const auto dye = [&](const Json& numbers) {
        look->set_color(color_of(numbers));
        if (look->parameters().has("off_color"))  // a lamp's shade has one for each state
            look->set("off_color", color_of(numbers));
    };
    // An array is one colour for the whole material; named entries set one parameter each. The
    // work is done on a copy, so other wearers of the base keep their look.
    if (spec.is_array())
        dye(spec);
    for (const auto& [key, value] : spec.entries()) {
        // These three names dye the material as a plain array does. Under another name an array is
        // set as an opaque colour and anything else as a number.
        if (key == "albedo" || key == "albedo_color" || key == "linen_color")
            dye(value);
        else if (value.is_array())
            look->set(key, color_of(value));
        else
            look->set(key, value.to_float());
    }
    return look;
}

// The model as built stays in the room, hidden: whoever holds parts of it loses nothing.
void ModelStyles::change_shape(SpaceNode& thing, const Option& wanted) {
    const std::string shown = thing.meta(SHOWN, std::string(AS_BUILT));
    auto* now = thing.find<SpaceNode>("Model");
    // While another shape is shown, the built one waits under the name in ORIGINAL.
    SpaceNode* built = shown == AS_BUILT ? now : thing.find<SpaceNode>(ORIGINAL);
    if (shown == wanted.id || !now || !built)
        return;
    // A shape shown earlier is still there, hidden under its own name, and is taken again instead
    // of being made twice.
    SpaceNode* next = wanted.id == AS_BUILT ? built : thing.find<SpaceNode>(OTHER + wanted.id);
    if (!next) {
        // Checked before anything is renamed or hidden, so a missing model leaves the thing as it
        // was.
        if (wanted.model.empty() || !models().exists(wanted.model))
            return;
        next = &thing.add(make_model(wanted.model));
        next->set_name(OTHER + wanted.id);
        next->set_transform(built->transform());
    }
    // Done while the old model still bears the name "Model". The first swap stores the source of
    // the built one; later swaps read that value and store it again.
    thing.set_meta(BUILT_FROM, model_of(thing));
    // The new shape takes over the glow of the old one, so a lit lamp stays lit through the swap.
    set_lamp_glow(*next, glow_of(*now));
    now->set_visible(false);
    // The old model gives up the name before the new one takes it, since lookups go by "Model".
    // Going to an option "round" the built model becomes ModelOriginal; on the way back the other
    // becomes ModelStyle_round.
    now->set_name(shown == AS_BUILT ? ORIGINAL : OTHER + shown);
    next->set_name("Model");
    next->set_visible(true);
    thing.set_meta(SHOWN, wanted.id);
    // Planter and clocks work with parts inside the model, so they search again, and they can do
    // so only once the new one is called "Model" and visible.
    if (auto* planter = as<PeanutPlanter>(&thing))
        planter->find_stages();
    if (next->find_below("HourHand"))
        gameplay_->modules->first_below<ClockHands>()->find_clocks();
}

std::string ModelStyles::bars_of_the_frame() const {
    const CatalogItem* frame = gameplay_->shop->item(gameplay_->shop->current_window_frame());
    // Empty when the shop has no item for the current frame.
    return frame ? frame->scene : "";
}

void ModelStyles::change_frame(const std::string& frame) {
    Json record = WindowState::read(*gameplay_->session);
    // The choices are applied again at each start, and a frame already in the record must not be
    // written anew, as that would also shut an open window.
    if (record["frame_id"].to_text() == frame)
        return;
    record.set("frame_id", frame);
    // A new frame starts with both halves shut.
    record.set("open", Json::object({{"left", 0.0}, {"right", 0.0}}));
    // This goes into the session's record and not into the file of choices, so it is kept even
    // when set_choice is told not to keep.
    WindowState::save(*gameplay_->session, record);
}
