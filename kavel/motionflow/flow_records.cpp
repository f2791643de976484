/*
 * Writes and reads the records of a motion flow, as words in a text file or as chunks in a scene.
 * FlowWriter puts out the current layout; FlowReader also takes older ones, asking the version
 * before each field that came or went. So a change to the order of fields has to be made on both
 * sides and needs a new version. Links are stored as indices or names: transitions are connected
 * once all clips are read, scripts exist before their layers are read, and items look for clips
 * that must be there already.
 */
#include "kavel/motionflow/flow_records.h"

#include <algorithm>
#include <cstring>

#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/values.h"
#include "kavel/engine/math/vectors.h"

namespace kavel {
namespace {

// Stands for an empty note in the file; ReadNote turns it back into an empty one.
constexpr const char* kEmptyNote = "---";

// Null for an index outside the list, so the -1 that is written for a missing target is read back
// as none.
template <class T>
T* At(const std::vector<std::unique_ptr<T>>& list, int index) {
    return index >= 0 && index < int(list.size()) ? list[index].get() : nullptr;
}

}  // namespace

// Two words lead to the clips' tag, but IdToWord gives only CLIPS for it, so SNIPPETS is
// understood and not written.
bool MFL_IOProcessor::WordToId(const std::string& word, std::uint16_t* tag) const {
    constexpr std::pair<const char*, int> kWords[] = {{"MOFLOW_VERSION", flowtag::Version},
                                                      {"GENERAL", flowtag::General},
                                                      {"CLIPS", flowtag::Clips},
                                                      {"SNIPPETS", flowtag::Clips},
                                                      {"SCRIPTS", flowtag::Scripts}};
    for (const auto& [name, id] : kWords) {
        if (word != name) continue;
        *tag = std::uint16_t(id);
        return true;
    }
    return false;
}

// Tags without a word here, such as the motion ends, give null.
const char* MFL_IOProcessor::IdToWord(std::uint16_t tag) const {
    switch (tag) {
        case flowtag::Version: return "MOFLOW_VERSION";
        case flowtag::General: return "GENERAL";
        case flowtag::Clips: return "CLIPS";
        case flowtag::Scripts: return "SCRIPTS";
    }
    return nullptr;
}

// ---- Writing

void FlowWriter::WriteNote(const TranInfo& way) {
    stream.WriteString(*way.note ? way.note : kEmptyNote);
}

// The leading word is only a label, which ReadWay reads and drops. The fields after it have to
// keep the order in which ReadWay takes them.
void FlowWriter::WriteWay(const TranInfo& way) {
    stream.WriteString("SUBTRANSITION");
    stream.WriteFloat(way.angle);
    stream.WriteInt(way.probability);
    stream.WriteFloat(way.cost);
    for (int value : {way.sourceStart, way.destStart, way.length, way.sourceState, way.destState})
        stream.WriteInt(value);
    stream.WriteFloat(way.easeFrom);
    stream.WriteFloat(way.easeTo);
    stream.WriteInt(way.focus);
    WriteNote(way);
}

void FlowWriter::WriteTransition(const Transition& transition, int destination) {
    stream.WriteString("TRANSITION");
    stream.WriteInt(destination);
    stream.WriteFloat(transition.angle);
    stream.WriteInt(transition.probability);
    stream.WriteFloat(transition.cost);
    for (int value : {transition.sourceStart, transition.destStart, transition.length, transition.sourceState,
                      transition.destState})
        stream.WriteInt(value);
    stream.WriteFloat(transition.easeFrom);
    stream.WriteFloat(transition.easeTo);
    stream.WriteInt(transition.focus);
    // The number of ways comes before the note, and the ways after it. Which of them is current
    // isn't written; ReadTransition finds it again by comparing times and note.
    stream.WriteInt(int(transition.tranInfos.size()));
    WriteNote(transition);
    for (const TranInfo& way : transition.tranInfos) WriteWay(way);
}

void FlowWriter::WriteClips(const ClipList& clips) {
    const bool inScene = stream.GetMode() == IOProcessor::Scene;
    stream.WriteInt(clips.Count());
    for (const auto& clip : clips) {
        stream.WriteString("CLIP");
        stream.WriteString(clip->clipName);
        // A scene refers to the clip's file by its id text, a flow file by its name.
        stream.WriteString(inScene ? clip->fileName.IdText() : clip->fileName.FileName());
        for (int value : {clip->posX, clip->posY, clip->start, clip->end, clip->active,
                          int(clip->transitions.size()), clip->randomStart, clip->randomStartProbability})
            stream.WriteInt(value);
        for (const auto& transition : clip->transitions)
            WriteTransition(*transition, clips.GetSnippetIndex(transition->toSnippet));
    }
}

// The ends of the motions follow as bare numbers, one for each clip in the order of the list,
// without a count.
void FlowWriter::WriteSceneClips(const ClipList& clips) {
    WriteSection(flowtag::Clips, [&] { WriteClips(clips); });
    WriteSection(flowtag::MotionEnds, [&] {
        for (const auto& clip : clips) stream.WriteInt(clip->LastMotionEnd());
    });
}

void FlowWriter::WriteScripts(const std::vector<std::unique_ptr<Script>>& scripts, const Script* active,
                              float distances) {
    // Gives -1 for no script or one that isn't in the list; that is how a flow without an active
    // script is written.
    const auto indexOf = [&](const Script* script) {
        for (std::size_t i = 0; i < scripts.size(); ++i)
            if (scripts[i].get() == script) return int(i);
        return -1;
    };
    stream.WriteInt(int(scripts.size()));
    stream.WriteInt(indexOf(active));
    for (const auto& script : scripts) {
        stream.WriteString("SCRIPT");
        stream.WriteString(script->name);
        // The factor applies to the start position alone; rotation and times are written as they
        // are.
        const Point3 place = script->startPos * distances;
        const Vec start = {place.x, place.y, place.z};
        stream.WritePoint3(start.Floats());
        stream.WriteFloat(script->startRot);
        stream.WriteInt(script->startFrame);
        stream.WriteInt(int(script->items.size()));
        for (const ScriptItem& item : script->items) {
            // An item whose clip wasn't found when it was read writes that clip's name again, so
            // the reference survives loading and saving.
            stream.WriteString(item.snippet ? item.snippet->clipName : item.pendingClipName);
            stream.WriteInt(item.tranIndex);
        }
        stream.WriteInt(int(script->layers.size()));
        for (const auto& layer : script->layers) {
            stream.WriteString("LAYER");
            stream.WriteInt(indexOf(layer->script));
            stream.WriteFloat(layer->weight);
            stream.WriteInt(layer->startTime);
            stream.WriteInt(layer->secondTime);
            for (int setting : layer->settings) stream.WriteInt(setting);
        }
    }
}

// ---- Reading

float FlowReader::ReadDegrees() {
    // Before version 4 angles were stored in radians: 1.5708 is read as 90.
    return ReadFloat() * (version < 4 ? kDegreesPerRadian : 1);
}

std::string FlowReader::ReadText() {
    // Only text files before version 13 are read word by word; scenes and later files hold whole
    // strings.
    if (stream.GetMode() == IOProcessor::Text && version < 13) return ReadWord(version >= 9);
    std::string text;
    stream.ReadString(&text);
    return text;
}

void FlowReader::ReadNote(TranInfo& way) {
    const std::string note = ReadText();
    std::strncpy(way.note, note == kEmptyNote ? "" : note.c_str(), sizeof way.note - 1);
}

void FlowReader::ReadWay(TranInfo& way) {
    if (version >= 7) ReadText();
    way.angle = ReadDegrees();
    if (version >= 10) way.probability = ReadInt();
    if (version >= 11) way.cost = ReadFloat();
    for (int* time : {&way.sourceStart, &way.destStart, &way.length}) *time = ReadTime();
    way.sourceState = ReadInt();
    way.destState = ReadInt();
    way.easeFrom = ReadFloat();
    way.easeTo = ReadFloat();
    // Older files say nothing of the focus, so it is left to the automatic choice.
    way.focus = version >= 12 ? ReadInt() : int(FocusAutomatic);
    ReadNote(way);
}

void FlowReader::ReadTransition(Transition& transition) {
    ReadText();
    // The target is only an index so far, since its clip may not have been read yet.
    // ConnectTransitions resolves it.
    pending.push_back({&transition, ReadInt()});
    if (version < 2) {
        transition.active = ReadInt();
    } else {
        transition.angle = ReadDegrees();
    }
    if (version >= 10) transition.probability = ReadInt();
    if (version >= 11) transition.cost = ReadFloat();
    // Rounded here but not in ReadWay, so the search for the current way below has to round the
    // ways' times before it compares them.
    for (int* value : {&transition.sourceStart, &transition.destStart, &transition.length})
        *value = RoundToFrame(ReadTime());
    transition.sourceState = ReadInt();
    transition.destState = ReadInt();
    transition.easeFrom = ReadFloat();
    transition.easeTo = ReadFloat();
    if (version >= 12) transition.focus = ReadInt();
    // The first layout ends here and has no list of ways; the values just read become the single
    // one.
    if (version < 2) {
        transition.TransitionToInfo(0);
        return;
    }
    int current = 0;
    if (version < 7) current = ReadInt();
    const int ways = ReadCount();
    ReadNote(transition);
    // At least one way is made even for a count of 0, as other code reads tranInfos[0] without
    // asking.
    transition.tranInfos.assign(std::max(ways, 1), TranInfo());
    if (ways == 0) {
        transition.TransitionToInfo(0);
        return;
    }
    for (int i = 0; i < ways && stream.IsGood(); ++i) ReadWay(transition.tranInfos[i]);
    // The first way stays the choice when none matches.
    const TranInfo* best = &transition.tranInfos[0];
    // The values of the current way stand before the list, but not which one it is.
    if (version >= 7)
        for (const TranInfo& way : transition.tranInfos)
            if (RoundToFrame(way.sourceStart) == transition.sourceStart &&
                RoundToFrame(way.destStart) == transition.destStart &&
                std::strcmp(way.note, transition.note) == 0) {
                best = &way;
                break;
            }
    // Before version 7 the file gives the index itself; one that is out of range, such as 5 among
    // 3 ways, falls back to 0.
    transition.currentTranInfo =
        version < 7 && current > 0 && current < ways ? current : int(best - transition.tranInfos.data());
    transition.InfoToTransition(transition.currentTranInfo);
}

void FlowReader::ReadClip(Snippet& clip) {
    ReadText();
    // Longer names are cut, not refused.
    clip.clipName = ReadText().substr(0, kMaxClipNameLength);
    clip.fileName = AssetOf(ReadText());
    clip.posX = ReadInt();
    clip.posY = ReadInt();
    if (version < 7) clip.boxWidth = ReadInt();
    clip.start = ReadTime();
    clip.end = ReadTime();
    if (version >= 5) clip.active = ReadInt();
    const int transitions = ReadCount();
    if (version >= 10) {
        clip.randomStart = ReadInt();
        clip.randomStartProbability = ReadInt();
    }
    // The count comes from the file, so the loop also ends when the stream fails.
    for (int i = 0; i < transitions && stream.IsGood(); ++i) {
        clip.transitions.push_back(std::make_unique<Transition>());
        clip.transitions.back()->fromSnippet = &clip;
        ReadTransition(*clip.transitions.back());
    }
}

void FlowReader::MakeClips(FlowContent& content, int count) {
    for (int i = 0; i < count; ++i) content.clips.push_back(std::make_unique<Snippet>());
}

void FlowReader::ReadClips(FlowContent& content) {
    hasClips = true;
    pending.clear();
    // From version 7 the section begins with its own count. Before that the clips were made by the
    // general section, which has to come first, and are only filled here.
    if (version >= 7) {
        content.clips.clear();
        const int count = ReadCount();
        for (int i = 0; i < count && stream.IsGood(); ++i) {
            MakeClips(content, 1);
            ReadClip(*content.clips.back());
        }
    } else {
        for (const auto& clip : content.clips) {
            if (!stream.IsGood()) break;
            ReadClip(*clip);
        }
    }
    ConnectTransitions(content);
}

// Those that lead nowhere, and second ones to the same clip, are dropped.
void FlowReader::ConnectTransitions(FlowContent& content) {
    for (const PendingTransition& link : pending)
        link.transition->toSnippet = At(content.clips, link.destination);
    // The entries point to transitions that may be deleted next, so the list is emptied first.
    pending.clear();
    for (const auto& clip : content.clips)
        std::erase_if(clip->transitions, [&](const auto& transition) {
            return !transition->toSnippet || clip->GetTransitionTo(transition->toSnippet) != transition.get();
        });
}

void FlowReader::ReadLayer(FlowContent& content, Script& script) {
    if (version >= 7) ReadText();
    auto layer = std::make_unique<Layer>();
    // Can be resolved at once, even for a script that comes later, because ReadScripts makes all
    // of them before it reads the first.
    layer->script = At(content.scripts, ReadInt());
    layer->weight = ReadFloat();
    layer->startTime = ReadTime();
    layer->secondTime = ReadTime();
    layer->settings[0] = ReadInt();
    layer->settings[1] = ReadInt();
    // Layers before version 6 hold eight more numbers, six after the second setting and two after
    // the fifth. They are read only to reach what follows; for later versions this does nothing.
    const auto skip = [&](int values) {
        while (version < 6 && values-- > 0) ReadInt();
    };
    skip(6);
    for (int i = 2; i < 5; ++i) layer->settings[i] = ReadInt();
    skip(2);
    layer->settings[5] = ReadInt();
    script.layers.push_back(std::move(layer));
}

void FlowReader::ReadScript(FlowContent& content, Script& script) {
    ReadText();
    script.name = ReadText().substr(0, kMaxScriptNameLength);
    Vec start = {0, 0, 0};
    if (version >= 2) stream.ReadPoint3(start.Floats());
    // So far away nothing can be shown: the file is damaged. A scene isn't lost for it.
    constexpr float FARTHEST = 1e9f;
    // Written as a negated comparison so that a length that isn't a number fails as well.
    if (stream.GetMode() == IOProcessor::Text && !(Length(start) < FARTHEST)) stream.SetFailed();
    script.startPos = Point3(start.x, start.y, start.z);
    if (version >= 3) script.startRot = ReadDegrees();
    if (version >= 4) script.startFrame = ReadTime();
    const int items = ReadCount();
    for (int i = 0; i < items && stream.IsGood(); ++i) {
        ScriptItem& item = script.items.emplace_back();
        const std::string name = ReadText();
        for (const auto& clip : content.clips)
            if (!item.snippet && clip->clipName == name) item.snippet = clip.get();
        // The name is kept for an item whose clip isn't there, and WriteScripts puts it out again.
        if (!item.snippet) item.pendingClipName = name;
        if (version >= 2) item.tranIndex = ReadInt();
    }
    // Version 1 has no layers, so nothing more of the script follows.
    if (version < 2) return;
    const int layers = ReadCount();
    for (int i = 0; i < layers && stream.IsGood(); ++i) ReadLayer(content, script);
}

void FlowReader::ReadScripts(FlowContent& content) {
    hasScripts = true;
    content.scripts.clear();
    const int count = ReadCount();
    // Stored unchecked; MoFlow::TakeContent tests the range before it uses the index.
    content.activeScript = ReadInt();
    // All scripts are made before any is read, so that layers can point to later ones.
    for (int i = 0; i < count && stream.IsGood(); ++i) content.scripts.push_back(std::make_unique<Script>());
    for (const auto& script : content.scripts) {
        if (!stream.IsGood()) return;
        ReadScript(content, *script);
    }
}

// Sections may come in separate calls, but each builds on those before it: the version first, then
// the clips, then what refers to them. An unknown tag gives false.
bool FlowReader::ReadSection(int tag, FlowContent& content) {
    switch (tag) {
        case flowtag::Version: version = ReadInt(); return true;
        case flowtag::General:
            // This number isn't used, but has to be read to reach the count.
            if (version < 7) ReadInt();
            content.clips.clear();
            MakeClips(content, ReadCount());
            return true;
        case flowtag::Clips: ReadClips(content); return true;
        case flowtag::OldTransitions:
            // Reads into the transitions that the clips already have, in their order; no new ones
            // are made here.
            for (const auto& clip : content.clips)
                for (const auto& transition : clip->transitions) ReadTransition(*transition);
            ConnectTransitions(content);
            return true;
        case flowtag::OldTransitionLinks:
            for (const auto& clip : content.clips)
                for (const auto& transition : clip->transitions) {
                    // Two numbers are passed over before the target's index. An index outside the
                    // list leaves the link as it was.
                    ReadInt();
                    ReadInt();
                    if (Snippet* destination = At(content.clips, ReadInt()))
                        transition->toSnippet = destination;
                }
            return true;
        case flowtag::Scripts: ReadScripts(content); return true;
        case flowtag::MotionEnds:
            // Has no count of its own, so the clips must have been read before, in the order in
            // which they were written.
            for (const auto& clip : content.clips) clip->motionEnd = ReadInt();
            return true;
    }
    return false;
}

}  // namespace kavel
