// Where the ankle joins the foot.
#pragma once

namespace kavel {

class KavMaster;

void SetLegAnkleAttach(KavMaster& rig, float attachment, int leg);

}  // namespace kavel
