// Whether keys and footsteps can be used as they are, and what is done about those that can't.
#include <string>

#include "kavel/engine/editing/changed_keys.h"
#include "kavel/engine/editing/footstep_changes.h"
#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/rig/all_key_lists.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/files/load_reports.h"
#include "kavel/plugin/keying/key_checks.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_snapshot.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// Checks footsteps and key times, warns of what is wrong, and removes bad keys once the user
// agrees. CheckFootstepsAndKeys goes on to the keys only when the footsteps pass.
// FindKeyTimeFaults runs again after a removal, so that the result tells what is left. Warnings
// are gathered in a Message, which asks, shows or logs them. ValidateMotionBeforeSave keeps a copy
// of the layers to go back to when a fault stays.
constexpr int FOOTSTEP_WARNING[] = {text::FootstepsOverlap, text::FootstepLastsTwoFrames,
                                    text::FootLeavesGround, text::MoveOrShortenFootsteps};
constexpr int KEY_EDIT_REFUSED[] = {text::KeysCantGoThere, text::KeysKeepOrder, text::KeysStayWithinFootsteps,
                                    text::EditTakenBack};

// Gathers lines into one text, so that a warning comes as a single box. Show returns the button
// pressed, which a question needs; Tell returns nothing, as it may write to the log instead.
class Message {
  public:
    void Add(int textId) { AddLine(LoadResourceCStr(textId).Data()); }
    void AddLine(const std::string& line) { text += line + "\n"; }

    int Show(unsigned buttons) const {
        return MessageBox(GetCOREInterface()->MainWindow(), text.c_str(),
                          LoadResourceCStr(text::Title).Data(), MB_ICONEXCLAMATION | buttons);
    }
    // Nobody can answer while a scene is read: the log takes it.
    void Tell() const {
        if (!fileReading.LoadingFromScene) {
            Show(MB_OK);
            return;
        }
        // The text goes in as an argument of "%s", so that a percent sign in a file name isn't
        // read as a format.
        GetCOREInterface()->Log(Interface::LOG_WARNING, true, LoadResourceCStr(text::Title).Data(), "%s",
                                text.c_str());
    }

  private:
    std::string text;
};

Message BeginWarning(int kind) {
    Message message;
    if (!loadReports.ReportedFileName.empty()) message.AddLine(loadReports.ReportedFileName);
    // Kinds count from 1 and their texts have consecutive ids: kind 1 gives CantSaveMotion itself,
    // kind 2 the id after it.
    message.Add(text::CantSaveMotion + kind - 1);
    return message;
}

// The footsteps' time, without any of them only 0; in free form everything from 0 on.
Interval UsableTimes(const SkeletonRecord& record) {
    int start = 0, end = LatestTime;
    if (!record.freeForm) record.footsteps.GetTimeRange(&start, &end);
    return {start, end};
}

struct KeyTimeFaults {
    bool outside = false;
    bool unordered = false;
    bool Any() const { return outside || unordered; }
};

KeyTimeFaults FindKeyTimeFaults(const SkeletonRecord& record) {
    KeyTimeFaults faults;
    const Interval usable = UsableTimes(record);
    // NextPartId moves part on by itself, hence the start at -1 and the loop without a step.
    for (int part = -1; NextPartId(record, part);) {
        // Digits and head show keys of a track they share with their limb or the neck, so they
        // aren't looked at by themselves.
        if (IsDigitPartId(part) || part == part::Head) continue;
        if (!record.freeForm && IsLegGroupPartId(part)) continue;  // they follow their footsteps
        const KeyTrack* track = GetPartKeyTrack(record, part);
        if (track && !track->AreKeysInRange(usable.Start(), usable.End(), false)) faults.outside = true;
    }
    int part = 0, key = 0;
    faults.unordered = FindUnorderedKeys(record, &part, &key);
    return faults;
}

void TellFootstepFault(int kind) {
    Message message = BeginWarning(kind);
    message.AddLine("");
    for (int line : FOOTSTEP_WARNING) message.Add(line);
    message.Tell();
}

void RemoveInvalidKeys(KavMaster& rig) {
    if (!rig.records.record) return;
    SkeletonRecord& record = *rig.records.record;
    RemoveImpossibleKeys(record, UsableTimes(record));
    // The shown pose may rest on keys that are now gone.
    ForgetPose(rig);
}

}  // namespace

int CountKeys(const SkeletonRecord& record) {
    int count = 0;
    // Parts that share a track aren't left out, so its keys can count more than once. The sum is
    // good for comparing with an earlier one.
    for (int id = -1; NextPartId(record, id);)
        if (const KeyTrack* track = GetPartKeyTrack(record, id)) count += track->GetNumKeys();
    return count;
}

bool CheckFootstepSides(KavMaster& rig, int kind) {
    const SkeletonRecord* record = rig.records.record;
    // Side lists matter only on footsteps: free form, like a rig without a record, passes
    // untested.
    if (!record || record->freeForm || record->footsteps.AreSideListsValid()) return true;
    TellFootstepFault(kind);
    return false;
}

int CheckKeyTimes(KavMaster& rig, int kind, int ask) {
    SkeletonRecord* record = rig.records.record;
    const KeyTimeFaults faults = record ? FindKeyTimeFaults(*record) : KeyTimeFaults();
    // Faults come only from a record, so below this line record isn't null.
    if (!faults.Any()) return 0;

    Message message = BeginWarning(kind);
    if (faults.outside && !record->freeForm) message.Add(text::KeysOutsideFootsteps);
    // In free form with both faults only the wrong order is told; on footsteps both lines appear.
    if (faults.outside && record->freeForm && !faults.unordered) message.Add(text::KeysBeforeTimeZero);
    if (faults.unordered) message.Add(text::KeysOutOfOrder);
    // Where nobody is asked, no key is touched and the fault stays, hence 1.
    if (!ask || GetCOREInterface()->IsQuiet()) {
        message.Tell();
        return 1;
    }
    message.AddLine("");
    message.Add(text::DeleteTheseKeys);
    if (message.Show(MB_YESNO) != IDYES) return 1;
    const RigEdit step(rig, text::DeleteKeyUndo);  // saving a file asks too, and has no step of its own
    RemoveInvalidKeys(rig);
    return FindKeyTimeFaults(*record).Any();
}

int CheckFootstepsAndKeys(KavMaster& rig, int kind, int ask) {
    return CheckFootstepSides(rig, kind) ? CheckKeyTimes(rig, kind, ask) : 1;
}

void RecomputeSelectedFootstepMotion(KavMaster& rig) {
    SkeletonRecord* record = rig.records.record;
    if (!record || record->figureMode) return;
    const WaitCursor wait;
    int first = -1, last = -1;
    for (int step = 0; step < record->footsteps.count; ++step) {
        // One selected end is enough for a footstep to count. The range spans gaps: with 2 and 5
        // selected, 2 to 5 are updated. With none selected first stays -1, and the whole motion is
        // updated.
        if (!record->footsteps.startSelected.Test(step) && !record->footsteps.endSelected.Test(step))
            continue;
        if (first < 0) first = step;
        last = step;
    }
    first < 0 ? UpdateFootstepMotion(*record) : UpdateFootstepMotion(*record, first, last);

    const int now = GetCOREInterface()->GetTime();
    TellRigChanged(rig, RigChange::Motion);
    GetCOREInterface()->Redraw(now);
}

// What can be repaired is; otherwise the rig is left as it was.
void ValidateMotionBeforeSave(KavMaster& rig) {
    if (!rig.records.record) return;
    SkeletonRecord& record = *rig.records.record;
    // The copy and the count must come before CheckKeyTimes, which may delete keys from the
    // record.
    const LayersCopy former(record);
    const int keys = CountKeys(record);
    if (!record.freeForm && !record.footsteps.AreSideListsValid()) {
        TellFootstepFault(1);
    } else if (CheckKeyTimes(rig, 1, 1) == 0) {
        // An equal count means that nothing was deleted. With 40 keys before and 37 now, the
        // motion has to be fitted to those that remain, unless there are no footsteps.
        if (record.footsteps.count == 0 || CountKeys(record) == keys)
            return;  // a sound motion stays as it is
        FollowRemainingKeys(record);
        return;
    }
    // Reached when the side lists are invalid or a key fault stays. The rig's current record is
    // set anew here, so callers should read records.record again and not keep an older pointer.
    rig.records.record = &CopyAllLayers(record, *former.current);
}

void ShowKeyEditRefused(KavMaster& rig) {
    Message message;
    const char* name = rig.GetRootName();
    // A std::string can't be made from null, so a rig without a name gives an empty first line.
    message.AddLine(name ? name : "");
    for (int line : KEY_EDIT_REFUSED) message.Add(line);
    message.Show(MB_OK);
}

}  // namespace kavel
