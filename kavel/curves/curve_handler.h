// The function curves of one track of a rig, as the host's curve editor and the workbench show them.
#pragma once

namespace kavel {

class KavSlaveControl;

class TVCurveHandler {
  public:
    explicit TVCurveHandler(KavSlaveControl* control) : control(control) {}

    KavSlaveControl* control;
};

}  // namespace kavel
