/*
 * Writes and reads the widths and depths of a figure's links, along with the sizes of props, head,
 * pelvis and limb bases. Each kind of part stands under its own tag, and the end tag makes the
 * reader rebuild the joints. The file holds no counts here, so the record must already have the
 * structure that was written, which ReadStructure sees to. Each writer has a reader that must take
 * the same numbers in the same order.
 */
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/posture/link_size_files.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/files/figures/figure_sections.h"
#include "kavel/files/section_io.h"

namespace kavel {
namespace {

// These numbers stand in files, so changing one makes existing files unreadable. The second prop
// has no name here and is written as kProp1 + 1, which is 511.
enum LinkShapeTag : std::uint16_t {
    kXtras = 401,
    kHeadAndPelvis = 500,
    kNeck = 501,
    kSpine = 503,
    kTail = 504,
    kLegs = 505,
    kArms = 506,
    kEnd = 507,
    kPonytail1 = 508,
    kPonytail2 = 509,
    kProp1 = 510,
    kProp3 = 512
};

// Sizes as files order them.
constexpr int kHeadAndPelvisSizes[] = {HeadBase,     HeadWidth,   HeadDepth,  HeadLength,
                                       PelvisLength, PelvisWidth, CentreToHip};
// Files give size 1 first, then 2, then 0: the numbers 10 20 30 end up as size[1] = 10, size[2] =
// 20 and size[0] = 30.
constexpr int kPropSizes[] = {1, 2, 0};

void WriteChain(const ChainRecord& chain) {
    // There are three entries to a link, so an entryCount of 12 means four links.
    for (int link = 0; link < chain.entryCount / 3; ++link) WriteChainLinkWidthDepth(chain.links[link]);
}

void ReadChain(ChainRecord& chain) {
    for (int link = 0; link < chain.entryCount / 3; ++link) ReadChainLinkWidthDepth(chain.links[link]);
}

void WriteLimb(const LimbRecord& limb) {
    for (int l = 0; l < limb.boxLinkCount; ++l) WriteLimbLinkWidthDepth(limb.links[l]);
    for (int d = 0; d < limb.hand.digitCount; ++d) {
        const DigitChain& digit = limb.hand.digits[d];
        for (int l = 0; l < digit.linkCount; ++l) WriteDigitLinkWidthDepth(digit.links[l]);
    }
    WriteFloats(limb.baseSize);
}

void ReadLimb(LimbRecord& limb) {
    // Files before kDigitCountsVersion hold kMaxDigits digits of three links, however many the
    // hand has. All of them must be read, or baseSize and everything after it would be taken from
    // the wrong place.
    const bool hasCounts = fileReading.FileVersion >= kDigitCountsVersion;
    for (int l = 0; l < limb.boxLinkCount; ++l) ReadLimbLinkWidthDepth(limb.links[l]);
    for (int d = 0; d < (hasCounts ? limb.hand.digitCount : kMaxDigits); ++d) {
        DigitChain& digit = limb.hand.digits[d];
        for (int l = 0; l < (hasCounts ? digit.linkCount : 3); ++l) ReadDigitLinkWidthDepth(digit.links[l]);
    }
    ReadFloats(limb.baseSize);
}

// The joints are made anew from the sizes. Where tail and ponytails are attached stays as the file has it.
void RebuildFigure(SkeletonRecord& record) {
    // These are copies, because the setup below works on the whole record and the attachments have
    // to be put back after it.
    const Matrix tail = record.tail.baseOffset;
    const Matrix ponytails[2] = {record.ponytails[0].baseOffset, record.ponytails[1].baseOffset};
    ResetLimbSidesAndDigits(record);
    SetupLimbsAndRestPose(record, false);
    record.tail.baseOffset = tail;
    for (int i = 0; i < 2; ++i) record.ponytails[i].baseOffset = ponytails[i];
}

}  // namespace

void WriteLinkShapes(const SkeletonRecord& record) {
    WriteTagged(kNeck, [&] { WriteChain(record.neck); });
    WriteTagged(kSpine, [&] { WriteChain(record.spine); });
    // An optional part that the rig lacks gets no tag at all, and the reader then leaves its sizes
    // alone.
    if (record.tailExists) WriteTagged(kTail, [&] { WriteChain(record.tail); });
    if (record.pony1Exists) WriteTagged(kPonytail1, [&] { WriteChain(record.ponytails[0]); });
    if (record.pony2Exists) WriteTagged(kPonytail2, [&] { WriteChain(record.ponytails[1]); });
    if (!record.xtras.empty())
        WriteTagged(kXtras, [&] {
            // All xtras stand one after the other under a single tag, told apart only by the link
            // counts of the record.
            for (const auto& xtra : record.xtras) WriteChain(*xtra);
        });
    for (int i = 0; i < 3; ++i)
        if (record.propExists[i])
            WriteTagged(std::uint16_t(kProp1 + i), [&] {
                for (int size : kPropSizes) FileStream.WriteFloat(record.props[i].size[size]);
            });
    WriteTagged(kArms, [&] {
        for (const LimbRecord& arm : record.Arms()) WriteLimb(arm);
    });
    WriteTagged(kLegs, [&] {
        for (const LimbRecord& leg : record.Legs()) WriteLimb(leg);
    });
    WriteTagged(kHeadAndPelvis, [&] {
        for (int size : kHeadAndPelvisSizes) FileStream.WriteFloat(record.pelvisDims[size]);
    });
    // This tag has no content but cannot be left out: without it the section does not end and the
    // figure is not rebuilt.
    WriteTagged(kEnd);
}

SectionResult ReadLinkShapes(SkeletonRecord& record, int tag) {
    // The tags may come in any order before the end tag, since each part is read independently of
    // the others.
    switch (tag) {
        case kNeck: ReadChain(record.neck); break;
        case kSpine: ReadChain(record.spine); break;
        case kTail: ReadChain(record.tail); break;
        case kPonytail1:
        // Tag 508 gives ponytail 0 and 509 gives ponytail 1. The props below are found in the same
        // way from 510.
        case kPonytail2: ReadChain(record.ponytails[tag - kPonytail1]); break;
        case kXtras:
            for (const auto& xtra : record.xtras) ReadChain(*xtra);
            break;
        case kProp1:
        case kProp1 + 1:
        case kProp3:
            for (int size : kPropSizes) FileStream.ReadFloat(&record.props[tag - kProp1].size[size]);
            break;
        case kLegs:
            for (LimbRecord& leg : record.Legs()) ReadLimb(leg);
            break;
        case kArms:
            for (LimbRecord& arm : record.Arms()) ReadLimb(arm);
            break;
        case kHeadAndPelvis:
            for (int size : kHeadAndPelvisSizes) FileStream.ReadFloat(&record.pelvisDims[size]);
            break;
        // The joints depend on all the sizes, so they are rebuilt only now. SectionEnded then
        // moves ReadSections on to the figure pose.
        case kEnd: RebuildFigure(record); return SectionEnded;
        // Nothing has been read for such a tag. In a figure file it makes ReadSections refuse the
        // whole file.
        default: return NotOfThisSection;
    }
    return SectionGoesOn;
}

}  // namespace kavel
