// The conversions between footsteps and free form, with their questions.
#pragma once

namespace kavel {

class KavMaster;

void ConvertToFreeForm(KavMaster& rig);
bool HasRoomForFootsteps(KavMaster& rig);  // else it says so: none can lie before time 0
int ConvertToFootSteps(KavMaster& rig);

}  // namespace kavel
