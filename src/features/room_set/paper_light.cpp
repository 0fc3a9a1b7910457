/*
 * Gives a book its own copies of the materials it shares with the room, with a light fill for
 * paper and a darker gutter along the spine. dress() adds one node to a book, and apply()
 * exchanges the materials and remembers each pair in copies_. From then on process() passes the
 * spine's place to the copies when the book has moved.
 */
#include "features/room_set/paper_light.h"

#include <algorithm>

#include "features/room_set/open_book.h"

namespace {

constexpr const char* SINGLE = "features/mood_fx/book_toon_single";
constexpr const char* DOUBLE = "features/mood_fx/book_toon_double";
constexpr float PAGE_FILL = 0.6f, COVER_FILL = 0.28f;
constexpr float GUTTER_DEPTH = 0.16f, GUTTER_WIDTH_M = 0.035f;
constexpr float BAND_SOFT = 0.03f;
constexpr float SPINE_Y = 0.0025f;  // over the book's origin

// Null: no surface of the room's own.
const char* variant_of(const Material& material) {
    if (material.program() == "materials/shaders/toon")
        return SINGLE;
    if (material.program() == "materials/shaders/toon_double")
        return DOUBLE;
    if (material.is_plain() && material.state.blend == Blend::SOLID)
        return material.state.faces == Faces::BOTH ? DOUBLE : SINGLE;
    return nullptr;
}

}  // namespace

void PaperLight::dress(SpaceNode& book) {
    // The name marks a book that is dressed already, so a second call changes nothing.
    if (!book.find("PaperLight"))
        book.make<PaperLight>("PaperLight").apply(book);
}

void PaperLight::apply(SpaceNode& book) {
    book.visit([this](Node& node) {
        auto* mesh = as<MeshNode>(&node);
        if (!mesh || !mesh->mesh())
            return;
        for (std::size_t i = 0; i < mesh->mesh()->surfaces.size(); ++i)
            if (const MaterialRef copy = copy_of(mesh->active_material(i), mesh->name()))
                mesh->set_surface_material(i, copy);
    });
    // An OpenBook keeps these two for its rebuilt sheet; left alone, they would bring back the
    // undressed materials.
    if (auto* open = as<OpenBook>(&book))
        for (const Copy& copy : copies_) {
            if (open->paper_mat == copy.from)
                open->paper_mat = copy.to;
            if (open->ink_mat == copy.from)
                open->ink_mat = copy.to;
        }
    // Gives the new copies their spine now, as process() acts only on a change of place.
    follow(book.global_transform());
}

MaterialRef PaperLight::copy_of(const MaterialRef& material, std::string_view mesh) {
    if (!material)
        return nullptr;
    // One material gets one copy however many meshes use it, so the first mesh met decides its
    // fill and gutter by name.
    const auto known = std::ranges::find(copies_, material, &Copy::from);
    if (known != copies_.end())
        return known->to;
    const char* variant = variant_of(*material);
    if (!variant)
        return nullptr;
    MaterialRef copy = material->copy();
    if (material->is_plain())
        copy->set("lit_color", material->color());
    copy->set_program(variant);
    const auto begins = [&](std::string_view name) { return mesh.starts_with(name); };
    copy->set("sky_fill", begins("Cover") ? COVER_FILL : PAGE_FILL);
    copy->set("fill_top", Vec3{1.0f, 0.96f, 0.9f});
    copy->set("fill_side", Vec3{0.92f, 0.86f, 0.78f});
    copy->set("fill_ground", Vec3{0.74f, 0.66f, 0.58f});
    copy->set("gutter_depth",
              begins("Pages") || begins("Leaf") || begins("Sheet") ? GUTTER_DEPTH : 0.0f);
    copy->set("gutter_width", GUTTER_WIDTH_M);
    copy->set("band_soft", BAND_SOFT);
    copies_.push_back({material, copy});
    return copy;
}

void PaperLight::process(double) {
    // While the book stands still the copies aren't touched.
    if (const auto* book = as<SpaceNode>(parent()); book && book->global_transform() != place_)
        follow(book->global_transform());
}

void PaperLight::follow(const Transform& book) {
    place_ = book;
    for (const Copy& copy : copies_) {
        // The spine is given in world space. The axis is normalized because the book's basis
        // carries its scale, which runs from 0.01 to 1 as an OpenBook appears.
        copy.to->set("spine_point", book * Vec3{0.0f, SPINE_Y, 0.0f});
        copy.to->set("spine_axis", book.basis.z.normalized());
    }
}
