/*
 * Reads single values from the tagged stream and fails the stream on those out of range, while the
 * caller still gets a usable number. Counts and times are checked by the ReadInt that takes a
 * range.
 */
#include "kavel/files/record_reader.h"

#include <sstream>

#include "platform/host/files/folders.h"

namespace kavel {

int RecordReader::ReadInt() {
    int value = 0;
    stream.ReadInt(&value);
    return value;
}

int RecordReader::ReadInt(int low, int high) {
    const int value = ReadInt();
    if (value >= low && value <= high) return value;
    stream.SetFailed();
    return low;
}

float RecordReader::ReadFloat() {
    float value = 0;
    stream.ReadFloat(&value);
    return value;
}

int RecordReader::ReadCount() {
    constexpr int kMostRecords = 100'000;
    return ReadInt(0, kMostRecords);
}

int RecordReader::ReadTime() {
    constexpr int kLatest = 100'000'000;
    const int time = ReadInt(-kLatest, kLatest);
    // After a failure ReadInt may have returned its lower limit, here -100,000,000, so a failed
    // stream gives time 0 instead.
    return stream.GetError() == IOProcessor::Failed ? 0 : time;
}

std::string RecordReader::ReadWord(bool behindNumber) {
    std::string text;
    if (!behindNumber) {
        stream.ReadWord(&text);
        return text;
    }
    // From "120 walk" the number is dropped and "walk" is returned. A line that lacks either one
    // fails the stream.
    stream.ReadString(&text);
    std::istringstream words(text);
    int number = 0;
    std::string word;
    if (!(words >> number >> word)) stream.SetFailed();
    return word;
}

AssetUser RecordReader::AssetOf(const std::string& text) const {
    IAssetManager& assets = IAssetManager::Get();
    const AssetUser file =
        assets.IsAssetId(text.c_str()) ? assets.AssetById(text.c_str()) : assets.AssetFor(text.c_str());
    // A file that was moved is known by its place from now on: the scene beside which it was found may be
    // saved elsewhere.
    const std::string name = IPathConfigMgr::Get().Normalise(file.FileName());
    std::string folder, found;
    SplitFilename(IPathConfigMgr::Get().Absolute(path), &folder, nullptr, nullptr);
    const bool isThere = name.starts_with('/') && DoesFileExist(name.c_str());
    if (!folder.empty() && !isThere) found = FindMovedFile({folder}, name);
    // Without a find beside the file, the full path decides: for the name "maps/a.bip",
    // "/work/maps/a.bip" ends with it and the asset stays, while "/work/a.bip" counts as moved.
    const bool isMoved = !found.empty() || (file.FullPath(found) && !found.ends_with(name));
    return isMoved ? assets.AssetFor(found.c_str()) : file;
}

}  // namespace kavel
