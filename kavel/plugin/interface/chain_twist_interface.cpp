// The twist of chains for scripts and other plug-ins: the posture changes at the current time, and is keyed
// while the host sets keys.
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/chain_twist.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/motion_panel.h"

namespace kavel {
namespace {

template <class Change>
void ChangeChain(KavMaster& master, int part, Change change) {
    if (!master.records.record || !PartExists(*master.records.record, part) || !MayChangeChains(master))
        return;
    SaveUndo(master, 0);
    Interface* host = GetCOREInterface();
    PoseRigNow(master);
    change();
    KeyChangedChains(master, part);
    if (IsInPanel(master)) host->Redraw(host->GetTime(), Interface::REDRAW_DURING_CHANGE, &master);
}

}  // namespace

int KavMaster::ZeroTwist(int part) {
    ChangeChain(*this, part, [&] { ZeroChainTwist(*this, part, false); });
    return 0;
}

int KavMaster::ZeroAll(int part) {
    ChangeChain(*this, part, [&] { ZeroChainRotations(*this, part); });
    return 0;
}

int KavMaster::SmoothTwist(int part, float bias) {
    ChangeChain(*this, part, [&] { SmoothChainTwist(*this, part, bias); });
    return 0;
}

}  // namespace kavel
