/*
 * Joins the draws of resting things into few groups with buffers of their own, so that many small
 * draws become few. `update` waits for quiet and then does a bit of a `Job` each frame; `gather`
 * does the same in one go, up to a deadline. The things draw themselves until `finish` puts the
 * new groups in place; from then on `gathered` says that a group does it. `drop` takes a thing or
 * a material out again. For a resting eye, `face` lists just the triangles that turn to it.
 */
#include "platform/render/still_batch.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <span>
#include <tuple>
#include <utility>

#include "platform/device/clock.h"
#include "platform/render/eye.h"
#include "platform/render/pieces.h"
#include "platform/render/scene_list.h"

namespace {

constexpr int QUIET_FRAMES = 45;   // gathering waits until the room has settled
constexpr int ENOUGH_WAITING = 8;  // draws that are worth it
constexpr float WIDE_M = 2.0f;     // walls and tables are drawn last: most of them is hidden then
constexpr int POINTS_A_FRAME = 12000;
constexpr float BRIGHTEST = 2.0f;  // a paint that fits a point; surface_main.glsl unfolds it
constexpr std::size_t PIECE = 48;  // triangles; a small part of the picture takes few of them

// `Job::add` writes place and paint into the points, so whatever may still change, or is drawn in
// a way of its own, stays out. Paint is stored as its half, which is why 2 is the brightest that
// fits.
bool can_join(const Draw& draw) {
    const Thing& thing = *draw.thing;
    const GpuMaterial& m = *draw.material;
    return draw.source && !thing.moving && thing.shown && !thing.bent && !thing.visual->overlay() &&
           !m.next && !m.touched && m.source->plain_paint && m.source->instance.empty() &&
           draw.state.blend == Blend::SOLID && draw.state.depth_test &&
           thing.visual->transparency() == 0.0f &&
           std::max({m.paint.r, m.paint.g, m.paint.b}) <= BRIGHTEST;
}

// Where a resting eye sees the points of a surface.
class Screen {
public:
    Screen(const StillBatch::View& eye, const Transform& place)
        : to_eye_(eye.place.inverse() * place), half_(eye.half) {}

    // Gives the point's place on the screen, from -1 to 1 on both axes: with `half_.x` at 0.5, a
    // point 1 m aside and 4 m ahead lies at 1 / (4 * 0.5) = 0.5. A point beside or behind the eye
    // has no such place, so its box takes in the whole screen and nothing is left out by mistake.
    void add(Vec3 point, Box& to) const {
        constexpr float NEAR = 0.01f;  // metres before the eye
        const Vec3 at = to_eye_ * point;
        if (at.z > -NEAR)
            to.add(WHOLE_SCREEN);
        else
            to.add(Vec3{at.x / (-at.z * half_.x), at.y / (-at.z * half_.y), 0.0f});
    }

private:
    Transform to_eye_;
    Vec2 half_;
};

// Only triangles that turn to the eye, or stand edge-on.
bool faces(const Surface& s, const std::uint32_t* corner, Vec3 eye) {
    constexpr float EDGE_ON = 0.01f;  // the GPU counts a little differently
    const Vec3 a = s.positions[corner[0]], to_eye = eye - a;
    const Vec3 normal = cross(s.positions[corner[1]] - a, s.positions[corner[2]] - a);
    // `toward` is the cosine times both lengths. Comparing squares saves the roots: a triangle
    // that turns away still counts while the cosine is no lower than -0.01, about half a degree.
    // One without area gives 0 and is kept.
    const float toward = dot(normal, to_eye);
    return toward >= 0.0f ||
           toward * toward <= EDGE_ON * EDGE_ON * dot(normal, normal) * dot(to_eye, to_eye);
}

// Of a triangle, so that the GPU sees a mirrored thing's front, too.
std::array<std::size_t, 3> corners(const Transform& place) {
    if (place.basis.determinant() < 0.0f)
        return {0, 2, 1};
    return {0, 1, 2};
}

float width(const Draw& draw) {
    return draw.thing->bounds.size().length();
}

bool alike(const Draw& a, const Draw& b) {
    const GpuMaterial &m = *a.material, &n = *b.material;
    // Paint need not agree, because it goes into the points. What the look of the first draw gives
    // for the whole group must be the same. Wide and narrow things stay apart so that the wide can
    // come last.
    return a.program->source == b.program->source && a.state == b.state &&
           a.thing->far == b.thing->far && (a.shadow == nullptr) == (b.shadow == nullptr) &&
           m.textures == n.textures && m.values == n.values &&
           a.thing->visual->layers() == b.thing->visual->layers() &&
           (width(a) < WIDE_M) == (width(b) < WIDE_M);
}

}  // namespace

// Groups in the making, in the order in which they will be drawn. `group` and `part` mark where
// `go_on` stopped, and `vertices` and `indices` belong to the group that is open there.
struct StillBatch::Job {
    struct Part {
        Draw draw;  // as it was when the job began
        // Its thing was dropped meanwhile: `draw.thing` may be gone and must not be read.
        bool left = false;
    };
    std::vector<std::vector<Part>> groups;
    std::vector<bool> far;  // of each group
    std::vector<std::uint32_t> layers;
    std::size_t group = 0, part = 0;
    std::vector<Group> made;
    // Of the last one made.
    std::vector<GpuVertex> vertices;
    std::vector<std::uint32_t> indices;

    void add(const Part& from);
    void upload();
};

StillBatch::StillBatch() = default;
StillBatch::~StillBatch() = default;

// The triangles stay in the buffers, but a member without a thing is passed over. Clearing
// `gathered` gives the thing back to the draws of its own, or nobody would draw it.
void StillBatch::leave(std::vector<Group>& groups, const auto& test) {
    for (Group& group : groups) {
        for (Member& member : group.members) {
            if (member.thing && test(group, member)) {
                member.thing->gathered = false;
                member.thing->seen.changed = true;
                member.thing = nullptr;
            }
        }
    }
}

void StillBatch::drop(Thing& thing) {
    if (thing.moving && !thing.gathered)
        return;  // it never joined
    const auto is_it = [&](const Group&, const Member& member) { return member.thing == &thing; };
    if (thing.gathered) {
        quiet_frames_ = 0;
        leave(groups_, is_it);
    }
    // While a job runs, the old groups are still drawn, so a thing can be in both: gathered there,
    // and made or waiting here.
    if (!job_)
        return;
    leave(job_->made, is_it);
    for (auto& group : job_->groups) {
        for (Job::Part& part : group)
            part.left |= part.draw.thing == &thing;
    }
}

void StillBatch::drop(GpuMaterial& material) {
    if (!std::exchange(material.gathered, false))
        return;  // most that change all the time never joined
    // Whoever wears it is drawn whole by itself from now on, and so is a group that shows its
    // values.
    std::vector<Thing*> wearers;
    for (const Group& group : groups_) {
        for (const Member& member : group.members) {
            if (member.thing && (member.material == &material || group.look->material == &material))
                wearers.push_back(member.thing);
        }
    }
    for (Thing* thing : wearers)
        drop(*thing);
    if (job_ && std::ranges::any_of(job_->groups, [&](const auto& group) {
            return std::ranges::any_of(
                group, [&](const Job::Part& p) { return p.draw.material == &material; });
        }))
        job_.reset();  // rare: begin again later
}

void StillBatch::clear() {
    leave(groups_, [](const Group&, const Member&) { return true; });
    groups_.clear();
    job_.reset();
    quiet_frames_ = 0;
}

void StillBatch::keep_materials() const {
    for (const Group& group : groups_)
        ++group.look->material->users;
    if (job_) {
        for (const auto& group : job_->groups) {
            for (const Job::Part& part : group)
                ++part.draw.material->users;
        }
    }
}

void StillBatch::update(std::vector<Draw>& draws) {
    if (job_) {
        go_on();
        if (job_->group == job_->groups.size())
            finish(draws);
        return;
    }
    // Looks at frames 45, 90, 135 and so on, so the draws aren't all tested in each frame. `drop`
    // sets the count back when a gathered thing leaves, and the wait begins anew.
    if (++quiet_frames_ < QUIET_FRAMES || quiet_frames_ % QUIET_FRAMES != 0)
        return;
    const auto waiting = std::ranges::count_if(
        draws, [](const Draw& d) { return !d.thing->gathered && can_join(d); });
    if (waiting >= ENOUGH_WAITING)
        begin(draws);
}

// Does nothing once a job has been finished; later changes are for `update`. False means that the
// time ran out: the job stays, and the next call or `update` goes on with it.
bool StillBatch::gather(std::vector<Draw>& draws, std::int64_t until_us) {
    if (!job_ && gathered_ > 0)
        return true;
    if (!job_)
        begin(draws);
    if (job_->groups.empty()) {
        job_.reset();
        return true;
    }
    while (job_->group < job_->groups.size()) {
        go_on();
        if (Clock::real_us() >= until_us)
            return false;
    }
    finish(draws);
    return true;
}

void StillBatch::begin(const std::vector<Draw>& draws) {
    job_ = std::make_unique<Job>();
    // A thing joins whole or not at all, so that one flag says who draws it.
    for (const Draw& draw : draws)
        draw.thing->joins = true;
    // One draw that can't join holds back its thing's others. All draws must be asked before the
    // first is sorted in, since those of one thing need not follow each other.
    for (const Draw& draw : draws)
        draw.thing->joins &= can_join(draw);
    for (const Draw& draw : draws) {
        if (!draw.thing->joins)
            continue;
        draw.material->gathered = true;
        auto group = std::ranges::find_if(
            job_->groups, [&](const auto& g) { return alike(g.front().draw, draw); });
        if (group == job_->groups.end())
            group = job_->groups.insert(group, std::vector<Job::Part>());
        group->push_back({draw, false});
    }
    std::ranges::sort(job_->groups, {},
                      [](const auto& group) { return width(group.front().draw); });
    // Noted now, because the first part's thing may be gone by the time `go_on` makes the group.
    for (const auto& group : job_->groups) {
        job_->far.push_back(group.front().draw.thing->far);
        job_->layers.push_back(group.front().draw.thing->visual->layers());
    }
    // From left to right, so that a close view takes one stretch of each group. A band that lies on
    // its box is always drawn after it, or their edges would change with each gathering.
    for (auto& group : job_->groups)
        std::ranges::sort(group, {}, [](const Job::Part& p) {
            return std::tuple(p.draw.thing->bounds.center().x, p.draw.material->number,
                              p.draw.first);
        });
}

void StillBatch::Job::add(const Part& from) {
    const Surface& s = *from.draw.source;
    const Thing& thing = *from.draw.thing;
    const GpuMaterial& m = *from.draw.material;
    const auto first = static_cast<std::uint32_t>(vertices.size());
    const Basis turn = thing.place.basis.inverse().transposed();
    // One number for two properties: from 0.5 down to 0 is gloss 0 to 1, from 0.5 up to 1 is back
    // light 0 to 1. A material with both shows its back light alone.
    const float extra = m.back_light > 0.0f ? 0.5f + 0.5f * m.back_light : 0.5f - 0.5f * m.gloss;
    for (std::size_t i = 0; i < s.positions.size(); ++i) {
        GpuVertex v;
        const Vec3 at = thing.place * s.positions[i];
        std::memcpy(v.position, &at, sizeof v.position);
        v.normal = pack_normal((turn * s.normals[i]).normalized());
        const Vec2 uv = s.uvs.empty() ? Vec2{} : s.uvs[i];
        v.uv[0] = uv.x, v.uv[1] = uv.y;
        const Vec4 paint = s.colors.empty() ? Vec4{1, 1, 1, 1} : s.colors[i];
        v.paint[0] = pack_share(paint.x * m.paint.r / BRIGHTEST);
        v.paint[1] = pack_share(paint.y * m.paint.g / BRIGHTEST);
        v.paint[2] = pack_share(paint.z * m.paint.b / BRIGHTEST);
        v.paint[3] = pack_share(extra);
        vertices.push_back(v);
    }
    const auto place = [&](std::size_t index) {
        Vec3 at;
        std::memcpy(&at, vertices[first + s.indices[index]].position, sizeof at);
        return at;
    };
    Group& to = made.back();
    const MeshRef& mesh = thing.mesh->mesh();
    to.origins.push_back({mesh, mesh->revision(),
                          static_cast<std::size_t>(&s - mesh->surfaces.data()), thing.place,
                          first});
    const std::array order = corners(thing.place);
    std::vector<Triangle> triangles;
    for (std::size_t i = 0; i + 2 < s.indices.size(); i += 3)
        triangles.push_back({i, (place(i) + place(i + 1) + place(i + 2)) / 3.0f});
    each_piece(std::span(triangles), PIECE, [&](std::span<const Triangle> piece) {
        Member member{from.draw.thing,
                      &m,
                      static_cast<int>(indices.size()),
                      static_cast<int>(3 * piece.size()),
                      {},
                      to.origins.size() - 1};
        // `triangles` keeps step with the indices, three for each entry: a piece whose indices
        // begin at 144 has its triangles from entry 48 on. `find_facing` counts on that to get
        // from a member back to its surface.
        for (const Triangle& triangle : piece) {
            to.triangles.push_back(static_cast<std::uint32_t>(triangle.first));
            for (const std::size_t corner : order) {
                indices.push_back(first + s.indices[triangle.first + corner]);
                member.bounds.add(place(triangle.first + corner));
            }
        }
        to.members.push_back(member);
    });
}

void StillBatch::Job::upload() {
    Group& last = made.back();
    last.array = GlVertexArray::make();
    last.vertices = GlBuffer::make();
    glBindVertexArray(last.array);
    glBindBuffer(GL_ARRAY_BUFFER, last.vertices);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(vertices.size() * sizeof(GpuVertex)),
                 vertices.data(), GL_STATIC_DRAW);
    describe_vertices();
    // Still under the bound array, which remembers its index buffer; unbinding it earlier would
    // lose that.
    last.look->index_type = fill_indices(last.indices, indices, vertices.size(), false);
    last.look->array = last.array;
    glBindVertexArray(0);
    vertices.clear();
    indices.clear();
}

void StillBatch::go_on() {
    Job& job = *job_;
    std::size_t added = 0;
    // The limit is checked between parts, not within one, so a frame can go over it: after 11,000
    // points, a part of 5,000 is still added whole.
    while (job.group < job.groups.size() && added < POINTS_A_FRAME) {
        auto& parts = job.groups[job.group];
        if (job.part == 0) {
            const Draw& first = parts.front().draw;
            job.made.push_back({.look = std::make_unique<Draw>(first),
                                .far = job.far[job.group],
                                .layers = job.layers[job.group],
                                .members = {}});
            job.made.back().look->thing = nullptr;
        }
        const std::size_t before = job.vertices.size();
        if (!parts[job.part].left)
            job.add(parts[job.part]);
        added += job.vertices.size() - before;
        if (++job.part == parts.size()) {
            job.upload();
            ++job.group, job.part = 0;
        }
    }
}

void StillBatch::finish(std::vector<Draw>& draws) {
    ++gathered_;
    groups_ = std::move(job_->made);
    job_.reset();
    // The new groups replace the old ones altogether, so all flags are taken away first: a thing
    // that was in an old group and in no new one has to draw itself again.
    for (const Draw& draw : draws)
        draw.thing->gathered = false;
    for (const Group& group : groups_) {
        for (const Member& member : group.members) {
            if (member.thing)
                member.thing->gathered = true;
        }
    }
}

void StillBatch::face(const std::optional<View>& eye, const InView& in_view) {
    constexpr int RESTS = 3;  // frames after which it is worth it
    if (eye_ != eye) {
        eye_ = eye;
        eye_frames_ = 0;
        for (Group& group : groups_)
            group.facing.known = false;
    }
    // The first call with a new eye counts as one, so the sorting starts at the third. Then one
    // group is done per call, which spreads the work over frames.
    if (!eye || ++eye_frames_ < RESTS)
        return;
    for (Group& group : groups_) {
        if (!group.facing.known && group.look->state.faces != Faces::BACK)
            return find_facing(group, *eye, in_view);
    }
}

void StillBatch::find_facing(Group& group, const View& eye, const InView& in_view) {
    constexpr std::size_t BUNCH = 3 * 4;  // indices
    Group::Facing& facing = group.facing;
    facing.indices.clear();
    facing.bunches.clear();
    const bool both = group.look->state.faces == Faces::BOTH;
    for (Member& member : group.members) {
        member.seen = {};
        member.first_bunch = facing.bunches.size();
        member.bunches = 0;
        if (!member.thing || !in_view(*member.thing, member.bounds))
            continue;
        const Origin& from = group.origins[member.origin];
        const auto mesh = from.mesh.lock();
        // `known` stays false, so `draw_solid` goes on testing whole pieces.
        if (!mesh || mesh->revision() != from.revision || from.surface >= mesh->surfaces.size())
            return;  // it is about to leave
        const Surface& s = mesh->surfaces[from.surface];
        const Screen screen(eye, from.place);
        const Vec3 eye_there = from.place.inverse() * eye.place.origin;
        const std::array order = corners(from.place);
        for (const std::uint32_t triangle :
             std::span(group.triangles)
                 .subspan(static_cast<std::size_t>(member.first) / 3,
                          static_cast<std::size_t>(member.count) / 3)) {
            const std::uint32_t* corner = &s.indices[triangle];
            if (!both && !faces(s, corner, eye_there))
                continue;
            // A member begins a bunch of its own, and a full one holds 4 triangles: 10 that face
            // the eye make bunches of 4, 4 and 2. Each has its own box on the screen, so a small
            // part of the picture draws few.
            if (member.bunches == 0 ||
                facing.indices.size() - facing.bunches.back().first >= BUNCH) {
                facing.bunches.push_back(
                    {.first = static_cast<std::uint32_t>(facing.indices.size())});
                ++member.bunches;
            }
            Group::Bunch& bunch = facing.bunches.back();
            for (const std::size_t i : order) {
                facing.indices.push_back(from.first_point + corner[i]);
                screen.add(s.positions[corner[i]], bunch.seen);
            }
            bunch.end = static_cast<std::uint32_t>(facing.indices.size());
            member.seen.add(bunch.seen);
        }
    }
    facing.known = true;
}
