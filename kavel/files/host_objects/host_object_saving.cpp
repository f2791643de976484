// Writing host objects behind a rig's motion. The file holds them as a scene of their own: without the rig
// that they hang from, where they are when the motion begins, and of a stretch of the motion only that
// stretch.
#include <algorithm>
#include <unordered_set>

#include "kavel/engine/keys/io_processor.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/host_objects/host_object_block.h"
#include "kavel/files/host_objects/host_object_elements.h"
#include "kavel/files/host_objects/host_object_samples.h"
#include "kavel/files/host_objects/host_object_scene.h"
#include "kavel/files/load_reports.h"
#include "kavel/files/resources.h"
#include "kavel/files/temporary_file.h"
#include "kavel/hostmixer/host_mixers.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/controllers/control.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/scene_saver.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/object.h"
#include "platform/host/track_view/track_view.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// Whatever is done to the scene while this lives is taken back.
class ChangedScene {
  public:
    explicit ChangedScene(IKObjects& ik) : ik(ik), former(ik) { theHold.Begin(); }
    ~ChangedScene() {
        theHold.Cancel();
        // Nothing that limbs follow has moved in the end.
        std::copy(std::begin(former.ikObjectValidity), std::end(former.ikObjectValidity),
                  ik.ikObjectValidity);
        std::copy(std::begin(former.limbMoved), std::end(former.limbMoved), ik.limbMoved);
    }
    ChangedScene(const ChangedScene&) = delete;
    ChangedScene& operator=(const ChangedScene&) = delete;

  private:
    IKObjects& ik;
    const IKObjects former;
};

// The segment's keys move to time 0, with one at each of its ends; the others go.
void CropTrack(Control& track, const Interval& segment) {
    constexpr unsigned ENDS = TIME_WITH_START | TIME_WITH_END;
    if (!track.TimeOpsSupported() || track.NumKeys() < 1 || !track.TrackCopyable(segment, ENDS)) return;
    for (int end : {segment.Start(), segment.End()}) track.AddNewKey(end, ADD_INTERPOLATED);
    TrackClipObject* clip = track.CopyTrackRange(segment, ENDS);
    if (!clip) return;
    track.DeleteKeys(KEYS_ALL);
    track.PasteTrackRange(clip, Interval(0, segment.End() - segment.Start()), ENDS);
    clip->DeleteThis();
}

// Leaves the scene changed.
bool WriteObjects(const HostObjectAnims& table, const Matrix3& placement) {
    std::unordered_set<INode*> nodes;
    for (const HostObjectAnims::Object& object : table.objects)
        if (object.node) nodes.insert(object.node);
    const int start = GetWrittenStart(table);
    std::vector<INode*> ordered = SceneTree::Nodes();  // parents first
    std::erase_if(ordered, [&nodes](INode* node) { return !nodes.contains(node); });
    for (INode* node : ordered)
        if (!nodes.contains(node->Parent())) node->Detach(start, true);
    if (!table.isPlaced) MoveToFile(ordered, placement);
    for (const SubAnimRecord& track : table.subAnims) {
        INode* carrier = MakeSubAnimCarrier(table, track);
        if (!carrier) continue;
        WriteCarrierElement(carrier->Name(), track);
        ordered.push_back(carrier);
    }
    if (table.isSegment) {
        const Interval segment(table.segmentStart, table.segmentEnd);
        ForEachTrack(ordered, [&segment](Control& track) { CropTrack(track, segment); });
    }

    const TemporaryFile file("objects.scene");
    std::string error;
    if (!SaveSceneFile(file.Path(), ordered, false, error)) return false;
    WriteSceneElement(table.figureHeight, file.Path());
    return FileStream.GetError() != IOProcessor::Failed;
}

}  // namespace

void WriteHostObjectBlockAsRead(const HostObjectAnims& table) {
    for (const HostObjectAnims::Object& object : table.objects)
        WriteHostObjectElement(object.record.name, object.record);
    for (const SubAnimRecord& track : table.subAnims) WriteCarrierElement(track.name, track);
    if (table.sceneFile) WriteSceneElement(table.figureHeight, table.sceneFile->Path());
}

void WriteHostObjectBlock(HostObjectAnims& table) {
    if (table.objects.empty() && table.subAnims.empty()) return;
    const Matrix3 placement = GetRigPlacement(*table.master, GetWrittenStart(table));
    const ChangedScene changed(table.master->ik);
    const bool canChange = theHold.Holding();
    std::vector<INode*> nodes;
    for (const HostObjectAnims::Object& object : table.objects) nodes.push_back(object.node);
    if (canChange) BakeMixedTracks(nodes);  // the file has no mixers
    for (HostObjectAnims::Object& object : table.objects) {
        if (!object.node) continue;
        CaptureTransforms(table, object);
        WriteHostObjectElement(object.node->Name(), object.record);
    }
    if (!canChange || !WriteObjects(table, placement)) {
        TellOfFile(LoadResourceCStr(text::ObjectsNotSaved).Data());
        FileStream.SetFailed();
    }
}

}  // namespace kavel
