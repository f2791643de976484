// What a rig's master has among the chunks of its scene object. Motion, copies, motion flow and mixer add
// chunks of their own, whose numbers lie elsewhere.
#pragma once

#include <cstdint>

namespace kavel {

enum RigChunk : std::uint16_t {
    CHUNK_STRUCTURE = 0x100,
    CHUNK_SCENE_VERSION = 0x101,
    CHUNK_SELECTION = 0x102,
    CHUNK_TICKS_PER_FRAME = 0x103,
    CHUNK_CENTRE_OF_MASS = 0x104,
    CHUNK_MOTION_FLOW_MODE = 0x105,
    CHUNK_FOOTSTEP_COLOURS = 0x107,
    CHUNK_LAYERS = 0x108,
    CHUNK_FIGURE_MODE = 0x109,
    CHUNK_NODES = 0x110,
    CHUNK_IK_OBJECTS = 0x111,
    CHUNK_AXES = 0x112,
    CHUNK_SHOWN_IN_MIXER = 0x113,
    CHUNK_MIXER_MODE = 0x114,
    CHUNK_BODY_TYPE = 0x115,
    CHUNK_MIXER_DISPLAY = 0x116,
    CHUNK_PLACEMENT = 0x117,
    CHUNK_SAVED_PLACEMENT = 0x118,
    CHUNK_MIXER_DISPLAY_INDEX = 0x119,
    CHUNK_SUB_ANIM_OPTION = 0x200,  // shares its number with the size of the third prop
    CHUNK_TWIST_NODES = 0x201,
    CHUNK_RETARGETING = 0x202,
    CHUNK_CROSS_REFERENCE = 0x203,
    CHUNK_NODE_MONITORS = 0x204,
    CHUNK_XTRA_NODES = 0x205,
    CHUNK_MIX_PLACEMENT = 0x601,  // where the mix and its mixdown were moved to. Former versions skip it
    CHUNK_CHOICES = 0x602,        // of the user, only where there are any. Former versions skip it
};

constexpr int SCENE_VERSION = 10;

// Whether extra tracks count, as the user wants it: modes that can't do with them switch them off only as
// long as they last. Who knows but off and on takes the third for on.
enum ExtraTracksChoice : std::int32_t { EXTRA_TRACKS_OFF, EXTRA_TRACKS_ON, EXTRA_TRACKS_ON_IN_ANY_MODE };

}  // namespace kavel
