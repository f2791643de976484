// Files of host animation become clips of a mixer's master. The host loads a file onto the mixed objects,
// where the slaves catch what is meant for their tracks.
#include <algorithm>

#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/temporary_file.h"
#include "kavel/hostmixer/clip_association.h"
#include "kavel/hostmixer/clip_map_repair.h"
#include "kavel/hostmixer/node_picker.h"
#include "kavel/hostmixer/resources.h"
#include "kavel/hostmixer/track_controllers.h"
#include "kavel/mixer/commands/mixer_menus.h"
#include "kavel/mixer/sources/mixer_sources.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/files/folders.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Holds for the whole name: NewTavoSourceName shortens the file's name to make room for the number
// behind it.
constexpr std::size_t kLongestName = 63;

// Fills path when the file is found. Otherwise path is of no use, and the user hears of it only if
// the resolved prompt mode is AskUser.
bool FindFile(const AssetUser& asset, int promptMode, std::string& path) {
    if (asset.FullPath(path)) return true;
    if (ResolveQuietPromptMode(promptMode) == AskUser) ReportFileError(asset.FileName());
    return false;
}

bool HoldsAnimation(IAnimationFiles& files, const std::string& path) {
    const auto names = files.NodeNames(path.c_str());
    // The arrays of each pair belong to the caller and are freed here. The list itself keeps its
    // length, so the answer below still tells whether the file named any nodes.
    for (const auto& [name, second] : names) {
        delete[] name;
        delete[] second;
    }
    return !names.empty();
}

// Around a load: every slave has a proxy, and the host knows that it is busy.
class LentProxies {
  public:
    explicit LentProxies(const MasterTavoClip& master, IAnimationFiles& files)
        : slaves(master.slaves), files(files) {
        files.SetBusy(1);
        for (SlaveControl* slave : slaves)
            if (slave) slave->LendProxy();
    }
    ~LentProxies() {
        for (SlaveControl* slave : slaves)
            if (slave) slave->TakeProxy();
        files.SetBusy(0);
    }
    LentProxies(const LentProxies&) = delete;
    LentProxies& operator=(const LentProxies&) = delete;

    // What the slaves have caught.
    std::vector<TrackKey> CaughtTracks() const {
        // Has to be called while the proxies are still lent, as the destructor takes them back.
        // Empty places among the slaves and slaves without a proxy are left out.
        std::vector<TrackKey> tracks;
        for (SlaveControl* slave : slaves)
            if (slave && slave->HasProxy())
                tracks.push_back({slave->GetProxyControl(), slave, 0, slave->name, slave->slaveFlags,
                                  slave->filterIndex, slave->node});
        return tracks;
    }

  private:
    // A copy, so that the destructor takes the proxies back from the same slaves that the
    // constructor lent them to, even if the master's own list changes during the load.
    const MasterTavoClip::Slaves slaves;
    IAnimationFiles& files;
    // As a member it exists before the constructor's body lends the first proxy, and ends only
    // after the destructor's body has taken back the last one.
    const HostWalk quiet;
};

// The host puts a file's tracks into all that the objects have. Those that aren't mixed keep their own.
class UnmixedTracks {
  public:
    UnmixedTracks(const MasterTavoClip& master, const std::vector<INode*>& nodes) {
        ListedTracks(nodes).ForEach([&](int, const XMLAnimTreeEntry& track) {
            // A track counts as mixed when its controller is one of the master's slaves. Those are
            // left out here, since the load is meant to reach them.
            const bool isMixed =
                std::find(master.slaves.begin(), master.slaves.end(), track.GetAnim()) != master.slaves.end();
            auto* const control = static_cast<Control*>(track.GetAnim()->GetInterface(INTERFACE_CONTROL));
            if (!isMixed && control) tracks.push_back({track.GetClient(), track.GetSubNumber(), control});
        });
    }
    // Only tracks whose controller is another one than before are assigned again, so what the load
    // didn't touch stays untouched.
    ~UnmixedTracks() {
        for (const Track& track : tracks)
            if (track.holder->SubAnim(track.subNum) != track.control)
                track.holder->AssignController(track.control, track.subNum);
    }
    UnmixedTracks(const UnmixedTracks&) = delete;
    UnmixedTracks& operator=(const UnmixedTracks&) = delete;

  private:
    struct Track {
        Animatable* holder;
        int subNum;
        Control* control;
    };
    // Members outlive the destructor's body, so this one spans the load as well as the putting
    // back, during which the plain pointers in tracks are used.
    const PluginCall keepsReplaced;
    std::vector<Track> tracks;
};

}  // namespace

// ---- Sources

HostClip::HostClip(MasterTavoClip& master, int index) : index(index), master(&master) {}

// The clip in the master lives as long as its HostClip: when the last one who shares this object
// lets go, the clip is taken off. If the master is gone, there is nothing to take it from.
HostClip::~HostClip() {
    if (MasterTavoClip* const owner = Master()) owner->RemoveClip(index);
}

MasterTavoClip* HostClip::Master() const {
    return static_cast<MasterTavoClip*>(master.Get());
}

MasterTavoClip* TavoRsvrClip::ClipMaster() const {
    return static_cast<MasterTavoClip*>(clipMaster.Get());
}

// With a living master the range is that of its clip. A source that never got a host clip answers
// with the length of its former span, moved to zero: 100 to 260 becomes 0 to 160. It fails when
// the master of a host clip is gone, or when there is neither a host clip nor a former span.
bool TavoRsvrClip::GetTimeRange(ClipSpan& range) const {
    MasterTavoClip* const master = hostClip ? hostClip->Master() : nullptr;
    if (!master && (hostClip || formerSpan.IsEmpty())) return false;
    const Interval keys =
        master ? master->GetClipRange(hostClip->index) : Interval(0, formerSpan.End() - formerSpan.Start());
    range = {keys.Start(), keys.End()};
    return true;
}

// In the file's own times, unlike GetTimeRange, which moves the former span to zero. That span
// also stands in when the master or its clip is gone.
Interval TavoRsvrClip::SpanInFile() const {
    const MasterTavoClip* const master = hostClip ? hostClip->Master() : nullptr;
    const TavoClip* const clip = master ? master->Clip(hostClip->index) : nullptr;
    return clip ? clip->SpanInFile() : formerSpan;
}

// Both have to match, as one file may move the objects of several mixers, or the same ones through
// different maps. A source whose master is gone matches none.
std::shared_ptr<TavoRsvrClip> TavoRsvrFileGroup::FindSource(const MasterTavoClip& master,
                                                            const AssetUser& mapFile) const {
    for (const auto& source : sources)
        if (source->ClipMaster() == &master && source->mapFile == mapFile) return source;
    return nullptr;
}

TavoRsvrFileGroup* Reservoir::FindTavoGroup(const AssetUser& file) const {
    for (const auto& group : tavoGroups)
        if (group->file == file) return group.get();
    return nullptr;
}

// A new group goes to the end and has no sources yet. FindOrAddTavoSource counts on that place
// when it takes a failed one off again.
TavoRsvrFileGroup& Reservoir::FindOrAddTavoGroup(const AssetUser& file) {
    if (TavoRsvrFileGroup* const known = FindTavoGroup(file)) return *known;
    TavoRsvrFileGroup& group = *tavoGroups.emplace_back(std::make_unique<TavoRsvrFileGroup>());
    group.file = file;
    return group;
}

// walk_1, walk_2 and so on, as for motions.
std::string Reservoir::NewTavoSourceName(const TavoRsvrFileGroup& group) const {
    std::string base;
    SplitFilename(group.file.FileName(), nullptr, &base, nullptr);
    // Looks through the groups of all host files, not just this one, since two files in different
    // folders may have the same name.
    const auto isTaken = [&](const std::string& name) {
        return std::any_of(tavoGroups.begin(), tavoGroups.end(), [&](const auto& other) {
            return std::any_of(other->sources.begin(), other->sources.end(),
                               [&](const auto& source) { return source->name == name; });
        });
    };
    for (int number = 1;; ++number) {
        const std::string ending = "_" + std::to_string(number);
        // The file's name gives way, not the number. With 70 characters and number 12, the ending
        // takes 3, so 60 are kept and the whole has 63.
        const std::string name = base.substr(0, kLongestName - ending.size()) + ending;
        if (!isTaken(name)) return name;
    }
}

// Never reads the file. A source that is already there comes back as it is, loaded or not; a new
// one goes to the end of its group and is marked as unloaded.
std::shared_ptr<TavoRsvrClip> Reservoir::FindOrAddUnloadedTavoSource(const AssetUser& file,
                                                                     const AssetUser& mapFile,
                                                                     MasterTavoClip& master) {
    TavoRsvrFileGroup& group = FindOrAddTavoGroup(file);
    if (auto source = group.FindSource(master, mapFile)) return source;
    auto source = std::make_shared<TavoRsvrClip>();
    source->file = file;
    source->mapFile = mapFile;
    source->clipMaster = WeakReference(&master);
    source->name = NewTavoSourceName(group);
    source->unloaded = 1;
    source->NoteReading();  // it was tried
    group.sources.push_back(source);
    return source;
}

std::shared_ptr<TavoRsvrClip> Reservoir::FindOrAddTavoSource(const AssetUser& file, const AssetUser& mapFile,
                                                             MasterTavoClip& master, int promptMode,
                                                             const Interval& formerSpan) {
    if (!file) return nullptr;
    TavoRsvrFileGroup* group = FindTavoGroup(file);
    // A file that was written since is read again for all of its sources first, so that a source
    // found below doesn't play old keys. Whether that worked isn't asked here, as a source that
    // kept its host clip can still be used.
    if (group && HasOldSource(*group)) ReloadTavoGroup(*group, false);
    // Both have to be known before the next call, which adds whatever is missing. They tell later
    // what may be taken off again.
    const bool isNewGroup = !group;
    const bool isNew = isNewGroup || !group->FindSource(master, mapFile);
    auto source = FindOrAddUnloadedTavoSource(file, mapFile, master);
    group = FindTavoGroup(file);
    // A source that has its host clip is not read again. One that was waiting for its file gets
    // another try here, and stays in its group if that fails too.
    if (!source->hostClip && !LoadTavoAnimationIntoSource(*group, *source, promptMode, formerSpan)) {
        // What is new stands at the end of its list, so pop_back takes off just that. The group
        // goes only if it was made for this call.
        if (isNew) group->sources.pop_back();
        if (isNewGroup) tavoGroups.pop_back();
        return nullptr;
    }
    UpdateLayout(GetMixerMain(), true);
    UpdateToolbar(GetMixerMain());
    return source;
}

std::shared_ptr<BaseRsvrClip> Reservoir::FindOrAddTavoSourceLike(const AssetUser& file,
                                                                 const BaseRsvrClip& former) {
    const auto* const source = dynamic_cast<const TavoRsvrClip*>(&former);
    MasterTavoClip* const master = source ? source->ClipMaster() : nullptr;
    // The new source has no map file, whatever the former one had. A former source of another
    // kind, or one whose master is gone, gives null.
    return master ? FindOrAddTavoSource(file, AssetUser(), *master, AskUser) : nullptr;
}

// ---- Loading

// A file that can't be read, or has nothing for the objects, leaves the source with what it had.
bool Reservoir::LoadTavoAnimationIntoSource(TavoRsvrFileGroup& group, BaseRsvrClip& source, int promptMode,
                                            const Interval& formerSpan) {
    const auto* const hostSource = dynamic_cast<const TavoRsvrClip*>(&source);
    MasterTavoClip* const master = hostSource ? hostSource->ClipMaster() : nullptr;
    ClipAssociation* const objects = master ? master->Association() : nullptr;
    auto* const files = static_cast<IAnimationFiles*>(GetCOREInterface(ANIMATION_FILES_INTERFACE));
    std::string path, mapPath;
    // Up to here nothing has been changed, so a missing file or a master without objects leaves
    // the source exactly as it was. The reading is noted only once both files are found.
    if (!objects || !files || !FindFile(group.file, promptMode, path)) return false;
    if (source.mapFile && !FindFile(source.mapFile, promptMode, mapPath)) return false;
    source.NoteReading();

    INodeTab nodes;
    objects->GetNodes(nodes);
    // Goes backwards, because removing an entry moves only those behind it, which have been looked
    // at already.
    for (int i = nodes.Count() - 1; i >= 0; --i)
        if (!nodes[i]) nodes.RemoveAt(i, 1);

    const WaitCursor cursor;
    const TemporaryFile formerNames("tracks.map");
    const bool isRenamed = WriteMapOfFormerNames(*master, mapPath, formerNames.Path());
    // The order of these two matters. They end in reverse, on every way out: first the slaves get
    // rid of their proxies and the host is no longer busy, then the unmixed tracks get their own
    // controllers back.
    const UnmixedTracks kept(*master, {nodes.begin(), nodes.end()});
    const LentProxies proxies(*master, *files);
    bool isRead = files->Load(path.c_str(), nodes, 0, 0, bool(source.mapFile), mapPath.c_str()) == 1;
    // A second pass over the same file, for tracks that it knows by former names. It is enough if
    // one of the two passes succeeds, and what both brought lies in the same proxies.
    if (isRenamed && files->Load(path.c_str(), nodes, 0, 0, true, formerNames.Path().c_str()) == 1)
        isRead = true;
    // The proxies are still lent here, so this is the time to collect what they caught. A negative
    // clip means that the file wasn't read or that the master took nothing from it.
    const int clip = isRead ? master->AddClip(proxies.CaughtTracks(), source.name, formerSpan) : -1;
    if (clip < 0) {
        // The file could be read, it just has nothing for these objects, so the source no longer
        // counts as waiting for it. ReloadTavoGroup tells the two cases apart by this.
        if (HoldsAnimation(*files, path)) source.unloaded = 0;
        if (ResolveQuietPromptMode(promptMode) == AskUser)
            ShowMixerMessage(LoadResourceText(text::NothingForObjects, group.file.FileName()));
        return false;
    }
    // Letting go of the former HostClip takes its clip off the master, unless someone else still
    // shares it, such as a state kept for undo. The new clip is already in place by then.
    source.hostClip = std::make_shared<HostClip>(*master, clip);
    source.unloaded = 0;
    KnowSourceRanges(source);
    return true;
}

// A source that had nothing for its objects before, either, is no reason to refuse the file.
bool Reservoir::ReloadTavoGroup(TavoRsvrFileGroup& group, bool relinked) {
    bool isRead = true;
    for (const auto& source : group.sources) {
        if (relinked && renameOnRelink) {
            // Its own old name would count as taken otherwise. Without this, walk_1 would become
            // walk_2 even if the new file is called walk, too.
            source->name.clear();
            source->name = NewTavoSourceName(group);
        }
        source->file = group.file;
        // Only a source without a host clip hands on a span, namely the one it remembers from
        // before.
        const Interval former = source->hostClip ? Interval() : source->SpanInFile();
        if (LoadTavoAnimationIntoSource(group, *source, AskUser, former)) continue;
        if (std::string path; !group.file.FullPath(path))
            return false;  // which would be told for each source
        // A failure is forgiven only if the source has no host clip and isn't waiting for its
        // file. One that still plays a former clip makes the answer false.
        isRead = isRead && !source->hostClip && !source->unloaded;
    }
    return isRead;
}

// Unlike in ReloadTavoGroup, the present span is handed on even if the source has a host clip. A
// source that can't be loaded keeps what it had, and the others still get their turn.
void Reservoir::ReloadTavoSources(MasterTavoClip& master) {
    for (const auto& group : tavoGroups)
        for (const auto& source : group->sources)
            if (source->ClipMaster() == &master)
                LoadTavoAnimationIntoSource(*group, *source, AskUser, source->SpanInFile());
}

}  // namespace kavel
