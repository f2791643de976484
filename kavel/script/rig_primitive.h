// A primitive of the plug-in. The rig's operations work at the host's time, but a script means its own:
// whatever changes something does so at that time.
#pragma once

#include "platform/host/script/function.h"

namespace kavel {

class RigPrimitive : public Primitive {
  public:
    RigPrimitive(const char* name, const char* structName, Body body, unsigned short flags,
                 const char* arguments, const char* purpose)
        : Primitive(name, structName, body, flags, arguments, purpose),
          body(body),
          readsOnly(flags & READS_ONLY) {}

    Value* apply(Value** args, int count, CallContext* context) override;

  private:
    Body body;
    bool readsOnly;
};

}  // namespace kavel
