// Import of motion capture: its settings and what they start from.
#pragma once

#include "kavel/engine/rig/footstep_search.h"

#include <memory>
#include <string>

#include "kavel/mocap/conversion_progress.h"
#include "kavel/mocap/markers/marker_frames.h"

namespace kavel {

class KavMaster;
struct Capture;
struct FootprintTrack;
struct SkeletonRecord;

// Key reduction goes by parts. "All" holds what the dialog last gave to every part.
enum class CapturePart {
    All,
    Horizontal,
    Vertical,
    Rotation,
    Pelvis,
    Spine,
    Neck,
    LeftArm,
    RightArm,
    LeftLeg,
    RightLeg,
    Tail,
    Count
};
struct KeyReduction {
    int filter = 1;  // the part is reduced
    float tolerance =
        6;            // of horizontal and vertical keys in percent of the right leg's length, else degrees
    int spacing = 3;  // at least, in frames
};

// How captures become motion. Times are ticks, lengths those of the rig unless said otherwise.
struct MocapSettings : FootstepSearchSettings {
    KeyReduction& Of(CapturePart part) { return keyReduction[int(part)]; }
    const KeyReduction& Of(CapturePart part) const { return keyReduction[int(part)]; }

    // What is converted.
    int startFrame = 0;
    int endFrame = 0;
    int loop = 0;            // repeat the capture
    int loopFrameCount = 0;  // as many times
    float scaleFactor = 1;   // of loaded positions
    int upVector = 2;        // up axis of marker data: 0 x, 1 y, 2 z
    // By which markers a limb's bend plane and end are turned.
    int kneeOrient = 1;
    int elbowOrient = 1;
    int footOrient = 0;
    int handOrient = 0;

    // The conversion goes into the rig; with bufferOnly only into the display record.
    int bufferOnly = 0;
    KeyReduction keyReduction[int(CapturePart::Count)] = {{0, 0, 3}, {1, 1, 3}, {1, 1, 4}, {1, 1, 3}, {}, {},
                                                          {},        {},        {},        {},        {}, {}};
    int spareConversionFlag = 1;  // only filed

    // Footsteps.
    int fsExtractionMode = 0;  // 0 none, 1 find them in the motion, 2 keep the rig's
    int fsUseFlatten = 0;      // footsteps are moved to the ground

    // Marker display.
    int dispKnownMarkers = 0;
    int dispKnownMarkersType = 0;  // 0 those of selected nodes, 1 all
    int dispUnKnownMarkers = 0;
    int dispPropMarkers = 0;

    // Batch conversion.
    int batchMode = 0;   // it runs: no message boxes
    int askPerFile = 0;  // it shows the conversion dialog for every file

    // The capture that was loaded last.
    int hasCaptureData = 0;  // it was converted too
    int hasMarkerData = 0;
    int sourceIsMotionFile = 0;
    int reconvertMode = 0;  // it is being converted again
    float frameTime = 0;    // seconds
    char sourceFileName[256] = "";
    int useTalentFigure = 0;  // conversion starts from the figure of WorkRecord::TalentFigure
    int applyTalentPose = 0;  // and corrects the motion by the performer's pose

    // Files that go with captures. Changed: the conversion reads it again.
    char talentPoseAdjFile[256] = "";
    char talentFigStrucFile[256] = "";
    char markerNameFile[256] = "*.mnm";
    char jointNameFile[256] = "*.mnm";
    char mocapParameterFile[256] = "";
    int useTalentPoseAdjFile = 0;
    int useTalentFigStrucFile = 0;
    int useMarkerNameFile = 0;
    int useJointNameFile = 0;
    int markerNamesLoaded = 0;
    int jointNamesLoaded = 0;
    int talentPoseChanged = 0;
    int talentFigureChanged = 0;
};

struct CaptureLoadOptions {
    bool quiet = false;           // else the user is told what is wrong
    bool askRange = false;        // the conversion dialog comes first
    bool convert = true;          // else the file is only read
    bool matchStructure = false;  // the rig becomes a motion file's figure
};
enum class CaptureLoad { Failed, Loaded, Cancelled };

// The frames of a capture that were converted last, and the range that the settings have shown since.
struct ConvertedRange {
    std::shared_ptr<const Capture> capture;
    int first = 0;
    int last = 0;  // the one behind them
    int shownStart = 0;
    int shownEnd = 0;
};

class MocapImport : public MocapSettings {
  public:
    // A marker, BVH or motion file becomes the rig's motion.
    CaptureLoad LoadCaptureFile(KavMaster& master, const char* path, const CaptureLoadOptions& options);

    // All but the range, the reduction of all parts, and what is known of the last file.
    void SetDefaults();

    // Null: none, or a motion file. The converted frames have the times of the rig.
    std::shared_ptr<const Capture> capture;
    std::shared_ptr<const Capture> converted;
    ConvertedRange convertedRange;
    ReferenceAngles reference;
    const FootprintTrack* formerFootsteps = nullptr;  // of the rig, while a motion file takes their place

    // What a script wants of the captures that it loads: ticks. An end of 0 is that of the capture.
    struct {
        int start = 0, end = 0;
    } chosenRange;

    bool isConverting = false;
    ConversionProgress progress;
    int finishedStages = 0;  // of the conversion that shows its progress
    std::string statusText;
};

MocapImport& GetMocapImport();  // made on first use

// Makes the loaded capture the rig's animation. Nonzero on success.
int ConvertMotionCapture(MocapImport& import, KavMaster& master, bool quiet);
// The same from the frames that were converted last, after asking how.
bool ReconvertCapture(MocapImport& import, KavMaster& master);
// From now on conversion adds what the rig's posture at a time differs from the capture's.
int CaptureTalentPose(MocapImport& import, KavMaster& master, int t);

// What undo keeps of an import: the settings that go with the rig, and on demand the records it works on.
struct MocapImportState;
std::shared_ptr<const MocapImportState> SaveMocapImportState(bool withRecords);
void RestoreMocapImportState(const MocapImportState& state);

}  // namespace kavel
