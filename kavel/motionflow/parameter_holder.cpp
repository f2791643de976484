/*
 * Answers the host's questions about sub-animations and references for an object whose single one
 * of each is its parameter block, at index 0.
 */
#include "kavel/motionflow/parameter_holder.h"

#include "kavel/hostmixer/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/controllers/control.h"
#include "platform/host/scene/param_block.h"

namespace kavel {

template <class Base>
Animatable* ParameterHolder<Base>::SubAnim(int i) {
    return i == 0 ? parameters : nullptr;
}

template <class Base>
CStr ParameterHolder<Base>::SubAnimName(int i) {
    return i == 0 ? LoadResourceCStr(text::MixedObjects) : CStr("");
}

template <class Base>
ReferenceTarget* ParameterHolder<Base>::GetReference(int i) {
    return i == 0 ? parameters : nullptr;
}

template <class Base>
void ParameterHolder<Base>::SetReference(int i, ReferenceTarget* target) {
    // A target that is no parameter block casts to null, which leaves the holder without a block.
    if (i == 0) parameters = dynamic_cast<IParamBlock2*>(target);
}

// The bodies above are in a source file, so a further base class needs its own line here to link.
template class ParameterHolder<Control>;
template class ParameterHolder<ReferenceTarget>;

}  // namespace kavel
