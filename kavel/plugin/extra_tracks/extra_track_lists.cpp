/*
 * Manages the lists of extra position, rotation and scale controllers on a node. It decides which
 * controllers a list may take, appends copies of them, and collapses position and rotation lists.
 * ChooseTracksToCollapse narrows a selection down to the nodes worth collapsing, and
 * CollapseExtraTrack then does one kind on one node with options that apply to that call only.
 */
#include "kavel/plugin/extra_tracks/extra_track_lists.h"

#include <map>

#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anim_collapse.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/extra_tracks/track_queries.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/cloning.h"

namespace kavel {

static Control* ListOf(const KavelSubAnims& tracks, ExtraTrack kind) {
    return kind == ExtraTrack::Position   ? tracks.positionTrack
           : kind == ExtraTrack::Rotation ? tracks.rotationTrack
                                          : tracks.scaleTrack;
}

// Rotation and scale each accept a single super class. Position accepts two, less one refused
// class, and null is refused for every kind.
bool IsSubAnimControllerAllowed(ExtraTrack kind, Control* controller) {
    constexpr Class_ID REFUSED_POSITION_CLASS_ID(0x79697D2A, 0xF2B8A1C8);
    if (!controller) return false;
    const unsigned type = controller->SuperClassID();
    if (kind == ExtraTrack::Rotation) return type == SUPER_CLASS_ROTATION;
    if (kind == ExtraTrack::Scale) return type == SUPER_CLASS_SCALE;
    return (type == SUPER_CLASS_POSITION || type == SUPER_CLASS_POSITION_OTHER) &&
           !(controller->ClassID() == REFUSED_POSITION_CLASS_ID);
}

void AppendExtraTrack(KavSlaveControl& control, ExtraTrack kind, Control& controller, bool onlyIfMissing) {
    if (!control.subAnims) return;
    Control* list = ListOf(*control.subAnims, kind);
    // With onlyIfMissing, one entry of the same class is enough to leave the list as it is.
    if (!list || (onlyIfMissing && FindSubAnimOfClass(list, controller.ClassID()))) return;
    // The rig's record goes before the track's own: undo restores its pose last. In a script this opens the
    // step.
    if (control.master) SaveUndo(*control.master, 0);
    DefaultRemapDir remap;
    // The list gets a clone, so the controller passed in remains the caller's.
    ReferenceTarget* copy = remap.CloneRef(&controller);
    // The copy goes to the last slot: with 3 subs that is index 2. If the list refuses it, nothing
    // else holds the copy, so it is deleted here.
    if (copy && !list->AssignController(copy, list->NumSubs() - 1)) copy->DeleteThis();
}

// Keeps the order of the tracks passed in. A node qualifies with a position or rotation entry to
// collapse; a scale entry alone doesn't count.
std::vector<KavSlaveControl*> ChooseTracksToCollapse(const std::vector<KavSlaveControl*>& tracks) {
    std::map<KavMaster*, bool> takesKeys;
    std::vector<KavSlaveControl*> chosen;
    for (KavSlaveControl* track : tracks) {
        const KavelSubAnims* lists = track->subAnims;
        if (!lists || (!EntryToCollapse(lists->positionTrack) && !EntryToCollapse(lists->rotationTrack)))
            continue;
        const auto [rig, isNew] = takesKeys.try_emplace(track->master);
        // Asked once for each rig, at its first qualifying track; later tracks of that rig reuse
        // the answer.
        if (isNew) rig->second = !IsOwnMotionHidden(*track->master);
        if (rig->second) chosen.push_back(track);
    }
    return chosen;
}

void CollapseExtraTrack(KavSlaveControl& control, ExtraTrack kind, bool perFrame, bool keep) {
    KavelSubAnims* tracks = control.subAnims;
    if (!tracks || !EntryToCollapse(ListOf(*tracks, kind))) return;
    // The collapse takes these options from the tracks' parameters, not as arguments, so they are
    // set for the call and put back after it. Undo is suspended only while they change, not during
    // the collapse itself.
    const auto setOptions = [tracks](bool perFrame, bool keep) {
        const SuspendedHold noUndo;  // they are as before in the end
        tracks->SetPerFrameParam(perFrame);
        tracks->SetKeepParam(keep);
    };
    // Must be read before the first setOptions, which overwrites both.
    const bool formerPerFrame = tracks->GetPerFrameParam(), formerKeep = tracks->GetKeepParam();
    setOptions(perFrame, keep);
    if (kind == ExtraTrack::Position) tracks->CollapsePosition(GetCollapseRange(control));
    if (kind == ExtraTrack::Rotation) tracks->CollapseRotation(GetCollapseRange(control));
    setOptions(formerPerFrame, formerKeep);
}

}  // namespace kavel
