// Host objects that a motion file brings, or whose place it knows: hands and feet find the way back to what
// they followed, or let go of it.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kavel/files/host_objects/host_object_anims.h"

namespace kavel {

class KavMaster;
class KeptGrips;
struct IKObjectPlaces;
struct SkeletonRecord;

// The motion that was just read, on the figure that it was made for. Null for older files, which don't tell
// it.
std::unique_ptr<SkeletonRecord> CopyOfMaker(const SkeletonRecord& record);

// What the file brings for a limb to follow. Null: nothing.
const HostObjectAnims::Object* FindBroughtObject(const HostObjectAnims& table, int part);

// Without what they followed, hands and feet would reach for the same place around the middle of the world.
// What the file brings itself is only there in the end.
void LetGoOfLostObjects(KavMaster& master, const IKObjectPlaces& places, const KeptGrips& grips,
                        bool inTheEnd = false);

// Brings them into the scene and to the rig. Gives the names of what is missing.
std::vector<std::string> TakeHostObjects(KavMaster& master, const KeptGrips& grips,
                                         const IKObjectPlaces& places);

}  // namespace kavel
