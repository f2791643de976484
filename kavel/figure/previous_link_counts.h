// How many links the parts had before the structure change in hand, so that their nodes can follow it. Who
// changes a record by other means than the master's operations stores the counts first.
#pragma once

namespace kavel {

struct SkeletonRecord;

struct PreviousLinkCounts {
    // 0, and nothing to write, for parts without an entry. Of fingers and toes: links per digit.
    int GetLinks(int part) const;
    void SetLinks(int part, int links);

    int parts[22] = {};
    int twists[10] = {};
    int xtras[200] = {};
    int digits[22] = {};  // number of fingers and toes
};

inline PreviousLinkCounts previousLinkCounts;

void StorePreviousLinkCounts(const SkeletonRecord* record);  // of all parts; all 0 without a record
void StorePreviousLinkCount(const SkeletonRecord* record, int part);
void StorePreviousDigitCount(const SkeletonRecord* record, int part);  // of fingers or toes, with their links

}  // namespace kavel
