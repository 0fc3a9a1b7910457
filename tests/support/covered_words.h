/*
 * Measures the visible labels and buttons in screen coordinates, then compares each pair for
 * overlap. The faults of one look are gathered as texts, and a text is handed out once it has
 * turned up in three looks running. Measurements are made afresh each time, but the counts and the
 * faults already told live on in the object, so one object has to be kept for the whole session.
 */
#pragma once

#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "platform/canvas/button.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/label.h"
#include "platform/tree/scene_tree.h"

// Reads the screen as a player does, and tells once of words that something lies over, that end in
// "…" or that leave the screen. What passes within a moment does not count.
class CoveredWords {
public:
    // Call it some times a second.
    std::vector<std::string> look(SceneTree& tree) {
        auto* stage = tree.root().first_below<CanvasStage>();
        stage->settle();
        seen_.clear();
        faults_.clear();
        tree.root().visit([&](Node& node) {
            if (auto* control = dynamic_cast<Control*>(&node))
                see(*control, *stage, {{}, tree.content_size()});
        });
        // Each pair is compared once, with the control visited later named as the one on top.
        for (std::size_t i = 0; i < seen_.size(); ++i)
            for (std::size_t k = 0; k < i; ++k)
                compare(seen_[i], seen_[k]);

        std::vector<std::string> fresh;
        // Only faults of this look are carried over, so one that is missing once starts again from
        // 1. Looking four times a second, a fault has to stand for about half a second.
        std::map<std::string, int> looks;
        for (const std::string& fault : faults_)
            if ((looks[fault] = looks_[fault] + 1) == LASTS && told_.insert(fault).second)
                fresh.push_back(fault);
        looks_ = std::move(looks);
        return fresh;
    }

private:
    static constexpr int LASTS = 3;  // looks
    // The pointer is used only within the look that stored it; the tree may change afterwards.
    struct Seen {
        const Control* control;
        Rect at;
        std::string name;
        bool words;
    };

    static float area(const Rect& rect) { return rect.size.x * rect.size.y; }
    // A node counts as within itself.
    static bool within(const Node& node, const Node& other) {
        for (const Node* above = &node; above; above = above->parent())
            if (above == &other)
                return true;
        return false;
    }

    void see(const Control& control, const CanvasStage& stage, Rect window) {
        constexpr float FAINT = 0.6f, EMPTY = 0.2f;  // EMPTY: of a line, above and below its signs
        const auto* label = dynamic_cast<const Label*>(&control);
        const CanvasLayer* layer = CanvasLayer::of(control);
        const bool counts =
            label ? !label->text().empty() : dynamic_cast<const Button*>(&control) != nullptr;
        if (!counts || !layer || !control.visible_in_tree())
            return;
        float opacity = 1.0f;
        // Kept unclipped, to tell words that leave the screen from words that a clipping parent
        // hides.
        const Rect screen = window;
        for (const Control* above = &control; above; above = above->parent_control()) {
            if (above->name() == "DevEntry")
                return;
            // Opacities multiply up the chain: 0.7 inside 0.8 gives 0.56, which is below FAINT and
            // is passed over.
            opacity *= above->opacity();
            if (above->clips())
                window = window.shared(above->screen_rect());
        }
        Rect at = control.screen_rect();
        if (label) {
            const Rect written = label->written();
            const Vec2 margin{0.0f,
                              EMPTY * written.size.y / static_cast<float>(label->line_count())};
            const Transform2D to = label->to_screen();
            at.position = to * (written.position + margin);
            at.size = to * (written.end() - margin) - at.position;
        }
        // If the topmost control at the centre belongs to a higher layer, this one is hidden
        // beneath it and is not judged.
        const Control* top = stage.control_at(at.center());
        const CanvasLayer* over = top ? CanvasLayer::of(*top) : nullptr;
        if (opacity < FAINT || !window.contains(at.center()) ||
            (over && over->layer() > layer->layer()))
            return;
        const std::string name = label ? "\"" + label->text() + "\"" : control.name();
        if (label && label->cut_short())
            faults_.insert(name + " is cut short");
        // Only when no parent narrows the window, since in a clipped list a cut edge is ordinary.
        if (area(at.shared(screen)) < 0.98f * area(at) && window == screen)
            faults_.insert(name + " leaves the screen");
        // Rows that are partly clipped away are not compared with others.
        if (area(at.shared(window)) > 0.98f * area(at))
            seen_.push_back({&control, at, name, label != nullptr});
    }
    // Two texts may share 2% of the smaller area, other pairs 15%: a label of 2,000 and a button
    // of 4,000 may share 300. A label on its own button is no fault, and an empty area never
    // exceeds its limit.
    void compare(const Seen& a, const Seen& b) {
        constexpr float SIGNS = 0.02f, TOUCHES = 0.15f;  // of the smaller one
        const float least = std::min(area(a.at), area(b.at));
        const float covered = area(a.at.shared(b.at));
        if (covered > (a.words && b.words ? SIGNS : TOUCHES) * least &&
            !within(*a.control, *b.control) && !within(*b.control, *a.control))
            faults_.insert(a.name + " lies over " + b.name);
    }

    std::vector<Seen> seen_;
    std::set<std::string> faults_, told_;
    std::map<std::string, int> looks_;  // at each fault, in a row
};
