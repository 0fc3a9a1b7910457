/*
 * Turns a finger's screen points into calls on the record player, by casting the camera's ray
 * through the point and asking the visual what it meets. A drag is taken if it begins on the
 * volume slot, and sliding_ holds that until the drag ends. The volume follows the finger unsaved,
 * and one save comes at the end.
 */
#include "features/record_player/record_tap_handler.h"

#include "features/record_player/record_player.h"
#include "platform/space/space_world.h"

using Part = RecordVisual::Part;

namespace {

Ray ray_through(const Node& node, Vec2 point) {
    return SpaceWorld::of(node).camera()->ray(point);
}

}  // namespace

Part RecordTapHandler::part_at(Vec2 point) const {
    return player_.visible_in_tree() ? player_.visual().part_at(ray_through(player_, point))
                                     : Part::NONE;
}

bool RecordTapHandler::tap(Vec2 point) {
    const Part part = part_at(point);
    switch (part) {
        case Part::NONE:
            return false;
        case Part::BODY:
            player_.toggle();
            return true;
        case Part::VOLUME:
            slide(point);
            player_.save_volume();
            return true;
        case Part::PLAY:
            player_.visual().press_key(part);
            player_.press_play_pause();
            return true;
        case Part::NEXT:
            player_.visual().press_key(part);
            player_.press_next();
            return true;
    }
    return false;
}

void RecordTapHandler::begin_pointer(Vec2 point) {
    sliding_ = part_at(point) == Part::VOLUME;
    if (sliding_)
        slide(point);
}

bool RecordTapHandler::drag_pointer(Vec2 point) {
    if (sliding_)
        slide(point);
    return sliding_;
}

bool RecordTapHandler::end_pointer(bool) {
    // The flag is cleared first, so a second end returns false. A cancelled drag still saves the
    // volume it reached.
    if (!std::exchange(sliding_, false))
        return false;
    player_.save_volume();
    return true;
}

void RecordTapHandler::slide(Vec2 point) {
    const float value = player_.visual().volume_at(ray_through(player_, point));
    // Below zero the ray missed the slot's plane, and the last volume stays.
    if (value >= 0.0f)
        player_.set_volume(value, false);
}
