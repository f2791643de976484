// The body mesh of one node of a rig. Its length is 1: the node's object scale stretches it to the link.
#pragma once

#include "platform/host/scene/object.h"

namespace kavel {

constexpr Class_ID SKEL_OBJECT_CLASS_ID(0x9125, 0);

class SkelObject : public MeshObject {
  public:
    SkelObject();

    void SetStyleAndKind(int style, int kind);
    void SetDimensions(float first, float second);
    void SetLinkInfo(int link, int links);

    int kind = 0;
    int style = 0;
    int linkIndex = 1;
    int linkCount = 1;
    float dimensions[2] = {0, 0};

    Class_ID ClassID() override { return SKEL_OBJECT_CLASS_ID; }
    void GetClassName(CStr& name) override;
    void DefaultNodeName(CStr& name) override;
    ReferenceTarget* Clone(RemapDir& remap) override;
};

}  // namespace kavel
