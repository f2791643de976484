/*
 * Keeps two process-wide lists, the named track sets and the open track views, and offers them
 * through services registered at start-up. The set manager owns its sets; views are created and
 * released through Interface. A view refers to tracks weakly and copies the contents of a set when
 * told to show it, so it does not depend on the set afterwards.
 */
#include "platform/host/track_view/track_sets.h"

#include <algorithm>
#include <memory>

#include "platform/host/core/core_interface.h"
#include "platform/host/track_view/track_view.h"
#include "platform/windows/drawing.h"
#include "platform/windows/window.h"

namespace {

struct TrackSetState {
    std::vector<std::unique_ptr<TrackSet>> sets;
    std::vector<TrackView*> views;
};

TrackSetState& State() {
    // Created at first use and never destroyed, so it is there for static initialisers and for
    // calls made during shutdown.
    static auto* state = new TrackSetState;
    return *state;
}

// Closes the gaps, so later entries move to lower indices.
void DropDead(std::vector<WeakReference>& tracks) {
    std::erase_if(tracks, [](const WeakReference& track) { return !track.Get(); });
}

}  // namespace

// The services are there before any plug-in asks.
static const bool registered = [] {
    AddCoreService(TRACK_SET_LIST_INTERFACE, new TrackSetList);
    AddCoreService(TRACK_SET_MANAGER_INTERFACE, new TrackSetManager);
    AddCoreService(TRACK_VIEWS_INTERFACE, new TrackViews);
    return true;
}();

int TrackSetList::Count() const {
    return int(State().sets.size());
}

TrackSet* TrackSetList::Set(int i) const {
    return i >= 0 && i < Count() ? State().sets[i].get() : nullptr;
}

const char* TrackSetList::SetName(int i) const {
    return Set(i) ? Set(i)->name.c_str() : nullptr;
}

TrackSet* TrackSetManager::Create(const std::vector<ReferenceMaker*>& tracks,
                                  const std::vector<std::string>& trackNames, const char* name) {
    auto set = std::make_unique<TrackSet>();
    set->name = name ? name : "";
    for (ReferenceMaker* track : tracks) set->tracks.emplace_back(track);
    set->trackNames = trackNames;
    // Keeps one name per track: three tracks with one name get two empty names, and surplus names
    // are dropped.
    set->trackNames.resize(tracks.size());
    State().sets.push_back(std::move(set));
    // The address survives growth of the list, which moves only the owning pointers. It ends when
    // the set is deleted.
    return State().sets.back().get();
}

// Removes every set of that name, since Create does not refuse duplicates. A null name removes
// nothing.
void TrackSetManager::Delete(const char* name) {
    std::erase_if(State().sets,
                  [&](const std::unique_ptr<TrackSet>& set) { return name && set->name == name; });
}

int TrackViews::Count() const {
    return int(State().views.size());
}

TrackView* TrackViews::View(int i) const {
    return i >= 0 && i < Count() ? State().views[i] : nullptr;
}

TrackView* TrackViews::Current() const {
    // With no views this asks for index -1, which View answers with null.
    return View(Count() - 1);
}

TrackView* Interface::CreateTrackView(HWND parent, ITrackViewNode* root, int, int id, int) {
    RECT area{};
    if (!root || !GetClientRect(parent, &area)) return nullptr;
    RegisterClass("HostTrackView", TrackView::Procedure);
    auto* view = new TrackView;
    view->window = CreateWindow("HostTrackView", "", WS_CHILD | WS_VISIBLE, 0, 0, area.right, area.bottom,
                                parent, id, nullptr);
    // Stored only once CreateWindow has returned, so messages sent during creation arrive before
    // the window knows its view.
    SetWindowLong(view->window, GWL_USERDATA, reinterpret_cast<std::intptr_t>(view));
    // Curves change without the view being told: it paints when somebody looks.
    SetPictureUpdate(view->window, [] {
        for (const TrackView* each : State().views) {
            InvalidateRect(each->Window(), nullptr, 1);
            UpdateWindow(each->Window());
        }
    });
    State().views.push_back(view);
    return view;
}

void Interface::ReleaseTrackView(TrackView* view) {
    // Null, unknown or already released views stop here. Leaving the list first also keeps the
    // picture update away from a window that is being destroyed.
    if (std::erase(State().views, view) == 0) return;
    // The window holds a pointer to the view, so it has to go before the view does.
    DestroyWindow(view->window);
    delete view;
}

TrackBarInterface* Interface::TrackBar() {
    return nullptr;
}

void TrackView::SelectTrack(ReferenceMaker* track, bool clearFirst) {
    if (clearFirst) selected.clear();
    auto same = [&](const WeakReference& one) { return one.Get() == track; };
    if (track && std::none_of(selected.begin(), selected.end(), same)) selected.emplace_back(track);
}

int TrackView::SelectedCount() {
    DropDead(selected);
    return int(selected.size());
}

ReferenceMaker* TrackView::Selected(int i) {
    // SelectedCount drops deleted tracks before the index is used, so the bound fits the shortened
    // list.
    return i >= 0 && i < SelectedCount() ? selected[i].Get() : nullptr;
}

void TrackView::ShowTrack(ReferenceMaker* track, int) {
    if (!track) return;
    const auto found = std::find_if(shown.begin(), shown.end(),
                                    [&](const WeakReference& one) { return one.Get() == track; });
    // For a track not yet shown this is the old size, which is the index it gets when appended
    // below.
    const int row = int(found - shown.begin());
    if (found == shown.end()) {
        CStr name;
        track->GetClassName(name);
        shown.emplace_back(track);
        shownNames.emplace_back(name.Data());
    }
    RECT area{};
    GetClientRect(window, &area);
    // Scrolls only if the row is above the top or not wholly visible: with lines of 16 pixels in a
    // height of 100, row 5 ends at 96 and fits, row 6 ends at 112 and does not.
    if (row < topRow || (row - topRow + 1) * TRACK_LINE_HEIGHT > area.bottom) ScrollNames(row);
}

void TrackView::ShowTrack(TrackSet* trackSet, int) {
    shown = trackSet ? trackSet->tracks : std::vector<WeakReference>();
    shownNames = trackSet ? trackSet->trackNames : std::vector<std::string>();
    shownSet = trackSet ? trackSet->name : "";
    topRow = 0;
}

int TrackView::Call(int function, TrackSet* trackSet) {
    switch (function) {
        case USE_TRACK_SETS:
        case CAN_USE_TRACK_SETS: return 1;
        case SHOW_TRACK_SET: ShowTrack(trackSet); return 1;
        // The cast picks the overload for sets; a bare nullptr would be ambiguous.
        case SHOW_NO_TRACK_SET: ShowTrack(static_cast<TrackSet*>(nullptr)); return 1;
        default: return 0;
    }
}
