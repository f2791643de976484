/*
 * Carries the values of a rig's extra position and scale tracks through a copy and paste.
 * Recording walks the parts and links and stores samples in the copy's extraTracks under part and
 * link; pasting looks them up under the source part and writes them to the target. PositionTrack
 * and ScaleTrack supply what differs between the two kinds, and the templates do the rest. A track
 * at rest leaves no samples, and pasting takes their absence to mean rest, so both sides have to
 * agree on that.
 */
#include "kavel/copypaste/copied_extra_tracks.h"

#include "kavel/copypaste/copy_collection.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/extra_tracks/track_queries.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/controllers/control.h"
#include "platform/host/edit/animate.h"

namespace kavel {
namespace {

// Entries of a track add up to its value; those of a scale multiply.
struct PositionTrack {
    using Value = Point3;
    static constexpr ExtraTrack KIND = ExtraTrack::Position;
    // A pointer to a member, through which the templates reach the right set of samples in any
    // copy.
    static constexpr ExtraTrackSamples CopyInfo::ExtraTracks::*SAMPLES = &CopyInfo::ExtraTracks::position;
    static constexpr Point3 REST{0, 0, 0};

    static bool IsCopied(int part, int link) {
        return link == 0 && (IsLimbPartId(part) || IsChainPartId(part));
    }
    static Point3& Get(Point3& value) { return value; }
    // What the other entries add is all - own. With 10 wanted, 7 in all and 2 of its own, the
    // others add 5, so this entry becomes 5.
    static float Replace(float wanted, float all, float own) { return wanted - (all - own); }
    // The axes of the two clavicles are opposite ones.
    static Point3 Mirror(const Point3& way, int part) {
        // For (2, 3, 4) an arm gets (-2, -3, 4) and any other part (2, 3, -4).
        return IsArmGroupPartId(part) ? Point3(-way.x, -way.y, way.z) : Point3(way.x, way.y, -way.z);
    }
};

struct ScaleTrack {
    using Value = ScaleValue;
    static constexpr ExtraTrack KIND = ExtraTrack::Scale;
    static constexpr ExtraTrackSamples CopyInfo::ExtraTracks::*SAMPLES = &CopyInfo::ExtraTracks::scale;
    static constexpr Point3 REST{1, 1, 1};

    static bool IsCopied(int, int) { return true; }
    static Point3& Get(ScaleValue& value) { return value.s; }
    static float Replace(float wanted, float all, float own) {
        // The others multiply by all / own. With 3 wanted, 6 in all and 2 of its own, they make 3,
        // so this entry becomes 1. A product of 0 can't be divided by, and the wanted factor is
        // then set as it is.
        return all != 0 ? wanted * own / all : wanted;
    }
    static Point3 Mirror(const Point3& factors, int) { return factors; }
};

template <class Track>
Point3 ReadValue(Control& track, int t) {
    typename Track::Value value;
    Track::Get(value) = Track::REST;
    Interval valid = Interval::AllTime();
    track.GetValue(t, &value, valid, METHOD_ABSOLUTE);
    return Track::Get(value);
}

// Edits go to one entry; the others keep their share.
template <class Track>
void SetTrackValue(Control& list, const Point3& wanted, int t) {
    Control* entry = KeyableEntry(&list);
    if (!entry) return;
    // Both are read before anything is written, since setting the entry changes the whole as well.
    const Point3 all = ReadValue<Track>(list, t), own = ReadValue<Track>(*entry, t);
    typename Track::Value value;
    for (int i = 0; i < 3; ++i) Track::Get(value)[i] = Track::Replace(wanted[i], all[i], own[i]);
    entry->SetValue(t, &value, 1, METHOD_ABSOLUTE);
}

template <class Track>
void RecordTrack(CopyInfo& copy, INode* node, int part, int link, int time) {
    Control* list = Track::IsCopied(part, link) ? FindNodeExtraTrack(node, Track::KIND) : nullptr;
    if (!list) return;
    const auto sample = [&](int t, int storedTime) {
        const Point3 value = ReadValue<Track>(*list, t);
        return SampleRecord{value.x, value.y, value.z, storedTime};
    };
    // An animated track is recorded even if it happens to be at rest at this time, for its keys
    // may lead elsewhere.
    const bool isAtRest = !IsAnimOrSubAnimAnimated(list) && !HasSubAnimFailingCheck(list) &&
                          ReadValue<Track>(*list, time) == Track::REST;
    if (isAtRest) return;
    // Looked up only after the test for rest, because [] would add an entry for the link.
    std::vector<SampleRecord>& samples = (copy.extraTracks.*Track::SAMPLES)[{part, link}];
    if (copy.copyType != TrackCopy) {
        // A single sample is pasted at the time of the paste, so its stored time isn't used.
        samples.push_back(sample(time, 0));
    } else {
        // A copied track keeps the times of its keys, and they are pasted at these same times. A
        // list without keys leaves an empty vector, which PasteTrack treats like a missing one.
        for (int t : CollectSubAnimKeyFrames(list)) samples.push_back(sample(t, t));
    }
}

template <class Track>
void PasteTrack(KavMaster& master, const CopyInfo& copy, const PastedPart& part, int link, bool mirror,
                int time) {
    INode* node = master.GetNode(part.target, link);
    // The target decides whether there is a track to write to; the source only serves to find the
    // samples.
    Control* list = Track::IsCopied(part.target, link) ? FindNodeExtraTrack(node, Track::KIND) : nullptr;
    if (!list) return;
    const ExtraTrackSamples& tracks = copy.extraTracks.*Track::SAMPLES;
    const auto found = tracks.find({part.source, link});
    const bool hasSamples = found != tracks.end() && !found->second.empty();
    const auto set = [&](const SampleRecord& sample, int t) {
        const Point3 value(sample.x, sample.y, sample.z);
        SetTrackValue<Track>(*list, mirror ? Track::Mirror(value, part.target) : value, t);
    };
    if (copy.copyType == TrackCopy) {
        // The old keys go first, or they would remain between the pasted ones. They go even when
        // the copy has no samples, as the source then had nothing to hand over.
        ClearListControllerKeys(list);
        if (!hasSamples) return;
        // Makes each value set below a key at its own time, whether or not the user is animating.
        const AnimateScope animate(true);
        for (const SampleRecord& sample : found->second) set(sample, sample.time);
    } else if (hasSamples) {
        set(found->second.front(), time);
    } else if (!HasSubAnimFailingCheck(list) && ReadValue<Track>(*list, time) != Track::REST) {
        // The source was at rest, so the target is brought to rest too. One that is there already
        // isn't touched, which spares it a needless edit.
        SetTrackValue<Track>(*list, Track::REST, time);
    }
}

}  // namespace

void RecordExtraTracks(CopyInfo& copy, KavMaster& master, int time) {
    // Emptied before the test below, so that samples of an earlier copy don't survive when the
    // extra tracks are switched off.
    copy.extraTracks = {};
    if (!master.GetEnableSubAnims()) return;
    for (int part = -1; NextPartId(*master.records.record, part);) {
        if (part == part::Footprints) continue;
        for (int link = 0; link < kMaxLinks; ++link) {
            INode* node = master.GetNode(part, link);
            // A pose takes every link that has a node; other copies take only the links flagged in
            // them.
            if (!node || (copy.copyType != PoseCopy && !copy.GetLinkFlag(part, link))) continue;
            RecordTrack<ScaleTrack>(copy, node, part, link, time);
            RecordTrack<PositionTrack>(copy, node, part, link, time);
        }
    }
}

void PasteExtraTracks(KavMaster& master, const CopyInfo& copy, const std::vector<PastedPart>& parts,
                      bool mirror, int time) {
    for (const PastedPart& part : parts) {
        for (int link = 0; link < kMaxLinks; ++link) {
            if (!part.links.Has(link)) continue;
            PasteTrack<ScaleTrack>(master, copy, part, link, mirror, time);
            PasteTrack<PositionTrack>(master, copy, part, link, mirror, time);
        }
    }
}

}  // namespace kavel
