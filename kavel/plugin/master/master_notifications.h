// What the masters do when the host tells of something that concerns the whole scene.
#pragma once

struct NotifyRecord;

namespace kavel {

class KavMaster;

// Scratch masters hear only of the host's start and end, of selections and of icons.
void RegisterMasterNotifications(KavMaster& master);
void UnregisterMasterNotifications(KavMaster& master);

// The handlers; `master` is the KavMaster that registered.
void OnSceneClosing(void* master, NotifyRecord* record);
void OnBeforeSave(void* master, NotifyRecord* record);
void OnFigureRefresh(void* master, NotifyRecord* record);
void OnReleaseToolObjects(void* master, NotifyRecord* record);
void OnCreateToolObjects(void* master, NotifyRecord* record);
void OnTimeUnitsChanged(void* master, NotifyRecord* record);
void OnSelectionNotification(void* master, NotifyRecord* record);
void OnFileOpenOrMergeStart(void* master, NotifyRecord* record);
void OnFileOpenOrMergeEnd(void* master, NotifyRecord* record);
void OnSceneReady(void* master, NotifyRecord* record);
void OnAnimateSwitched(void* master, NotifyRecord* record);

}  // namespace kavel
