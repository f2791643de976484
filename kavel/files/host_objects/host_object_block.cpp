// The elements of the block. Each has a tag of its own; the last one holds the objects themselves.
#include <algorithm>
#include <array>
#include <cstdlib>

#include "kavel/engine/keys/file_reading.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/host_objects/host_object_block.h"
#include "kavel/files/host_objects/host_object_elements.h"
#include "kavel/files/host_objects/host_object_roles.h"
#include "kavel/files/section_io.h"
#include "kavel/files/temporary_file.h"

namespace kavel {
namespace {

// From which version on a file holds what.
constexpr int kLinkedSamplesVersion = 29;
// A followed object in an older file ends after its link size, so its link mode and place keep
// what the record starts with.
constexpr int kLinkModeVersion = 31;

constexpr std::uint16_t kSceneTag = 335, kCarrierTag = 342;
// A time of four bytes, then four matrix rows of three four-byte floats: 52 bytes. It has to
// change along with WriteSamples, since ReadSamples derives its limit from it.
constexpr std::size_t kSampleSize = 13 * 4;

struct ElementTag {
    std::uint16_t tag;
    HostObjectRecord::Kind kind;
};
// Read in both directions: the writer looks up the tag by kind, the reader the kind by tag. A kind
// without a row here would be written under tag 0, which the reader doesn't take.
constexpr ElementTag kElementTags[] = {
    {336, HostObjectRecord::RightArmIKObject}, {337, HostObjectRecord::LeftArmIKObject},
    {338, HostObjectRecord::RightLegIKObject}, {339, HostObjectRecord::LeftLegIKObject},
    {340, HostObjectRecord::LinkedToRig},      {341, HostObjectRecord::Free},
    {343, HostObjectRecord::HeadTarget},       {346, HostObjectRecord::AncestorOfIKObject},
    {347, HostObjectRecord::RigParent},        {348, HostObjectRecord::TopOfRigParent}};

void WriteMatrix(const Matrix3& matrix) {
    for (int i = 0; i < 4; ++i) {
        const Point3 row = matrix.Row(i);
        FileStream.WritePoint3(&row.x);
    }
}

Matrix3 ReadMatrix() {
    Matrix3 matrix;
    for (int i = 0; i < 4; ++i) {
        Point3 row;
        FileStream.ReadPoint3(&row.x);
        matrix.SetRow(i, row);
    }
    return matrix;
}

void WriteSamples(const std::vector<HostObjectSample>& samples) {
    FileStream.WriteInt(int(samples.size()));
    for (const HostObjectSample& sample : samples) {
        FileStream.WriteInt(sample.time);
        WriteMatrix(sample.place);
    }
}

// The count is limited by what the rest of the file could hold: with 520 bytes left, 10 samples.
// The cap of 1 << 30 keeps the cast to int in range. A stream that fails ends the loop early, and
// the samples read until then stay in the list.
void ReadSamples(std::vector<HostObjectSample>& samples) {
    const int count = ReadCount(int(std::min<std::size_t>(FileStream.BytesLeft() / kSampleSize, 1u << 30)));
    for (int i = 0; i < count && FileStream.IsGood(); ++i) {
        HostObjectSample& sample = samples.emplace_back();
        FileStream.ReadInt(&sample.time);
        sample.place = ReadMatrix();
        // Widened first, because the absolute value of the lowest int doesn't fit into an int.
        if (std::abs(std::int64_t(sample.time)) > kLatestTime) FileStream.SetFailed();
    }
}

void ReadPlace(HostObjectRecord& record) {
    FileStream.ReadInt(&record.part);
    FileStream.ReadInt(&record.link);
    FileStream.ReadInt(&record.dummyFlag);
}

// Nothing in the file names the fields, so the order here has to match WriteHostObjectElement step
// by step. What an older file lacks is left as the record was constructed.
HostObjectRecord ReadRecord(HostObjectRecord::Kind kind) {
    HostObjectRecord record;
    record.kind = kind;
    FileStream.ReadString(&record.name);
    if (kind == HostObjectRecord::Free) return record;
    if (IsFollowed(kind)) {
        if (kind == HostObjectRecord::AncestorOfIKObject) FileStream.ReadInt(&record.ikPart);
        ReadSamples(record.samples);
        FileStream.ReadFloat(&record.linkSize);
        if (fileReading.FileVersion < kLinkModeVersion) return record;
        const int mode = ReadCount(HostObjectRecord::ParentOfRig);
        record.linkMode = HostObjectRecord::LinkMode(mode);
        // An object without a link has no place in the file; reading one anyway would consume the
        // bytes of what follows.
        if (mode != HostObjectRecord::NotLinked) ReadPlace(record);
        return record;
    }
    ReadPlace(record);
    if (kind == HostObjectRecord::RigParent) FileStream.ReadInt(&record.topFlag);
    record.startOffset = ReadMatrix();
    FileStream.ReadFloat(&record.linkSize);
    record.partOffset = ReadMatrix();
    FileStream.ReadInt(&record.partLinkCount);
    // Without samples the list stays empty, and fitting then takes startOffset as the single
    // place, at the start of the animation.
    if (fileReading.FileVersion >= kLinkedSamplesVersion) ReadSamples(record.samples);
    return record;
}

SubAnimRecord ReadCarrier() {
    SubAnimRecord record;
    record.channel = 0;
    FileStream.ReadString(&record.name);
    for (int* value : {&record.part, &record.link, &record.channel}) FileStream.ReadInt(value);
    return record;
}

void ReadScene(HostObjectAnims& table) {
    FileStream.ReadFloat(&table.figureHeight);
    auto file = std::make_shared<TemporaryFile>("objects.scene");
    // The table shares ownership of the file only if its contents arrived; otherwise the last
    // owner goes at the end of this function.
    if (FileStream.ReadFileContents(file->Path().c_str())) table.sceneFile = std::move(file);
}

}  // namespace

// Writes the newest layout, with link mode and samples, whatever version the record was read from.
// The name comes from the caller; record.name isn't used.
void WriteHostObjectElement(const std::string& name, const HostObjectRecord& record) {
    std::uint16_t tag = 0;
    for (const ElementTag& element : kElementTags)
        if (element.kind == record.kind) tag = element.tag;
    const std::array place{record.part, record.link, record.dummyFlag};
    WriteTagged(tag, [&] {
        FileStream.WriteString(name);
        // Leaves only the lambda, so WriteTagged still gets to finish the element.
        if (record.kind == HostObjectRecord::Free) return;
        if (IsFollowed(record.kind)) {
            if (record.kind == HostObjectRecord::AncestorOfIKObject) FileStream.WriteInt(record.ikPart);
            WriteSamples(record.samples);
            FileStream.WriteFloat(record.linkSize);
            FileStream.WriteInt(record.linkMode);
            if (record.linkMode != HostObjectRecord::NotLinked) WriteInts(place);
            return;
        }
        WriteInts(place);
        if (record.kind == HostObjectRecord::RigParent) FileStream.WriteInt(record.topFlag);
        WriteMatrix(record.startOffset);
        FileStream.WriteFloat(record.linkSize);
        WriteMatrix(record.partOffset);
        FileStream.WriteInt(record.partLinkCount);
        WriteSamples(record.samples);
    });
}

void WriteCarrierElement(const std::string& name, const SubAnimRecord& record) {
    WriteTagged(kCarrierTag, [&] {
        FileStream.WriteString(name);
        WriteInts(std::array{record.part, record.link, record.channel});
    });
}

void WriteSceneElement(float figureHeight, const std::string& path) {
    WriteTagged(kSceneTag, [&] {
        FileStream.WriteFloat(figureHeight);
        FileStream.WriteFileContents(path.c_str());
    });
}

// A tag that belongs to none of the elements is handed back before anything is read from the
// stream, so the caller can still offer it elsewhere.
SectionResult ReadHostObjectBlockTag(HostObjectAnims& table, int tag) {
    if (tag == kSceneTag) {
        ReadScene(table);
        return SectionGoesOn;
    }
    if (tag == kCarrierTag) {
        table.subAnims.push_back(ReadCarrier());
        return SectionGoesOn;
    }
    for (const ElementTag& element : kElementTags) {
        if (element.tag != tag) continue;
        // The node is null at first, as the file knows objects by name only. Entries that still
        // have none when the objects are applied are passed over.
        table.objects.push_back({nullptr, ReadRecord(element.kind)});
        return SectionGoesOn;
    }
    return NotOfThisSection;
}

}  // namespace kavel
