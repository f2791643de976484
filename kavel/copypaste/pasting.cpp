// Pasting copies. The rig takes the posture, or the keys, and while the host animates the posture is keyed.
// What the rig doesn't have is left out.
#include <algorithm>
#include <utility>
#include <vector>

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/copy_page.h"
#include "kavel/copypaste/copy_paste_options.h"
#include "kavel/copypaste/fitted_copy.h"
#include "kavel/copypaste/pasted_keys.h"
#include "kavel/copypaste/pasted_posture.h"
#include "kavel/copypaste/pasted_tracks.h"
#include "kavel/copypaste/pasting.h"
#include "kavel/copypaste/resources.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/extra_tracks/without_extra_tracks.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/selected_links.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// The paste as an undo step of its own, which is taken back unless it succeeds.
class PasteStep {
  public:
    explicit PasteStep(bool isOwn) : isOwn(isOwn) {
        if (isOwn) theHold.Begin();
    }
    ~PasteStep() {
        if (isOwn) theHold.Cancel();
    }
    void Accept(int undoText) {
        if (std::exchange(isOwn, false)) AcceptUndo(undoText);
    }
    PasteStep(const PasteStep&) = delete;
    PasteStep& operator=(const PasteStep&) = delete;

  private:
    bool isOwn;
};

// Onto the Xtras that nodes belong to, each once. None when one of the nodes is no Xtra of the rig.
std::vector<PastedPart> FindTargetXtras(KavMaster& master, const CopyInfo& copy, const INodeTab& nodes) {
    const auto source =
        std::find_if(copy.xtras.begin(), copy.xtras.end(), [](auto& xtra) { return bool(xtra.linkMask); });
    std::vector<PastedPart> parts;
    for (int i = 0; i < nodes.Count() && source != copy.xtras.end(); ++i) {
        int part = 0, link = 0;
        if (GetMasterPartLink(nodes[i], &part, &link) != &master || !IsXtraId(part)) return {};
        const auto isDone = [part](const PastedPart& done) { return done.target == part; };
        if (std::any_of(parts.begin(), parts.end(), isDone)) continue;
        parts.push_back({XtraIndexToId(int(source - copy.xtras.begin())), part,
                         GetPartLinkMask(*master.records.record, part)});
    }
    return parts;
}

// The selected links. Of the centre of mass those of its selected tracks.
std::vector<PastedPart> FindSelectedParts(KavMaster& master) {
    PartFlags flags;
    std::vector<PastedPart> parts;
    if (!CollectSelectedParts(master, flags)) return parts;
    for (int part = 0; part < part::StandardCount; ++part) {
        LinkSet links = LinkSet::First(IsBodyTrackPartId(part) ? 1 : 0);
        for (int link = 0; link < kMaxLinks; ++link) {
            INode* node = master.GetNode(part, link);
            if (node && node->Selected() && !IsBodyTrackPartId(part)) links |= LinkSet::Only(link);
        }
        if (flags.parts[part]) parts.push_back({part, part, links});
    }
    return parts;
}

CopyInfo* FindCopy(IKavelCopy* copy, int type) {
    for (const auto& collection : GetCopyCollections().copyCollections)
        for (const auto& known : collection->copies[type])
            if (known.get() == copy) return known.get();
    return nullptr;
}

}  // namespace

bool PasteCopy(KavMaster& rig, CopyInfo* pasted, const PasteOptions& options, bool beginHold) {
    if (!rig.records.record || !pasted || !pasted->rigRecord || rig.IsBaseWithLayersAndSwitches())
        return false;
    if (pasted->copyType == TrackCopy && IsOwnMotionHidden(rig)) return false;
    const SkeletonRecord& record = *rig.records.record;
    const auto copy = pasted->WithXtrasOf(record);
    PoseRigNow(rig);
    std::vector<PastedPart> parts =
        options.oppositeMode != OntoXtras
            ? FindPastedParts(*copy, record, options.Mirrors())
            : FindTargetXtras(rig, *copy, options.targets ? *options.targets : INodeTab());
    if (copy->copyType == TrackCopy) LeaveOutLockedLimbs(rig, parts);
    if (!options.IncludeAny(parts)) return false;  // nor is there anything to undo
    PasteStep step(beginHold);
    SaveUndo(rig, 0);
    if (copy->copyType == TrackCopy) {
        PasteTracksOnto(rig, *copy, parts, options);
        step.Accept(text::PasteTrackUndo);
    } else {
        const auto posture = FitPosture(*copy, record, options.Mirrors());
        PastePostureOnto(rig, *posture, parts, options, copy.get());
        step.Accept(copy->copyType == PoseCopy ? text::PastePoseUndo : text::PastePostureUndo);
    }
    return true;
}

bool PasteCaptureBuffer(KavMaster& rig) {
    if (!rig.records.record || rig.IsBaseWithLayersAndSwitches()) return false;
    SkeletonRecord& capture = GetWorkRecord(WorkRecord::MotionCapture);
    const int now = GetCOREInterface()->GetTime();
    PoseRigAt(rig, now);
    EvaluatePosture(capture, now);
    const PasteOptions all{.horizontal = true, .vertical = true, .turn = true};
    const std::vector<PastedPart> parts = FindSelectedParts(rig);
    if (!all.IncludeAny(parts)) return false;
    SaveUndo(rig, 0);
    // The person may be of another size and build.
    SkeletonRecord posture(true, false);
    CopyStructureAndPosture(posture, capture, true);
    FitLegsAndHeight(posture, *rig.records.record);
    PastePostureOnto(rig, posture, parts, all, nullptr);
    return true;
}

// As the page says.
static PasteOptions ChosenOptions(bool opposite) {
    const CopyPasteOptions& chosen = copyPasteOptions;
    return {.oppositeMode = opposite,
            .pasteMode = chosen.pasteMode,
            .horizontal = chosen.pasteHorizontal,
            .vertical = chosen.pasteVertical,
            .turn = chosen.pasteTurn,
            .byVelocity = chosen.comPasteOption};
}

bool PasteCurrentCopy(KavMaster& rig, bool opposite) {
    if (!PasteCopy(rig, GetCurrentCopy(), ChosenOptions(opposite), true)) return false;
    UpdateCopyPasteRollout(rig);
    return true;
}

bool PasteCurrentCopyToSelectedXtras(KavMaster& rig) {
    INodeTab nodes;
    Interface* host = GetCOREInterface();
    for (int i = 0; i < host->SelectedCount(); ++i) {
        INode* node = host->SelectedNode(i);
        nodes.Append(1, &node);
    }
    const PasteOptions options{
        .oppositeMode = OntoXtras, .targets = &nodes, .pasteMode = copyPasteOptions.pasteMode};
    if (!PasteCopy(rig, GetCurrentCopy(), options, true)) return false;
    UpdateCopyPasteRollout(rig);
    return true;
}

int KavMaster::PastePosture(int kind, bool opposite, const char* copyName) {
    CopyCollection* active = GetActiveCollection();
    int index = 0;
    return active && active->FindCopy(kind, copyName, index) &&
           PasteCopy(*this, active->GetCopy(kind, index), ChosenOptions(opposite), false);
}

bool KavMaster::PasteKavPosture(IKavelCopy* copy, bool opposite, int pasteMode, bool horizontal,
                                bool vertical, bool turn, bool byVelocity) {
    return PasteCopy(*this, FindCopy(copy, PostureCopy),
                     {opposite, nullptr, pasteMode, horizontal, vertical, turn, byVelocity}, false);
}

bool KavMaster::PasteKavPose(IKavelCopy* copy, bool opposite, int pasteMode, bool horizontal, bool vertical,
                             bool turn, bool byVelocity) {
    return PasteCopy(*this, FindCopy(copy, PoseCopy),
                     {opposite, nullptr, pasteMode, horizontal, vertical, turn, byVelocity}, false);
}

bool KavMaster::PasteKavTrack(IKavelCopy* copy, bool opposite, bool horizontal, bool vertical, bool turn) {
    return PasteCopy(*this, FindCopy(copy, TrackCopy),
                     {.oppositeMode = opposite, .horizontal = horizontal, .vertical = vertical, .turn = turn},
                     false);
}

bool KavMaster::PastePostureToXtras(IKavelCopy* copy, const INodeTab* nodes, int pasteMode) {
    CopyInfo* posture = FindCopy(copy, PostureCopy);
    return posture && posture->HoldsSingleXtraOnly() &&
           PasteCopy(*this, posture, {.oppositeMode = OntoXtras, .targets = nodes, .pasteMode = pasteMode},
                     false);
}

bool KavMaster::PasteTrackToXtras(IKavelCopy* copy, const INodeTab* nodes) {
    CopyInfo* track = FindCopy(copy, TrackCopy);
    return track && track->HoldsSingleXtraOnly() &&
           PasteCopy(*this, track, {.oppositeMode = OntoXtras, .targets = nodes}, false);
}

}  // namespace kavel
