// Hands and feet that a file holds to places in the world, in a rig whose limbs follow objects.
#pragma once

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// They let go of their objects, on which they would look for these places. The maker has the file's motion,
// and the figure that it was made for.
void LetGoWhereHeldInWorld(KavMaster& master, SkeletonRecord& maker);

}  // namespace kavel
