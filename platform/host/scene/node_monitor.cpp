/*
 * Tells its dependents by message when a watched node is set or deleted; a nested watcher follows
 * the node and calls back. After loading, the node is known only by a pointer that the loader
 * patches, until ReportAfterLoad turns it into a real watch, so that call has to come once all
 * objects are in.
 */
#include "platform/host/scene/node_monitor.h"

#include "platform/host/core/class_desc.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/node.h"

namespace {

constexpr uint16_t NODE_CHUNK = 1;

HostClassDesc nodeMonitorClass("NodeMonitor", SUPER_CLASS_REFERENCE_TARGET, NodeMonitor::CLASS_ID,
                               []() -> ReferenceTarget* { return new NodeMonitor; });

}  // namespace

NodeMonitor::~NodeMonitor() {
    DeleteAllRefsFromMe();
}

void NodeMonitor::Watch(INode* node) {
    watcher_.Watch(node);
}

INode* NodeMonitor::Watched() {
    // Until the report the watcher has no node yet, so the patched pointer answers.
    return loaded_ ? loaded_ : static_cast<INode*>(watcher_.Watched());
}

void* NodeMonitor::GetInterface(Interface_ID id) {
    return id == INTERFACE_ID ? this : nullptr;
}

void NodeMonitor::Watcher::TargetSet() {
    // Not reset on deletion, so LastWatched can still be compared.
    owner_->last_ = static_cast<INode*>(Watched());
    owner_->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_MONITOR_NODE_SET);
}

void NodeMonitor::Watcher::TargetDeleted() {
    owner_->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_MONITOR_NODE_DELETED);
}

IOResult NodeMonitor::Save(ISave* save) {
    save->StartChunk(NODE_CHUNK);
    save->Write<int32_t>(save->IdOf(Watched()));
    save->FinishChunk();
    return IO_OK;
}

IOResult NodeMonitor::Load(ILoad* load) {
    IOResult result;
    while ((result = load->NextChunk()) == IO_OK) {
        int32_t id = -1;
        if (load->ChunkId() == NODE_CHUNK && load->Read(id) == IO_OK && id != -1)
            load->PatchNode(id, &loaded_);
        load->LeaveChunk();
    }
    return result == IO_END ? IO_OK : result;
}

void NodeMonitor::ReportAfterLoad() {
    INode* node = loaded_;
    loaded_ = nullptr;
    if (!node) return;
    // Keeps the watch that loading sets up out of the undo records.
    theHold.Suspend();
    Watch(node);
    theHold.Resume();
}
