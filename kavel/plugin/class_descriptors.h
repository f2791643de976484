// The classes through which the host makes every scene object of the plug-in.
#pragma once

class ClassDesc2;

namespace kavel {

// In an order that never changes.
enum class PluginClass : int {
    Master,
    SlaveControl,
    SkelObject,
    FootprintControl,
    BodyControl,
    GlobMain,
    GlobalMoFlow,
    SubAnims,
    MasterTavoClip,
    TavoClip,
    SlaveFloat,
    SlavePosition,
    SlaveRotation,
    SlaveScale,
    SlavePoint3,
    TavoMotionClipMaster,
    ClipAssociation,
    SlavePoint4,
    SlaveMatrix3,
    TvReservoir,
    GlobMain2,
    Count
};

ClassDesc2* ClassDescriptor(PluginClass which);  // null beyond the last

}  // namespace kavel
