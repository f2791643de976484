#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Body meshes.
void AssignBodyKind(KavMaster& rig, int part, int link, SkelObject& object);
void UpdateHandObjects(KavMaster& rig, bool hands, bool fingers);
void UpdateFootObjects(KavMaster& rig);
void UpdateHandObjectsForeFeet(KavMaster& rig);
void UpdateHandObjectsKnuckles(KavMaster& rig);

}  // namespace kavel
