// Motion flows that several rigs share. The scene keeps them.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

void RemoveAllSharedMoFlows();  // before the scene goes

// After a rig was loaded. The first tells whether the scene had an old list of such flows, which it converts.
int ConvertOldSharedMoFlowList();
int RepairSharedMoFlowsAfterLoad();

void FinishMergedSharedFlows();  // once a merged scene is whole

void ShowSharedMoFlowDialog(HWND owner, KavMaster& master);

void CheckSharedFigure(KavMaster& master);  // which rigs fit the flow's figure, when the rig shares one

}  // namespace kavel
