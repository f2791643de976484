// Brings a rig's nodes into line with a record that has got another structure, as from a file.
//
//     StorePreviousLinkCounts(master.records.record);
//     ...  // the record changes
//     FitNodesToRecord(master);
#pragma once

namespace kavel {

class KavMaster;
struct SkeletonRecord;

void FitNodesToRecord(KavMaster& master);

// All of this with the figure of another rig.
void TakeFigure(KavMaster& master, const SkeletonRecord& figure);

}  // namespace kavel
