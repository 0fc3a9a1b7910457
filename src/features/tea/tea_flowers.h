#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "features/tea/tea_cup_shape.h"
#include "platform/base/color.h"
#include "platform/base/random.h"
#include "platform/space/space_node.h"
#include "platform/space/visual.h"

// What floats on the tea, a kind for each season.
struct TeaFlowerKind {
    const char *name, *season;
    float reach;  // metres, of one blossom on the water
    int cluster;  // blossoms that float as one flower
    Color tint;   // what white looks like through the tea
    const char* model;
    float model_scale;

    // Of a blossom that is painted on a card.
    struct Card {
        float petals = 5, slim = 0.22f, notch = 1, roundness = 0.2f, pointy = 0, heart = 0.12f,
              stamens = 1, curl = 0.0016f;
        Color base{0.98f, 0.95f, 0.9f}, tip = Color::hex(0xE8B4A8), middle = Color::hex(0xD9A84E),
                                        anther = Color::hex(0xC98B4B);
    } card;

    static const TeaFlowerKind* find(std::string_view name);  // also by its season
};

// The flowers of one cup. They push each other aside, drift when they are poked, go round with the
// spoon and come to lie against the wall when the tea runs low. Metres in the cup's own space.
class TeaFlowers {
public:
    enum class Style { MODEL, DRAWN };
    static constexpr std::size_t MOST = 8;

    explicit TeaFlowers(SpaceNode& cup) : cup_(cup) {}

    void add(const TeaFlowerKind& kind, Vec2 spot, Style style, float falls_s = 0.0f);
    void clear();
    void push(Vec2 from, float strength);

    struct Water {
        const TeaCupShape& cup;
        float height = 0.0f;
        float wet = 1.0f;   // 0 when there is no tea to carry them
        float stir = 0.0f;  // 0 to 1
        float now_s = 0.0f;
    };
    void float_on(const Water& water, float dt);

    [[nodiscard]] bool empty() const { return flowers_.empty(); }
    [[nodiscard]] bool drifting() const;
    // For the tea's program: x, z and reach on a disc that is `scale` wide, 1 for those on the tea.
    [[nodiscard]] std::vector<Vec4> on_disc(float height, float scale) const;

private:
    struct Flower {
        SpaceNode* shown = nullptr;
        Vec2 place, speed;
        float turn = 0.0f, reach = 0.01f;
        float lift = 0.0f;  // over the tea
        float size = 1.0f;
        float height = 0.0f;
        float falls_s = 0.0f, falls_left_s = 0.0f;
        std::vector<MeshNode*> glimmers;
    };
    void add_model(const TeaFlowerKind& kind, Vec2 spot);
    void add_cards(const TeaFlowerKind& kind, Vec2 spot);
    void push_apart(float dt);
    void glimmer_in_the_dark();
    static void drift(Flower& flower, const Water& water, float dt);
    static void fall(Flower& flower, float dt);

    SpaceNode& cup_;
    std::vector<Flower> flowers_;
    MaterialRef glimmer_;  // keeps them readable; null in a lit room
    Random random_;
};
