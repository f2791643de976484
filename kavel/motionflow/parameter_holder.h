// Scene objects that keep what the scene saves of them in one parameter block, which the track view shows.
#pragma once

#include "platform/host/scene/references.h"

class IParamBlock2;

namespace kavel {

template <class Base>
class ParameterHolder : public Base {
  public:
    int NumSubs() override { return 1; }
    Animatable* SubAnim(int i) override;
    CStr SubAnimName(int i) override;
    int ParamBlockCount() override { return 1; }
    IParamBlock2* ParamBlockAt(int i) override { return i == 0 ? parameters : nullptr; }
    IParamBlock2* ParamBlockById(int id) override { return id == 0 ? parameters : nullptr; }
    int NumRefs() override { return 1; }
    ReferenceTarget* GetReference(int i) override;
    void SetReference(int i, ReferenceTarget* target) override;

  protected:
    IParamBlock2* parameters = nullptr;
};

}  // namespace kavel
