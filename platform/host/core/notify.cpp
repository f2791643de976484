/*
 * Keeps one registry of notification handlers for the process and calls those registered for a
 * code when it is broadcast. Two maps describe the same registrations: one by code and running
 * number, for calling in order, the other by parameter, handler and code, for finding duplicates
 * and removing. Both must change together; the number links them.
 */
#include "platform/host/core/notify.h"

#include <climits>
#include <cstdint>
#include <map>
#include <tuple>
#include <utility>
#include <vector>

#include "platform/host/scene/references.h"

namespace {

struct Receiver {
    NotifyHandler handler;
    void* parameter;
};

// Each rig listens to many codes, and scenes have many rigs: nothing here looks at all registrations.
struct Registry {
    using Place = std::tuple<std::uintptr_t, std::uintptr_t, int>;  // parameter, handler, code
    // The code comes last, so that all codes of one parameter and handler lie side by side and can
    // be removed as one range.
    static Place PlaceOf(NotifyHandler handler, void* parameter, int code) {
        return {reinterpret_cast<std::uintptr_t>(parameter), reinterpret_cast<std::uintptr_t>(handler), code};
    }

    std::map<int, std::map<unsigned, Receiver>>
        receivers;                      // of each code, by number: in order of registration
    std::map<Place, unsigned> numbers;  // one that left and came back has another
    unsigned nextNumber = 0;
};

Registry& TheRegistry() {
    static Registry* registry = new Registry;  // outlives every plug-in
    return *registry;
}

void UnRegisterCodes(NotifyHandler handler, void* parameter, int first, int last) {
    Registry& registry = TheRegistry();
    const auto begin = registry.numbers.lower_bound(Registry::PlaceOf(handler, parameter, first));
    const auto end = registry.numbers.upper_bound(Registry::PlaceOf(handler, parameter, last));
    // Must precede the erase below, which drops the numbers needed here.
    for (auto i = begin; i != end; ++i) registry.receivers[std::get<int>(i->first)].erase(i->second);
    registry.numbers.erase(begin, end);
}

}  // namespace

void RegisterNotification(NotifyHandler handler, void* parameter, int code) {
    if (!handler) return;
    Registry& registry = TheRegistry();
    const auto place = Registry::PlaceOf(handler, parameter, code);
    // A repeated registration keeps its first place in the order and uses up no number.
    if (!registry.numbers.try_emplace(place, registry.nextNumber).second) return;
    registry.receivers[code].emplace(registry.nextNumber++, Receiver{handler, parameter});
}

void UnRegisterNotification(NotifyHandler handler, void* parameter) {
    UnRegisterCodes(handler, parameter, INT_MIN, INT_MAX);
}

void UnRegisterNotification(NotifyHandler handler, void* parameter, int code) {
    UnRegisterCodes(handler, parameter, code, code);
}

void BroadcastNotification(int code, void* callParameter) {
    const std::map<unsigned, Receiver>& now = TheRegistry().receivers[code];
    const std::vector<std::pair<unsigned, Receiver>> called(now.begin(), now.end());
    for (const auto& [number, receiver] : called) {
        // Looks for the number, not the handler: one removed and registered again during this
        // broadcast has a new number and is not called.
        if (!now.contains(number)) continue;
        NotifyRecord record{code, callParameter};
        PluginCall call;
        receiver.handler(receiver.parameter, &record);
    }
}
