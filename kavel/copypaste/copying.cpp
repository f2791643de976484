// Making copies. A copy takes the rig as its own keys have it: what extra tracks add travels beside it.
#include <utility>

#include "kavel/copypaste/copied_extra_tracks.h"
#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/copy_names.h"
#include "kavel/copypaste/copy_page.h"
#include "kavel/copypaste/copy_paste_options.h"
#include "kavel/copypaste/copy_pictures.h"
#include "kavel/copypaste/copy_undo.h"
#include "kavel/copypaste/copying.h"
#include "kavel/copypaste/resources.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/motion_baking.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/extra_tracks/rig_extra_tracks.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "platform/host/edit/hold.h"

namespace kavel {
namespace {

INodeTab SelectedNodes() {
    INodeTab nodes;
    Interface* host = GetCOREInterface();
    for (int i = 0; i < host->SelectedCount(); ++i) {
        INode* node = host->SelectedNode(i);
        nodes.Append(1, &node);
    }
    return nodes;
}

// False when the rig has none of the nodes.
bool TakeLinks(CopyInfo& copy, KavMaster& master, const INodeTab& nodes) {
    bool any = false;
    for (int i = 0; i < nodes.Count(); ++i) {
        int part = 0, link = 0;
        if (GetMasterPartLink(nodes[i], &part, &link) != &master || part == part::Footprints) continue;
        copy.SetLinkFlag(part, link, true);
        // Reads the flag back, so a link that the copy didn't take doesn't count as found.
        any = any || copy.GetLinkFlag(part, link);
    }
    constexpr int CENTRE_OF_MASS[] = {part::Vertical, part::Horizontal, part::Turn};
    // The three tracks of the centre of mass are copied together or not at all: with only Turn
    // selected, Vertical and Horizontal get flagged as well.
    bool hasCentre = false;
    for (int track : CENTRE_OF_MASS) hasCentre = hasCentre || copy.GetLinkFlag(track, 0);
    for (int track : CENTRE_OF_MASS)
        if (hasCentre) copy.SetLinkFlag(track, 0, true);
    return any;
}

std::shared_ptr<const SkeletonRecord> CopyRig(KavMaster& master, bool withKeys, int now) {
    std::shared_ptr<SkeletonRecord> copy = CopyWithoutExtraTracks(master, now, withKeys);
    copy->layerNumber = 0;
    return copy;
}

std::vector<INode*> FindNodes(const CopyInfo& copy, KavMaster& master) {
    std::vector<INode*> nodes;
    for (int part = -1; NextPartId(*master.records.record, part);) {
        for (int link = 0; link < kMaxLinks && part != part::Footprints; ++link) {
            const bool isCopied = copy.copyType == PoseCopy || copy.GetLinkFlag(part, link);
            if (INode* node = isCopied ? master.GetNode(part, link) : nullptr) nodes.push_back(node);
        }
    }
    return nodes;
}

std::string MakeName(const CopyInfo& copy, const CopyCollection& collection) {
    const CopyList& others = collection.copies[copy.copyType];
    const char* pose = GetString(text::Pose);
    return MakeUniqueName(others, copy.copyType != PoseCopy ? MakeAutoCopyName(copy) : pose ? pose : "");
}

}  // namespace

// Returns null, with the lists untouched, when the rig has no record, the type is unknown, a track
// is asked of a rig that the mixer moves, or none of the nodes gives a link. The collection owns
// what is returned. Without beginHold the undo object goes to the hold that the caller has open,
// if any.
CopyInfo* CopyToCollection(KavMaster& rig, CopyCollection& collection, int copyType, const INodeTab* nodes,
                           int snapshotType, bool beginHold) {
    if (!rig.records.record || !IsCopyType(copyType)) return nullptr;
    if (copyType == TrackCopy && ShowsMix(rig) && IsMovedByMixer(rig)) return nullptr;  // a mix has no keys
    const SkeletonRecord& record = *rig.records.record;
    const int now = GetCOREInterface()->GetTime();
    // Comes before the links are looked up, so the type stays switched even if no node fits and
    // nothing is copied.
    GetCopyCollections().currentCopyType = copyType;
    auto copy = std::make_unique<CopyInfo>(copyType);
    copy->figureMode = record.figureMode != 0;
    copy->isOfLayer = copyType == TrackCopy && record.layerBelow;
    copy->xtras.resize(GetXtraCount(record));
    // Poses need no nodes; for the other types null means the present selection.
    if (copyType != PoseCopy && !TakeLinks(*copy, rig, nodes ? *nodes : SelectedNodes())) return nullptr;

    // Key parameters and the cloned rig are taken for this same time, so the rig has to be posed
    // first.
    PoseRigAt(rig, now);
    // Tracks skip the loop, as their keys come with the cloned record. Poses take the parameters
    // of each part but footsteps, postures those of parts with a flagged link.
    for (int part = -1; copyType != TrackCopy && NextPartId(record, part);) {
        const bool isHeld = copyType == PoseCopy || copy->Part(part)->linkMask;
        if (isHeld && part != part::Footprints) copy->TakeKeyParams(record, part, now);
    }
    copy->rigRecord = CopyRig(rig, copyType == TrackCopy, now);
    RecordExtraTracks(*copy, rig, now);
    // Stays set in the shared options after the call. CopyIntoActiveCollection passes the value
    // that is already there.
    copyPasteOptions.copyMode = snapshotType;
    MakeCopyThumbnail(*copy, rig, FindNodes(*copy, rig), now);
    // The copy isn't in the list yet, so its name is compared only with those of others.
    copy->name = MakeName(*copy, collection);

    if (beginHold) theHold.Begin();
    // Records the list before the copy enters it. The mask has a single bit: type 2 gives 4,
    // tracks.
    PutCopyPasteRest(collection, 1 << copyType);
    // The list takes over the copy, and the local pointer is null from here on. What is returned
    // points to the copy itself, not to its place in the list, so sorting leaves it valid.
    CopyInfo* added = collection.copies[copyType].emplace_back(std::move(copy)).get();
    collection.current[copyType] = collection.NumCopies(copyType) - 1;
    SortCopyList(collection, copyType);
    if (beginHold) AcceptUndo(text::CopyUndo);
    return added;
}

CopyInfo* CopyIntoActiveCollection(KavMaster& rig, int copyType) {
    CopyCollection* active = GetActiveCollection();
    if (!active) return nullptr;
    CopyInfo* copy = CopyToCollection(rig, *active, copyType, nullptr, copyPasteOptions.copyMode, true);
    if (copy) UpdateCopyPasteRollout(rig);
    return copy;
}

const char* KavMaster::CopyPosture(int copyType, bool, bool, bool) {
    const CopyInfo* copy = CopyIntoActiveCollection(*this, copyType);
    // The text belongs to the copy and lasts only as long as its name does.
    return copy ? copy->name.c_str() : nullptr;
}

namespace {

// Other plug-ins may hand over a collection that is gone.
CopyCollection* FindCollection(ICopyCollection* collection) {
    // Compares addresses and never follows the given pointer, which may lead to a deleted
    // collection. Null is the answer when none matches.
    for (const auto& known : GetCopyCollections().copyCollections)
        if (known.get() == collection) return known.get();
    return nullptr;
}

IKavelCopy* Copy(KavMaster& master, ICopyCollection* into, int type, const INodeTab* nodes,
                 int snapshotType) {
    CopyCollection* collection = FindCollection(into);
    // No hold is begun here: callers from outside decide themselves what makes up one undo step.
    return collection ? CopyToCollection(master, *collection, type, nodes, snapshotType, false) : nullptr;
}

}  // namespace

IKavelCopy* KavMaster::CopyKavPosture(ICopyCollection* collection, const INodeTab* nodes, int snapshotType) {
    return Copy(*this, collection, PostureCopy, nodes, snapshotType);
}

IKavelCopy* KavMaster::CopyKavPose(ICopyCollection* collection, int snapshotType) {
    return Copy(*this, collection, PoseCopy, nullptr, snapshotType);
}

IKavelCopy* KavMaster::CopyKavTrack(ICopyCollection* collection, const INodeTab* nodes, int snapshotType) {
    return Copy(*this, collection, TrackCopy, nodes, snapshotType);
}

}  // namespace kavel
