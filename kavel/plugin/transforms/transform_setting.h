// Setting a node's transform: the edit that the host hands to a controller.
#pragma once

class Control;
struct PartTransformRecord;

namespace kavel {

class KavMaster;

void SetPartValue(KavMaster& rig, int part, int link, int t, PartTransformRecord& record, int commit,
                  int method, Control* controller);

}  // namespace kavel
