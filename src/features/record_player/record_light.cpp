/*
 * Draws the light around a tin: motes that fly in, a glowing seam, a beam, and cards that come out
 * and float. setup measures the tin and builds the lasting meshes, and process does nothing before
 * it. Tweens and coroutines set targets and strengths such as leak_goal_, flash_, beam_k_ and
 * focus_k_, which process turns into material values and room light each frame. open and close
 * share the ticket course_, so one replaces the other, while gatherings run beside them. A card's
 * `held` decides whether process may move it or a tween has it to itself.
 */
#include "features/record_player/record_light.h"

#include <algorithm>
#include <cmath>

#include "features/room_set/tin_box.h"
#include "platform/base/numbers.h"
#include "platform/space/camera.h"
#include "platform/space/light.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/model_node.h"
#include "platform/space/space_world.h"

namespace {

constexpr float LEAK_HALF_M = 0.016f, LEAK_OUT_M = 0.0015f;
constexpr float BEAM_M = 0.34f;
constexpr float PAPER = 3.2f;  // half a card, in half sizes of a mote: as in its program
constexpr Vec3 LID_OPEN{0.0f, 0.05f, -0.02f};
constexpr float LID_TILT = -0.5f;
const Color PANE{0.05f, 0.04f, 0.08f};
const Color WARM{1.0f, 0.82f, 0.6f};

// From a to b over a hill.
Vec3 arc(Vec3 a, Vec3 b, float lift, float t) {
    // A quadratic curve, so it passes the middle at half the lift: with lift 0.12 the way rises
    // 0.06 m above the straight line at t = 0.5.
    const Vec3 middle = (a + b) * 0.5f + UP * lift;
    return lerp(lerp(a, middle, t), lerp(middle, b, t), t);
}

}  // namespace

void RecordLight::setup(TinBox& tin) {
    tin_ = &tin;
    const Node* const lid_node = tin.find_below("LidAnchor");
    box_ = {};
    tin.visit([&](Node& node) {
        const auto* visual = as<Visual>(&node);
        if (!visual || !visual->visible_in_tree() || visual->local_bounds().empty())
            return;
        // Leaves out whatever hangs below the lid's anchor by climbing from each visual to the
        // root. The return ends the visit of this one node, not the whole walk. Without an anchor
        // nothing matches and the whole tin is measured.
        for (const Node* above = visual; above; above = above->parent())
            if (above == lid_node)
                return;
        box_.add(visual->global_bounds());
    });
    // The top of the body without its lid is where the lid rests, so the leak, the beam and the
    // way of the motes all take their height from here. It must be set before the leak and the
    // beam are built.
    seam_y_ = box_.max.y;
    find_room();
    build_leak(box_);
    build_beam(box_.size().x * 0.8f);
}

Vec3 RecordLight::lid() const {
    return {box_.center().x, seam_y_ + 0.004f, box_.center().z};
}

void RecordLight::find_room() {
    Node* world = parent();
    // Climbs to the nearest ancestor that has the lighting below it, so the light may be made at
    // some depth in the room. If there is none, room_ stays empty and its users skip their part.
    while (world && !world->find("LightingRig"))
        world = world->parent();
    if (!world)
        return;
    room_.window = world->find<Light>("LightingRig/WindowLight");
    room_.fill = world->find<Light>("LightingRig/RoomFill");
    const Node* unit = world->find("WindowUnit");
    const auto jambs = unit ? unit->find_all_below("WindowJamb*") : std::vector<Node*>();
    const auto* jamb = jambs.empty() ? nullptr : as<Visual>(jambs.back());
    if (!jamb)
        return;
    const Box frame = jamb->global_bounds();
    // The pane starts fully transparent and hidden; process gives it its darkness from focus_k_.
    room_.pane_look =
        Material::plain(PANE.with_alpha(0.0f), {.blend = Blend::ALPHA, .unshaded = true});
    room_.pane = &make<MeshNode>("Pane");
    room_.pane->set_mesh(
        make_quad({frame.size().x - 0.02f, frame.size().y - 0.02f}, room_.pane_look));
    room_.pane->set_casts_shadow(false);
    room_.pane->set_global_position({frame.center().x, frame.center().y, frame.min.z + 0.005f});
    room_.pane->set_visible(false);
}

void RecordLight::build_leak(const Box& tin) {
    const Vec3 low = tin.min - Vec3{LEAK_OUT_M, 0.0f, LEAK_OUT_M};
    const Vec3 high = tin.max + Vec3{LEAK_OUT_M, 0.0f, LEAK_OUT_M};
    const Vec3 corners[]{{low.x, seam_y_, high.z},
                         {high.x, seam_y_, high.z},
                         {high.x, seam_y_, low.z},
                         {low.x, seam_y_, low.z}};
    auto band = std::make_shared<Mesh>();
    Surface& ring = band->surfaces.emplace_back();
    for (int side = 0; side < 4; ++side) {
        const auto first = static_cast<std::uint32_t>(ring.positions.size());
        // Four corners for one side of the band, lower edge first. The modulo closes the ring:
        // side 3 runs from corner 3 back to corner 0. Each side has its own vertices, so that u
        // goes from 0 to 1 along it.
        for (const auto& [end, up] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}}) {
            const Vec3 at = corners[(side + end) % 4] + UP * (LEAK_HALF_M * (up ? 1.0f : -1.0f));
            ring.positions.push_back(to_local(at));
            ring.uvs.push_back({static_cast<float>(end), static_cast<float>(up)});
        }
        for (const std::uint32_t corner : {0u, 1u, 2u, 0u, 2u, 3u})
            ring.indices.push_back(first + corner);
    }
    ring.make_normals();
    ring.material = leak_ = std::make_shared<Material>("features/record_fx/record_leak",
                                                       DrawState{.blend = Blend::ADD});
    band->changed();
    auto& node = make<MeshNode>("Leak");
    node.set_mesh(band);
    node.set_casts_shadow(false);
}

void RecordLight::build_beam(float width_m) {
    beam_look_ = std::make_shared<Material>("features/record_fx/record_beam",
                                            DrawState{.blend = Blend::ADD});
    beam_ = &make<MeshNode>("Beam");
    beam_->set_mesh(make_quad({width_m, BEAM_M}, beam_look_));
    beam_->set_casts_shadow(false);
    beam_->set_global_position(lid() + UP * (BEAM_M / 2.0f));
    beam_->set_visible(false);
}

MeshNode& RecordLight::make_mote(MaterialRef& look, Vec3 at) {
    look = std::make_shared<Material>("features/record_fx/record_mote",
                                      DrawState{.blend = Blend::ALPHA, .priority = 2});
    look->set("style", static_cast<float>(tuning_.style));
    look->set("half_size", tuning_.mote_size_m);
    look->set("glow", 0.55f + 0.45f * (1.0f - night()));
    auto& mote = make<MeshNode>("Mote");
    mote.set_mesh(make_quad({2.0f, 2.0f}, look));
    mote.set_casts_shadow(false);
    // The quad is two units wide whatever size the mote has, because that size goes to the
    // material as half_size. The bounds are therefore given by hand instead of being taken from
    // the mesh.
    mote.set_bounds(Box::around({}, Vec3::all(0.6f)));
    mote.set_global_position(at);
    return mote;
}

float RecordLight::night() const {
    // Without a known window it counts as day, but a window light that is hidden counts as night.
    // In between the energy decides: 1.125 of 2.25 gives 0.5.
    if (!room_.window)
        return 0.0f;
    const float day =
        room_.window->visible_in_tree() ? std::clamp(room_.window->energy / 2.25f, 0.0f, 1.0f) : 0;
    return 1.0f - day;
}

// ---- into the tin

void RecordLight::set_count(int count) {
    count_ = count;
    // The glow tells whether there is anything in the tin, not how much: one mote and ten have the
    // same goal.
    leak_goal_ = count > 0 ? 0.32f : 0.0f;
}

void RecordLight::gather(Vec3 from, Begins as) {
    // Started without a ticket, so a second mote does not end the flight of the first.
    start(gathering(from, as));
}

Sequence RecordLight::gathering(Vec3 from, Begins as) {
    MaterialRef look;
    Ref<MeshNode> mote = &make_mote(look, from);
    // At t = 0 it is a whole sheet, at t = 1 a mere mote with some flash. Starting as light jumps
    // straight to that end and saves the 0.35 s of folding.
    const auto fold = [look](float t) {
        look->set("card", 1.0f - t);
        look->set("flash", t * 0.6f);
    };
    auto move = tween();
    if (as == Begins::AS_LIGHT)
        fold(1.0f);
    else
        move->run(0.35f, Ease::sine_in_out, fold);
    // The mote fades over the last 15 percent of its way, so it is gone on reaching the lid. The
    // lambda checks the node, as the tween may outlast it.
    move->run(0.7f, Ease::sine_in, [this, look, mote, from](float t) {
        if (mote)
            mote->set_global_position(arc(from, lid(), 0.12f, t));
        look->set("roll", std::sin(5.0f * t) * 0.35f);
        look->set("alpha", 1.0f - smoothstep(0.85f, 1.0f, t));
    });
    co_await finished(move);
    if (mote)
        mote->free_later();
    flash_ = 1.0f;
    // The count goes up before the signal, so listeners already read the new number.
    set_count(count_ + 1);
    gathered.emit();
}

// ---- and out again

std::vector<Vec3> RecordLight::default_spots(int cards) const {
    const Camera* camera = SpaceWorld::of(*this).camera();
    // Without a camera the row lies along the world's x axis and stands forward in z.
    const Vec3 right = camera ? camera->global_transform().basis.x : Vec3{1.0f, 0.0f, 0.0f};
    const Vec3 way = camera ? (camera->global_position() - lid()).flat() : Vec3{0.0f, 0.0f, 1.0f};
    // Before the lid as well, which would cut them.
    const Vec3 near =
        way.length() > 1e-4f ? way.normalized() * (box_.size().z / 2.0f + 0.08f) : Vec3{};
    // Cards are 0.11 m apart per card until the row would pass 0.5 m. Three cards get a width of
    // 0.33 and stand at -0.165, 0 and 0.165; from five on they move closer together. A single card
    // is treated apart below, since cards - 1 would be zero.
    const float width = std::min(0.11f * static_cast<float>(cards), 0.5f);
    std::vector<Vec3> spots;
    for (int card = 0; card < cards; ++card) {
        const float x =
            cards == 1 ? 0.0f
                       : width * (static_cast<float>(card) / static_cast<float>(cards - 1) - 0.5f);
        spots.push_back(lid() + right * x + UP * (0.12f + 0.025f * std::cos(6.0f * x)) + near);
    }
    return spots;
}

void RecordLight::open(std::vector<Vec3> spots, std::vector<TextureRef> faces) {
    // Even an empty tin gives one card, so the opening always has a spot to work with and its gap
    // never divides by zero.
    if (spots.empty())
        spots = default_spots(std::max(count_, 1));
    start(course_, opening(std::move(spots), std::move(faces)));
}

std::shared_ptr<Tween> RecordLight::pose_lid(float seconds, Ease curve, float from, float to) {
    auto move = tween();
    move->run(seconds, curve, [this, from, to](float t) {
        const float open = lerp(from, to, t);
        if (tin_)
            tin_->set_lid_pose(LID_OPEN * open, {LID_TILT * open, 0.0f, 0.0f});
    });
    return move;
}

Sequence RecordLight::opening(std::vector<Vec3> spots, std::vector<TextureRef> faces) {
    set_focus(true);
    pose_lid(0.45f, Ease::back_out, 0.0f, 1.0f);
    flash_ = 1.2f;
    auto glow = tween();
    // Rises from 0 and returns to 0 within the 1.6 s, so process hides the beam again by itself
    // afterwards. The second factor makes it weaker towards the end.
    glow->run(1.6f, Ease::linear,
              [this](float t) { beam_k_ = std::sin(PI * t) * (1.0f - 0.4f * t); });
    co_await finished(glow);

    const auto number = static_cast<int>(spots.size());
    // The more cards, the quicker they follow each other: five come 0.18 s apart, nine 0.1 s, and
    // from twelve on the lower bound of 0.08 s holds.
    const float gap = std::clamp(0.9f / static_cast<float>(number), 0.08f, 0.18f);
    for (int i = 0; i < number; ++i) {
        if (i > 0)
            co_await seconds(gap);
        const Vec3 from =
            lid() + Vec3{random_.range(-0.02f, 0.02f), 0.01f, random_.range(-0.01f, 0.01f)};
        // Each card has its own allocation because the tweens keep a reference to it while cards_
        // still grows and moves its pointers.
        auto card = std::make_unique<Card>();
        card->mesh = &make_mote(card->look, from);
        card->spot = spots[i];
        card->seed = random_.range(0.0f, TAU);
        cards_.push_back(std::move(card));
        // This must follow the push, as set_face refuses a number beyond cards(). Cards without a
        // picture in `faces` keep their plain look.
        if (i < static_cast<int>(faces.size()))
            set_face(i, faces[i]);
        send_out(*cards_.back(), i);
    }
    co_await seconds(1.0);
    opened.emit();
}

void RecordLight::send_out(Card& card, int number) {
    const Vec3 from = card.mesh->global_position();
    card.look->set("alpha", 0.0f);
    // Neighbours fly over hills of 0.10, 0.13 and 0.16 m in turn, so their ways do not coincide.
    const float lift = 0.1f + 0.03f * static_cast<float>(number % 3);
    card.mesh->tween()
        ->run(0.85f, Ease::sine_out,
              [&card, from, lift](float t) {
                  card.mesh->set_global_position(arc(from, card.spot, lift, t));
                  card.look->set("alpha", smoothstep(0.0f, 0.15f, t));
                  card.look->set("roll", std::sin(4.0f * t + card.seed) * 0.3f * (1.0f - t));
              })
        .run(0.3f, Ease::linear, [&card](float t) {
            card.look->set("flash", std::sin(PI * t) * 0.8f);
            // Once `out` passes 0.95 process takes over and lets the card float. By then the
            // flight above has ended, so the two do not both set the position.
            card.out = smoothstep(0.2f, 1.0f, t);
            card.look->set("card", card.out);
        });
}

void RecordLight::close() {
    start(course_, closing());
}

void RecordLight::bring_home(Card& card) {
    const Vec3 from = card.mesh->global_position();
    // Keeps process from putting the card back at its spot while it folds and flies home.
    card.held = true;
    card.mesh->tween()
        ->run(0.25f, Ease::linear,
              [&card, from = card.out](float t) {
                  card.out = from * (1.0f - t);
                  card.look->set("card", card.out);
                  card.look->set("flash", std::sin(PI * t) * 0.5f);
              })
        .run(0.6f, Ease::sine_in, [this, &card, from](float t) {
            card.mesh->set_global_position(arc(from, lid(), 0.08f, t));
            card.look->set("alpha", 1.0f - smoothstep(0.8f, 1.0f, t));
        });
}

Sequence RecordLight::closing() {
    // A card before the eye first gets the time to return and shrink, so that it leaves for the
    // tin from its place in the row.
    if (focused_ >= 0) {
        unfocus(0.2f);
        co_await seconds(0.2);
    }
    for (std::size_t i = 0; i < cards_.size(); ++i) {
        if (i > 0)
            co_await seconds(0.09);
        bring_home(*cards_[i]);
    }
    // The way home takes 0.25 + 0.6 = 0.85 s, so the last card has arrived before the lid shuts
    // and the meshes are freed. Longer moves in bring_home need a longer wait here.
    co_await seconds(0.95);
    set_focus(false, 0.6f);
    co_await finished(pose_lid(0.3f, Ease::sine_in, 1.0f, 0.0f));
    if (tin_)
        tin_->reset_pose();
    flash_ = 0.8f;
    // The meshes are freed through the cards and the cards dropped afterwards. The tweens hold
    // references into them, so this has to stay behind the waits.
    for (const auto& card : cards_)
        card->mesh->free_later();
    cards_.clear();
    closed.emit();
}

// ---- one card before the eye

void RecordLight::set_face(int card, TextureRef picture) {
    if (card < 0 || card >= cards())
        return;
    const MaterialRef& look = cards_[card]->look;
    look->set("has_face", picture ? 1.0f : 0.0f);
    if (!picture)
        return;
    // The size is read before the picture is moved into the material. A height of 0 is taken as 1
    // to keep the division possible.
    look->set("face_aspect", static_cast<float>(picture->width()) /
                                 static_cast<float>(std::max(1, picture->height())));
    look->set("face", std::move(picture));
}

void RecordLight::fade_others(float alpha, float seconds) {
    for (int i = 0; i < cards(); ++i) {
        if (i == focused_)
            continue;
        const MaterialRef look = cards_[i]->look;
        // Starts from the alpha the material has now, so a fade that comes in the middle of
        // another one does not jump.
        const float from = look->parameters().number("alpha", 1.0f);
        tween()->run(seconds, Ease::linear,
                     [look, from, alpha](float t) { look->set("alpha", lerp(from, alpha, t)); });
    }
}

void RecordLight::focus(int number, float distance_m, float size) {
    const Camera* camera = SpaceWorld::of(*this).camera();
    if (number < 0 || number >= cards() || !camera || number == focused_)
        return;
    if (focused_ >= 0)
        unfocus(0.2f);
    focused_ = number;
    Card& card = *cards_[number];
    card.held = true;
    const Vec3 from = card.mesh->global_position();
    // The camera looks along its negative z axis, hence the minus.
    const Vec3 to = camera->global_position() - camera->global_transform().basis.z * distance_m;
    const Vec2 view = camera->view_size();
    // The height of the whole picture at that distance, times the wanted share of it. With 0.32 m,
    // a vertical angle of 60 degrees and size 0.55 this is about 0.203 m; an unscaled card is
    // 0.016 * 3.2 * 2 = 0.1024 m tall, so the scale becomes about 1.98.
    const float tall =
        2.0f * distance_m * std::tan(camera->vertical_fov(view.x / view.y) / 2.0f) * size;
    const float scale = tall / (tuning_.mote_size_m * PAPER * 2.0f);
    fade_others(0.45f, 0.3f);
    focus_move_ = card.mesh->tween();
    focus_move_->run(0.45f, Ease::sine_out, [&card, from, to, scale](float t) {
        card.mesh->set_global_position(arc(from, to, 0.03f, t));
        card.look->set("scale", lerp(1.0f, scale, t));
    });
}

void RecordLight::unfocus(float seconds) {
    if (focused_ < 0)
        return;
    // Otherwise the move towards the eye would go on and set position and scale against the way
    // back.
    if (focus_move_)
        focus_move_->stop();
    Card& card = *cards_[focused_];
    const Vec3 from = card.mesh->global_position();
    const float scale = card.look->parameters().number("scale", 1.0f);
    // Has to come before focused_ is cleared, because fade_others uses it to leave the card in
    // front alone.
    fade_others(1.0f, seconds);
    focused_ = -1;
    // The card stays held until it is back, and only then may process float it. Its scale starts
    // from the present value, as the way forward may have been cut short.
    card.mesh->tween()
        ->run(seconds, Ease::sine_in_out,
              [&card, from, scale](float t) {
                  card.mesh->set_global_position(arc(from, card.spot, 0.03f, t));
                  card.look->set("scale", lerp(scale, 1.0f, t));
              })
        .call([&card] { card.held = false; });
}

// ---- the room around it

void RecordLight::set_focus(bool on, float seconds) {
    // With no dimming wanted focus_k_ stays at 0, which leaves the pane hidden and the fill light
    // untouched as well.
    if (tuning_.view_dim <= 0.0f)
        return;
    if (dim_)
        dim_->stop();
    dim_ = tween();
    dim_->to(seconds, Ease::sine_in_out, &focus_k_, on ? 1.0f : 0.0f);
}

void RecordLight::flash_at(Vec3 point, float size_m) {
    auto look = std::make_shared<Material>("features/record_fx/record_spark",
                                           DrawState{.blend = Blend::ADD});
    auto& spark = make<MeshNode>("Spark");
    spark.set_mesh(make_quad({2.0f * size_m, 2.0f * size_m}, look));
    spark.set_casts_shadow(false);
    spark.set_global_position(point);
    // The spark belongs to no card and keeps no state here: it grows from 0.7 to 1.2 of its size,
    // and frees its node at the end. The night is read once, at the start.
    spark.tween()
        ->run(0.45f, Ease::linear,
              [&spark, look, dim = 1.0f - 0.4f * night()](float t) {
                  look->set("k", std::sin(PI * t) * dim);
                  spark.set_scale(0.7f + 0.5f * t);
              })
        .call([&spark] { spark.free_later(); });
}

void RecordLight::process(double dt) {
    if (!leak_)
        return;
    const auto step = static_cast<float>(dt);
    seconds_ += dt;
    const float dark = night();
    beam_->set_visible(beam_k_ > 0.01f);
    if (beam_->visible())
        beam_look_->set("k", beam_k_ * (1.0f - 0.4f * dark));

    if (room_.pane) {
        room_.pane->set_visible(focus_k_ > 0.01f);
        if (room_.pane->visible())
            room_.pane_look->set_color(
                PANE.with_alpha(tuning_.view_dim * focus_k_ * (1.0f - 0.6f * dark)));
    }
    if (room_.fill && focus_k_ > 0.001f) {
        // The room's own values are remembered once, on the first frame of a focus. Reading them
        // again later would take the brightened light as the base and let it grow from frame to
        // frame. At full focus the energy is 2.2 times the remembered one.
        if (!std::exchange(room_.remembered, true)) {
            room_.fill_energy = room_.fill->energy;
            room_.fill_color = room_.fill->color;
        }
        room_.fill->energy = room_.fill_energy * (1.0f + 1.2f * focus_k_);
        room_.fill->color = lerp(room_.fill_color, WARM, 0.5f * focus_k_);
    } else {
        leaving();
    }

    // A flash of 1 is gone after about 0.45 s, while the steady leak needs 0.4 s to reach its goal
    // of 0.32.
    flash_ = std::max(0.0f, flash_ - 2.2f * step);
    leak_k_ = move_toward(leak_k_, leak_goal_, 0.8f * step);
    // The glow swells and sinks by 12 percent every 3.2 seconds. Only the steady part breathes;
    // the flash is added as it is.
    const float breath = 1.0f + 0.12f * static_cast<float>(std::sin(TAU * seconds_ / 3.2));
    const float leak = leak_k_ * breath * (1.0f - 0.7f * dark) + flash_ * (1.0f - 0.55f * dark);
    leak_->set("k", leak);

    for (const auto& card : cards_) {
        // Floats 4 mm up and down around the spot, shifted by the seed so that the cards do not
        // move in step.
        if (card->out > 0.95f && !card->held)
            card->mesh->set_global_position(
                card->spot +
                UP * (0.004f * static_cast<float>(std::sin(1.6 * seconds_ + card->seed))));
    }
}

// The room's light is as it was, however it ends.
void RecordLight::leaving() {
    // The exchange makes this harmless to repeat: process calls it on each frame without focus,
    // and it writes the light back once after each time it was remembered.
    if (!room_.fill || !std::exchange(room_.remembered, false))
        return;
    room_.fill->energy = room_.fill_energy;
    room_.fill->color = room_.fill_color;
}
