/*
 * Stands in a mixed track in place of its controller. The slave keeps a copy of the replaced
 * controller as its reference, and a second one, the value controller, to hold the mixed value at
 * time 0. A read takes the first source that is there: a lent proxy, the mixed value while the
 * master is shown, or the replaced controller. The value controller is built from the replaced
 * one, so that has to be in place first. The master pointer is set from outside, and may be null.
 */
#include "kavel/hostmixer/slave_controllers.h"

#include <algorithm>
#include <iterator>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/hostmixer/master_clip.h"
#include "kavel/hostmixer/track_controllers.h"
#include "kavel/mixer/mixer.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/controllers/list_controller.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/anim_files.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// These numbers are stored in scenes. With another number, Load passes over the field in scenes
// that were saved before.
enum Chunk : uint16_t {
    kFilterIndexChunk = 0x1030,
    kSnapshotTimeChunk = 0x1050,
    kFlagsChunk = 0x1060,
    kNameChunk = 0x1070
};

// A row without a factory is still found by FindSlaveKind, but InstallSlaves makes no slave for
// it.
constexpr SlaveKind kKinds[] = {
    {SUPER_CLASS_FLOAT, Class_ID(0x0ED63317, 0x1A55054B), text::SlaveFloat, CreateInterpFloat},
    {SUPER_CLASS_POSITION, Class_ID(0x77D776AE, 0x26E16054), text::SlavePosition, CreateInterpPosition},
    {SUPER_CLASS_ROTATION, Class_ID(0x611B5AD7, 0x07485235), text::SlaveRotation, CreateInterpRotation},
    {SUPER_CLASS_SCALE, Class_ID(0x5F712FD0, 0x376A57A8), text::SlaveScale, CreateInterpScale},
    {SUPER_CLASS_POINT3, Class_ID(0x68233163, 0x3E7802EE), text::SlavePoint3, CreateInterpPoint3},
    {SUPER_CLASS_POINT4, Class_ID(0x531E2DDA, 0x67926815), text::SlavePoint4, nullptr},
    {SUPER_CLASS_TRANSFORM, Class_ID(0x20FA45E0, 0x58EF2CED), text::SlaveMatrix3, nullptr},
};

}  // namespace

const SlaveKind* FindSlaveKind(unsigned superClass) {
    const auto* kind = std::find_if(std::begin(kKinds), std::end(kKinds),
                                    [&](const SlaveKind& k) { return k.superClass == superClass; });
    return kind == std::end(kKinds) ? nullptr : kind;
}

std::unique_ptr<Control> CloneController(Control& control) {
    DefaultRemapDir remap;
    return std::unique_ptr<Control>(static_cast<Control*>(control.Clone(remap)));
}

DrivenNode& DrivenNode::operator=(INode* to) {
    node = to ? WeakReference(to) : WeakReference();
    return *this;
}

DrivenNode::operator INode*() const {
    return static_cast<INode*>(node.Get());
}

// ---- The slave

SlaveControl::SlaveControl(const SlaveKind& kind, Control& replaced)
    : kind(kind), snapshotTime(GetCOREInterface()->GetAnimStart()) {
    // The copy goes into the reference slot, where SetReference keeps it as a plain pointer, hence
    // release(). MakeValueController returns at once without it, so it comes second.
    const SuspendedHold noUndo;
    ReplaceReference(1, CloneController(replaced).release());
    MakeValueController();
}

SlaveControl::~SlaveControl() {
    // Has to happen in this destructor: in that of a base class, virtual calls no longer reach
    // SetReference and GetReference of the slave.
    DeleteAllRefsFromMe();
}

void SlaveControl::MakeValueController() {
    if (!replacedController) return;
    const SuspendedHold noUndo;
    // With animating off and the keys deleted, the write at time 0 sets one constant value and
    // makes no key.
    const AnimateScope noKeys(false);
    // A list is not copied, since the mix needs one plain value to write to. The kind's factory
    // makes a new controller instead, as it does when the copy fails.
    const bool isList = replacedController->GetInterface(IListControl::INTERFACE_ID) != nullptr;
    valueController = isList ? nullptr : CloneController(*replacedController);
    if (!valueController && kind.makeValueController) valueController.reset(kind.makeValueController());
    if (!valueController) return;
    valueController->DeleteKeys(KEYS_ALL);
    restValue = ReadController(*replacedController, snapshotTime);
    WriteController(*valueController, 0, restValue);
}

// Slot 0 stays empty whatever comes. A target that is no controller leaves null in slot 1.
void SlaveControl::SetReference(int i, ReferenceTarget* target) {
    if (i == 1) replacedController = dynamic_cast<Control*>(target);
}

bool SlaveControl::HoldsAngle() const {
    return slaveFlags & (TRACK_ROTATION_X | TRACK_ROTATION_Y | TRACK_ROTATION_Z);
}

int SlaveControl::PresentFilterIndex() const {
    // Only the extra parts are looked up again, through the rig of the node. Without a rig, or
    // when the node has no part there now, the stored number stands.
    KavMaster* const rig = IsXtraId(filterIndex) ? GetNodeMaster(node) : nullptr;
    int part = filterIndex, link = 0;
    return rig && GetNodePartLink(*rig, node, part, link) ? part : filterIndex;
}

int SlaveControl::TrackInClip(int clip) const {
    // The two lists run in parallel. With clipIndices {4, 7} and trackIndices {2, 0}, clip 7 is
    // found at place 1 and gives track 0, while clip 5 gives -1.
    const auto place = std::find(clipIndices.begin(), clipIndices.end(), clip);
    return place == clipIndices.end() ? -1 : trackIndices[place - clipIndices.begin()];
}

void SlaveControl::AddClipTrack(int clip, int track) {
    clipIndices.push_back(clip);
    trackIndices.push_back(track);
}

void SlaveControl::RemoveClipTracks(int clip) {
    // From the end, so that an erase moves only entries that were looked at already. Both lists
    // lose the same place, or later tracks would belong to the wrong clips.
    for (int i = int(clipIndices.size()) - 1; i >= 0; --i) {
        if (clipIndices[i] != clip) continue;
        clipIndices.erase(clipIndices.begin() + i);
        trackIndices.erase(trackIndices.begin() + i);
    }
}

// ---- Value

void SlaveControl::GetValue(int t, void* value, Interval& valid, int method) {
    // The proxy's own validity stands, as this returns before SetInstant.
    if (proxy) return proxy->GetValue(t, value, valid, method);
    if (valueController && master && master->IsShown()) {
        // A slave that no clip moves needs no evaluation: its value controller already has a
        // value, at first the rest value.
        if (!clipIndices.empty()) master->EvaluateFor(*this, t);
        valueController->GetValue(0, value, valid, method);
    } else if (replacedController) {
        replacedController->GetValue(snapshotTime == kEachTime ? t : snapshotTime, value, valid, method);
    }
    // The source was read at time 0 or at the snapshot time, so its validity says nothing about t.
    // Without this the host could keep the value of one frame for others.
    valid.SetInstant(t);
}

void SlaveControl::SetValue(int t, void* value, int commit, int method) {
    // The first value makes the proxy. When none is lent, there is nothing to write to and the
    // value is dropped.
    Control* const lent = GetProxyControl();
    if (!lent) return;
    const SuspendedHold noUndo;
    lent->SetValue(t, value, commit, method);
}

int SlaveControl::NumKeys() {
    if (lendsProxy) return proxy ? proxy->NumKeys() : 0;
    return showReplaced ? 0 : -1;
}

Interval SlaveControl::GetTimeRange(unsigned) {
    return GetCOREInterface()->GetAnimRange();
}

void SlaveControl::GetClassName(CStr& className) {
    if ((lendsProxy || showReplaced) && replacedController)
        return replacedController->GetClassName(className);
    className = LoadResourceCStr(kind.nameText);
}

void* SlaveControl::GetInterface(unsigned long id) {
    // The casts matter: the pointer travels as void*, and with several base classes each part of
    // the slave may lie at another address.
    if (id == INTERFACE_MIX_SLAVE) return static_cast<IMixSlave*>(this);
    if (id == INTERFACE_UNREPLACEABLE) return static_cast<IUnReplaceableControl*>(this);
    return Control::GetInterface(id);
}

// ---- Proxy

void SlaveControl::LendProxy() {
    lendsProxy = true;
}

std::unique_ptr<Control> SlaveControl::TakeProxy() {
    // Cleared first, so that GetProxyControl makes no new proxy. The move leaves proxy null, and
    // reads go back to the mix.
    lendsProxy = false;
    return std::move(proxy);
}

Control* SlaveControl::GetProxyControl() {
    if (lendsProxy && !proxy && replacedController) {
        const SuspendedHold noUndo;
        proxy = CloneController(*replacedController);
        if (proxy) proxy->DeleteKeys(KEYS_ALL);
    }
    return proxy.get();
}

// ---- Copies

Control* SlaveControl::BakeReplacement() {
    // BakeSlaves takes lists, so one slave and one target are passed at the same place. Without a
    // shown master or a value controller, the result is a copy of the replaced controller, and
    // null only when that cannot be had either.
    std::vector<std::unique_ptr<Control>> targets(1);
    if (master && valueController && master->IsShown()) targets[0] = CloneController(*valueController);
    if (targets[0]) master->BakeSlaves({this}, targets);
    if (!targets[0] && replacedController) targets[0] = CloneController(*replacedController);
    return targets[0].release();
}

ReferenceTarget* SlaveControl::Clone(RemapDir& remap) {
    // The copy of a rig plays no mix.
    const auto* const mixer = master ? dynamic_cast<const Mixer*>(master->mixer) : nullptr;
    // When the rig is copied in the same operation, the remap knows its clone, and the copied
    // track gets the replaced controller with its keys. Otherwise the mix is baked.
    const bool goesWithRig = mixer && replacedController && remap.FindClone(mixer->master);
    Control* copy = goesWithRig ? CloneController(*replacedController).release() : BakeReplacement();
    if (!copy) return nullptr;
    copy->CloneControl(this, copy);
    BaseClone(this, copy, remap);
    return copy;
}

bool SlaveControl::PutBackController(Animatable& parent, int subNum, Control* given) {
    if (!master || parent.SubAnim(subNum) != this) return false;
    ReplaceInTrack(parent, subNum, *this, given ? given : replacedController);
    return true;
}

// ---- In the scene

IOResult SlaveControl::Save(ISave* save) {
    // The value controller and the rest value are not written: RemapAfterLoad has them made again
    // from the replaced controller.
    for (const auto& [chunk, value] :
         {std::pair(kFilterIndexChunk, filterIndex), std::pair(kSnapshotTimeChunk, snapshotTime),
          std::pair(kFlagsChunk, slaveFlags)}) {
        save->StartChunk(chunk);
        save->Write<int32_t>(value);
        save->FinishChunk();
    }
    save->StartChunk(kNameChunk);
    save->WriteWideText(name.c_str());
    save->FinishChunk();
    return IO_OK;
}

IOResult SlaveControl::Load(ILoad* load) {
    // The order of the chunks doesn't matter. An unknown one is left unread, and a missing one
    // keeps the default, such as -1 for filterIndex.
    while (load->NextChunk() == IO_OK) {
        switch (load->ChunkId()) {
            case kFilterIndexChunk: load->Read(filterIndex); break;
            case kSnapshotTimeChunk: load->Read(snapshotTime); break;
            case kFlagsChunk: load->Read(slaveFlags); break;
            case kNameChunk: load->ReadWideText(name); break;
        }
        load->LeaveChunk();
    }
    return IO_OK;
}

}  // namespace kavel
