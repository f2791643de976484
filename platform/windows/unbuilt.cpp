/*
 * Reports each operation name once on standard error, remembering the names already told.
 */
#include "platform/windows/unbuilt.h"

#include <cstdio>
#include <set>
#include <string>

void Unbuilt(const char* name) {
    static std::set<std::string>* told = new std::set<std::string>;  // outlives every plug-in
    if (told->insert(name).second) std::fprintf(stderr, "not built yet: %s\n", name);
}
