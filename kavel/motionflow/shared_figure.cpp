// The figure of a shared flow, and how the rigs that share it compare with it.
#include <cmath>
#include <utility>
#include <vector>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/node_fitting.h"
#include "kavel/motionflow/clip_files.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/link_resizing.h"
#include "kavel/plugin/transforms/node_object_scales.h"
#include "kavel/plugin/transforms/rescaling.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/param_block.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// Must equal kFigureLoaded in the Parameter enum of shared_flow.cpp, where the parameter block is
// described.
constexpr int kFigureLoaded = 1;  // parameter

int LegLinks(const LimbRecord& leg) {
    return leg.hasExtraLink ? 3 : 2;
}

void Tell(const std::string& text, unsigned icon) {
    MessageBox(GetCOREInterface()->MainWindow(), text.c_str(), LoadResourceCStr(text::Title).Data(),
               MB_OK | icon);
}

// Runs change on the participants as one undo step. A rig is saved before it is changed;
// afterwards the leg marks are set without a message and the paths computed anew.
template <class Change>
void ChangeFigures(GlobalMoFlow& flow, Change change) {
    const WaitCursor wait;
    theHold.Begin();
    for (KavMaster* master : flow.Participants()) {
        SaveUndo(*master, 0);
        change(*master);
    }
    flow.CheckFigures(true);
    flow.UpdateParticipants();
    AcceptUndo(text::FitRigsToSharedFigure);
    RedrawNow();
}

}  // namespace

// Compares the links of the legs and nothing else of the figure; lengths may differ by up to
// 0.001.
bool LegsMatch(const SkeletonRecord& rig, const SkeletonRecord& figure) {
    constexpr float kTolerance = 0.001f;
    for (int i = 0; i < 2; ++i) {
        const LimbRecord &leg = rig.legs[i], &wanted = figure.legs[i];
        // Checked first so that both legs have as many links: a third one is then compared if both
        // have it, and otherwise not read.
        if (!leg.hasExtraLink != !wanted.hasExtraLink) return false;
        for (int link = 0; link < LegLinks(leg); ++link)
            if (std::fabs(leg.linkLength[link] - wanted.linkLength[link]) > kTolerance) return false;
    }
    return true;
}

bool GlobalMoFlow::HasFigure() const {
    return parameters && parameters->Int(kFigureLoaded);
}

// Opens no hold and sets no leg marks: AddParticipants and UseParticipantFigure save figure and
// clip motions before the call and run CheckFigures after it.
void GlobalMoFlow::TakeFigureFrom(KavMaster& master) {
    const WaitCursor wait;
    EndClipEdits();
    CopyStructureAndPosture(*figure, *GetOwnRecord(master), true);
    RefitClips(clips, *figure, modeSwitches.ScaleStrideMode != 0);
    parameters->Set(kFigureLoaded, 1);
    UpdateParticipants();
    RedrawNow();
}

void GlobalMoFlow::RescaleWith(const KavMaster& master, float factor) {
    const std::vector<KavMaster*> rigs = Participants();
    // If three participants report that the scene was scaled by 2, the figure must grow to 2 times
    // its size, not 8, so just the call for the first participant counts.
    if (rigs.empty() || rigs.front() != &master) return;
    EndClipEdits();
    ScaleFigure(*figure, factor);
    RefitClips(clips, *figure, true);
    UpdateParticipants();
}

void GlobalMoFlow::CheckFigures(bool quiet) {
    std::string others;
    for (KavMaster* master : Participants()) {
        // Set in quiet mode too, which holds back just the message.
        master->sources.legsMatchShared = LegsMatch(*GetOwnRecord(*master), *figure);
        if (master->sources.legsMatchShared) continue;
        others += (others.empty() ? "" : ", ") + std::string(master->GetRootName());
    }
    if (!quiet && !others.empty())
        Tell(LoadResourceCStr(text::LegsDiffer).Data() + ("\n\n" + others), MB_ICONEXCLAMATION);
}

void GlobalMoFlow::UseParticipantFigure(KavMaster& master) {
    // Matching legs are enough to leave the shared figure alone, even if the rest of the body
    // differs.
    if (LegsMatch(*GetOwnRecord(master), *figure)) return;
    theHold.Begin();
    PutUndo(UndoFigure | UndoClipMotions);
    TakeFigureFrom(master);
    CheckFigures(true);
    AcceptUndo(text::TakeSharedFigure);
}

void GlobalMoFlow::ScaleParticipantLegs() {
    const LimbRecord& wanted = figure->legs[0];
    // One rig with another number of links stops it for everybody, before a hold is opened or a
    // leg scaled.
    for (KavMaster* master : Participants())
        if (!GetOwnRecord(*master)->legs[0].hasExtraLink != !wanted.hasExtraLink)
            return Tell(LoadResourceCStr(text::LegLinksDiffer).Data(), MB_ICONINFORMATION);
    ChangeFigures(*this, [&](KavMaster& master) {
        if (LegsMatch(*GetOwnRecord(master), *figure)) return;
        const BriefFigureMode mode(master);
        const KeptGround ground(master);
        const int now = GetCOREInterface()->GetTime();
        for (int link = 0; link < LegLinks(wanted); ++link) {
            // Taken from the first leg before either is scaled, and used for both: a link of 0.4
            // where 0.5 is wanted gets 1.25. The check above has found the same number of links on
            // both sides, so the index fits the rig too.
            const float ratio = wanted.linkLength[link] / master.records.record->legs[0].linkLength[link];
            for (int leg : {part::RightLeg, part::LeftLeg})
                ScaleLink(master, leg, link, now, ratio, ratio, ratio);
        }
        if (!master.records.record->scaledDisplay) UpdateAllNodeObjectScales(master, true);
    });
}

// Hands over the whole figure, so rigs with another number of leg links are not turned away here.
void GlobalMoFlow::ApplyFigureToParticipants() {
    ChangeFigures(*this, [&](KavMaster& master) { TakeFigure(master, *figure); });
}

}  // namespace kavel
