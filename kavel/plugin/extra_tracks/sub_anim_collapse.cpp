#include "kavel/plugin/extra_tracks/sub_anim_collapse.h"

#include <optional>
#include <vector>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/kept_places.h"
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

float WayBetween(const Quat& a, const Quat& b, float) {
    constexpr float REACH = 0.3f;  // in lengths of a leg, of what turns
    const Quat turn = Inverse(a) * b;
    return 2 * REACH * Length(Point3(turn.x, turn.y, turn.z));
}
float WayBetween(const Point3& a, const Point3& b, float legLength) {
    return Length(a - b) / legLength;
}

// What both tracks moved between their keys, or one of them beyond the other's, may need some more.
template <class Samples, class Sample>
void KeyBetween(Samples& samples, KavSlaveControl& owner, INode* reference, Sample sample) {
    constexpr int ROUNDS = 5;
    const float legLength = GetLegLength(*owner.master->records.record);
    for (int round = 0; round < ROUNDS; ++round) {
        Samples now;
        Interval over(samples.start, samples.end);
        sample(now, owner, over);
        if (now.samples.size() != samples.samples.size()) return;
        std::vector<float> ways;  // in lengths of a leg
        for (size_t i = 0; i < now.samples.size(); ++i)
            ways.push_back(WayBetween(now.samples[i], samples.samples[i], legLength));
        BitArray chosen(int(ways.size()));
        ChooseBetweenKeys(owner, samples, ways, chosen);
        if (!chosen.AnySet()) return;
        samples.SetKeysAtSamples(owner, reference, chosen);
    }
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
    const Interval whole = range;
    const BitArray frames = perFrame ? BitArray() : CollectCollapseFrames(range, owner, *entry);
    if (!perFrame && !frames.AnySet()) return;  // nothing would be written: the track keeps its motion

    // In a script this opens the step, which the switch's own record must not miss.
    SaveUndo(*owner.master, 0);
    EndAnchors(*owner.master);
    Samples samples, everywhere;
    std::optional<KeptPlaces> kept;
    {
        // What the others add comes on top of the new keys too.
        const OnlyExtraTrack only(*owner.master, track);
        sample(samples, owner, range);
        Interval over = whole;
        if (!perFrame) sample(everywhere, owner, over);
        kept.emplace(owner, whole);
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
    if (!perFrame) KeyBetween(everywhere, owner, reference, sample);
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

// Whether a limb has other tracks than this one, which turn or move it on top of its keys.
bool HasOtherTracks(KavMaster& master, int limb, const Control* track) {
    for (int link = 0; link < CountAllLinks(master, limb); ++link) {
        const KavSlaveControl* control = GetPartController(master, limb, link);
        KavelSubAnims* tracks = control ? control->subAnims : nullptr;
        if (!tracks) continue;
        if (tracks->GetRotSubAnimParam() && EntryToCollapse(tracks->rotationTrack)) return true;
        if (tracks->positionTrack != track && tracks->GetPosSubAnimParam() &&
            EntryToCollapse(tracks->positionTrack))
            return true;
    }
    return false;
}

// A hand or foot whose limb keeps other tracks. These turn it as the limb bends, which the keys now have it
// do first: they make up for what comes out otherwise.
class EndBelowOtherTracks {
  public:
    EndBelowOtherTracks(KavSlaveControl& end, const Interval& range)
        : end(end), shown(SampleEnd(end, range)) {}

    void PutBack() {
        constexpr int ROUNDS = 3;
        for (int round = 0; round < ROUNDS; ++round) {
            const EndPlaces now = Sample();
            const BitArray chosen = ChooseKeys(now);
            if (!chosen.AnySet()) return;
            const OnlyExtraTrack none(*end.master, nullptr);
            EndPlaces keyed = Sample();
            for (size_t i = 0; i < keyed.samples.size(); ++i) {
                keyed.samples[i] += shown.samples[i] - now.samples[i];
                Quat& turn = keyed.turns.samples[i];
                turn = shown.turns.samples[i] * Inverse(now.turns.samples[i]) * turn;
            }
            keyed.SetKeysAtSamples(end, GetCOREInterface()->Root(), chosen);
        }
    }

  private:
    EndPlaces Sample() const { return SampleEnd(end, {shown.start, shown.end}); }

    BitArray ChooseKeys(const EndPlaces& now) const {
        constexpr float SEEN = 0.002f;  // of a leg's length
        const float legLength = GetLegLength(*end.master->records.record);
        BitArray chosen(int(shown.samples.size()));
        if (now.samples.size() != shown.samples.size()) return chosen;
        for (int key = 0; key < end.NumKeys(); ++key) {
            const int time = end.GetKeyTime(key), i = shown.IndexAtTime(time);
            if (i < 0 || shown.TimeOf(i) != time) continue;
            if (WayBetween(now.samples[i], shown.samples[i], legLength) > SEEN ||
                WayBetween(now.turns.samples[i], shown.turns.samples[i], legLength) > SEEN)
                chosen.Set(i);
        }
        return chosen;
    }

    KavSlaveControl& end;
    const EndPlaces shown;
};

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
    std::optional<EndBelowOtherTracks> end;
    if (IsLimbPartId(moved->part) && HasOtherTracks(*moved->master, moved->part, positionTrack))
        end.emplace(*moved, range);
    if (!IsArmGroupPartId(moved->part) && !GetHorseLink(*moved))
        Collapse<PosTime>(*this, positionTrack, *moved, root, range, sample, switchOff);
    else
        Collapse<EndPlaces>(*this, positionTrack, *moved, root, range, sampleEnd, switchOff);
    if (end) end->PutBack();
}

}  // namespace kavel
