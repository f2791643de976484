/*
 * Writes a skeleton's structure as a run of tagged blocks and reads it back one block at a time.
 * WriteStructure puts out the blocks in a fixed order, and ReadStructure is called with one tag at
 * a time, fills that part of the record and tells whether the section goes on, has ended or
 * doesn't know the tag. The helpers come in pairs that must agree on the order and number of
 * values, since nothing inside a block names them. All of them share FileStream, and
 * fileReading.FileVersion decides which values older files lack. Failures are left in the stream's
 * state, not returned.
 */
#include <algorithm>

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/figures/figure_sections.h"
#include "kavel/files/section_io.h"

namespace kavel {
namespace {

// These numbers are stored in files, so a value can't be changed or reused without losing the
// files that hold it.
enum StructureTag : std::uint16_t {
    kTailAndArms = 10,
    kSpine = 11,
    kHeadBase = 12,
    kNeck = 13,
    kTail = 14,
    kLegs = 15,
    kArms = 16,
    kEnd = 17,
    kBalanceFactor = 18,
    kPonytail1 = 19,
    kPonytail2 = 20,
    kProp1 = 21,
    kProp2 = 22,
    kProp3 = 23,
    kOldTwists = 24,
    kTwists = 25,
    kCreationCounts = 26,
    kXtras = 30,
    kTriangles = 31,
    kForeFeet = 32,
    kHands = 33
};

// From which version on a file holds what.
constexpr int kNeckBaseVersion = 32;
constexpr int kXtraSideVersion = 48;

constexpr int kMaxTwistLinks = 10;

// Sizes as files order them.
constexpr int kFootSizes[] = {FrontWidth, AnkleHeight, HeelLength, FrontLength};
// Hands and feet have the same four sizes but not in the same order, so the two tables can't be
// merged.
constexpr int kHandSizes[] = {FrontWidth, FrontLength, HeelLength, AnkleHeight};
constexpr int kPropSizes[] = {1, 2, 0};

// The table gives the file order, not the order in memory: with kPropSizes, sizes[1] goes first,
// then sizes[2], then sizes[0].
template <size_t count>
void WriteSizes(const float* sizes, const int (&order)[count]) {
    for (int i : order) FileStream.WriteFloat(sizes[i]);
}
template <size_t count>
void ReadSizes(float* sizes, const int (&order)[count]) {
    for (int i : order) FileStream.ReadFloat(&sizes[i]);
}

// Chains

void WriteLinks(const ChainRecord& chain) {
    for (int link = 0; link < chain.entryCount / 3; ++link) FileStream.WriteFloat(chain.links[link].length);
    FileStream.WriteMatrix(chain.baseOffset.Floats());
}

// entryCount must be set before the call, because it decides how many lengths are taken from the
// file. Without a base in the file, baseOffset keeps what it had.
void ReadLinks(ChainRecord& chain, bool hasBase) {
    for (int link = 0; link < chain.entryCount / 3; ++link) FileStream.ReadFloat(&chain.links[link].length);
    if (hasBase) FileStream.ReadMatrix(chain.baseOffset.Floats());
}

void WriteChain(const ChainRecord& chain) {
    FileStream.WriteInt(chain.entryCount);
    WriteLinks(chain);
}

void ReadChain(ChainRecord& chain, bool hasBase = true) {
    // entryCount holds three values per link, so a count is cut down to whole links: 7 becomes 6,
    // which is two links and two lengths.
    chain.entryCount = ReadCount(3 * kMaxChainLinks) / 3 * 3;
    ReadLinks(chain, hasBase);
}

void WritePonytail(const ChainRecord& ponytail, int exists) {
    // An absent ponytail is a count of 0 with nothing after it, and ReadPonytail takes the count
    // as its sign of existence.
    FileStream.WriteInt(exists ? ponytail.entryCount : 0);
    if (exists) WriteLinks(ponytail);
}

void ReadPonytail(ChainRecord& ponytail, int& exists) {
    const int count = ReadCount(3 * kMaxChainLinks) / 3 * 3;
    exists = count > 0;
    // A count of 1 or 2 also rounds down to 0 and means no ponytail. The chain then keeps its
    // former entryCount and links.
    if (!exists) return;
    ponytail.entryCount = count;
    ReadLinks(ponytail, true);
}

void WriteXtras(const SkeletonRecord& record) {
    FileStream.WriteInt(int(record.xtras.size()));
    for (const auto& xtra : record.xtras) {
        WriteChain(*xtra);
        for (int value : {xtra->parentPart, xtra->parentLink, xtra->separateTracks, xtra->treeLevel})
            FileStream.WriteInt(value);
        FileStream.WriteString(xtra->name);
        FileStream.WriteInt(xtra->side);
        FileStream.WriteInt(xtra->oppositeIndex);
    }
}

void ReadXtras(SkeletonRecord& record) {
    const int count = ReadCount(kMaxXtras);
    // With a failed count the record keeps the xtras it had.
    if (!FileStream.IsGood()) return;
    // All xtras exist before the first is filled, so a parent or opposite index may point further
    // down the list.
    SetXtraCount(record, count);
    const auto isXtra = [count](int index) { return index >= 0 && index < count; };
    for (const auto& xtra : record.xtras) {
        ReadChain(*xtra);
        for (int* value : {&xtra->parentPart, &xtra->parentLink, &xtra->separateTracks, &xtra->treeLevel})
            FileStream.ReadInt(value);
        FileStream.ReadString(xtra->name, sizeof xtra->name);
        const int parent = xtra->parentPart;
        // An xtra's parent may be another xtra, the base of one, or a standard, dummy or twist
        // part. Indices are checked against this file's count: with 4 xtras, 3 passes and 4
        // doesn't.
        const bool hasParent = IsXtraId(parent)       ? isXtra(XtraIdToIndex(parent))
                               : IsXtraBaseId(parent) ? isXtra(XtraBaseIdToIndex(parent))
                                                      : IsStandardPartId(parent) || IsDummyPartId(parent) ||
                                                            IsTwistLinkId(parent);
        // An xtra without a usable parent is hung from the first link of Horizontal instead of
        // being dropped, so the indices of the others still hold.
        if (!hasParent || xtra->parentLink < 0) {
            xtra->parentPart = part::Horizontal;
            xtra->parentLink = 0;
        }
        // Older files go straight on to the next xtra here; reading the two values anyway would
        // eat into its data.
        if (fileReading.FileVersion < kXtraSideVersion) continue;
        FileStream.ReadInt(&xtra->side);
        FileStream.ReadInt(&xtra->oppositeIndex);
        // Side and opposite are only kept as a pair, so a bad index clears both.
        if (!isXtra(xtra->oppositeIndex)) xtra->side = xtra->oppositeIndex = 0;
    }
}

// Limbs

void WriteDigits(const HandFootRecord& hand) {
    FileStream.WriteInt(hand.digitCount);
    for (int d = 0; d < hand.digitCount; ++d) {
        const DigitChain& digit = hand.digits[d];
        FileStream.WriteInt(digit.linkCount);
        FileStream.WriteMatrix(digit.base.Floats());
        for (int l = 0; l < digit.linkCount; ++l) FileStream.WriteFloat(digit.links[l].length);
    }
}

void ReadDigits(HandFootRecord& hand) {
    hand.digitCount = ReadCount(kMaxDigits);
    const bool hasCounts = fileReading.FileVersion >= kDigitCountsVersion;
    // Files without link counts hold every digit slot with three links each, even slots beyond
    // digitCount. All must be read, or whatever follows in the block would be taken from the wrong
    // place.
    for (int d = 0; d < (hasCounts ? hand.digitCount : kMaxDigits); ++d) {
        DigitChain& digit = hand.digits[d];
        digit.linkCount = hasCounts ? ReadCount(kMaxDigitLinks) : 3;
        FileStream.ReadMatrix(digit.base.Floats());
        for (int l = 0; l < digit.linkCount; ++l) FileStream.ReadFloat(&digit.links[l].length);
    }
}

// Both values are derived and not stored in files. They depend on hasExtraLink and the link
// lengths, so a reader calls this after setting those.
void UpdateLegMeasures(LimbRecord& leg) {
    leg.boxLinkCount = leg.hasExtraLink ? 4 : 2;
    leg.totalLength = GetStraightLength(leg);
}

void WriteLeg(const SkeletonRecord& record, LimbRecord& leg) {
    UpdateLegMeasures(leg);
    FileStream.WriteInt(leg.hasExtraLink);
    // This belongs to the whole record but is written with each leg. On reading, the last leg's
    // value stays.
    FileStream.WriteFloat(record.pelvisDims[CentreToHip]);
    WriteFloats(leg.linkLength);
    FileStream.WriteFloat(leg.limbMeasure);
    WriteSizes(leg.hand.size, kFootSizes);
    WriteDigits(leg.hand);
}

void ReadLeg(SkeletonRecord& record, LimbRecord& leg) {
    // Only 1 counts as an extra link; any other value becomes 0.
    const int hasExtraLink = ReadInt() == 1;
    // Stops before the key tracks are refitted on the strength of a value that wasn't read.
    if (!FileStream.IsGood()) return;
    // Needs the old flag for the link count that the tracks have now, so leg.hasExtraLink is set
    // afterwards. A leg that gains the link goes from 3 to 4.
    if (leg.keys.track) FitLegLinkTracks(leg.keys, leg.hasExtraLink ? 4 : 3, hasExtraLink ? 4 : 3);
    leg.hasExtraLink = hasExtraLink;
    FileStream.ReadFloat(&record.pelvisDims[CentreToHip]);
    ReadFloats(leg.linkLength);
    FileStream.ReadFloat(&leg.limbMeasure);
    UpdateLegMeasures(leg);
    ReadSizes(leg.hand.size, kFootSizes);
    ReadDigits(leg.hand);
}

void WriteArm(LimbRecord& arm) {
    arm.boxLinkCount = 2;
    FileStream.WriteInt(arm.hasExtraLink);
    WriteFloats(arm.linkLength);
    FileStream.WriteFloat(arm.limbMeasure);
    FileStream.WriteFloat(arm.baseSize[0]);
    WriteFloats(arm.second.clavicle);
    FileStream.WriteFloat4(arm.baseOffset.Floats());
    WriteSizes(arm.hand.size, kHandSizes);
    WriteDigits(arm.hand);
}

void ReadArm(LimbRecord& arm) {
    // The value is dropped, but it has to be read because WriteArm puts one there.
    ReadInt();  // arms have no horse link
    arm.hasExtraLink = 0;
    arm.boxLinkCount = 2;
    ReadFloats(arm.linkLength);
    FileStream.ReadFloat(&arm.limbMeasure);
    FileStream.ReadFloat(&arm.baseSize[0]);
    ReadFloats(arm.second.clavicle);
    arm.current.clavicle[0] = arm.current.clavicle[1] = 0;
    FileStream.ReadFloat4(arm.baseOffset.Floats());
    ReadSizes(arm.hand.size, kHandSizes);
    ReadDigits(arm.hand);
}

// Props

void WriteProp(const PropRecord& prop, int exists) {
    FileStream.WriteInt(exists);
    if (exists) WriteSizes(prop.size, kPropSizes);
}

void ReadProp(PropRecord& prop, int& exists) {
    exists = ReadInt();
    // An absent prop has no sizes in the file, and the record's old ones stay as they are.
    if (exists) ReadSizes(prop.size, kPropSizes);
}

}  // namespace

void WriteStructure(SkeletonRecord& record) {
    // The old spine layout has one value more than is written now. This changes the record itself,
    // not just the file.
    if (record.spine.entryCount == kOldSpineValues) --record.spine.entryCount;
    // Has to precede the ponytails and props, because reading it switches all of them off.
    WriteTagged(kTailAndArms, [&] {
        FileStream.WriteInt(record.tailExists);
        FileStream.WriteInt(record.armCount);
    });
    WriteTagged(kSpine, [&] { WriteChain(record.spine); });
    WriteTagged(kHeadBase, [&] { FileStream.WriteFloat(record.pelvisDims[HeadBase]); });
    WriteTagged(kNeck, [&] { WriteChain(record.neck); });
    if (record.tailExists) WriteTagged(kTail, [&] { WriteChain(record.tail); });
    WriteTagged(kLegs, [&] {
        for (LimbRecord& leg : record.legs) WriteLeg(record, leg);
    });
    WriteTagged(kArms, [&] {
        for (LimbRecord& arm : record.Arms()) WriteArm(arm);
    });
    WriteTagged(kPonytail1, [&] { WritePonytail(record.ponytails[0], record.pony1Exists); });
    WriteTagged(kPonytail2, [&] { WritePonytail(record.ponytails[1], record.pony2Exists); });
    WriteTagged(kXtras, [&] { WriteXtras(record); });
    for (int i = 0; i < 3; ++i)
        WriteTagged(std::uint16_t(kProp1 + i), [&] { WriteProp(record.props[i], record.propExists[i]); });
    WriteTagged(kTwists, [&] {
        FileStream.WriteInt(record.twistsOn);
        WriteInts(record.twistLinkCount);
        WriteFloats(record.twistBias);
    });
    WriteTagged(kCreationCounts, [&] {
        WriteInts(record.creationTwistLinks);
        WriteInts(record.creationDigits);
    });
    WriteTagged(kBalanceFactor, [&] { FileStream.WriteFloat(record.balanceFactor); });
    WriteTagged(kTriangles, [&] {
        FileStream.WriteInt(record.trianglePelvis);
        FileStream.WriteInt(record.triangleNeck);
    });
    WriteTagged(kForeFeet, [&] { FileStream.WriteInt(record.foreFeet); });
    WriteTagged(kHands, [&] {
        FileStream.WriteInt(record.knuckles);
        FileStream.WriteInt(record.shortThumb);
    });
    WriteTagged(kEnd);
}

SectionResult ReadStructure(SkeletonRecord& record, int tag) {
    switch (tag) {
        case kTailAndArms:
            record.tailExists = ReadInt();
            record.armCount = ReadCount(2);
            // Arms come as a pair or not at all, so a single one makes the whole read fail.
            if (record.armCount == 1) FileStream.SetFailed();
            record.pony1Exists = record.pony2Exists = 0;
            for (int& exists : record.propExists) exists = 0;
            break;
        case kSpine: {
            const int count = ReadCount(3 * kMaxChainLinks);
            // The old count is kept as it is, because rounding to whole links could hide it from
            // the check in WriteStructure.
            record.spine.entryCount = count == kOldSpineValues ? count : count / 3 * 3;
            // A tail or ponytail may be missing, but a skeleton without a spine is refused.
            if (record.spine.entryCount == 0) FileStream.SetFailed();
            ReadLinks(record.spine, true);
            break;
        }
        case kHeadBase: FileStream.ReadFloat(&record.pelvisDims[HeadBase]); break;
        // Before version 32 the neck's attachment isn't in the file. ReadLinks then leaves
        // baseOffset alone.
        case kNeck: ReadChain(record.neck, fileReading.FileVersion >= kNeckBaseVersion); break;
        case kTail: ReadChain(record.tail); break;
        case kLegs:
            for (LimbRecord& leg : record.legs) ReadLeg(record, leg);
            break;
        case kArms:
            for (LimbRecord& arm : record.Arms()) ReadArm(arm);
            break;
        case kPonytail1: ReadPonytail(record.ponytails[0], record.pony1Exists); break;
        case kPonytail2: ReadPonytail(record.ponytails[1], record.pony2Exists); break;
        case kProp1:
        case kProp2:
        // The tags are consecutive, so the tag gives the index: kProp2 is 22 - 21 = 1.
        case kProp3: ReadProp(record.props[tag - kProp1], record.propExists[tag - kProp1]); break;
        case kOldTwists:
            for (int i = 0; i < 2; ++i) record.twistLinkCount[i] = ReadCount(kMaxTwistLinks);
            // This older block has no switch of its own, so twists are on when either count is
            // above 0: counts of 0 and 3 turn them on.
            record.twistsOn = record.twistLinkCount[0] > 0 || record.twistLinkCount[1] > 0;
            break;
        case kTwists:
            record.twistsOn = ReadInt();
            for (int& links : record.twistLinkCount) links = ReadCount(kMaxTwistLinks);
            ReadFloats(record.twistBias);
            break;
        case kCreationCounts:
            // Out of range counts are clamped here: 12 twist links become 10, and -1 becomes 0.
            for (int& links : record.creationTwistLinks) links = std::clamp(ReadInt(), 0, kMaxTwistLinks);
            for (int& digits : record.creationDigits) digits = std::clamp(ReadInt(), 0, kMaxDigits);
            break;
        case kBalanceFactor:
            FileStream.ReadFloat(&record.balanceFactor);
            // The current posture has its own copy, which would otherwise keep the balance from
            // before the load.
            record.horizontalCurrent.balanceFactor = record.balanceFactor;
            record.horizontalSecond.balanceFactor = 0;  // figures have none
            break;
        case kXtras: ReadXtras(record); break;
        case kTriangles:
            FileStream.ReadInt(&record.trianglePelvis);
            FileStream.ReadInt(&record.triangleNeck);
            break;
        case kForeFeet: FileStream.ReadInt(&record.foreFeet); break;
        case kHands:
            FileStream.ReadInt(&record.knuckles);
            FileStream.ReadInt(&record.shortThumb);
            break;
        case kEnd: return SectionEnded;
        // Nothing has been read for an unknown tag, so the caller can still offer it to another
        // section.
        default: return NotOfThisSection;
    }
    return SectionGoesOn;
}

}  // namespace kavel
