#include "kavel/footsteps/footprint_control.h"

#include "kavel/plugin/master.h"
#include "kavel/plugin/rig_interfaces.h"
#include "platform/host/scene/cloning.h"

namespace kavel {

FootprintControl::FootprintControl(KavMaster* master) {
    ReplaceReference(0, master);
}

FootprintControl::~FootprintControl() {
    if (master) master->life.KavelDeletedFlag = true;
    DeleteAllRefsFromMe();
}

void FootprintControl::GetClassName(CStr& name) {
    name = master ? master->MakeNodeName(part::Footprints, 0).c_str() : "";
}

void* FootprintControl::GetInterface(unsigned long id) {
    if (IsMasterInterface(id)) return GetMasterInterface(master, id);
    if (id == INTERFACE_KEYS) return static_cast<IKeyControl*>(this);
    if (id == IKavFootStep::INTERFACE_ID) return static_cast<IKavFootStep*>(this);
    return Control::GetInterface(id);
}

ReferenceTarget* FootprintControl::GetReference(int i) {
    return i == 0 ? master : nullptr;
}

void FootprintControl::SetReference(int i, ReferenceTarget* target) {
    if (i == 0) master = static_cast<KavMaster*>(target);
}

ReferenceTarget* FootprintControl::Clone(RemapDir& remap) {
    constexpr int DURATIONS = 1121;
    auto* copy = new FootprintControl;
    copy->numberDisplay = DURATIONS;
    copy->firstChanged = firstChanged;
    copy->lastChanged = lastChanged;
    copy->ReplaceReference(0, remap.CloneRef(master));
    BaseClone(this, copy, remap);
    return copy;
}

void FootprintControl::CollectSystemNodes(Tab<INode*>& nodes, int context) {
    if (master) master->CollectSystemNodes(nodes, context);
}

void FootprintControl::SaveUndo(unsigned flags) {
    if (master) master->SaveUndo(flags);
}

void FootprintControl::GetValue(int t, void* value, Interval& valid, int method) {
    if (master && value) {
        master->EvaluateNodeAtTime(t, *static_cast<Matrix3*>(value), valid, method, part::Footprints, 0);
    }
}

}  // namespace kavel
