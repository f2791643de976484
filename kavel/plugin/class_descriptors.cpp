/*
 * Gives the host one class descriptor for each PluginClass value. All but the master's come from a
 * table whose rows hold ids, texts, flags and a creation function, and a RowClassDesc answers the
 * host from its row. ClassDescriptor builds the descriptors on its first call and finds them by
 * position, so table and enum must keep the same order. Some creation functions do more than
 * construct: they may hand out an object that exists already, or fill the new one from the
 * selection.
 */
#include "kavel/plugin/class_descriptors.h"

#include <deque>
#include <string>

#include "kavel/footsteps/footprint_control.h"
#include "kavel/geometry/skel_object.h"
#include "kavel/hostmixer/host_mixers.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/shared_flows.h"
#include "kavel/plugin/controllers/body_control.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/global_holders.h"
#include "kavel/plugin/master/master_descriptor.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/core_interface.h"

namespace kavel {
namespace {

enum class Module { None, Plugin, Resources };  // where a class's dialog templates lie

// What the host may ask about one class, kept as constant data. A further class needs a row here
// and a value in PluginClass, but no descriptor class of its own.
struct ClassRow {
    int nameText;  // 0: the fixed name
    const char* name;
    unsigned superClass;
    Class_ID id;
    const char* category;
    const char* internalName;  // may be null
    bool isPublic;
    Module module;
    // loading is nonzero when the object is made to be filled from a scene file.
    ReferenceTarget* (*create)(int loading);
};

// For classes that need nothing beyond their default constructor, whether loading or not.
template <class Object>
ReferenceTarget* Create(int) {
    return new Object;
}

// The superclass is a template argument because a plain function pointer in a row can't carry it
// along. FindSlaveKind has to know each superclass that is used in the rows, since its result is
// dereferenced.
template <unsigned superClass>
ReferenceTarget* CreateSlave(int) {
    return new SlaveControl(*FindSlaveKind(superClass));
}

ReferenceTarget* CreateHostMixers(int) {
    return GetTavoMotionClipMaster();  // the file's data go into the one that there is
}

// An existing holder is looked for only while loading. A new one is made otherwise, and also when
// loading finds none.
ReferenceTarget* CreateSharedFlows(int loading) {
    Control* present = loading ? FindGlobalHolder(GLOB_MAIN2_CLASS_ID) : nullptr;
    return present ? present : new GlobMain2;  // a merged scene's go into it
}

// While loading, the object starts without tracks, because its references come from the file. A
// new one gets three track controllers of its own but still has no master.
ReferenceTarget* CreateBodyControl(int loading) {
    if (loading) return new KavBodyControl;
    return new KavBodyControl(nullptr, new KavSlaveControl, new KavSlaveControl, new KavSlaveControl);
}

// A new one has the figure of the rig that is selected.
ReferenceTarget* CreateSharedFlow(int loading) {
    auto* flow = new GlobalMoFlow;
    Interface* host = GetCOREInterface();
    // While loading, the condition fails at once, so the selection never touches an object that is
    // read from a file. Otherwise the first selected node that belongs to a rig gives its figure
    // and the search ends; without such a node the flow stays as constructed.
    for (int i = 0; !loading && i < host->SelectedCount(); ++i)
        if (KavMaster* master = GetNodeMaster(host->SelectedNode(i))) {
            flow->TakeFigureFrom(*master);
            break;
        }
    return flow;
}

constexpr unsigned TARGET = SUPER_CLASS_REFERENCE_TARGET;
constexpr unsigned MATRIX3 = SUPER_CLASS_TRANSFORM;

// After the master, in the order of PluginClass. Scene files store both ids.
constexpr ClassRow ROWS[] = {
    {text::KavSlaveControl, "", MATRIX3, SLAVE_CONTROL_CLASS_ID, "", nullptr, false, Module::None,
     Create<KavSlaveControl>},
    {text::KavelObject, "", SUPER_CLASS_GEOMETRY, SKEL_OBJECT_CLASS_ID, "Primitive", nullptr, false,
     Module::None, Create<SkelObject>},
    {text::Footsteps, "", MATRIX3, FOOTPRINT_CONTROL_CLASS_ID, "", nullptr, false, Module::None,
     Create<FootprintControl>},
    {0, "Vertical/Horizontal/Turn", MATRIX3, BODY_CONTROL_CLASS_ID, "", nullptr, false, Module::None,
     CreateBodyControl},
    {text::SharedMotionFlows, "", TARGET, Class_ID(0x10D13CE1, 0x13D641F5), "Kavel", "SharedMoflowList", true,
     Module::Resources, Create<GlobMain>},
    {text::SharedMotionFlowClass, "", TARGET, SHARED_FLOW_CLASS_ID, "", "SharedMoflow", true,
     Module::Resources, CreateSharedFlow},
    {text::KavelExtraTracks, "", SUPER_CLASS_FLOAT, SUB_ANIMS_CLASS_ID, "", "Kavel SubAnim", true,
     Module::Resources, Create<KavelSubAnims>},
    {text::MixedObjectsClass, "", TARGET, Class_ID(0x56E36460, 0x057C34DA), "", "MasterClip", false,
     Module::Plugin, Create<MasterTavoClip>},
    {text::MixedObject, "", SUPER_CLASS_NO_VALUE, Class_ID(0x2CB9607E, 0x1AE44F82), "", nullptr, false,
     Module::None, Create<TavoClip>},
    {text::SlaveFloat, "", SUPER_CLASS_FLOAT, Class_ID(0x0ED63317, 0x1A55054B), "", "SlaveFloat", false,
     Module::Plugin, CreateSlave<SUPER_CLASS_FLOAT>},
    {text::SlavePosition, "", SUPER_CLASS_POSITION, Class_ID(0x77D776AE, 0x26E16054), "", "SlavePos", false,
     Module::Plugin, CreateSlave<SUPER_CLASS_POSITION>},
    {text::SlaveRotation, "", SUPER_CLASS_ROTATION, Class_ID(0x611B5AD7, 0x07485235), "", "SlaveRotation",
     false, Module::Plugin, CreateSlave<SUPER_CLASS_ROTATION>},
    {text::SlaveScale, "", SUPER_CLASS_SCALE, Class_ID(0x5F712FD0, 0x376A57A8), "", "SlaveScale", false,
     Module::Plugin, CreateSlave<SUPER_CLASS_SCALE>},
    {text::SlavePoint3, "", SUPER_CLASS_POINT3, Class_ID(0x68233163, 0x3E7802EE), "", "SlavePoint3", false,
     Module::Plugin, CreateSlave<SUPER_CLASS_POINT3>},
    {text::MixerOfObjects, "", SUPER_CLASS_NO_VALUE, Class_ID(0x57A52B8C, 0x30935AFC), "",
     "TavoMotionClipMaster", false, Module::Plugin, CreateHostMixers},
    {text::MixedGroup, "", TARGET, Class_ID(0x71313526, 0x28696F6A), "", "ClipAssociation", false,
     Module::Plugin, Create<ClipAssociation>},
    {text::SlavePoint4, "", SUPER_CLASS_POINT4, Class_ID(0x531E2DDA, 0x67926815), "", "SlavePoint4", false,
     Module::Plugin, CreateSlave<SUPER_CLASS_POINT4>},
    {text::SlaveMatrix3, "", MATRIX3, Class_ID(0x20FA45E0, 0x58EF2CED), "", "SlaveMatrix3", false,
     Module::Plugin, CreateSlave<MATRIX3>},
    {text::MixerReservoir, "", SUPER_CLASS_FLOAT, TV_RESERVOIR_CLASS_ID, "", "Reservoir", false,
     Module::Resources, Create<TvReservoir>},
    {text::SharedMotionFlows, "", SUPER_CLASS_FLOAT, GLOB_MAIN2_CLASS_ID, "", "SharedMoflowList", false,
     Module::Resources, CreateSharedFlows},
};
// The master has no row, hence the 1: Count is 21, so there must be 20 rows. This catches a row
// that is missing or too many, but not two that are swapped.
static_assert(std::size(ROWS) + 1 == static_cast<size_t>(PluginClass::Count));

// Answers from a row that it refers to but doesn't own, which works because the rows are constants
// that live as long as the program.
class RowClassDesc : public ClassDesc2 {
  public:
    explicit RowClassDesc(const ClassRow& row) : row_(row) {}

    int Public() override { return row_.isPublic; }
    ReferenceTarget* Create(int loading) override { return row_.create(loading); }
    const char* ClassName() override {
        if (!row_.nameText) return row_.name;
        // The text is loaded when it is first asked for and then kept in the object, because the
        // caller gets a bare pointer that must stay valid after the call. Returning the pointer of
        // a temporary would leave it dangling.
        if (name_.empty()) name_ = LoadResourceCStr(row_.nameText).Data();
        return name_.c_str();
    }
    unsigned SuperClassID() override { return row_.superClass; }
    Class_ID ClassID() override { return row_.id; }
    const char* Category() override { return row_.category; }
    const char* InternalName() override { return row_.internalName; }
    HMODULE HInstance() override {
        return row_.module == Module::Plugin      ? pluginLibrary
               : row_.module == Module::Resources ? resourceLibrary
                                                  : nullptr;
    }

  private:
    const ClassRow& row_;
    std::string name_;
};

}  // namespace

ClassDesc2* ClassDescriptor(PluginClass which) {
    // A deque constructs its elements in place and this one never grows afterwards, so the
    // addresses that are handed out remain valid until the program ends.
    static std::deque<RowClassDesc> descriptors(std::begin(ROWS), std::end(ROWS));
    static KavMasterClassDesc master;
    if (which == PluginClass::Master) return &master;
    // The master's value 0 is dealt with above, so value 1 belongs to row 0: SlaveControl (1)
    // gives index 0 and GlobMain2 (20) gives 19. Count gives 20, which is past the end and returns
    // null. A negative value wraps to a huge index and returns null too.
    const size_t i = static_cast<size_t>(which) - 1;
    return i < descriptors.size() ? &descriptors[i] : nullptr;
}

}  // namespace kavel
