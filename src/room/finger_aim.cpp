/*
 * Works out which thing a tap means from what is seen around the point, not just under it.
 * aimed_at samples a square of the picture, traces each visual up to its entry and hands it to
 * Surroundings, which keeps a count, the nearest sample and the outline for each thing. meant then
 * weighs the thing in the middle against its neighbours, and only if it names none does a pick of
 * the boxes decide. end_at has to come before the first see, because samples beyond the picture
 * are dropped there.
 */
#include "room/finger_aim.h"

#include <algorithm>
#include <cmath>

#include "platform/space/draw_words.h"
#include "platform/space/glimpse.h"
#include "platform/space/space_world.h"
#include "ui/tokens.h"

namespace {

using Entry = Inspection::Entry;

constexpr float OUTSIDE_Z = -1.35f;  // beyond the window

}  // namespace

const Entry* owner_of(const std::deque<Entry>& things, const Visual& visual) {
    // The nearest ancestor with an entry wins. The window gives null, so its glass counts as
    // nobody's in hides_things.
    for (const Node* node = &visual; node; node = node->parent()) {
        for (const Entry& entry : things)
            if (entry.node.get() == node)
                return entry.target.kind == InspectionTarget::Kind::WINDOW ? nullptr : &entry;
    }
    return nullptr;
}

bool hides_things(const std::deque<Entry>& things, const Visual& visual, const Material* material) {
    if (visual.global_bounds().max.z < OUTSIDE_Z)
        return false;  // the meadow has many leaves, and hides nothing in here
    const DrawState state = material ? drawn_state(*material) : DrawState{};
    if (state.blend == Blend::SOLID || state.blend == Blend::CUT_OUT)
        return state.depth_test;
    // Glass belongs to what is made of it; light and mist belong to nobody.
    return state.blend == Blend::ALPHA && !state.unshaded && !state.sheer &&
           owner_of(things, visual) != nullptr;
}

void Surroundings::end_at(const Rect& picture) {
    const Vec2 from = picture.position, to = picture.end();
    // Rounds inwards to whole samples: a picture edge 7.5 samples to the left makes left_ -7.
    left_ = std::max(-reach_, static_cast<int>(std::ceil(from.x)));
    top_ = std::max(-reach_, static_cast<int>(std::ceil(from.y)));
    right_ = std::min(reach_, static_cast<int>(std::floor(to.x)));
    bottom_ = std::min(reach_, static_cast<int>(std::floor(to.y)));
}

void Surroundings::see(const Entry& entry, int right, int down) {
    if (right < left_ || right > right_ || down < top_ || down > bottom_)
        return;
    const int distance = right * right + down * down;
    const auto known = std::ranges::find(seen_, &entry, &Seen::entry);
    if (known == seen_.end()) {
        seen_.push_back({&entry, 1, distance, right, down, right, right, down, down});
        return;
    }
    ++known->samples;
    if (distance < known->nearest)
        known->nearest = distance, known->right = right, known->down = down;
    known->left_most = std::min(known->left_most, right);
    known->right_most = std::max(known->right_most, right);
    known->top = std::min(known->top, down);
    known->bottom = std::max(known->bottom, down);
}

bool Surroundings::shows(std::string_view target_id) const {
    // With the defaults a sample is 44 / 2 / 6 = 3.67 pt and the margin 3.27 samples, so a thing
    // needs at least 11 samples.
    const float needed = tuning_.margin_pt / sample_pt();
    return std::ranges::any_of(seen_, [&](const Seen& seen) {
        return seen.entry->target.target_id == target_id &&
               static_cast<float>(seen.samples) > needed * needed;
    });
}

Vec2 Surroundings::size(const Seen& seen) const {
    const auto length = [](int from, int to, int first, int last) {
        // What touches the edge may go on beyond it, so its length counts as endless and it lacks
        // nothing. From -2 to 3 is 6 samples.
        return from == first || to == last ? HUGE_VALF : static_cast<float>(to - from + 1);
    };
    return {length(seen.left_most, seen.right_most, left_, right_),
            length(seen.top, seen.bottom, top_, bottom_)};
}

const Entry* Surroundings::meant() const {
    // What it lacks to a fingertip on each of both sides, half of its width and of its height.
    const auto lacks = [&](const Seen& seen) {
        // A thing 20 pt wide lacks (44 - 20) / 2 = 12 pt on each side; a large one comes out
        // negative and is raised to 0.
        return max((Vec2{1.0f, 1.0f} * tuning_.fingertip_pt - size(seen) * sample_pt()) / 2.0f,
                   Vec2{});
    };
    const auto under = std::ranges::find(seen_, 0, &Seen::nearest);
    const Vec2 needed = under == seen_.end() ? Vec2{} : lacks(*under);

    const Entry* best = under == seen_.end() ? nullptr : under->entry;
    // With something under the finger a neighbour needs a real surplus to win; over nothing, even
    // a negative one will do.
    float most = under == seen_.end() ? -HUGE_VALF : 0.0f;
    for (const Seen& beside : seen_) {
        // Also keeps the division by `distance` below off zero.
        if (beside.nearest == 0)
            continue;
        const Vec2 away = Vec2{static_cast<float>(std::abs(beside.right)),
                               static_cast<float>(std::abs(beside.down))} *
                          sample_pt();
        const float distance = away.length();
        // Neighbours share the border between them: the smaller one moves it.
        float moved = dot(away / distance, lacks(beside) - needed);
        // The crow gets its margin only where the thing under the finger lacks nothing, or where
        // there is none.
        if (beside.entry->target.kind == InspectionTarget::Kind::CROW && needed == Vec2{})
            moved = std::max(moved, tuning_.crow_margin_pt);
        // A neighbour that lacks 12 pt, met 10 pt to the side of something large, is reached with
        // 2 pt to spare; the largest surplus wins. Over nothing, the plain margin is enough.
        const bool reached =
            distance < moved || (under == seen_.end() && distance <= tuning_.margin_pt);
        if (reached && moved - distance > most)
            most = moved - distance, best = beside.entry;
    }
    return best;
}

std::string aimed_at(const SpaceWorld& space, const std::deque<Entry>& things, Vec2 point,
                     const FingerAimTuning& tuning) {
    const Camera& camera = *space.camera();
    Surroundings around(tuning);
    const auto hides = [&](const Visual& visual, const Material* material) {
        return hides_things(things, visual, material);
    };
    const float fingertip = Tokens::scale(camera) * tuning.fingertip_pt;
    const Glimpse seen(space, point, fingertip / 2.0f * Surroundings::REACH, around.reach(), hides);
    const float step = fingertip / 2.0f / static_cast<float>(tuning.samples);
    around.end_at({point / -step, camera.view_size() / step});

    const Visual* last = nullptr;
    const Entry* last_owner = nullptr;
    int index = 0;
    const int side = 2 * around.reach() + 1;
    seen.each([&](const Glimpse::Sample& sample, Vec2) {
        const int right = index % side - around.reach(), down = index / side - around.reach();
        // Counted for empty samples too, since the place in the grid follows from it: with 37 to a
        // side, index 684 is the middle.
        ++index;
        // The owner is looked up again only when the visual changes, which spares a walk up the
        // tree for each sample.
        if (sample.visual && sample.visual != last)
            last_owner = owner_of(things, *(last = sample.visual));
        if (sample.visual && last_owner)
            around.see(*last_owner, right, down);
    });
    if (const Entry* entry = around.meant())
        return entry->target.target_id;

    // Between its leaves or spokes a thing is still meant, unless it has all but left the picture.
    const PickHit hit = space.pick(camera.ray(point));
    // A box hit 5 m away behind a surface seen at 3 m is hidden, so nothing is meant.
    if (!hit || camera.to_local(hit.point).z < -seen.middle().depth)
        return {};
    const std::string id = hit.box->meta("target_id", std::string());
    const bool there = camera.in_view(hit.box->global_position()) || around.shows(id);
    return there ? id : std::string();
}
