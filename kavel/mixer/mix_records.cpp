/*
 * Writes a mix as tagged records and reads it back. Within a tag, values bear no names, so writer
 * and reader must go through the same fields in the same order: trackgroups, their tracks, clip
 * rows, clips, and in each clip its curve, time warp and source. Words such as TRACK are read and
 * dropped. What later versions added is read only from files of that version on, so the version
 * has to be known first. The reader keeps trackgroups and host sources to itself until
 * TakeTrackgroups hands them to the mixer, while balance values go there directly.
 */
#include "kavel/mixer/mix_records.h"

#include <algorithm>

#include "kavel/mixer/sources/reservoir.h"
#include "platform/host/base/tab.h"
#include "platform/host/scene/node.h"

namespace kavel {

// It stands before each object name, so what comes before the first one is the name of the clip's
// source.
constexpr char kNameSeparator = '\t';

// Only the version and the mix have words. For another word the tag is left as it was.
bool MIX_IOProcessor::WordToId(const std::string& word, std::uint16_t* tag) const {
    if (word != "MOFLOW_VERSION" && word != "MIXER") return false;
    *tag = std::uint16_t(word == "MIXER" ? mixtag::Mix : mixtag::Version);
    return true;
}

// The reverse of WordToId. Tags without a word, such as those of the balance, give a null pointer.
const char* MIX_IOProcessor::IdToWord(std::uint16_t tag) const {
    return tag == mixtag::Version ? "MOFLOW_VERSION" : tag == mixtag::Mix ? "MIXER" : nullptr;
}

// ---- Writing

void MixWriter::WriteVersion() {
    stream.WriteTag(mixtag::Version);
    stream.WriteInt(kMixFileVersion);
    stream.EndTag();
}

// The shares have a tag of their own beside the mute and the curve. ReadBalance takes either tag
// by itself, so a file may lack one of them.
void MixWriter::WriteBalance(const BaseMixer& mixer) {
    stream.WriteTag(mixtag::Balance);
    stream.WriteInt(mixer.balanceMute);
    WriteWeightCurve(mixer.balanceWeightCurve);
    stream.EndTag();
    stream.WriteTag(mixtag::BalanceShares);
    stream.WriteFloat(mixer.balancePropagation);
    stream.WriteFloat(mixer.balanceLateralRatio);
    stream.EndTag();
}

// One pair for each clip, in the order of ForEachClip and without ids or a count, so a reader has
// to visit the clips in that same order. A clip without a host source, or with an empty span, gets
// 0 and -1: an end before the start.
void MixWriter::WriteHostSpans(const BaseMixer& mixer) {
    stream.WriteTag(mixtag::HostSpans);
    mixer.ForEachClip([&](const MXclip& clip) {
        const auto* const source = dynamic_cast<const TavoRsvrClip*>(clip.source.get());
        const Interval span = source ? source->SpanInFile() : Interval();
        stream.WriteInt(span.IsEmpty() ? 0 : span.Start());
        stream.WriteInt(span.IsEmpty() ? -1 : span.End());
    });
    stream.EndTag();
}

// Files know host objects by their order, which is another one in other scenes. A clip's name, which no
// reader needs, carries theirs: former readers only take lines of this length.
void MixWriter::NameObjects(BaseMixer& mixer) {
    // A list that is too long is dropped as a whole, because a shortened one would lack objects at
    // its end. An object that is null still adds an empty name, which keeps the later names at
    // their places.
    constexpr std::size_t kLongest = 700;
    INodeTab objects;
    mixer.GetNodes(objects);
    for (INode* object : objects) objectNames += kNameSeparator + (object ? object->Name() : std::string());
    if (objectNames.size() > kLongest) objectNames.clear();
}

void MixWriter::WriteTrackgroups(const BaseMixer& mixer) {
    stream.WriteInt(mixer.minimized);
    stream.WriteInt(int(mixer.trackgroups.size()));
    for (const auto& group : mixer.trackgroups) {
        stream.WriteString("TRACKGROUP");
        stream.WriteString(group->name);
        // The size goes before the flags, as the reader makes a filter of that size and then fills
        // it.
        stream.WriteInt(group->filter.Size());
        for (int i = 0; i < group->filter.Size(); ++i) stream.WriteInt(group->filter.Get(i));
        stream.WriteInt(int(group->tracks.size()));
        for (const auto& track : group->tracks) WriteTrack(*track);
        stream.WriteInt(group->minimized);
    }
}

// The type has to come early: from it the reader knows whether a second row follows.
void MixWriter::WriteTrack(const MXtrack& track) {
    stream.WriteString("TRACK");
    for (int value : {track.tracktype, track.mute, track.solo}) stream.WriteInt(value);
    WriteWeightCurve(track.weightCurve);
    WriteRow(track.rowA);
    if (track.tracktype == kTransitionTrack) WriteRow(track.rowB);
}

void MixWriter::WriteRow(const ClipRow& row) {
    stream.WriteString("CLIPROW");
    stream.WriteInt(int(row.size()));
    for (const auto& clip : row) WriteClip(*clip);
}

void MixWriter::WriteClip(const MXclip& clip) {
    stream.WriteString("CLIP");
    for (int value :
         {clip.orgstart, clip.orgend, clip.trimstart, clip.trimend, clip.globstart, clip.globend,
          clip.timeWarpActive, clip.transInpt, clip.prevTransOutpt, clip.transRolling, clip.prevTransRolling})
        stream.WriteInt(value);
    for (float value : {clip.transAngle, clip.transEasein, clip.transEaseout}) stream.WriteFloat(value);
    stream.WriteInt(clip.transFocus);
    stream.WriteInt(clip.preserveHeight);
    WriteWeightCurve(clip.weightCurve);
    WriteTimeWarp(clip.timeWarps);
    if (clip.mixer->IsTavoMixer()) return WriteHostSource(clip);
    // A clip without a source still writes all the fields of one, taken from an empty source, so
    // that the reader stays in step. The cast gives both choices one type, and a reference is
    // passed instead of a copy.
    const RsvrClip none;
    WriteSource(clip.source ? *clip.source : static_cast<const BaseRsvrClip&>(none));
}

// The exchange empties the object names, so they go out once, with the first source that is
// written. Without a file, the name stands in its place. A scene gets the id of the file, other
// streams its file name.
void MixWriter::WriteFile(const AssetUser& file, const std::string& name) {
    const bool inScene = stream.GetMode() == IOProcessor::Scene;
    stream.WriteString(name + std::exchange(objectNames, {}));
    stream.WriteString(!file ? name : inScene ? file.IdText() : file.FileName());
}

void MixWriter::WriteHostSource(const MXclip& clip) {
    const TavoRsvrClip none;
    const BaseRsvrClip& source = clip.source ? *clip.source : static_cast<const BaseRsvrClip&>(none);
    WriteFile(source.file, source.name);
    // The flag tells the reader whether a text for the map file follows.
    stream.WriteInt(bool(source.mapFile));
    if (source.mapFile)
        stream.WriteString(stream.GetMode() == IOProcessor::Scene ? source.mapFile.IdText()
                                                                  : source.mapFile.FileName());
    const ClipTransitionSettings& settings = clip.settings;
    // Both lists precede the sub-blends, whose parents the reader looks up in velocityBlends.
    for (const std::vector<int>* nodes : {&settings.focusNodes, &settings.velocityBlends}) {
        stream.WriteInt(int(nodes->size()));
        for (int node : *nodes) stream.WriteInt(node);
    }
    for (int on : settings.rotation.on) stream.WriteInt(on);
    for (float angle : settings.angles) stream.WriteFloat(angle);
    for (int on : settings.position.on) stream.WriteInt(on);
    stream.WriteInt(int(settings.subBlendNodes.size()));
    for (std::size_t i = 0; i < settings.subBlendNodes.size(); ++i) {
        stream.WriteInt(settings.subBlendNodes[i]);
        stream.WriteInt(settings.FindSubBlendParent(i));
    }
    stream.WriteInt(settings.isSet);
}

// Load options belong to the file group, not to the source, so a source that is in no group writes
// the defaults.
void MixWriter::WriteSource(const BaseRsvrClip& source) {
    WriteFile(source.file, source.name);
    const RsvrFileGroup* group = GetReservoir().FindGroupOfMotionSource(source);
    const ClipLoadOptions options = group ? static_cast<ClipLoadOptions>(*group) : ClipLoadOptions();
    const int hasExtraTracks = source.hostClip != nullptr;
    for (int value : {options.loadOption1, hasExtraTracks, options.loadOption2, options.loadOption3})
        stream.WriteInt(value);
}

// Only current weights and times are stored. The saved ones are set equal to them on reading.
void MixWriter::WriteWeightCurve(const WeightCurve& curve) {
    stream.WriteString("WEIGHTCURVE");
    stream.WriteFloat(curve.defaultWeight);
    stream.WriteInt(int(curve.keys.size()));
    for (const WeightKey& key : curve.keys) {
        stream.WriteFloat(key.weight);
        stream.WriteInt(key.time);
    }
}

void MixWriter::WriteTimeWarp(const TimeWarp& warp) {
    stream.WriteString("TIMEWARP");
    stream.WriteInt(int(warp.points.size()));
    for (const WarpPoint& point : warp.points) {
        stream.WriteInt(point.org);
        stream.WriteInt(point.warp);
    }
}

// ---- Reading

void MixReader::ReadVersion() {
    // A number above the latest known version is read as that version, and zero or less as version
    // 1.
    version = std::clamp(ReadInt(), 1, kMixFileVersion);
}

// Text files below version 13 hold their texts as words, which ReadString isn't used for. Other
// streams use strings whatever their version.
std::string MixReader::ReadText() {
    if (stream.GetMode() == IOProcessor::Text && version < 13) return ReadWord(true);
    std::string text;
    stream.ReadString(&text);
    return text;
}

// Another tag gives false before anything of it is read. Shares outside 0 to 1 are brought to the
// nearer end.
bool MixReader::ReadBalance(int tag) {
    if (tag == mixtag::Balance) {
        mixer.balanceMute = ReadInt();
        ReadWeightCurve(mixer.balanceWeightCurve);
    } else if (tag == mixtag::BalanceShares) {
        mixer.balancePropagation = std::clamp(ReadFloat(), 0.0f, 1.0f);
        mixer.balanceLateralRatio = std::clamp(ReadFloat(), 0.0f, 1.0f);
    } else {
        return false;
    }
    return true;
}

Interval MixReader::ReadHostSpan() {
    // Braces fix the order of the two calls: the start is read first, then the end. As arguments
    // in parentheses they could be read in either order.
    return Interval{ReadTime(), ReadTime()};
}

void MixReader::ReadTrackgroups() {
    trackgroups.clear();
    if (version >= 5) minimized = ReadInt();
    const int count = ReadCount();
    // Each counted loop also asks the stream, so a wrong count in a file that was cut off doesn't
    // go on adding empty entries.
    for (int i = 0; i < count && stream.IsGood(); ++i) {
        trackgroups.push_back(std::make_unique<MXtrackgroup>(&mixer));
        ReadTrackgroup(*trackgroups.back());
    }
}

// The order matters: the trackgroups go in first, then their filters grow to the number of
// objects, then objects are found by name. Sources come last, since they are tied to their clips
// by id.
void MixReader::TakeTrackgroups() {
    mixer.minimized = minimized;
    mixer.trackgroups = std::move(trackgroups);
    INodeTab objects;  // maybe more than the file's mixer had
    mixer.GetNodes(objects);
    for (const auto& group : mixer.trackgroups) group->filter.GrowTo(objects.Count());
    if (!objectNames.empty()) mixer.FindObjectsByName(objectNames);
    for (const HostSource& source : hostSources) mixer.AwaitSource(source.clip, source.file, source.mapFile);
}

void MixReader::ReadTrackgroup(MXtrackgroup& group) {
    constexpr std::size_t kLongestName = 255;
    ReadText();
    group.name = ReadText().substr(0, kLongestName);
    // With a size of 0 the filter stays as it was made. Its entries are then cleared without
    // reading, because the file has none.
    const int size = ReadCount();
    if (size > 0) group.filter = TrackgroupFilter(size);
    for (int i = 0; i < group.filter.Size() && stream.IsGood(); ++i)
        group.filter.Set(i, size ? ReadInt() : 0);
    const int tracks = ReadCount();
    for (int i = 0; i < tracks && stream.IsGood(); ++i) {
        group.tracks.push_back(std::make_unique<MXtrack>(&mixer));
        ReadTrack(*group.tracks.back());
    }
    if (version >= 5) group.minimized = ReadInt();
}

void MixReader::ReadTrack(MXtrack& track) {
    ReadText();
    track.tracktype = ReadInt(kTransitionTrack, kLayerTrack);
    track.mute = ReadInt();
    track.solo = ReadInt();
    ReadWeightCurve(track.weightCurve);
    ReadRow(track.rowA);
    if (track.tracktype == kTransitionTrack) ReadRow(track.rowB);
    // Files don't hold the list of transitions. It is found anew here, when the rows are complete.
    track.FindTransitions(false, true);
}

void MixReader::ReadRow(ClipRow& row) {
    ReadText();
    const int count = ReadCount();
    for (int i = 0; i < count && stream.IsGood(); ++i) {
        row.push_back(std::make_unique<MXclip>(&mixer));
        ReadClip(*row.back());
    }
}

void MixReader::ReadClip(MXclip& clip) {
    ReadText();
    for (int* time :
         {&clip.orgstart, &clip.orgend, &clip.trimstart, &clip.trimend, &clip.globstart, &clip.globend})
        *time = ReadTime();
    // An end before its start fails the whole stream, not just this clip. Equal times are allowed.
    if (clip.trimend < clip.trimstart || clip.globend < clip.globstart) stream.SetFailed();
    clip.timeWarpActive = ReadInt();
    if (version >= 2) {
        clip.transInpt = ReadTime();
        clip.prevTransOutpt = ReadTime();
        clip.transRolling = ReadInt();
        clip.prevTransRolling = ReadInt();
        clip.transAngle = ReadFloat();
    } else {
        clip.SetDefaultTransitions();
    }
    if (version >= 4) {
        clip.transEasein = std::clamp(ReadFloat(), 0.0f, 1.0f);
        // Both eases together stay within 1: an ease-in of 0.7 leaves at most 0.3, so a stored
        // ease-out of 0.5 becomes 0.3.
        clip.transEaseout = std::clamp(ReadFloat(), 0.0f, 1 - clip.transEasein);
        clip.transFocus = ReadInt(0, 4);
        // Only 2 is kept. Any other number, 1 too, becomes 0.
        clip.preserveHeight = ReadInt() == 2 ? 2 : 0;
    }
    ReadWeightCurve(clip.weightCurve);
    ReadTimeWarp(clip.timeWarps);
    // The source comes last in the file, and loading it needs the clip's orgend, which is known by
    // now.
    ReadSource(clip);
}

std::vector<int> MixReader::ReadNodes() {
    std::vector<int> nodes;
    const int count = ReadCount();
    for (int i = 0; i < count && stream.IsGood(); ++i) nodes.push_back(ReadInt());
    return nodes;
}

// The objects of the mixer take the file in when they are all there.
void MixReader::ReadHostSource(MXclip& clip) {
    // Nothing is loaded yet. The files wait in hostSources under the clip's id until
    // TakeTrackgroups passes them on.
    HostSource source{clip.id, AssetOf(ReadText()), {}};
    if (ReadInt()) source.mapFile = AssetOf(ReadText());
    ClipTransitionSettings& settings = clip.settings;
    if (version >= 9) {
        settings.focusNodes = ReadNodes();
        settings.velocityBlends = ReadNodes();
    }
    if (version >= 10) {
        for (int& on : settings.rotation.on) on = ReadInt();
        for (float& angle : settings.angles) angle = ReadFloat();
        for (int& on : settings.position.on) on = ReadInt();
    }
    const int subBlends = version >= 11 ? ReadCount() : 0;
    for (int i = 0; i < subBlends && stream.IsGood(); ++i) {
        settings.subBlendNodes.push_back(ReadInt());
        const int parent = ReadInt();
        // The file gives a parent as a place in velocityBlends, not as a node. With the nodes 4
        // and 7 in that list, parent 1 becomes node 7, while 2 or -1 becomes -1.
        const bool hasParent = parent >= 0 && parent < int(settings.velocityBlends.size());
        settings.subBlendNodesParents.push_back(hasParent ? settings.velocityBlends[parent] : -1);
    }
    if (version >= 12) settings.isSet = ReadInt() != 0;
    hostSources.push_back(source);
}

// Its own name is made anew with the source.
void MixReader::ReadSourceName() {
    const std::string names = ReadText();
    // For Walk, tab, Box01, tab, Box02 the first tab is at 4, so Box01 is taken from 5 up to the
    // tab at 10. No tab follows Box02, so substr runs to the end of the text and the loop stops.
    for (std::size_t start = names.find(kNameSeparator); start != names.npos;) {
        const std::size_t end = names.find(kNameSeparator, ++start);
        objectNames.push_back(names.substr(start, end - start));
        start = end;
    }
}

void MixReader::ReadSource(MXclip& clip) {
    ReadSourceName();
    if (mixer.IsTavoMixer()) return ReadHostSource(clip);
    const AssetUser file = AssetOf(ReadText());
    ClipLoadOptions options;
    options.loadOption1 = ReadInt();
    // The mark for extra tracks is dropped, but it has to be read to reach the options behind it.
    if (version >= 6) ReadInt();
    if (version >= 8) {
        options.loadOption2 = ReadInt();
        options.loadOption3 = ReadInt();
    }
    const SkeletonRecord* figure = mixer.Figure();
    // By now all fields of the source have been read, so a clip that stays without one doesn't put
    // the stream out of step.
    if (!figure || !stream.IsGood()) return;
    Reservoir& reservoir = GetReservoir();
    const RsvrFileGroup* const known = reservoir.FindMotionGroup(file, options);
    const auto earlier = known ? known->FindSourceForFigure(*figure) : nullptr;
    const bool isTold = earlier && earlier->unloaded;  // a missing file is told once
    const int prompts = isTold ? ReportNothing : promptMode;
    clip.source = reservoir.FindOrAddMotionSource(file, *figure, options, prompts, clip.orgend);
    // A file that can't be loaded still gives the clip an unloaded source, which keeps the file
    // and its options with the clip.
    if (!clip.source) clip.source = reservoir.FindOrAddUnloadedMotionSource(file, *figure, options);
    clip.KnowSourceRange();
}

void MixReader::ReadWeightCurve(WeightCurve& curve) {
    ReadText();
    curve.defaultWeight = std::clamp(ReadFloat(), 0.0f, 1.0f);
    // The curve of the balance belongs to the mixer and may still hold keys of the former mix.
    curve.keys.clear();
    const int count = ReadCount();
    for (int i = 0; i < count && stream.IsGood(); ++i) {
        WeightKey& key = curve.keys.emplace_back();
        key.weight = key.savedWeight = std::clamp(ReadFloat(), 0.0f, 1.0f);
        key.time = key.savedTime = ReadTime();
    }
    // Keys are put in order of time, whatever their order in the file. Those at the same time keep
    // the order they had there.
    std::stable_sort(curve.keys.begin(), curve.keys.end(),
                     [](const WeightKey& a, const WeightKey& b) { return a.time < b.time; });
}

void MixReader::ReadTimeWarp(TimeWarp& warp) {
    ReadText();
    const int count = ReadCount();
    for (int i = 0; i < count && stream.IsGood(); ++i) {
        WarpPoint& point = warp.points.emplace_back();
        // Saved values start equal to the current ones, as with weight keys.
        point.org = point.savedOrg = ReadTime();
        point.warp = point.savedWarp = ReadTime();
    }
}

}  // namespace kavel
