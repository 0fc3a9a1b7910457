/*
 * Keeps coarser forms in one locked table, by mesh id. An entry holds its mesh weakly, so it does
 * not keep the mesh alive, and each new entry first sweeps out those whose mesh is gone.
 */
#include "platform/space/coarser_forms.h"

#include <mutex>
#include <unordered_map>

#include "platform/space/mesh.h"

namespace {

struct Kept {
    std::weak_ptr<Mesh> mesh;
    std::shared_ptr<const CoarserForms> forms;
};
std::mutex mutex;
std::unordered_map<std::uint64_t, Kept> kept;  // by the mesh's number

}  // namespace

void keep_coarser_forms(const std::shared_ptr<Mesh>& mesh, CoarserForms forms) {
    const std::scoped_lock lock(mutex);
    std::erase_if(kept, [](const auto& item) { return item.second.mesh.expired(); });
    kept[mesh->id()] = {mesh, std::make_shared<const CoarserForms>(std::move(forms))};
}

std::shared_ptr<const CoarserForms> coarser_forms(const Mesh& mesh) {
    static const auto none = std::make_shared<const CoarserForms>();
    const std::scoped_lock lock(mutex);
    const auto found = kept.find(mesh.id());
    // The caller shares ownership, so its forms outlive a later replacement in the table.
    return found == kept.end() ? none : found->second.forms;
}
