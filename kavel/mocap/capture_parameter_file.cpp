// The settings of a conversion in a file of their own: one section of plain values, whose order has grown
// over the versions.
#include <algorithm>
#include <cmath>
#include <string>

#include "kavel/engine/keys/io_processor.h"
#include "kavel/mocap/capture_files.h"
#include "kavel/mocap/mocap_import.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

// Each record begins with its tag: 400 comes before the version number, 600 before the values.
constexpr int VERSION_TAG = 400, SETTINGS_TAG = 600;
constexpr int MOST_LOOPS = 1000;  // more are a damaged number
// A file from 19 on holds the talent files, from 20 on the sliding limits, and one below 21 still
// has the source name. The writer passes NEWEST, so it has to rise with each change of the order.
constexpr int NEWEST = 21, WITH_TALENT_FILES = 19, WITH_SLIDING = 20, WITHOUT_SOURCE = 21;

struct Reader {
    void operator()(int& value) const { FileStream.ReadInt(&value); }
    void operator()(float& value) const {
        constexpr float HIGHEST = 1e7f;
        FileStream.ReadFloat(&value);
        // Sets the stream's failure, which ReadSections checks once after the whole section.
        // Exactly 1e7 still passes.
        if (std::abs(value) > HIGHEST) FileStream.SetFailed();
    }
    void operator()(char (&text)[256]) const {
        std::string read = text;
        FileStream.ReadString(&read);
        CopyText(text, sizeof text, read.c_str());
    }
};

struct Writer {
    void operator()(int value) const { FileStream.WriteInt(value); }
    void operator()(float value) const { FileStream.WriteFloat(value); }
    void operator()(const char* text) const { FileStream.WriteString(text); }
};

// Reader and Writer share this one walk, so what is written is read in the same order. Moving a
// line here makes existing files unreadable; new values go last, behind a version of their own.
template <typename Settings, typename Codec>
void ForEachValue(Settings& settings, int version, const Codec& codec) {
    // Stored by kind, not by part: the tolerances of all parts, then the spacings, then the
    // filters.
    for (auto& part : settings.keyReduction) codec(part.tolerance);
    for (auto& part : settings.keyReduction) codec(part.spacing);
    for (auto& part : settings.keyReduction) codec(part.filter);
    // In a version 20 file the name has to be read even if nobody wants it, or its bytes would be
    // taken for startFrame.
    if (version < WITHOUT_SOURCE) codec(settings.sourceFileName);
    codec(settings.startFrame);
    codec(settings.endFrame);
    codec(settings.loopFrameCount);
    codec(settings.fsZLevel);
    codec(settings.fsVerticalTol);
    codec(settings.fsExtractionTol);
    codec(settings.scaleFactor);
    codec(settings.loop);
    codec(settings.fsUseFlatten);
    codec(settings.fsUseVerticalTol);
    codec(settings.kneeOrient);
    codec(settings.elbowOrient);
    codec(settings.footOrient);
    codec(settings.handOrient);
    codec(settings.upVector);
    codec(settings.fsExtractionMode);
    codec(settings.bufferOnly);
    if (version >= WITH_TALENT_FILES) {
        codec(settings.spareConversionFlag);
        codec(settings.reduceKeys);
        codec(settings.useTalentPoseAdjFile);
        codec(settings.useTalentFigStrucFile);
        codec(settings.talentPoseAdjFile);
        codec(settings.talentFigStrucFile);
    }
    if (version >= WITH_SLIDING) {
        codec(settings.fsSlidingAngle);
        codec(settings.fsSlidingDist);
    }
}

// False for a file that is cut short, of another kind or damaged.
bool ReadSections(MocapSettings& settings) {
    // Without a version record before the settings, the oldest order applies: a source name, but
    // no talent files and no sliding limits.
    int version = 0;
    bool hasSettings = false;
    while (FileStream.IsGood()) {
        const int tag = FileStream.ReadTag();
        // The end of the file shows only when the next tag can't be read. The last line then tells
        // a plain end from a failure.
        if (!FileStream.IsGood()) break;
        if (tag == VERSION_TAG) {
            FileStream.ReadInt(&version);
        } else if (tag == SETTINGS_TAG) {
            ForEachValue(settings, version, Reader());
            if (!FileStream.IsGood() || settings.loopFrameCount > MOST_LOOPS) return false;
            hasSettings = true;
        } else {
            return false;
        }
    }
    return hasSettings && FileStream.GetError() != IOProcessor::Failed;
}

}  // namespace

int SaveMocapParameterFile(MocapImport& import, const char* fileName) {
    if (!FileStream.OpenForWrite(IOProcessor::Binary, fileName)) return 0;
    FileStream.WriteTag(VERSION_TAG);
    FileStream.WriteInt(NEWEST);
    FileStream.WriteTag(SETTINGS_TAG);
    ForEachValue<const MocapSettings>(import, NEWEST, Writer());
    return FileStream.Close();
}

int LoadMocapParameterFile(MocapImport& import, const char* fileName) {
    if (!FileStream.OpenForRead(IOProcessor::Binary, fileName)) return 0;
    // Read into a copy, so a damaged file leaves the import as it was, and values an older version
    // lacks keep their present setting.
    MocapSettings settings = import;
    const bool isRead = ReadSections(settings);
    FileStream.Close();
    if (isRead) static_cast<MocapSettings&>(import) = settings;
    return isRead;
}

}  // namespace kavel
