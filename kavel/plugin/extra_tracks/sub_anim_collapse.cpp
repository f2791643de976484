#include "kavel/plugin/extra_tracks/sub_anim_collapse.h"

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/end_places.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/extra_tracks/track_queries.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/workbench/sample_arrays.h"
#include "platform/host/base/bit_array.h"
#include "platform/host/controllers/list_controller.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// The frames of a range that have a key of either track, from the first to the last of them. None: the range
// stays, and nothing is marked.
BitArray CollectCollapseFrames(Interval& range, KavSlaveControl& owner, Control& entry) {
    const int ticks = GetTicksPerFrame();
    const int frames = (range.End() - range.Start()) / ticks + 1;
    BitArray marked(frames);
    const auto mark = [&](Control& track) {
        for (int i = 0; i < track.NumKeys(); ++i) {
            const int time = track.GetKeyTime(i);
            if (range.InInterval(time)) marked.Set((time - range.Start()) / ticks);
        }
    };
    if (entry.IsKeyable()) mark(entry);
    mark(owner);
    int first = 0, last = frames - 1;
    while (first <= last && !marked.Test(first)) ++first;
    while (last >= first && !marked.Test(last)) --last;
    if (first > last) return BitArray();
    BitArray between(last - first + 1);
    for (int i = first; i <= last; ++i) {
        if (marked.Test(i)) between.Set(i - first);
    }
    range = Interval(range.Start() + first * ticks, range.Start() + last * ticks);
    return between;
}

// No keys can be outside the footsteps.
Interval WithinFootsteps(const SkeletonRecord& record, const Interval& range) {
    if (record.freeForm || record.layerBelow || record.footsteps.count == 0) return range;
    int first = 0, last = 0;
    record.footsteps.GetTimeRange(&first, &last);
    return range & Interval(first, last);
}

// sample: fills the samples for a range. switchOff: of the track that is collapsed.
template <class Samples, class Sample, class SwitchOff>
void Collapse(KavelSubAnims& tracks, Control* track, KavSlaveControl& owner, INode* reference, Interval range,
              Sample sample, SwitchOff switchOff) {
    Control* entry = EntryToCollapse(track);
    if (!entry || !owner.master || IsOwnMotionHidden(*owner.master)) return;
    if (!MayKeyLimbOnLayer(*owner.master, owner.part, true)) return;
    range = WithinFootsteps(*owner.master->records.record, range);
    if (range.IsEmpty()) return;
    const WaitCursor wait;
    const bool perFrame = tracks.GetPerFrameParam();
    const BitArray frames = perFrame ? BitArray() : CollectCollapseFrames(range, owner, *entry);
    if (!perFrame && !frames.AnySet()) return;  // nothing would be written: the track keeps its motion

    // In a script this opens the step, which the switch's own record must not miss.
    SaveUndo(*owner.master, 0);
    EndAnchors(*owner.master);
    Samples samples;
    KavSlaveControl* const end = IsLimbPartId(owner.part) ? GetEndOfLimb(*owner.master, owner.part) : nullptr;
    EndPlaces places;
    {
        // What the others add comes on top of the new keys too.
        const OnlyExtraTrack only(*owner.master, track);
        sample(samples, owner, range);
        if (end) places = SampleEnd(*end, range);
    }
    if (samples.samples.empty()) return;

    // The body is as high as the track has left it, whatever its keys do to the legs.
    const AdaptLockScope heights(AdaptLockVertical);
    switchOff();
    if (!tracks.GetKeepParam()) ClearListControllerKeys(track);
    const OnlyExtraTrack none(*owner.master, nullptr);  // links keep the sizes that they have at each time
    if (perFrame)
        samples.WriteKeys(owner, reference, false, true);
    else
        samples.SetKeysAtSamples(owner, reference, frames);
    // The position of the centre of mass has two tracks. What is missing in height is none of the other's.
    Control* height =
        owner.part == part::Horizontal ? GetPartController(*owner.master, part::Vertical, 0) : nullptr;
    if (height) samples.WriteKeys(static_cast<KavSlaveControl&>(*height), reference, false, true);
    if (end) LeaveFormerPivots(*end, places);
}

// Of a link, against another node.
auto SampleTurns(INode* reference) {
    return [reference](QuatTime& samples, KavSlaveControl& track, Interval& over) {
        samples.SampleRange(track, reference, over, 0, 1, true);
    };
}

// The other extra positions of a limb move its hand or foot, whichever link has them.
KavSlaveControl* GetMovedTrack(KavSlaveControl& owner) {
    KavMaster& master = *owner.master;
    int limb = 0, digits = 0;
    if (!GetLimbGroupParts(owner.part, &limb, &digits)) return &owner;
    return GetEndOfLimb(master, limb);
}

}  // namespace

Control* EntryToCollapse(Control* track) {
    if (!track || !IsAnimOrSubAnimAnimated(track)) return nullptr;
    auto* list = static_cast<IListControl*>(track->GetInterface(IListControl::INTERFACE_ID));
    return list && list->Active() >= 0 ? dynamic_cast<Control*>(track->SubAnim(list->Active())) : nullptr;
}

Interval GetCollapseRange(KavSlaveControl& track) {
    Interval range = GetCOREInterface()->GetAnimRange();
    if (const int keys = track.NumKeys(); keys > 0)
        range += Interval(track.GetKeyTime(0), track.GetKeyTime(keys - 1));
    return range;
}

void KavelSubAnims::CollapseRotation(const Interval& range) {
    KavSlaveControl* owner = Owner();
    INode* node = owner ? owner->GetNode() : nullptr;
    if (!node) return;
    INode* parent = node->Parent();
    // An elbow or knee that couldn't turn so far has taken the link above along.
    if (IsLimbPartId(owner->part) && owner->master->GetNode(owner->part, owner->link - 1) == parent &&
        GetPartLinkRole(*owner->master->records.record, owner->part, owner->link) == LowerLink)
        parent = parent->Parent();
    Collapse<QuatTime>(*this, rotationTrack, *owner, parent, range, SampleTurns(parent),
                       [this] { SetRotSubAnimParam(false); });
}

void KavelSubAnims::CollapsePosition(const Interval& range) {
    KavSlaveControl* owner = Owner();
    if (!owner || !owner->GetNode() || !EntryToCollapse(positionTrack) || MovesBase(owner->part, owner->link))
        return;
    const auto switchOff = [this] { SetPosSubAnimParam(false); };
    // An upper arm swings about its shoulder.
    if (IsLimbPartId(owner->part) &&
        GetPartLinkRole(*owner->master->records.record, owner->part, owner->link) == UpperLink) {
        INode* parent = owner->GetNode()->Parent();
        Collapse<QuatTime>(*this, positionTrack, *owner, parent, range, SampleTurns(parent), switchOff);
        return;
    }
    INode* root = GetCOREInterface()->Root();
    const auto sample = [root](PosTime& samples, KavSlaveControl& track, Interval& over) {
        samples.SampleRange(track, root, over, 0, 1, true);
    };
    const auto sampleEnd = [](EndPlaces& samples, KavSlaveControl& end, Interval& over) {
        samples = SampleEnd(end, over);
    };
    KavSlaveControl* moved = GetMovedTrack(*owner);
    if (!moved) return;
    if (!IsArmGroupPartId(moved->part) && !GetHorseLink(*moved))
        Collapse<PosTime>(*this, positionTrack, *moved, root, range, sample, switchOff);
    else
        Collapse<EndPlaces>(*this, positionTrack, *moved, root, range, sampleEnd, switchOff);
}

}  // namespace kavel
