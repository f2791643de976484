/*
 * The controller on a rig's node, which keeps only its part and link and lets the master compute
 * the motion. It holds three references: 0 the master, 1 the target of a limb or head, 2 the extra
 * tracks. SetReference also copies the target into the master's tables, so the master has to be
 * set before the target. Part, link and the root flag are saved in chunks of their own and checked
 * when loaded.
 */
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/figure/node_names.h"

#include "kavel/curves/curve_handler.h"
#include "kavel/footsteps/crowd_interfaces.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/interface/rig_interfaces.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/master_references.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/storage/post_load_repair.h"
#include "kavel/plugin/storage/scene_storage.h"
#include "kavel/plugin/transforms/drag_keying.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/node_evaluation.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Scene files contain these numbers, so changing one would make Load pass over the chunk in files
// already saved.
enum Chunk : uint16_t { CHUNK_LINK = 0x200, CHUNK_ROOT_LINK = 0x201 };

constexpr int NO_PART = -1;  // what a scene file with nonsense gives: the node has no place of its own

// Whether the master's tables have a place for it.
bool IsLinkOfRig(int part, int link) {
    // Each kind of part has its own limit, and an unknown part gets 0, which no link can satisfy.
    // The base of an Xtra has room for link 0 alone.
    const int links = IsStandardPartId(part) || IsXtraId(part)     ? kMaxLinks
                      : IsDummyPartId(part) || IsTwistLinkId(part) ? kMaxSmallLinks
                      : IsXtraBaseId(part)                         ? 1
                                                                   : 0;
    return link >= 0 && link < links;
}

}  // namespace

KavSlaveControl::KavSlaveControl() : curveHandler(std::make_unique<TVCurveHandler>(this)) {}

KavSlaveControl::KavSlaveControl(KavMaster* master, int part, int link, int rootLinkFlag)
    : part(part),
      link(link),
      rootLinkFlag(rootLinkFlag),
      curveHandler(std::make_unique<TVCurveHandler>(this)) {
    // The master comes first, since BuildTracks is handed this controller and should find it
    // complete with master, part and link.
    ReplaceReference(0, master);
    auto* tracks = new KavelSubAnims;
    tracks->BuildTracks(*this);
    ReplaceReference(2, tracks);
}

KavSlaveControl::~KavSlaveControl() {
    // The flag has to be set while the master is still known; dropping the references takes that
    // pointer away.
    if (master) master->life.KavelDeletedFlag = true;
    DeleteAllRefsFromMe();
}

void KavSlaveControl::GetClassName(CStr& name) {
    name = master ? MakeNodeName(*master, part, link).c_str() : "";
}

void* KavSlaveControl::GetInterface(unsigned long id) {
    if (IsMasterInterface(id)) return GetMasterInterface(master, id);
    // Each request makes a new crowd object, which the caller hands back through ReleaseInterface.
    // The other interfaces are not deleted there.
    if (IsCrowdInterface(id)) return master ? NewCrowdInterface(id, master, part) : nullptr;
    // The cast matters because the result is a bare void*: the caller needs the address of the
    // IKeyControl part, which may differ from that of the whole object.
    if (id == INTERFACE_KEYS) return static_cast<IKeyControl*>(this);
    return Control::GetInterface(id);
}

void KavSlaveControl::ReleaseInterface(unsigned long id, void* object) {
    if (IsCrowdInterface(id) && object) DeleteCrowdInterface(id, object);
}

ReferenceTarget* KavSlaveControl::GetReference(int i) {
    switch (i) {
        case 0: return master;
        case 1: return GetIKObjectIndex(part) >= 0 || part == part::Head ? targetNode : nullptr;
        case 2: return subAnims;
        default: return nullptr;
    }
}

// What a scene file refers to may be of another kind.
void KavSlaveControl::SetReference(int i, ReferenceTarget* target) {
    // A target of the wrong kind becomes null in the cast and is then treated as if there were no
    // reference.
    if (i == 0) {
        master = dynamic_cast<KavMaster*>(target);
    } else if (i == 1 && master) {
        auto* node = dynamic_cast<INode*>(target);
        if (const int limb = GetIKObjectIndex(part); limb >= 0) {
            // The other links of the limb, which have none, leave that of the first alone.
            if (node || master->ik.ikObjects[limb] == targetNode) master->ik.ikObjects[limb] = node;
            targetNode = node;
            // Link 0 is where a limb's object belongs; one that arrives at another link is still
            // accepted, but the limb is marked.
            if (node && link != 0) sceneStorage.misplacedIKObjects[limb] = 1;
        } else if (part == part::Head) {
            master->ik.headTarget = targetNode = node;
        }
    } else if (i == 2) {
        subAnims = dynamic_cast<KavelSubAnims*>(target);
        LookForEntriesAnew(*this);
    }
}

Animatable* KavSlaveControl::SubAnim(int) {
    return subAnims;
}

CStr KavSlaveControl::SubAnimName(int) {
    CStr name;
    if (subAnims) subAnims->GetClassName(name);
    return name;
}

// The target is a reference of the copy too, so that the copy hears when it dies.
ReferenceTarget* KavSlaveControl::Clone(RemapDir& remap) {
    auto* copy = new KavSlaveControl;
    // Part must be copied before the references, and reference 0 set before 1: SetReference picks
    // the limb by part and ignores a target while there is no master.
    copy->part = part;
    copy->link = link;
    copy->rootLinkFlag = rootLinkFlag;
    copy->ReplaceReference(0, remap.CloneRef(master));
    copy->ReplaceReference(1, remap.CloneRef(targetNode));
    copy->ReplaceReference(2, remap.CloneRef(subAnims));
    BaseClone(this, copy, remap);
    return copy;
}

void KavSlaveControl::CollectSystemNodes(Tab<INode*>& nodes, int context) {
    if (master) master->CollectSystemNodes(nodes, context);
}

IOResult KavSlaveControl::Save(ISave* save) {
    save->StartChunk(CHUNK_LINK);
    // Load reads the two in this same order.
    save->Write<int32_t>(part);
    save->Write<int32_t>(link);
    save->FinishChunk();
    save->StartChunk(CHUNK_ROOT_LINK);
    const IOResult result = save->Write<int32_t>(rootLinkFlag);
    save->FinishChunk();
    return result;
}

IOResult KavSlaveControl::Load(ILoad* load) {
    CheckRigsAfterLoad(*load);
    IOResult result = IO_OK;
    // Chunks may come in either order and unknown ones are skipped. Running out of chunks gives
    // IO_END, which is the normal end and is returned as IO_OK.
    while (result == IO_OK && (result = load->NextChunk()) == IO_OK) {
        if (load->ChunkId() == CHUNK_LINK) {
            int32_t storedPart = 0, storedLink = 0;
            load->Read(storedPart);
            result = load->Read(storedLink);
            // The tables are indexed by part and link, so a pair from the file is taken only if it
            // fits. Link 1 of an Xtra's base, for example, turns into NO_PART with link 0.
            const bool isKnown = result == IO_OK && IsLinkOfRig(storedPart, storedLink);
            part = isKnown ? storedPart : NO_PART;
            link = isKnown ? storedLink : 0;
        } else if (load->ChunkId() == CHUNK_ROOT_LINK) {
            int32_t stored = 0;
            result = load->Read(stored);
            rootLinkFlag = stored;
        }
        load->LeaveChunk();
    }
    return result == IO_END ? IO_OK : result;
}

int KavSlaveControl::NotifyDependents(Interval changed, unsigned part, int message, unsigned classes,
                                      bool propagate, ReferenceTarget* about) {
    // The master learns of the message before the dependents do.
    if (master) HearOfDrag(*master, message);
    return Control::NotifyDependents(changed, part, message, classes, propagate, about);
}

void KavSlaveControl::GetValue(int t, void* value, Interval& valid, int method) {
    // Without a master or a place for the result, both value and valid stay as the caller set
    // them.
    if (master && value)
        EvaluateNodeAtTime(*master, t, *static_cast<Matrix3*>(value), valid, method, part, link);
}

bool KavSlaveControl::GetPlaceAlone(int t, INode* node, Matrix3& world) {
    return master && GetPlaceOfLinkAlone(*master, t, node, world, part, link);
}

// The rig has come into this scene: one of its controllers sets it up.
void KavSlaveControl::SetupCallback() {
    // The pelvis stands for the whole rig here, so that the setup is not repeated for every
    // controller.
    if (part == part::Pelvis && master) FinishNodeSetup(*master);
}

// Parts listed in the master's table are looked up there, and a null from it is the final answer.
// Others, such as twist links, are found through the nodes that depend on this controller.
INode* KavSlaveControl::GetNode() {
    const bool isListed = IsStandardPartId(part) ||
                          (IsXtraId(part) && master && XtraIdToIndex(part) < GetXtraNodeCount(*master));
    if (master && isListed && link >= 0 && link < kMaxLinks) return master->GetNode(part, link);

    INode* last = nullptr;
    for (ReferenceMaker* maker : Dependents()) {
        if (maker->SuperClassID() != SUPER_CLASS_NODE) continue;
        last = static_cast<INode*>(maker);
        // A node that has this as its controller wins at once. If none does, the last dependent
        // node is returned, or null when there is no node at all.
        if (last->Controller() == this) break;
    }
    return last;
}

}  // namespace kavel
