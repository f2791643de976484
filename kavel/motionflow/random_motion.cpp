// The command that makes a script by chance, and what becomes of it: a script, motion of the rig, a file.
#include "kavel/motionflow/random_motion.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <string>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/kept_rig.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/files/resources.h"
#include "kavel/footsteps/motion_unification.h"
#include "kavel/mocap/resources.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/random_scripts.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/host_dialogs.h"
#include "platform/host/panels/param_dialog.h"
#include "platform/host/scene/node.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

constexpr int kParameterBlock = 1;
// The values are the ids of the parameters in the block, so they must agree with its description.
enum Parameter {
    ScriptName = 0,
    MinLength = 1,
    FileName = 2,
    DirName = 3,
    MakeScript = 5,
    MakeMotion = 6,
    StoreKav = 7,
    StartRange0 = 10,
    StartRange1 = 11,
    StartType = 12,
    AppendScript = 14,
    ApplyToSharedMoflow = 15
};

void Tell(const std::string& text) {
    MessageBox(GetCOREInterface()->MainWindow(), text.c_str(), GetText(text::Title).c_str(),
               MB_OK | MB_ICONINFORMATION);
}

float Heading(const Matrix3& transform) {
    // The first row is the direction of the x axis. Its height is ignored, and the angle is in
    // radians: a row of (0, 1, 0) gives half of pi.
    const Point3 ahead = transform.Row(0);
    return std::atan2(ahead.y, ahead.x);
}

// Enables the controls that depend on other settings: appending needs a script to be made, and the
// file controls need a file to be stored. It runs when the dialog opens and again from
// EDAccessor::Set.
void ShowState(IParamMap2& map) {
    IParamBlock2& block = *map.Block();
    const auto* rig = dynamic_cast<KavMaster*>(block.Owner());
    const auto enable = [&](int control, bool on) { EnableWindow(GetDlgItem(map.Window(), control), on); };
    enable(random_motion_dialog::AppendScript, block.Int(MakeScript) != 0);
    // The cast gives null for a block of another owner, and the switch is then off, as it is for a
    // rig without a shared flow.
    enable(random_motion_dialog::ForAllThatShare, rig && rig->sources.moflow->sharedFlow);
    for (int control :
         {random_motion_dialog::FileName, random_motion_dialog::Folder, random_motion_dialog::Browse})
        enable(control, block.Int(StoreKav) != 0);
}

class RandMotionDlgProcType : public ParamMap2UserDlgProc {
  public:
    LRESULT DlgProc(int, IParamMap2* map, HWND window, unsigned message, WPARAM wParam, LPARAM) override {
        if (message == WM_INITDIALOG) ShowState(*map);
        if (message != WM_COMMAND || LOWORD(wParam) != random_motion_dialog::Browse) return 0;
        const std::string folder = GetCOREInterface()->ChooseFolder(
            window, GetText(text::FolderForMotionFiles).c_str(), map->Block()->Text(DirName));
        // An empty answer leaves the former folder in place.
        if (!folder.empty()) map->Block()->Set(DirName, folder.c_str());
        map->Redraw();
        return 1;
    }
};

std::string MotionFilePath(const IParamBlock2& block, const std::string& prefix) {
    const std::string name = block.Text(FileName);
    const std::size_t dot = name.rfind('.'), slash = name.find_last_of("/\\");
    // A dot counts as the start of an extension only behind the last slash. "jump.old" becomes
    // "jump.kav", but in "walks.v2/jump" the dot belongs to the folder, and the whole name is
    // kept.
    const bool hasExtension = dot != std::string::npos && (slash == std::string::npos || dot > slash);
    return std::string(block.Text(DirName)) + "/" + prefix + (hasExtension ? name.substr(0, dot) : name) +
           ".kav";
}

bool MayReplace(const std::string& path, RandomMotionFiles* others) {
    if (!FileExists(path)) return true;
    // Once the user has asked for no more questions, the last answer holds for the remaining rigs.
    if (others && !others->asks) return others->mayReplace;
    const HWND owner = GetCOREInterface()->MainWindow();
    const std::string question = path + " " + GetText(text::ExistsReplace);
    // The second button, No, is the default, so that pressing Enter doesn't replace a file.
    constexpr unsigned kFlags = MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2;
    if (!others) return MessageBox(owner, question.c_str(), GetText(text::Title).c_str(), kFlags) == IDYES;
    unsigned state = BOX_STATE_SHOW_AGAIN;
    const int answer = TavoMsgBox(owner, question.c_str(), GetText(text::Title).c_str(), kFlags,
                                  BOX_DO_NOT_SHOW_AGAIN, &state);
    // The flag goes in set and comes back cleared if the user ticks the box. The state lives in
    // the caller's RandomMotionFiles, which is why the same one has to serve all rigs of a
    // command.
    others->asks = (state & BOX_STATE_SHOW_AGAIN) != 0;
    return others->mayReplace = answer == IDYES;
}

// Where the body is, at the height of the lowest foot around that time: the other may be in the air, or both.
Matrix3 GetStance(KavMaster& rig, int time) {
    constexpr int kFlight = 15;  // frames
    const WhereMotionIs motion;
    Matrix3 stance = rig.GetNode(part::Horizontal, 0)->WorldMatrix(time);
    Point3 place = stance.Translation();
    // Takes in 31 frames, from 15 before to 15 after, and follows each leg until a link has no
    // node. The height starts at that of the body and only goes down; the other two coordinates
    // and the rotation stay those of the body at the given time.
    for (int frame = -kFlight; frame <= kFlight; ++frame)
        for (int leg : {part::LeftLeg, part::RightLeg})
            for (int link = 0; INode* node = rig.GetNode(leg, link); ++link)
                place.z =
                    std::min(place.z, node->WorldMatrix(time + frame * GetTicksPerFrame()).Translation().z);
    stance.SetTranslation(place);
    return stance;
}

// The active script begins where the rig stands, on the same ground, and as it stands there.
void PlaceScript(KavMaster& rig, const Matrix3& start, int time) {
    MoFlow& flow = *rig.sources.moflow;
    Script& script = *flow.activeScript;
    // The script is first computed from the origin without a turn, as an old placement would
    // otherwise be part of what is measured below.
    script.startPos = Point3();
    script.startRot = 0;
    flow.ComputeAnimation(0, 1);
    const Matrix3 begin = GetStance(rig, time);
    // What is left between the wanted stance and the measured one becomes the placement. With the
    // start at x 50 and heading 90 degrees, and the script at x 10 and 30 degrees, it is 40 and
    // 60. Heading gives radians, the script keeps degrees.
    script.startPos = start.Translation() - begin.Translation();
    script.startRot = (Heading(start) - Heading(begin)) * kDegreesPerRadian;
    // Computed once more, since the first result was made without the placement.
    flow.ComputeAnimation(0, 1);
}

bool TellWhetherReady(MoFlow& flow, const IParamBlock2& block) {
    const RandomMotionStatus status =
        CheckRandomMotionReady(flow, block.Int(AppendScript) != 0, block.Text(ScriptName));
    if (status == RandomMotionStatus::NoStartClip) Tell(GetText(text::NoRandomStart));
    if (status == RandomMotionStatus::StartClipsNotLoaded) Tell(GetText(text::RandomStartsLackMotion));
    return status == RandomMotionStatus::Ready;
}

// The chooser is the rig whose dialog it was. False: the rig isn't driven by its flow, but for the moment.
bool MakeMotionOf(KavMaster& rig, KavMaster& chooser, IParamBlock2& block, RandomMotionFiles* others) {
    // Noted before the modes change, to be able to return to them below.
    const bool isDriven = rig.modes.motionFlowMode != 0, isMixed = rig.modes.mixerMode != 0;
    Matrix3 start;
    // Read before the rig enters motion flow mode, while it still stands as the user sees it.
    GetRandomStartTransform(rig, start, &block);
    if (!isDriven) EnterMotionFlowMode(rig);
    // The time comes from the range in the chooser's block, but is drawn anew for each rig, so
    // rigs that share a flow can start at different times.
    CreateRandomMotion(rig, &block, others, start, GetRandomStartTime(chooser));
    if (!isDriven) ExitMotionFlowMode(rig);
    if (isMixed) EnterMixerMode(rig, true);
    TellMotionSourceChanged(rig);
    return isDriven;
}

}  // namespace

// Which value changed makes no difference: the controls are set afresh in every open dialog that
// shows this block.
void EDAccessor::Set(Value&, ReferenceMaker*, int, int) {
    for (IParamMap2* map : OpenParamMaps())
        if (map->Window() && map->Block()->BlockId() == kParameterBlock) ShowState(*map);
}

int GetRandomStartTime(KavMaster& rig) {
    const IParamBlock2& block = *rig.ParamBlockById(kParameterBlock);
    const int first = block.Int(StartRange0), last = block.Int(StartRange1);
    // An empty or reversed range gives its first time, and this also keeps the divisor below from
    // being zero or less.
    if (last <= first) return first;
    // Whole frames from the first time on, with both ends possible. At 160 ticks per frame, a
    // range of 0 to 1600 has 1600 / 160 + 1 = 11 choices; 0 to 1000 has 7, the last of them 960.
    return first + std::rand() % ((last - first) / GetTicksPerFrame() + 1) * GetTicksPerFrame();
}

// Writes the transform only for start type 1, from the stance at the current scene time. Otherwise
// the caller's value stays, so it must be set beforehand.
void GetRandomStartTransform(KavMaster& rig, Matrix3& transform, IParamBlock2* block) {
    if (block->Int(StartType) == 1) transform = GetStance(rig, GetCOREInterface()->GetTime());
}

// Makes a script, places it, turns it into motion of the rig if that is to be kept or stored,
// writes the file, and then takes away a script that was not asked for. The caller opens the undo
// step and sets the mode of the rig.
void CreateRandomMotion(KavMaster& rig, IParamBlock2* block, RandomMotionFiles* others, const Matrix3& start,
                        int startTime) {
    MoFlow& flow = *rig.sources.moflow;
    const bool append = block->Int(AppendScript) != 0, keepsScript = block->Int(MakeScript) != 0;
    const bool keepsMotion = block->Int(MakeMotion) != 0, storesMotion = block->Int(StoreKav) != 0;
    const std::string name = block->Text(ScriptName);
    // Checked before undo is recorded or anything changes, also for callers that don't come
    // through the dialog.
    if (CheckRandomMotionReady(flow, append, name) != RandomMotionStatus::Ready) return;
    flow.PutUndo(0, 0);
    if (keepsMotion) SaveUndo(rig, 0);

    std::optional<KeptRig> own;
    // Needed when the motion goes to a file but is not to be kept in the rig. It has to be made
    // before UnifyMotion, and is held until the file has been written.
    if (storesMotion && !keepsMotion) own.emplace(*rig.records.record);
    // CreateRandomScript makes its own script the active one, so the former has to be remembered
    // here. The list holds scripts by pointer, and the address stays good when another one is
    // added.
    Script* former = flow.activeScript;
    // A script that only serves the motion must not cost one of the user's.
    const std::string used = keepsScript ? name : flow.MakeUniqueScriptName();
    const Script* earlier = append && keepsScript ? FindScriptByName(flow, name) : nullptr;
    // Has to be found out before the script is made, because afterwards it has items in either
    // case.
    const bool goesOn = earlier && !earlier->items.empty();
    if (!CreateRandomScript(flow, used, startTime, block->Int(MinLength), goesOn)) return;
    // Lets a temporary script start where the script of the chosen name does. When the script is
    // kept, both are the same one and nothing changes.
    if (const Script* const named = FindScriptByName(flow, name)) {
        flow.activeScript->startPos = named->startPos;
        flow.activeScript->startRot = named->startRot;
    }
    // A script that goes on keeps its placement, since moving it would also move the clips it
    // already had.
    if (block->Int(StartType) && !goesOn) PlaceScript(rig, start, startTime);

    // Unifying is skipped when the motion is neither kept nor stored. If it fails, no file is
    // written.
    const bool hasMotion =
        (keepsMotion || storesMotion) && UnifyMotion(rig, flow.GetStartFrame(), flow.GetEndFrame(), false);
    if (storesMotion && hasMotion) {
        StoreMeasures(*rig.records.record);
        // Several rigs write under the same file name, so the name of the root goes in front to
        // keep their files apart.
        const std::string path = MotionFilePath(*block, others ? rig.GetRootName() : "");
        // A refusal to replace skips the writing without a message; only a failed attempt to write
        // is told.
        if (MayReplace(path, others) &&
            !WriteMotionFile(*rig.records.record, path.c_str(), nullptr, nullptr, nullptr))
            Tell(path + ": " + GetText(text::FileUnusable));
    }
    own.reset();
    // The range grows only for something that stays, a script or motion in the rig.
    if (keepsScript || (keepsMotion && hasMotion)) ExtendAnimRangeToMotion(rig);
    if (!keepsScript) {
        // The index is looked up while the script is still the active one. Erasing destroys it, so
        // the active pointer must be set back before anything else uses it.
        flow.scripts.erase(flow.scripts.begin() + flow.GetScriptIndex(flow.activeScript));
        flow.activeScript = former;
        flow.MarkActiveTransitions(0);
    }
    flow.ComputeAnimation(!others, 1);
}

void RunRandomMotionDialog(KavMaster& master, HWND parent) {
    IParamBlock2* block = master.ParamBlockById(kParameterBlock);
    RandMotionDlgProcType procedure;
    // Changes that the dialog makes to the block are not recorded for undo. Recording has to
    // resume before the command opens its own step below.
    theHold.Suspend();
    const bool isAccepted =
        ParamDialog(block, random_motion_dialog::Dialog, resourceLibrary, parent, &procedure) != 0;
    theHold.Resume();
    const bool hasResult = block->Int(MakeScript) || block->Int(MakeMotion) || block->Int(StoreKav);
    if (!isAccepted || !hasResult) return;
    MoFlow& flow = *master.sources.moflow;
    GlobalMoFlow* shared = flow.sharedFlow;
    if (!block->Int(ApplyToSharedMoflow)) shared = nullptr;
    const std::vector<KavMaster*> rigs = shared ? shared->Participants() : std::vector{&master};
    // All rigs are checked before the first is changed, so one that isn't ready stops the command
    // for all of them.
    for (KavMaster* rig : rigs)
        if (!TellWhetherReady(*rig->sources.moflow, *block)) return;

    // One step around all rigs, so that a single undo takes the whole command back.
    theHold.Begin();
    bool isHidden = false;  // some rig doesn't show its script
    RandomMotionFiles files;
    // With |= the call is made for every rig. A short-circuiting || would stop making motion after
    // the first hidden one. A single rig gets null for the files, and so no prefix and a plain
    // question.
    for (KavMaster* rig : rigs) isHidden |= !MakeMotionOf(*rig, master, *block, shared ? &files : nullptr);
    // Asked only if a script was kept that some rig of the shared flow doesn't show.
    if (shared && isHidden && block->Int(MakeScript) &&
        MessageBox(GetCOREInterface()->MainWindow(), GetText(text::RigsNotInMotionFlowMode).c_str(),
                   GetText(text::Title).c_str(),
                   MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION | MB_TASKMODAL) == IDYES)
        shared->EnterMotionFlowModeAll();
    AcceptUndo(text::RandomMotionUndo);
    flow.UpdateGraph();
    flow.UpdateScriptCombo();
    flow.UpdateScriptListBox(false, true);
    flow.RefreshRolloutButtons();
    RedrawNow();
}

}  // namespace kavel
