// The dialogs for the files of whole motion flows.
#pragma once

namespace kavel {

class GlobalMoFlow;
class MoFlow;

int LoadMoFlowFileWithDialog(MoFlow& flow, bool append);  // 1: loaded
int SaveMoFlowFileWithDialog(MoFlow& flow);               // 1: written
int LoadSharedClipsWithDialog(GlobalMoFlow& flow);        // those of a rig's flow
int LoadSharedFlowFileWithDialog(GlobalMoFlow& flow);
int SaveSharedFlowFileWithDialog(GlobalMoFlow& flow);

}  // namespace kavel
