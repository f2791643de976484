/*
 * Keeps one node below the root of the host's track view with one item per holder class,
 * recognised by class id and not by name. EnsureTrackViewGlobalNodes adds what is absent, so
 * repeated calls make no duplicates, while FindGlobalHolder only looks. The reservoir's holder
 * passes saving, loading and the listing of files on to functions outside it.
 */
#include "kavel/plugin/global_holders.h"

#include "kavel/mixer/window/mixer_main.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/track_view/track_tree.h"

namespace kavel {
namespace {

constexpr Class_ID GLOBAL_NODE_ID(0x71A05CAA, 0x45DA6FCF);  // of the node and of its items

Control* FindItem(const ITrackViewNode& node, Class_ID id) {
    for (int i = 0; i < node.ItemCount(); ++i) {
        // A slot can be null, so it is tested before its class id is asked.
        Control* item = node.Item(i);
        if (item && item->ClassID() == id) return item;
    }
    return nullptr;
}

// The description gives both the id to look for and the object to add. If Create answers null the
// node stays as it is, and the next call tries again.
void EnsureItem(ITrackViewNode& node, PluginClass holder, const char* name) {
    ClassDesc2* description = ClassDescriptor(holder);
    if (FindItem(node, description->ClassID())) return;
    auto* made = static_cast<Control*>(description->Create());
    if (made) node.AddItem(made, name, GLOBAL_NODE_ID);
}

}  // namespace

void EnsureTrackViewGlobalNodes() {
    ITrackViewNode* root = GetCOREInterface()->TrackViewRoot();
    ITrackViewNode* node = root->FindNode(GLOBAL_NODE_ID);
    if (!node) {
        node = CreateITrackViewNode();
        root->AddNode(node, "Kavel", GLOBAL_NODE_ID);
    }
    EnsureItem(*node, PluginClass::GlobMain2, "GlobMain");
    EnsureItem(*node, PluginClass::TvReservoir, "Reservoir");
}

// Null when the node itself is absent, as well as when it has no such item.
Control* FindGlobalHolder(Class_ID id) {
    ITrackViewNode* node = GetCOREInterface()->TrackViewRoot()->FindNode(GLOBAL_NODE_ID);
    return node ? FindItem(*node, id) : nullptr;
}

void TvReservoir::GetClassName(CStr& name) {
    name = LoadResourceCStr(text::MixerReservoir);
}

ReferenceTarget* TvReservoir::Clone(RemapDir& remap) {
    auto* copy = new TvReservoir;
    BaseClone(this, copy, remap);
    return copy;
}

void TvReservoir::EnumAuxFiles(AssetEnumCallback& callback, unsigned flags) {
    EnumerateReservoirFiles(callback, flags);
}

IOResult TvReservoir::Save(ISave* save) {
    return SaveNamedSelections(save);
}

IOResult TvReservoir::Load(ILoad* load) {
    return LoadNamedSelections(load);
}

}  // namespace kavel
