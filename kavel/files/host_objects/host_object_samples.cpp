/*
 * Records how the objects of the table stand and move relative to the rig. CaptureTransforms
 * chooses a reference: the last link of the follower for followed objects and their ancestors, the
 * parent for linked ones, the world for the rest. It stores the offset at the written start, the
 * size of the carrying link and one sample for each time that SampleTimes gathers from the keys.
 * The master must have a skeleton record by then.
 */
#include "kavel/files/host_objects/host_object_samples.h"

#include <algorithm>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/host_objects/host_object_roles.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/extra_tracks/track_queries.h"
#include "platform/host/base/tab.h"
#include "platform/host/controllers/control.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Gives the length that belongs to a link, or the value of without when there is none. Arm links
// are counted from the clavicle, so link 2 of an arm reads linkLength[1], while link 2 of a leg
// reads linkLength[2].
float LimbSize(const SkeletonRecord& record, int part, int link, float without) {
    const LimbRecord* limb = GetLimbRecordOfPart(record, part);
    if (!limb) return without;
    const LinkRole role = GetPartLinkRole(record, part, link);
    if (role == EndLink) return limb->hand.size[AnkleHeight];
    if (role == ClavicleLink) return limb->baseSize[2];
    const int segment = IsLegGroupPartId(part) ? link : link - 1;  // an arm begins with its clavicle
    const bool hasSegment = role != NoLimb && role != NoLink && segment >= 0 && segment < 3;
    return hasSegment ? limb->linkLength[segment] : without;
}

float DigitSize(const SkeletonRecord& record, int part, int link, float without) {
    const LimbRecord* limb = GetLimbRecordOfPart(record, part);
    const int links = GetLinkCount(record, part);
    // Links are numbered through all digits. With 3 links each, link 7 is link 1 of digit 2. The
    // test for links also keeps the division below from being by zero.
    if (!limb || links <= 0 || link < 0 || link >= links * limb->hand.digitCount) return without;
    return limb->hand.digits[link / links].links[link % links].length;
}

// When anything about the node's own movement changes.
void AddKeyTimes(Animatable* track, const Interval& range, std::vector<int>& times) {
    // Descends through all sub-controllers; anything that is no controller ends the branch. The
    // times come unsorted and may repeat, so SampleTimes puts them in order.
    auto* control = dynamic_cast<Control*>(track);
    if (!control) return;
    Tab<int> own;
    control->KeyTimes(own, range, 1);
    for (int time : own)
        if (range.InInterval(time)) times.push_back(time);
    for (int i = 0; i < control->NumSubs(); ++i) AddKeyTimes(control->SubAnim(i), range, times);
}

std::vector<int> SampleTimes(const HostObjectAnims& table, INode& node, int follower) {
    const int start = GetWrittenStart(table);
    Interval range(start, table.isSegment ? table.segmentEnd : table.motionEnd);
    if (!table.isSegment) range += GetNodeTransformTimeRange(&node);
    std::vector<int> times = GetOwnKeyTimes(node, range);
    if (table.isSegment && !times.empty()) times.push_back(range.End());  // it is cut there
    if (const LimbRecord* limb = GetLimbRecordOfPart(*table.master->records.record, follower))
        for (const Key& key : limb->keys.track->keys)  // it may be held otherwise at each of them
            if (range.InInterval(key.time)) times.push_back(key.time);
    std::sort(times.begin(), times.end());
    times.erase(std::unique(times.begin(), times.end()), times.end());
    // There is at least one sample, at the start. A segment from 100 to 500 with own keys at 200
    // and 300 gives 100, 200, 300 and 500; an object without keys gives just 100, unless its
    // follower has keys.
    if (times.empty() || times.front() > start) times.insert(times.begin(), start);
    return times;
}

}  // namespace

std::vector<int> GetOwnKeyTimes(INode& node, const Interval& range) {
    std::vector<int> times;
    AddKeyTimes(node.Controller(), range, times);
    return times;
}

float GetCarryingSize(KavMaster& master, int part, int link, float without) {
    if (!master.records.record) return without;
    const SkeletonRecord& record = *master.records.record;
    // A twist link is turned into the limb link it belongs to, so this has to come before the
    // tests of the part.
    GetTwistLinkLimb(part, &part, &link);
    if (IsLimbPartId(part)) return LimbSize(record, part, link, without);
    if (IsDigitPartId(part)) return DigitSize(record, part, link, without);
    if (part == part::Head) return record.pelvisDims[HeadLength];
    if (part == part::Pelvis) return record.pelvisDims[PelvisLength];
    const ChainRecord* chain = IsChainPartId(part) ? GetChainRecord(record, part) : nullptr;
    // Each link of a chain takes three entries. With 6 of them links 0 and 1 exist, while link 2
    // would need entry 8.
    const bool hasLink = chain && link >= 0 && 3 * link + 2 < chain->entryCount;
    return hasLink ? chain->links[link].width : without;
}

int CountCarryingLinks(KavMaster& master, int part) {
    return master.records.record ? CountAllLinks(master, part) : 0;
}

INode* GetReferenceLink(KavMaster& master, const HostObjectRecord& record) {
    const FollowerRole* role = FindRole(record.kind);
    // Ancestors have no role of their own and use the part noted for the object below them.
    const int part = role ? role->part : record.ikPart;
    return master.GetNode(part, master.GetNumLinks(part) - 1);
}

Matrix3 PlaceWithoutScale(INode& node, int t) {
    Matrix3 place = node.WorldMatrix(t);
    place.NoScale();
    return place;
}

int GetWrittenStart(const HostObjectAnims& table) {
    return table.isSegment ? table.segmentStart : table.motionStart;
}

void CaptureTransforms(HostObjectAnims& table, HostObjectAnims::Object& object) {
    HostObjectRecord& record = object.record;
    if (!object.node || record.kind == HostObjectRecord::Free) return;
    KavMaster& master = *table.master;
    INode& node = *object.node;
    const int start = GetWrittenStart(table);
    // The result times the other node's world matrix gives the node's place again. Unlike the
    // samples, these offsets keep the scale.
    const auto placeAgainst = [&node, start](INode* other) {
        const Matrix3 place = node.WorldMatrix(start);
        return other ? place * Inverse(other->WorldMatrix(start)) : place;
    };

    INode* reference = nullptr;
    int part = record.dummyFlag ? -1 : record.part, link = record.link;  // tips have no size
    if (IsFollowed(record.kind)) {
        reference = GetReferenceLink(master, record);
        // A followed object that doesn't also hang from the rig is measured by the link that
        // follows it.
        if (part == -1) master.GetIdLink(reference, part, link);
    } else {
        if (record.kind == HostObjectRecord::LinkedToRig) reference = node.Parent();
        record.partLinkCount = CountCarryingLinks(master, part);
        record.partOffset = placeAgainst(master.GetNode(part, 0));
    }
    record.linkSize = GetCarryingSize(master, part, link, 1);
    record.startOffset = placeAgainst(reference);

    const FollowerRole* const role = FindRole(record.kind);
    record.samples.clear();
    for (int time : SampleTimes(table, node, role ? role->part : record.ikPart)) {
        // Scale is taken from both places, so that a sample holds position and rotation only.
        Matrix3 place = PlaceWithoutScale(node, time);
        if (reference) place = place * Inverse(PlaceWithoutScale(*reference, time));
        // Times of a segment count from its start: with a start of 100, a key at 300 is stored as
        // 200.
        record.samples.push_back({table.isSegment ? time - start : time, place});
    }
}

}  // namespace kavel
