// What of a rig the key pages edit, by the nodes that the host has selected.
#include <bit>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/pages/key_info_selection.h"
#include "kavel/keytools/selected_part.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

enum KeyInfoMode : int {
    NothingShown,
    OneTrack,
    OneDigitPart,
    LimbParts,
    VerticalTrack,
    HorizontalTrack,
    HeadOrNeck,
    OneProp,
};

// The parts of the selected nodes, as long as one track can show them.
struct PartGroup {
    // A mixed group stays mixed: further parts are ignored, so part and count keep the values they
    // had when the first misfit came. Comparing with the last part is enough, because all before
    // it were in its group.
    void Add(int next) {
        if (isMixed) return;
        isMixed = count > 0 && !IsSamePartGroup(part, next);
        part = next;
        ++count;
        isDigitSeen |= IsDigitPartId(next);
        isLimbSeen |= IsLimbPartId(next);
    }

    int part = -1;
    int count = 0;
    bool isMixed = false;
    bool isLimbSeen = false, isDigitSeen = false;
};

// Must run while the group is still empty, because it overwrites isMixed. With the horizontal and
// vertical tracks both chosen, part is Horizontal but two bits are set, so the group is mixed and
// no track is shown. A selected centre without chosen tracks adds nothing, yet it still ends a
// limb-only selection.
void AddCentreOfMass(KavMaster& rig, PartGroup& group) {
    const INode* centre = rig.GetNode(part::Horizontal, 0);
    if (!centre || !centre->Selected()) return;
    keyInfoSelection.limbOrDigitSelectionOnly = 0;
    const int tracks = comTrackSelection.trackMask;
    if (tracks == 0) return;
    group.Add(tracks & COMHorizontal ? part::Horizontal : tracks & COMVertical ? part::Vertical : part::Turn);
    group.isMixed = std::popcount(unsigned(tracks)) > 1;
}

// False when a node has no keys that the pages could show.
bool AddNode(const SkeletonRecord& record, INode* node, PartGroup& group) {
    // The link goes straight into the shared selection, so the last node wins; ReadSelection
    // clears it again when several nodes count. Body track nodes pass without being added, since
    // AddCentreOfMass handles the centre by its chosen tracks.
    int part = 0, link = 0;
    if (!GetMasterPartLink(node, &part, &link) || part == part::Footprints) return false;
    if (IsBodyTrackPartId(part)) return true;
    if (!IsStandardPartId(part) && !IsXtraId(part)) return false;
    KeyInfoSelection& shown = keyInfoSelection;
    shown.selectedLink = link;
    shown.selectedLinkTrack = GetLinkTrackIndex(record, part, link, false);
    if (!IsLimbPartId(part) && !IsDigitPartId(part)) shown.limbOrDigitSelectionOnly = 0;
    group.Add(part);
    // A mixed group of limbs and digits goes on, so that a later node of another kind can still
    // clear limbOrDigitSelectionOnly. Once that is cleared, nothing more can change the answer.
    return !group.isMixed || shown.limbOrDigitSelectionOnly;
}

// Keys that links have of their own can't be edited for several of them.
bool HasOneTrack(const SkeletonRecord& record, const PartGroup& group) {
    // Outside limbs, several links need a shared track, and the head goes by the neck's setting.
    // In a limb, with separate arm links and joined fingers, two fingers still have one track, but
    // an arm link with a finger has not. If both are separate, only a single node passes.
    int limb = 0, digits = 0;
    if (!GetLimbGroupParts(group.part, &limb, &digits))
        return group.count == 1 ||
               !GetSeparateTracks(record, group.part == part::Head ? part::Neck : group.part);
    const bool limbSeparate = GetSeparateTracks(record, limb),
               digitsSeparate = GetSeparateTracks(record, digits);
    if (group.count == 1 || (!limbSeparate && !digitsSeparate)) return true;
    return !(limbSeparate && digitsSeparate) && !(limbSeparate ? group.isLimbSeen : group.isDigitSeen);
}

// Several digits are shown as a limb; only a single one gets the digit mode.
KeyInfoMode ModeOf(const PartGroup& group) {
    const int part = group.part;
    if (IsLimbPartId(part)) return LimbParts;
    if (IsDigitPartId(part)) return group.count == 1 ? OneDigitPart : LimbParts;
    if (part == part::Head || part == part::Neck) return HeadOrNeck;
    if (part == part::Vertical) return VerticalTrack;
    if (part == part::Horizontal) return HorizontalTrack;
    if (IsPropPartId(part)) return OneProp;
    return OneTrack;
}

// Fills in all but the mode, which it returns.
KeyInfoMode ReadSelection(KavMaster& rig) {
    KeyInfoSelection& shown = keyInfoSelection;
    // The selection is shared state, so it starts from nothing on each read; old links would
    // otherwise survive an empty selection.
    shown.selectedPart = shown.selectedGroupPart = shown.selectedLink = shown.selectedLinkTrack = -1;
    shown.limbOrDigitSelectionOnly = 1;
    PartGroup group;
    bool isShown = rig.records.record != nullptr;
    if (isShown) AddCentreOfMass(rig, group);
    Interface* host = GetCOREInterface();
    for (int i = 0; isShown && i < host->SelectedCount(); ++i)
        isShown = AddNode(*rig.records.record, host->SelectedNode(i), group);

    // The flag survives a mixed group of limbs and digits, though the mode is then NothingShown.
    if (!isShown || group.count == 0) shown.limbOrDigitSelectionOnly = 0;
    if (!isShown || group.count == 0 || group.isMixed) {
        shown.selectedLink = shown.selectedLinkTrack = -1;
        return NothingShown;
    }
    shown.selectedPart = shown.selectedGroupPart = group.part;
    if (group.count > 1) shown.selectedLink = shown.selectedLinkTrack = -1;
    // Comes after the reset for several nodes, because these parts use link 0 however many nodes
    // were counted.
    if (group.part == part::Pelvis || IsBodyTrackPartId(group.part))
        shown.selectedLink = shown.selectedLinkTrack = 0;
    const KeyInfoMode mode = ModeOf(group);
    if (HasOneTrack(*rig.records.record, group)) return mode;
    // Without a common track there is no part to edit, but selectedGroupPart stays set and a limb
    // keeps its mode.
    shown.selectedPart = -1;
    return mode == LimbParts ? LimbParts : NothingShown;
}

}  // namespace

// Must be called again after the host's selection, the chosen centre tracks or a separate-tracks
// setting changes, since the result is stored and not followed.
int UpdateSelectedPart(KavMaster& rig) {
    return keyInfoSelection.keyInfoMode = ReadSelection(rig);
}

int GetShownLinkTrack(const KeyTrack& track) {
    return track.separateTracks ? keyInfoSelection.selectedLinkTrack : 0;
}

// The sign is tested first, so that -1 is never made into a track bit.
bool HasShownKey(const KeyTrack& track, int time) {
    const int linkTrack = GetShownLinkTrack(track);
    return linkTrack >= 0 && track.HasLinkKeyAtTime(time, LinkTrackBit(linkTrack));
}

}  // namespace kavel
