// Motion flows that several rigs share. The scene keeps them.
#pragma once

namespace kavel {

void RemoveAllSharedMoFlows();  // before the scene goes

void FinishMergedSharedFlows();  // once a merged scene is whole

}  // namespace kavel
