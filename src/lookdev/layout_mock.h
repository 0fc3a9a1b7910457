#pragma once

#include <map>
#include <optional>
#include <string>

#include "platform/space/visual.h"

struct Household;

// A planned arrangement, built over the room that stands: known things go to their planned places,
// and where there is no model yet a plain shape takes its place. Nothing of it is saved, and only a
// new start gives the room back.
class LayoutMock {
public:
    explicit LayoutMock(Household& gameplay) : game_(gameplay) {}

    void build();
    // One line for each thing that reaches into a wall.
    [[nodiscard]] std::string clipping() const;

private:
    struct Fit {
        const char* id;
        float size;  // of its longest side, or of its height; the plan's unit is UNIT_M
        Vec3 at;     // under the middle of its foot
        bool by_height = false;
        std::optional<float> yaw_deg{};
    };
    struct Shape {
        Color color;
        Vec3 turned_deg{};
    };
    struct Pot {
        float radius, height, leaf_radius;
        int leaves;
        float leaf_height;
        Color color;
    };

    void clear_away();
    void fit_things();
    void put_models();
    void put_shapes();
    void swap_record_player();

    [[nodiscard]] SpaceNode* thing(const std::string& id) const;
    static void hide(SpaceNode& node);
    void fit(const Fit& wanted) const;
    SpaceNode* put_model(const std::string& name, Vec3 at, float yaw_deg = 0.0f,
                         Vec3 scale = Vec3::all(1.0f));
    void paint(Node& model);
    MaterialRef repainted(const Material& own);

    void put(MeshRef mesh, const char* name, Vec3 middle, const Shape& look);
    void box(Vec3 foot, Vec3 size, const Shape& look);
    void cylinder(Vec3 foot, float radius, float top_radius, float height, Color color);
    void ball(Vec3 middle, float radius, Color color, float squash = 1.0f);
    void plant(Vec3 foot, const Pot& pot);
    void light_string(Vec3 from, Vec3 to, int parts);

    Household& game_;
    Ref<SpaceNode> root_;
    std::map<std::uint32_t, MaterialRef> plain_;      // by colour
    std::map<std::uint64_t, MaterialRef> repainted_;  // by the model's own
};
