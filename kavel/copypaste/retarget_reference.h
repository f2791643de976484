// The rig whose motion another one keeps its hands and feet to.
#pragma once

class INode;

namespace kavel {

class KavMaster;

void AdoptReferenceAnimation(KavMaster& rig, KavMaster& reference);  // what it shows
int SetRetargetReference(KavMaster& rig, INode* node);

}  // namespace kavel
