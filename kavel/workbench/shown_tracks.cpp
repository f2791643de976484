/*
 * Keeps the list of tracks on show in step with the selection of the track view and with the kind
 * of curve. The list lives in GetWorkbenchRigs() as weak references; GetShownTracks reads it as a
 * copy and SetShownTracks replaces it as a whole, so callers may work on the copy while the list
 * changes. CollectSelectedRigTracks takes the view's selection into the list, and
 * SelectShownTracks goes the other way.
 */
#include "kavel/workbench/shown_tracks.h"

#include <algorithm>
#include <string>

#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/display_modes.h"
#include "kavel/workbench/window/workbench_window.h"
#include "kavel/workbench/workbench_rigs.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/scene/node.h"
#include "platform/host/track_view/track_sets.h"

namespace kavel {
namespace {

// Deleting and creating go by this one name, so ApplyTrackSet replaces its former set instead of
// piling up new ones.
constexpr char kTrackSet[] = "QVTR Track Set";

using Tracks = std::vector<KavSlaveControl*>;

bool Contains(const Tracks& tracks, const KavSlaveControl* track) {
    return std::find(tracks.begin(), tracks.end(), track) != tracks.end();
}

// The track of another part in the same rig, or null for a track without a master.
KavSlaveControl* CentreTrack(const KavSlaveControl& track, int part) {
    return track.master ? GetPartController(*track.master, part, 0) : nullptr;
}

void SetShownTracks(const Tracks& tracks) {
    std::vector<WeakReference>& shown = GetWorkbenchRigs().shownTracks;
    shown.clear();
    for (KavSlaveControl* track : tracks) shown.emplace_back(track);
}

void SelectShownTracks() {
    TrackView* view = workbenchWindow.trackView;
    if (!view) return;
    // This call clears the selection; those in the loop pass false to add to it.
    view->SelectTrack(nullptr, true);
    for (KavSlaveControl* track : GetShownTracks()) view->SelectTrack(track, false);
}

}  // namespace

Tracks GetShownTracks() {
    Tracks tracks;
    for (const WeakReference& shown : GetWorkbenchRigs().shownTracks) {
        // A track that has been deleted leaves an empty reference, which is passed over. The cast
        // relies on SetShownTracks, which puts nothing but KavSlaveControl into the list.
        if (ReferenceMaker* track = shown.Get()) tracks.push_back(static_cast<KavSlaveControl*>(track));
    }
    return tracks;
}

Tracks GetWorkbenchTracks() {
    Tracks tracks;
    for (const WorkbenchTrack& listed : GetWorkbenchRigs().tracks) {
        if (KavSlaveControl* track = listed.Controller()) tracks.push_back(track);
    }
    return tracks;
}

// Without a track view the loop does not run, and the list becomes empty.
void CollectSelectedRigTracks() {
    Tracks selected;
    TrackView* view = workbenchWindow.trackView;
    for (int i = 0; view && i < view->SelectedCount(); ++i) {
        ReferenceMaker* track = view->Selected(i);
        // The class ID is what makes the cast below valid; anything else that the user selected is
        // left out.
        if (track && track->ClassID() == SLAVE_CONTROL_CLASS_ID)
            selected.push_back(static_cast<KavSlaveControl*>(track));
    }
    SetShownTracks(selected);
}

void PruneShownTracks() {
    const Tracks listed = GetWorkbenchTracks();
    Tracks shown = GetShownTracks();
    std::erase_if(shown, [&listed](const KavSlaveControl* track) { return !Contains(listed, track); });
    SetShownTracks(shown);
}

void SyncCentreOfMassTracks() {
    const bool showsPositions = IsPositionalCurveKind(curveDisplay.curveKind);
    Tracks synced;
    const auto add = [&synced](KavSlaveControl* track) {
        // Two shown tracks may lead to the same one, which is then added once. A missing one is
        // dropped.
        if (track && !Contains(synced, track)) synced.push_back(track);
    };
    for (KavSlaveControl* track : GetShownTracks()) {
        // With positions on show, a Turn track gives way to Horizontal and Vertical. With
        // rotations, Horizontal and Vertical of one rig both lead to its Turn, which is listed
        // once. Other tracks stay as they are.
        if (showsPositions && track->part == part::Turn) {
            add(CentreTrack(*track, part::Horizontal));
            add(CentreTrack(*track, part::Vertical));
        } else {
            add(!showsPositions && IsComPositionPart(track->part) ? CentreTrack(*track, part::Turn) : track);
        }
    }
    SetShownTracks(synced);
}

void ApplyTrackSet() {
    TrackView* view = workbenchWindow.trackView;
    auto* sets = static_cast<TrackSetManager*>(GetCOREInterface(TRACK_SET_MANAGER_INTERFACE));
    if (!view || !sets || view->Call(TrackView::CAN_USE_TRACK_SETS) != 1) return;
    // The view lets go of the set before it is deleted.
    view->Call(TrackView::SHOW_NO_TRACK_SET);
    sets->Delete(kTrackSet);

    // Two parallel lists: names[i] belongs to items[i], so each push to one needs its push to the
    // other.
    std::vector<ReferenceMaker*> items;
    std::vector<std::string> names;
    const auto add = [&](INode* node) {
        if (!node) return;
        items.push_back(node);
        names.emplace_back(node->Name());
    };
    for (const WorkbenchTrack& listed : GetWorkbenchRigs().tracks) {
        KavSlaveControl* track = listed.Controller();
        if (!track) continue;
        items.push_back(track);
        names.push_back(listed.name);
        // Tied to the Turn track, so that the footprints come in beside it and not again with
        // every other part of the rig.
        if (track->part == part::Turn) add(track->master->GetNode(part::Footprints, 0));
        for (INode* attached : CollectAttachedNodes(*track)) add(attached);
    }
    if (!items.empty()) view->Call(TrackView::SHOW_TRACK_SET, sets->Create(items, names, kTrackSet));
}

void ApplyDisplayModesToShownTracks() {
    // Comes first because it may swap tracks; the modes and the selection then go to those that
    // take their place.
    SyncCentreOfMassTracks();
    for (KavSlaveControl* track : GetShownTracks()) ApplyDisplayModes(*track);
    SelectShownTracks();
}

KavSlaveControl* ResolveShownTrack(int i) {
    const Tracks listed = GetWorkbenchTracks();
    if (i < 0 || i >= int(listed.size())) return nullptr;
    const bool showsPositions = IsPositionalCurveKind(curveDisplay.curveKind);
    const auto isShownInstead = [&](const KavSlaveControl* other) {
        return other->master == listed[i]->master &&
               (showsPositions ? IsComPositionPart(other->part) : other->part == part::Turn);
    };
    const bool isReplaced =
        showsPositions ? listed[i]->part == part::Turn : IsComPositionPart(listed[i]->part);
    const auto found = isReplaced ? std::find_if(listed.begin(), listed.end(), isShownInstead) : listed.end();
    return found == listed.end() ? listed[i] : *found;
}

void ShowWorkbenchTrack(int i) {
    KavSlaveControl* track = ResolveShownTrack(i);
    // An index outside the list empties the shown tracks, and SelectShownTracks then clears the
    // selection too.
    SetShownTracks(track ? Tracks{track} : Tracks());
    if (workbenchWindow.trackView && track) workbenchWindow.trackView->ShowTrack(track);
    SelectShownTracks();
}

void ShowFirstWorkbenchTrack() {
    ShowWorkbenchTrack(0);
}

void RedrawShownTracks() {
    // Takes over the user's selection first, so it is the selected tracks whose dependents are
    // told.
    CollectSelectedRigTracks();
    for (KavSlaveControl* track : GetShownTracks())
        track->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
}

}  // namespace kavel
