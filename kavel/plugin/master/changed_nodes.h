// Tells the host which nodes an edit of one part has moved.
#pragma once

struct PartTransformRecord;

namespace kavel {

class KavMaster;

void NotifyChangedNodes(KavMaster& rig, int part, int link, const PartTransformRecord* request, int t);

}  // namespace kavel
