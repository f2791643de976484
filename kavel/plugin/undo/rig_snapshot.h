// The whole state of a rig at one moment.
#pragma once

#include <memory>
#include <vector>

#include "kavel/plugin/master/master_state.h"

namespace kavel {

class KavSlaveControl;
class PostMatManager;
struct MocapImportState;

// A copy of a record with all layers of its rig.
class LayersCopy {
  public:
    explicit LayersCopy(const SkeletonRecord& record);
    ~LayersCopy();
    LayersCopy(const LayersCopy&) = delete;
    LayersCopy& operator=(const LayersCopy&) = delete;

    void PoseLayersOf(SkeletonRecord& record) const;  // their keys stay

    std::unique_ptr<SkeletonRecord> base;
    SkeletonRecord* current;  // answers to the record that was copied
};

// How the rig is shown, in place and with its footsteps.
struct ShownSnapshot {
    explicit ShownSnapshot(const KavMaster& master);
    void RestoreTo(KavMaster& master) const;
    bool operator==(const ShownSnapshot&) const = default;

    int inPlace = 0, kind = 0;
    int showFootsteps, showFootstepNumbers;
};

// Which nodes the rig has, what each stands for, and the body meshes that follow the structure.
struct NodeSnapshot {
    explicit NodeSnapshot(KavMaster& master);
    void RestoreTo(KavMaster& master) const;

    struct Link {
        KavSlaveControl* control;
        int part, link, isRootLink;
    };
    struct Scale {
        INode* node;
        ScaleValue scale;
    };
    struct Mesh {
        INode* node;
        int style, kind, link, links;
        float dimensions[2];
    };
    INode* parts[part::StandardCount][kMaxLinks];
    INode* dummies[kDummyParts][kMaxSmallLinks];
    INode* twists[kTwistParts][kMaxSmallLinks];
    std::vector<XtraNodeRecord> xtras;
    std::vector<Link> links;
    std::vector<Scale> scales;
    std::vector<Mesh> meshes;
    ShownSnapshot shown;
};

struct RigSnapshot {
    RigSnapshot(KavMaster& master, bool withMocapRecords);
    ~RigSnapshot();

    // Modes that change which record is shown are switched first. Tells nobody.
    void RestoreTo(KavMaster& master) const;
    // Only what others spoil by asking for other times.
    void RestorePoseTo(KavMaster& master) const;

    std::unique_ptr<LayersCopy> own;    // null for a master without a record
    std::unique_ptr<LayersCopy> shown;  // the mix or clip that the rig shows in place of its own motion
    const SkeletonRecord* shownMix = nullptr;
    // The records may hold sizes with the extra tracks in them.
    std::unique_ptr<const PostMatManager> ownDimensions;
    std::unique_ptr<const PostMatManager>
        hiddenDimensions;  // of the rig, while it shows a clip of another figure
    Matrix savedPlacement;
    std::vector<Matrix> mixPlaces;
    std::shared_ptr<const SkeletonRecord> ownPosture;
    Matrix3 axisMatrix;
    Interval ikObjectValidity[4];
    Interval footstepRange;
    FigureEdits figure;
    RetargetState retarget;
    int motionFlowMode;
    int mixerMode;
    std::shared_ptr<const SkeletonRecord> ownMotion;
    std::shared_ptr<const PresentPose> presentPose;
    // The option of all rigs is no part of the state, but the pose and the records' sizes may have them in
    // it.
    int withExtraTracks;
    int hasExtraSizes;
    std::vector<int> switches;  // as ListSwitches names them
    float chainTwistBias;
    std::unique_ptr<LayersCopy> floatingFootsteps;  // of a paste that isn't dropped yet
    std::shared_ptr<const MocapImportState> mocap;
};

}  // namespace kavel
