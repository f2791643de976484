// Trackgroups, tracks and clips in files and scenes. One syntax serves both.
#pragma once

#include "kavel/files/record_reader.h"
#include "kavel/mixer/mixer.h"

namespace kavel {

namespace mixtag {
enum Tag : int { Version = 1800, Mix, Balance, BalanceShares, Mixdown, HostSpans };
}

constexpr int kMixFileVersion = 13;

class MIX_IOProcessor : public IOProcessor {
  protected:
    bool WordToId(const std::string& word, std::uint16_t* tag) const override;
    const char* IdToWord(std::uint16_t tag) const override;
};

class MixWriter {
  public:
    explicit MixWriter(IOProcessor& stream) : stream(stream) {}
    void WriteVersion();
    void NameObjects(BaseMixer& mixer);             // in the first clip, for files
    void WriteTrackgroups(const BaseMixer& mixer);  // after whether the mixer is minimized
    void WriteBalance(const BaseMixer& mixer);
    // Of the clips of host objects, in their order: when their sources play in their files.
    void WriteHostSpans(const BaseMixer& mixer);

  private:
    void WriteTrack(const MXtrack& track);
    void WriteRow(const ClipRow& row);
    void WriteClip(const MXclip& clip);
    void WriteSource(const BaseRsvrClip& source);
    void WriteHostSource(const MXclip& clip);
    void WriteFile(const AssetUser& file, const std::string& name);
    void WriteWeightCurve(const WeightCurve& curve);
    void WriteTimeWarp(const TimeWarp& warp);
    IOProcessor& stream;
    std::string objectNames;  // until they are written
};

// Clips get their sources while they are read.
class MixReader : RecordReader {
  public:
    MixReader(IOProcessor& stream, BaseMixer& mixer, int version, int promptMode,
              const std::string& path = {})
        : RecordReader(stream, path), mixer(mixer), version(version), promptMode(promptMode) {}

    void ReadVersion();
    int Version() const { return version; }
    std::string ReadText();
    void ReadTrackgroups();     // after whether the mixer is minimized
    void TakeTrackgroups();     // into the mixer, once the stream has proved good
    bool ReadBalance(int tag);  // false: the tag is another one
    Interval ReadHostSpan();

  private:
    void ReadTrackgroup(MXtrackgroup& group);
    void ReadTrack(MXtrack& track);
    void ReadRow(ClipRow& row);
    void ReadClip(MXclip& clip);
    void ReadSource(MXclip& clip);
    void ReadHostSource(MXclip& clip);
    std::vector<int> ReadNodes();
    void ReadSourceName();
    void ReadWeightCurve(WeightCurve& curve);
    void ReadTimeWarp(TimeWarp& warp);

    BaseMixer& mixer;
    int version;
    int promptMode;
    int minimized = 0;
    std::vector<std::unique_ptr<MXtrackgroup>> trackgroups;
    struct HostSource {
        int clip;  // by id
        AssetUser file, mapFile;
    };
    std::vector<HostSource> hostSources;
    std::vector<std::string> objectNames;  // in the order by which the file counts them
};

}  // namespace kavel
