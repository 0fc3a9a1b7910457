/*
 * Keeps a surface's parameters in a list searched by name and counts their changes in a revision.
 * The typed getters go through `find` and give their fallback when a name is missing or holds
 * another type. A material adds a program, a draw state and an id; a copy starts with the same
 * revision, so its new id is what tells the two apart.
 */
#include "platform/space/material.h"

#include <algorithm>
#include <atomic>
#include <cstring>

namespace {

template <typename T>
T value_or(const Parameter* found, T fallback) {
    // `get_if` gives null for another type, so `number` on a stored Color returns the fallback
    // instead of throwing.
    const T* value = found ? std::get_if<T>(found) : nullptr;
    return value ? *value : fallback;
}

bool same(const Parameter& a, const Parameter& b) {
    const auto alike = [&](const auto& value) {
        using T = std::decay_t<decltype(value)>;
        // Runs only when both hold the same type, because the index is compared first; otherwise
        // `get` would throw.
        const T& other = std::get<T>(b);
        if constexpr (std::is_same_v<T, Mat4>)
            return std::memcmp(&value, &other, sizeof value) == 0;
        else
            return value == other;
    };
    return a.index() == b.index() && std::visit(alike, a);
}

// Counts from 1. The atomic step keeps ids apart when several threads make materials at once.
std::uint64_t new_id() {
    static std::atomic<std::uint64_t> last = 0;
    return ++last;
}

}  // namespace

struct Parameters::Named {
    std::string name;
    Parameter value;
};

// Copying, moving and destroying the list need `Named` complete, which it is only from here on.
Parameters::Parameters() = default;
Parameters::Parameters(const Parameters&) = default;
Parameters::Parameters(Parameters&&) noexcept = default;
Parameters& Parameters::operator=(const Parameters&) = default;
Parameters& Parameters::operator=(Parameters&&) noexcept = default;
Parameters::~Parameters() = default;

// Raises the revision only when a name is new or its value differs. Adding may move the list, so a
// pointer from `find` must not be kept across a `set`.
void Parameters::set(std::string_view name, Parameter value) {
    auto found = std::ranges::find(values_, name, &Named::name);
    if (found == values_.end())
        values_.push_back({std::string(name), std::move(value)});
    else if (same(found->value, value))
        return;  // some say it again in every frame
    else
        found->value = std::move(value);
    ++revision_;
}

const Parameter* Parameters::find(std::string_view name) const {
    const auto found = std::ranges::find(values_, name, &Named::name);
    return found == values_.end() ? nullptr : &found->value;
}

bool Parameters::empty() const {
    return values_.empty();
}

float Parameters::number(std::string_view name, float fallback) const {
    return value_or(find(name), fallback);
}

Vec3 Parameters::vector(std::string_view name, Vec3 fallback) const {
    return value_or(find(name), fallback);
}

Color Parameters::color(std::string_view name, Color fallback) const {
    return value_or(find(name), fallback);
}

TextureRef Parameters::texture(std::string_view name) const {
    return value_or(find(name), TextureRef{});
}

Material::Material(std::string program, DrawState draw_state)
    : state(draw_state), program_(std::move(program)), id_(new_id()) {}

MaterialRef Material::plain(Color color, DrawState state) {
    auto material = std::make_shared<Material>(PLAIN, state);
    material->set_color(color);
    return material;
}

void Material::set(std::string_view parameter, Parameter value) {
    parameters_.set(parameter, std::move(value));
}

void Material::set_color(Color color) {
    set("color", color);
}

MaterialRef Material::copy() const {
    // This takes the old id along, hence the new one below. `next_pass` is shared, not copied.
    auto same = std::make_shared<Material>(*this);
    same->id_ = new_id();
    return same;
}

void Material::set_program(std::string path) {
    program_ = std::move(path);
}
