// Clips and scripts in files and scenes. One syntax serves a rig's flows, shared ones and the scene.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kavel/files/record_reader.h"
#include "kavel/motionflow/clip_list.h"
#include "kavel/motionflow/script.h"

namespace kavel {

namespace flowtag {
enum Tag : int {
    Version = 800,
    General,
    Clips,
    OldTransitions,
    OldTransitionLinks,
    Scripts,
    Participants,
    MotionEnds
};
}

constexpr int kFlowFileVersion = 13;

class MFL_IOProcessor : public IOProcessor {
  protected:
    bool WordToId(const std::string& word, std::uint16_t* tag) const override;
    const char* IdToWord(std::uint16_t tag) const override;
};

// What a file or a scene holds. Items, transitions and layers refer to it alone; items whose clip isn't here
// keep its name.
struct FlowContent {
    std::vector<std::unique_ptr<Snippet>> clips;
    std::vector<std::unique_ptr<Script>> scripts;
    int activeScript = -1;
};

bool ReadFlowFile(const char* path, FlowContent& content);  // false: none, or a damaged one

// Hands over a file's tags, one for each section. False when one is unknown, or the file ends within its
// section.
template <class ReadSection>
bool ReadSections(IOProcessor& stream, ReadSection read) {
    for (;;) {
        const int tag = stream.ReadTag();
        if (!stream.IsGood()) return stream.GetError() == IOProcessor::AtEnd;
        if (!read(tag) || !stream.IsGood()) return false;
    }
}

// Each writes or reads the values of one section.
class FlowWriter {
  public:
    explicit FlowWriter(IOProcessor& stream) : stream(stream) {}
    template <class Action>
    void WriteSection(int tag, Action write) {
        stream.WriteTag(std::uint16_t(tag));
        write();
        stream.EndTag();
    }
    void WriteClips(const ClipList& clips);
    // The clips with what only scenes know of them: where their motions end, wherever they are cut. A file of
    // another frame rate is then read as it was before.
    void WriteSceneClips(const ClipList& clips);
    // distances: by how much their starts are moved apart.
    void WriteScripts(const std::vector<std::unique_ptr<Script>>& scripts, const Script* active,
                      float distances = 1);

  private:
    void WriteTransition(const Transition& transition, int destination);
    void WriteWay(const TranInfo& way);
    void WriteNote(const TranInfo& way);
    IOProcessor& stream;
};

class FlowReader : RecordReader {
  public:
    FlowReader(IOProcessor& stream, int version, const std::string& path = {})
        : RecordReader(stream, path), version(version) {}

    // False for a tag that isn't one of a flow's. Counts and indices that make no sense fail the stream.
    bool ReadSection(int tag, FlowContent& content);
    void ReadClips(FlowContent& content);
    void ReadScripts(FlowContent& content);
    int Version() const { return version; }
    bool HasClips() const { return hasClips; }  // which every file has, as it has scripts
    bool HasScripts() const { return hasScripts; }

  private:
    struct PendingTransition {
        Transition* transition;
        int destination;
    };

    float ReadDegrees();
    std::string ReadText();
    void ReadNote(TranInfo& way);
    void MakeClips(FlowContent& content, int count);
    void ReadClip(Snippet& clip);
    void ReadTransition(Transition& transition);
    void ReadWay(TranInfo& way);
    void ReadScript(FlowContent& content, Script& script);
    void ReadLayer(FlowContent& content, Script& script);
    void ConnectTransitions(FlowContent& content);

    int version;
    bool hasClips = false, hasScripts = false;
    std::vector<PendingTransition> pending;
};

}  // namespace kavel
