// The centre of mass as the user edits it: its transform, the keys of the chosen tracks, and the motion
// panel.
#include <algorithm>
#include <memory>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/crowd_interfaces.h"
#include "kavel/keytools/host_tool.h"
#include "kavel/plugin/controllers/body_control.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/interface/rig_interfaces.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/ui/panel_editing.h"
#include "platform/host/base/bit_array.h"
#include "platform/host/edit/command_modes.h"
#include "platform/host/edit/scripted_change.h"

namespace kavel {
namespace {

// For the keys as sub-objects, while the panel shows them.
struct KeyModes {
    // All six modes are bound to one control and one interface, so a set serves a single panel
    // session and is made anew for the next.
    KeyModes(Control* control, Interface* ip)
        : move(control, ip),
          rotate(control, ip),
          uniformScale(control, ip),
          scale(control, ip),
          squash(control, ip),
          select(control, ip) {}

    MoveCtrlApparatusCMode move;
    RotateCtrlApparatusCMode rotate;
    UScaleCtrlApparatusCMode uniformScale;
    NUScaleCtrlApparatusCMode scale;
    SquashCtrlApparatusCMode squash;
    SelectCtrlApparatusCMode select;
};
// Shared by all controllers of this kind. BeginEditParams fills it and RemoveKeyModes empties it,
// so whoever reads it must be ready for null.
std::unique_ptr<KeyModes>& CurrentKeyModes() {
    static std::unique_ptr<KeyModes> modes;
    return modes;
}

// The host may still have one of these modes on its stack, so they are taken off before they are
// destroyed. In the other order it would keep pointers to dead objects. A second call finds
// nothing and returns.
void RemoveKeyModes(Interface* ip) {
    std::unique_ptr<KeyModes>& modes = CurrentKeyModes();
    if (!modes) return;
    for (CommandMode* mode :
         {static_cast<CommandMode*>(&modes->move), static_cast<CommandMode*>(&modes->rotate),
          static_cast<CommandMode*>(&modes->uniformScale), static_cast<CommandMode*>(&modes->scale),
          static_cast<CommandMode*>(&modes->squash), static_cast<CommandMode*>(&modes->select)})
        ip->RemoveMode(mode);
    modes.reset();
}

}  // namespace

// The ids are tried in turn and the base class gets what is left. A crowd interface is made anew
// for each request, so whoever asked must give it back through ReleaseInterface; the other
// interfaces are not deleted there.
void* KavBodyControl::GetInterface(unsigned long id) {
    if (IsMasterInterface(id)) return GetMasterInterface(master, id);
    // The cast has to be explicit because the result travels as a void pointer: with several base
    // classes, the ISystemXRef part can lie at another address than the KavMaster itself.
    if (id == SYSTEM_XREF_INTERFACE) return master ? static_cast<ISystemXRef*>(master) : nullptr;
    if (IsCrowdInterface(id)) return master ? NewCrowdInterface(id, master, part::Horizontal) : nullptr;
    return Control::GetInterface(id);
}

void KavBodyControl::ReleaseInterface(unsigned long id, void* object) {
    if (IsCrowdInterface(id) && object) DeleteCrowdInterface(id, object);
}

// Picks the tracks by the command and not by the track mask: MOVE goes to the horizontal and then
// the vertical track, SET to the horizontal alone, and ROTATE to the turn. Any other command
// reaches no track.
void KavBodyControl::SetValue(int t, void* value, int commit, int method) {
    if (!master || !value) return;
    const auto& request = *static_cast<PartTransformRecord*>(value);
    const int command = request.command;
    const auto edit = [&](KavSlaveControl* track) {
        // Without a copy of its own, the vertical track would get a MOVE as the horizontal one had
        // left it.
        PartTransformRecord own = request;  // each may change it
        if (track) track->SetValue(t, &own, commit, method);
    };
    // This comes before the edits, so that the tracks find the mask already in step with the
    // host's tool.
    if (command != PartTransformRecord::MOVE) SyncCOMTrackMaskFromHostTool(*master);
    if (command == PartTransformRecord::MOVE || command == PartTransformRecord::SET) edit(horizontal);
    if (command == PartTransformRecord::MOVE) edit(vertical);
    if (command == PartTransformRecord::ROTATE) edit(turn);
}

void KavBodyControl::MouseCycleStarted(int t) {
    if (master) master->MouseCycleStarted(t);
}

void KavBodyControl::MouseCycleCompleted(int t) {
    if (horizontal) horizontal->MouseCycleCompleted(t);
}

void KavBodyControl::BeginEditParams(IObjParam* ip, unsigned flags, Animatable* previous) {
    if (!master || !ip) return;
    // A set left over from an earlier panel is bound to another control or interface, so it goes
    // before the new one is made.
    RemoveKeyModes(ip);
    CurrentKeyModes() = std::make_unique<KeyModes>(this, ip);
    const CStr name = LoadResourceCStr(text::Keys);
    // The array holds a pointer into name, so name has to live until AddLevels has returned.
    const char* names[] = {name.Data()};
    ip->AddLevels(this, names, 1);
    master->BeginEditParams(ip, flags, previous);
    // Only these two tracks are asked for extra tracks, and EndEditParams must go through the same
    // two to close what is opened here.
    for (KavSlaveControl* track : {turn, horizontal}) {
        if (track && track->subAnims) track->subAnims->BeginEditTracks(master, ip, flags, previous);
    }
}

void KavBodyControl::EndEditParams(IObjParam* ip, unsigned flags, Animatable* next) {
    // The modes can only be taken off the host's stack while there is an interface. EndPanelOf is
    // then called even with a null master, before the test that guards the extra tracks.
    if (ip) RemoveKeyModes(ip);
    EndPanelOf(master, ip, flags, next);
    if (!master) return;
    for (KavSlaveControl* track : {turn, horizontal}) {
        if (track && track->subAnims) track->subAnims->EndEditTracks(master, ip, flags, next);
    }
}

void KavBodyControl::ActivateLevel(int level, SubObjectModes& modes) {
    // Only horizontal and vertical keys are points on the path. With the turn alone chosen, or at
    // level 0, which is the object itself, modes is left as the caller passed it.
    const bool hasPoints = comTrackSelection.trackMask & (COMHorizontal | COMVertical);
    if (level != 0 && hasPoints && CurrentKeyModes()) {
        modes.move = &CurrentKeyModes()->move;
        modes.select = &CurrentKeyModes()->select;
    }
    TellChanged(this);
}

KavSlaveControl* KavBodyControl::SingleTrack() const {
    // The whole mask is compared, so horizontal and vertical together match no case and give null,
    // just as an empty mask does.
    switch (comTrackSelection.trackMask) {
        case COMHorizontal: return horizontal;
        case COMVertical: return vertical;
        case COMTurn: return turn;
        default: return nullptr;
    }
}

std::vector<KavSlaveControl*> KavBodyControl::ActiveTracks() const {
    std::vector<KavSlaveControl*> tracks;
    const auto add = [&tracks](int bit, KavSlaveControl* track) {
        if (comTrackSelection.trackMask & bit && track) tracks.push_back(track);
    };
    add(COMHorizontal, horizontal);
    add(COMVertical, vertical);
    add(COMTurn, turn);
    return tracks;
}

Control* KavBodyControl::PositionPart() {
    // This is whichever track is chosen alone, so the turn track comes back here too when only it
    // is chosen.
    return SingleTrack();
}

Control* KavBodyControl::RotationPart() {
    return turn;
}

Control* KavBodyControl::ScalePart() {
    return SingleTrack();
}

int KavBodyControl::NextKeyTime(int t, unsigned flags, int& out) {
    // The mask decides which tracks are asked below, so it is brought up to date first.
    if (master && SyncCOMTrackMaskFromHostTool(*master)) TellChanged(this);
    // The nearer one, when it lies on the wanted side of the time.
    const auto nearer = [&](int a, int b) {
        // Take t as 100. Looking back, 60 and 80 give 80, the later one that is still before t,
        // while 60 and 120 give 60 because 120 is on the wrong side. Looking forward, 130 and 150
        // give 130, while 90 and 150 give 150.
        if (flags & KEY_TIME_BEFORE) {
            const int later = std::max(a, b);
            return later < t ? later : std::min(a, b);
        }
        const int earlier = std::min(a, b);
        return earlier > t ? earlier : std::max(a, b);
    };
    bool isFound = false;
    for (KavSlaveControl* track : ActiveTracks()) {
        int time = 0;
        if (!track->NextKeyTime(t, flags, time)) continue;
        // The first time found is taken as it is, since out holds nothing to compare with yet. If
        // no track has a key, out stays untouched and the result is 0.
        out = isFound ? nearer(out, time) : time;
        isFound = true;
    }
    return isFound;
}

void KavBodyControl::CopyKeysFromTime(int from, int to, unsigned flags) {
    for (KavSlaveControl* track : ActiveTracks()) track->CopyKeysFromTime(from, to, flags);
}

int KavBodyControl::KeyTimes(Tab<int>& times, Interval range, unsigned flags) {
    KavSlaveControl* track = SingleTrack();
    return track ? track->KeyTimes(times, range, flags) : 0;
}

int KavBodyControl::KeySelection(BitArray& selected, Interval range, unsigned flags) {
    const KavSlaveControl* control = SingleTrack();
    const KeyTrack* track = control && master && master->records.record
                                ? GetPartKeyTrack(*master->records.record, control->part)
                                : nullptr;
    // flags is tested for zero only; which of its bits are set makes no difference here.
    if (!track || flags == 0) return 0;
    // With keys at 0, 10, 20 and 30, a range from 10 to 20 and only the key at 20 selected, two
    // bits are appended, 0 and 1, and the result is 1 for the key at 0.
    int before = 0;
    for (const Key& key : track->keys) {
        // Ending the loop here relies on the keys being in order of time.
        if (key.time > range.End()) break;
        if (key.time < range.Start()) {
            ++before;
            continue;
        }
        // New bits go behind those already in selected, so a caller can collect several tracks in
        // one array.
        const int i = selected.Size();
        selected.Resize(i + 1, true);
        if (key.selected) selected.Set(i);
    }
    return before;
}

// The warning appears only while a script runs; other calls to the three methods below pass
// silently.
static void TellScriptOfTracks() {
    if (ScriptedChange::IsRunning()) ShowResourceMessage(text::NoBodyTrack, AS_WARNING);
}

void KavBodyControl::AddNewKey(int, unsigned) {
    TellScriptOfTracks();
}

void KavBodyControl::DeleteKeys(unsigned) {
    TellScriptOfTracks();
}

void KavBodyControl::MapKeys(TimeMap*, unsigned) {
    TellScriptOfTracks();
}

void KavBodyControl::FlagKey(TrackHit hit) {
    // The turn track keeps the flag whatever the mask says, so FlaggedKey has to ask the same
    // track.
    if (turn) turn->FlagKey(hit);
}

int KavBodyControl::FlaggedKey() {
    // Without a turn track the result is -1, since 0 would be the index of a key.
    return turn ? turn->FlaggedKey() : -1;
}

}  // namespace kavel
