// What a clip's motion file holds besides the motion: extra tracks of the rig's nodes. They become a clip of
// a master of the rig's own, whose slaves stand in the nodes' lists of extra tracks.
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/xtra_order.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/host_objects/host_object_roles.h"
#include "kavel/files/host_objects/host_object_scene.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/hostmixer/master_clip.h"
#include "kavel/hostmixer/value_blending.h"
#include "kavel/mixer/clip_extra_tracks.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/controllers/list_controller.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// The three extra tracks of a node, and how a file's helper node carries them.
struct Channel {
    // Tested against a record's channel. MakeUnkeyableTracks writes the same values into the
    // records it makes, 2 for scale and 4 for position, so the two must stay in step.
    int bit;
    Control* KavelSubAnims::*track;
    Control* (Control::*part)();
    Control* (*make)();
};
// The bits may be combined: a record whose channel is 6 gives a scale track (2) and a position
// track (4), but no rotation (1).
constexpr Channel kChannels[] = {
    {2, &KavelSubAnims::scaleTrack, &Control::ScalePart, CreateInterpScale},
    {1, &KavelSubAnims::rotationTrack, &Control::RotationPart, CreateInterpRotation},
    {4, &KavelSubAnims::positionTrack, &Control::PositionPart, CreateInterpPosition},
};

// The list's entry that plays clips. One that came with the scene has lost its master.
SlaveControl* TakeSlave(MasterTavoClip& master, Control& list, const Channel& channel, int part,
                        INode* node) {
    auto* const entries = static_cast<IListControl*>(list.GetInterface(IListControl::INTERFACE_ID));
    if (!entries) return nullptr;
    // Serves twice: its value at time 0 becomes the rest value of a slave that is taken over, and
    // where the list has no slave yet, it is itself put into the list. Otherwise it is deleted on
    // return.
    std::unique_ptr<Control> still(channel.make());  // adds nothing
    for (int i = 0; i < entries->Count(); ++i) {
        auto* const slave = dynamic_cast<SlaveControl*>(list.SubAnim(i));
        if (!slave) continue;
        // A slave without a master is taken over instead of adding a second one to the list. Its
        // value controller is made if missing, and rest value and node are set before the master
        // gets to know it.
        if (!slave->master) {
            if (!slave->valueController) slave->MakeValueController();
            slave->restValue = ReadController(*still, 0);
            slave->node = node;
            master.AddSlaves({{slave, &list, i}});
        }
        // The first slave in the list decides. If it belongs to another master, the result is null
        // and the track is left out.
        return slave->master == &master ? slave : nullptr;
    }
    // Counted before the assignment, which goes to the list's last sub, so this is the index where
    // the new entry will stand.
    const int place = entries->Count();
    if (!list.AssignController(still.get(), list.NumSubs() - 1)) return nullptr;
    // The list holds the controller by now, so release() must give it up, or the unique_ptr would
    // delete it as well.
    master.InstallSlaves({{still.release(), &list, place, "", 0, part, node}});
    auto* const slave = dynamic_cast<SlaveControl*>(list.SubAnim(place));
    if (slave) slave->snapshotTime = SlaveControl::kEachTime;  // the rig's own motion has values of its own
    return slave;
}

// Helper nodes may share a name: each stands for one track, in their order.
void AttachSubAnimClip(KavMaster& rig, std::vector<INode*> merged, const HostObjectAnims& table,
                       RsvrClip& source) {
    // The merged nodes come by value because the loop below uses them up, while the caller still
    // needs its own list to delete them.
    MasterTavoClip& master = rig.sources.mixer->SubAnimClipMaster();
    std::vector<TrackKey> tracks;
    for (const SubAnimRecord& record : table.subAnims) {
        INode* const carrier = FindNodeByName(merged, record.name);
        // Taken out at once, so the next record of the same name finds the next node: two records
        // "a" and two nodes "a" pair up first with first, second with second. This comes before
        // the checks, so that a skipped record uses up its node too and the pairs after it don't
        // shift.
        std::erase(merged, carrier);
        const KavSlaveControl* const control = GetTrackControl(rig, record.part, record.link);
        if (!carrier || !carrier->Controller() || !control || !control->subAnims ||
            record.part == part::Vertical)
            continue;
        INode* const node = rig.GetNode(record.part, record.link);
        for (const Channel& channel : kChannels) {
            Control* const list = control->subAnims->*channel.track;
            Control* const loaded =
                record.channel & channel.bit ? (carrier->Controller()->*channel.part)() : nullptr;
            // A slave is sought just when the file has the track and the node has a list for it;
            // otherwise the list would get an entry with nothing to play.
            SlaveControl* const slave =
                loaded && list ? TakeSlave(master, *list, channel, record.part, node) : nullptr;
            if (slave) tracks.push_back({loaded, slave, 0, record.name, 0, record.part, node});
        }
    }
    // A negative index means that no clip was made; hostClip then stays as it was.
    const int clip = master.AddClip(tracks, source.name);
    if (clip >= 0) source.hostClip = std::make_shared<HostClip>(master, clip);
    ForgetPose(rig);  // it may have been asked meanwhile
}

// Undo of the clip leaves the tracks, which are still then.
void MergeHostObjectsFromMotionFile(MixerMain& editor, KavMaster& rig, RsvrClip& source) {
    std::string path;
    if (!source.file.FullPath(path)) return;
    HostObjectAnims table(&rig);
    table.loadHostObjects = 0;
    // The file is read into a motion of its own, so that source.motion isn't touched. What is used
    // afterwards is the table.
    const OwnedMotion motion(new SkeletonRecord(true, false));
    if (!ReadMotionFile(*motion, path.c_str(), &table, nullptr) || table.subAnims.empty()) return;
    const std::vector<int> order = OrderXtrasLike(*rig.sources.mixer->Figure(), GetFileFigureRecord());
    // Extra parts are numbered by the file's figure, whose order may differ from the rig's. They
    // must be renumbered before AttachSubAnimClip looks up the rig's controls by part.
    for (SubAnimRecord& track : table.subAnims)
        if (IsXtraId(track.part))
            track.part = XtraIndexToId(FindXtraInOrder(order, XtraIdToIndex(track.part)));
    // Both scopes last to the end of the function, so they cover the merging, the attaching and
    // the deletion of the helper nodes.
    const SuspendedHold noUndo;
    const AnimateScope noKeys(false);
    const std::vector<INode*> merged = MergeObjects(table);
    AttachSubAnimClip(rig, merged, table, source);
    for (INode* node : merged) node->Delete(GetCOREInterface()->GetTime(), true);
}

}  // namespace

// Needs a clip with a source. A clip without a host clip, or whose master or tracks are gone, has
// no extra tracks, and action is not called.
void ForEachExtraTrack(KavMaster& rig, const MXclip& clip, const ExtraTrackAction& action) {
    const HostClip* const played = clip.source->hostClip.get();
    const MasterTavoClip* const master = played ? played->Master() : nullptr;
    const TavoClip* const tracks = master ? master->Clip(played->index) : nullptr;
    if (!tracks) return;
    for (const KavSlaveControl* control : CollectRigPartControllers(rig)) {
        for (const SlaveControl* slave : master->slaves) {
            // Node and part must both agree before a slave counts as one of this link.
            const bool isOfLink = slave && slave->node == rig.GetNode(control->part, control->link) &&
                                  slave->PresentFilterIndex() == control->part;
            // The master's slaves serve its other clips too, so a slave may have no track in this
            // one.
            Control* const track = isOfLink ? tracks->Track(slave->TrackInClip(played->index)) : nullptr;
            if (track) action(control->part, control->link, *track);
        }
    }
}

void AddExtraTracks(KavMaster& rig, const MXclip& clip, int sourceTime) {
    // The effects are gathered first and go into the posture in one call, after the last track has
    // been read.
    std::vector<ExtraTrackEffect> added;
    ForEachExtraTrack(rig, clip, [&](int part, int link, Control& track) {
        ExtraTrackEffect effect{part, link, {}, {}};
        const TrackNumbers value = ReadController(track, sourceTime);
        // Scale values match neither type and leave the effect empty; they reach the rig through
        // MakeUnkeyableTracks.
        if (const auto* turn = std::get_if<Quat>(&value)) effect.turn = *turn;
        if (const auto* move = std::get_if<Point3>(&value)) effect.move = *move;
        added.push_back(effect);
    });
    if (added.empty()) return;
    // Must stay in scope until AddToPosture is done, as it puts the top layer of the clip's motion
    // in place for the rig meanwhile.
    const OtherRecord posed(rig, GetTopLayer(clip.Motion()));
    AddToPosture(rig, sourceTime, added);
}

std::vector<SubAnimRecord> MakeUnkeyableTracks(KavMaster& rig, const MXclip& clip, const Interval& frames,
                                               int firstKey,
                                               const std::function<TransitionState(int t)>& playedAt) {
    std::vector<SubAnimRecord> made;
    const SuspendedHold noUndo;
    const AnimateScope animate(true);
    ForEachExtraTrack(rig, clip, [&](int part, int link, Control& track) {
        // At weight 0 the value comes from fromTime alone and toTime isn't read. Above 0 the two
        // readings of the same track are blended by the weight.
        const auto valueAt = [&](int t) {
            const TransitionState at = playedAt(t);
            const TrackNumbers from = ReadController(track, at.fromTime.time);
            return at.weight > 0 ? Blend(from, ReadController(track, at.toTime.time), at.weight, false)
                                 : from;
        };
        // The type of the first value stands for the whole track. Scales pass, positions pass
        // where the link moves the base, and rotations are left out.
        const TrackNumbers first = valueAt(frames.Start());
        const bool isSize = std::holds_alternative<ScaleValue>(first);
        if (!isSize && !(std::holds_alternative<Point3>(first) && MovesBase(part, link))) return;
        Control* const keys = isSize ? CreateInterpScale() : CreateInterpPosition();
        // One key per frame, shifted so that the first falls on firstKey. With frames from 800,
        // 160 ticks per frame and firstKey 0, the values at 800 and 960 get keys at 0 and 160.
        for (int t = frames.Start(); t <= frames.End(); t += GetTicksPerFrame())
            WriteController(*keys, t - frames.Start() + firstKey, valueAt(t));
        const std::shared_ptr<Control> list(isSize ? CreateScaleList() : CreatePositionList());
        // The list takes over the keys, and the shared pointer in the record keeps the list.
        list->AssignController(keys, list->NumSubs() - 1);
        made.push_back({"", part, link, isSize ? 2 : 4, list});
    });
    return made;
}

// Rigs may share a motion, but the tracks move the nodes of one rig: each has a source of its own then.
void Mixer::ResolveSources() {
    if (!master) return;
    ForEachClip([&](MXclip& clip) {
        auto source = std::dynamic_pointer_cast<RsvrClip>(clip.source);
        if (!source || source->unloaded) return;
        const RsvrFileGroup* const group = GetReservoir().FindGroupOfMotionSource(*source);
        // Only groups with this option get their extra tracks merged.
        if (!group || !group->loadOption3) return;
        const MasterTavoClip* const user = source->hostClip ? source->hostClip->Master() : nullptr;
        if (user == &SubAnimClipMaster()) return;
        // The source already plays for another master, so this rig gets one of its own. If that
        // fails, the clip keeps the source it had.
        if (user) source = GetReservoir().ReacquireMotionSource(*source, *Figure(), &SubAnimClipMaster());
        if (!source) return;
        clip.source = source;
        // A reacquired source may have its host clip already; merging again would add a second
        // one.
        if (!source->hostClip || !source->hostClip->Master())
            MergeHostObjectsFromMotionFile(GetMixerMain(), *master, *source);
    });
}

}  // namespace kavel
