/*
 * Turns motion from clips, a mix, a script or the rig's own keys into keys of a destination
 * record. Baking walks through the time frame by frame: it poses the source record, marks its
 * limbs and keys the posture into a work record, and on request into a second one with keys of all
 * parts in each frame. Afterwards the result is copied to the destination, marked limb keys become
 * held ones, and keys found missing are put back from the second record. The source record is
 * overwritten by the posing, and one baking runs at a time.
 */
#include "kavel/keytools/motion_baking.h"

#include <algorithm>
#include <array>
#include <ranges>
#include <utility>
#include <vector>

#include "kavel/engine/clips/transition_feet.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/part_copies.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/engine/structure/resolved_limb_keys.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mocap/key_reduction.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "platform/host/core/progress.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/node.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// A blend up to this counts as not held, so that rounding does not make a held limb of a free one.
constexpr float kNoBlend = 1e-5f;
constexpr int kBodySpace = 0, kMarkedForObjectSpace = 1;  // ikSpace while the keys are made

// Clips lay their keys over the first one of each track. The record gets its own back; a mix has none.
class FirstKeysForClips {
  public:
    // Sees to it that each track has a first key for the clips to write on, by inserting one where
    // there is none. When a track is met a second time through another part, it is no longer empty
    // and is noted as having a key.
    explicit FirstKeysForClips(SkeletonRecord& record) {
        for (int part = -1; NextPartId(record, part);) {
            KeyTrack* track = GetPartKeyTrack(record, part);
            if (!track) continue;
            const bool isEmpty = track->GetNumKeys() == 0;
            if (isEmpty) track->InsertKey(0, 0);
            kept.push_back({track, track->keys[0], isEmpty});
        }
    }
    ~FirstKeysForClips() {
        // Going backwards, a shared track that was empty first gets its inserted key back and is
        // cleared last. Forwards it would be cleared first, and the later entry would then edit a
        // key that is gone.
        for (auto& [track, key, wasEmpty] :
             kept | std::views::reverse) {  // digits have the track of their limb
            if (wasEmpty)
                track->Clear();
            else
                track->keys.Edit(0) = std::move(key);
        }
    }
    FirstKeysForClips(const FirstKeysForClips&) = delete;
    FirstKeysForClips& operator=(const FirstKeysForClips&) = delete;

  private:
    struct Kept {
        KeyTrack* track;
        Key key;
        bool wasEmpty;
    };
    std::vector<Kept> kept;
};

// More keys make no animator's pose of a gait's. The ways to his poses and back are his.
PosedBy GetPoserAt(const KeyTrack& track, int time) {
    // The track must have a key. Both neighbours are clamped to the ends: with keys at 0 and 100,
    // time 150 finds the key at 100 on both sides. Of two different neighbours the higher value
    // wins.
    const int last = track.GetNumKeys() - 1, before = std::max(track.FindKeyAtOrBeforeTime(time), 0);
    const int next = std::min(track.FindKeyAtOrAfterTime(time), last);
    return std::max(track.keys[before].posedBy, track.keys[next].posedBy);
}

void SwitchToFreeForm(SkeletonRecord& record) {
    record.freeForm = record.footsteps.allFreeForm = 1;
}

// The posture of a marked key, held where it is. False when it joins a pivot that held the limb elsewhere.
bool HoldMarkedKey(SkeletonRecord& record, LimbRecord& limb, const LimbKeyRecord& key, int time) {
    // With a limb 100 long, a joined key may shift its end by less than 0.3 before the join counts
    // as broken.
    constexpr float kStays = 0.003f;  // of the limb's length
    EvaluatePostureFor(limb, record, time);
    RunForwardKinematics(record, true);
    LimbKeyRecord& pose = limb.current;
    Vec toEnd;
    GetLimbPivotWorldPosition(record, limb, pose.firstPivot, toEnd);
    pose.ikSpace = kObjectSpace;
    pose.ikBlend = key.ikBlend;
    pose.ikJoinedPivot = key.ikJoinedPivot;
    pose.footstepPhase = InAir;
    // Has to be noted before the pivot is computed, which may move the end.
    const Point end = pose.endPosition;
    ComputeLimbPivotAtTime(record, limb, time);
    return !key.ikJoinedPivot || Distance(end, pose.endPosition) < kStays * limb.totalLength;
}

// Goes through the keys in the order of time, so that a key that joins the one before it meets
// that one already converted. The mark in ikSpace picks the keys; the new key is set from
// limb.current, which HoldMarkedKey has put into object space.
void ConvertMarkedKeys(SkeletonRecord& record, LimbRecord& limb) {
    const int part = GetLimbPartId(record, limb);
    for (size_t i = 0; i < limb.keys.records.size(); ++i) {
        LimbKeyRecord& key = limb.keys.records.Edit(i);
        if (key.ikSpace != kMarkedForObjectSpace) continue;
        const int time = limb.keys.track->keys[i].time;
        if (!HoldMarkedKey(record, limb, key, time)) {
            // Cleared in the key itself, because the second call reads the join from there again
            // and must now pose the limb without it.
            key.ikJoinedPivot = 0;  // another clip begins
            HoldMarkedKey(record, limb, key, time);
        }
        SetPartKeyAtTime(record, part, time, SetKeyOnly, GetPartAllLinkTracksMask(record, part));
    }
}

// Where a foot stands or a hand holds on, it goes on doing so at the keys that come back. That bends the way
// to those beside them, which may need some more: true until none comes back.
bool PutBackLimbKeys(SkeletonRecord& record, const SkeletonRecord& everyFrame) {
    constexpr float kSamePlace = 0.2f;  // of the limb's length: a foot that stands rolls
    std::array<LimbKeyList, kLimbs.size()> former;
    // The keys as they were are needed after the next call, to tell which ones came back and
    // whether the limb was held around them.
    for (size_t i = 0; i < kLimbs.size(); ++i) former[i].Assign(GetLimbRecordOfPart(record, kLimbs[i])->keys);
    PutBackMissingKeys(record, everyFrame, true);
    bool isAnyBack = false;
    for (size_t i = 0; i < kLimbs.size(); ++i) {
        LimbRecord& limb = *GetLimbRecordOfPart(record, kLimbs[i]);
        // True when the former key k and the one after it both hold the limb at nearly the same
        // place. For a limb 90 long the targets must be less than 18 apart. The last key has
        // nothing behind it and gives false.
        const auto isHeldBehind = [&](size_t k) {
            const auto& keys = former[i].records;
            return k + 1 < keys.size() && HoldsPlace(keys[k]) && HoldsPlace(keys[k + 1]) &&
                   Distance(keys[k].ikTarget, keys[k + 1].ikTarget) < kSamePlace * limb.totalLength;
        };
        isAnyBack |= limb.keys.records.size() > former[i].records.size();
        const KeyTrack &track = *limb.keys.track, &formerTrack = *former[i].track;
        const auto isBack = [&](size_t k) { return !formerTrack.HasKeyAtTime(track.keys[k].time); };
        for (size_t k = 0; k < limb.keys.records.size(); ++k) {
            // One that went on holding what another key held may have lost it to those between them.
            const LimbKeyRecord& own = limb.keys.records[k];
            // Two kinds of keys are held anew: one that came back between two former keys that
            // held the place, and a former one joined to its predecessor when a returned key now
            // stands right before it.
            const bool isHeld = isBack(k)
                                    ? isHeldBehind(formerTrack.FindKeyAtOrBeforeTime(track.keys[k].time))
                                    : HoldsPlace(own) && own.ikJoinedPivot && k > 0 && isBack(k - 1);
            if (!isHeld) continue;
            LimbKeyRecord& key = limb.keys.records.Edit(k);
            key.ikSpace = kMarkedForObjectSpace;
            // A returned key is held in full; a former one keeps its own blend.
            if (isBack(k)) key.ikBlend = 1;
        }
        ConvertMarkedKeys(record, limb);
    }
    return isAnyBack;
}

// One object serves one walk. It keeps references to the options and records it is given, which
// must outlive it, and Prepare and PoseSource may change start, end and keyEveryFrame on the way.
class Baking {
  public:
    // everyFrame: gets keys of all parts in every frame beside the others, and has what these would miss.
    Baking(SkeletonRecord& source, KavMaster& rig, int start, int end, const BakeOptions& options,
           SkeletonRecord* everyFrame)
        : source(source),
          rig(rig),
          options(options),
          everyFrame(everyFrame),
          start(start),
          end(end),
          isMix(options.from == BakeSource::Mix ||
                ((options.from == BakeSource::Shown || options.from == BakeSource::ShownSegment) &&
                 ShowsMix(rig))),
          isDriven(isMix || options.from != BakeSource::Shown || rig.modes.motionFlowMode),
          keyEveryFrame(options.keyEveryFrame) {
        // A mix may end between two frames. The next one shows how it stands then.
        const int frame = GetTicksPerFrame();
        // Rounds up to whole frames from the start. With 160 ticks to a frame, a mix from 0 to 500
        // is baked to 640, while one that ends at 480 stays as it is.
        if (isMix) this->end = start + (end - start + frame - 1) / frame * frame;
        const bool playsClips =
            options.from == BakeSource::Mix || (isDriven && options.from == BakeSource::Shown);
        for (std::size_t i = 0; i < kLimbs.size(); ++i)
            followsMoving[i] = playsClips && FollowsMovingObject(kLimbs[i]);
    }

    // The destination first gets just structure and posture; keys arrive in Finish. When the user
    // breaks off, it is left in that state and the result is false. The post matrices are updated
    // in both cases, since posing may have scaled the parts.
    bool Run(SkeletonRecord& destination) {
        CopyStructureAndPosture(destination, source, true);
        Prepare(baked);
        if (everyFrame) Prepare(*everyFrame);
        const bool isDone = KeyFrames();
        if (rig.evaluation.subAnimsScaled) UpdatePostMatrices(rig, source);
        if (!isDone) return false;
        MakeRotationsContinuous(baked);
        if (everyFrame) MakeRotationsContinuous(*everyFrame);
        Finish(destination);
        return true;
    }

  private:
    bool KeyFrames() {
        // Lives as long as the walk, so the source has its own first keys back before Finish, also
        // after an abort.
        const FirstKeysForClips firstKeys(source);
        for (int time = start; time <= end;) {
            // The flags must be down before posing, since for clips they tell which parts have a
            // key in this very frame. Left standing, they would key the part again in each later
            // frame.
            ClearKeyCrossedFlags(source);
            PoseSource(time);
            // True in the first frame and in the last that fits. From 0 to 500 in steps of 160 the
            // last one is 480, as 640 lies beyond the end.
            const bool isEnd = time == start || time + GetTicksPerFrame() > end;
            if (isEnd && isDriven) MarkAllParts();
            FindCarriedLimbs();
            KeyPosture(baked, time, keyEveryFrame);
            if (everyFrame) KeyPosture(*everyFrame, time, true);  // last: it clears the limbs' marks
            time += GetTicksPerFrame();
            if (options.progress && !ShowProgress(time)) return false;
        }
        return true;
    }

    // What is cut out of clips begins and ends anywhere between their keys. A limb is held there if both of
    // these hold it.
    void MarkAllParts() {
        // This loop has to come before the next one, which raises keyHere everywhere and so wipes
        // out the difference between a key of the clips and a frame in between.
        for (int part : kLimbs) {
            LimbRecord& limb = *GetLimbRecordOfPart(source, part);
            if (!GetPartKeyTrack(source, part)->keyHere && limb.current.ikSpace != kObjectSpace)
                FreeLimbKey(limb.current);
        }
        for (int part = -1; NextPartId(source, part);)
            if (KeyTrack* track = GetPartKeyTrack(source, part)) track->keyHere = 1;
    }

    // Compares the object's whole matrix, axes and place, with that of the first frame and stops
    // at the first difference. It walks through the full range for an object at rest, which is why
    // the constructor asks once and keeps the answer.
    bool FollowsMovingObject(int part) const {
        INode* const object = GetIKObject(rig, part);
        if (!object) return false;
        const Matrix3 first = object->WorldMatrix(start);
        for (int time = start; time <= end; time += GetTicksPerFrame()) {
            const Matrix3 now = object->WorldMatrix(time);
            for (int row = 0; row < 4; ++row)
                if (Length(now.Row(row) - first.Row(row)) > 1e-4f) return true;
        }
        return false;
    }
    // What clips hold in the world, a moving object would carry off. As long as they hold it, the limb gets
    // its pose in every frame instead.
    void FindCarriedLimbs() {
        // Asked anew in each frame, since the blend of the clips comes and goes while the object's
        // movement is a fact of the whole range.
        for (std::size_t i = 0; i < kLimbs.size(); ++i)
            isCarried[i] =
                followsMoving[i] && GetLimbRecordOfPart(source, kLimbs[i])->current.ikBlend > kNoBlend;
    }
    // Parts that are no limbs are never carried; isDue asks for those too.
    bool IsCarried(int part) const {
        const auto limb = std::ranges::find(kLimbs, part);
        return limb != kLimbs.end() && isCarried[std::size_t(limb - kLimbs.begin())];
    }

    bool BeginsAtZero() const {
        return !options.keepsTimes &&
               (options.from == BakeSource::Track || options.from == BakeSource::ShownSegment);
    }

    // Motion of the rig itself with footsteps keeps them: the record is copied whole and the range
    // becomes that of the footsteps, whatever was asked for. In all other cases the keys begin
    // empty, without footsteps and in free form.
    void Prepare(SkeletonRecord& keyed) {
        CopyStructureAndPosture(keyed, source, true);
        if (!isDriven && !source.freeForm) {
            CopySkeletonRecord(keyed, source);
            keyed.freeForm = 0;
            start = source.footsteps.GetStartTime();
            end = source.footsteps.GetEndTime();
            // Relies on start and end having just been set to the footsteps. A single key that the
            // walk would not hit keeps all the old keys, and the new ones are then set among them.
            if (AreAllKeysSetAgain()) ClearAllKeyLists(keyed);  // among others each new one would cost more
        } else {
            ClearAllKeyLists(keyed);
            keyed.footsteps.Clear();
            keyed.freeForm = 1;
            keyed.motionEndFrame = 0;
        }
        CopySeparateTracksSettings(keyed, source);
    }

    // With a start of 0 and 160 ticks to a frame, a key at 320 is set again; one at 400 lies
    // between two frames and would be lost if the lists were cleared.
    bool AreAllKeysSetAgain() const {
        const auto isSetAgain = [this](const Key& key) {
            return key.time >= start && key.time <= end && (key.time - start) % GetTicksPerFrame() == 0;
        };
        for (int part = -1; NextPartId(source, part);)
            if (const KeyTrack* track = GetPartKeyTrack(source, part);
                track && !std::ranges::all_of(track->keys, isSetAgain))
                return false;
        return true;
    }

    void PoseSource(int time) {
        const bool isOfMix =
            (options.from == BakeSource::Clip || options.from == BakeSource::Track) && ShowsMix(rig);
        if (isOfMix) EvaluateSubAnims(rig, time);  // clips are posed with the mix's sizes
        switch (options.from) {
            // Structure and posture come first, then the sizes of the rig's parts if they are
            // scaled, then the clip's keys and their state for the parts its track lets through.
            // This case returns at once, so the settings for balance and head after the switch do
            // not touch it.
            case BakeSource::Clip: {
                const SourceTime at = rig.sources.mixer->EvaluateClipAtTime(*options.clip, time, true);
                const SkeletonRecord &motion = options.clip->Motion(), &posture = GetTopLayer(motion);
                CopyStructureAndPosture(source, posture, true);
                if (isOfMix && rig.evaluation.subAnimsScaled) CopyParts(source, *rig.records.record);
                CopyPostureKeys(source, posture);
                CarryClipKeyState(options.trackgroup->filter.GetParts(), motion, source, at);
                return;
            }
            case BakeSource::Track:
                rig.sources.mixer->EvaluateTransitionTrack(time, *options.trackgroup, *options.track, source,
                                                           true);
                // Decided afresh in each frame: at both ends of a track the parts are keyed in any
                // case.
                keyEveryFrame = options.keyEveryFrame || time == start || time == end;
                break;
            case BakeSource::Mix: rig.sources.mixer->EvaluateMix(time); break;
            case BakeSource::Shown:
            case BakeSource::ShownSegment:
                if (isMix) {
                    rig.sources.mixer->EvaluateMix(time);
                    break;
                }
                // The rig's own keys are not told apart by clips, so each frame is keyed. The
                // return keeps the balance that PoseRigItself has set from being replaced below.
                if (!IsDrivenByMotionFlow(rig)) {
                    keyEveryFrame = true;
                    return PoseRigItself(time);
                }
                rig.sources.moflow->EvaluateScriptAtTime(source, time, true);
                source.horizontalCurrent.supportState = kFreeFormSupport;
        }
        // The clips balance the body, whatever the rig's own keys do.
        source.horizontalCurrent.balanceFactor = source.balanceFactor;
        source.headCurrent.headBlend = 0;  // and turn the head, whatever the rig looks at itself
    }

    // The order matters: what the limbs reach for, what the head looks at and where the parts
    // begin are all read for this time before the posture is evaluated from them. Held limbs are
    // set after that, on the finished body.
    void PoseRigItself(int time) {
        UpdateIKObjectMatrices(rig, time);  // its limbs reach from what carries the rig
        ReadNodesFollowedBy(rig, time, part::Head);
        if (&source == rig.records.record) EvaluateSubAnims(rig, time);  // and from where they begin then
        EvaluatePosture(source, time);
        for (int part : kRightLimbsFirst) {
            const LimbRecord& limb = *GetLimbRecordOfPart(source, part);
            // A limb without keys is not held, even if its posture says object space.
            const bool isHeld = limb.current.ikSpace == kObjectSpace && !limb.keys.records.empty();
            if (isHeld && PartExists(source, part)) UpdateLimbFromIKObject(rig, part, time);
        }
        // A layer shows the body balanced as its base has it.
        source.horizontalCurrent.balanceFactor = GetBaseLayer(source).horizontalCurrent.balanceFactor;
    }

    // Changes the source's present posture, which KeyPosture then copies. Limbs that are keyed in
    // each frame or carried by a moving object become free. Of the others, those with a blend get
    // the mark that ConvertMarkedKeys looks for. Legs that are not freed keep their footstep
    // phase.
    void MarkLimbs(bool keysAll) {
        if (!keysAll && !isDriven) return;
        const auto mark = [&](LimbRecord& limb, bool isLeg) {
            LimbKeyRecord& pose = limb.current;
            const bool isFree = keysAll || IsCarried(GetLimbPartId(source, limb));
            if (!isLeg || isFree) pose.footstepPhase = InAir;
            if (isFree) {
                pose.ikBlend = 0;
                pose.ikSpace = kBodySpace;
            } else if (pose.ikBlend > kNoBlend) {
                pose.ikSpace = kMarkedForObjectSpace;
            }
        };
        for (LimbRecord& leg : source.legs) mark(leg, true);
        for (LimbRecord& arm : source.arms) mark(arm, false);
    }

    void KeyPosture(SkeletonRecord& keyed, int time, bool keysAll) {
        MarkLimbs(keysAll);
        if (rig.evaluation.subAnimsScaled) CopyParts(keyed, source);  // it is keyed for where parts begin now
        CopySkeletonPosture(keyed, source, options.applyMoveAll);
        // A head on its way to its target is turned there already. With the target it would turn farther.
        float& toTarget = keyed.headCurrent.headBlend;
        if (options.from == BakeSource::ShownSegment && toTarget < 1) toTarget = 0;
        // With the root at identity, forward kinematics gives the places in the world by the
        // body's own matrices, and the limb targets are then computed from these.
        keyed.rootMatrix = Matrix();
        RunForwardKinematics(keyed, false);
        for (int part : kLimbs) {
            LimbRecord& limb = *GetLimbRecordOfPart(keyed, part);
            limb.current.ikTarget = limb.baseWorld * limb.current.endPosition;
        }
        // From here on the time is that of the new key. With a start of 480, the frame at 640 is
        // keyed at 160.
        if (BeginsAtZero()) time -= start;
        // Asks the source and not the keyed record, as the flags are raised there. A part that
        // does not exist is not due even when everything is to be keyed.
        const auto isDue = [&](int part) {
            const KeyTrack* track = GetPartKeyTrack(source, part);
            return PartExists(source, part) && (keysAll || IsCarried(part) || (track && track->keyHere));
        };
        const auto keyIfDue = [&](int part) {
            if (isDue(part)) KeyPart(keyed, part, time);
        };
        // Whatever else is keyed, the spine makes the motion last until here.
        KeyPart(keyed, part::Spine, time);
        for (int part : {part::Turn, part::Horizontal, part::Pelvis, part::Vertical}) keyIfDue(part);
        ChainKeyList& spine = keyed.spine.keys;
        // A spine key that nobody asked for is taken out again once the parts of the body before
        // this have been keyed.
        if (!isDue(part::Spine)) spine.DeleteKey(spine.track->FindKeyAtOrBeforeTime(time));
        for (int part : {part::RightArm, part::LeftArm, part::RightLeg, part::LeftLeg, part::Head, part::Tail,
                         part::Pony1, part::Pony2})
            keyIfDue(part);
        for (int i = 0; i < GetXtraCount(source); ++i) keyIfDue(XtraIndexToId(i));
        for (int part : {part::Prop1, part::Prop2, part::Prop3}) keyIfDue(part);
    }

    void KeyPart(SkeletonRecord& keyed, int part, int time) {
        SetPartKeyAtTime(keyed, part, time, SetKeyOnly, GetPartAllLinkTracksMask(source, part));
        const KeyTrack* from = GetPartKeyTrack(source, part);
        KeyTrack* to = GetPartKeyTrack(keyed, part);
        // When clips decide on the keys, they have written on the first key of the source's track,
        // so that one tells who posed it. Otherwise the neighbours in the rig's own track do.
        if (from && to && from->GetNumKeys() > 0)
            to->keys.Set(to->FindKeyAtOrBeforeTime(time), &Key::posedBy,
                         isDriven && !keyEveryFrame ? from->keys[0].posedBy : GetPoserAt(*from, time));
        const bool turnsWithScript = part == part::Turn && rig.modes.motionFlowMode;
        // Parameters of keys are not carried over for a shown segment, nor for the turn under
        // motion flow; the keys then keep what SetPartKeyAtTime gave them.
        if (options.from == BakeSource::ShownSegment || turnsWithScript || !from || !to) return;
        if (from->GetNumKeys() > 0 && to->GetNumKeys() > 0)
            to->CopyKeyParams(*from, to->FindKeyAtOrBeforeTime(time), 0);
    }

    // Messages are handled first, so that an abort is noticed in the same frame.
    bool ShowProgress(int time) {
        messages.Run();
        if (messages.Aborted()) return false;
        const BakeProgress& progress = *options.progress;
        // Each pass gets an equal share of the bar. Halfway through the second of two passes, with
        // pass at 1, this gives 100 * (0.5 / 2 + 1 / 2) = 75. A range of a single moment would
        // divide by zero and shows 0.
        const double done = end == start
                                ? 0
                                : 100 * (double(time - start) / (double(progress.passes) * (end - start)) +
                                         progress.pass / double(progress.passes));
        SendMessage(progress.bar, PBM_SETPOS, WPARAM(int(done)), 0);
        return true;
    }

    // The steps build on each other: the copied keys, then what the body lacks, then the held
    // limbs, and at last the keys that holding has made necessary. The last step repeats until no
    // limb gets a key back.
    void Finish(SkeletonRecord& destination) {
        CopySkeletonRecord(destination, baked);
        destination.freeForm = baked.freeForm;  // else its legs would be posed by footsteps that are gone
        ResetAllRotationModes(destination);
        // Where limbs are held depends on the body.
        if (everyFrame) PutBackMissingKeys(destination, *everyFrame, false);
        // Limbs are marked for this when clips drive the motion. With a key in each frame the
        // poses stand close enough as they are.
        if (isDriven && !keyEveryFrame) {
            ConvertMarkedLegKeysToIK(destination);
            if (source.armCount > 0) ConvertMarkedArmKeysToIK(destination);
        }
        while (everyFrame && PutBackLimbKeys(destination, *everyFrame)) continue;
        ++GetMocapImport().finishedStages;
    }

    SkeletonRecord& source;
    KavMaster& rig;
    const BakeOptions& options;
    SkeletonRecord* const everyFrame;
    SkeletonRecord& baked = GetWorkRecord(WorkRecord::KeyBaking);
    int start;
    int end;
    // Must stay declared before isDriven, whose initial value is computed from it.
    const bool isMix;
    const bool isDriven;  // by clips, which tell when a part has a key
    bool keyEveryFrame;
    std::array<bool, kLimbs.size()> followsMoving = {};
    std::array<bool, kLimbs.size()> isCarried = {};  // in the present frame
    WindowsMessageFilter messages;
};

// Its progress display lets the user go on working, and there is one record for the keys.
bool Bake(Baking baking, SkeletonRecord& destination) {
    // Shared by all rigs. A call that comes in while the progress display handles messages is
    // turned down with false and leaves its destination untouched.
    static bool bakes = false;
    if (bakes) return false;
    bakes = true;
    const bool done = baking.Run(destination);
    bakes = false;
    return done;
}

}  // namespace

bool BakeMotionSourceToKeys(SkeletonRecord& source, KavMaster& rig, SkeletonRecord& destination, int start,
                            int end, const BakeOptions& options) {
    return Bake({source, rig, start, end, options, nullptr}, destination);
}

bool BakeClips(SkeletonRecord& source, KavMaster& rig, SkeletonRecord& destination, int start, int end,
               const BakeOptions& options) {
    SkeletonRecord everyFrame(true, false);
    // With keys in each frame nothing can be missing, so a second record would be of no use.
    SkeletonRecord* const beside = options.keyEveryFrame ? nullptr : &everyFrame;
    if (!Bake({source, rig, start, end, options, beside}, destination)) return false;
    // An empty option leaves the feet alone; a value counts frames and is turned into ticks below,
    // so that 3 becomes 480 with 160 ticks to a frame.
    if (!options.feetHeldWithin) return true;
    const MotionSources& sources = rig.sources;
    // The record with all frames shows how the feet really moved between the sparse keys. Without
    // it, the destination itself has a key in each frame.
    FixLegsAcrossClipTransitions(destination, beside ? everyFrame : destination,
                                 options.from == BakeSource::Mix ? GetShownTransitionFeet(*sources.mixer)
                                                                 : sources.moflow->GetTransitionFeet(),
                                 *options.feetHeldWithin * GetTicksPerFrame());
    ResolveLegKeys(destination);
    return true;
}

// A mix that is played back from its mixdown does not count as one, even in mixer mode.
bool ShowsMix(const KavMaster& rig) {
    return rig.modes.mixerMode && !rig.sources.mixer->IsPlayingMixdown();
}

void ClearKeyCrossedFlags(SkeletonRecord& record) {
    for (int part = -1; NextPartId(record, part);)
        if (KeyTrack* track = GetPartKeyTrack(record, part)) track->keyHere = 0;
}

// Free form must be switched on before the keys are converted, because converting evaluates the
// posture, which footsteps would otherwise take part in. Continuity of the rotations and the
// resolving of the keys come after, when the last key has been replaced.
void ConvertMarkedLegKeysToIK(SkeletonRecord& record) {
    SwitchToFreeForm(record);
    for (LimbRecord& leg : record.legs) ConvertMarkedKeys(record, leg);
    MakeRotationsContinuous(record);
    ResolveLegKeys(record);
}

void ConvertMarkedArmKeysToIK(SkeletonRecord& record) {
    SwitchToFreeForm(record);
    for (LimbRecord& arm : record.arms) ConvertMarkedKeys(record, arm);
    MakeRotationsContinuous(record);
    ResolveArmKeys(record);
}

}  // namespace kavel
