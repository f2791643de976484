/*
 * Writes and reads small tagged sections of motion files: the version, the layer count, the nodes
 * that limbs follow, and the description with its preview pictures. A reader gets the tag, answers
 * NotOfThisSection without reading when it isn't its own, and else takes the values in the order
 * in which they were written. All of it goes through the shared FileStream, whose state carries
 * failures.
 */
#include "kavel/files/motions/motion_header.h"

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/host_objects/ik_object_places.h"
#include "kavel/files/motions/motion_file_info.h"
#include "kavel/files/section_io.h"
#include "kavel/files/stream_pictures.h"
#include "platform/host/views/bitmap.h"

namespace kavel {
namespace {

enum HeaderTag : std::uint16_t {
    kRecordCount = 205,
    kFileInfo = 344,
    kObjectSpaceNodes = 349,
    kVersion = 400
};

void WritePreviewThumbnails(const MotionPreview& preview) {
    const TemporaryPicture picture;
    const BitmapInfo info = DescribePicture(picture.Path(), preview.width, preview.height);
    // The count comes first, so that each frame is tried before.
    std::vector<Bitmap*> frames;
    // Frames that SaveFrame refuses drop out here, so with five frames and one refused the count
    // is 4, and the pictures follow without a gap.
    for (int i = 0; i < preview.frameCount && i < kPreviewFrames; ++i)
        if (SaveFrame(preview.frames[i].get(), info)) frames.push_back(preview.frames[i].get());
    FileStream.WriteInt(int(frames.size()));
    // Both loops save to the same temporary picture, so each frame is saved again right before its
    // bytes are taken. The count is already written by now: a frame that fails here has to fail
    // the stream.
    for (Bitmap* frame : frames)
        if (!SaveFrame(frame, info) || !FileStream.WriteFileContents(info.Name())) FileStream.SetFailed();
}

void ReadPreviewThumbnails(MotionPreview& preview) {
    const int count = ReadCount(kPreviewFrames);
    if (count == 0) return;
    const TemporaryPicture picture;
    const BitmapInfo info = DescribePicture(picture.Path(), 1, 1);
    for (int i = 0; i < count && FileStream.IsGood(); ++i) {
        // A picture that can't be taken leaves its slot as it was. The next one is tried unless
        // the stream itself has failed.
        if (!FileStream.ReadFileContents(info.Name())) continue;
        std::unique_ptr<Bitmap, BitmapDeleter> frame(TheManager.Create(info));
        if (frame && frame->Load(info)) preview.frames[i] = std::move(frame);
    }
    // Counts the announced slots, not the loaded pictures: with 5 announced and one unreadable it
    // is 5.
    preview.frameCount = count;
}

}  // namespace

void WriteVersionTag() {
    WriteTagged(kVersion, [] { FileStream.WriteInt(kNewestFileVersion); });
}

SectionResult ReadVersionTag(int tag) {
    if (tag != kVersion) return NotOfThisSection;
    FileStream.ReadInt(&fileReading.FileVersion);
    fileReading.FileIsNewer = fileReading.FileVersion > kNewestFileVersion;
    fileReading.FileIsOlder = fileReading.FileVersion < kNewestFileVersion;
    return SectionGoesOn;
}

void WriteRecordCount(const SkeletonRecord& record) {
    WriteTagged(kRecordCount, [&record] { FileStream.WriteInt(CountLayers(record)); });
}

// No count goes along. The reader takes as many pairs as its own places.limbs has, so both sides
// need the same length.
void WriteLimbObjectSpaceNodes(const IKObjectPlaces& places) {
    WriteTagged(kObjectSpaceNodes, [&] {
        for (const IKObjectPlaces::Place& place : places.limbs) {
            FileStream.WriteInt(place.part);
            FileStream.WriteInt(place.link);
        }
    });
}

SectionResult ReadLimbObjectSpaceNodes(int tag, IKObjectPlaces& places) {
    if (tag != kObjectSpaceNodes) return NotOfThisSection;
    for (IKObjectPlaces::Place& place : places.limbs) {
        FileStream.ReadInt(&place.part);
        FileStream.ReadInt(&place.link);
    }
    return SectionGoesOn;
}

void WriteMotionFileInfo(const MotionFileInfo& info) {
    WriteTagged(kFileInfo, [&] {
        FileStream.WriteInt(int(info.hostObjects.size()));
        for (const std::string& name : info.hostObjects) FileStream.WriteString(name);
        FileStream.WriteInt(int(info.controllers.size()));
        for (const MotionFileInfo::Controller& controller : info.controllers) {
            WriteInts(std::array{controller.part, controller.link, controller.channels});
            FileStream.WriteString(controller.nodeName);
        }
        WritePreviewThumbnails(info.preview);
    });
}

SectionResult ReadMotionFileInfo(int tag, MotionFileInfo& info) {
    if (tag != kFileInfo) return NotOfThisSection;
    info.Clear();
    const int objects = ReadInt();
    for (int i = 0; i < objects && FileStream.IsGood(); ++i)
        FileStream.ReadString(&info.hostObjects.emplace_back());
    const int controllers = ReadInt();
    for (int i = 0; i < controllers && FileStream.IsGood(); ++i) {
        MotionFileInfo::Controller& controller = info.controllers.emplace_back();
        for (int* value : {&controller.part, &controller.link, &controller.channels})
            FileStream.ReadInt(value);
        FileStream.ReadString(&controller.nodeName);
    }
    // A count such as -1 skips its loop unnoticed, so the failure is marked here. The result stays
    // SectionGoesOn, and callers learn of it from the stream.
    if (objects < 0 || controllers < 0) FileStream.SetFailed();
    ReadPreviewThumbnails(info.preview);
    return SectionGoesOn;
}

}  // namespace kavel
