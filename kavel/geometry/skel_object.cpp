#include "kavel/geometry/skel_object.h"

#include "kavel/core/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/scene/cloning.h"

namespace kavel {

SkelObject::SkelObject() {
    BuildBox(mesh, Box3(Point3(0, -0.5f, -0.5f), Point3(1, 0.5f, 0.5f)));
}

void SkelObject::SetStyleAndKind(int newStyle, int newKind) {
    style = newStyle;
    kind = newKind;
    NotifyDependents(Interval::AllTime(), PART_GEOMETRY, MESSAGE_CHANGED);
}

void SkelObject::SetDimensions(float first, float second) {
    dimensions[0] = first;
    dimensions[1] = second;
    NotifyDependents(Interval::AllTime(), PART_GEOMETRY, MESSAGE_CHANGED);
}

void SkelObject::SetLinkInfo(int link, int links) {
    linkIndex = link;
    linkCount = links;
    NotifyDependents(Interval::AllTime(), PART_GEOMETRY, MESSAGE_CHANGED);
}

void SkelObject::GetClassName(CStr& name) {
    name = LoadResourceCStr(89);
}

void SkelObject::DefaultNodeName(CStr& name) {
    name = LoadResourceCStr(90);
}

ReferenceTarget* SkelObject::Clone(RemapDir& remap) {
    auto* copy = new SkelObject;
    copy->SetStyleAndKind(style, kind);
    copy->SetDimensions(dimensions[0], dimensions[1]);
    copy->SetLinkInfo(linkIndex, linkCount);
    BaseClone(this, copy, remap);
    return copy;
}

}  // namespace kavel
