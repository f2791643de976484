// The cross-section of links in files, through the record stream.
#pragma once

namespace kavel {

struct ChainLinkEntry;
struct DigitLink;
struct LimbLinkRecord;

void ReadLimbLinkWidthDepth(LimbLinkRecord& link);
void WriteLimbLinkWidthDepth(const LimbLinkRecord& link);
void ReadDigitLinkWidthDepth(DigitLink& link);
void WriteDigitLinkWidthDepth(const DigitLink& link);
void ReadChainLinkWidthDepth(ChainLinkEntry& link);
void WriteChainLinkWidthDepth(const ChainLinkEntry& link);

}  // namespace kavel
