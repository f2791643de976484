// Which mesh each node of the body bears, and its sizes.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void AssignBodyKind(KavMaster& rig, int part, int link, SkelObject& object);
void UpdateHandObjects(KavMaster& rig, bool hands, bool fingers);
void UpdateFootObjects(KavMaster& rig);
void UpdateHandObjectsForeFeet(KavMaster& rig);
void UpdateHandObjectsKnuckles(KavMaster& rig);

}  // namespace kavel
