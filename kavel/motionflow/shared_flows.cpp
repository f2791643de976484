/*
 * Keeps the shared flows of a scene in a parameter block, with one of them marked as edited, and
 * brings over lists from the older kind of holder. SharedFlowList is a view of such a block and
 * owns nothing, so copies of it work on the same flows. Listing and unlisting go through SetListed
 * or Insert, which put a ListedRest record before they change the block. An old holder notes
 * itself when it is constructed and asks for a callback when it loads; ConvertOldSharedMoFlowList
 * then moves its flows, while FinishMergedSharedFlows discards one that is still noted after a
 * merge.
 */
#include "kavel/motionflow/shared_flows.h"

#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/undo/listed_rest.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/scene/param_block.h"
#include "platform/host/track_view/track_tree.h"

namespace kavel {
namespace {

constexpr Class_ID kOldNode(0x9155, 0);  // of the track view

enum Parameter { kFlows, kEdited };

// Both kinds of holders get the same parameters under the same ids, so one SharedFlowList works
// with either block.
ParamBlockDesc2 Describe(PluginClass holder) {
    return {0,
            "SharedMoflowParams",
            0,
            ClassDescriptor(holder),
            ParamBlockDesc2::AUTO_CONSTRUCT,
            0,
            {
                {.id = kFlows,
                 .name = "SharedMoFlows",
                 .type = ParamType::TargetTable,
                 .flags = ParamDef::VARIABLE_SIZE,
                 .textId = text::MotionParameters},
                {.id = kEdited,
                 .name = "EditedSharedMoFlow",
                 .type = ParamType::Target,
                 .textId = text::MotionParameters},
            }};
}

// No other code names these two objects. They tie the parameters to the class descriptors, from
// which the holders' constructor makes its block.
ParamBlockDesc2 description = Describe(PluginClass::GlobMain2);
ParamBlockDesc2 oldDescription = Describe(PluginClass::GlobMain);

// Only the type of the pointer counts. A holder based on Control fits both overloads, and this one
// is the closer match.
constexpr PluginClass ClassOf(const Control*) {
    return PluginClass::GlobMain2;
}
constexpr PluginClass ClassOf(const ReferenceTarget*) {
    return PluginClass::GlobMain;
}

// The old holder of the scene that was loaded last; null once it is converted.
WeakReference& OldHolder() {
    static WeakReference holder;
    return holder;
}

GlobMain* FindOldHolder() {
    // The cast holds because only the constructor of GlobMain stores an object there.
    return static_cast<GlobMain*>(OldHolder().Get());
}

class GlobMainPostLoad : public PostLoadCallback {
  public:
    void proc(ILoad*) override { ConvertOldSharedMoFlowList(); }
};

// Gives ListedRest the block and a way to list or unlist a flow. SetListed does nothing when the
// flow is already in the wanted state.
const ListedRest::List list = {[] { return GetSharedFlows().Block(); },
                               [](ReferenceTarget& flow, bool isListed) {
                                   GetSharedFlows().SetListed(static_cast<GlobalMoFlow&>(flow), isListed);
                               }};

}  // namespace

// ---- The list

int SharedFlowList::Count() const {
    return parameters ? parameters->Count(kFlows) : 0;
}

GlobalMoFlow* SharedFlowList::Get(int index) const {
    // Null for an empty slot as well as for a missing block, so callers have to test the result
    // even below Count().
    return parameters ? dynamic_cast<GlobalMoFlow*>(parameters->Target(kFlows, index)) : nullptr;
}

int SharedFlowList::IndexOf(const GlobalMoFlow* flow) const {
    // A null flow matches nothing; otherwise it would be found at an empty slot.
    for (int i = 0; i < Count(); ++i)
        if (flow && Get(i) == flow) return i;
    return -1;
}

void SharedFlowList::Insert(GlobalMoFlow& flow) {
    // Goes behind names that are less or equal: a second "B" in A, B, C gets place 2. An empty
    // slot ends the search.
    int place = 0;
    while (place < Count() && Get(place) && Get(place)->GetName() <= flow.GetName()) ++place;
    ReferenceTarget* target = &flow;
    if (!parameters) return;
    ListedRest::Put(list, flow, true);
    parameters->Insert(kFlows, place, 1, &target);
}

void SharedFlowList::Remove(GlobalMoFlow& flow) {
    // Leaving the participants and the list are one undo step.
    theHold.Begin();
    flow.RemoveParticipants(flow.Participants());
    SetListed(flow, false);
    AcceptUndo(text::Delete);
}

void SharedFlowList::SetListed(GlobalMoFlow& flow, bool isListed) {
    const int index = IndexOf(&flow);
    // Past this line an unlisting has a valid index, which also means that there is a block to
    // remove from.
    if (isListed == (index >= 0)) return;
    if (isListed) return Insert(flow);
    const bool isEdited = GetEdited() == &flow;
    ListedRest::Put(list, flow, false);
    parameters->Remove(kFlows, index, 1);
    // When the edited flow goes, the first one left takes its place, or null if the list is empty.
    if (isEdited) SetEdited(Get(0));
}

void SharedFlowList::RemoveAll() {
    // The removals below are not to be undone, so earlier undo steps are dropped and recording is
    // suspended. Each removal brings the next flow to place 0, until Get(0) yields null.
    theHold.ClearUndo();
    const SuspendedHold noEdit;
    while (GlobalMoFlow* flow = Get(0)) Remove(*flow);
}

void SharedFlowList::TakeAll(SharedFlowList other) {
    if (!parameters || !other.parameters) return;
    const SuspendedHold noEdit;
    for (int i = 0; i < other.Count(); ++i) {
        ReferenceTarget* flow = other.Get(i);
        // The flows are appended here before the other block lets go of them, so they are
        // referenced throughout.
        parameters->Append(kFlows, 1, &flow);
    }
    other.SetEdited(nullptr);
    other.parameters->Clear(kFlows);
    SetEdited(Get(0));
}

void SharedFlowList::Join(SharedFlowList former) {
    if (!parameters || former.Count() == 0) return;
    const SuspendedHold noEdit;
    for (int i = 0; i < former.Count(); ++i)
        if (GlobalMoFlow* flow = former.Get(i)) Insert(*flow);
    // If the former list had no edited flow, the present choice stays.
    if (GlobalMoFlow* edited = former.GetEdited()) parameters->Set(kEdited, edited);
}

GlobalMoFlow* SharedFlowList::GetEdited() const {
    return parameters ? dynamic_cast<GlobalMoFlow*>(parameters->Target(kEdited)) : nullptr;
}

// Null is allowed and leaves no flow edited. A flow that becomes the edited one has its figures
// checked at once.
void SharedFlowList::SetEdited(GlobalMoFlow* flow) {
    if (!parameters) return;
    parameters->Set(kEdited, flow);
    if (flow) flow->CheckFigures(true);
}

SharedFlowList GetSharedFlows() {
    auto* holder = dynamic_cast<GlobMain2*>(FindGlobalHolder(GLOB_MAIN2_CLASS_ID));
    return holder ? holder->Flows() : SharedFlowList();
}

// ---- Holders

template <class Base>
SharedFlowHolder<Base>::SharedFlowHolder() {
    ClassDescriptor(ClassOf(this))->MakeAutoParamBlocks(this);
}

template <class Base>
void SharedFlowHolder<Base>::GetClassName(CStr& name) {
    name = LoadResourceCStr(text::SharedMotionFlows);
}

// The list of a scene that is merged comes in place of the present one.
template <class Base>
void SharedFlowHolder<Base>::SetReference(int i, ReferenceTarget* target) {
    // Noted before the base class puts the new block in place. While the holder is constructed
    // there is no former block, so nothing is joined.
    IParamBlock2* const former = parameters;
    ParameterHolder<Base>::SetReference(i, target);
    if (former && former != parameters) Flows().Join(SharedFlowList(former));
}

// Flows that are gone leave the list.
template <class Base>
int SharedFlowHolder<Base>::NotifyRefChanged(Interval, ReferenceTarget* target, unsigned, int message) {
    if (message != MESSAGE_CHANGED || !parameters) return REFERENCE_SUCCEEDED;
    // Runs backwards, so a removal does not shift slots that are still to be looked at. While undo
    // records run, empty slots are left as they are.
    if (target == parameters && parameters->LastChanged() == kFlows && !theHold.RunningRecords())
        for (int i = parameters->Count(kFlows) - 1; i >= 0; --i)
            if (!parameters->Target(kFlows, i)) parameters->Remove(kFlows, i, 1);
    ClassDescriptor(ClassOf(this))->InvalidateUI(parameters->Description());
    return REFERENCE_SUCCEEDED;
}

template <class Base>
ReferenceTarget* SharedFlowHolder<Base>::Clone(RemapDir& remap) {
    auto* copy = static_cast<Base*>(ClassDescriptor(ClassOf(this))->Create());
    // The new holder already has a block of its own from its constructor. It gives way to the
    // clone, and as it lists no flows, SetReference has nothing to join.
    copy->ReplaceReference(0, remap.CloneRef(parameters));
    this->BaseClone(this, copy, remap);
    return copy;
}

// The members are defined in this file only, so both kinds have to be instantiated here for others
// to link.
template class SharedFlowHolder<Control>;
template class SharedFlowHolder<ReferenceTarget>;

GlobMain::GlobMain() {
    OldHolder() = WeakReference(this);
}

IOResult GlobMain::Load(ILoad* load) {
    load->AddPostLoad(new GlobMainPostLoad);
    return IO_OK;
}

// ---- Scenes

void RemoveAllSharedMoFlows() {
    GetSharedFlows().RemoveAll();
}

// Answers 1 whenever an old holder is noted, even if its list is left where it is, and 0 once it
// is converted.
int ConvertOldSharedMoFlowList() {
    GlobMain* old = FindOldHolder();
    if (!old) return 0;
    ITrackViewNode* root = GetCOREInterface()->TrackViewRoot();
    // The old holder stays noted in this case, so that FinishMergedSharedFlows can find it.
    if (!root->FindNode(kOldNode)) return 1;  // merged into another scene
    // The new holder has to exist before the flows move, or GetSharedFlows would give a list
    // without a block.
    EnsureTrackViewGlobalNodes();
    GetSharedFlows().TakeAll(old->Flows());
    OldHolder() = WeakReference();
    root->RemoveNode(kOldNode);
    return 1;
}

void RepairSharedMoFlowsAfterLoad(KavMaster& master) {
    EnsureTrackViewGlobalNodes();
    const SharedFlowList flows = GetSharedFlows();
    // Each flow is offered the rig; AttachAfterLoad passes over those that it does not take part
    // in.
    for (int i = 0; i < flows.Count(); ++i)
        if (GlobalMoFlow* flow = flows.Get(i)) flow->AttachAfterLoad(master);
}

// A scene has one list. That of a former version which was merged goes, and its flows with it.
void FinishMergedSharedFlows() {
    GlobMain* old = FindOldHolder();
    if (!old) return;
    old->Flows().RemoveAll();
    // Forgotten before it is deleted, so a later call finds nothing to do.
    OldHolder() = WeakReference();
    old->DeleteTarget();
}

void CheckSharedFigure(KavMaster& master) {
    if (GlobalMoFlow* shared = master.sources.moflow->sharedFlow) {
        shared->CheckFigures(true);
        master.sources.moflow->ComputeAnimation(0, 0);
    }
}

}  // namespace kavel
