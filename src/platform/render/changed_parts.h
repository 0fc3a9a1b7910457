#pragma once

#include <span>
#include <string>
#include <vector>

#include "platform/render/eye.h"
#include "platform/render/picture.h"
#include "platform/render/redraw_log.h"
#include "platform/render/redraw_rules.h"
#include "platform/render/room_light.h"

// Where a world's picture has changed since the last one. The rest of that stays.
class ChangedParts {
public:
    explicit ChangedParts(const RedrawRules& rules) : rules_(rules) {}

    // A camera that comes to rest does so for seconds. It stays where it was last until the picture
    // would move by so many pixels somewhere; then it answers no.
    [[nodiscard]] bool hold_eye(Eye& eye, FrameBlock& frame, float pixels) const;

    struct Now {
        const SpaceWorld& world;
        const SceneList& list;
        const FrameBlock& frame;
        const ScenePicture& last;  // picture
        ScenePicture::Size size;   // of the next one
        bool only_counts;
    };
    void find(const Now& now, Eye& eye, RoomLight& light, DrawCalls& draws, ProgramStore& programs);
    void take_all(const Eye& eye);  // instead of what was found
    void forget() { kept_ = false; }

    // The room, and what lies in the outdoors' depth range: a picture of its own, behind all that
    // is near.
    RedrawArea area, far_area;
    bool anew = false;                               // nothing of the last picture can stay
    bool deep = false;                               // there is anything far
    bool looks_through = false, looks_deep = false;  // materials read the scene, or its depth

    [[nodiscard]] bool any() const { return !area.empty() || !far_area.empty(); }
    [[nodiscard]] float share() const;  // of the pixels that a whole picture takes
    [[nodiscard]] const FrameBlock& frame() const { return frame_; }  // of the last picture
    [[nodiscard]] bool kept() const { return kept_; }

    RedrawLog* log = nullptr;  // hears who asked for it

private:
    struct Glass {  // on the screen
        Box seen;
        bool here = false;  // it only shows what lies behind it
    };
    std::vector<Glass> find_glass(const Now& now, const Eye& eye);
    [[nodiscard]] std::string whole_because(const Now& now) const;
    void look_at_still(const Now& now, const Eye& eye, RoomLight& light, DrawCalls& draws,
                       ProgramStore& programs) const;
    void add_changes(const Now& now, std::span<const VisibleChanges::Place> changes,
                     std::span<const VisibleChanges::Shadow> shadows, RoomLight& light,
                     RedrawArea& near, RedrawArea& far) const;
    void add_shadows(const Now& now, std::span<const VisibleChanges::Shadow> changes,
                     RoomLight::Shadows& lamp, RedrawArea& near) const;
    [[nodiscard]] bool shows_outdoors(const Box& seen) const;  // there
    void tell(const Now& now, RoomLight& light) const;
    [[nodiscard]] float share_of(long pixels) const;

    const RedrawRules rules_;
    bool kept_ = false;  // there is a last picture
    FrameBlock frame_;
    Eye eye_;
    Environment air_;
    std::vector<RedrawArea::Hole> openings_;  // where the outdoors can be seen
    std::uint64_t gathered_ = 0;
    long far_pixels_ = 0;  // of all of it
};
