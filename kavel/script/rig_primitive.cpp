#include "kavel/script/rig_primitive.h"

#include <cstring>
#include <string>

#include "kavel/plugin/transforms/present_pose.h"
#include "kavel/script/resources.h"
#include "kavel/script/script_errors.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/script/script_thread.h"

namespace kavel {
namespace {

class AtScriptTime {
  public:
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

// Its usage lists the keywords: "kavel.getNode rig part link:1". Others would be passed over in silence.
static void TellUnknownKeywords(const std::string& usage, Value** args, int count) {
    for (int i = positional_count(args, count) + 1; i < count; i += 2) {
        auto* keyword = dynamic_cast<Name*>(args[i]);
        if (keyword && !strcasestr(usage.c_str(), (" " + std::string(keyword->text()) + ":").c_str()))
            Warn(text::UnknownOption, keyword);
    }
}

Value* RigPrimitive::apply(Value** args, int count, CallContext*) {
    ValueFrame evaluated(count);
    for (int i = 0; i < count; ++i) evaluated[i] = args[i]->eval();
    if (positional_count(evaluated.values(), count) < count)
        TellUnknownKeywords(usage(), evaluated.values(), count);
    if (readsOnly) return body(evaluated.values(), count);
    const AtScriptTime time;
    return body(evaluated.values(), count);
}

}  // namespace kavel
