/*
 * Keeps a node's extra scale, rotation and position tracks, together with their switches, as one
 * controller of four references. BuildTracks chooses the tracks by the owner's part, and the
 * references pass through SetReference, which leaves a slot empty if the target is of the wrong
 * kind. The sub-track methods show the host only the tracks that exist, so their numbers differ
 * from the reference numbers. The owner is not stored but looked up among the dependents, and is
 * told when a reference comes in so that its notes about empty tracks are dropped.
 */
#include "kavel/plugin/extra_tracks/sub_anims.h"

#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/extra_tracks/track_queries.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/workbench/resources.h"
#include "platform/host/controllers/composite_control.h"
#include "platform/host/controllers/list_controller.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/scene/param_block.h"

namespace kavel {
namespace {

// The parameters by id.
enum Parameter : int { POSITION_ON = 0, ROTATION_ON = 1, SCALE_ON = 2, KEEP = 5, PER_FRAME = 6 };

// Each switch starts with the value 1, so a new set of tracks counts at once.
ParamDef Switch(int id, const char* name, int textId) {
    return {.id = id, .name = name, .type = ParamType::OnOff, .value = 1, .textId = textId};
}

ParamBlockDesc2 parameters(0, "Params", 0, ClassDescriptor(PluginClass::SubAnims),
                           ParamBlockDesc2::AUTO_CONSTRUCT, 0,
                           {
                               Switch(POSITION_ON, "posactive", text::PositionActive),
                               Switch(ROTATION_ON, "rotactive", text::RotationActive),
                               Switch(SCALE_ON, "scaleactive", text::ScaleActive),
                               Switch(3, "", 0),
                               Switch(4, "", 0),
                               Switch(KEEP, "keep", text::Keep),
                               Switch(PER_FRAME, "perframe", text::PerFrame),
                               Switch(7, "", text::Unused),
                           });

}  // namespace

KavelSubAnims::KavelSubAnims() {
    ClassDescriptor(PluginClass::SubAnims)->MakeAutoParamBlocks(this);
}

KavelSubAnims::~KavelSubAnims() {
    // This has to happen in this destructor: in that of a base class, virtual calls would no
    // longer reach this class's GetReference and SetReference.
    DeleteAllRefsFromMe();
}

void KavelSubAnims::GetClassName(CStr& name) {
    name = LoadResourceCStr(text::KavelExtraTracks);
}

ReferenceTarget* KavelSubAnims::GetReference(int i) {
    switch (i) {
        case 0: return paramBlock;
        case 1: return scaleTrack;
        case 2: return rotationTrack;
        case 3: return positionTrack;
        default: return nullptr;
    }
}

// What a scene file refers to may be of another kind.
void KavelSubAnims::SetReference(int i, ReferenceTarget* target) {
    // A null target passes through the cast as null, so clearing a slot takes the same way as
    // refusing a wrong kind.
    const auto track = [target](unsigned superClass) {
        auto* control = dynamic_cast<Control*>(target);
        return control && ServesAs(control, superClass) ? control : nullptr;
    };
    switch (i) {
        case 0: paramBlock = dynamic_cast<IParamBlock2*>(target); break;
        case 1: scaleTrack = track(SUPER_CLASS_SCALE); break;
        case 2: rotationTrack = track(SUPER_CLASS_ROTATION); break;
        case 3: positionTrack = track(SUPER_CLASS_POSITION); break;
    }
    // Only an incoming target matters. When a track goes, a note that there are no entries stays
    // true. While no node controller holds this object there is no owner to tell.
    if (KavSlaveControl* owner = target ? Owner() : nullptr) LookForEntriesAnew(*owner);
}

int KavelSubAnims::NumSubs() {
    return (scaleTrack != nullptr) + (rotationTrack != nullptr) + (positionTrack != nullptr);
}

// All three tracks, or the one that a track of the centre of mass has.
int KavelSubAnims::SubAnimReference(int sub) {
    // With three tracks, sub-tracks 0, 1 and 2 are references 1, 2 and 3: scale, rotation,
    // position. A lone track is sub-track 0 whatever its reference number.
    if (NumSubs() == 3) return sub + 1;
    return rotationTrack ? 2 : positionTrack ? 3 : -1;
}

Animatable* KavelSubAnims::SubAnim(int i) {
    return i >= 0 && i < NumSubs() ? GetReference(SubAnimReference(i)) : nullptr;
}

CStr KavelSubAnims::SubAnimName(int i) {
    // The text ids after text::Analyse must keep the order of the references: scale is 1 further,
    // rotation 2, position 3.
    return i >= 0 && i < NumSubs() ? LoadResourceCStr(text::Analyse + SubAnimReference(i)) : CStr();
}

Interval KavelSubAnims::GetTimeRange(unsigned) {
    Interval range;
    // A missing track needs no check, as the query returns an empty interval for null.
    for (Control* track : {positionTrack, rotationTrack, scaleTrack})
        range += GetAnimTimeRangeRecursive(track);
    return range;
}

KavSlaveControl* KavelSubAnims::Owner() {
    // The class id is compared before the cast, since other makers can depend on this object too.
    // The first match is the owner.
    for (ReferenceMaker* maker : Dependents()) {
        if (maker->ClassID() == SLAVE_CONTROL_CLASS_ID) return static_cast<KavSlaveControl*>(maker);
    }
    return nullptr;
}

// A part that is no body track gets all three lists. Of the body tracks, Turn gets only a rotation
// and Horizontal only a position; others get nothing. SubAnimReference relies on there being three
// tracks or one.
void KavelSubAnims::BuildTracks(KavSlaveControl& owner) {
    const bool hasAll = !IsBodyTrackPartId(owner.part);
    if (hasAll) ReplaceReference(1, CreateScaleList());
    if (hasAll || owner.part == part::Turn) ReplaceReference(2, CreateRotationList());
    if (hasAll || owner.part == part::Horizontal) ReplaceReference(3, CreatePositionList());
}

bool KavelSubAnims::GetPosSubAnimParam() {
    // Like the other switches, it reads as off while there is no parameter block, and setting it
    // then does nothing.
    return paramBlock && paramBlock->Int(POSITION_ON);
}

void KavelSubAnims::SetPosSubAnimParam(bool on) {
    if (paramBlock) paramBlock->Set(POSITION_ON, on);
}

bool KavelSubAnims::GetRotSubAnimParam() {
    return paramBlock && paramBlock->Int(ROTATION_ON);
}

void KavelSubAnims::SetRotSubAnimParam(bool on) {
    if (paramBlock) paramBlock->Set(ROTATION_ON, on);
}

bool KavelSubAnims::GetScaleSubAnimParam() {
    return paramBlock && paramBlock->Int(SCALE_ON);
}

// What the track has made of the link's size goes first.
void KavelSubAnims::SetScaleSubAnimParam(bool on) {
    // The order matters: once the switch is off, EvaluateSize no longer touches the link, and a
    // scaled size would stay in the record.
    KavSlaveControl* owner = Owner();
    if (owner && owner->master && owner->master->records.record)
        UpdatePostMatrices(*owner->master, *owner->master->records.record);
    if (paramBlock) paramBlock->Set(SCALE_ON, on);
}

bool KavelSubAnims::GetKeepParam() {
    return paramBlock && paramBlock->Int(KEEP);
}

void KavelSubAnims::SetKeepParam(bool on) {
    if (paramBlock) paramBlock->Set(KEEP, on);
}

bool KavelSubAnims::GetPerFrameParam() {
    return paramBlock && paramBlock->Int(PER_FRAME);
}

void KavelSubAnims::SetPerFrameParam(bool on) {
    if (paramBlock) paramBlock->Set(PER_FRAME, on);
}

bool KavelSubAnims::IsCollapseOption(const ReferenceTarget* changed) const {
    // LastChanged says something about this change only if the parameter block itself sent it, so
    // changes from the tracks are sorted out first.
    if (!paramBlock || changed != paramBlock) return false;
    return paramBlock->LastChanged() == KEEP || paramBlock->LastChanged() == PER_FRAME;
}

ReferenceTarget* KavelSubAnims::Clone(RemapDir& remap) {
    auto* copy = new KavelSubAnims;
    // The tracks go first and the parameter block last, replacing the one that the copy's
    // constructor made.
    for (int i : {1, 2, 3, 0}) copy->ReplaceReference(i, remap.CloneRef(GetReference(i)));
    BaseClone(this, copy, remap);
    return copy;
}

}  // namespace kavel
