/*
 * Shows a book that opens, shuts, lies or stands, and bends its turning page as a mesh built anew
 * for each curl. Opening, shutting and curling share one tween, turning_, and begin() stops the
 * running move before the next. take_leaf() measures the authored page once; after that
 * page_curl() sets curl_, and build_leaf() has bent() work out the paper's shape for the sheet,
 * its ink and its corners. The angle between the covers, spread_, also limits how far the leaf
 * turns, so a new spread rebuilds it.
 */
#include "features/room_set/open_book.h"

#include <algorithm>
#include <cmath>

#include "features/room_set/paper_light.h"
#include "platform/base/numbers.h"
#include "platform/space/decal.h"
#include "platform/space/model_node.h"

namespace {

constexpr const char* MODEL = "assets/generated/room_set/open_book_01";
constexpr float SPINE_Y = 0.0025f;
constexpr Vec3 SEAT{0.0f, 0.021f, 0.04f};
constexpr float READ_FROM_M = 0.26f;    // before a standing book
constexpr int ACROSS = 28, ALONG = 14;  // cells of the paper
constexpr float INK_LIFT = 0.0005f;

Vec3 level(Vec3 way) {
    way = way.flat();
    // A direction that is almost straight up or down has no level part to normalize, so -z stands
    // in.
    return way.length() < 0.01f ? Vec3{0.0f, 0.0f, -1.0f} : way.normalized();
}

MaterialRef both_faces(const MaterialRef& material) {
    // A copy, because the change of faces would otherwise reach whatever else uses the material.
    MaterialRef copy = material ? material->copy() : Material::plain(WHITE);
    copy->state.faces = Faces::BOTH;
    return copy;
}

void add_cell(Surface& surface, std::uint32_t row, std::uint32_t next_row, std::uint32_t column) {
    const std::uint32_t a = row + column, b = a + 1, c = next_row + column, d = c + 1;
    // Two triangles for one cell; row and next_row are the indices at which the two rows of points
    // begin.
    surface.indices.insert(surface.indices.end(), {a, c, b, b, c, d});
}

}  // namespace

void OpenBook::entered() {
    join_group(GROUP);
    // The model is built on the first entry; a later one just joins the group again.
    if (model_)
        return;
    auto model = make_model(std::string(MODEL));
    model->set_name("Model");
    model_ = &add(std::move(model));
    right_half_ = anchor("RightHalf");
    if (right_half_)
        right_base_ = right_half_->position();
    // take_leaf() builds the first sheet, and its bend needs the spread.
    spread_ = PI;
    take_leaf();
    // It comes and goes while the crow stands still, and what lay on its pages would stay behind.
    keep_bare(*this);
    // Comes after take_leaf(), because it exchanges paper_mat and ink_mat, which build_leaf()
    // hands to the sheet at every rebuild.
    PaperLight::dress(*this);
}

SpaceNode* OpenBook::anchor(std::string_view name) const {
    return model_ ? model_->find_below<SpaceNode>(name) : nullptr;
}

std::shared_ptr<Tween> OpenBook::begin() {
    if (turning_)
        turning_->stop();
    turning_ = tween();
    return turning_;
}

// Coming and going.

void OpenBook::appear(Vec3 point, Vec3 facing) {
    // Clears an earlier stand and stops the running move before the book gets its new place.
    lay_flat();
    set_global_transform(Transform::looking_at(point, point + level(facing)));
    set_visible(true);
    open_amount_ = 0.0f;
    turn_half(PI);
    set_scale(0.01f);
    // The steps of the tween follow one another: the book grows while shut, then opens, then
    // reports. open_amount_ becomes 1 as the opening starts, and from then on a page can be
    // grabbed.
    begin()->run(0.45f, Ease::back_out, [this](float t) { set_scale(lerp(0.01f, 1.0f, t)); });
    turning_->run(0.35f, Ease::sine_in_out, [this](float t) {
        open_amount_ = 1.0f;
        turn_half(PI * (1.0f - t));
    });
    turning_->wait(0.01f).call([this] { appeared.emit(); });
}

void OpenBook::vanish() {
    // Shutting starts from the present angle, so a book that is half open doesn't jump.
    const float from = angle_;
    begin()->run(0.3f, Ease::sine_in_out, [this, from](float t) { turn_half(lerp(from, PI, t)); });
    // back_in first swings below 0, so the book swells a little before it shrinks. The lower bound
    // keeps its scale from reaching zero.
    turning_->run(0.3f, Ease::back_in,
                  [this](float t) { set_scale(std::max(lerp(1.0f, 0.01f, t), 0.01f)); });
    turning_->call([this] {
        open_amount_ = 0.0f;
        set_visible(false);
        set_scale(1.0f);
        vanished.emit();
    });
}

// How it stands.

// The right half turns over the spine; nearly shut, the hinge rises by the pages' thickness.
void OpenBook::turn_half(float angle) {
    angle_ = angle;
    if (!right_half_)
        return;
    // Up to 0.72 of a half turn, about 130 degrees, the hinge stays at SPINE_Y; at 180 degrees it
    // has risen to the half's own height.
    const Vec3 hinge{0.0f, lerp(SPINE_Y, right_base_.y, smoothstep(0.72f * PI, PI, angle)), 0.0f};
    const Quat turned = Quat::axis_angle({0.0f, 0.0f, 1.0f}, angle);
    // Turns the half about the hinge instead of its own origin, by turning the offset between the
    // two.
    right_half_->set_transform({turned, hinge + turned * (right_base_ - hinge)});
}

void OpenBook::set_open(float amount, float seconds) {
    // Holds the target from the start, not the state of the move: page_grab() and page_drop() go
    // by it at once.
    open_amount_ = std::clamp(amount, 0.0f, 1.0f);
    // Undoes what set_spread() left, the narrower spread and the tilt of the model.
    spread_ = PI;
    if (model_)
        model_->set_rotation({});
    // A page still in the air would stick out of a closing book.
    if (open_amount_ < 0.5f)
        page_curl(0.0f);
    // 1 gives an angle of 0, 0.25 gives 135 degrees, and 0 gives half a turn, which is shut.
    const float from = angle_, to = (1.0f - open_amount_) * PI;
    if (seconds <= 0.0f) {
        // Started for its stop alone: a move still running would overwrite the angle.
        begin();
        turn_half(to);
    } else {
        begin()->run(seconds, Ease::sine_in_out,
                     [this, from, to](float t) { turn_half(lerp(from, to, t)); });
    }
}

void OpenBook::set_spread(float degrees) {
    spread_ = radians(std::clamp(degrees, 30.0f, 180.0f));
    open_amount_ = 1.0f;
    turn_half(PI - spread_);
    // Tilts the whole model back by half of what the right half turned, so both covers lean alike.
    // At 110 degrees the right half turns 70 and the model -35, which leaves each cover 35 degrees
    // from level.
    if (model_)
        model_->set_rotation({0.0f, 0.0f, (spread_ - PI) / 2.0f});
    build_leaf();
}

void OpenBook::stand_on(Vec3 foot, Vec3 toward_reader, float spread_deg) {
    set_spread(spread_deg);
    const Vec3 face = level(toward_reader);
    // The pages' up side faces the reader and the book's -z points upward.
    Transform place{{cross(face, -UP), face, -UP}, {}};
    // Placed twice. With the origin at zero the spine's global position is its offset in the
    // turned book, and taking that from the foot gives the origin that puts the spine on it. The
    // spread is set earlier because its tilt moves the spine.
    set_global_transform(place);
    if (const SpaceNode* spine = anchor("SpineFoot"))
        place.origin = foot - spine->global_position();
    else
        place.origin = foot;
    set_global_transform(place);
    standing_ = true;
    stand_at_ = foot;
    stand_face_ = face;
}

void OpenBook::lay_flat() {
    standing_ = false;
    // Keeps the position and drops the turn from standing.
    set_transform(Transform::at(position()));
    set_open(1.0f, 0.0f);
}

Vec3 OpenBook::read_point() const {
    if (standing_)
        return stand_at_ + stand_face_ * READ_FROM_M;
    const SpaceNode* from = anchor("ReadFrom");
    return from ? from->global_position() : global_position();
}

Vec3 OpenBook::seat_point() const {
    return standing_ ? read_point() : to_global(SEAT);
}

Vec3 OpenBook::seat_facing() const {
    return standing_ ? -stand_face_ : -global_transform().basis.z.normalized();
}

Vec3 OpenBook::leaf_corner(bool low) const {
    const SpaceNode* corner = corners_[low ? 0 : 1];
    return corner ? corner->global_position() : global_position();
}

// Turning a page.

void OpenBook::curl_to(float progress, float seconds) {
    const float from = curl_;
    begin()->run(seconds, Ease::sine_in_out,
                 [this, from, progress](float t) { page_curl(lerp(from, progress, t)); });
}

void OpenBook::page_grab() {
    if (open_amount_ > 0.5f)
        curl_to(0.12f, 0.3f);
}

void OpenBook::page_drop() {
    if (open_amount_ < 0.5f)
        return;
    // The less is left to turn, the shorter it takes: from 0.12 it is 0.75 * 0.88 + 0.15 = 0.81
    // seconds, from nearly 1 about 0.15.
    curl_to(1.0f, 0.75f * (1.0f - curl_) + 0.15f);
    // Added to the tween that curl_to() has just begun. Once the leaf lies on the left it goes
    // back to the right as the next page, before page_turned is heard.
    turning_->call([this] {
        page_curl(0.0f);
        page_turned.emit();
    });
}

void OpenBook::turn_page() {
    page_grab();
    // The drop comes before the 0.3 seconds of the grab are over. It takes the tween over and goes
    // on from the curl reached so far.
    after(0.25, [this] { page_drop(); });
}

void OpenBook::page_curl(float progress) {
    curl_ = std::clamp(progress, 0.0f, 1.0f);
    build_leaf();
}

// The authored leaf tells how large the page is and where its lines stand; the sheet that is seen
// is rolled anew from them.
void OpenBook::take_leaf() {
    leaf_ = anchor("TurnPage");
    corners_[0] = anchor("LeafCornerLow");
    corners_[1] = anchor("LeafCornerHigh");
    auto* flat = leaf_ ? leaf_->find_below<MeshNode>("Leaf*") : nullptr;
    // Without an authored page there is no sheet, and build_leaf() does nothing.
    if (!flat || !flat->mesh())
        return;
    const Box page = flat->transform() * flat->local_bounds();
    x0_ = std::max(page.min.x, 0.0f);
    x1_ = page.max.x;
    y0_ = page.center().y;
    z0_ = page.min.z;
    z1_ = page.max.z;
    paper_mat = both_faces(flat->active_material(0));
    for (Node* node : leaf_->find_all_below("Leaf*")) {
        auto* mesh = as<MeshNode>(node);
        if (!mesh)
            continue;
        // Hides the flat page as well as its lines; the sheet takes the place of both.
        mesh->set_visible(false);
        if (!mesh->name().starts_with("LeafLine"))
            continue;
        const Box line = mesh->transform() * mesh->local_bounds();
        // The ends are measured from the page's inner edge, so that add_ink() can turn them into
        // shares of its width.
        lines_.push_back(
            {line.center().z, line.size().z / 2.0f, line.min.x - x0_, line.max.x - x0_});
        ink_mat = mesh->active_material(0);
    }
    // Read before build_leaf(), which moves the corners. Without a low corner, z1_ counts as the
    // bottom.
    bottom_is_z1_ = !corners_[0] || corners_[0]->position().z > (z0_ + z1_) / 2.0f;
    sheet_ = &leaf_->make<MeshNode>("Sheet");
    sheet_->set_mesh(std::make_shared<Mesh>());
    sheet_->mesh()->rebuilt_often = true;
    build_leaf();
}

float OpenBook::low_at(float z) const {
    const float share = unlerp(z0_, z1_, z);
    return bottom_is_z1_ ? 1.0f - share : share;
}

// One line across the page. The outer corner lifts first, then the whole leaf rolls over.
OpenBook::Curve OpenBook::bent(float low) const {
    const float c = curl_, width = x1_ - x0_;
    // The turn at the spine waits until a curl of 0.1 and is complete at 0.9; at 0.5 it is half
    // the spread.
    const float hinge = spread_ * smoothstep(0.0f, 1.0f, (c - 0.1f) / 0.8f);
    const float lead = 1.45f * std::pow(std::sin(PI * std::clamp(c / 0.78f, 0.0f, 1.0f)), 0.7f) -
                       0.22f * std::sin(PI * std::clamp((c - 0.8f) / 0.2f, 0.0f, 1.0f));
    // At a curl of 0.12 reach is 0.588. At the outer edge, diagonal is then 1 where low is 1 but
    // about 0.40 where low is 0, and as it is squared, the one corner rises well ahead of the
    // other. rolls goes from 0 to 1 between 0.08 and 0.38 and blends this into a bend along the
    // whole edge.
    const float reach = std::clamp(0.3f + 2.4f * c, 0.0f, 1.0f);
    const float rolls = std::clamp((c - 0.08f) / 0.3f, 0.0f, 1.0f);
    const auto angle_at = [&](float u) {
        const float diagonal = std::clamp(
            (0.65f * u + 0.35f * low - (1.0f - reach)) / std::max(reach, 0.05f), 0.0f, 1.0f);
        const float roll = (0.68f + 0.32f * low) * u * u;
        // The upper bound keeps the paper from turning more than 0.02 radians past the left page.
        return std::clamp(hinge + lead * lerp(1.6f * diagonal * diagonal, roll, rolls), -0.3f,
                          spread_ + 0.02f);
    };
    Curve curve;
    Vec2 at{x0_, y0_};
    const float step = 1.0f / static_cast<float>(curve.size() - 1);
    for (std::size_t i = 0; i < curve.size(); ++i) {
        const float u = static_cast<float>(i) * step;
        const float angle = angle_at(u);
        // A resting page bulges by up to 4.8 mm in its middle and not at its edges; the bulge is
        // gone at a curl of 0.15.
        const float hump = 0.0048f * std::sin(PI * u) * (1.0f - std::clamp(c / 0.15f, 0.0f, 1.0f));
        curve[i] = {at + Vec2{-std::sin(angle), std::cos(angle)} * hump, angle};
        // Each step has the same length and takes the angle at its own middle, so the paper bends
        // without stretching.
        const float middle = angle_at(u + step / 2.0f);
        at += Vec2{std::cos(middle), std::sin(middle)} * (step * width);
    }
    return curve;
}

namespace {

struct Spot {
    Vec2 at, normal;
};
template <typename Curve>
Spot spot_on(const Curve& curve, float u) {
    // A column seldom falls on a point of the curve: of 28 columns the first lies at 1.71 of 48
    // steps, so it is blended from points 1 and 2.
    const float place = std::clamp(u, 0.0f, 1.0f) * static_cast<float>(curve.size() - 1);
    const auto a = static_cast<std::size_t>(place);
    const std::size_t b = std::min(a + 1, curve.size() - 1);
    const float t = place - static_cast<float>(a), angle = lerp(curve[a].angle, curve[b].angle, t);
    return {lerp(curve[a].at, curve[b].at, t), {-std::sin(angle), std::cos(angle)}};
}

}  // namespace

void OpenBook::add_paper(Mesh& mesh) const {
    Surface paper;
    for (int row = 0; row <= ALONG; ++row) {
        const float z = lerp(z0_, z1_, static_cast<float>(row) / ALONG);
        // Each row has its own curve, since the bend changes from the low edge to the other.
        const Curve curve = bent(low_at(z));
        for (int column = 0; column <= ACROSS; ++column) {
            const float u = static_cast<float>(column) / ACROSS;
            const Spot spot = spot_on(curve, u);
            paper.positions.push_back({spot.at.x, spot.at.y, z});
            paper.normals.push_back({spot.normal.x, spot.normal.y, 0.0f});
            paper.uvs.push_back({u, static_cast<float>(row) / ALONG});
        }
    }
    constexpr std::uint32_t ROW = ACROSS + 1;
    for (std::uint32_t row = 0; row < ALONG; ++row)
        for (std::uint32_t column = 0; column < ACROSS; ++column)
            add_cell(paper, row * ROW, (row + 1) * ROW, column);
    paper.material = paper_mat;
    paper.material_name = "LeafPaper";
    mesh.surfaces.push_back(std::move(paper));
}

// Written on both sides.
void OpenBook::add_ink(Mesh& mesh) const {
    constexpr int CELLS = 10;
    Surface ink;
    for (const Line& line : lines_)
        for (const float side : {1.0f, -1.0f}) {
            // All lines share one surface, so the indices of a strip start after the points
            // already there.
            const auto first = static_cast<std::uint32_t>(ink.positions.size());
            // For the back the two edges swap places, which reverses the triangles and makes them
            // face the other way.
            for (const float edge : {-side, side}) {
                const float z = line.z + edge * line.half_width;
                const Curve curve = bent(low_at(z));
                for (int i = 0; i <= CELLS; ++i) {
                    const float s = lerp(line.from, line.to, static_cast<float>(i) / CELLS);
                    const Spot spot = spot_on(curve, s / (x1_ - x0_));
                    // Half a millimetre off the paper on its own side, so that ink and page don't
                    // lie in the same plane.
                    const Vec2 at = spot.at + spot.normal * (INK_LIFT * side);
                    ink.positions.push_back({at.x, at.y, z});
                    ink.normals.push_back(Vec3{spot.normal.x, spot.normal.y, 0.0f} * side);
                    ink.uvs.push_back({});
                }
            }
            for (std::uint32_t i = 0; i < CELLS; ++i)
                add_cell(ink, first, first + CELLS + 1, i);
        }
    if (ink.positions.empty())
        return;
    ink.material = ink_mat;
    ink.material_name = "BookInk";
    mesh.surfaces.push_back(std::move(ink));
}

void OpenBook::build_leaf() {
    if (!sheet_)
        return;
    Mesh& mesh = *sheet_->mesh();
    mesh.surfaces.clear();
    add_paper(mesh);
    add_ink(mesh);
    mesh.changed();
    // The corner nodes follow the outer edge of the bent sheet, which keeps leaf_corner() on the
    // page while it turns.
    for (const bool low : {true, false})
        if (SpaceNode* corner = corners_[low ? 0 : 1]) {
            const Vec2 at = bent(low ? 0.0f : 1.0f).back().at;
            corner->set_position({at.x, at.y, low == bottom_is_z1_ ? z1_ : z0_});
        }
}
