// Edits of a node that go to its extra tracks: the rig's own animation stays as it is.
#pragma once

#include "platform/host/controllers/part_transform_record.h"

class Control;
struct Point3;

namespace kavel {

class KavMaster;

// Outside figure mode a node is only scaled by its extra track. False without one.
bool EditExtraScale(KavMaster& master, int part, int link, int t, const PartTransformRecord& request,
                    int commit, int method, Control* controller);

// A move of a node in the scene, as its extra track holds it.
Point3 GetExtraMove(const KavMaster& master, int part, int link, const Point3& move);

// Edits that go to a node's extra tracks.
int EditExtraTrack(KavMaster& rig, int part, int link, int t, PartTransformRecord& request, int commit,
                   int method, Control* controller);

}  // namespace kavel
