/*
 * Runs a primitive's body on its evaluated arguments. Unless it only reads, the host's time is
 * first set to the script's and put back afterwards, if the body hasn't moved it elsewhere.
 */
#include "kavel/script/rig_primitive.h"

#include <algorithm>

#include "kavel/plugin/transforms/present_pose.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/script/script_thread.h"

namespace kavel {
namespace {

class AtScriptTime {
  public:
    // Members are initialized as declared, so former is read before SetTime changes it.
    AtScriptTime() : former(GetCOREInterface()->GetTime()), time(script_time()), edits(former) {
        if (time != former) GetCOREInterface()->SetTime(time, 0);
    }
    ~AtScriptTime() {
        const bool wentElsewhere =
            GetCOREInterface()->GetTime() != time;  // as loaded motion does, to its start
        if (time == former || wentElsewhere) return;
        GetCOREInterface()->SetTime(former, 0);
        script_thread().request_redraw();
    }
    AtScriptTime(const AtScriptTime&) = delete;
    AtScriptTime& operator=(const AtScriptTime&) = delete;

  private:
    int former;
    int time;
    OtherEditTime edits;
};

}  // namespace

Value* RigPrimitive::apply(Value** args, int count, CallContext*) {
    ValueFrame evaluated(count);
    for (int i = 0; i < count; ++i) evaluated[i] = args[i]->eval();
    if (readsOnly) return body(evaluated.values(), count);
    // Lives until return or exception, so the time is put back after the redraw request below.
    const AtScriptTime time;
    Value* answer = body(evaluated.values(), count);
    Value** const given = evaluated.values();
    // The name counts at whatever position it is given.
    if (std::find(given, given + count, n_noRedraw) == given + count) script_thread().request_redraw();
    return answer;
}

}  // namespace kavel
