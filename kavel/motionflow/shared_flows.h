// Motion flows that several rigs share. The scene keeps them.
#pragma once

namespace kavel {

void RemoveAllSharedMoFlows();  // before the scene goes

// After a rig was loaded. The first tells whether the scene had an old list of such flows, which it converts.
int ConvertOldSharedMoFlowList();
int RepairSharedMoFlowsAfterLoad();

void FinishMergedSharedFlows();  // once a merged scene is whole

}  // namespace kavel
