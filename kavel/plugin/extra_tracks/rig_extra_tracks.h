// The extra tracks of all of a rig's nodes.
#pragma once

namespace kavel {

class KavMaster;

void ClearAllSubAnimKeys(KavMaster& rig);

}  // namespace kavel
