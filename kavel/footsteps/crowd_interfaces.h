// The interfaces through which a crowd simulation drives a rig. Each request makes a new one, which the caller
// gives back.
#pragma once

namespace kavel {

class KavMaster;

enum : unsigned long { CROWD_INTERFACE = 0x100101, CROWD_FLOW_INTERFACE = 0x100111 };

constexpr bool IsCrowdInterface(unsigned long id) {
    return id == CROWD_INTERFACE || id == CROWD_FLOW_INTERFACE;
}

void* NewCrowdInterface(unsigned long id, KavMaster* master, int part);  // null without a master
void DeleteCrowdInterface(unsigned long id, void* object);

}  // namespace kavel
