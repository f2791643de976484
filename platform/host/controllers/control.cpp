/*
 * Answers INTERFACE_CONTROL with a Control pointer, leaving other ids to ReferenceTarget.
 */
#include "platform/host/controllers/control.h"

void* Control::GetInterface(unsigned long id) {
    return id == INTERFACE_CONTROL ? this : ReferenceTarget::GetInterface(id);
}
