/*
 * Keeps sets of clip ids under names, lets the user pick, make, rename and delete them through a
 * combo box, and carries them through the scene file. In memory a clip is known by its id, in a
 * scene by its position, so saving walks the mixers to turn ids into positions and loading does
 * the reverse. Loading has two stages: the chunks go to a static store, and a notification after
 * the scene has opened looks the clips up. Entries are kept sorted by name; current indexes them,
 * so inserting or erasing must set it anew.
 */
#include "kavel/mixer/window/named_selections.h"

#include <algorithm>
#include <array>
#include <set>

#include "kavel/mixer/commands/editor_step.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/mixer_selection.h"
#include "kavel/mixer/window/mixer_walks.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/ui/typed_name.h"
#include "platform/host/core/notify.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/panels/look.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

std::vector<int> SelectedClips(const MixerMain& editor) {
    std::vector<int> clips;
    editor.ForEachMixer([&](BaseMixer& mixer) {
        mixer.ForEachClip([&](const MXclip& clip) {
            if (clip.selected) clips.push_back(clip.id);
        });
    });
    return clips;
}

// As scenes count them: what the editor shows, then the rigs that it doesn't, which have their clips still.
std::vector<BaseMixer*> AllMixers(const MixerMain& editor) {
    std::vector<BaseMixer*> mixers;
    for (int i = 0; i < editor.NumMixers(); ++i) mixers.push_back(editor.GetMixer(i));
    const std::set<BaseMixer*> shown(mixers.begin(), mixers.end());
    // A rig may have no mixer, and then a null takes its place here. Saving and loading both
    // number mixers by this list, so leaving nulls out on one side only would shift the mixers
    // behind them.
    for (KavMaster* rig : CollectSceneRigs())
        if (BaseMixer* mixer = rig->sources.mixer.get(); !shown.contains(mixer)) mixers.push_back(mixer);
    return mixers;
}

// Of each selection, by its place. Undo may bring back those that are gone, with a deleted rig for one.
std::vector<std::vector<int>> GetLivingClips(const MixerMain& editor) {
    std::vector<std::vector<int>> clips;
    for (const NamedSelection& entry : editor.namedSelections.entries) clips.push_back(entry.clips);
    if (clips.empty()) return clips;
    std::set<int> living;
    for (BaseMixer* mixer : AllMixers(editor))
        if (mixer) mixer->ForEachClip([&](const MXclip& clip) { living.insert(clip.id); });
    // Lists that run empty stay in the result, so that its indices still match those of the
    // entries.
    for (std::vector<int>& each : clips)
        std::erase_if(each, [&](int clip) { return !living.contains(clip); });
    return clips;
}

// The places of those that the combo box lists.
std::vector<int> GetListedSelections(const MixerMain& editor) {
    const std::vector<std::vector<int>> clips = GetLivingClips(editor);
    std::vector<int> listed;
    for (int i = 0; i < int(clips.size()); ++i)
        if (!clips[i].empty()) listed.push_back(i);
    return listed;
}

// Clips that are gone leave their selections, and these go when they are empty.
NamedSelections WithoutLostClips(const MixerMain& editor) {
    NamedSelections selections = editor.namedSelections;
    const std::vector<std::vector<int>> clips = GetLivingClips(editor);
    for (std::size_t i = 0; i < clips.size(); ++i) selections.entries[i].clips = clips[i];
    const auto isEmpty = [](const NamedSelection& entry) { return entry.clips.empty(); };
    // Erasing shifts the entries behind, so current can't be kept: with current 2 and entry 0
    // empty, the shown selection would move to 1, and 2 would mean another one or none.
    if (std::any_of(selections.entries.begin(), selections.entries.end(), isEmpty)) selections.current = -1;
    std::erase_if(selections.entries, isEmpty);
    return selections;
}

// Null for -1 and for an index beyond the end, which a scene could bring along. The pointer holds
// only until entries are inserted or erased.
NamedSelection* Current(NamedSelections& selections) {
    const int i = selections.current;
    return i >= 0 && i < int(selections.entries.size()) ? &selections.entries[i] : nullptr;
}

// At its place, as the one that the editor shows. Another one may have the same name, at least while the user
// types.
void AddAndShow(NamedSelections& selections, NamedSelection added) {
    // The search needs entries that are sorted already. An equal name goes behind those there: B
    // added to A, B, C lands at index 2. The index is taken before the insertion, which makes
    // place invalid.
    const auto place = std::ranges::upper_bound(selections.entries, added.name, {}, &NamedSelection::name);
    selections.current = int(place - selections.entries.begin());
    selections.entries.insert(place, std::move(added));
}

// Needs a valid current. Taking the entry out and adding it again keeps the order by name: A
// renamed D among A, C, E comes to index 1. The new entry is passed by value because its clips may
// be copied from the one erased here.
void ChangeCurrent(NamedSelections& selections, NamedSelection changed) {
    selections.entries.erase(selections.entries.begin() + selections.current);
    AddAndShow(selections, std::move(changed));
}

// One without clips isn't made.
void Create(MixerMain& editor, const std::string& name) {
    std::vector<int> clips = SelectedClips(editor);
    if (clips.empty()) return;
    const EditorStep step(editor, text::NameSelection);
    AddAndShow(editor.namedSelections, {name, std::move(clips)});
}

// Needs a valid current, which the caller checks. Afterwards the same index would belong to the
// next entry, so no selection is current.
void DeleteCurrent(MixerMain& editor) {
    NamedSelections& selections = editor.namedSelections;
    const EditorStep step(editor, text::DeleteNamedSelection);
    selections.entries.erase(selections.entries.begin() + selections.current);
    selections.current = -1;
}

void SelectCurrent(MixerMain& editor) {
    const NamedSelection* current = Current(editor.namedSelections);
    if (!current) return;
    const std::set<int> wanted(current->clips.begin(), current->clips.end());
    const EditorStep step(editor, text::SelectNamedSelection);
    DeselectEverything(editor);
    editor.ForEachMixer([&](BaseMixer& mixer) {
        mixer.ForEachClip([&](MXclip& clip) { clip.selected = wanted.contains(clip.id); });
    });
}

// As the user types: the first letter makes a new selection, the others change its name, and without any it
// goes.
void NameSelection(MixerMain& editor) {
    char text[kLongestSelectionName + 1] = "";
    const HWND combo = GetDlgItem(editor.windows.window, mixer_window::Names);
    GetWindowText(combo, text, sizeof text);
    TakeTypedName(combo, *text ? text::NameSelection : text::DeleteNamedSelection, [&] {
        const NamedSelection* current = Current(editor.namedSelections);
        // Without a current selection, an empty field changes nothing. A rename copies the stored
        // clips, whatever is selected now, before ChangeCurrent erases the entry that they lie in.
        if (!current) {
            if (*text) Create(editor, text);
        } else if (!*text) {
            DeleteCurrent(editor);
        } else {
            const EditorStep step(editor, text::NameSelection);
            ChangeCurrent(editor.namedSelections, {text, current->clips});
        }
    });
}

}  // namespace

// ---- The combo box

void RefillSelectionCombo(MixerMain& editor) {
    const HWND combo = GetDlgItem(editor.windows.window, mixer_window::Names);
    if (!combo) return;
    SendMessage(combo, CB_RESETCONTENT, 0, 0);
    int current = -1;
    for (const int place : GetListedSelections(editor)) {
        const char* const name = editor.namedSelections.entries[place].name.c_str();
        const int line = int(SendMessage(combo, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(name)));
        if (place == editor.namedSelections.current) current = line;
    }
    SendMessage(combo, CB_SETCURSEL, WPARAM(current), 0);
    SendMessage(combo, CB_SETEDITSEL, 0, MAKELPARAM(-1, 0));
}

// Shows the name of what is selected, if it has one.
void SyncSelectionCombo(MixerMain& editor) {
    if (!std::exchange(editor.selectionChanged, false)) return;
    std::vector<int> selected = SelectedClips(editor);
    std::sort(selected.begin(), selected.end());
    editor.namedSelections.current = -1;
    std::vector<std::vector<int>> clips = GetLivingClips(editor);
    // Backwards, so that of several entries with the same clips the first one wins. Both sides are
    // sorted because the order of ids has no meaning: 7, 3 equals 3, 7. Empty lists are passed
    // over, or having nothing selected would match a selection whose clips are gone.
    for (int i = int(clips.size()) - 1; i >= 0; --i) {
        std::sort(clips[i].begin(), clips[i].end());
        if (!clips[i].empty() && clips[i] == selected) editor.namedSelections.current = i;
    }
    RefillSelectionCombo(editor);
}

void HandleSelectionCombo(MixerMain& editor, int notification) {
    const HWND combo = GetDlgItem(editor.windows.window, mixer_window::Names);
    switch (notification) {
        case CBN_SELCHANGE: {
            EndTypedName();
            const std::vector<int> listed = GetListedSelections(editor);
            const int line = int(SendMessage(combo, CB_GETCURSEL, 0, 0));
            // CB_GETCURSEL gives -1 when no line is selected, and SelectCurrent then does nothing.
            editor.namedSelections.current = line >= 0 && line < int(listed.size()) ? listed[line] : -1;
            SendMessage(combo, CB_SETEDITSEL, 0, MAKELPARAM(-1, 0));
            SelectCurrent(editor);
            break;
        }
        case CBN_SETFOCUS:
            EndTypedName();
            DisableAccelerators();
            break;
        case CBN_KILLFOCUS: EnableAccelerators(); break;
        case CBN_EDITCHANGE: NameSelection(editor); break;
        // The list is made anew just before it opens, as clips may have gone or come back since;
        // its lines then agree with the entries that CBN_SELCHANGE looks up.
        case CBN_DROPDOWN: RefillSelectionCombo(editor); break;
        case CBN_CLOSEUP: SendMessage(combo, CB_SETEDITSEL, 0, MAKELPARAM(-1, 0)); break;
    }
}

// Unlike typing in the combo box, this replaces the clips of the current selection with those
// selected now, along with its name. An empty name or no selected clips leave everything as it
// was.
void StoreSelectionUnder(MixerMain& editor, const char* name) {
    NamedSelection* current = Current(editor.namedSelections);
    if (!*name) return;
    if (!current) {
        Create(editor, name);
        return;
    }
    std::vector<int> clips = SelectedClips(editor);
    if (clips.empty()) return;
    const EditorStep step(editor, text::NameSelection);
    ChangeCurrent(editor.namedSelections, {name, std::move(clips)});
}

// ---- The scene, which knows clips by their places

namespace {

constexpr int kCountChunk = 1536, kNameChunk = 1537, kClipsChunk = 1538;

// Indices from 0. A scene holds the five in this order, and loading takes the size of this struct
// as the bytes that one clip needs.
struct ClipPosition {
    int mixer, trackgroup, track, row, clip;
};

template <class Action>
void ForEachPosition(const MixerMain& editor, Action action) {
    const std::vector<BaseMixer*> mixers = AllMixers(editor);
    for (int mixer = 0; mixer < int(mixers.size()); ++mixer) {
        if (!mixers[mixer]) continue;
        const auto& groups = mixers[mixer]->trackgroups;
        for (int group = 0; group < int(groups.size()); ++group) {
            const auto& tracks = groups[group]->tracks;
            for (int track = 0; track < int(tracks.size()); ++track) {
                int row = 0;
                ForEachRow(*tracks[track], [&](const ClipRow& clips) {
                    for (int i = 0; i < int(clips.size()); ++i)
                        action(ClipPosition{mixer, group, track, row, i}, clips[i]->id);
                    ++row;
                });
            }
        }
    }
}

// Turns a stored position back into a clip id, or 0 if nothing is there. The numbers come from a
// file, so each index is checked before it is used.
int ClipAt(const std::vector<BaseMixer*>& mixers, const ClipPosition& position) {
    const auto at = [](const auto& list, int i) {
        return i >= 0 && i < int(list.size()) ? list[i].get() : nullptr;
    };
    const bool isKnown = position.mixer >= 0 && position.mixer < int(mixers.size());
    const BaseMixer* mixer = isKnown ? mixers[position.mixer] : nullptr;
    const MXtrackgroup* group = mixer ? at(mixer->trackgroups, position.trackgroup) : nullptr;
    const MXtrack* track = group ? at(group->tracks, position.track) : nullptr;
    // The comparison gives 1 for a transition track and 0 for others, so row 1 passes only on a
    // transition track.
    if (!track || position.row < 0 || position.row > (track->tracktype == kTransitionTrack)) return 0;
    const MXclip* clip = at(position.row == 0 ? track->rowA : track->rowB, position.clip);
    return clip ? clip->id : 0;
}

// What was read, until the scene is whole.
struct StoredSelection {
    std::string name;
    std::vector<ClipPosition> clips;
};
struct StoredSelections {
    std::vector<StoredSelection> entries;
    int current = -1;
};
StoredSelections& Stored() {
    static StoredSelections stored;
    return stored;
}

// Runs after opening, when clips can be looked up by position. Whatever the editor had is
// replaced, by nothing if no selections were stored.
void ResolveNamedSelections(void*, NotifyRecord*) {
    MixerMain& editor = GetMixerMain();
    const StoredSelections stored = std::exchange(Stored(), {});
    const std::vector<BaseMixer*> mixers = AllMixers(editor);
    editor.namedSelections = {};
    editor.namedSelections.current = stored.current;
    for (const StoredSelection& entry : stored.entries) {
        NamedSelection selection = {entry.name, {}};
        for (const ClipPosition& position : entry.clips)
            if (const int clip = ClipAt(mixers, position)) selection.clips.push_back(clip);
        // Entries go in even without clips, so that the stored index of the current one still fits
        // until WithoutLostClips removes them.
        editor.namedSelections.entries.push_back(std::move(selection));
    }
    editor.namedSelections = WithoutLostClips(editor);
    RefillSelectionCombo(editor);
}

}  // namespace

IOResult SaveNamedSelections(ISave* save) {
    MixerMain& editor = GetMixerMain();
    // Lost clips have no position to write, so a reduced copy is saved; the editor's own entries
    // keep their ids for undo.
    const NamedSelections selections = WithoutLostClips(editor);
    save->StartChunk(kCountChunk);
    save->Write(int(selections.entries.size()));
    save->Write(selections.current);
    save->FinishChunk();
    for (const NamedSelection& entry : selections.entries) {
        // The name comes first because loading opens an entry at its chunk and adds the clips that
        // follow to the last one.
        save->StartChunk(kNameChunk);
        save->WriteText(entry.name.c_str());
        save->FinishChunk();
        const std::set<int> wanted(entry.clips.begin(), entry.clips.end());
        std::vector<ClipPosition> positions;
        ForEachPosition(editor, [&](const ClipPosition& position, int clip) {
            if (wanted.contains(clip)) positions.push_back(position);
        });
        save->StartChunk(kClipsChunk);
        save->Write(int(positions.size()));
        for (const ClipPosition& position : positions)
            for (int value :
                 {position.mixer, position.trackgroup, position.track, position.row, position.clip})
                save->Write(value);
        save->FinishChunk();
    }
    return IO_OK;
}

IOResult LoadNamedSelections(ILoad* load) {
    // Registered once, at the first load, however many scenes follow; a second registration would
    // resolve the emptied store and wipe the selections.
    static const bool isRegistered =
        (RegisterNotification(ResolveNamedSelections, nullptr, NOTIFY_AFTER_OPEN), true);
    StoredSelections stored;
    while (isRegistered && load->NextChunk() == IO_OK) {
        const int chunk = load->ChunkId();
        if (chunk == kCountChunk) {
            int count = 0;
            load->Read(count);
            load->Read(stored.current);
        } else if (chunk == kNameChunk) {
            StoredSelection& entry = stored.entries.emplace_back();
            load->ReadText(entry.name);
            entry.name.resize(std::min<std::size_t>(entry.name.size(), kLongestSelectionName));
        } else if (chunk == kClipsChunk && !stored.entries.empty()) {
            int count = 0;
            load->Read(count);
            // The count alone doesn't decide: with 3 announced and 45 bytes left, two clips of 20
            // bytes are read and the loop ends.
            for (int i = 0; i < count && load->BytesLeft() >= sizeof(ClipPosition); ++i) {
                ClipPosition clip = {};
                for (int* value : {&clip.mixer, &clip.trackgroup, &clip.track, &clip.row, &clip.clip})
                    load->Read(*value);
                stored.entries.back().clips.push_back(clip);
            }
        }
        load->LeaveChunk();
    }
    Stored() = std::move(stored);
    return IO_OK;
}

}  // namespace kavel
