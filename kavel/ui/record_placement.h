// While motion flow drives a rig, its record lies at the origin and the master keeps where it was placed.
#pragma once

namespace kavel {

class KavMaster;

void SaveRecordMatrixToMaster(KavMaster& master);  // motion flow begins
void CopyMasterMatrixToCore(KavMaster& master);    // it ends

}  // namespace kavel
