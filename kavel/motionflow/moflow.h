// A rig's motion flow: its motion clips, the transitions between them, and the scripts that play them in a
// row.
#pragma once

namespace kavel {

class KavMaster;

class IMoFlow {
  public:
    virtual ~IMoFlow() = default;
};

class MoFlow : public IMoFlow {
  public:
    explicit MoFlow(KavMaster* master = nullptr) : master(master) {}

    bool HasActiveScript() const;

    KavMaster* master;  // null in copies that undo keeps
    int editing = 0;    // a clip's motion is edited in place
    int uiShown = 0;    // the motion panel shows the flow's page
};

}  // namespace kavel
