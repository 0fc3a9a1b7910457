/*
 * Shows small pictures in a cloud above the crow's head. think() sets the pictures and the time,
 * process() advances the age and, once time is up or hide_now() was called, the closing, and the
 * page's draw callback passes both to draw_at(). That function derives the whole picture from
 * these two clocks and the head's place on the screen, and keeps no state of its own. An age or
 * closing time of -1 means that this clock isn't running.
 */
#include "features/crow_anim/crow_thought_bubble.h"

#include <algorithm>
#include <cmath>

#include "features/crow_anim/crow_animator.h"
#include "features/crow_anim/thought_icons.h"
#include "platform/base/numbers.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/figure/skeleton.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"

namespace {

constexpr int LAYER = 9;
constexpr float GOING_S = 1.1f;
constexpr float SHRINK_S = 0.2f;
constexpr float PACE = 0.5f;    // the drawing's clock runs at half the real time
// In real time the first picture's turn begins after 0.6 s and each turn lasts 3 s.
constexpr float FIRST = 0.3f;   // of that clock, from here on in seconds of it
constexpr float EACH = 1.5f;    // one picture
constexpr float SQUASH = 0.3f;  // the cloud swallows the next one
constexpr Vec2 OUT_OF_VIEW{-999.0f, -999.0f};
const Color SHADOW{0.35f, 0.28f, 0.22f};
constexpr float SHADOW_ALPHA = 0.16f;
constexpr Vec2 LOBES[] = {{-0.58f, 0.12f}, {-0.32f, -0.42f}, {0.2f, -0.52f}, {0.62f, -0.12f},
                          {0.5f, 0.38f},   {0.0f, 0.48f},    {-0.46f, 0.44f}};

float share(float from, float to, float t) {
    return std::clamp(unlerp(from, to, t), 0.0f, 1.0f);
}

// From 0 to 1, shooting over a little.
float pop(float t, float from, float to) {
    if (t <= from)
        return 0.0f;
    const float k = share(from, to, t) - 1.0f;
    // With k running from -1 to 0 this starts at 0 and ends at 1, with a peak of about 1.05 some
    // two thirds of the way.
    return 1.0f + 2.2f * k * k * k + 1.2f * k * k;
}

struct Puff {
    Vec2 at;
    float radius;
};

// Seen through as one picture, or the puffs would show through each other.
void draw_puffs(Canvas& canvas, const std::vector<Puff>& puffs, float drop, float opacity) {
    canvas.open_group();
    for (const Puff& puff : puffs)
        canvas.circle(puff.at + Vec2{0.0f, drop}, puff.radius, SHADOW);
    canvas.close_group(SHADOW_ALPHA * opacity);
    // Opaque white puffs merge by themselves, so the group is needed only while the cloud fades.
    if (opacity < 1.0f)
        canvas.open_group();
    for (const Puff& puff : puffs)
        canvas.circle(puff.at, puff.radius, WHITE);
    if (opacity < 1.0f)
        canvas.close_group(opacity);
}

}  // namespace

void CrowThoughtBubble::setup(CrowAnimator& animator) {
    animator_ = &animator;
    auto& page =
        make<CanvasLayer>("Layer", LAYER, CanvasLayer::Unit::POINTS).make<Control>("Cloud");
    page_ = &page;
    page.fill_parent();
    // The page covers the whole screen and would otherwise catch the pointer.
    page.set_pointer_mode(PointerMode::IGNORE);
    page.on_draw = [this, &page](Canvas& canvas) {
        if (open() && shown_ > 0.0f)
            draw_at(canvas, page.to_local(head_screen()), icons_, age_s_, closing_s_, page.size().y,
                    size_scale * shown_);
    };
    defer([this] { measure_head(); });
}

// With the hat that it wears.
void CrowThoughtBubble::measure_head() {
    const Skeleton* skeleton = animator_ ? animator_->skeleton_node() : nullptr;
    head_ = skeleton ? skeleton->rig().find("head") : -1;
    if (head_ < 0)
        return;
    const float head = skeleton->bone_in_world(head_).origin.y;
    float top = head;
    // Takes the highest visible thing below the crow's node in the pose of this moment, so a
    // raised wing would count as well as a hat.
    animator_->parent()->visit([&](Node& node) {
        if (const auto* visual = as<Visual>(&node); visual && visual->visible_in_tree())
            top = std::max(top, visual->global_bounds().max.y);
    });
    head_top_m = std::max(0.02f, top - head);
}

void CrowThoughtBubble::think(const std::vector<std::string>& icons, float seconds) {
    std::vector<std::string> known;
    std::ranges::copy_if(icons, std::back_inserter(known), thought_icons::known);
    // If none of the pictures is known, the present thought simply goes on.
    if (known.empty())
        return;
    icons_ = std::move(known);
    left_s_ = seconds;
    // A cloud that is already open keeps its age, so new pictures appear in it without its popping
    // up again. A closing one starts from the beginning.
    if (!open() || closing())
        age_s_ = 0.0f;
    closing_s_ = -1.0f;
}

void CrowThoughtBubble::hide_now() {
    // A closing that has begun isn't restarted, so repeated calls can't keep the cloud alive.
    if (open() && !closing())
        closing_s_ = 0.0f;
}

void CrowThoughtBubble::process(double dt) {
    if (!open())
        return;
    const auto seconds = static_cast<float>(dt);
    // Out of sight the cloud only shrinks; its clocks run on, so it may end unseen.
    shown_ = move_toward(shown_, in_sight() ? 1.0f : 0.0f, seconds / SHRINK_S);
    age_s_ += seconds;
    if (closing()) {
        if ((closing_s_ += seconds) >= GOING_S)
            age_s_ = closing_s_ = -1.0f;
    } else if (left_s_ > 0.0f && (left_s_ -= seconds) <= 0.0f) {
        hide_now();
    }
}

// In a close-up the cloud would rise from below the screen's edge.
bool CrowThoughtBubble::in_sight() const {
    const Vec2 head = page_->to_local(head_screen());
    return Rect{{}, page_->size()}.contains(head);
}

Vec2 CrowThoughtBubble::head_screen() const {
    const SpaceNode* crow = animator_ ? as<SpaceNode>(animator_->parent()) : nullptr;
    const Camera* camera = crow && crow->world() ? crow->world()->camera() : nullptr;
    if (!camera || head_ < 0 || !animator_->skeleton_node())
        return OUT_OF_VIEW;
    const Vec3 top = animator_->skeleton_node()->bone_in_world(head_).origin + UP * head_top_m;
    // A point behind the camera would be projected to a misleading place on the screen, so it is
    // ruled out first.
    return camera->behind(top) ? OUT_OF_VIEW : camera->project(top);
}

std::size_t CrowThoughtBubble::icon_at(float age_s, std::size_t count) {
    // At an age of 4 s this is (2 - 0.3) / 1.5 = 1.13, so the second picture; after the last one
    // it starts over. The count must not be 0.
    return static_cast<std::size_t>(std::max(age_s * PACE - FIRST, 0.0f) / EACH) % count;
}

void CrowThoughtBubble::draw_at(Canvas& canvas, Vec2 anchor, const std::vector<std::string>& icons,
                                float age_s, float closing_s, float height, float size_scale) {
    if (age_s < 0.0f || icons.empty() || anchor.x < -500.0f)
        return;
    const float a = age_s * PACE;
    const float going = closing_s < 0.0f ? 0.0f : std::min(closing_s / GOING_S, 1.0f);
    // The sizes below are meant for a page 800 high; at 400 all of them are halved.
    const float s = height / 800.0f * size_scale;

    const float radius = 54.0f * s;
    const Vec2 middle =
        anchor + Vec2{0.0f, -84.0f * s - 1.15f * radius + 3.0f * s * std::sin(2.0f * a)};
    const Vec2 bottom = middle + Vec2{0.0f, 0.95f * radius};
    // Two small puffs lead from the head to the cloud, at 0.2 and 0.62 of the way. The lower one
    // appears first, and on closing the upper one goes first.
    for (int i = 0; i < 2; ++i) {
        const auto d = static_cast<float>(i);
        const float gone = share(0.55f - 0.2f * d, 0.8f - 0.2f * d, going);
        const float r = (7.0f + 5.0f * d) * s * pop(a, 0.1f * d, 0.16f + 0.1f * d) * (1.0f - gone);
        if (r >= 0.5f)
            draw_puffs(canvas, {{lerp(anchor, bottom, 0.2f + 0.42f * d), r}}, 2.0f * s, 1.0f);
    }

    const bool many = icons.size() > 1;
    const float since = std::max(a - FIRST, 0.0f);
    const bool first = since < EACH;
    const float into = std::fmod(since, EACH);
    const float cloud = pop(a, 0.18f, 0.42f);
    // The cloud gets up to 7 percent wider and as much flatter, then recovers; the first picture
    // has none before it, so it comes without this.
    const float squash =
        many && !first && into < SQUASH ? 0.07f * std::sin(PI * into / SQUASH) : 0.0f;

    // It goes as breath does on a cold day: the cloud swells a little and turns to mist that rises.
    const float fade = 1.0f - share(0.12f, 0.5f, going);
    const float swell = cloud * radius * (1.0f + 0.15f * going);
    if (cloud > 0.01f && fade > 0.01f) {
        std::vector<Puff> puffs;
        for (const Vec2 lobe : LOBES)
            puffs.push_back(
                {middle + lobe * Vec2{1.0f + squash, 1.0f - squash} * swell, 0.56f * swell});
        puffs.push_back({middle, 0.82f * swell});
        draw_puffs(canvas, puffs, 3.0f * s, fade);
    }
    // The mist comes up while the cloud is still fading, is thickest at 0.4 of the closing and
    // gone at its end, so there is no empty moment between them.
    if (const float mist = share(0.1f, 0.4f, going) * (1.0f - share(0.4f, 1.0f, going));
        mist > 0.0f) {
        float rises = 0.2f;
        for (const Vec2 lobe : LOBES) {
            const float size = swell * (0.65f + 0.3f * going);
            canvas.glow(
                middle + lobe * swell * (0.7f + 0.6f * going) - Vec2{0.0f, rises * radius * going},
                {size, size},
                {{0.0f, WHITE.with_alpha(0.6f * mist)},
                 {0.5f, WHITE.with_alpha(0.3f * mist)},
                 {1.0f, WHITE.with_alpha(0.0f)}});
            // Gives neighbouring lobes different heights to rise to, 0.2, 0.55, 0.1 and so on, so
            // that the mist breaks up instead of moving as one.
            rises = std::fmod(rises + 0.35f, 0.8f);
        }
    }

    const float arrived = first ? pop(a, 0.34f, 0.56f) : pop(into, 0.12f, 0.34f);
    const float leaves = many ? 1.0f - share(EACH - 0.12f, EACH, into) : 1.0f;
    // On closing the picture is gone after a quarter of the time, before the cloud around it has
    // faded at half.
    const float icon = arrived * leaves * (1.0f - share(0.0f, 0.25f, going));
    if (icon > 0.01f)
        thought_icons::draw(canvas, icons[icon_at(age_s, icons.size())], middle,
                            radius * 0.66f * icon, (1.0f - arrived) * 0.8f);
}
