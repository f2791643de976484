// How edits of a curve reach the keys of the rig.
#pragma once

class INode;
struct Point3;
struct Quat;

namespace kavel {

class KavSlaveControl;
class TVBaseCurve;

bool CanEditCurveKeys(KavSlaveControl& track);      // not while footsteps are selected or inactive
bool CurveHasEditableKeys(KavSlaveControl& track);  // its keys have tangents that the curve shows

// Where footsteps and layers allow a key; else nothing, and no message.
void SetRotationKeyIfAllowed(int t, KavSlaveControl& track, const Quat& rotation);
void WriteCurveOffset(int t, KavSlaveControl& track, const Point3& offset);  // places, or angles in degrees

void MarkCurveTrackChanged(
    KavSlaveControl& track);  // after an edit: everybody who shows its keys hears of it

}  // namespace kavel
