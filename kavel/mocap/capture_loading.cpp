// A file of a recorded person, or of a rig's motion, becomes what the next conversions start from.
#include <algorithm>
#include <optional>
#include <utility>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/node_fitting.h"
#include "kavel/figure/previous_link_counts.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/kept_rig.h"
#include "kavel/files/motions/motion_load_options.h"
#include "kavel/files/motions/motion_loading.h"
#include "kavel/files/settings_file.h"
#include "kavel/mocap/bvh_file.h"
#include "kavel/mocap/capture.h"
#include "kavel/mocap/capture_files.h"
#include "kavel/mocap/conversion_dialog.h"
#include "kavel/mocap/markers/marker_file.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/mocap/name_files.h"
#include "kavel/mocap/resources.h"
#include "kavel/mocap/talent_pose.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

// Without a separator the search gives npos, and adding 1 wraps to 0, so the whole path is the
// name.
std::string NameOf(const std::string& path) {
    return path.substr(path.find_last_of("/\\") + 1);
}

// Lists of names stand behind their text.
std::string Describe(const CaptureProblem& problem) {
    std::string text = LoadResourceText(problem.textId, problem.what);
    const bool isList = problem.textId == int(CaptureText::MissingJoints);
    if (isList) text = GetText(problem.textId) + problem.what;
    // Missing markers get a heading of their own, and the list stands on a line below the text.
    if (problem.textId == int(CaptureText::MissingMarkers)) {
        text = GetText(text::MarkersNeeded) + "\n" + GetText(problem.textId) + "\n" + problem.what;
    }
    return problem.line ? LoadResourceText(text::LineNumber, std::to_string(problem.line)) + text : text;
}

// Unknown names are no fault: what they stand for is left out.
void TellUnknownNames(const std::string& path, const CaptureReading& reading, bool isMarkerFile, bool quiet) {
    // Silent runs get nothing here, not even a line in the log. Past this check a message box is
    // wanted, which is why false is passed on as quiet below.
    if (reading.unknown.empty() || quiet || ResolveQuietPromptMode(AskUser) != AskUser) return;
    std::string names;
    for (const std::string& name : reading.unknown) names += (names.empty() ? "" : ", ") + name;
    TellCaptureProblem(
        path, GetText(isMarkerFile ? text::MarkersUnused : text::JointsUnused) + "\n" + names + "\n", false);
}

// The capture that was loaded before, and what the settings say of it. It comes back unless the new one is
// kept.
class FormerCapture {
  public:
    explicit FormerCapture(MocapImport& import)
        : import(import),
          settings(import),
          capture(import.capture),
          converted(import.converted),
          range(import.convertedRange),
          reference(import.reference) {}
    // Runs on every early return of LoadCaptureFile() once the object exists. Only the fields
    // named here come back; what LoadCaptureSettings() or the dialog put into other settings
    // stays. A new field that loading changes has to be added here, or a cancelled load leaves it
    // altered.
    ~FormerCapture() {
        if (isForgotten) return;
        for (int MocapSettings::*field :
             {&MocapSettings::startFrame, &MocapSettings::endFrame, &MocapSettings::hasCaptureData,
              &MocapSettings::hasMarkerData, &MocapSettings::sourceIsMotionFile,
              &MocapSettings::useTalentFigure, &MocapSettings::applyTalentPose})
            import.*field = settings.*field;
        import.frameTime = settings.frameTime;
        CopyText(import.sourceFileName, sizeof import.sourceFileName, settings.sourceFileName);
        import.capture = capture;
        import.converted = converted;
        import.convertedRange = range;
        import.reference = reference;
    }
    FormerCapture(const FormerCapture&) = delete;
    FormerCapture& operator=(const FormerCapture&) = delete;

    void Forget() { isForgotten = true; }

  private:
    MocapImport& import;
    const MocapSettings settings;
    // Sharing ownership keeps the former captures alive after the import has let go of them.
    // Loading puts a new object in their place and does not change the old one, so no deep copy is
    // needed.
    const std::shared_ptr<const Capture> capture, converted;
    const ConvertedRange range;
    const ReferenceAngles reference;
    bool isForgotten = false;
};

// While a motion file is converted.
class FormerFootsteps {
  public:
    // Stores a bare pointer, so the footsteps must outlive this object. The destructor sets null
    // and not the earlier value, so two of these must not be nested on one place.
    FormerFootsteps(const FootprintTrack*& place, const FootprintTrack* footsteps) : place(place) {
        place = footsteps;
    }
    ~FormerFootsteps() { place = nullptr; }
    FormerFootsteps(const FormerFootsteps&) = delete;
    FormerFootsteps& operator=(const FormerFootsteps&) = delete;

  private:
    const FootprintTrack*& place;
};

// The motion comes without the objects that travel with it. Its base layer is what is converted.
bool LoadMotion(KavMaster& master, const char* path, bool quiet, bool matchStructure) {
    const MotionLoad load{.options = {.MatchFileStructure = matchStructure,
                                      .ZeroFootHeight = motionLoadOptions.ZeroFootHeight,
                                      .LoadHostObjects = 0,
                                      .LoadControllers = 0},
                          .promptMode = quiet ? ReportNothing : AskUser,
                          .waitCursor = false,
                          .undo = false};
    if (!LoadMotionFile(master, path, load)) return false;
    // From here on the record is the base layer, and the end time and the conversion are taken
    // from that.
    master.records.record = &GetBaseLayer(*master.records.record);
    return true;
}

// Touches the import only after the reading gave a capture, so a failure leaves the former one in
// use. ReadCaptureAgain() relies on this, as it has no FormerCapture to put things back.
bool ReadCaptureFile(MocapImport& import, const char* path, bool isMarkerFile, bool quiet) {
    CaptureReadingOptions options{import.scaleFactor, import.upVector, nullptr};
    if (isMarkerFile ? import.useMarkerNameFile : import.useJointNameFile) options.names = &GetUserNames();
    CaptureReading reading = isMarkerFile ? ReadMarkerFile(path, options) : ReadBvhFile(path, options);
    TellUnknownNames(path, reading, isMarkerFile, quiet);
    // A problem alone is no failure: it is told, and the reading still counts if a capture came
    // with it.
    if (reading.problem.textId) TellCaptureProblem(path, Describe(reading.problem), quiet);
    if (!reading.capture) return false;
    // Has to be set before the capture is moved into its shared object, which is const.
    reading.capture->ticksPerFrame = GetTicksPerFrame();
    import.capture = std::make_shared<const Capture>(std::move(*reading.capture));
    import.hasMarkerData = isMarkerFile;
    import.frameTime = import.capture->frameTime;
    return true;
}

}  // namespace

void TellCaptureProblem(const std::string& path, const std::string& text, bool quiet) {
    Interface* host = GetCOREInterface();
    const std::string message = NameOf(path) + "\n" + text;
    // A quiet load logs a warning; one that was not asked to be quiet, but may not prompt, logs an
    // error. The message goes through "%s" so that a percent sign in a file name is not taken for
    // a format.
    if (quiet || ResolveQuietPromptMode(AskUser) != AskUser)
        host->Log(quiet ? Interface::LOG_WARNING : Interface::LOG_ERROR, true, GetText(text::Title).c_str(),
                  "%s", message.c_str());
    else
        MessageBox(host->MainWindow(), message.c_str(), GetText(text::Title).c_str(), MB_ICONEXCLAMATION);
}

int ReadCaptureAgain(MocapImport& import) {
    // A copy, because the reading replaces import.capture and may thereby destroy the capture that
    // holds the name. There must be a capture already.
    const std::string path = import.capture->sourceFileName;
    return ReadCaptureFile(import, path.c_str(), import.hasMarkerData, true);
}

// Refuses while a conversion is running. The reconvert mode covers both the question and the
// conversion and is cleared whatever they answer; a cancelled question skips the conversion.
bool ReconvertCapture(MocapImport& import, KavMaster& master) {
    if (!import.hasCaptureData || import.isConverting) return false;
    LoadCaptureSettings();
    import.reconvertMode = 1;
    const bool isDone = AskHowToConvert(import) && ConvertMotionCapture(import, master, false);
    import.reconvertMode = 0;
    return isDone;
}

// Reads the file, settles the range, asks if it may, loads the talent files and converts. Up to
// the call of former.Forget() each return brings the former capture back. Failed means that the
// load could not start or the kind of file is unknown; Cancelled covers reading, asking and
// converting that did not go through.
CaptureLoad MocapImport::LoadCaptureFile(KavMaster& master, const char* path,
                                         const CaptureLoadOptions& options) {
    if (isConverting || !master.records.record || !path) return CaptureLoad::Failed;
    const bool quiet = options.quiet || batchMode, convert = options.convert;
    FormerCapture former(*this);
    LoadCaptureSettings();
    // Optional, so that it can be ended before the function returns, as the last branch needs.
    std::optional<KeptRig> rig(*master.records.record);

    const FileKindCode kind = FileKindFromExtension(path);
    sourceIsMotionFile = kind == FileKindCode::Motion;
    // A motion file without footsteps takes away those that are to stay.
    FootprintTrack steps;
    steps.CopyFrom(master.records.record->footsteps);
    // Declared after steps, so it is destroyed first, and formerFootsteps never points to a track
    // that is gone. For captures it stays null.
    const FormerFootsteps keepsSteps(formerFootsteps, sourceIsMotionFile ? &steps : nullptr);
    if (sourceIsMotionFile) {
        if (!LoadMotion(master, path, quiet, options.matchStructure)) return CaptureLoad::Cancelled;
        // A motion file is converted from the rig's record, so no capture may be left that would
        // set the length below.
        capture = converted = nullptr;
        hasMarkerData = 0;
    } else if (kind == FileKindCode::Markers || kind == FileKindCode::Bvh) {
        if (!ReadCaptureFile(*this, path, kind == FileKindCode::Markers, quiet))
            return CaptureLoad::Cancelled;
    } else {
        return CaptureLoad::Failed;
    }
    CopyText(sourceFileName, sizeof sourceFileName, path);
    if (!batchMode) statusText = GetText(text::Converting) + NameOf(path) + "...";

    const int frame = GetTicksPerFrame();
    startFrame = 0;
    // Both ends are in ticks, not frames: 120 frames of 160 ticks end at 19200.
    endFrame = capture ? frame * capture->frameCount : GetMotionEndTime(*master.records.record);
    const bool mayAsk = options.askRange && convert && ResolveQuietPromptMode(AskUser) == AskUser;
    // Where nobody is asked, the range chosen beforehand applies, except in a batch, which takes
    // whole files. An end of 0 or less means the file's own end. With a file end of 19200, a
    // chosen 8000 is taken and 30000 is cut to 19200.
    if (!mayAsk && !batchMode) {
        startFrame = chosenRange.start;
        if (chosenRange.end > 0) endFrame = std::min(endFrame, chosenRange.end);
    }
    if (mayAsk && !AskHowToConvert(*this)) return CaptureLoad::Cancelled;
    if (!LoadTalentFiles(*this)) return CaptureLoad::Cancelled;
    if (convert && !ConvertMotionCapture(*this, master, quiet)) return CaptureLoad::Cancelled;
    hasCaptureData = 1;
    // From here on the new capture stays; nothing after this may fail.
    former.Forget();
    // If only the buffer is wanted, the rig must end up as it was before. For a capture that
    // happens when rig goes out of scope at the return; a motion file was loaded into the rig
    // itself and needs more steps.
    if (!bufferOnly || !convert) {
        rig->Forget();
    } else if (sourceIsMotionFile) {
        // The file may have brought a figure of its own.
        StorePreviousLinkCounts(master.records.record);
        // Ended here and not at the return, because the nodes must be fitted to the record that is
        // put back. The link counts are stored first, while the loaded record is still in place.
        rig.reset();
        FitNodesToRecord(master);
    }
    return CaptureLoad::Loaded;
}

}  // namespace kavel
