// Base of everything that can be asked for an interface: scene objects, undo records, post-load callbacks.
#pragma once

#include "platform/host/base/ids.h"

class InterfaceServer {
  public:
    virtual ~InterfaceServer() = default;
    virtual void* GetInterface(Interface_ID) { return nullptr; }
};
