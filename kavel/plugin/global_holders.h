// Two objects that are saved with every scene, also without a rig: the shared motion flows and the mixer's
// reservoir. Each has a holder that hangs in the host's track view, in a node "Kavel" below the root; the
// track view owns both.
#pragma once

#include "platform/host/controllers/control.h"

namespace kavel {

constexpr Class_ID TV_RESERVOIR_CLASS_ID(0x7B7E1832, 0x49334005);
constexpr Class_ID GLOB_MAIN2_CLASS_ID(0x7611206F, 0x20B36078);  // holder of the shared motion flows

// Makes what is missing.
void EnsureTrackViewGlobalNodes();

// The holder of a class in the present scene; null while there is none.
Control* FindGlobalHolder(Class_ID id);

// Stands for the mixer's reservoir and has no data of its own.
class TvReservoir : public Control {
  public:
    unsigned SuperClassID() override { return SUPER_CLASS_FLOAT; }
    Class_ID ClassID() override { return TV_RESERVOIR_CLASS_ID; }
    void GetClassName(CStr& name) override;
    ReferenceTarget* Clone(RemapDir& remap) override;
    void EnumAuxFiles(AssetEnumCallback& callback, unsigned flags) override;
    IOResult Save(ISave* save) override;
    IOResult Load(ILoad* load) override;
};

}  // namespace kavel
