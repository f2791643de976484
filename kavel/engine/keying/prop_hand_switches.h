// Props that go from hand to hand.
#pragma once

namespace kavel {

struct PropKeyList;
struct SkeletonRecord;

// A prop that goes from hand to hand is held by both: the arms are keyed again so that the hands keep their
// distance. Run it after parents or arms changed; all offsets are renewed too.
void UpdatePropHandSwitches(SkeletonRecord& record);

// Keys every pose again as the parents of the key before hold it.
void RekeyPropKeysWithPreviousParents(SkeletonRecord& record, PropKeyList& list, int part);

}  // namespace kavel
