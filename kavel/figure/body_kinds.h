// Which mesh each node of the body bears, and its sizes.
#pragma once

namespace kavel {

class KavMaster;
class SkelObject;

void AssignBodyKind(KavMaster& rig, int part, int link, SkelObject& object);
void UpdateHandObjects(KavMaster& rig, bool handsToo);  // those of fingers always
void UpdateFootObjects(KavMaster& rig);

}  // namespace kavel
