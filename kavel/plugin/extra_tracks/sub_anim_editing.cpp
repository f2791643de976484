// How extra tracks are edited: in the motion panel, in their own dialog, and by the controllers put into
// them.
#include <utility>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/rig_extra_tracks.h"
#include "kavel/plugin/extra_tracks/sub_anim_collapse.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/extra_tracks/track_queries.h"
#include "kavel/plugin/master/changed_nodes.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/notification_state.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/controllers/list_controller.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

using namespace extra_tracks_dialog;

// The class of controller that RefuseEntries removes from the list of extra positions.
constexpr Class_ID REFUSED_POSITION_CLASS_ID(0x79697D2A, 0xF2B8A1C8);

// Ties a check box to the functions that read and write its option. OpenOptions and the dialog
// procedure both go through the table, so a new option needs a row there and no code of its own.
struct Option {
    int control;
    bool (KavelSubAnims::*get)();
    void (KavelSubAnims::*set)(bool);
};
constexpr Option OPTIONS[] = {
    {PositionCounts, &KavelSubAnims::GetPosSubAnimParam, &KavelSubAnims::SetPosSubAnimParam},
    {RotationCounts, &KavelSubAnims::GetRotSubAnimParam, &KavelSubAnims::SetRotSubAnimParam},
    {ScaleCounts, &KavelSubAnims::GetScaleSubAnimParam, &KavelSubAnims::SetScaleSubAnimParam},
    {KeepKeys, &KavelSubAnims::GetKeepParam, &KavelSubAnims::SetKeepParam},
    {KeyEveryFrame, &KavelSubAnims::GetPerFrameParam, &KavelSubAnims::SetPerFrameParam},
};

void OpenOptions(HWND dialog, KavelSubAnims& tracks) {
    // These two boxes are no stored options: they start checked each time the dialog opens, and
    // are read only when the collapse button is pressed.
    for (int both : {CollapsePositionToo, CollapseRotationToo}) CheckDlgButton(dialog, both, 1);
    for (const Option& option : OPTIONS) CheckDlgButton(dialog, option.control, (tracks.*option.get)());
    if (const KavSlaveControl* owner = tracks.Owner()) {
        const auto enable = [dialog](int control, bool on) { EnableWindow(GetDlgItem(dialog, control), on); };
        // Disabled boxes stay checked, so CollapseChecked still calls the collapse for them. That
        // ends early when the track has no entry with motion.
        for (int control : {PositionCounts, CollapsePositionToo}) enable(control, owner->part != part::Turn);
        for (int control : {RotationCounts, CollapseRotationToo})
            enable(control, owner->part != part::Horizontal);
        enable(ScaleCounts, !IsBodyTrackPartId(owner->part));
    }
    PlaceWindowNearCursor(dialog);
}

// The dialog has done its work as soon as something was collapsed.
void CollapseChecked(HWND dialog, KavelSubAnims& tracks) {
    KavSlaveControl* owner = tracks.Owner();
    if (!owner) return;
    const bool position = IsDlgButtonChecked(dialog, CollapsePositionToo);
    const bool rotation = IsDlgButtonChecked(dialog, CollapseRotationToo);
    // The range is asked for again before the second collapse, because the first may have written
    // keys that make it longer.
    if (position) tracks.CollapsePosition(GetCollapseRange(*owner));
    if (rotation) tracks.CollapseRotation(GetCollapseRange(*owner));
    if (position || rotation) EndDialog(dialog, 1);
}

std::intptr_t SubAnimParamsDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, GWL_USERDATA, lParam);
        OpenOptions(dialog, *reinterpret_cast<KavelSubAnims*>(lParam));
        return 1;
    }
    // Null for messages that come before WM_INITDIALOG has stored the tracks; these go to the
    // default handling.
    auto* tracks = reinterpret_cast<KavelSubAnims*>(GetWindowLong(dialog, GWL_USERDATA));
    if (message != WM_COMMAND || !tracks) return 0;
    const int id = LOWORD(wParam);
    // Begun for each command and closed by AcceptUndo below, so that the change of an option, or
    // both collapses together, make one undo step.
    theHold.Begin();
    for (const Option& option : OPTIONS) {
        if (option.control == id) (tracks->*option.set)(IsDlgButtonChecked(dialog, id) != 0);
    }
    if (id == CollapseButton) CollapseChecked(dialog, *tracks);
    // Reached even after CollapseChecked has called EndDialog, which only marks the dialog to be
    // closed once this procedure has returned. An early return above would leave the hold open.
    AcceptUndo(text::KavelExtraTracks);
    // Cancel does the same as OK: the options were written when they were clicked, and only undo
    // brings them back.
    if (id == IDOK || id == IDCANCEL) EndDialog(dialog, 1);
    return 1;
}

}  // namespace

void KavelSubAnims::EditTrackParams(int, ParamDimension*, const char*, HWND, IObjParam*, unsigned) {
    const KavSlaveControl* owner = Owner();
    // The vertical part opens no dialog of its own. The dialog below is modal, so this object has
    // to stay alive until it is closed.
    if (!owner || owner->part == part::Vertical) return;
    DialogBoxParam(resourceLibrary, extra_tracks_dialog::Dialog, GetCOREInterface()->MainWindow(),
                   SubAnimParamsDlgProc, reinterpret_cast<LPARAM>(this));
}

void KavelSubAnims::BeginEditTracks(KavMaster* master, IObjParam* ip, unsigned flags, Animatable* previous) {
    // Stored before the checks, and with open still false. Thus ReopenTrackEditing can try again
    // with the same arguments when a mode or option that stops it here has changed.
    editing_ = {false, master, ip, flags};
    const SkeletonRecord* record = master ? master->records.record : nullptr;
    if (!ip || ip->MotionShown() != 1 || !subAnimOptions.manipSubAnims || NumSubs() == 0 || !record) return;
    if (IsDrivenByMotionFlow(*master) || master->modes.mixerMode || record->figureMode) return;
    for (Control* track : {positionTrack, rotationTrack, scaleTrack}) {
        if (track) track->BeginEditParams(ip, flags, previous);
    }
    editing_.open = true;
}

void KavelSubAnims::EndEditTracks(KavMaster*, IObjParam* ip, unsigned flags, Animatable* next) {
    // Forgets the arguments in any case, but closes the tracks only if BeginEditTracks got as far
    // as opening them. A second call does nothing.
    if (!std::exchange(editing_, {}).open) return;
    for (Control* track : {positionTrack, rotationTrack, scaleTrack}) {
        if (track) track->EndEditParams(ip, flags, next);
    }
}

void KavelSubAnims::ReopenTrackEditing() {
    // Has to be a copy, because EndEditTracks empties the original before BeginEditTracks needs
    // it.
    const auto shown = editing_;  // without a panel while the node isn't selected
    EndEditTracks(shown.master, shown.ip, shown.flags, nullptr);
    BeginEditTracks(shown.master, shown.ip, shown.flags, nullptr);
}

void KavelSubAnims::ClearTrackKeys() {
    for (Control* track : {positionTrack, rotationTrack, scaleTrack}) ClearListControllerKeys(track);
}

int KavelSubAnims::NotifyRefChanged(Interval, ReferenceTarget* target, unsigned, int message) {
    // Changes that arrive while the rig itself is notifying are passed over, else its own messages
    // would start another round.
    if (message == MESSAGE_CHANGED && !notificationState.notifying) TrackChanged(IsCollapseOption(target));
    if (message == MESSAGE_SUB_ANIMS_CHANGED && target == positionTrack) RefuseEntries();
    return REFERENCE_SUCCEEDED;
}

// The rig is posed with the tracks: its nodes move.
void KavelSubAnims::TrackChanged(bool wasOptionChanged) {
    if (theHold.RunningRecords()) return;  // the rig comes back with its own record, which tells of it
    KavSlaveControl* owner = Owner();
    KavMaster* master = owner ? owner->master : nullptr;
    if (!master || !master->GetNode(part::Horizontal, 0)) return;
    SaveUndo(*master, 0);  // a part without keys gets one when it is posed
    // The options for collapsing don't change the pose, so the undo record is all that they need.
    if (wasOptionChanged) return;
    LetHeldKeysWait(*master);  // its limbs are held where they were
    // The pose is dropped before parts are keyed and dependents are told, so that these don't work
    // with one made from the tracks' former values.
    ForgetPose(*master);
    if (!notificationState.solvingWaits) KeyPartsWithExtraTracks(*master);  // else when all tracks are there
    UpdateDependentIKObjectKeys(*master);
    TellChanged(GetPartController(*master, part::Horizontal, 0));
    NotifyChangedNodes(*master, owner->part, owner->link, nullptr, GetCOREInterface()->GetTime());
    TellChanged(owner);
}

void KavelSubAnims::RefuseEntries() {
    auto* list = positionTrack
                     ? static_cast<IListControl*>(positionTrack->GetInterface(IListControl::INTERFACE_ID))
                     : nullptr;
    bool isRefused = false;
    // Runs from the last entry down, so that a deletion doesn't shift those still to be looked at.
    // Without a list it starts at -1 and does nothing.
    for (int i = list ? list->Count() - 1 : -1; i >= 0; --i) {
        Animatable* entry = positionTrack->SubAnim(i);
        if (!entry || !(entry->ClassID() == REFUSED_POSITION_CLASS_ID)) continue;
        list->DeleteEntry(i);
        isRefused = true;
    }
    // Told once after the loop, however many entries were removed.
    if (isRefused) ShowResourceMessage(text::NoExtraPositionTrack, 0);
}

}  // namespace kavel
