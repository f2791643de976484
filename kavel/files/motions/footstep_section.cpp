/*
 * Reads and writes the footsteps of a record as a row of tagged blocks. ReadFootsteps is called
 * once per tag and fills the track bit by bit; the end tag starts FinishFootsteps, which checks
 * the whole, converts times and gravity for a motion from a file, and rebuilds what follows from
 * the footsteps. Broken input is reported by marking FileStream as failed, so callers have to look
 * at the stream and not only at the result. Steps have to come before states, whose number isn't
 * stored again; WriteFootsteps keeps that order.
 */
#include <cstdlib>

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/step_lists.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/motions/motion_sections.h"
#include "kavel/files/resources.h"
#include "kavel/files/section_io.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// These numbers stand in the files. A changed one makes existing files unreadable.
enum FootstepTag : std::uint16_t {
    kSteps = 200,
    kTimes = 201,
    kMeasures = 202,
    kEnd = 203,
    kStates = 204,
    kTicksPerFrame = 206
};

// From which version on a file holds what.
constexpr int kFigureHeightVersion = 3;
constexpr int kMatrixVersion = 12;  // beside position and heading
constexpr int kOnlyMatrixVersion = 13;
constexpr int kReachVersion = 20;

constexpr float kUserGravity = 900;      // the user's value for a gravity of 1
constexpr int kEndOfTime = 140'000'000;  // footsteps that last longer are dropped

constexpr const char* kSideLabels[2] = {"RLEG", "LLEG"};  // only in text files

// Holds a footstep until all of them have been read. Which members are filled depends on the
// file's version; the others keep their defaults.
struct StoredFootstep {
    Point position;
    float heading = 0;
    Matrix3 matrix;
};

void ReadMatrixRows(Matrix3& matrix, void (*readRow)(float[3])) {
    for (int i = 0; i < 4; ++i) {
        // Zeros, in case the reading fails halfway.
        float row[3] = {0, 0, 0};
        readRow(row);
        matrix.SetRow(i, Point3(row[0], row[1], row[2]));
    }
}

// Only as many footsteps come to life as the file holds, whatever its count says.
void ReadSteps(FootprintTrack& track) {
    const int version = fileReading.FileVersion, count = ReadInt();
    // A negative count fails the stream, so neither the loop nor the filling below runs.
    if (count < 0) FileStream.SetFailed();
    std::vector<StoredFootstep> steps;
    while (int(steps.size()) < count && FileStream.IsGood()) {
        StoredFootstep& step = steps.emplace_back();
        if (version >= kOnlyMatrixVersion) {
            ReadMatrixRows(step.matrix, [](float row[3]) { FileStream.ReadPoint3(row); });
            continue;
        }
        FileStream.ReadFloat4(step.position.Floats());
        FileStream.ReadFloat(&step.heading);
        if (version >= kMatrixVersion)
            ReadMatrixRows(step.matrix, [](float row[3]) { ReadFloats({row, 3}); });
    }
    // Cleared before the check: a failed reading leaves an empty track and not the former
    // footsteps.
    track.Clear();
    if (!FileStream.IsGood()) return;
    track.SetCount(count);
    for (int i = 0; i < count; ++i) {
        track.matrices[i] = steps[i].matrix;
        track.positions[i] = steps[i].position;
        track.headings[i] = steps[i].heading;
        // These files hold no heading of their own, so it has to come from the matrix.
        if (version >= kOnlyMatrixVersion) UpdateFootstepHeading(track, i);
        // Active until a states block says otherwise, which comes later.
        track.activeSteps.Set(i);
    }
}

// Reads one side. Times of old files are counted in frames and become ticks here: if a frame had
// 160 ticks, a start of 10 would become 1600.
void ReadTimes(StepList& steps) {
    const int unit = fileReading.FileVersion < kTickTimesVersion ? kOldTicksPerFrame : 1;
    // In the file's unit, so that wild numbers are caught before the multiplication could
    // overflow.
    const int latest = kLatestTime / unit;
    std::string label;
    // Read past and not compared: the order of the lists decides which side this is.
    FileStream.ReadLine(&label);
    ReadSideStepList(steps);
    for (StepEntry& entry : steps) {
        // The start may be negative. It is halved before abs because the lowest int, -2147483648,
        // has no positive counterpart; its half, -1073741824, does. A duration below zero is
        // refused.
        if (std::abs(entry.start / 2) > latest / 2 || entry.duration < 0 || entry.duration > latest) {
            FileStream.SetFailed();
            return steps.clear();
        }
        entry.start *= unit;
        entry.duration *= unit;
    }
}

// The order is that of the file, and older versions lack the first one or two values. Those keep
// what the track had.
void ReadMeasures(FootprintTrack& track) {
    const int version = fileReading.FileVersion;
    if (version >= kReachVersion) FileStream.ReadFloat(&track.refReach);
    if (version >= kFigureHeightVersion) FileStream.ReadFloat(&track.refHeight);
    FileStream.ReadFloat(&track.refLegLength);
    FileStream.ReadFloat(&track.refPelvisWidth);
    FileStream.ReadFloat(&track.refGravity);
    // A stored 900 becomes 1. Older files are taken as they are.
    if (version >= kOnlyMatrixVersion) track.refGravity /= kUserGravity;
    if (fileReading.LoadingFromScene) return;
    // Motion that comes to another rig is scaled by them.
    constexpr float kSmallestMeasure = 1e-6f;
    // TakeGravity divides by the height, so a tiny one would make gravity enormous. Zero passes,
    // and TakeGravity then leaves the rig's gravity alone.
    for (const float measure : {track.refHeight, track.refLegLength})
        if (measure > 0 && measure < kSmallestMeasure) FileStream.SetFailed();
}

void ReadStates(FootprintTrack& track) {
    // A number that isn't used; WriteFootsteps puts a 0 there.
    ReadInt();
    // Two numbers for each footstep, active first and free-form second. The count is the one from
    // the steps block.
    for (int i = 0; i < track.count && FileStream.IsGood(); ++i) {
        for (BitArray* bits : {&track.activeSteps, &track.freeFormSteps})
            if (ReadInt() != 0)
                bits->Set(i);
            else
                bits->Clear(i);
    }
}

// The state of a record without footsteps. Record and track each have their own flag, and both
// have to agree.
void EnterFreeForm(SkeletonRecord& record) {
    record.freeForm = record.footsteps.allFreeForm = 1;
    record.motionEndFrame = 0;
    record.footsteps.Clear();
}

// The layers of a file share the frame rate of its base layer, and what the user answers for that. A layer
// that has a file of its own is asked about itself.
void ConvertTimes(SkeletonRecord& record) {
    FootprintTrack& track = record.footsteps;
    // A file without a usable frame rate is taken to have that of the scene.
    if (track.timeBase < 1) track.timeBase = GetTicksPerFrame();
    if (record.layerBelow && !fileReading.LayerFileMode) {
        // The base layer has to be read first, as it leaves its rate here.
        track.timeBase = fileReading.storedTicksPerFrame;
        return;
    }
    fileReading.storedTicksPerFrame = track.timeBase;
    // Without the question, the conversion goes by what was set before the reading.
    if (fileReading.FootstepFrameRateQuestion) fileReading.FrameRateConversion = AskFootstepFrameRate(record);
    if (fileReading.FrameRateConversion) track.RescaleTimes();
}

// Flights last as long as in the file: the rig takes over its gravity, which grows with the figure.
void TakeGravity(SkeletonRecord& record) {
    const FootprintTrack& track = record.footsteps;
    const float height = ComputeFigureHeight(record);
    // A gravity of 1 for a height of 60 becomes 1.5 on a figure of 90. When one of the three
    // values is missing, the rig keeps its own.
    if (track.refGravity > 0 && track.refHeight > 0 && height > 0)
        record.gravity = track.refGravity / track.refHeight * height;
}

void FinishFootsteps(SkeletonRecord& record) {
    FootprintTrack& track = record.footsteps;
    // Replaces what the file said: the reach has to be that of this figure.
    track.refReach = GetFootReach(record);
    // Each footstep must have its times.
    if (!FileStream.IsGood() || !track.RebuildSideIndex()) {
        FileStream.SetFailed();
        return EnterFreeForm(record);
    }
    // Footsteps from a scene already belong to this rig.
    if (!fileReading.LoadingFromScene) {
        ConvertTimes(record);
        TakeGravity(record);
    }
    // Checked after the conversion, which can move the end. This is no failure: the stream stays
    // good, and the motion goes on without footsteps.
    if (track.count == 0 || track.GetEndTime() >= kEndOfTime) return EnterFreeForm(record);

    track.Rebuild();
    track.UnwrapHeadings();
    // Marks left from the former footsteps would otherwise land on new ones with the same numbers.
    for (BitArray* bits : {&track.startSelected, &track.endSelected, &track.keyedSteps}) bits->ClearAll();
    track.StoreEndTime(record);
    record.freeForm = track.allFreeForm = 0;
}

// The frame-rate dialog

std::intptr_t FrameRateDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM) {
    switch (message) {
        case WM_INITDIALOG:
            CheckRadioButton(dialog, frame_rate_dialog::KeepTimes, frame_rate_dialog::ConvertTimes,
                             fileReading.FrameRateConversionChoice ? frame_rate_dialog::ConvertTimes
                                                                   : frame_rate_dialog::KeepTimes);
            return 1;
        case WM_COMMAND:
            switch (LOWORD(wParam)) {
                case frame_rate_dialog::KeepTimes:
                case frame_rate_dialog::ConvertTimes:
                    // Noted at each click, so the next dialog opens with the same choice.
                    fileReading.FrameRateConversionChoice = LOWORD(wParam) == frame_rate_dialog::ConvertTimes;
                    break;
                case IDOK: EndDialog(dialog, IDOK); break;
            }
            return 1;
        case WM_CLOSE: DestroyWindow(dialog); return 1;
    }
    return 0;
}

}  // namespace

// Gives 0, for no conversion, when the file has the frame rate of the scene. If prompts are kept
// quiet, no dialog appears and the last choice counts.
int AskFootstepFrameRate(SkeletonRecord& record) {
    if (record.footsteps.timeBase == GetTicksPerFrame()) return 0;
    record.footsteps.RebuildSideIndex();
    if (ResolveQuietPromptMode(AskUser) == AskUser)
        DialogBoxParam(resourceLibrary, frame_rate_dialog::Dialog, GetCOREInterface()->MainWindow(),
                       FrameRateDlgProc, 0);
    return fileReading.FrameRateConversionChoice;
}

// Writes the newest layout: matrices without position and heading, and times in ticks. There have
// to be as many matrices as the count says, since the reader goes by the count.
void WriteFootsteps(const FootprintTrack& track) {
    WriteTagged(kSteps, [&] {
        FileStream.WriteInt(track.count);
        for (const Matrix3& matrix : track.matrices)
            for (const float(&row)[3] : matrix.m) FileStream.WritePoint3(row);
    });
    WriteTagged(kTimes, [&] {
        for (int side = 0; side < 2; ++side) {
            if (FileStream.GetMode() == IOProcessor::Text) FileStream.WriteString(kSideLabels[side]);
            WriteSideStepList(track.sideLists[side]);
        }
    });
    WriteTagged(kMeasures, [&] {
        // The counterpart to ReadMeasures: a gravity of 1 is stored as 900.
        for (float value : {track.refReach, track.refHeight, track.refLegLength, track.refPelvisWidth,
                            track.refGravity * kUserGravity})
            FileStream.WriteFloat(value);
    });
    WriteTagged(kStates, [&] {
        FileStream.WriteInt(0);
        for (int i = 0; i < track.count; ++i) {
            FileStream.WriteInt(track.activeSteps.Test(i));
            FileStream.WriteInt(track.freeFormSteps.Test(i));
        }
    });
    WriteTagged(kTicksPerFrame, [&] { FileStream.WriteInt(track.timeBase); });
    // Has to be last, because reading it makes ReadFootsteps finish the track.
    WriteTagged(kEnd);
}

SectionResult ReadFootsteps(SkeletonRecord& record, int tag) {
    FootprintTrack& track = record.footsteps;
    switch (tag) {
        case kSteps: ReadSteps(track); break;
        case kTimes:
            for (StepList& steps : track.sideLists) ReadTimes(steps);
            break;
        case kMeasures: ReadMeasures(track); break;
        case kStates: ReadStates(track); break;
        case kTicksPerFrame: FileStream.ReadInt(&track.timeBase); break;
        case kEnd: FinishFootsteps(record); return SectionEnded;
        // Nothing has been read beyond the tag, so the caller can still offer it to another
        // section.
        default: return NotOfThisSection;
    }
    return SectionGoesOn;
}

}  // namespace kavel
