/*
 * Builds the tea table and ties its parts together. The constructor hangs cups, pot, stream and
 * light into the tree and hands the movable ones to a TeaSession. ready() then works out where the
 * pot stands, since that takes world positions, and later calls mostly go on to the session.
 */
#include "features/tea/tea_set.h"

#include "features/tea/tea_camera.h"
#include "features/tea/tea_fx.h"
#include "features/tea/tea_light.h"
#include "features/tea/tea_pour.h"
#include "platform/space/model_node.h"

namespace {

constexpr Vec3 POUR_FROM[2]{{0.8f, 0.0f, -0.6f}, {0.35f, 0.0f, -1.0f}};  // seen from each cup
constexpr Vec3 POT_SIDE{0.08f, 0.0f, 0.0f};  // from the middle between the cups
constexpr float CROW_BACK = 0.92f;           // its cup is smaller
constexpr float QUIET_FILL = 0.9f;

// A model that lacks the named node gets a new one, so callers always have a node to work with.
SpaceNode& place_of(Node& model, const char* name) {
    auto* found = model.find_below<SpaceNode>(name);
    return found ? *found : model.make<SpaceNode>(name);
}

// The lid's parts lie beside the point that they hop with.
void gather_lid(Node& pot) {
    SpaceNode& pivot = place_of(pot, "LidPivot");
    for (const char* name : {"Lid", "LidRim", "LidKnob"}) {
        if (auto* part = pot.find_below<SpaceNode>(name)) {
            // Taken off before the move, because positions count from the parent: a part at 0.12
            // under a pivot at 0.10 becomes 0.02 and stays where it was seen.
            part->set_position(part->position() - pivot.position());
            part->move_to(pivot);
        }
    }
}

Transform standing(Vec3 place, Vec3 spout) {
    // All three axes have the length POT_SCALE, and z is x cross up, so the basis stays
    // right-handed with the spout along x.
    const Vec3 x = spout.flat().normalized() * TeaTable::POT_SCALE;
    return {{x, UP * TeaTable::POT_SCALE, cross(x, UP)}, place};
}

}  // namespace

TeaSet::TeaSet(const Layout& layout)
    : layout_(layout),
      cup_mine_(&add(make_tea_cup(TeaCup::PLAYER))),
      cup_crow_(&add(make_tea_cup(TeaCup::CROW))) {
    cup_mine_->set_scale(layout.cup_scale);
    cup_crow_->set_scale(layout.crow_cup_scale);
    cup_crow_->set_position(layout.crow_cup);

    auto& carrier = make<SpaceNode>("PotPivot");
    pot_ = &carrier.add(make_model("assets/generated/props/teapot_01"));
    // Shifts the model so that its pouring pivot lies on the carrier's origin, about which the
    // session tips it.
    pot_->set_position(-place_of(*pot_, "PourPivot").position());
    gather_lid(*pot_);

    auto& stream = make<TeaPour>("TeaPour");
    stream.spout = &place_of(*pot_, "SpoutPoint");
    light_ = &make<TeaLight>("TeaLight");

    // The order matters: the session takes index 0 for the player's cup, and so does cup_at().
    const std::vector<TeaFx*> cups{cup_mine_->first_below<TeaFx>(),
                                   cup_crow_->first_below<TeaFx>()};
    stream.target = cups[0];
    session_ = &make<TeaSession>("TeaSession", TeaSession::Things{cups, &stream, &carrier});
}

// Until somebody places the pot who knows the screen's shape.
void TeaSet::ready() {
    const Transform& table = global_transform();
    std::array<Transform, 2> spots;
    Vec3 middle;
    for (const TeaCup which : {TeaCup::PLAYER, TeaCup::CROW}) {
        const bool crows = which == TeaCup::CROW;
        // The bool serves as index: false is the player's entry, true the crow's.
        const Vec3 from = (table.basis * POUR_FROM[crows]).normalized();
        const float back =
            POUR_BACK * (crows ? CROW_BACK * layout_.crow_cup_scale : layout_.cup_scale);
        Vec3 place = cup(which).global_position();
        middle += place * 0.5f;
        place += from * back;
        // The pot stands on the table, whatever height the cup's origin has.
        place.y = table.origin.y;
        spots[crows] = standing(place, -from);
    }
    const Vec3 home = middle + table.basis * POT_SIDE;
    // At home the spout points toward the table's origin.
    session_->place_pot(spots, standing({home.x, table.origin.y, home.z}, table.origin - home));
    light_->centre = table.origin + layout_.crow_cup * 0.5f + UP * 0.06f;
}

void TeaSet::set_season(std::string_view season) {
    for (SpaceNode* each : {cup_mine_, cup_crow_})
        each->first_below<TeaFx>()->tint(season);
}

void TeaSet::set_light(bool on) {
    light_->strength = on ? 1.0f : 0.0f;
}

std::optional<TeaCup> TeaSet::cup_at(Vec2 point) const {
    const auto found = session_->cup_at(point);
    return found ? std::optional(*found == 0 ? TeaCup::PLAYER : TeaCup::CROW) : std::nullopt;
}

TeaThings make_tea_things() {
    return {
        .table = [](const TeaTable::Layout& layout) { return std::make_unique<TeaSet>(layout); },
        .cup =
            [] {
                auto cup = make_tea_cup(TeaCup::PLAYER);
                auto& tea = *cup->first_below<TeaFx>();
                // No session fills this cup, so its level is set here.
                tea.fill = QUIET_FILL;
                tea.rests = true;
                return cup;
            },
        .view = [] { return std::make_unique<TeaCamera>(); }};
}
