// The plug-in's commands for menus, toolbars and shortcuts.
#pragma once

#include <cstdint>

#include "platform/host/core/actions.h"

namespace kavel {

class KavMaster;

constexpr uint32_t GENERAL_ACTION_TABLE = 0x39F804F6;

ActionTable* GeneralActionTable();  // made on first use

// Runs the commands on the rig of the selection.
class KavActionCB : public ActionCallback {
  public:
    int ExecuteAction(int id) override;

    KavMaster* master = nullptr;  // that it last acted on
};

}  // namespace kavel
