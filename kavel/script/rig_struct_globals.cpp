/*
 * Gives scripts one setting that belongs to no single rig: reading and writing go straight to the
 * master interface's free functions, and nothing is kept here.
 */
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/script/struct_globals.h"
#include "platform/host/script/function.h"

namespace kavel {

void DefineRigProperties() {
    define_struct_global(
        "fsAddSide", "kavel", []() -> Value* { return new Integer(GetFSAddSide()); },
        [](Value* value) {
            SetFSAddSide(value->as_int());
            return value;
        },
        "The foot of the next footstep that is added: 0 right, 1 left. `footstepMode` goes on from the rig's last one.");
}

}  // namespace kavel
