// Extra tracks travel in files on nodes of their own, the carriers, among the other objects. What a file
// brought is merged into the scene, and the tracks go from there to the rig.
#include <algorithm>
#include <string>

#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/host_objects/host_object_fitting.h"
#include "kavel/files/host_objects/host_object_roles.h"
#include "kavel/files/host_objects/host_object_scene.h"
#include "kavel/files/resources.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/controllers/list_controller.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/object.h"

namespace kavel {
namespace {

// The three extra tracks of a node: which reference holds it, and which part of a carrier's transform.
struct Channel {
    // The value that SubAnimRecord::channel holds: 1 for rotation, 2 for scale, 4 for position.
    // The reference below is an index among those of KavelSubAnims, and the numbers of the two
    // don't match.
    int bit;
    int reference;
    Control* (Control::*part)();
    bool (Control::*setPart)(Control*);
    bool (KavelSubAnims::*counts)();
};
constexpr Channel kPosition{4, 3, &Control::PositionPart, &Control::SetPositionPart,
                            &KavelSubAnims::GetPosSubAnimParam};
constexpr Channel kRotation{1, 2, &Control::RotationPart, &Control::SetRotationPart,
                            &KavelSubAnims::GetRotSubAnimParam};
constexpr Channel kScale{2, 1, &Control::ScalePart, &Control::SetScalePart,
                         &KavelSubAnims::GetScaleSubAnimParam};

// Null when the link has no track control or when that control has no extra tracks.
KavelSubAnims* FindExtraTracks(KavMaster& master, int part, int link) {
    KavSlaveControl* control = GetTrackControl(master, part, link);
    return control ? control->subAnims : nullptr;
}

// Carriers are deleted after a merge, so the rig must get a track of its own and not share theirs.
Control* CloneOf(Control* track) {
    DefaultRemapDir remap;
    return static_cast<Control*>(remap.CloneRef(track));
}

// A missing track and one that isn't a list count as empty, just as a list without controllers
// does.
bool HasEntries(ReferenceTarget* track) {
    auto* list =
        track ? static_cast<IListControl*>(track->GetInterface(IListControl::INTERFACE_ID)) : nullptr;
    return list && list->Count() > 0;
}

// Without a selection every track is wanted. Otherwise part, link and channel must all agree; the
// carrier's name plays no role.
bool IsChosen(const HostObjectAnims& table, const SubAnimRecord& track) {
    if (!table.useSelectedControllers) return true;
    return std::any_of(table.selectedControllers.begin(), table.selectedControllers.end(),
                       [&track](const SubAnimRecord& chosen) {
                           return chosen.part == track.part && chosen.link == track.link &&
                                  chosen.channel == track.channel;
                       });
}

// False without such a link.
bool TakeExtraTracks(const HostObjectAnims& table, const SubAnimRecord& record, INode& carrier) {
    // Copies the tracks named by the record's channel from the carrier's transform to the link.
    // Vertical is refused, as is a carrier without a controller. A transform that lacks the wanted
    // part is passed over without making the result false.
    KavelSubAnims* tracks = FindExtraTracks(*table.master, record.part, record.link);
    if (!tracks || !carrier.Controller() || record.part == part::Vertical) return false;
    for (const Channel& channel : {kScale, kRotation, kPosition}) {
        Control* track = record.channel & channel.bit ? (carrier.Controller()->*channel.part)() : nullptr;
        if (!track) continue;
        track = CloneOf(track);
        // Only positions are lengths and grow with the rig's height; rotations and scales are the
        // same on a rig of any size.
        if (channel.bit == kPosition.bit) track->RescaleWorldUnits(GetHeightGrowth(table));
        tracks->ReplaceReference(channel.reference, track);
    }
    return true;
}

}  // namespace

// Tracks that are switched off move nothing: collapsed ones are part of the rig's keys. Elsewhere they would
// count.
void HostObjectAnims::CollectSubAnimRecords() {
    // Clearing comes before the early return, so that a rig driven by motion flow ends with an
    // empty table and not with former records.
    subAnims.clear();
    if (IsDrivenByMotionFlow(*master)) return;  // which plays without them
    ForEachLink(*master, [this](int part, int link) {
        KavelSubAnims* tracks = FindExtraTracks(*master, part, link);
        if (!tracks) return;
        for (const Channel& channel : {kPosition, kRotation, kScale}) {
            // A track needs entries and must be switched on. A link with both position and scale
            // tracks gets two records, with channels 4 and 2, and so two carriers.
            if (!HasEntries(tracks->GetReference(channel.reference)) || !(tracks->*channel.counts)())
                continue;
            SubAnimRecord& record = subAnims.emplace_back();
            record.part = part;
            record.link = link;
            record.channel = channel.bit;
        }
    });
}

// Makes a new node whose transform holds a copy of the record's track. Null, and no node made,
// when there is no such track. The channel must be exactly one of the three bits.
INode* MakeSubAnimCarrier(const HostObjectAnims& table, const SubAnimRecord& record) {
    KavelSubAnims* tracks = FindExtraTracks(*table.master, record.part, record.link);
    for (const Channel& channel : {kRotation, kScale, kPosition}) {
        if (record.channel != channel.bit) continue;
        // A track that the record brings itself goes before the one that the rig has now.
        Control* track = record.track ? record.track.get()
                         : tracks     ? static_cast<Control*>(tracks->GetReference(channel.reference))
                                      : nullptr;
        if (!track) continue;
        INode* carrier = GetCOREInterface()->NewNode(new DummyObject);
        carrier->SetName(("Z7A1K" + std::to_string(table.subAnims.size())).c_str());
        (carrier->Controller()->*channel.setPart)(CloneOf(track));
        return carrier;
    }
    return nullptr;
}

// Carriers are taken out first, so that only real objects are moved to the rig's place and matched
// by name. The result lists each name that was found nowhere once, and one more text if a wanted
// extra track could not be taken.
std::vector<std::string> HostObjectAnims::MergeHostObjectScene() {
    const int now = GetCOREInterface()->GetTime();
    std::vector<INode*> merged = MergeObjects(*this);
    std::vector<std::string> missing;
    bool hasAllTracks = true;
    for (const SubAnimRecord& record : subAnims) {
        INode* carrier = FindNodeByName(merged, record.name);
        // Tracks that the user didn't ask for are not tried and so can't be reported as missing.
        if (loadControllers && IsChosen(*this, record))
            hasAllTracks &= carrier && TakeExtraTracks(*this, record, *carrier);
        if (!carrier) continue;
        // The carrier leaves the list before it is deleted, whether its tracks were taken or not;
        // otherwise MoveToScene would get a pointer to a deleted node.
        std::erase(merged, carrier);
        carrier->Delete(now, true);
    }
    MoveToScene(merged, GetRigPlacement(*master, GetCOREInterface()->GetAnimStart()));
    subAnims.clear();
    selectedControllers.clear();

    selectedNodes.clear();
    // With the table emptied as well, the loop over the objects below has nothing to do and
    // reports no names.
    if (!loadHostObjects) {
        objects.clear();
        for (INode* node : merged) node->Delete(now, true);
    } else if (useSelectedObjects) {
        for (const std::string& name : selectedNames)
            if (INode* node = FindNodeByName(merged, name)) selectedNodes.push_back(node);
    }
    for (Object& object : objects) {
        const std::string& name = object.record.name;
        object.node = FindNodeByName(merged, name);
        // A name that the file didn't bring but that the scene has is not reported, though its
        // entry stays without a node.
        const bool isMissing = !object.node && !GetCOREInterface()->FindNode(name.c_str());
        if (isMissing && std::find(missing.begin(), missing.end(), name) == missing.end())
            missing.push_back(name);
    }
    if (!hasAllTracks) missing.push_back(LoadResourceCStr(text::ExtraTracks).Data());
    return missing;
}

// With the selection in use and nothing selected, no node is wanted.
bool HostObjectAnims::IsWanted(INode* node) const {
    return !useSelectedObjects ||
           std::find(selectedNodes.begin(), selectedNodes.end(), node) != selectedNodes.end();
}

}  // namespace kavel
