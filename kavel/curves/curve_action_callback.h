// Runs the curve actions while a curve of its rig is selected.
#pragma once

#include <cstdint>

#include "platform/host/core/actions.h"

namespace kavel {

constexpr uint32_t CURVE_ACTION_TABLE = 0x3DE65420;

class CurveActionCB : public ActionCallback {
  public:
    ~CurveActionCB() override;
    int ExecuteAction(int id) override;
};

}  // namespace kavel
