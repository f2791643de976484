#include "kavel/plugin/extra_tracks/sub_anim_collapse.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/limb_pivots.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/extra_tracks/track_queries.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/limbs_in_place.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/workbench/sample_arrays.h"
#include "platform/host/base/bit_array.h"
#include "platform/host/controllers/list_controller.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// The entry that is edited; null for a track that holds no motion.
Control* ActiveEntry(Control* track) {
    if (!track || !IsAnimOrSubAnimAnimated(track)) return nullptr;
    auto* list = static_cast<IListControl*>(track->GetInterface(IListControl::INTERFACE_ID));
    return list && list->Active() >= 0 ? dynamic_cast<Control*>(track->SubAnim(list->Active())) : nullptr;
}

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

// A hand that is moved turns with its arm, but an extra position leaves it as it is turned.
struct EndPlaces : PosTime {
    QuatTime turns;

    void WriteKeys(KavSlaveControl& end, INode* reference, bool selectedOnly, bool perFrame) {
        PosTime::WriteKeys(end, reference, selectedOnly, perFrame);
        turns.WriteKeys(end, reference, selectedOnly, perFrame);
    }
    void SetKeysAtSamples(KavSlaveControl& end, INode* reference, const BitArray& chosen) {
        PosTime::SetKeysAtSamples(end, reference, chosen);
        turns.SetKeysAtSamples(end, reference, chosen);
    }
};

EndPlaces SampleEnd(KavSlaveControl& end, Interval range) {
    INode* const root = GetCOREInterface()->Root();
    EndPlaces places;
    places.SampleRange(end, root, range, 0, 1, true);
    places.turns.SampleRange(end, root, range, 0, 1, true);
    return places;
}

KavSlaveControl* GetEndOfLimb(KavMaster& master, int limb) {
    int end = 0;
    while (GetPartLinkRole(*master.records.record, limb, end) != EndLink) ++end;
    return GetPartController(master, limb, end);
}

// An extra track that turns or moves the body balances it, and limbs that are held, or are on their way
// between footsteps, stay where they are. Keys carry them along: free limbs on the base, and on a layer,
// which only adds to the layers below, everything. And a planted hand or foot stays where it was planted,
// unless its own extra track moves it.
class KeptPlaces {
  public:
    // While the extra track still counts.
    KeptPlaces(KavSlaveControl& owner, const Interval& range)
        : master(*owner.master), range(range), isOnLayer(master.records.record->layerBelow) {
        const bool movesBody = DoKeysMoveBody(owner.part);
        if (movesBody && isOnLayer) {
            KavSlaveControl* const pelvis = GetPartController(master, part::Pelvis, 0);
            KavSlaveControl* const body = GetPartController(master, part::Horizontal, 0);
            if (pelvis && body) parts.push_back({body, pelvis, {SamplePlaces(*pelvis), {}}});
        }
        for (int part : kLimbs) {
            if (!PartExists(*master.records.record, part) || !MayKeyLimbOnLayer(master, part, false))
                continue;
            KavSlaveControl* const end = GetEndOfLimb(master, part);
            if (end && (movesBody || IsSamePartGroup(owner.part, part)))
                parts.push_back({end, end, SampleEnd(*end, range)});
        }
    }

    // The times are those of the keys that carry them.
    void PutBack(const std::vector<int>& times) {
        for (Part& part : parts) PutBack(part, times);
    }

  private:
    struct Part {
        KavSlaveControl* keyed;
        KavSlaveControl* shown;  // what the keys put back
        EndPlaces places;
    };

    PosTime SamplePlaces(KavSlaveControl& track) const {
        PosTime places;
        Interval over = range;
        places.SampleRange(track, GetCOREInterface()->Root(), over, 0, 1, true);
        return places;
    }

    // First the keys that there are, as often as one takes the next ones along, then more between them.
    void PutBack(const Part& part, const std::vector<int>& times) {
        constexpr int OF_KEYS = 3, ROUNDS = 8;
        for (int round = 0; round < ROUNDS; ++round) {
            const PosTime now = SamplePlaces(*part.shown);
            const bool isSameTime = now.start == part.places.start && now.end == part.places.end;
            if (!isSameTime) return;  // what is too long for samples ends with its keys
            std::vector<float> ways;  // in lengths of a leg
            for (size_t i = 0; i < now.samples.size(); ++i)
                ways.push_back(Length(part.places.samples[i] - now.samples[i]) /
                               GetLegLength(*master.records.record));
            if (std::ranges::none_of(ways, IsCarried)) return;
            BitArray chosen(int(ways.size()));
            if (round == 0 && isOnLayer)
                for (int time : times) chosen.Set(part.places.IndexAtTime(time));
            if (round < OF_KEYS) ChooseCarriedKeys(part, ways, round > 0, chosen);
            if (!chosen.AnySet()) ChooseBetweenKeys(part, ways, chosen);
            if (!chosen.AnySet()) return;
            EndPlaces keyed = part.places;
            if (part.keyed != part.shown) {
                const PosTime former = SamplePlaces(*part.keyed);
                for (size_t i = 0; i < now.samples.size(); ++i)
                    keyed.samples[i] += former.GetSample(int(i)) - now.samples[i];
            }
            keyed.SetKeysAtSamples(*part.keyed, GetCOREInterface()->Root(), chosen);
        }
    }

    static bool IsCarried(float way) {
        constexpr float STAYS = 0.001f;
        return way > STAYS;
    }

    // A planted one that moves from the key before, or didn't come back by being set again, leaves its pivot.
    void ChooseCarriedKeys(const Part& part, const std::vector<float>& ways, bool again,
                           BitArray& chosen) const {
        const float length = GetLegLength(*master.records.record);
        for (int i = 0, former = -1; i < part.keyed->NumKeys(); ++i) {
            const int time = part.keyed->GetKeyTime(i), sample = part.places.IndexAtTime(time);
            if (!range.InInterval(time)) continue;
            if (IsCarried(ways[sample])) {
                const Point3& from = part.places.samples[former < 0 ? sample : former];
                if (again || IsCarried(Length(part.places.samples[sample] - from) / length))
                    LetGoOfPivot(part, time);
                chosen.Set(sample);
            }
            former = sample;
        }
    }

    void LetGoOfPivot(const Part& part, int time) const {
        SkeletonRecord& record = *master.records.record;
        LimbRecord* const limb = isOnLayer ? nullptr : GetLimbRecordOfPart(record, part.keyed->part);
        if (!limb || KeepsToFootsteps(record, part.keyed->part, time)) return;
        const int key = limb->keys.track->FindKeyAtOrBeforeTime(time);
        if (StaysPlanted(*limb, key)) limb->keys.records.Edit(key).ikJoinedPivot = 0;
    }

    // The one of each gap that is farthest off.
    static void ChooseBetweenKeys(const Part& part, const std::vector<float>& ways, BitArray& chosen) {
        constexpr float SEEN = 0.005f;
        const int count = int(ways.size());
        BitArray keys(count);
        for (int i = 0; i < part.keyed->NumKeys(); ++i)
            keys.Set(part.places.IndexAtTime(part.keyed->GetKeyTime(i)));
        for (int first = 0, last; first < count; first = last) {
            for (last = first + 1; last < count && !keys.Test(last);) ++last;
            const auto farthest = std::max_element(ways.begin() + first, ways.begin() + last);
            const int sample = int(farthest - ways.begin());
            if (*farthest > SEEN && !keys.Test(sample)) chosen.Set(sample);
        }
    }

    KavMaster& master;
    const Interval range;
    const bool isOnLayer;
    std::vector<Part> parts;
};

// sample: fills the samples for a range. switchOff: of the track that is collapsed.
template <class Samples, class Sample, class SwitchOff>
void Collapse(KavelSubAnims& tracks, Control* track, KavSlaveControl& owner, INode* reference, Interval range,
              Sample sample, SwitchOff switchOff) {
    Control* entry = ActiveEntry(track);
    if (!entry || range.IsEmpty() || !owner.master || !MayKeyLimbOnLayer(*owner.master, owner.part, true))
        return;
    const WaitCursor wait;
    const bool perFrame = tracks.GetPerFrameParam();
    const Interval whole = range;
    const BitArray frames = perFrame ? BitArray() : CollectCollapseFrames(range, owner, *entry);
    if (!perFrame && !frames.AnySet()) return;  // nothing would be written: the track keeps its motion

    // In a script this opens the step, which the switch's own record must not miss.
    SaveUndo(*owner.master, 0);
    EndAnchors(*owner.master);
    Samples samples;
    std::optional<KeptPlaces> kept;
    {
        // What the others add comes on top of the new keys too.
        const OnlyExtraTrack only(*owner.master, track);
        sample(samples, owner, range);
        kept.emplace(owner, whole);
    }
    if (samples.samples.empty()) return;

    switchOff();
    if (!tracks.GetKeepParam()) ClearListControllerKeys(track);
    const OnlyExtraTrack none(*owner.master, nullptr);  // links keep the sizes that they have at each time
    if (perFrame) {
        samples.WriteKeys(owner, reference, false, true);
    } else {
        samples.SetKeysAtSamples(owner, reference, frames);
    }
    // The position of the centre of mass has two tracks.
    Control* height =
        owner.part == part::Horizontal ? GetPartController(*owner.master, part::Vertical, 0) : nullptr;
    if (height) samples.WriteKeys(static_cast<KavSlaveControl&>(*height), reference, false, true);
    std::vector<int> times;
    for (int i = 0; i < int(samples.samples.size()); ++i)
        if (perFrame || frames.Test(i)) times.push_back(samples.TimeOf(i));
    kept->PutBack(times);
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
    if (!owner || !owner->GetNode() || MovesBase(owner->part, owner->link)) return;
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
    KavSlaveControl* moved = GetMovedTrack(*owner);
    if (!moved) return;
    if (!IsArmGroupPartId(moved->part))
        return Collapse<PosTime>(*this, positionTrack, *moved, root, range, sample, switchOff);
    const auto sampleHand = [](EndPlaces& samples, KavSlaveControl& hand, Interval& over) {
        samples = SampleEnd(hand, over);
    };
    Collapse<EndPlaces>(*this, positionTrack, *moved, root, range, sampleHand, switchOff);
}

}  // namespace kavel
