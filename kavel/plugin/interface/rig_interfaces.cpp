/*
 * Answers requests for a rig's master by turning an interface id into a pointer of the fitting
 * base class. The pointer travels as void*, so whoever receives it must cast it to the very type
 * that was put in.
 */
#include "kavel/plugin/interface/rig_interfaces.h"

#include "kavel/plugin/master/master.h"

namespace kavel {

bool IsMasterInterface(unsigned long id) {
    switch (id) {
        case MASTER_INTERFACE:
        case IKavMaster::INTERFACE_ID:
        case IKavMaster8::INTERFACE_ID:
        case IKavMaster9::INTERFACE_ID:
        case IKavMaster10::INTERFACE_ID:
        case IKavMaster11::INTERFACE_ID:
        case IKavMaster12::INTERFACE_ID:
        case IKavMasterInternal::INTERFACE_ID: return true;
        default: return false;
    }
}

void* GetMasterInterface(KavMaster* master, unsigned long id) {
    if (!master || !IsMasterInterface(id)) return nullptr;
    if (id == MASTER_INTERFACE) return master;
    if (id == IKavMasterInternal::INTERFACE_ID) return static_cast<IKavMasterInternal*>(master);
    // All numbered public ids share this one pointer type.
    return static_cast<IKavMaster12*>(master);
}

// Casts to the type that GetMasterInterface put in, then converts to the older interface.
IKavMaster11* IKavMaster11::GetKavMaster11Interface(Animatable& controller) {
    return static_cast<IKavMaster12*>(controller.GetInterface(INTERFACE_ID));
}

IKavMaster12* IKavMaster12::GetKavMaster12Interface(Animatable& controller) {
    return static_cast<IKavMaster12*>(controller.GetInterface(INTERFACE_ID));
}

}  // namespace kavel
