// How host objects move relative to the rig, and by what a rig's sizes are compared when they come to
// another.
#pragma once

#include "kavel/files/host_objects/host_object_anims.h"
#include "platform/host/base/interval.h"

namespace kavel {

// The size that counts for what hangs from a link; `without` for links without sizes.
float GetCarryingSize(KavMaster& master, int part, int link, float without);
int CountCarryingLinks(KavMaster& master, int part);  // of all digits

// Of objects that limbs and head follow, and those above them: the last link of the part that follows.
INode* GetReferenceLink(KavMaster& master, const HostObjectRecord& record);

Matrix3 PlaceWithoutScale(INode& node, int t);

int GetWrittenStart(const HostObjectAnims& table);  // of the segment, or of all the motion
std::vector<int> GetOwnKeyTimes(INode& node, const Interval& range);

// Fills in what the file says of an object's places, over a stretch of the motion or, with its own keys, all
// of it.
void CaptureTransforms(HostObjectAnims& table, HostObjectAnims::Object& object);

}  // namespace kavel
