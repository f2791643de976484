// Brings a rig's nodes into line with a record that has got another structure, as from a file.
//
//     StorePreviousLinkCounts(master.records.record);
//     ...  // the record changes
//     FitNodesToRecord(master);
#pragma once

namespace kavel {

class KavMaster;

void FitNodesToRecord(KavMaster& master);

}  // namespace kavel
