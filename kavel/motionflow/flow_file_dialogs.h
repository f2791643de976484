// The dialogs for the files of whole motion flows.
#pragma once

namespace kavel {

class MoFlow;

int LoadMoFlowFileWithDialog(MoFlow& flow, bool append);  // 1: loaded
int SaveMoFlowFileWithDialog(MoFlow& flow);               // 1: written

}  // namespace kavel
