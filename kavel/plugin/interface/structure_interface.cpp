// The structure of a rig for scripts and other plug-ins. What a setter is given also becomes the structure of
// the next rig. Values that the structure pages don't offer are refused.
#include <algorithm>

#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/engine/structure/digit_layout.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/figure/arms_and_digits.h"
#include "kavel/figure/body_kinds.h"
#include "kavel/figure/foot_shape.h"
#include "kavel/figure/link_counts.h"
#include "kavel/figure/node_hierarchy.h"
#include "kavel/figure/resources.h"
#include "kavel/keytools/twist_poses.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/node_object_scales.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/edit/hold.h"

namespace kavel {
namespace {

using namespace structure_page;

// Number of leg links at which a leg has the additional horse link.
constexpr int HORSE_LEG = 4;

// Both ends belong to the range. A range whose least exceeds its most holds no count.
struct CountRange {
    int least, most;
    bool Has(int count) const { return least <= count && count <= most; }
};

// The link counts that each kind of part may get. The id tests for fingers, toes, twists and xtras
// come first, since those cover groups of ids, and the switch handles the single parts.
constexpr CountRange LinkRange(int part) {
    if (IsFingersPartId(part)) return {1, 4};
    if (IsToesPartId(part)) return {1, 3};
    if (IsTwistLinkId(part)) return {0, kMaxSmallLinks};
    if (IsXtraId(part)) return {1, kMaxLinks};
    switch (part) {
        case part::LeftLeg:
        case part::RightLeg: return {3, HORSE_LEG};
        case part::Spine: return {1, 10};
        case part::Neck: return {1, kMaxLinks};
        case part::Tail:
        case part::Pony1:
        case part::Pony2: return {0, kMaxLinks};
        case part::Prop1:
        case part::Prop2:
        case part::Prop3: return {0, 1};
        // An empty range: no count is both at least 0 and at most -1, so SetNumLinks refuses parts
        // that aren't listed.
        default: return {0, -1};
    }
}
// A hand may be bare, but a foot keeps at least one toe.
constexpr CountRange FINGERS = {0, kMaxDigits};
constexpr CountRange TOES = {1, kMaxDigits};

// The structure may change only in figure mode or while the rig is being created. True also means
// that there is a record, which the setters rely on when they use it without another check.
bool MayShape(KavMaster& master) {
    return master.records.record && (master.records.record->figureMode || master.IsBeingCreated());
}

void RedrawWithPanel(KavMaster& master) {
    Interface* host = GetCOREInterface();
    if (IsInPanel(master)) host->Redraw(host->GetTime(), Interface::REDRAW_DURING_CHANGE, &master);
}

void LayoutBothHands(SkeletonRecord& record) {
    // Arm 0 is the right one and arm 1 the left. Each hand uses its own counts of fingers and
    // links.
    for (int arm = 0; arm < 2; ++arm) {
        const int fingers = arm == 0 ? part::RightFingers : part::LeftFingers;
        LayoutDigits(record, record.arms[arm].hand, GetFingerCount(record, arm),
                     GetLinkCount(record, fingers));
    }
    // Follows the layout of both hands, as it works on the whole record.
    SetDefaultFingerCurl(record);
}

void SetFingers(KavMaster& master, int fingers, int links, bool shortThumb) {
    // Both hands always get the same structure, so a count read from one holds for the other.
    for (int hand : {part::RightFingers, part::LeftFingers})
        SetDigitStructure(master, hand, fingers, links, true, shortThumb, false);
}

void SetToes(KavMaster& master, int toes, int links) {
    for (int foot : {part::RightToes, part::LeftToes})
        SetDigitStructure(master, foot, toes, links, true, false, false);
    // Marks the figure as restructured, which SetFingers doesn't do.
    master.figure.figureRestructured = 1;
}

void SetFingerLinks(KavMaster& master, int count) {
    SkeletonRecord& record = *master.records.record;
    // The count is remembered even for a rig without arms. Only the change to the fingers
    // themselves needs arms.
    record.creationDigits[LinksOfFingers] = structureParams.fingerLinks = count;
    if (record.armCount > 0) SetFingers(master, GetFingerCount(record, 0), count, record.shortThumb != 0);
}

// Of both sides. False where the rig has nothing that could be twisted.
bool SetTwistLinkCounts(KavMaster& master, int part, int count) {
    SkeletonRecord& record = *master.records.record;
    // Twist ids come in pairs, one id for each side, so halving the offset drops the side. Offsets
    // 4 and 5 both give 2, the thigh.
    const int pair = (part - part::FirstTwist) / 2;  // forearm, upper arm, thigh, calf, horse link
    const bool isOnArm = pair < 2, isOnHorseLink = pair == 4;
    // Refuses when twists are off, when an arm twist is wanted on a rig without arm links, and
    // when a horse twist is wanted on legs without the fourth link.
    if (!record.twistsOn || (isOnArm && GetLinkCount(record, part::LeftArm) == 0) ||
        (isOnHorseLink && GetLinkCount(record, part::LeftLeg) != HORSE_LEG))
        return false;
    // The order must match the pair numbers above, because the pair is the index into this table
    // of member pointers.
    int StructureParams::*const defaults[] = {
        &StructureParams::forearmTwistLinks, &StructureParams::upperarmTwistLinks,
        &StructureParams::thighTwistLinks, &StructureParams::calfTwistLinks,
        &StructureParams::horseTwistLinks};
    record.creationTwistLinks[pair] = structureParams.*defaults[pair] = count;
    // Goes from the pair back to its two ids. Pair 2 gives the offsets 4 and 5.
    for (int side = 0; side < 2; ++side)
        SetPartLinkCount(master, part::FirstTwist + 2 * pair + side, count, true);
    return true;
}

void SetLegLinks(KavMaster& master, int count) {
    SkeletonRecord& record = *master.records.record;
    structureParams.legLinks = count;
    // Raised only when the leg has no extra link yet. The test stands before the legs are resized
    // below, while the record still tells the old state.
    if (count == HORSE_LEG && !record.legs[0].hasExtraLink) horseLinkAdded = true;
    // The tracks of the legs are resized before the links themselves, and the lengths are computed
    // once both legs have their count.
    ResizeLegLinkTracks(record, count);
    for (int leg : {part::RightLeg, part::LeftLeg}) SetPartLinkCount(master, leg, count, true);
    ComputeLegLengths(record);
    constexpr int HORSE_TWISTS = 4;  // come and go with the fourth link
    // Has to follow the resizing, since SetTwistLinkCounts refuses horse twists until the leg has
    // four links. Naming the left side is enough, as both sides are set. The count is the one
    // remembered from creation.
    if (count == HORSE_LEG)
        SetTwistLinkCounts(master, part::LeftHorseTwist, record.creationTwistLinks[HORSE_TWISTS]);
    master.figure.figureResized = 1;
}

// Leaves before the undo step is opened if the rig may not be shaped. After that there is no early
// return, so each Begin reaches its AcceptUndo.
void SetProp(KavMaster& master, int part, int on) {
    if (!MayShape(master)) return;
    theHold.Begin();
    SaveUndo(master, 0);
    // Props are stored from 0 up, so Prop1 goes to entry 0. A prop is a part with one link or
    // none, hence the link count below.
    structureParams.props[part - part::Prop1] = on != 0;
    SetPartLinkCount(master, part, on != 0, true);
    RunForwardKinematics(*master.records.record, true);
    RedrawWithPanel(master);
    AcceptUndo(text::ChangeProps);
}

}  // namespace

// Only older files measure the neck from the body, until they are read.
int KavMaster::GetBodySpaceNeckRotation() {
    return records.record ? records.record->bodySpaceNeckRotation : 0;
}

// Nothing: keys are converted when files bring them in the other space.
void KavMaster::SetBodySpaceNeckRotation(bool) {}

int KavMaster::GetSeparateTracks(int part) {
    return records.record && kavel::GetSeparateTracks(*records.record, part);
}

int KavMaster::GetArms() {
    return records.record && records.record->armCount > 0;
}

void KavMaster::SetArms(int on) {
    if (!MayShape(*this)) return;
    SaveUndo(*this, 0);
    if (GetArms() == (on != 0)) return;
    structureParams.arms = on;
    // The namespace has to be named. Inside the class, the plain name would find this method and
    // hide the free function.
    kavel::SetArms(*this, on, true);
    RedrawWithPanel(*this);
}

int KavMaster::GetNumLinks(int part) {
    if (!records.record) return 0;
    const SkeletonRecord& record = *records.record;
    // Bare hands know of the fingers that they may get.
    const bool hasBareHands = GetArms() && GetFingerCount(record, 0) == 0;
    // With arms but no fingers, a finger part answers with the remembered count. If that is 3, the
    // answer is 3 although no finger link exists.
    return hasBareHands && IsFingersPartId(part) ? record.creationDigits[LinksOfFingers]
                                                 : GetLinkCount(record, part);
}

// Checks the range before anything is saved or changed. A spine takes 1 to 10 links, so 0 and 11
// are ignored. Legs, fingers, toes and twists change on both sides whichever side is named, while
// other parts change alone.
void KavMaster::SetNumLinks(int part, int count) {
    if (!MayShape(*this) || !LinkRange(part).Has(count)) return;
    SkeletonRecord& record = *records.record;
    // An xtra must exist already, as this call changes its links but doesn't create it.
    if (IsXtraId(part) && !HasXtra(record, XtraIdToIndex(part))) return;
    if (!IsTwistLinkId(part) && count == GetNumLinks(part)) return;  // links made anew would lose their shape
    SaveUndo(*this, 0);
    if (IsTwistLinkId(part)) {
        // Comes before the call below, which refuses while twists are off. Asking for twist links
        // thus also switches them on, but a count of 0 doesn't switch them off.
        if (count > 0) record.twistsOn = structureParams.twistLinks = 1;
        if (!SetTwistLinkCounts(*this, part, count)) return;
    } else if (IsFingersPartId(part)) {
        SetFingerLinks(*this, count);
    } else if (IsToesPartId(part)) {
        // The toe count is taken from the first foot and stays, so only the links per toe change.
        record.creationDigits[LinksOfToes] = structureParams.toeLinks = count;
        SetToes(*this, GetToeCount(record, 0), count);
    } else if (part == part::LeftLeg || part == part::RightLeg) {
        SetLegLinks(*this, count);
    } else {
        SetPartLinkCount(*this, part, count, true);
        // The part's track is fitted after the part itself, because it follows the new structure.
        ResizePartTrackToStructure(record, part);
    }
    // The pose is computed last, when links and tracks agree.
    RunForwardKinematics(record, true);
}

int KavMaster::GetNumFingers() {
    return records.record ? GetFingerCount(*records.record, 0) : 0;
}

// Needs arms, and ignores the count that the hand already has. A count of 0 is accepted and leaves
// bare hands.
void KavMaster::SetNumFingers(int count) {
    if (!MayShape(*this) || !GetArms() || !FINGERS.Has(count) || count == GetNumFingers()) return;
    SaveUndo(*this, 0);
    SkeletonRecord& record = *records.record;
    // For bare hands this is the remembered link count. At least one link is used, so that new
    // fingers don't come out empty.
    const int links = std::max(GetNumLinks(part::RightFingers), 1);
    // Entries 0 and 1 hold the finger count of the two hands, apart from the links per finger,
    // which have their own entry.
    record.creationDigits[0] = record.creationDigits[1] = structureParams.fingers = count;
    SetFingers(*this, count, links, record.shortThumb != 0);
    // Fits the tracks to the new number of links before the pose is computed from them.
    kavel::SyncLinkTrackCounts(record);
    RunForwardKinematics(record, true);
    RedrawWithPanel(*this);
}

int KavMaster::GetNumToes() {
    return records.record ? GetToeCount(*records.record, 0) : 0;
}

// Refuses 0, since TOES begins at 1. The links per toe stay as they are.
void KavMaster::SetNumToes(int count) {
    if (!MayShape(*this) || !TOES.Has(count) || count == GetNumToes()) return;
    SaveUndo(*this, 0);
    SkeletonRecord& record = *records.record;
    structureParams.toes = count;
    SetToes(*this, count, GetLinkCount(record, part::RightToes));
    kavel::SyncLinkTrackCounts(record);
    RunForwardKinematics(record, true);
    RedrawWithPanel(*this);
}

// Share of the foot's length that lies behind the ankle, read from the first leg. A heel of 3 and
// a front of 9 give 3 / 12 = 0.25. A foot without length gives 0, which avoids dividing by zero.
float KavMaster::GetAnkleAttach() {
    if (!records.record) return 0;
    const auto& size = records.record->legs[0].hand.size;
    const float length = size[HeelLength] + size[FrontLength];
    return length != 0 ? size[HeelLength] / length : 0;
}

void KavMaster::SetAnkleAttach(float ratio) {
    // Written as a negated test so that a value that is not a number is refused too. 0 and 1
    // themselves are accepted.
    if (!MayShape(*this) || !(ratio >= 0 && ratio <= 1)) return;
    SaveUndo(*this, 0);
    structureParams.ankleAttach = ratio;
    for (int leg = 0; leg < 2; ++leg) SetLegAnkleAttach(*this, ratio, leg);
    RunForwardKinematics(*records.record, true);
    RedrawWithPanel(*this);
}

int KavMaster::GetTrianglePelvis() {
    return records.record ? records.record->trianglePelvis : 0;
}

void KavMaster::SetTrianglePelvis(int on) {
    if (!MayShape(*this)) return;
    SaveUndo(*this, 0);
    structureParams.trianglePelvis = on;
    // The thighs move to their new parent while the record still holds the old setting. The new
    // one is passed along and stored afterwards.
    ReparentThighs(*this, on);
    records.record->trianglePelvis = on;
    RunForwardKinematics(*records.record, true);
    RedrawWithPanel(*this);
}

int KavMaster::GetTriangleNeck() {
    return records.record ? records.record->triangleNeck : 0;
}

void KavMaster::SetTriangleNeck(int on) {
    if (!MayShape(*this)) return;
    SaveUndo(*this, 0);
    structureParams.triangleNeck = on;
    // Same order as for the pelvis: the clavicles are moved first, then the record is changed.
    ReparentClavicles(*this, on);
    records.record->triangleNeck = on;
    RunForwardKinematics(*records.record, true);
    RedrawWithPanel(*this);
}

int KavMaster::GetProp1Exists() {
    return records.record ? records.record->propExists[0] : 0;
}

void KavMaster::SetProp1Exists(int on) {
    SetProp(*this, part::Prop1, on);
}

int KavMaster::GetProp2Exists() {
    return records.record ? records.record->propExists[1] : 0;
}

void KavMaster::SetProp2Exists(int on) {
    SetProp(*this, part::Prop2, on);
}

int KavMaster::GetProp3Exists() {
    return records.record ? records.record->propExists[2] : 0;
}

void KavMaster::SetProp3Exists(int on) {
    SetProp(*this, part::Prop3, on);
}

bool KavMaster::GetTwists() {
    return records.record && records.record->twistsOn;
}

void KavMaster::SetTwists(bool on) {
    if (!MayShape(*this)) return;
    SaveUndo(*this, 0);
    // Updates the record and the default for the next rig, then has the links added or removed to
    // match.
    records.record->twistsOn = structureParams.twistLinks = on;
    SetTwistLinks(*this, on);
}

float KavMaster::GetTwistBias(int twistPart) {
    return records.record && IsTwistLinkId(twistPart) ? kavel::GetTwistBias(*records.record, twistPart) : 0;
}

// Works outside figure mode too, as it needs only a record and a twist part.
void KavMaster::SetTwistBias(int twistPart, float bias) {
    if (!records.record || !IsTwistLinkId(twistPart)) return;
    SaveUndo(*this, 0);
    // Flipping the lowest bit gives the same twist on the other side, so both get one bias. This
    // relies on each pair starting at an even id: 20 and 21 would be partners.
    for (int part : {twistPart, twistPart ^ 1}) kavel::SetTwistBias(*records.record, part, bias);
    // The layers share the bias, so they are brought in line before the change is announced.
    ShareTwistsWithLayers(*this);
    TellRigChanged(*this, RigChange::Motion);
    RedrawWithPanel(*this);
}

int KavMaster::GetForeFeet() {
    return records.record ? records.record->foreFeet : 0;
}

void KavMaster::SetForeFeet(int on) {
    // Fore feet and knuckles exclude each other, so this is ignored until the knuckles are off.
    // SetKnuckles has the opposite check.
    if (!records.record || records.record->knuckles) return;
    SaveUndo(*this, 0);
    SkeletonRecord& record = *records.record;
    record.foreFeet = structureParams.foreFeet = on;
    LayoutBothHands(record);
    UpdateHandObjects(*this, false);
    RunForwardKinematics(record, true);
    TellRigChanged(*this, RigChange::Structure);
}

int KavMaster::GetKnuckles() {
    return records.record ? records.record->knuckles : 0;
}

// Turning knuckles on replaces the fingers with the largest number of digits, four links each and
// a short thumb. Turning them off keeps the number of fingers and links but ends the short thumb.
void KavMaster::SetKnuckles(int on) {
    if (!MayShape(*this) || records.record->foreFeet || !GetArms()) return;
    SaveUndo(*this, 0);
    SkeletonRecord& record = *records.record;
    if (on) {
        constexpr int LINKS = 4;
        record.creationDigits[0] = record.creationDigits[1] = structureParams.fingers = kMaxDigits;
        record.creationDigits[LinksOfFingers] = structureParams.fingerLinks = LINKS;
        SetFingers(*this, kMaxDigits, LINKS, true);
    } else {
        SetFingers(*this, GetFingerCount(record, 0), std::max(GetNumLinks(part::RightFingers), 1), false);
    }
    kavel::SyncLinkTrackCounts(record);
    record.knuckles = structureParams.knuckles = on;
    record.shortThumb = structureParams.shortThumb = on;

    // The hand sizes below are multiples of this unit, which comes from the figure's height and
    // neck links, so that they suit rigs of different size.
    const float unit = GetGravityBaseForHeight(ComputeFigureHeight(record), GetLinkCount(record, part::Neck));
    for (LimbRecord& arm : record.arms) {
        auto& size = arm.hand.size;
        // Knuckle hands are 5 units long, and 12.5 high and wide. Ordinary hands get 25 for all
        // three. Sizes set earlier are overwritten in both cases.
        size[FrontLength] = (on ? 5 : 25) * unit;
        size[AnkleHeight] = size[FrontWidth] = (on ? 12.5f : 25) * unit;
        // The base matrix is updated after the sizes above are in place.
        UpdateHandFootBaseMatrix(arm.hand, record.scaledDisplay != 0);
    }
    for (int arm : {part::LeftArm, part::RightArm}) UpdateNodeObjectScale(*this, arm, kHandLink);
    UpdateHandObjects(*this, true);
    LayoutBothHands(record);
    // Counts the finger nodes of one hand, which are numbered through from 0. Five fingers with
    // four links would be nodes 0 to 19. The left hand's count serves both, as SetFingers gives
    // both hands the same.
    const int fingerNodes = GetLinkCount(record, part::LeftFingers) * GetNumFingers();
    for (int link = 0; link < fingerNodes; ++link) {
        for (int fingers : {part::LeftFingers, part::RightFingers})
            UpdateNodeObjectScale(*this, fingers, link);
    }
    RunForwardKinematics(record, true);
    TellRigChanged(*this, RigChange::Structure);
}

int KavMaster::GetShortThumb() {
    return records.record ? records.record->shortThumb : 0;
}

void KavMaster::SetShortThumb(int on) {
    // Only a rig with knuckles can choose the length of its thumb. Figure mode isn't required.
    if (!records.record || !records.record->knuckles) return;
    SaveUndo(*this, 0);
    SkeletonRecord& record = *records.record;
    // Keeps the number of fingers and links and passes only the thumb's new state, which the
    // record takes over afterwards.
    SetFingers(*this, GetFingerCount(record, 0), GetLinkCount(record, part::RightFingers), on != 0);
    record.shortThumb = structureParams.shortThumb = on;
    RunForwardKinematics(record, true);
    TellRigChanged(*this, RigChange::Structure);
}

}  // namespace kavel
