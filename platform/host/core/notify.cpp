#include "platform/host/core/notify.h"

#include <algorithm>
#include <vector>

#include "platform/host/scene/references.h"

namespace {

struct Registration {
    NotifyHandler handler;
    void* parameter;
    int code;
    unsigned number;  // tells a handler that left and came back from one that stayed
};

struct Registry {
    std::vector<Registration> registrations;
    unsigned nextNumber = 0;
};

Registry& TheRegistry() {
    static Registry* registry = new Registry;  // outlives every plug-in
    return *registry;
}

}  // namespace

void RegisterNotification(NotifyHandler handler, void* parameter, int code) {
    if (!handler) return;
    Registry& registry = TheRegistry();
    for (const Registration& r : registry.registrations) {
        if (r.handler == handler && r.parameter == parameter && r.code == code) return;
    }
    registry.registrations.push_back({handler, parameter, code, registry.nextNumber++});
}

void UnRegisterNotification(NotifyHandler handler, void* parameter) {
    std::erase_if(TheRegistry().registrations,
                  [=](const Registration& r) { return r.handler == handler && r.parameter == parameter; });
}

void UnRegisterNotification(NotifyHandler handler, void* parameter, int code) {
    std::erase_if(TheRegistry().registrations, [=](const Registration& r) {
        return r.handler == handler && r.parameter == parameter && r.code == code;
    });
}

void BroadcastNotification(int code, void* callParameter) {
    std::vector<Registration> called;
    for (const Registration& r : TheRegistry().registrations) {
        if (r.code == code) called.push_back(r);
    }
    for (const Registration& r : called) {
        const auto& now = TheRegistry().registrations;
        if (std::none_of(now.begin(), now.end(),
                         [&](const Registration& n) { return n.number == r.number; })) {
            continue;
        }
        NotifyRecord record{code, callParameter};
        PluginCall call;
        r.handler(r.parameter, &record);
    }
}
