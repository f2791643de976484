/*
 * Registers each published interface twice for its lifetime: in a list here, searched by name, and
 * as a core service, found by id. The constructor and destructor of FPStaticInterface keep the two
 * in step.
 */
#include "platform/host/core/published.h"

#include "platform/host/core/core_interface.h"
#include "platform/windows/runtime.h"

namespace {

std::vector<FPStaticInterface*>& Published() {
    // Created at first use, so interfaces that are static objects in other source files can
    // register whatever the order of initialisation.
    static auto* published = new std::vector<FPStaticInterface*>;  // outlives every plug-in
    return *published;
}

}  // namespace

FPInterfaceDesc::FPInterfaceDesc(Interface_ID id, const char* name,
                                 std::initializer_list<FPFunction> functions)
    : id(id), name(name ? name : ""), functions(functions) {}

const FPFunction* FPInterfaceDesc::FindFunction(const char* wanted) const {
    for (const FPFunction& function : functions) {
        if (_stricmp(function.name, wanted) == 0) return &function;
    }
    return nullptr;
}

FPStaticInterface::FPStaticInterface(Interface_ID id, const char* name,
                                     std::initializer_list<FPFunction> functions)
    : FPInterfaceDesc(id, name, functions) {
    Published().push_back(this);
    AddCoreService(id, this);
}

FPStaticInterface::~FPStaticInterface() {
    RemoveCoreService(this);
    std::erase(Published(), this);
}

FPStaticInterface* FindPublishedInterface(const char* name) {
    if (!name) return nullptr;
    // Of several interfaces with the same name, the one registered first answers.
    for (FPStaticInterface* published : Published()) {
        if (_stricmp(published->InternalName(), name) == 0) return published;
    }
    return nullptr;
}

const std::vector<FPStaticInterface*>& PublishedInterfaces() {
    return Published();
}
