/*
 * Fills each variable in names with the interned name of the same spelling.
 */
#include "kavel/script/script_names.h"

#include "platform/host/script/value.h"

namespace kavel {

void InternScriptNames() {
#define INTERN_NAME(name) names::name = Name::intern(#name);
    KAVEL_SCRIPT_NAMES(INTERN_NAME)
#undef INTERN_NAME
}

}  // namespace kavel
