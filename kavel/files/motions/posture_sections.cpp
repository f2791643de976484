// The figure pose and the current posture. Both have the same records, one for each part.
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/chain_key_files.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_key_files.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/posture/turn_keys.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/files/figures/figure_sections.h"
#include "kavel/files/section_io.h"

namespace kavel {
namespace {

// Tags, counted from the first one of each section. The Xtras' differ.
enum PostureTag : int {
    // A tag in the file is the section's first tag plus one of these: the legs are 105 in the
    // figure pose and 605 in the current posture.
    kHead = 0,
    kNeck = 1,
    kPelvis = 2,
    kSpine = 3,
    kTail = 4,
    kLegs = 5,
    kArms = 6,
    kEnd = 7,
    kCentreOfMass = 8,
    kPonytail1 = 9,
    kPonytail2 = 10,
    kProp1 = 11,
    kProp3 = 13
};

// Where a record keeps the posture, and its tags.
struct PostureFields {
    // The pointers to members below let one writer and one reader serve both postures. Their order
    // is that of the initialisers in the two constants.
    int firstTag;
    int xtraTag;
    Point RigState::*offset;
    HorizontalKeyRecord RigState::*horizontal;
    TurnKeyRecord RigState::*turn;
    HeadKeyRecord RigState::*head;
    PelvisKeyRecord RigState::*pelvis;
    ChainKeyRecord ChainRecord::*chain;
    LimbKeyRecord LimbRecord::*limb;
    PropKeyRecord PropRecord::*prop;
};
// WritePosture recognises the figure pose by the address of this object, so it has to be passed
// itself and not as a copy.
constexpr PostureFields kFigurePose = {
    100,
    115,
    &RigState::balanceVector,
    &RigState::horizontalSecond,
    &RigState::turnSecond,
    &RigState::headSecond,
    &RigState::pelvisSecond,
    &ChainRecord::second,
    &LimbRecord::second,
    &PropRecord::second,
};
constexpr PostureFields kCurrentPosture = {
    600,
    614,
    &RigState::comOffset,
    &RigState::horizontalCurrent,
    &RigState::turnCurrent,
    &RigState::headCurrent,
    &RigState::pelvisCurrent,
    &ChainRecord::current,
    &LimbRecord::current,
    &PropRecord::current,
};

// It lies where the Xtras would be if they were counted as in the current posture: 600 goes with
// 614, but 100 goes with 115.
constexpr int kOldFigurePoseTag = 114;  // one number that nobody needs

// From which version on a file holds what.
constexpr int kNewSpineVersion = 2;  // before, a spine had one value more
constexpr int kHeadAttachVersion = 49;

// Files hold only the angles of a chain.
void WriteChainPoseRecord(const ChainRecord& chain, const ChainKeyRecord& pose) {
    // The conversion to angles changes the record it is given, so it works on a copy and the
    // caller's pose stays as it was.
    ChainKeyRecord written = pose;
    ChainKeyQuatsToEuler(written, false, 0);
    WriteChainKeyRecord(written, chain.entryCount);
}

void ReadChainPoseRecord(const ChainRecord& chain, ChainKeyRecord& pose) {
    ReadChainKeyRecord(pose, chain.entryCount, false, 0);
}

void ReadSpinePose(ChainRecord& spine, ChainKeyRecord& pose) {
    // The count in old files is fixed, so 13 values are read there whatever the record's own count
    // is. Reading fewer would leave a value over for whatever is read next.
    constexpr int kOldValues = 13;
    const bool isOld = fileReading.FileVersion < kNewSpineVersion;
    ReadChainKeyRecord(pose, isOld ? kOldValues : spine.entryCount, false, 0);
    // Rounds down to whole links of three angles: 13 becomes 12, while 12 stays 12. It comes after
    // the reading, which needs the full count.
    spine.entryCount = spine.entryCount / 3 * 3;
}

void WriteHead(const SkeletonRecord& record, const HeadKeyRecord& pose) {
    // A copy again, as only the neck angles inside the head's record are converted for the file.
    HeadKeyRecord written = pose;
    ChainKeyQuatsToEuler(written.neck, false, 0);
    written.Write(record.neck.entryCount);
}

void ReadPelvis(PelvisKeyRecord& pose) {
    // Older files have a single heading angle here instead of a whole rotation. It is turned into
    // a quaternion, so that later code finds the same kind of value for both.
    if (fileReading.FileVersion >= kPelvisRotationVersion) return ReadPelvisKeyRecord(pose);
    float angle = 0;
    FileStream.ReadFloat(&angle);
    pose.rotation = QuatFromHeading(angle);
}

void WritePosture(const SkeletonRecord& record, const PostureFields& fields) {
    const auto write = [&fields](int tag, auto writeValues) {
        WriteTagged(std::uint16_t(fields.firstTag + tag), writeValues);
    };
    const auto writeChain = [&](int tag, const ChainRecord& chain) {
        write(tag, [&] { WriteChainPoseRecord(chain, chain.*fields.chain); });
    };
    // Compares addresses, not contents. Only the figure pose gets the head's attachment point.
    const bool isFigurePose = &fields == &kFigurePose;

    write(kHead, [&] {
        WriteHead(record, record.*fields.head);
        // Goes into the same chunk, after the head's own values. ReadFigurePose fetches it from
        // there once ReadPosture has read the head, so the order must stay the same on both sides.
        if (isFigurePose) FileStream.WriteFloat4(record.headAttach.Floats());
    });
    write(kNeck, [&] {
        WriteChainPoseRecord(record.neck, record.neck.*fields.chain);
        FileStream.WriteMatrix(record.comMatrix.Floats());
    });
    // Comes after the neck on purpose: when a figure pose is read, the neck's chunk derives place
    // and turn from the matrix, and the values of this one then replace them.
    write(kCentreOfMass, [&] {
        FileStream.WriteFloat4((record.*fields.offset).Floats());
        FileStream.WriteFloat4((record.*fields.horizontal).position.Floats());
        WriteFloats({(record.*fields.turn).rotation.Floats(), 4});
    });
    write(kPelvis, [&] { WritePelvisKeyRecord(record.*fields.pelvis); });
    writeChain(kSpine, record.spine);
    if (record.tailExists) writeChain(kTail, record.tail);
    if (record.pony1Exists) writeChain(kPonytail1, record.ponytails[0]);
    if (record.pony2Exists) writeChain(kPonytail2, record.ponytails[1]);
    if (!record.xtras.empty())
        WriteTagged(std::uint16_t(fields.xtraTag), [&] {
            // All Xtras share one chunk that doesn't say how many there are. The reader goes
            // through its own list, which therefore must have its final length and entry counts
            // before this chunk comes.
            for (const auto& xtra : record.xtras) WriteChainPoseRecord(*xtra, (*xtra).*fields.chain);
        });
    // Each prop has its own tag, 11 to 13 from the first one, so a missing prop leaves the others
    // in their places.
    for (int i = 0; i < 3; ++i)
        if (record.propExists[i])
            write(kProp1 + i, [&] { WritePropKeyRecord(record.props[i].*fields.prop); });
    write(kLegs, [&] {
        for (const LimbRecord& leg : record.Legs()) WriteLimbKeyRecord(leg, leg.*fields.limb);
    });
    write(kArms, [&] {
        for (const LimbRecord& arm : record.Arms()) WriteLimbKeyRecord(arm, arm.*fields.limb);
    });
    // An empty chunk, but a needed one: its tag makes the reader return SectionEnded, and for the
    // figure pose that is what calls RestoreFigurePose.
    write(kEnd, [] {});
}

// A part that the record lacks has its place in it all the same.
SectionResult ReadPosture(SkeletonRecord& record, const PostureFields& fields, int tag) {
    const bool isLayer = record.layerBelow != nullptr;
    // Asked before the switch, since the distance from the first tag differs, 15 in one posture
    // and 14 in the other, and no case there stands for it.
    if (tag == fields.xtraTag) {
        for (const auto& xtra : record.xtras) ReadChainPoseRecord(*xtra, (*xtra).*fields.chain);
        return SectionGoesOn;
    }
    switch (tag - fields.firstTag) {
        case kHead: (record.*fields.head).Read(record.neck.entryCount, false, 0); break;
        case kNeck:
            ReadChainPoseRecord(record.neck, record.neck.*fields.chain);
            FileStream.ReadMatrix(record.comMatrix.Floats());
            break;
        case kCentreOfMass:
            FileStream.ReadFloat4((record.*fields.offset).Floats());
            FileStream.ReadFloat4((record.*fields.horizontal).position.Floats());
            ReadFloats({(record.*fields.turn).rotation.Floats(), 4});
            break;
        case kPelvis: ReadPelvis(record.*fields.pelvis); break;
        case kSpine: ReadSpinePose(record.spine, record.spine.*fields.chain); break;
        case kTail: ReadChainPoseRecord(record.tail, record.tail.*fields.chain); break;
        case kPonytail1: ReadChainPoseRecord(record.ponytails[0], record.ponytails[0].*fields.chain); break;
        case kPonytail2: ReadChainPoseRecord(record.ponytails[1], record.ponytails[1].*fields.chain); break;
        case kProp1:
        case kProp1 + 1:
        // The tag gives the index: 112 in the figure pose is 112 - 100 - 11 = 1, the second prop.
        case kProp3: ReadPropKeyRecord(record.props[tag - fields.firstTag - kProp1].*fields.prop); break;
        case kLegs:
            for (LimbRecord& leg : record.Legs()) ReadLimbKeyRecord(leg, leg.*fields.limb, isLayer);
            break;
        case kArms:
            for (LimbRecord& arm : record.Arms()) ReadLimbKeyRecord(arm, arm.*fields.limb, isLayer);
            break;
        case kEnd: return SectionEnded;
        // Nothing has been read from the stream by then, so the caller can still offer the tag to
        // another reader.
        default: return NotOfThisSection;
    }
    return SectionGoesOn;
}

// Uses the matrix that came with the neck. The neck is written before tail and ponytails, so their
// base is placed on the body of the same pose.
void PlaceOnBody(const SkeletonRecord& record, ChainRecord& chain) {
    chain.baseWorld = record.comMatrix * chain.baseOffset;
}

}  // namespace

// In figure mode the pose is stored from the record first, so that the file has its latest state.
// With keepStoredPose the one stored earlier is written as it is.
void WriteFigurePoseSection(SkeletonRecord& record, bool keepStoredPose) {
    if (record.figureMode && !keepStoredPose) StoreFigurePose(record);
    WritePosture(record, kFigurePose);
}

SectionResult ReadFigurePose(SkeletonRecord& record, int tag) {
    if (tag == kOldFigurePoseTag) {
        ReadInt();
        return SectionGoesOn;
    }
    // The values common to both postures are read first; the switch below then adds what only the
    // figure pose has. The end of the section and foreign tags return before it.
    const SectionResult result = ReadPosture(record, kFigurePose, tag);
    if (result == SectionEnded) RestoreFigurePose(record);
    if (result != SectionGoesOn) return result;

    switch (tag - kFigurePose.firstTag) {
        case kHead:
            // In files before version 49 the head's chunk ends earlier, and the attachment point
            // stays as the record has it.
            if (fileReading.FileVersion >= kHeadAttachVersion)
                FileStream.ReadFloat4(record.headAttach.Floats());
            break;
        case kNeck:
            // Place and turn come from the matrix for now. Where a chunk for the centre of mass
            // follows, it overwrites both.
            record.horizontalSecond.position = record.comMatrix.origin;
            record.turnSecond.rotation = MatrixToQuat(record.comMatrix);
            break;
        case kTail: PlaceOnBody(record, record.tail); break;
        case kPonytail1:
        case kPonytail2:
            PlaceOnBody(record, record.ponytails[tag - kFigurePose.firstTag - kPonytail1]);
            break;
        case kLegs:
            for (LimbRecord& leg : record.Legs()) {
                // Has to follow the reading of the legs, which fills the same records. In a figure
                // pose no foot stands on a footstep.
                leg.second.footstepPhase = InAir;
                for (DigitChain& toe : leg.hand.digits)
                    for (DigitLink& link : toe.links) UpdateLinkBoxMatrix(link, record.scaledDisplay != 0);
            }
            break;
    }
    return result;
}

void WriteCurrentPosture(const SkeletonRecord& record) {
    WritePosture(record, kCurrentPosture);
}

// Unlike the figure pose, this one needs no step after the reading: its end restores nothing, and
// the caller simply learns that the section ended.
SectionResult ReadCurrentPosture(SkeletonRecord& record, int tag) {
    return ReadPosture(record, kCurrentPosture, tag);
}

}  // namespace kavel
