// The master's class: how the host lists it, creates rigs with the mouse and resets what belongs to all rigs.
#pragma once

#include "platform/host/core/class_desc.h"

namespace kavel {

class KavMasterClassDesc : public ClassDesc2 {
  public:
    int Public() override { return 1; }
    ReferenceTarget* Create(int loading) override;
    const char* ClassName() override { return "Kavel"; }
    unsigned SuperClassID() override { return SUPER_CLASS_SYSTEM; }
    Class_ID ClassID() override { return MASTER_CLASS_ID; }
    const char* Category() override;
    const char* InternalName() override { return "Kavel"; }
    HMODULE HInstance() override;

    int ActionTableCount() override { return 2; }
    ActionTable* ActionTableAt(int i) override;

    int BeginCreate(Interface* host) override;
    int EndCreate(Interface* host) override;

    void ResetClassParams(int flag) override;

    static constexpr Class_ID MASTER_CLASS_ID{0x9155, 0};
};

}  // namespace kavel
