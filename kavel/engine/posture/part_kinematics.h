// The matrices of links and nodes after a change of one part alone, in a rig that is up to date but for that.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Of legs and digits only their limb is run, if nothing hangs from it; else the whole rig.
void RunForwardKinematicsOf(SkeletonRecord& record, int part);

}  // namespace kavel
