#pragma once

#include <limits>
#include <optional>

#include "platform/canvas/canvas.h"
#include "platform/canvas/theme.h"
#include "platform/tree/node.h"

class CanvasStage;

// What a control does with the pointer: keep it; hear it and, unless it handles it, let its parent
// and then the room have it as well; or not be there at all.
enum class PointerMode { STOP, PASS, IGNORE };

// Where something stands in the room that its container gives it.
enum class Fit { START, CENTER, END, FILL };

// One finger or one mouse button, told alike.
struct Pointer {
    enum class Phase { PRESS, MOVE, LIFT, CANCEL };
    static constexpr int MOUSE = -1;  // the left button; the others count on downwards

    Phase phase = Phase::PRESS;
    int finger = 0;
    Vec2 point;     // in content units
    Vec2 relative;  // since the last one
    Vec2 velocity;  // units per second; of a finger
    int taps = 1;
};
// Nothing for wheels, keys and a mouse that only hovers.
std::optional<Pointer> pointer_of(const InputEvent& event);

// Something on the screen: a box in its parent's units, y down, drawn before its children.
//
// Containers place their children; any other control leaves them where they are put, or filling
// it. A control is never smaller than its content. Sizes settle before the next picture or touch;
// `natural_size` answers at once.
class Control : public Node {
public:
    static constexpr float ANY = std::numeric_limits<float>::infinity();

    using Node::Node;

    // Place.
    [[nodiscard]] Vec2 position() const { return position_; }
    [[nodiscard]] Vec2 size() const { return size_; }
    [[nodiscard]] Rect rect() const { return {position_, size_}; }
    void set_position(Vec2 position) { position_ = position; }
    void set_size(Vec2 size);
    void set_rect(const Rect& rect);
    // Follows the parent's size from now on, so far inside its edges.
    void fill_parent(const Sides& inset = {});
    void set_min_size(Vec2 size);
    [[nodiscard]] Vec2 min_size() const { return min_size_; }
    // The smallest size that holds the content when it may be so wide.
    [[nodiscard]] Vec2 natural_size(float width = ANY) const;
    [[nodiscard]] float narrowest() const;
    // Places everything below that waits for it.
    void settle();

    // In a container: where it stands across and down, and its share of the room left over
    // (0: none).
    void set_fit(Fit across, Fit down);
    void set_stretch(float across, float down);
    [[nodiscard]] Fit fit_across() const { return fit_across_; }
    [[nodiscard]] Fit fit_down() const { return fit_down_; }
    [[nodiscard]] Vec2 stretch() const { return stretch_; }

    // Looks of the whole branch.
    void set_tint(Color tint) { tint_ = tint; }
    [[nodiscard]] Color tint() const { return tint_; }
    void set_opacity(float opacity) { tint_.a = opacity; }
    [[nodiscard]] float opacity() const { return tint_.a; }
    void set_rotation(float angle) { rotation_ = angle; }
    [[nodiscard]] float rotation() const { return rotation_; }
    void set_scale(Vec2 scale) { scale_ = scale; }
    void set_scale(float scale) { scale_ = {scale, scale}; }
    [[nodiscard]] Vec2 scale() const { return scale_; }
    // What it turns and grows about, as a share of its size: {0.5, 0.5} is the middle.
    void set_pivot(Vec2 share) { pivot_ = share; }
    [[nodiscard]] Vec2 pivot() const { return pivot_; }
    // Hides what lies outside its box, with corners as round as asked.
    void set_clip(bool on, float radius = 0.0f);
    [[nodiscard]] bool clips() const { return clips_; }
    // While it is partly clear, it is seen through as one picture: nothing shows what it covers.
    void set_fades_as_one(bool on) { fades_as_one_ = on; }
    // A program for what this control itself draws; its `uv` runs from 0 to 1 across the control.
    void set_material(MaterialRef material) { material_ = std::move(material); }
    [[nodiscard]] const MaterialRef& material() const { return material_; }

    std::shared_ptr<Tween> fade_to(float opacity, float seconds, Ease curve = Ease::linear);

    // For this control and all below.
    void set_theme(ThemeRef theme);
    [[nodiscard]] const Theme& theme() const;

    // Pointer and keys.
    void set_pointer_mode(PointerMode mode) { pointer_mode_ = mode; }
    [[nodiscard]] PointerMode pointer_mode() const { return pointer_mode_; }
    // A word on what it does, for a mouse that rests on it.
    void set_tooltip(std::string_view text) { tooltip_ = text; }
    [[nodiscard]] const std::string& tooltip() const { return tooltip_; }
    void set_focusable(bool on) { focusable_ = on; }
    [[nodiscard]] bool focusable() const { return focusable_; }
    void take_focus();
    void drop_focus();
    [[nodiscard]] bool has_focus() const { return focused_; }
    [[nodiscard]] bool hovered() const { return hovered_; }

    // Between this control's units and those of the screen's content.
    [[nodiscard]] Transform2D to_screen() const;
    [[nodiscard]] Vec2 to_local(Vec2 screen_point) const;
    [[nodiscard]] Vec2 way_to_local(Vec2 screen_way) const;  // of something that moves
    [[nodiscard]] Rect screen_rect() const;                  // the box around it, if it is turned
    [[nodiscard]] bool holds(Vec2 screen_point) const;
    // Goes to another parent and stays where it is seen.
    void move_in_place(Control& new_parent);

    // Every event that reaches it, before it answers itself; mark it handled to keep that off.
    Signal<InputEvent&> touched;
    Signal<bool> focus_changed;
    Signal<> resized;
    // Draws over the control itself and under its children, without a class of its own.
    std::function<void(Canvas&)> on_draw;

    [[nodiscard]] Control* parent_control() const { return as<Control>(parent()); }

protected:
    virtual void draw(Canvas&) {}
    virtual void draw_over(Canvas&) {}  // after the children
    // The room that the content needs when it may be so wide.
    [[nodiscard]] virtual Vec2 measure(float width) const;
    // How narrow it can get: text that wraps needs less than its natural width.
    [[nodiscard]] virtual float measure_narrow() const { return natural_size().x; }
    // Places the children. The size is known.
    virtual void arrange();
    virtual void pointer(InputEvent&) {}
    virtual void key(InputEvent&) {}  // while it has the focus
    virtual void focus_moved(bool /*has_it*/) {}
    virtual void hover_moved(bool /*has_it*/) {}
    // What is seen of its children when it clips.
    [[nodiscard]] virtual Rect window() const { return {{}, size_}; }
    // A finger moves something on it right now: no scroll may take that finger away.
    [[nodiscard]] virtual bool follows_finger() const { return false; }
    // Whether a touch on it leaves the focus where it is.
    [[nodiscard]] virtual bool keeps_focus() const { return focusable_; }
    [[nodiscard]] virtual bool covers(Vec2 local) const { return Rect{{}, size_}.contains(local); }

    // The content needs another size, or its parts other places.
    void content_changed();
    void place_child(Control& child, const Rect& rect);

    void entered() override;
    void leaving() override;
    void visible_set() override;

private:
    friend class CanvasStage;

    [[nodiscard]] Transform2D place_in_parent() const;
    void draw_branch(Canvas& canvas);
    [[nodiscard]] Control* hit(Vec2 point_in_parent);
    void place_in(Vec2 room);  // where no container places it
    void mark_unsettled();

    Vec2 position_, size_, wanted_, min_size_;
    std::optional<Sides> filling_;
    Fit fit_across_ = Fit::FILL, fit_down_ = Fit::FILL;
    Vec2 stretch_;
    Color tint_ = WHITE;
    float rotation_ = 0.0f;
    Vec2 scale_{1.0f, 1.0f};
    Vec2 pivot_;
    float clip_radius_ = 0.0f;
    MaterialRef material_;
    ThemeRef theme_;
    std::string tooltip_;
    PointerMode pointer_mode_ = PointerMode::STOP;
    bool clips_ = false;
    bool fades_as_one_ = false;
    bool focusable_ = false;
    bool focused_ = false;
    bool hovered_ = false;
    bool unsettled_ = true;        // its children wait for their places
    bool unsettled_below_ = true;  // or those of somebody below
    struct Measured {
        float width;
        Vec2 size;
    };
    mutable std::array<std::optional<Measured>, 2> measured_;
};

// The children of a control that take part in the layout.
template <typename Call>
void for_each_control(const Node& parent, Call call) {
    for (const auto& child : parent.children())
        if (auto* control = as<Control>(child.get());
            control && control->visible() && !control->freed())
            call(*control);
}
