// A node's place at a time. The whole rig is posed for the first node that is asked.
#pragma once

class Interval;
class Matrix3;

namespace kavel {

class KavMaster;

void EvaluateNodeAtTime(KavMaster& rig, int t, Matrix3& value, Interval& valid, int method, int part,
                        int link);
void SelectPostureSource(KavMaster& rig, int t);

}  // namespace kavel
