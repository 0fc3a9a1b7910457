/*
 * Builds the cork board's paper cards out of small meshes and finds the one a ray meets. bind
 * collects the model's slot nodes by place; hang then puts a sheet, a shade and a pin or tape
 * under the slot, with Writing rendered into a texture for the sheet's material. cards_ remembers
 * the paper at each place for clear and place_at. hang replaces that memory without removing an
 * earlier paper, so clear has to come before a place is filled again.
 */
#include "features/collection/cork_cards.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "platform/canvas/canvas_view.h"
#include "platform/canvas/control.h"
#include "platform/canvas/text_layout.h"
#include "platform/space/mesh_shapes.h"
#include "ui/tokens.h"

namespace {

using Kind = CorkCards::Card::Kind;

constexpr const char* PLACES[]{"P1", "P2", "P3", "N1", "N2"};
constexpr Vec2 PHOTO_CARD{0.085f, 0.1f}, NOTE_CARD{0.085f, 0.065f};
constexpr float RIM_M = 0.0065f;         // of paper around a photo
// Makes a photo card's canvas 340 by 400 pixels and a note's 340 by 260; the positions in Writing
// are measured on those.
constexpr float PIXELS_PER_M = 4000.0f;  // of what is written on it
constexpr float SHADOW_M = 0.012f, LIFT_M = 0.005f;
constexpr float MOST_ASKEW = 0.05f;  // radians
constexpr Color PHOTO_PAPER{0.97f, 0.96f, 0.93f}, NOTE_PAPER{1.0f, 0.88f, 0.52f},
    DRAWING_PAPER{0.93f, 0.9f, 0.83f};
constexpr Color INK{0.3f, 0.11f, 0.07f}, PENCIL{0.26f, 0.21f, 0.18f};
constexpr Color PINS[]{Color::hex(0xc4513a), Color::hex(0x5f8a8b), Color::hex(0xd9a441)};

// What is written or drawn on a card, in pixels.
class Writing final : public Control {
public:
    explicit Writing(const CorkCards::Card& card) : card_(card) {}

protected:
    void draw(Canvas& canvas) override {
        if (card_.kind == Kind::PHOTO) {
            write(canvas, card_.date, 34, {30, 334}, PENCIL);
        } else if (card_.kind == Kind::DRAWING) {
            crow(canvas);
            write(canvas, "苔苔画的", 30, {30, 342}, PENCIL);
        } else {
            write(canvas, card_.date, 30, {30, 24}, INK);
            if (card_.text.empty()) {
                canvas.line({32, 150}, {290, 147}, 6, PENCIL.with_alpha(0.5f));
                canvas.line({32, 196}, {224, 198}, 6, PENCIL.with_alpha(0.5f));
            } else {
                write(canvas, card_.text, 38, {30, 70}, INK);
            }
        }
    }

private:
    void write(Canvas& canvas, std::string_view text, float font_size, Vec2 at, Color color) {
        // Leaves the same margin on the right as on the left: from x = 30 on a canvas 340 wide,
        // 280 remain for words. hang has to set the control's size first, or there is no width to
        // reckon from.
        const TextFlow flow{
            .width = size().x - 2 * at.x, .wrap = true, .ellipsis = true, .max_lines = 3};
        canvas.text(TextLayout(text, Font::load(Tokens::FONT_HAND), font_size, flow), at,
                    {.color = color});
    }
    // In crayon, by somebody who holds it with a foot.
    static void crow(Canvas& canvas) {
        constexpr Color BLACK_CRAYON{0.2f, 0.2f, 0.26f, 0.85f};
        const auto scribble = [&](Vec2 middle, Vec2 radius, Color color) {
            constexpr int STROKES = 15;
            Vec2 last = middle - Vec2{0, radius.y};
            for (int i = 1; i <= STROKES; ++i) {
                // Runs from -0.875 to 0.875, short of the ends where half would shrink to nothing.
                // Odd strokes end on the right and even ones on the left, and the sine makes the
                // rim uneven.
                const float y = 2.0f * static_cast<float>(i) / (STROKES + 1) - 1.0f;
                const float half = std::sqrt(1.0f - y * y) * (0.94f + 0.1f * std::sin(i * 2.3f));
                const Vec2 next = middle + Vec2{(i % 2 ? half : -half) * radius.x, y * radius.y};
                canvas.line(last, next, radius.y * 0.2f, color);
                last = next;
            }
        };
        scribble({172, 196}, {98, 104}, BLACK_CRAYON);
        scribble({176, 92}, {16, 26}, BLACK_CRAYON);
        scribble({172, 262}, {30, 22}, {0.93f, 0.7f, 0.2f, 0.95f});
        for (const float side : {-1.0f, 1.0f}) {
            const Vec2 eye{172 + side * 40, 168};
            canvas.circle(eye, 25, {0.97f, 0.97f, 0.95f});
            canvas.circle(eye + Vec2{4, 3}, 14, {0.12f, 0.12f, 0.16f});
            canvas.polyline(
                {{172 + side * 26, 298}, {172 + side * 30, 322}, {172 + side * 46, 326}}, 6,
                {0.45f, 0.33f, 0.3f});
        }
        canvas.polygon({{152, 196}, {194, 194}, {176, 232}}, {0.5f, 0.42f, 0.42f});
    }

    const CorkCards::Card card_;
};

// Thick paper that is held at the top and stands off the cork below.
MeshRef make_card(Vec2 size, float askew, MaterialRef material) {
    const auto bent = [&](Vec2 uv) {
        // 0 over the top 12 per cent, where pin or tape holds the sheet, then rising to 1 at the
        // lower edge. The max also keeps pow from getting a negative base, which would give NaN.
        const float free = std::max(uv.y - 0.12f, 0.0f) / 0.88f;
        const float corner = std::pow(std::abs(2 * uv.x - 1), 3.0f);
        // Without tilt the sheet stands 1.2 mm off at the top, 6.2 mm at the middle of the lower
        // edge and 7.45 mm at its lower corners. A tilt of 0.05 changes the LIFT_M curl by 15 per
        // cent at the sides, up on one and down on the other.
        const float off = 0.0012f +
                          LIFT_M * std::pow(free, 2.2f) * (1 + 6 * askew * (uv.x - 0.5f)) +
                          0.25f * LIFT_M * free * corner;
        return Vec3{(uv.x - 0.5f) * size.x, (0.5f - uv.y) * size.y, off};
    };
    return make_sheet(6, 8, bent, std::move(material));
}

void add_part(SpaceNode& card, const char* name, MeshRef mesh, Vec3 at, float turn = 0.0f) {
    auto& part = card.make<MeshNode>(name);
    part.set_mesh(std::move(mesh));
    part.set_position(at);
    part.set_rotation({0, 0, turn});
    part.set_casts_shadow(false);
}

}  // namespace

Vec2 CorkCards::size_in(std::string_view place) {
    return place.starts_with('P') ? PHOTO_CARD : NOTE_CARD;
}

void CorkCards::bind(Node& board_model) {
    for (const std::string place : PLACES)
        if (auto* slot = board_model.find_below<SpaceNode>("Slot_" + place))
            slots_.insert_or_assign(place, Ref(slot));
}

void CorkCards::hang(const std::string& place, const Card& card) {
    const auto slot = slots_.find(place);
    if (slot == slots_.end() || !slot->second)
        return;
    const Vec2 size = size_in(place);
    // Made from what the card says, so the same card hung again in this run keeps its tilt and pin
    // colour. It lies between 0 and 996: 0 tilts by -0.05, 498 not at all, 996 by 0.05.
    const std::size_t seed = std::hash<std::string>()(place + card.date + card.text) % 997;
    const float askew = MOST_ASKEW * (static_cast<float>(seed) / 498.0f - 1.0f);

    auto& paper = slot->second->make<SpaceNode>("Card");
    paper.set_rotation({0, 0, askew});
    cards_.insert_or_assign(place, Ref(&paper));

    auto& writing = paper.make<CanvasView>("Writing", size * PIXELS_PER_M);
    writing.add(std::make_unique<Writing>(card)).set_size(writing.size());
    auto look = std::make_shared<Material>("materials/features/collection/card");
    look->set("writing", writing.texture());
    look->set("size", size);
    look->set("seed", static_cast<float>(seed) * 0.01f);
    look->set("paper", card.kind == Kind::PHOTO  ? PHOTO_PAPER
                       : card.kind == Kind::NOTE ? NOTE_PAPER
                                                 : DRAWING_PAPER);
    if (card.photo) {
        look->set("photo", card.photo);
        // Both far edges come from the width, so the opening is a square from 0.0065 to 0.0785 m.
        // It ends at pixel 314, above the date that Writing puts at 334.
        look->set("opening", Vec4{RIM_M, RIM_M, size.x - RIM_M, size.x - RIM_M});
    }
    add_part(paper, "Sheet", make_card(size, askew, look), {});

    auto shade = std::make_shared<Material>("materials/features/collection/card_shadow");
    shade->set("size", size);
    shade->set("lift", LIFT_M);
    // The parts are layered by depth: shade at 0.6 mm, the sheet from 1.2 mm, tape at 1.9 mm.
    // Changing one means minding the others, or a part sinks behind its neighbour.
    add_part(paper, "Shade", make_quad(size + Vec2{2 * SHADOW_M, 2 * SHADOW_M}, shade),
             {0, 0, 0.0006f});

    if (card.kind == Kind::NOTE) {
        auto tape = std::make_shared<Material>("materials/features/collection/tape");
        tape->set("seed", static_cast<float>(seed));
        // Turned within a paper that is itself askew: at 0.05 the tape turns by -0.08 and ends at
        // -0.03 against the slot, leaning the other way.
        add_part(paper, "Tape", make_quad({0.034f, 0.011f}, tape),
                 {0.002f, size.y / 2 - 0.002f, 0.0019f}, -askew * 1.6f);
    } else {
        add_part(paper, "Pin",
                 make_sphere(0.0042f, Material::plain(PINS[seed % std::size(PINS)]), 12, 8),
                 {0.001f, size.y / 2 - 0.0045f, 0.0035f});
    }
}

void CorkCards::clear() {
    for (const auto& [place, card] : cards_)
        if (card)
            card->parent()->take(*card);
    cards_.clear();
}

std::string CorkCards::place_at(const Ray& ray) const {
    for (const auto& [place, card] : cards_) {
        if (!card)
            continue;
        // In the card's own space the sheet is the plane z = 0, so its tilt is accounted for,
        // while its bend is ignored. A ray almost parallel to that plane is passed over, as
        // dividing by way.z would give enormous numbers.
        const Transform into = card->global_transform().inverse();
        const Vec3 from = into * ray.from, way = into.basis * ray.direction;
        if (std::abs(way.z) < 1e-5f)
            continue;
        const Vec3 at = from - way * (from.z / way.z);
        const Vec2 size = size_in(place);
        // Where cards overlap, the first by name of place wins.
        if (std::abs(at.x) <= size.x / 2 && std::abs(at.y) <= size.y / 2)
            return place;
    }
    return {};
}
