#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// The motion panel.
void AddMotionPanelRollouts(KavMaster& rig, IObjParam* ip, int selectionKind, bool rebind,
                            bool refreshKeyInfo);
void RebuildMotionPanel(KavMaster& rig);

}  // namespace kavel
