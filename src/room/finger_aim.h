#pragma once

#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "room/inspection.h"

class Material;
class SpaceWorld;
class Visual;

struct FingerAimTuning {
    float fingertip_pt = 44.0f;  // the least that a thing offers to a finger, each way
    float margin_pt = 12.0f;     // beyond its outline, where nothing else can be tapped
    float crow_margin_pt = 12.0f;
    int samples = 6;  // from the middle of a fingertip to its edge
};

// Who is seen at a point, and around it as far as the neighbours matter that a finger may mean
// there: samples in rows, the point in the middle.
class Surroundings {
public:
    using Entry = Inspection::Entry;

    // So many fingertips from the middle to each edge: small things near the middle are seen whole.
    static constexpr int REACH = 3;  // halves of a fingertip

    explicit Surroundings(const FingerAimTuning& tuning = {})
        : tuning_(tuning), reach_(REACH * tuning.samples) {}

    void end_at(const Rect& picture);  // in samples from the middle; what lies beyond is not seen
    void see(const Entry& entry, int right, int down);
    // More than a sliver of it at the picture's edge.
    [[nodiscard]] bool shows(std::string_view target_id) const;
    [[nodiscard]] int reach() const { return reach_; }
    // Which thing a finger means, null for none.
    [[nodiscard]] const Entry* meant() const;

private:
    struct Seen {
        const Entry* entry;
        int samples;
        int nearest;      // sample, by the square of its distance
        int right, down;  // ... and where it is
        int left_most, right_most, top, bottom;
    };
    [[nodiscard]] float sample_pt() const {
        return tuning_.fingertip_pt / 2.0f / static_cast<float>(tuning_.samples);
    }
    // How much of it is seen, in samples. What goes on beyond the edge is large.
    [[nodiscard]] Vec2 size(const Seen& seen) const;

    FingerAimTuning tuning_;
    int reach_;
    int left_ = -reach_, right_ = reach_, top_ = -reach_, bottom_ = reach_;
    std::vector<Seen> seen_;
};

// To whom a surface belongs, null for none.
[[nodiscard]] const Inspection::Entry* owner_of(const std::deque<Inspection::Entry>& things,
                                                const Visual& visual);
// Surfaces that a finger cannot reach through.
[[nodiscard]] bool hides_things(const std::deque<Inspection::Entry>& things, const Visual& visual,
                                const Material* material);

// Which thing a finger means, "" for none: the one that is seen under it. Small things and the crow
// are also met a little beside, but only where that leaves their neighbour plenty.
[[nodiscard]] std::string aimed_at(const SpaceWorld& space,
                                   const std::deque<Inspection::Entry>& things, Vec2 point,
                                   const FingerAimTuning& tuning = {});
