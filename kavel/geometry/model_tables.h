// The modelled parts of bodies, one mesh per table. Of arms and legs the left one stands here: the right one
// is its mirror image.
#pragma once

#include "kavel/geometry/mesh_primitives.h"

namespace kavel {

// Style 0: a skeleton, mostly shaded flat
namespace bones {
extern const ModelledMesh HEAD, NECK, CLAVICLE, PELVIS, TAIL_LINK;
extern const ModelledMesh UPPER_ARM, FOREARM, HAND, FINGER;
extern const ModelledMesh THIGH, CALF, HORSE_LINK, FOOT, TOE;
}  // namespace bones

// Styles 1 and 2: smooth shapes, in part shared
namespace rounded {
extern const ModelledMesh HEAD, NECK, CLAVICLE, WIDE_CLAVICLE, PELVIS, DOMED_PELVIS, TAIL_LINK;
extern const ModelledMesh UPPER_ARM, FOREARM, HAND, KNUCKLE_HAND, FINGER;
extern const ModelledMesh THIGH, CALF, HORSE_LINK, FOOT, TOE;
// The torsos of styles 1 and 2, whole and cut into the links of spines of two, three, four and five
extern const ModelledMesh STOCKY_SPINE[15], SLIM_SPINE[15];
}  // namespace rounded

// Style 3: what isn't a box there
namespace simple {
extern const ModelledMesh HEAD, UPPER_ARM, FOREARM, THIGH, CALF;
}  // namespace simple

}  // namespace kavel
