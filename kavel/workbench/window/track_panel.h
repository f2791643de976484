// The page that chooses the tracks: a list of all nodes of the rigs. What is selected there are the
// workbench's tracks and, if the user likes, the selected nodes of the rigs in the scene.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

struct TrackListOptions {
    bool followsScene = true;
    bool indentsByHierarchy = false;
    bool selectsSubtrees = false;
};
inline TrackListOptions trackListOptions;

LRESULT TrackPanelProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);
void ShowTrackListOptions(HWND page);

void FillTrackList();
void ApplyTrackListSelection();                // the selected nodes' tracks are the workbench's
void SelectTracksByName(const char* pattern);  // the beginning of a name, or one with `*`
void SyncSceneSelection();                     // the scene follows the list
void FollowSceneSelection();  // the list follows the scene; both only while the user wants it
void ListTracksOfSelectedNodes();

void ListenToSceneSelection(bool on);

}  // namespace kavel
