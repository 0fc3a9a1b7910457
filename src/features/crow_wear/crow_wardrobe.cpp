/*
 * Hangs skinned meshes on the crow's skeleton and keeps two maps in step: worn_ leads from slot to
 * id, nodes_ from id to mesh node. Putting a thing on clears its slot through remove(), which
 * itself stays silent; the public methods emit changed. The skeleton is looked up on entering the
 * tree, or at the first wear() if it was not there yet.
 */
#include "features/crow_wear/crow_wardrobe.h"

#include <algorithm>

#include "features/crow_anim/crow_materials.h"
#include "features/crow_wear/wearables.h"
#include "platform/base/log.h"
#include "platform/figure/skeleton.h"

void CrowWardrobe::entered() {
    setup();
}

bool CrowWardrobe::setup() {
    if (skeleton_)
        return true;
    Node* crow = parent();
    skeleton_ = crow ? crow->first_below<Skeleton>() : nullptr;
    if (!skeleton_)
        return false;
    // Found once, with the skeleton; without a body mesh the layers keep their default.
    if (const auto* body = crow->find_below<MeshNode>("body*"))
        layers_ = body->layers();
    return true;
}

bool CrowWardrobe::wear(const std::string& id) {
    const Json* item = Wearables::find(id);
    if (!item || !setup())
        return false;
    const std::string& slot = (*item)["slot"].to_text();
    if (is_worn(id))
        return true;
    // The slot is emptied before the mesh is looked up, so a missing mesh leaves it bare, and the
    // branch below has to report that.
    const bool removed = remove(slot);
    const std::string& name = (*item)["mesh"].to_text();
    const MeshRef mesh = Wearables::mesh(name);
    if (!mesh) {
        log_warning("CrowWardrobe: no mesh " + name + " in " + Wearables::MODEL);
        if (removed)
            changed.emit(worn_);
        return false;
    }
    auto& node = skeleton_->make<MeshNode>("Wear_" + id);
    node.set_mesh(mesh);
    // Sharing the skeleton's palette is what makes the mesh follow the crow's bones.
    node.set_bones(skeleton_->palette());
    node.set_layers(layers_);
    CrowMaterials::shared().wear(node);
    nodes_[id] = &node;
    worn_[slot] = id;
    changed.emit(worn_);
    return true;
}

bool CrowWardrobe::remove(const std::string& slot) {
    const auto found = worn_.find(slot);
    if (found == worn_.end())
        return false;
    const auto node = nodes_.find(found->second);
    if (node != nodes_.end()) {
        if (node->second) {
            // It is freed later, so it is hidden now and does not show together with what replaces
            // it.
            node->second->set_visible(false);
            node->second->free_later();
        }
        nodes_.erase(node);
    }
    worn_.erase(found);
    return true;
}

void CrowWardrobe::take_off(const std::string& id) {
    if (const Json* item = Wearables::find(id); item && is_worn(id))
        take_off_slot((*item)["slot"].to_text());
}

void CrowWardrobe::take_off_slot(const std::string& slot) {
    if (remove(slot))
        changed.emit(worn_);
}

void CrowWardrobe::set_outfit(const std::vector<std::string>& ids) {
    Outfit wanted;
    // Unknown ids drop out, and a later id overwrites an earlier one of the same slot.
    for (const std::string& id : ids)
        if (const Json* item = Wearables::find(id))
            wanted[(*item)["slot"].to_text()] = id;
    if (wanted == worn_)
        return;
    // A copy, because remove() erases from worn_ while this loop runs.
    const Outfit before = worn_;
    for (const auto& [slot, id] : before)
        if (const auto kept = wanted.find(slot); kept == wanted.end() || kept->second != id)
            remove(slot);
    // What was kept returns early from wear() and keeps its node; each new thing emits changed by
    // itself.
    for (const auto& [slot, id] : wanted)
        wear(id);
    changed.emit(worn_);
}

bool CrowWardrobe::is_worn(const std::string& id) const {
    return std::ranges::any_of(worn_, [&](const auto& entry) { return entry.second == id; });
}

MeshNode* CrowWardrobe::node_of(const std::string& id) const {
    const auto found = nodes_.find(id);
    return found == nodes_.end() ? nullptr : found->second.get();
}
