// Which mesh each node of the body bears, and its sizes.
#pragma once

namespace kavel {

class KavMaster;
class SkelObject;

void AssignBodyKind(KavMaster& rig, int part, int link, SkelObject& object);
void UpdateHandObjects(KavMaster& rig, bool hands, bool fingers);
void UpdateFootObjects(KavMaster& rig);
void UpdateHandObjectsForeFeet(KavMaster& rig);
void UpdateHandObjectsKnuckles(KavMaster& rig);

}  // namespace kavel
