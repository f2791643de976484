// How the host objects of a clip go over into the next one. Clips of a rig have none.
#include <algorithm>

#include "kavel/mixer/clip.h"
#include "kavel/mixer/mix_edit.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "platform/host/base/tab.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

INodeTab NodesOf(BaseMixer& mixer) {
    INodeTab nodes;
    mixer.GetNodes(nodes);
    return nodes;
}

// Places in the mixer's nodes, in the order given.
std::vector<int> IndicesOf(BaseMixer& mixer, const INodeTab& wanted) {
    const INodeTab nodes = NodesOf(mixer);
    std::vector<int> indices;
    // Nodes that the mixer doesn't have are dropped, so the result may be shorter than the list
    // asked for. With mixer nodes {A, B}, wanted {B, X, A} gives {1, 0}.
    for (INode* node : wanted) {
        const auto place = std::find(nodes.begin(), nodes.end(), node);
        if (place != nodes.end()) indices.push_back(int(place - nodes.begin()));
    }
    return indices;
}

// The way back from IndicesOf, except that nothing is dropped: an index out of range, such as the
// -1 for no parent, gives a null entry, so that places in the result still match places in
// indices.
void ListNodes(BaseMixer& mixer, const std::vector<int>& indices, INodeTab& out) {
    const INodeTab nodes = NodesOf(mixer);
    out.SetCount(0);
    for (int i : indices) {
        INode* const node = i >= 0 && i < nodes.Count() ? nodes[i] : nullptr;
        out.Append(1, &node);
    }
}

}  // namespace

int MXclip::IsTavoClip() {
    return mixer->IsTavoMixer();
}

AssetUser MXclip::GetMapFileAsset() {
    return IsTavoClip() && source ? source->mapFile : AssetUser();
}

void MXclip::GetVelocityBlends(INodeTab& nodes) {
    ListNodes(*mixer, settings.velocityBlends, nodes);
}

void MXclip::SetVelocityBlends(const INodeTab& nodes) {
    if (!IsTavoClip()) return;
    // Made before the first change, so that the edit spans both settings. The other setters do the
    // same, after their checks, so a refused call makes no edit.
    const MixEdit edit(*mixer, text::ChangeTransition);
    settings.isSet = 1;
    settings.velocityBlends = IndicesOf(*mixer, nodes);
}

void MXclip::GetSubBlendNodes(INodeTab& nodes) {
    ListNodes(*mixer, settings.subBlendNodes, nodes);
}

// Those that were there keep their parents; new ones hang from the first velocity blend.
void MXclip::SetSubBlendNodes(const INodeTab& nodes) {
    if (!IsTavoClip()) return;
    const MixEdit edit(*mixer, text::ChangeTransition);
    // Copied before the lists are cleared, as the lookups below need the old state. The two lists
    // run parallel: entry i of the parents belongs to node i, so they must be as long as each
    // other.
    const std::vector<int> former = settings.subBlendNodes, formerParents = settings.subBlendNodesParents;
    settings.subBlendNodes.clear();
    settings.subBlendNodesParents.clear();
    const auto add = [&](int node, int parent) {
        settings.subBlendNodes.push_back(node);
        settings.subBlendNodesParents.push_back(parent);
    };
    const std::vector<int> wanted = IndicesOf(*mixer, nodes);
    const auto placeOf = [&](int node) {
        const auto place = std::find(former.begin(), former.end(), node);
        return place == former.end() ? -1 : int(place - former.begin());
    };
    // Two passes, so kept nodes come before new ones, whatever the order asked for. Former nodes
    // {3, 5} with parents {0, 3}, wanted {5, 7, 3} and first velocity blend 1 give nodes {5, 3, 7}
    // with parents {3, 0, 1}.
    for (int node : wanted)
        if (placeOf(node) >= 0) add(node, formerParents[placeOf(node)]);
    for (int node : wanted)
        if (placeOf(node) < 0) add(node, settings.velocityBlends.empty() ? -1 : settings.velocityBlends[0]);
}

void MXclip::GetSubBlendNodesParents(INodeTab& nodes) {
    std::vector<int> parents;
    // Gives one entry per sub-blend node. A node without a valid parent gets -1, which ListNodes
    // turns into null.
    for (std::size_t i = 0; i < settings.subBlendNodes.size(); ++i)
        parents.push_back(settings.FindSubBlendParent(i) < 0 ? -1 : settings.subBlendNodesParents[i]);
    ListNodes(*mixer, parents, nodes);
}

void MXclip::SetSubBlendNodesParents(const INodeTab& nodes) {
    const std::vector<int> parents = IndicesOf(*mixer, nodes);
    // Parents go by place, so the counts must match. A node that the mixer doesn't have makes the
    // list shorter, and then nothing is changed.
    if (!IsTavoClip() || parents.size() != settings.subBlendNodes.size()) return;
    const MixEdit edit(*mixer, text::ChangeTransition);
    settings.subBlendNodesParents = parents;
}

void MXclip::SetTransYawPitchRoll(bool yaw, bool pitch, bool roll) {
    if (!IsTavoClip()) return;
    const MixEdit edit(*mixer, text::ChangeTransition);
    settings.rotation = {yaw, pitch, roll};
}

void MXclip::GetTransYawPitchRoll(bool* yaw, bool* pitch, bool* roll) {
    // For a rig's clip the outputs are left untouched, here and in the two getters below, so
    // callers must set them beforehand.
    if (!IsTavoClip()) return;
    const auto& on = settings.rotation.on;
    *yaw = on[0], *pitch = on[1], *roll = on[2];
}

void MXclip::SetTransYawPitchRollAngles(float yaw, float pitch, float roll) {
    if (!IsTavoClip()) return;
    const MixEdit edit(*mixer, text::ChangeTransition);
    settings.angles[0] = yaw, settings.angles[1] = pitch, settings.angles[2] = roll;
}

void MXclip::GetTransYawPitchRollAngles(float* yaw, float* pitch, float* roll) {
    if (!IsTavoClip()) return;
    *yaw = settings.angles[0], *pitch = settings.angles[1], *roll = settings.angles[2];
}

void MXclip::SetTransXYZ(bool x, bool y, bool z) {
    if (!IsTavoClip()) return;
    const MixEdit edit(*mixer, text::ChangeTransition);
    settings.position = {x, y, z};
}

void MXclip::GetTransXYZ(bool* x, bool* y, bool* z) {
    if (!IsTavoClip()) return;
    const auto& on = settings.position.on;
    *x = on[0], *y = on[1], *z = on[2];
}

}  // namespace kavel
