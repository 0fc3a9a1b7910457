/*
 * Puts a hidden peanut into the room as a clue that the player can see, and pays for it when it is
 * found. The director keeps what is hidden and where, while this class keeps the nodes that show
 * it. After bind, process looks now and then for a peanut without a clue, and hide picks a place
 * for it. A tap or a call to find runs dig_out, which pays, waits and reports back to the
 * director.
 */
#include "features/play/hidden_peanut.h"

#include <algorithm>
#include <vector>

#include "core/game_session.h"
#include "core/setting.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_spot.h"
#include "features/crow_anim/crow_animator.h"
#include "features/garden/garden_service.h"
#include "features/household/household.h"
#include "features/play/play_hub.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "platform/base/log.h"
#include "platform/canvas/points.h"
#include "platform/space/camera.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/model_node.h"
#include "platform/space/space_world.h"
#include "room/camera_rig.h"
#include "room/inspection.h"

namespace {

// The offset is in metres along the world's axes and is added to the anchor's position, so it does
// not turn with the anchor.
struct Hide {
    const char* spot;
    Vec3 beside;
    bool under_blanket = false;
    const char* thing = nullptr;  // beside which it lies; else the spot is one of the crow's
};
const Hide HIDES[]{
    {"desk.left", {0.02f, 0.0f, -0.077f}, true},
    {"desk.right", {-0.03f, 0.0f, -0.077f}, true},
    {"desk.home", {0.19f, 0.0f, -0.127f}, true},
    {"window.perch", {0.06f, 0.0f, 0.05f}},
    {"planter.side", {0.3f, 0.0f, 0.06f}, false, "peanut"},
    {"tin.side", {0.19f, 0.0f, 0.07f}, false, "tin"},
};
constexpr Setting<bool> EXTRA_SPOTS{"peanut", "extra_spots", false};  // those beside things

constexpr int PRIORITY = 60;  // among those who hear touches
constexpr double LOOKS_EVERY_S = 2.0;
constexpr float EDGE = 60.0f, REACH = 30.0f;  // points
constexpr float HOP_M = 0.05f, HOP_S = 0.16f;
constexpr double CHEERS_S = 1.8, PECKS_S = 0.6;

}  // namespace

void HiddenPeanut::bind(Household& gameplay, PlayHub& games) {
    gameplay_ = &gameplay;
    director_ = gameplay.director;
    gameplay.interactions->add_direct_handler(*this, PRIORITY);
    // Whatever was shown goes first. For a new peanut the timer is set to 0, so the next step that
    // can looks for a place at once.
    director_->peanut_hidden_changed.connect(this, [this](bool hidden) {
        take_away();
        look_s_ = hidden ? 0.0 : LOOKS_EVERY_S;
    });
    director_->request_made.connect(this, [this, &games](const std::string& request) {
        // Deferred, so the game starts after the director is done with its signal; whether there
        // is a peanut to find is asked then and not now.
        if (request == "find_hid_peanut")
            defer([this, &games] {
                if (!to_be_found() || !games.start("peanut", {}))
                    log_warning("dialogue: the find game could not start");
            });
    });
}

void HiddenPeanut::process(double dt) {
    // With a clue out there is nothing to look for, and the timer stands still.
    if (clue_ || (look_s_ -= dt) > 0.0)
        return;
    look_s_ = LOOKS_EVERY_S;
    if (gameplay_->inspection->rig().mode != CameraRig::Mode::ROOM ||
        director_->hidden_peanut().is_null())
        return;
    // The gift's id is on record, so it has been paid for; it is closed here and not hidden a
    // second time.
    if (gameplay_->session->view("events")["peanut_gifts"].contains(gift_id()))
        director_->peanut_found(true);  // the app ended while it was being dug out
    else
        hide();
}

// Only where the player can see it: where it was, or where it has not been for long.
void HiddenPeanut::hide() {
    const Camera* camera = SpaceWorld::of(*gameplay_->world).camera();
    const CrowSpotRegistry* spots = gameplay_->behavior ? gameplay_->behavior->spots : nullptr;
    if (!camera || !spots)
        return;
    // A margin of 60 points inside the view keeps the clue away from the screen's edges.
    const Rect seen = Rect{{}, camera->view_size()}.grown(-EDGE * point_size(*this));
    std::vector<const Hide*> open, fresh;
    const std::vector<std::string> recent = director_->recent_peanut_spots();
    const std::string& known = director_->hidden_peanut()["spot"].to_text();
    const auto anchor_of = [&](const Hide& hide) -> const SpaceNode* {
        if (!hide.thing)
            return spots->get_spot(hide.spot);
        const auto* thing = gameplay_->inspection->find_target(hide.thing);
        // Null without the setting, which leaves out the places beside things.
        return EXTRA_SPOTS.get() && thing ? thing->node.get() : nullptr;
    };
    const auto place_of = [&](const Hide& hide) {
        return anchor_of(hide)->global_position() + hide.beside;
    };
    const Hide* chosen = nullptr;
    for (const Hide& hide : HIDES) {
        const SpaceNode* anchor = anchor_of(hide);
        // The order matters: place_of needs an anchor, and a point behind the camera has no useful
        // place on the screen.
        if (!anchor || !anchor->visible_in_tree() || camera->behind(place_of(hide)) ||
            !seen.contains(camera->project(place_of(hide))))
            continue;
        open.push_back(&hide);
        // Places not used lately are preferred; when all that are in view were, any of these will
        // do.
        if (std::ranges::find(recent, hide.spot) == recent.end())
            fresh.push_back(&hide);
        if (known == hide.spot)
            chosen = &hide;
    }
    if (open.empty())
        return;
    // A known place that is in view is kept. If it is out of view, the peanut moves to a new one
    // and the director is told.
    if (!chosen) {
        chosen = random_.pick(fresh.empty() ? open : fresh);
        director_->peanut_placed(chosen->spot);
    }
    spot_ = chosen->spot;
    show_clue(place_of(*chosen), chosen->under_blanket);
}

void HiddenPeanut::show_clue(Vec3 at, bool under_blanket) {
    constexpr float GLINT_M = 0.13f;
    const Vec3 on_hill{0.022f, 0.024f, 0.012f}, on_tip{0.012f, 0.022f, 0.004f};
    // The peanut, the hill and the glint hang below this node, so freeing it removes them all.
    clue_ = &gameplay_->world->make<SpaceNode>("HiddenPeanutClue");
    clue_->set_position(at);
    peanut_ = &clue_->add(make_model("assets/generated/props/hidden_peanut_01"));
    peanut_->set_yaw(random_.range(-0.5f, 0.5f));
    // Under the blanket the hill alone shows, until it is dug out.
    peanut_->set_visible(!under_blanket);
    if (under_blanket)
        add_hill();
    auto& glint = clue_->make<MeshNode>("Glint");
    const MaterialRef light = std::make_shared<Material>("features/peanut_hunt/glint");
    light->set("reduce_motion", gameplay_->reduce_motion() ? 1.0f : 0.0f);
    glint.set_mesh(make_quad({GLINT_M, GLINT_M}, light));
    glint.set_casts_shadow(false);
    glint.set_position(under_blanket ? on_hill : on_tip);
}

// It wears the blanket's own picture: only its shape tells.
void HiddenPeanut::add_hill() {
    hill_ = &clue_->add(make_model("assets/generated/props/blanket_bump_01"));
    const auto* blanket = gameplay_->world->find<SpaceNode>("ActivityBlanket");
    const auto* cloth = blanket ? blanket->first_below<MeshNode>() : nullptr;
    auto* hill = hill_->first_below<MeshNode>();
    // Without either mesh the hill keeps the look of its own model.
    if (!cloth || !hill)
        return;
    const MaterialRef look = cloth->active_material(0)->copy();
    look->set_program("features/peanut_hunt/bump");
    // Takes points of the world into the blanket's own space, so that the picture on the hill can
    // line up with the cloth. It is set once, for the blanket as it lies now.
    look->set("to_blanket", Mat4(blanket->global_transform().inverse()));
    hill->set_material(look);
    hill->set_layers(cloth->layers());  // the blanket has a lamp of its own
}

void HiddenPeanut::take_away() {
    if (clue_)
        clue_->free_later();
    // The node goes later, but the pointer is cleared now, so no clue counts as shown from here
    // on.
    clue_ = nullptr;
}

Vec3 HiddenPeanut::place() const {
    // Zero without a clue, which is no real place, so ask first whether there is one.
    return clue_ ? clue_->global_position() + UP * 0.02f : Vec3{};
}

Vec3 HiddenPeanut::beside() const {
    constexpr float BEFORE_IT_M = 0.14f, REACH_M = 0.1f;
    const CrowSpot* spot = gameplay_->behavior->spots->get_spot(spot_);
    // A place beside a thing need not be one of the crow's spots; then it stands 0.14 m before the
    // peanut.
    if (!spot)
        return place() + Vec3{0.0f, 0.0f, BEFORE_IT_M};
    const Vec3 from = spot->global_position(), way = (place() - from).flat();
    // Goes straight towards the peanut and stops 0.1 m short. From desk.home it lies about 0.23 m
    // off, so the crow moves 0.13 m; from desk.left it is 0.08 m, within reach, and the crow
    // stays.
    return from + way * std::max(0.0f, 1.0f - REACH_M / way.length());
}

std::string HiddenPeanut::gift_id() const {
    // Made from the hiding's own "at", so the same hiding gives the same id after a restart, and
    // process can tell that it was paid.
    return "hidden_peanut_" + std::to_string(director_->hidden_peanut()["at"].to_int());
}

bool HiddenPeanut::tap(Vec2 point) {
    const Camera* camera = SpaceWorld::of(*gameplay_->world).camera();
    // Within 30 points of the peanut on the screen. Any other touch is passed on to the next
    // handler.
    if (!to_be_found() || gameplay_->inspection->placing() || !camera || camera->behind(place()) ||
        distance(camera->project(place()), point) > REACH * point_size(*this))
        return false;
    find(true);
    return true;
}

void HiddenPeanut::find(bool by_player) {
    if (!to_be_found())
        return;
    finding_ = true;
    start(dig_out(by_player));
}

Sequence HiddenPeanut::dig_out(bool by_player) {
    const Vec3 at = peanut_->position();
    if (hill_)
        hill_->set_visible(false);
    peanut_->set_visible(true);
    const auto hop = [peanut = peanut_, at](float high) {
        // Checked at each step, as the peanut may be gone before the hop is over.
        if (peanut)
            peanut->set_position(at + UP * (HOP_M * high));
    };
    peanut_->tween()->run(HOP_S, Ease::quad_out, hop).run(HOP_S, Ease::quad_in, [hop](float t) {
        hop(1.0f - t);
    });
    const auto reward = static_cast<int>(director_->content->config["hid_peanut_reward"].to_int(3));
    // Paid before the wait, so the reward does not hang on the app staying open through the
    // cheering. The place is read while the clue still stands.
    const GardenResult paid = gameplay_->garden->gift_peanuts(reward, gift_id(), place());
    CrowBehavior& crow = *gameplay_->behavior;
    if (by_player && crow.free_for(CrowWish::CHEER)) {
        crow.face_point(place());
        crow.animator->play("find_cheer");
    }
    // Leaves time to see the peanut, and longer when there is a cheer.
    co_await seconds(by_player ? CHEERS_S : PECKS_S);
    finding_ = false;
    if (paid.code == "save_failed") {  // then it is still to be found
        gameplay_->ui->show_result(paid);
        // With the clue gone and the director not told, process will look for a place again.
        take_away();
        co_return;
    }
    director_->peanut_found(by_player);
}
