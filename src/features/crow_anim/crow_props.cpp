// What the crow's animator brings along beside the body: signs in the air, tears.

#include "features/crow_anim/crow_animator.h"
#include "features/crow_anim/crow_book_from_bag.h"
#include "features/crow_anim/crow_music_notes.h"
#include "features/crow_anim/crow_reader.h"
#include "features/crow_anim/crow_seat_press.h"
#include "features/crow_anim/crow_tears.h"
#include "features/crow_anim/crow_thought_bubble.h"
#include "features/crow_anim/crow_zzz.h"
#include "features/crow_anim/tear_drip.h"
#include "platform/figure/skeleton.h"

// The bubble has to be made before the reader, which is given a reference to it.
void CrowAnimator::make_props(SpaceNode& crow) {
    make<CrowSeatPress>("CrowSeatPress").setup(*this);
    thought_bubble_ = &make<CrowThoughtBubble>("CrowThoughtBubble");
    thought_bubble_->setup(*this);
    reader_ = &make<CrowReader>("CrowReader");
    reader_->setup(*this, *thought_bubble_);
    book_from_bag_ = &make<CrowBookFromBag>("CrowBookFromBag");
    book_from_bag_->setup(*this);
    // One node for each clip that has tears of its own, told the clip's id and set beside the
    // skeleton under the same parent.
    for (const CrowClip& clip : manifest.clips)
        if (!clip.tears.empty())
            as<SpaceNode>(skeleton_->parent())
                ->make<CrowTears>("CrowTears")
                .setup(*this, "assets/generated/" + clip.tears, clip.id);
    // The crow is just entering the tree: it takes children when it is done.
    defer([this, &crow] {
        // These three are filled only when the deferred call runs, which is why show_props() and
        // route_tears() test them first.
        notes_ = &crow.make<CrowMusicNotes>("CrowMusicNotes");
        tear_drip_ = &crow.make<TearDrip>("TearDrip");
        zzz_ = &crow.make<CrowZzz>("CrowZzz");
        // The bone is looked up once, but its place and the crow's scale are read at each call, so
        // the point follows the head.
        zzz_->head_point = [this, head = skeleton_->rig().find("head")] {
            // Through the feathers of its crown, not out of its forehead.
            const Vec3 above = UP * (0.09f * zzz_->global_transform().basis.y.length());
            return skeleton_->bone_in_world(head).origin + above;
        };
    });
}

void CrowAnimator::show_props() {
    // There may be no clip of that name, and then the notes are switched off.
    const CrowClip* clip = manifest.clip(current_);
    if (notes_)
        notes_->set_active(clip && clip->music_notes);
    if (zzz_)
        zzz_->set_active(playing().pose == CrowClip::Pose::SLEEPS || !playing().peek.empty());
}

// Maps the clip to how strongly the tears drip; clips that have nothing to do with crying end
// them.
void CrowAnimator::route_tears(const CrowClip& clip) {
    if (!tear_drip_)
        return;
    if (clip.id == "cry_quiet_in" || clip.id == "cry_quiet") {
        // Left alone when already full, as when "cry_quiet" follows "cry_quiet_in".
        if (tear_drip_->strength() < 0.99f)
            tear_drip_->set_strength(1.0f);
    } else if (clip.id == "cry_settle") {
        // Given the clip's own length, so that the tears run dry as it ends.
        tear_drip_->set_strength(0.0f, clip.seconds);
    } else if (tear_drip_->strength() > 0.0f) {
        tear_drip_->set_strength(0.0f);
    }
}

// Does nothing before make_props() has made the bubble.
void CrowAnimator::think(const std::vector<std::string>& icons, float seconds) {
    if (thought_bubble_)
        thought_bubble_->think(icons, seconds);
}
