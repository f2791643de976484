/*
 * Ties a parameter block of switches and three controllers, for scale, rotation and position,
 * together as the references of one object. The class descriptor builds the block when the object
 * is constructed. After that the block and the controllers are reached by number, so GetReference,
 * SetReference and Clone have to agree on what each number means.
 */
#include "kavel/plugin/sub_anims.h"

#include "kavel/core/resource_texts.h"
#include "kavel/plugin/class_descriptors.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/scene/param_block.h"

namespace kavel {
namespace {

ParamDef Switch(int id, const char* name, int textId) {
    return {.id = id, .name = name, .type = ParamType::OnOff, .value = 1, .textId = textId};
}

// The constructor relies on AUTO_CONSTRUCT here: it calls MakeAutoParamBlocks and never creates
// the block itself. All switches start at 1.
ParamBlockDesc2 parameters(0, "Params", 0, ClassDescriptor(PluginClass::SubAnims),
                           ParamBlockDesc2::AUTO_CONSTRUCT, 0,
                           {
                               Switch(0, "posactive", 40171),
                               Switch(1, "rotactive", 40172),
                               Switch(2, "scaleactive", 40170),
                               Switch(3, "", 0),
                               Switch(4, "", 0),
                               Switch(5, "keep", 40182),
                               Switch(6, "perframe", 40173),
                               Switch(7, "", 40210),
                           });

}  // namespace

KavelSubAnims::KavelSubAnims() {
    ClassDescriptor(PluginClass::SubAnims)->MakeAutoParamBlocks(this);
}

KavelSubAnims::~KavelSubAnims() {
    // This has to run here, while the object is still a KavelSubAnims and its own GetReference and
    // SetReference answer.
    DeleteAllRefsFromMe();
}

void KavelSubAnims::GetClassName(CStr& name) {
    constexpr int CLASS_NAME = 40169;
    name = LoadResourceCStr(CLASS_NAME);
}

ReferenceTarget* KavelSubAnims::GetReference(int i) {
    switch (i) {
        case 0:
            return paramBlock;
        case 1:
            return scaleTrack;
        case 2:
            return rotationTrack;
        case 3:
            return positionTrack;
        default:
            return nullptr;
    }
}

// The casts are unchecked, so the target must be of the type that belongs to its number. Other
// numbers are ignored.
void KavelSubAnims::SetReference(int i, ReferenceTarget* target) {
    switch (i) {
        case 0:
            paramBlock = static_cast<IParamBlock2*>(target);
            break;
        case 1:
            scaleTrack = static_cast<Control*>(target);
            break;
        case 2:
            rotationTrack = static_cast<Control*>(target);
            break;
        case 3:
            positionTrack = static_cast<Control*>(target);
            break;
    }
}

ReferenceTarget* KavelSubAnims::Clone(RemapDir& remap) {
    auto* copy = new KavelSubAnims;
    // The new copy already has a block from its constructor, which number 0 replaces with the
    // clone. ReplaceReference also registers the copy as a dependent, which a plain assignment to
    // the field would not do.
    for (int i : {1, 2, 3, 0}) copy->ReplaceReference(i, remap.CloneRef(GetReference(i)));
    BaseClone(this, copy, remap);
    return copy;
}

}  // namespace kavel
