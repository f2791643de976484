// Motion and footstep files become the motion of a rig. It is fitted to the rig's figure, or the rig takes
// the file's.
#include <algorithm>
#include <array>
#include <cstdlib>
#include <memory>
#include <optional>

#include "kavel/copypaste/layer_commands.h"
#include "kavel/copypaste/retargeting.h"
#include "kavel/engine/editing/recognised_gait.h"
#include "kavel/engine/gait/footstep_com_keys.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/xtra_order.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/part_copies.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/figures/figure_file.h"
#include "kavel/files/figures/figure_loading.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/host_objects/host_object_roles.h"
#include "kavel/files/host_objects/ik_object_places.h"
#include "kavel/files/host_objects/track_choices.h"
#include "kavel/files/host_objects/world_held_limbs.h"
#include "kavel/files/load_reports.h"
#include "kavel/files/motions/footstep_file.h"
#include "kavel/files/motions/former_figure.h"
#include "kavel/files/motions/loaded_motion.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/files/motions/motion_file_info.h"
#include "kavel/files/motions/motion_load_options.h"
#include "kavel/files/motions/motion_loading.h"
#include "kavel/files/motions/motion_refit.h"
#include "kavel/files/motions/ridden_objects.h"
#include "kavel/files/resources.h"
#include "kavel/files/rig_load.h"
#include "kavel/keytools/motion_placement.h"
#include "kavel/keytools/separate_tracks.h"
#include "kavel/keytools/twist_poses.h"
#include "kavel/plugin/extra_tracks/rig_extra_tracks.h"
#include "kavel/plugin/keying/limb_key_reset.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_steps.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "platform/host/base/cstr.h"
#include "platform/host/scene/node.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

// From which version on a file holds what.
constexpr int kRefittedVersion = 27;  // older motion is fitted even to the same figure

// Footsteps

void TellOverlappingFootsteps(int promptMode) {
    Interface* host = GetCOREInterface();
    if (promptMode == AskUser) {
        ShowResourceMessage(text::FootstepsTooClose, 0);
    } else if (promptMode == ReportToLog) {
        host->Log(Interface::LOG_WARNING, true, LoadResourceCStr(text::Title).Data(), "%s",
                  LoadResourceCStr(text::FootstepsTooClose).Data());
    }
}

bool LoadFootsteps(KavMaster& master, const char* path, const MotionLoad& load) {
    SkeletonRecord& record = *master.records.record;
    const FrameRateQuestion question(!load.convertsFrameRate);
    if (!ReadFootstepFile(record, path, load.scaleStrides)) return false;
    if (!record.footsteps.AreSideListsValid()) TellOverlappingFootsteps(load.promptMode);
    return true;
}

// Layers

// A limb that follows an object is posed on top of all layers. Those that have moved it so far go on to do
// so, but what the file of a layer would add takes it off its object.
class FollowersOnLayers {
  public:
    FollowersOnLayers(KavMaster& master, SkeletonRecord& base, int loaded) : master(master) {
        if (loaded > 0) layer = GetLayerRecord(base, loaded);
        for (int limb = 0; layer && limb < 4; ++limb) {
            const auto& keys = GetLimbRecordOfPart(*layer, kLimbs[limb])->keys.records;
            isMoved[limb] = !keys.empty();
            isHeld[limb] = std::any_of(keys.begin(), keys.end(), HoldsPlace);
            if (GetLimbRecordOfPart(*layer, kLimbs[limb])->retargetState)
                kept[limb] = GetLimbRecordOfPart(*layer, kLimbs[limb])->keys;
        }
    }

    // Limbs that are marked to be retargeted don't take the file's keys, nor its frame rate and size.
    void RestoreKeptKeys() const {
        for (int limb = 0; limb < 4; ++limb) {
            if (!kept[limb]) continue;
            LimbRecord& marked = *GetLimbRecordOfPart(*layer, kLimbs[limb]);
            marked.keys = *kept[limb];
            marked.retargetState = 1;
        }
    }

    // In the layer, before the file was read: it was retargeted there.
    bool IsHeld(int limb) const { return isHeld[limb]; }

    void Settle() const {
        for (int limb = 0; layer && limb < 4; ++limb)
            if (master.ik.ikObjects[limb] && !isMoved[limb])
                GetLimbRecordOfPart(*layer, kLimbs[limb])->keys.Clear();
        KeepFollowingIKObjects(master);
    }

  private:
    KavMaster& master;
    SkeletonRecord* layer = nullptr;
    bool isMoved[4] = {}, isHeld[4] = {};
    std::optional<LimbKeyList> kept[4];
};

// A layer has no footsteps, places to hold to only where it had them or still comes to them, and its limbs move
// as a whole.
void FinishUpperLayer(KavMaster& master, SkeletonRecord& layer, const FollowersOnLayers& followers) {
    for (int id : {part::LeftArm, part::LeftLeg, part::LeftFingers, part::LeftToes, part::Spine, part::Neck,
                   part::Tail, part::Pony1, part::Pony2})
        ChangeSeparateTracks(master, layer, id, false);
    for (int i = 0; i < GetXtraCount(layer); ++i)
        ChangeSeparateTracks(master, layer, XtraIndexToId(i), false);
    for (int limb = 0; limb < 4; ++limb)
        if (!followers.IsHeld(limb)) ClearLeftPlaces(layer, kLimbs[limb]);
    layer.footsteps.Clear();
    layer.freeForm = layer.footsteps.allFreeForm = 1;
    ResizeAllTracksToStructure(layer);
    SyncLinkTrackCounts(layer);
}

// Fitting

// As far from the scene's origin as the rig is large. Fitted motion is where it was.
class ScaledStart {
  public:
    explicit ScaledStart(const SkeletonRecord& record) : formerLeg(record.footsteps.refLegLength) {
        const auto& path = record.horizontalKeys.records;
        if (!path.empty()) start = path[0].position;
    }
    void Apply(KavMaster& master, SkeletonRecord& record, bool isOnGround) {
        const float ratio = RatioTo(formerLeg, record.footsteps.refLegLength);
        if (ratio == 1) return;
        start.y = isOnGround ? 0 : WhereItStands(record, FindStandingTime(record)).y;
        Matrix way;
        way.origin = start * (ratio - 1);
        MoveMotion(record, way);
        ResetFollowersKeys(record, master, true);
        if (!record.freeForm) RefitComKeysToFootsteps(record);
    }

  private:
    const float formerLeg;
    Vec start = {0, 0, 0};
};

// True when it was made for another one.
bool FitToFigure(KavMaster& master, const MotionLoad& load, bool isOld) {
    SkeletonRecord& record = *master.records.record;
    ScaledStart start(record);
    const FormerFigure& former =
        StoreFormerFigure(fileReading.FileVersion < kFigureVersion ? record : GetFileFigureRecord());
    const bool isOther = HasFigureChanged(record, former);
    FitLegKeysToLinks(record, former);
    RefitMotionToFigure(record, &master, load.scaleStrides, load.options.ZeroFootHeight, isOld);
    if (load.scalesStart) start.Apply(master, record, load.options.ZeroFootHeight);
    return isOther;
}

// The file's figure goes through a file of its own, as one that the user loads.
bool TakeFileFigure(KavMaster& master) {
    const char* folder = std::getenv("TEMP");
    const std::string path = (folder && *folder ? folder : TemporaryFolder()) + std::string("/tmp.fig");
    const bool isTaken = WriteFigureFile(GetFileFigureRecord(), path.c_str()) &&
                         LoadFigureFile(master, path.c_str(), false, ReportNothing, false, true, true);
    RemoveFile(path.c_str());
    if (!isTaken) return false;
    SkeletonRecord& record = *master.records.record;
    ResizeAllTracksToStructure(record);
    SyncLinkTrackCounts(record);
    PropagateFigureToLayers(master);
    return true;
}

// The motion that was just read, on the figure that it was made for. Null for older files, which don't tell
// it.
std::unique_ptr<SkeletonRecord> CopyOfMaker(const SkeletonRecord& record) {
    if (fileReading.FileVersion < kFigureVersion) return nullptr;
    auto maker = std::make_unique<SkeletonRecord>(true, false);
    CopyStructureAndPosture(*maker, GetFileFigureRecord(), true);
    CopySkeletonRecord(*maker, record);
    if (record.footsteps.refGravity > 0) maker->gravity = record.footsteps.refGravity;  // the rig's has grown with it
    return maker;
}

const HostObjectAnims::Object* FindBroughtObject(const HostObjectAnims& table, int part) {
    const auto found = std::ranges::find_if(table.objects, [part](const auto& object) {
        const FollowerRole* role = FindRole(object.record.kind);
        return role && role->part == part;
    });
    return table.BringsObjects() && found != table.objects.end() ? &*found : nullptr;
}

// Without what they followed, hands and feet would reach for the same place around the middle of the world.
// What the file brings itself is only there in the end.
void LetGoOfLostObjects(KavMaster& master, const IKObjectPlaces& places, bool inTheEnd = false) {
    SkeletonRecord& record = *master.records.record;
    const HostObjectAnims& table = *master.sources.hostObjects;
    const std::unique_ptr<SkeletonRecord> maker = inTheEnd ? nullptr : CopyOfMaker(record);
    for (int limb = 0; limb < 4; ++limb) {
        if (master.ik.ikObjects[limb] || bool(FindBroughtObject(table, kLimbs[limb])) != inTheEnd) continue;
        if (places.limbs[limb].IsFollowed()) {
            ClearLimbObjectSpaceKeys(record, kLimbs[limb]);
            continue;
        }
        ClearLostObjectKeys(record, maker ? *maker : record, kLimbs[limb], [&](int time) {
            const float unknown = GetLimbRecordOfPart(record, kLimbs[limb])->totalLength;  // that of the file's
            return std::max(GetWayOfExtraTracks(master, kLimbs[limb], time),
                            table.subAnims.empty() ? 0 : unknown);
        });
    }
}

// How hands and feet hold what they follow. It gets lost when the motion is fitted to a rig that doesn't have
// the object yet.
class KeptGrips {
  public:
    // Layers that weren't read have what they had.
    KeptGrips(SkeletonRecord& base, bool withLayers) {
        if (fileReading.FileVersion >= kFigureVersion)
            maker = std::make_shared<const FormerFigure>(GetFileFigureRecord());
        for (const SkeletonRecord& layer : LayersOf(base)) {
            if (layer.layerBelow && !withLayers) break;
            Grips& grips = layers.emplace_back();
            for (std::size_t limb = 0; limb < 4; ++limb) {
                const LimbKeyList& keys = GetLimbRecordOfPart(layer, kLimbs[limb])->keys;
                for (std::size_t k = 0; k < keys.records.size(); ++k)
                    grips[limb].push_back({keys.track->keys[k].time, keys.records[k]});
            }
        }
    }
    // The limbs reach for the objects that they have now, and only where they did so in the file: feet that
    // were fitted to other legs stand on their footsteps. On an object that grew the places lie farther apart.
    void Restore(KavMaster& master, const std::array<float, 4>& growth) const {
        std::size_t number = 0;
        for (SkeletonRecord& layer : LayersOf(*master.records.record))
            if (number < layers.size()) Restore(master, layer, layers[number++], growth);
    }

    std::vector<HostObjectAnims::Hold> HoldsOf(std::size_t limb) const {
        std::vector<HostObjectAnims::Hold> holds;
        const std::vector<Grip>& keys = layers[0][limb];
        for (std::size_t k = 0; k < keys.size(); ++k) {
            const Grip& next = keys[std::min(k + 1, keys.size() - 1)];
            if (keys[k].IsHeld() && next.IsHeld()) holds.push_back({keys[k].time, next.time});
        }
        return holds;
    }

    // As long as it lives, the limbs are bent as in the file and hold nothing. Objects that are to grow with
    // the rig find their places by them.
    class Open {
      public:
        Open(KavMaster& master, const KeptGrips& grips) : master(master) {
            for (int limb = 0; limb < 4; ++limb) {
                LimbKeyList& keys = KeysOf(limb);
                held[limb] = keys.records;
                for (const Grip& grip : grips.layers[0][limb]) {
                    if (!grip.IsHeld() || !keys.track->HasKeyAtTime(grip.time)) continue;
                    LimbKeyRecord& key = keys.records.Edit(keys.track->FindKeyAtOrBeforeTime(grip.time));
                    key = grip.key;
                    key.ikBlend = 0;
                    key.ikSpace = 0;
                }
            }
            ForgetPose(master);
        }
        ~Open() {
            for (int limb = 0; limb < 4; ++limb)
                if (KeysOf(limb).records.size() == held[limb].size()) KeysOf(limb).records = held[limb];
            ForgetPose(master);
        }
        Open(const Open&) = delete;
        Open& operator=(const Open&) = delete;

      private:
        LimbKeyList& KeysOf(int limb) const {
            return GetLimbRecordOfPart(*master.records.record, kLimbs[limb])->keys;
        }

        KavMaster& master;
        SharedList<LimbKeyRecord> held[4];
    };

  private:
    struct Grip {
        bool IsHeld() const { return key.ikSpace == kObjectSpace; }

        int time;
        LimbKeyRecord key;
    };
    using Grips = std::array<std::vector<Grip>, 4>;  // by limb

    void Restore(const KavMaster& master, SkeletonRecord& layer, const Grips& grips,
                 const std::array<float, 4>& growth) const {
        for (std::size_t i = 0; i < 4; ++i) {
            if (!master.ik.ikObjects[i]) continue;
            LimbRecord& limb = *GetLimbRecordOfPart(layer, kLimbs[i]);
            const LimbRecord* former = nullptr;
            if (maker && IsLegLimb(limb)) former = &maker->legs[kLimbs[i] == part::LeftLeg];
            for (const Grip& grip : grips[i]) {
                if (!limb.keys.track->HasKeyAtTime(grip.time)) continue;
                LimbKeyRecord& key =
                    limb.keys.records.Edit(limb.keys.track->FindKeyAtOrBeforeTime(grip.time));
                if (!grip.IsHeld()) {
                    key.ikSpace = grip.key.ikSpace;
                    key.ikBlend = grip.key.ikBlend;
                    continue;
                }
                key = grip.key;
                if (former) HoldByOwnFoot(limb, *former, key);
                Point way = key.firstPivot * (growth[i] - 1);
                way.w = 0;  // a direction
                for (Point* place : {&key.firstPivot, &key.secondPivot, &key.ikTarget}) *place += way;
            }
        }
    }

    // The same toe may be elsewhere on the foot. Where it was the key knows: the file may have more of them.
    static void HoldByOwnFoot(const LimbRecord& leg, const LimbRecord& former, LimbKeyRecord& key) {
        const Matrix turn = QuatToMatrix(key.pose.orientation);
        Point formerWay = InverseRigid(turn) * (key.firstPivot - key.ikTarget);
        formerWay -= GetPlaceOnFootstep(former);
        formerWay *= RatioTo(former.totalLength, leg.totalLength);
        Point shift = WayToPivot(leg, key) - formerWay;
        shift.w = 0;  // a direction
        shift = turn * shift;
        key.firstPivot += shift;
        key.secondPivot += shift;
    }

    std::vector<Grips> layers;  // from the base up
    std::shared_ptr<const FormerFigure> maker;  // null for older files
};

// Once more, with a part for everything that the file has, and that its limbs follow.
bool ReadIntoFileFigure(KavMaster& master, const char* path, const MotionLoad& load, IKObjectPlaces& places,
                        KeptGrips& grips) {
    const MotionReading how{.layer = load.layer, .asksFrameRate = false};  // answered before
    if (!ReadMotionFile(*master.records.record, path, nullptr, &places, how)) return false;

    grips = KeptGrips(*master.records.record, load.layer == kAllLayers);  // also about toes that the rig didn't have
    LetGoOfLostObjects(master, places);
    SkeletonRecord& record = *master.records.record;
    const bool isOld = fileReading.FileVersion < kRefittedVersion;
    if (isOld || load.options.ZeroFootHeight) {
        FitToFigure(master, load, isOld);
    } else {
        KeyedSteps(record).Restore();
    }
    return true;
}

// Host objects

void ChooseHostObjects(HostObjectAnims& table, const MotionLoad& load) {
    const MotionLoadOptions& options = load.options;
    table.loadHostObjects = load.hasHostObjects && options.LoadHostObjects;
    table.loadControllers = load.hasHostObjects && options.LoadControllers;
    table.RetargetChoice = options.MatchFileStructure ? 0 : options.RetargetChoice;
    table.ScaleIKObjectSize = options.ScaleIKObjectSize;
    table.PromptForDuplicates = options.PromptForDuplicates;
}

float GetSize(INode& object) {
    return Length(object.WorldMatrix(GetCOREInterface()->GetAnimStart()).Row(0));
}

void TakeHostObjects(KavMaster& master, const KeptGrips& grips, const IKObjectPlaces& places, const char* path,
                     int promptMode) {
    HostObjectAnims& table = *master.sources.hostObjects;
    if (!table.applyFlag || !table.blockFound || (!table.loadHostObjects && !table.loadControllers)) return;
    ExtendAnimRangeToMotion(master);
    GetCOREInterface()->SetTime(GetCOREInterface()->GetAnimStart());
    const std::vector<std::string> missing = table.MergeHostObjectScene();
    // The scene may have the objects already, as large as the rig.
    std::array<float, 4> sizes = {}, growth;
    for (std::size_t limb = 0; limb < 4; ++limb)
        if (const auto* object = FindBroughtObject(table, kLimbs[limb]); object && object->node)
            sizes[limb] = GetSize(*object->node);
    {
        std::optional<KeptGrips::Open> open;
        if (table.RetargetChoice != 0) open.emplace(master, grips);
        for (std::size_t limb = 0; limb < 4; ++limb) table.holds[limb] = grips.HoldsOf(limb);
        // Hands were where these had them when the objects' places were noted. The figure stays without them.
        StoreLinkDimensions(*master.evaluation.postMatrices, *master.records.record);
        const int resting = std::exchange(master.evaluation.extraTrackEnable, 1);
        table.ApplyLoadedHostObjects();
        master.evaluation.extraTrackEnable = resting;
        UpdatePostMatrices(master, *master.records.record);
    }
    for (std::size_t limb = 0; limb < 4; ++limb)
        growth[limb] = master.ik.ikObjects[limb] ? RatioTo(sizes[limb], GetSize(*master.ik.ikObjects[limb])) : 1;
    if (table.loadHostObjects) grips.Restore(master, growth);
    LetGoOfLostObjects(master, places, true);
    ReportMissingObjects(promptMode, path, missing);
}

// Files name what goes by the numbers of their own Xtras.
void RenumberXtras(HostObjectAnims& table, const std::vector<int>& order) {
    const auto renumber = [&order](auto& entry) {
        if (IsXtraId(entry.part))
            entry.part = XtraIndexToId(FindXtraInOrder(order, XtraIdToIndex(entry.part)));
        else if (IsXtraBaseId(entry.part))
            entry.part = XtraIndexToBaseId(FindXtraInOrder(order, XtraBaseIdToIndex(entry.part)));
    };
    for (HostObjectAnims::Object& object : table.objects)
        if (!object.record.dummyFlag) renumber(object.record);
    for (auto* tracks : {&table.subAnims, &table.selectedControllers})
        for (SubAnimRecord& track : *tracks) renumber(track);
}

// A file is read by the numbers of its own Xtras. What the rig's had before is kept until they are known.
class FormerXtras {
  public:
    explicit FormerXtras(SkeletonRecord& base) {
        for (const SkeletonRecord& layer : LayersOf(base)) {
            std::vector<Xtra>& kept = layers.emplace_back();
            for (const auto& xtra : layer.xtras) kept.push_back({xtra->current, xtra->keys});
        }
    }
    // Those without keys stay as they are.
    void RestorePoses(SkeletonRecord& base) const {
        for (std::size_t i = 0; i < layers[0].size(); ++i) base.xtras[i]->current = layers[0][i].pose;
    }
    void RestoreKeys(SkeletonRecord& base) const {
        for (SkeletonRecord& layer : LayersOf(base))
            for (std::size_t i = 0; i < layer.xtras.size(); ++i) {
                ChainKeyList& keys = layer.xtras[i]->keys;
                if (std::size_t(layer.layerNumber) < layers.size())
                    keys = layers[std::size_t(layer.layerNumber)][i].keys;
                else
                    keys.Clear();
            }
    }

  private:
    struct Xtra {
        ChainKeyRecord pose;
        ChainKeyList keys;
    };
    std::vector<std::vector<Xtra>> layers;  // from the base up
};

// The file's motion on the figure that it brought. Few loads need it: it is only read then.
class MotionOnOwnFigure {
  public:
    explicit MotionOnOwnFigure(const char* path) : path(path) {}
    ~MotionOnOwnFigure() {
        if (file) DeleteOtherLayers(*file);
    }
    MotionOnOwnFigure(const MotionOnOwnFigure&) = delete;
    MotionOnOwnFigure& operator=(const MotionOnOwnFigure&) = delete;

    SkeletonRecord* Read() {  // null: it can't be
        if (!file) {
            file = std::make_unique<SkeletonRecord>(true, false);
            CopyStructureAndPosture(*file, GetFileFigureRecord(), true);
            isRead = ReadMotionFile(*file, path, nullptr, nullptr, {.asksFrameRate = false});
        }
        return isRead ? file.get() : nullptr;
    }

  private:
    const char* const path;
    std::unique_ptr<SkeletonRecord> file;
    bool isRead = false;
};

// The rig's Xtras take the keys of their namesakes, and those that the file doesn't have keep theirs.
void TakeXtrasByName(SkeletonRecord& base, const FormerXtras& former, HostObjectAnims& table,
                     MotionOnOwnFigure& motion, int layer) {
    const std::vector<int> order = OrderXtrasLike(base, GetFileFigureRecord());
    if (AreXtrasInOrder(order)) return;
    SkeletonRecord* const file = motion.Read();
    if (!file) return;
    former.RestoreKeys(base);
    for (const SkeletonRecord& from : LayersOf(*file))
        for (int i = 0; i < GetXtraCount(base); ++i)
            if (order[std::size_t(i)] != kNoXtra)
                CopyChainTrack(*GetLayerRecord(base, std::max(layer, from.layerNumber)), from,
                               XtraIndexToId(order[std::size_t(i)]), XtraIndexToId(i));
    RenumberXtras(table, order);
}

bool LoadMotion(KavMaster& master, const char* path, const MotionLoad& load) {
    SkeletonRecord& base = *master.records.record;
    HostObjectAnims& table = *master.sources.hostObjects;
    ChooseHostObjects(table, load);
    IKObjectPlaces places;
    if (load.hasHostObjects) places.Capture(&master);
    const FollowersOnLayers followers(master, base, load.layer);
    const MotionReading how{.layer = load.layer, .asksFrameRate = !load.convertsFrameRate};
    const FormerXtras xtras(base);
    MotionOnOwnFigure ofFile(path);
    std::vector<LimbOnLayer> retargeted;
    if (load.layer == 0) retargeted = FindRetargetedLimbs(master, base);
    if (!ReadMotionFile(base, path, &table, &places, how)) return false;

    const bool hasFigure = fileReading.FileVersion >= kFigureVersion;
    const bool keepsFigure = load.layer > 0 || !load.options.MatchFileStructure;
    if (hasFigure && keepsFigure) TakeXtrasByName(base, xtras, table, ofFile, load.layer);
    if (keepsFigure) xtras.RestorePoses(base);
    KeptGrips grips(base, load.layer == kAllLayers);
    const RiddenObjects ridden(base);
    bool isRefitted = false;
    const bool isOld = fileReading.FileVersion < kRefittedVersion;
    std::optional<FollowingNothing> following;
    std::optional<WorldHeldLimbs> heldInWorld;
    const bool follows = std::any_of(std::begin(master.ik.ikObjects), std::end(master.ik.ikObjects),
                                     [](const INode* object) { return object; });
    if (const auto maker = follows && load.layer <= 0 ? CopyOfMaker(base) : nullptr)
        heldInWorld.emplace(master, *maker);
    if (load.layer > 0) {
        SkeletonRecord& layer = *GetLayerRecord(base, load.layer);
        if (hasFigure) RescaleLayerKeys(layer, RatioTo(GetLegLength(GetFileFigureRecord()), GetLegLength(base)));
        followers.RestoreKeptKeys();
        FinishUpperLayer(master, layer, followers);
        followers.Settle();
    } else if (load.options.MatchFileStructure && hasFigure && TakeFileFigure(master)) {
        if (!ReadIntoFileFigure(master, path, load, places, grips)) return false;
    } else {
        ResizeAllTracksToStructure(base);
        SyncLinkTrackCounts(base);
        LetGoOfLostObjects(master, places);
        // What the limbs follow takes over the file's animation only later. Until then they are as they are
        // bent.
        if (table.BringsObjects()) following.emplace(master, true);
        for (int limb = 0; limb < 4; ++limb)
            if (FindBroughtObject(table, kLimbs[limb])) ClearLimbObjectSpaceKeys(base, kLimbs[limb]);
        isRefitted = FitToFigure(master, load, isOld);
    }
    AfterMotionLoadUpdate(master);
    if (following) {
        following.reset();
        KeepFollowersKeys(master);
    }
    TakeHostObjects(master, grips, places, path, load.promptMode);
    // Objects that are fitted to the rig go its way.
    if (isRefitted && hasFigure && (!table.BringsObjects() || table.RetargetChoice == 0))
        ridden.CarryBody(master, GetFileFigureRecord(), load.scaleStrides);
    heldInWorld.reset();
    StoreLinkDimensions(*master.evaluation.postMatrices, base);
    if (load.layer <= 0) followers.Settle();
    if (isRefitted) {
        SkeletonRecord* const file =
            load.layer == kAllLayers && HasOtherLayers(base) ? ofFile.Read() : nullptr;
        if (file) retargeted = FindRetargetedLimbs(master, *file);
        for (SkeletonRecord& layer : LayersAbove(base)) RetargetAgain(master, layer, retargeted);
    }
    if (load.layer <= 0) RecogniseGait(base);
    return true;
}

// The tracks of these names that the file has.
std::vector<SubAnimRecord> FindControllers(const char* path, const std::vector<NamedTrack>& wanted) {
    constexpr int POSITION = 4;
    MotionFileInfo info;
    ReadMotionFileHeader(path, info);
    std::vector<SubAnimRecord> found;
    for (const NamedTrack& track : wanted) {
        const int channel = track.channel ? track.channel : POSITION;
        for (const MotionFileInfo::Controller& controller : info.controllers)
            if (controller.nodeName == track.name && controller.channels == channel)
                found.push_back({track.name, controller.part, controller.link, channel});
    }
    return found;
}

}  // namespace

bool LoadMotionFile(KavMaster& rig, const char* path, const MotionLoad& asked) {
    fileReading.FileIsNewer = fileReading.FileIsOlder = 0;
    if (!rig.records.record || !path) return false;
    MotionLoad load = asked;
    load.promptMode = ResolveQuietPromptMode(asked.promptMode);
    if (load.convertsFrameRate) fileReading.FrameRateConversion = *load.convertsFrameRate;
    RigLoad step(rig, load.waitCursor, load.undo);
    LeaveTalentFigureMode(rig);  // which would put the capture in place of the motion later
    const FileKindCode kind = FileKindFromExtension(path);
    bool isLoaded = false;
    {
        const LoadIntoBase base(rig);
        SkeletonRecord& record = *rig.records.record;
        UpdatePostMatrices(rig, record);  // extra tracks change its sizes
        // Parts without keys in the file stay as they are now, not as at the time that was seen last.
        if (!record.figureMode) EvaluatePosture(record, GetCOREInterface()->GetTime(), 1);
        if (kind == FileKindCode::Footsteps) isLoaded = LoadFootsteps(rig, path, load);
        if (kind == FileKindCode::Motion) isLoaded = LoadMotion(rig, path, load);
    }
    if (isLoaded) {
        step.Succeed();
        AfterLoadRefresh(rig, *rig.records.record, !load.waitCursor);
        if (kind == FileKindCode::Motion) {
            if (load.options.MatchFileStructure) RefitClipsToFigure(rig, modeSwitches.ScaleStrideMode);
            TellRigChanged(rig, RigChange::Structure);
        }
    }
    if (rig.sources.hostObjects->applyFlag) rig.sources.hostObjects->ClearTables();
    ReportLoad(load.promptMode, path, isLoaded);
    return isLoaded;
}

int KavMaster::LoadStpFile(const char* fileName, bool redraw, bool showMessages, bool matchStructure,
                           bool zeroHeight, bool loadHostObjects, bool promptForDuplicates,
                           bool retargetHeight, bool retargetLimbSizes, bool scaleIKObjectSize,
                           bool loadExtraTracks, const std::vector<std::string>* hostObjects,
                           const std::vector<NamedTrack>* extraTracks) {
    const MotionLoadOptions options{.MatchFileStructure = matchStructure,
                                    .ZeroFootHeight = zeroHeight,
                                    .ScaleIKObjectSize = scaleIKObjectSize,
                                    .PromptForDuplicates = promptForDuplicates,
                                    .LoadHostObjects = loadHostObjects,
                                    .LoadControllers = loadExtraTracks,
                                    .RetargetChoice = retargetHeight ? motion_open_panel::RetargetHeight
                                                      : retargetLimbSizes
                                                          ? motion_open_panel::RetargetLimbSizes
                                                          : 0};
    return LoadMotionForScripts(
        *this, fileName,
        {.options = options, .promptMode = showMessages ? AskUser : ReportNothing, .waitCursor = redraw},
        hostObjects, extraTracks);
}

bool LoadMotionForScripts(KavMaster& rig, const char* path, const MotionLoad& load,
                          const std::vector<std::string>* hostObjects,
                          const std::vector<NamedTrack>* extraTracks) {
    if (!path || !FileExists(path)) return false;
    HostObjectAnims& table = *rig.sources.hostObjects;
    table.useSelectedObjects = hostObjects != nullptr;
    table.useSelectedControllers = extraTracks != nullptr;
    table.selectedNames = hostObjects ? *hostObjects : std::vector<std::string>();
    table.selectedControllers =
        extraTracks ? FindControllers(path, *extraTracks) : std::vector<SubAnimRecord>();

    if (!LoadMotionFile(rig, path, load)) return false;
    if (load.options.MatchFileStructure) SaveTwistPosesToGlobals(rig);
    return true;
}

}  // namespace kavel
