// Marks of what moved, and the paths that are computed anew when a selected node is among it.
#include <algorithm>

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/math/host_points.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/limb_key_evaluation.h"
#include "kavel/engine/posture/limb_target.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_options.h"
#include "kavel/figure/motion_panel.h"
#include "kavel/keytools/chosen_com_tracks.h"
#include "kavel/keytools/com_track_selection.h"
#include "kavel/mixer/mixer.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/trajectories/trajectories.h"
#include "kavel/plugin/trajectories/trajectory.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

constexpr int SPARE_FRAMES = 10;

// Tips of digits and chains, in the order of their dummy nodes.
constexpr int TIP_PARTS[kDummyParts] = {part::RightFingers, part::LeftFingers, part::LeftToes,
                                        part::RightToes,    part::Tail,        part::Head,
                                        part::Pony1,        part::Pony2};

int TipRow(int part) {
    const auto* place = std::find(std::begin(TIP_PARTS), std::end(TIP_PARTS), part);
    return place == std::end(TIP_PARTS) ? -1 : int(place - TIP_PARTS);
}

constexpr bool HasPath(int part) {
    return part != part::Vertical && part != part::Turn && part != part::Footprints;
}

bool IsLimbEnd(KavMaster& master, int part, int link) {
    return IsLimbPartId(part) && link == GetPartLinkCount(master, part) - 1;
}

struct SelectedLink {
    int part, link;
};
std::vector<SelectedLink> ListSelectedLinks(KavMaster& master) {
    std::vector<SelectedLink> selected;
    Interface* host = GetCOREInterface();
    for (int i = 0; i < host->SelectedCount(); ++i) {
        SelectedLink found{};
        if (GetMasterPartLink(host->SelectedNode(i), &found.part, &found.link) != &master) continue;
        if (found.part != part::Footprints && master.GetNode(found.part, found.link))
            selected.push_back(found);
    }
    return selected;
}

// From three keys before a time to three behind it, and on to the ends of the motion where there are fewer.
Interval KeysAround(const KeyTrack& track, int t, Interval motion) {
    constexpr int KEYS = 3;
    const int last = track.GetNumKeys() - 1;
    if (last < 0) return motion;
    const int key = track.FindKeyAtOrBeforeTime(t);
    Interval around(track.keys[std::max(key - KEYS, 0)].time, track.keys[std::min(key + KEYS, last)].time);
    if (key - KEYS < 0) around += motion.Start();
    if (key + KEYS > last) around += motion.End();
    return around;
}

// Where a hand or foot is, or the point that it is held at, and how far each counts.
void StoreLimbEnd(KavMaster& master, Trajectory& path, int frame, int part, INode& node) {
    constexpr Point3 FREE(75.f / 255, 175.f / 255, 1), HELD(226.f / 255, 229.f / 255, 0);
    SkeletonRecord& record = *master.records.record;
    const LimbRecord& limb = *GetLimbRecordOfPart(record, part);
    const int t = frame * GetTicksPerFrame();

    path.points[frame] = node.WorldMatrix(t).Translation();
    path.colours[frame] = TRAJECTORY_COLOUR;
    path.held[frame] = 0;
    if (limb.keys.records.empty()) return;

    KeySegment segment;
    if (!GetLimbKeySegment(record, part, t, &segment)) return;
    const LimbKeyRecord &first = limb.keys.records[segment.first],
                        &second = limb.keys.records[segment.second];
    const int from = limb.keys.track->keys[segment.first].time,
              to = limb.keys.track->keys[segment.second].time;
    const auto colourOf = [&](const LimbKeyRecord& key) {
        const Point3& kind = key.ikSpace == kObjectSpace ? HELD : FREE;
        return TRAJECTORY_COLOUR * (1 - key.ikBlend) + kind * key.ikBlend;
    };
    const float part2 = to > from ? std::clamp(float(t - from) / float(to - from), 0.f, 1.f) : 1;
    path.colours[frame] = colourOf(first) * (1 - part2) + colourOf(second) * part2;

    const auto isHeld = [](const LimbKeyRecord& key) {
        return key.ikSpace == kObjectSpace && key.ikBlend >= 1;
    };
    if (!isHeld(first) || !(isHeld(second) || t == from)) return;
    Point target, pivot;
    if (!EvaluateLimbTargetAtTime(record, limb, t, target, pivot)) return;
    const Vec place = AffineTransformPoint(target, limb.limbMatrix);
    path.points[frame] = ToHostPoint(place);
    // Without an IK object the target lies in the space of the rig.
    if (!HasLimbIKObjectMatrix(limb)) path.points[frame] = path.points[frame] * master.placement.rigFrame;
    path.held[frame] = 1;
}

void MarkChildrenChanged(KavMaster& rig, INode* node) {
    if (!node) return;
    for (int i = 0; i < node->ChildCount(); ++i) {
        int part = 0, link = 0;
        if (GetMasterPartLink(node->Child(i), &part, &link) == &rig) SetLinkDirty(rig, part, link, 1);
        MarkChildrenChanged(rig, node->Child(i));
    }
}

}  // namespace

void InvalidatePart(KavMaster& rig, int part, int link) {
    if (!IsStandardPartId(part) && !IsXtraId(part)) return;
    for (int l = std::max(link, 0); l < kMaxLinks; ++l) SetLinkDirty(rig, part, l, 1);
    if (IsXtraId(part)) {
        MarkChildrenChanged(rig, rig.GetNode(part, link));
    } else if (IsLimbPartId(part)) {
        InvalidatePart(rig, part | 2, 0);  // its digits
    } else if (part == part::Neck) {
        InvalidatePart(rig, part::Head, 0);
    } else if (part == part::Spine || (part >= part::Pelvis && part <= part::Footprints)) {
        for (auto& links : rig.nodes.linkDirty) std::fill(std::begin(links), std::end(links), 1);
    }
}

void GetTrajectoryFrameRange(KavMaster& rig, int& first, int& last) {
    Interval range(0, 0);
    if (IsDrivenByMotionFlow(rig)) {
        range = Interval(rig.sources.moflow->GetStartFrame(), rig.sources.moflow->GetEndFrame());
    } else if (rig.modes.mixerMode && !rig.sources.mixer->IsPlayingMixdown()) {
        rig.sources.mixer->ComputeInterval(range, true);
    } else {
        range.SetEmpty();
        for (const SkeletonRecord* layer = rig.records.record; layer; layer = layer->layerBelow) {
            int start = 0, end = 0;
            if (layer->freeForm) {
                GetKeyRange(*layer, &start, &end);
                if (start >= 0 || end >= 0) range += Interval(start, end);
            } else if (layer->footsteps.GetTimeRange(&start, &end)) {
                range += Interval(start, end);
            }
        }
        if (range.IsEmpty()) range = Interval(0, 0);
    }
    first = std::max(range.Start() / GetTicksPerFrame(), 0);
    last = std::max(range.End() / GetTicksPerFrame(), first);
}

Trajectory* GetTrajectory(KavMaster& rig, int part, int link, bool atEnd) {
    return FindTrajectory(rig, GetTrajectoryStore(), part, link, atEnd);
}

Trajectory* FindTrajectory(KavMaster& master, TrajectoryStore& store, int part, int link, bool atEnd) {
    if (part == part::Footprints || !master.GetNode(part, link)) return nullptr;
    const int xtra = XtraIdToIndex(part);
    if (IsXtraId(part) && xtra >= static_cast<int>(store.xtras.size()))
        store.xtras.resize(master.nodes.xtras.size());
    if (atEnd && !IsLimbEnd(master, part, link)) {
        const int links = GetPartLinkCount(master, part);
        if (links > 0 && (link + 1) % links != 0) return FindTrajectory(master, store, part, link + 1, false);
        if (IsXtraId(part)) return &store.xtras[xtra].end;
        if (const int row = TipRow(part); row >= 0)
            return &store.ends[row][IsDigitPartId(part) ? link / links : 0];
        if (part == part::Neck) return FindTrajectory(master, store, part::Head, 0, false);
    }
    if (IsXtraId(part)) return &store.xtras[xtra].links[link];
    return IsStandardPartId(part) ? &store.parts[part][link] : nullptr;
}

void EnsureTrajectoryCapacity(KavMaster& rig) {
    TrajectoryStore& store = GetTrajectoryStore();
    if (store.filledFor != &rig) store.Clear();
    store.filledFor = &rig;
    if (store.xtras.size() < rig.nodes.xtras.size()) store.xtras.resize(rig.nodes.xtras.size());

    int first = 0, last = 0;
    GetTrajectoryFrameRange(rig, first, last);
    const size_t frames = last + 1 + SPARE_FRAMES;
    const auto ensure = [frames](Trajectory& path, bool isLimbEnd) {
        if (path.points.size() < frames) path.points.resize(frames);
        path.colours.resize(isLimbEnd ? path.points.size() : 0);
        path.held.resize(isLimbEnd ? path.points.size() : 0);
    };
    ForEachLink(rig, [&](int part, int link) {
        if (!HasPath(part)) return;
        for (bool atEnd : {false, true}) {
            if (Trajectory* path = GetTrajectory(rig, part, link, atEnd))
                ensure(*path, IsLimbEnd(rig, part, link));
        }
    });
}

void RecomputeTrajectory(KavMaster& rig, bool all, int firstFrame, int lastFrame) {
    if (!displayOptions.trajectoriesShown || !rig.records.record) return;
    const WaitCursor wait;
    int first = 0, last = 0;
    GetTrajectoryFrameRange(rig, first, last);
    const bool areOthersKnown =
        GetTrajectoryStore().filledFor == &rig && GetTrajectoryStore().Covers(first, last);
    EnsureTrajectoryCapacity(rig);
    GetTrajectoryStore().firstFrame = first;
    GetTrajectoryStore().lastFrame = last;
    if (!all && areOthersKnown) {
        first = std::max(first, firstFrame);
        last = std::min(last, lastFrame);
    }

    for (int frame = first; frame <= last; ++frame) {
        const int t = frame * GetTicksPerFrame();
        const auto store = [&](Trajectory* path, INode* node) {
            if (path && node) path->points[frame] = node->WorldMatrix(t).Translation();
        };
        ForEachLink(rig, [&](int part, int link) {
            INode* node = rig.GetNode(part, link);
            Trajectory* path = HasPath(part) ? GetTrajectory(rig, part, link, false) : nullptr;
            if (!path || !node) return;
            if (IsLimbEnd(rig, part, link)) {
                StoreLimbEnd(rig, *path, frame, part, *node);
            } else {
                store(path, node);
            }
            SetLinkDirty(rig, part, link, 0);
        });
        for (int row = 0; row < kDummyParts; ++row) {
            for (int i = 0; i < kMaxSmallLinks; ++i) {
                Trajectory& path = GetTrajectoryStore().ends[row][i];
                if (!path.points.empty()) store(&path, GetDummyNode(rig, part::FirstDummy + row, i));
            }
        }
        for (size_t i = 0; i < rig.nodes.xtras.size(); ++i) {
            Trajectory& path = GetTrajectoryStore().xtras[i].end;
            if (!path.points.empty()) store(&path, rig.nodes.xtras[i].baseNode);
        }
    }
    for (int track : {part::Vertical, part::Turn}) SetLinkDirty(rig, track, 0, 0);
    PoseRigAt(rig, GetCOREInterface()->GetTime());
}

int UpdateSelectedTrajectories(KavMaster& rig) {
    const SkeletonRecord* record = rig.records.record;
    if (!displayOptions.trajectoriesShown || !GetMotionPanel().panelInterface || !record ||
        record->figureMode || rig.life.beingCreated || record->evaluatedAtTime) {
        return 0;
    }
    for (SelectedLink selected : ListSelectedLinks(rig)) {
        bool isChanged = selected.part != part::Horizontal && IsLinkDirty(rig, selected.part, selected.link);
        if (selected.part == part::Horizontal) {
            ForEachChosenCOMTrack([&](int track) { isChanged |= IsLinkDirty(rig, track, 0) != 0; });
        }
        if (!isChanged) continue;
        RecomputeTrajectory(rig, true, 0, 0);
        return 1;
    }
    return 0;
}

void UpdateTrajectoriesAroundTime(KavMaster& rig, int t) {
    if (!displayOptions.trajectoriesShown || !rig.records.record) return;
    const int ticks = GetTicksPerFrame();
    int first = 0, last = 0;
    GetTrajectoryFrameRange(rig, first, last);
    const Interval motion(first * ticks, last * ticks);
    Interval changed;
    const auto add = [&](int part) {
        if (const KeyTrack* track = GetPartKeyTrack(*rig.records.record, part))
            changed += KeysAround(*track, t, motion);
    };
    for (SelectedLink selected : ListSelectedLinks(rig)) {
        if (selected.part != part::Horizontal) {
            add(selected.part);
        } else if (comTrackSelection.trackMask) {
            for (int track : {part::Horizontal, part::Vertical, part::Turn}) add(track);
        }
    }
    if (!changed.IsEmpty()) RecomputeTrajectory(rig, false, changed.Start() / ticks, changed.End() / ticks);
}

void ApplyCOMKeyEdits(KavMaster& rig, const KeyTrack& track, bool wholeTrack) {
    const auto isSelected = [](const Key& key) { return key.selected; };
    const auto first = std::find_if(track.keys.begin(), track.keys.end(), isSelected);
    if (first == track.keys.end()) return;
    const auto last =
        std::find_if(std::reverse_iterator(track.keys.end()), std::reverse_iterator(first), isSelected);

    const int ticks = GetTicksPerFrame();
    int firstFrame = 0, lastFrame = 0;
    GetTrajectoryFrameRange(rig, firstFrame, lastFrame);
    const Interval motion(firstFrame * ticks, lastFrame * ticks);
    Interval changed = KeysAround(track, first->time, motion);
    changed += KeysAround(track, wholeTrack ? track.keys.back().time : last->time, motion);
    RecomputeTrajectory(rig, false, changed.Start() / ticks, changed.End() / ticks);
}

}  // namespace kavel
