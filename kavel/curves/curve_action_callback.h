// Runs the curve actions of one rig while its curves are edited.
#pragma once

#include <cstdint>

#include "platform/host/core/actions.h"

namespace kavel {

class KavMaster;

constexpr uint32_t CURVE_ACTION_TABLE = 0x3DE65420;

class CurveActionCB : public ActionCallback {
  public:
    explicit CurveActionCB(KavMaster* master) : master(master) {}
    int ExecuteAction(int id) override;

    KavMaster* master;
};

}  // namespace kavel
