// The motion flows of a scene that several rigs share, by name. Their list hangs in the host's track view, so
// that it is saved with every scene.
#pragma once

#include "kavel/motionflow/parameter_holder.h"
#include "kavel/plugin/global_holders.h"
#include "platform/windows/handles.h"

class IParamBlock2;

namespace kavel {

class GlobalMoFlow;
class KavMaster;

// The list of a holder. Indices outside it name no flow.
class SharedFlowList {
  public:
    explicit SharedFlowList(IParamBlock2* parameters = nullptr) : parameters(parameters) {}

    int Count() const;
    GlobalMoFlow* Get(int index) const;
    int IndexOf(const GlobalMoFlow* flow) const;
    void Insert(GlobalMoFlow& flow);  // by its name
    void Remove(GlobalMoFlow& flow);  // its participants leave it first
    void SetListed(GlobalMoFlow& flow, bool isListed);
    void RemoveAll();
    void TakeAll(SharedFlowList other);  // behind the present ones; the first of all is edited then
    void Join(SharedFlowList former);    // while a scene is merged: what was edited before still is
    GlobalMoFlow* GetEdited() const;     // in the dialog
    void SetEdited(GlobalMoFlow* flow);
    IParamBlock2* Block() const { return parameters; }

  private:
    IParamBlock2* parameters;
};
SharedFlowList GetSharedFlows();  // of the present scene; empty while nothing holds them

// The two kinds of holders have the same parameters. The old one is found in scenes of former versions only.
template <class Base>
class SharedFlowHolder : public ParameterHolder<Base> {
  public:
    SharedFlowHolder();
    ~SharedFlowHolder() override { this->DeleteAllRefsFromMe(); }
    SharedFlowList Flows() const { return SharedFlowList(parameters); }

    void GetClassName(CStr& name) override;
    void SetReference(int i, ReferenceTarget* target) override;
    int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override;
    ReferenceTarget* Clone(RemapDir& remap) override;

  private:
    using ParameterHolder<Base>::parameters;
};

class GlobMain2 : public SharedFlowHolder<Control> {
  public:
    unsigned SuperClassID() override { return SUPER_CLASS_FLOAT; }
    Class_ID ClassID() override { return GLOB_MAIN2_CLASS_ID; }
};

class GlobMain : public SharedFlowHolder<ReferenceTarget> {
  public:
    GlobMain();
    Class_ID ClassID() override { return Class_ID(0x10D13CE1, 0x13D641F5); }
    IOResult Load(ILoad* load) override;
};

void RemoveAllSharedMoFlows();  // before the scene goes

// After a rig was loaded. The first tells whether the scene had an old list of such flows, which it converts.
int ConvertOldSharedMoFlowList();
void RepairSharedMoFlowsAfterLoad(KavMaster& master);  // it finds the flow that it shares

void FinishMergedSharedFlows();  // once a merged scene is whole

void ShowSharedMoFlowDialog();

void CheckSharedFigure(KavMaster& master);  // which rigs fit the flow's figure, when the rig shares one

}  // namespace kavel
