// A rig's motion goes into motion files: as a whole with all layers, as one layer, or a stretch of it in free
// form that begins at time 0. The rig stays as it is.
#include "kavel/files/motions/motion_saving.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "kavel/copypaste/layer_commands.h"
#include "kavel/engine/editing/free_form.h"
#include "kavel/engine/editing/motion_ranges.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/rotation_mode.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/host_objects/ik_object_places.h"
#include "kavel/files/kept_rig.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/files/motions/motion_file_info.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/keytools/motion_baking.h"
#include "kavel/keytools/motion_placement.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mocap/key_reduction.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/post_mat_manager.h"

namespace kavel {
namespace {

void DescribeFile(KavMaster& master, MotionFileInfo& info) {
    HostObjectAnims& table = *master.sources.hostObjects;
    info.DescribeHostObjects(table);
    {
        const KeptPose kept(master);
        info.preview.RenderFrames(master, table.segmentStart, table.segmentEnd);
    }
    UpdatePostMatrices(master, *master.records.record);
}

// The record is posed on the way.
bool Write(KavMaster& master, SkeletonRecord& record, const char* path, const MotionFileInfo& info) {
    HostObjectAnims& table = *master.sources.hostObjects;
    const bool isAlone = table.objects.empty() && table.subAnims.empty();
    IKObjectPlaces places;
    places.Capture(&master);
    const bool isWritten = WriteMotionFile(record, path, isAlone ? nullptr : &table, &info, &places);
    table.ClearTables();
    return isWritten;
}

// A layer by itself, as long as this lives.
class SingleLayer {
  public:
    explicit SingleLayer(SkeletonRecord& layer)
        : layer(layer),
          below(std::exchange(layer.layerBelow, nullptr)),
          above(std::exchange(layer.layerAbove, nullptr)) {}
    ~SingleLayer() {
        layer.layerBelow = below;
        layer.layerAbove = above;
    }
    SingleLayer(const SingleLayer&) = delete;
    SingleLayer& operator=(const SingleLayer&) = delete;

  private:
    SkeletonRecord& layer;
    SkeletonRecord *below, *above;
};

// Layers are the rig's own, also while it plays its mix.
class ShowsOwnMotion {
  public:
    explicit ShowsOwnMotion(KavMaster& rig)
        : rig(rig), shown(rig, *GetOwnRecord(rig)), mixerMode(std::exchange(rig.modes.mixerMode, 0)) {}
    ~ShowsOwnMotion() { rig.modes.mixerMode = mixerMode; }
    ShowsOwnMotion(const ShowsOwnMotion&) = delete;
    ShowsOwnMotion& operator=(const ShowsOwnMotion&) = delete;

  private:
    KavMaster& rig;
    const OtherRecord shown;
    const int mixerMode;
};

// Segments

void KeyPartsWithoutKey(SkeletonRecord& record, int time) {
    EvaluatePosture(record, time);
    RunForwardKinematics(record, true);
    for (int id = -1; NextPartId(record, id);) {
        const KeyTrack* track = GetPartKeyTrack(record, id);
        if (!track || track->keys.empty() || track->HasKeyAtTime(time)) continue;
        SetPartKeyAtTime(record, id, time, SetKeyOnly, GetPartAllLinkTracksMask(record, id));
    }
}

// What carries the rig, and what its limbs follow, are where they are at that time.
void TakeSurroundings(KavMaster& master, SkeletonRecord& record, int time) {
    UpdateIKObjectMatrices(master, time);
    const SkeletonRecord& source = *master.records.record;
    PlaceRecord(record, GetPlacement(source));
    for (int id : kLimbs)
        GetLimbRecordOfPart(record, id)->limbMatrix = GetLimbRecordOfPart(source, id)->limbMatrix;
}

// It has no keys of its own then.
bool IsDrivenByClips(const KavMaster& master) {
    return IsDrivenByMotionFlow(master) || ShowsMix(master);
}

// Curves between angles are others than those between rotations.
void TakeRotationModes(SkeletonRecord& segment, const SkeletonRecord& source) {
    for (int id = -1; NextPartId(source, id);) {
        int order = 0;
        const int mode = GetPartRotationSettings(source, id, &order);
        if (mode > 0) SetPartRotationMode(segment, id, mode, order);
    }
}

// The rig's own keys, with others where the segment begins and ends.
void CutOut(KavMaster& master, SkeletonRecord& segment, int start, int end) {
    const SkeletonRecord& source = *master.records.record;
    SkeletonRecord whole(true, source.scaledDisplay != 0);
    CopyFigureWithMotion(whole, source);
    if (!whole.freeForm) WalkWithoutFootsteps(whole);
    for (int time : {start, end}) {
        TakeSurroundings(master, whole, time);
        KeyPartsWithoutKey(whole, time);
    }
    CopySeparateTracksSettings(segment, whole);
    TakeRotationModes(segment, whole);
    ExtractMotionRange(whole, segment, start, end);
}

// What the head looks at stays behind: at its own keys, too, it is turned there without it.
void KeepHeadTurned(SkeletonRecord& segment, const SkeletonRecord& everyFrame) {
    HeadKeyList& head = segment.headKeys;
    const HeadKeyList& shown = everyFrame.headKeys;
    for (std::size_t k = 0; k < head.records.size(); ++k) {
        const int time = head.track->keys[k].time;
        if (!(head.records[k].headBlend > 0) || !shown.track->HasKeyAtTime(time)) continue;
        const HeadKeyRecord& turned = shown.records[shown.track->FindKeyAtOrBeforeTime(time)];
        head.records.Edit(k).rotation = turned.rotation;
        head.records.Edit(k).headBlend = turned.headBlend;
    }
    head.EnforceQuatContinuity();
    RefreshKeyAngles(head, kNoNewKeys);
}

// So does what a limb held on to. Where keys came back for what it did there, one that still holds would draw
// it for a moment to where the object is when the segment is loaded.
void PutBackLimbKeys(const KavMaster& rig, SkeletonRecord& segment, const SkeletonRecord& everyFrame) {
    std::array<std::size_t, kLimbs.size()> former;
    const auto keysOf = [&](std::size_t i) -> auto& {
        return GetLimbRecordOfPart(segment, kLimbs[i])->keys.records;
    };
    for (std::size_t i = 0; i < kLimbs.size(); ++i) former[i] = keysOf(i).size();
    PutBackMissingKeys(segment, everyFrame, true);
    for (std::size_t i = 0; i < kLimbs.size(); ++i) {
        if (!GetIKObject(rig, kLimbs[i]) || keysOf(i).size() == former[i]) continue;
        for (LimbKeyRecord& key : keysOf(i).EditAll())
            if (HoldsPlace(key)) FreeLimbKey(key);
    }
}

// A segment begins at 0, a whole mix when it is shown.
int SaveKavfileSegmentI(KavMaster& rig, const char* path, int start, int end, int keyPerFrame,
                        MotionFileInfo& header, bool keepsTimes = false) {
    if (!rig.records.record || !path) return 0;
    SkeletonRecord& record = *rig.records.record;
    SkeletonRecord segment(true, record.scaledDisplay != 0);
    CopyStructureAndPosture(segment, record, true);
    segment.freeForm = segment.footsteps.allFreeForm = 1;

    // What carries the rig moves it: that is no motion of its own.
    const bool isPlaced = !IsCarriedByParent(rig);
    rig.sources.hostObjects->isPlaced = isPlaced;
    const Matrix3 placement = isPlaced ? GetPlacement(record) : Matrix3();
    const bool isBaked =
        keyPerFrame || IsDrivenByClips(rig) || HasOtherLayers(record) || !IsUpright(placement);
    if (isBaked) {
        BakeOptions options;
        options.from = BakeSource::ShownSegment;
        options.keyEveryFrame = keyPerFrame != 0;
        options.applyMoveAll = isPlaced;
        options.keepsTimes = keepsTimes;
        const auto bake = IsDrivenByClips(rig) ? BakeClips : BakeMotionSourceToKeys;
        if (!bake(record, rig, segment, start, end, options)) return 0;
    } else {
        // Its limbs are bent for where they begin.
        EvaluateSubAnims(rig, start);
        CopyParts(segment, record);
        CutOut(rig, segment, start, end);
        // Footsteps moved its feet, the head looked at something, and keys that are cut off bent the way to
        // others.
        SkeletonRecord everyFrame(true, record.scaledDisplay != 0);
        const BakeOptions options{.from = BakeSource::ShownSegment, .keyEveryFrame = true};
        if (!BakeMotionSourceToKeys(record, rig, everyFrame, start, end, options)) return 0;
        TakeRotationModes(everyFrame, segment);
        KeepHeadTurned(segment, everyFrame);
        PutBackMissingKeys(segment, everyFrame, false);
        PutBackLimbKeys(rig, segment, everyFrame);
        CopyParts(segment, record);  // on its own figure again
    }
    segment.freeForm = segment.footsteps.allFreeForm = 1;
    segment.footsteps.Clear();
    // It becomes a base, whichever layer was current.
    std::ranges::copy(baseLayerName, segment.layerName);
    segment.layerActive = 1;
    if (!isBaked) PlaceMotion(segment, placement);
    StoreMeasures(segment);
    return Write(rig, segment, path, header);
}

}  // namespace

Interval GetMotionRange(KavMaster& master) {
    int start = 0, end = 0;
    if (IsDrivenByMotionFlow(master)) {
        MoFlow& flow = *master.sources.moflow;
        return Interval(flow.GetStartFrame(), flow.GetEndFrame());
    }
    if (ShowsMix(master)) {
        Interval range;
        master.sources.mixer->ComputeInterval(range, true);
        return range.IsEmpty() ? Interval(0, 0) : range;
    }
    if (master.records.record) GetRangeOfLayers(*master.records.record, &start, &end);
    return Interval(start, end);
}

Interval ClampToMotion(KavMaster& master, int start, int end) {
    const Interval motion = GetMotionRange(master);
    end = std::clamp(end, motion.Start(), motion.End());
    return Interval(std::min(std::max(start, motion.Start()), end), end);
}

int SaveMotionWithHostObjects(KavMaster& rig, const char* path, int layer) {
    if (!rig.records.record || !path) return 0;
    std::optional<ShowsOwnMotion> own;
    if (layer != kAllLayers) own.emplace(rig);
    const KeptPose kept(rig);
    EndAnchors(rig);  // in the file
    SkeletonRecord& record = *rig.records.record;
    UpdatePostMatrices(rig, record);
    StoreMeasures(record);
    HostObjectAnims& table = *rig.sources.hostObjects;

    MotionFileInfo info;
    const bool isBaked = IsDrivenByClips(rig) && layer == kAllLayers;
    Interval range = IsDrivenByMotionFlow(rig) ? GetCOREInterface()->GetAnimRange() : GetMotionRange(rig);
    const bool isMix = ShowsMix(rig);
    if (isMix) range = Interval(std::min(range.Start(), 0), range.End());
    table.isSegment = isBaked && !isMix;
    table.segmentStart = table.motionStart = range.Start();
    table.segmentEnd = table.motionEnd = range.End();
    DescribeFile(rig, info);
    if (isBaked) return SaveKavfileSegmentI(rig, path, range.Start(), range.End(), 1, info, isMix);

    table.isPlaced = 0;
    if (layer == kAllLayers) return Write(rig, record, path, info);
    SkeletonRecord* saved = GetLayerRecord(record, layer);
    if (!saved) return 0;
    const SingleLayer alone(*saved);
    return Write(rig, *saved, path, info);
}

int SaveMotionSegment(KavMaster& rig, const char* path, int start, int end, int keyPerFrame) {
    if (!rig.records.record) return 0;
    const KeptPose kept(rig);
    EndAnchors(rig);  // in the file
    const Interval segment = ClampToMotion(rig, start, end), motion = GetMotionRange(rig);
    HostObjectAnims& table = *rig.sources.hostObjects;
    table.isSegment = 1;
    table.segmentStart = segment.Start();
    table.segmentEnd = segment.End();
    table.motionStart = motion.Start();
    table.motionEnd = motion.End();
    MotionFileInfo info;
    DescribeFile(rig, info);
    return SaveKavfileSegmentI(rig, path, segment.Start(), segment.End(), keyPerFrame, info);
}

}  // namespace kavel
