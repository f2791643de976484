/*
 * Passes the width and depth of limb, digit and chain links through the record stream, by two
 * templates that the three link types share. The length is not included.
 */
#include "kavel/engine/posture/link_size_files.h"

#include "kavel/engine/keys/record_io.h"
#include "kavel/engine/rig/chain_record.h"
#include "kavel/engine/rig/limb_record.h"

namespace kavel {
namespace {

template <typename Link>
void Read(Link& link) {
    RecordReadFloat(&link.width);
    RecordReadFloat(&link.depth);
}

// Must keep the order of Read, width first, or the two sizes would come back exchanged.
template <typename Link>
void Write(const Link& link) {
    RecordWriteFloat(link.width);
    RecordWriteFloat(link.depth);
}

}  // namespace

void ReadLimbLinkWidthDepth(LimbLinkRecord& link) {
    Read(link);
}

void WriteLimbLinkWidthDepth(const LimbLinkRecord& link) {
    Write(link);
}

void ReadDigitLinkWidthDepth(DigitLink& link) {
    Read(link);
}

void WriteDigitLinkWidthDepth(const DigitLink& link) {
    Write(link);
}

void ReadChainLinkWidthDepth(ChainLinkEntry& link) {
    Read(link);
}

void WriteChainLinkWidthDepth(const ChainLinkEntry& link) {
    Write(link);
}

}  // namespace kavel
