// The core interface: one object for the whole process, through which the plug-in asks the host for
// everything that belongs to no single scene object. It answers from the first static initialiser to the last
// static destructor. It holds no data of its own: what a group of members needs lies beside their bodies, in
// the source file named at the head of the group.
//
// Null, dead and unknown arguments do nothing and give 0, null or an empty text.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/windows/handles.h"

class ActionManager;
class AxisChangeCallback;
class BaseInterface;
class ClassDesc;
class CommandMode;
class CommandModeChangedCallback;
class Control;
class EventUser;
class ExitCallback;
class HitByNameDlgCallback;
class INode;
class ITrackViewNode;
struct Interface_ID;
class Interval;
class Matrix3;
class MixerUICallback;
class Object;
class PickModeCallback;
class PickNodeCallback;
class ReferenceTarget;
class RedrawViewsCallback;
class RollupPages;
class TimeChangeCallback;
class TrackBarInterface;
class TrackView;
class ViewExp;
class ViewWindow;
struct IPoint2;
template <class T>
class Tab;
using INodeTab = Tab<INode*>;

class Interface {
  public:
    // Windows, dialogs, answers to questions. core_interface.cpp
    HWND MainWindow();  // owner of every dialog; never null
    HWND ViewPanel();   // its child that holds the viewports
    bool NameMatches(const char* name, const char* pattern, bool ignoreCase);  // `*` stands for any text
    bool IsQuiet(int unused = 0);  // nobody answers questions: log instead of asking
    void SetQuiet(bool on);
    bool IsRenderServer();  // means the same to the plug-in
    void SetRenderServer(bool on);
    void AddDialogWindow(HWND window);  // a modeless dialog or page that gets dialog keys and shortcuts
    void RemoveDialogWindow(HWND window);
    void AddKeyTable(HWND window, HACCEL accelerators);  // shortcuts of one page, sent to it as commands
    void RemoveKeyTable(HWND window, HACCEL accelerators);
    intptr_t ModalDialog(HMODULE module, int dialogTemplate, HWND owner, DLGPROC procedure, LPARAM parameter);
    int FlyoffTime();  // milliseconds a button is held before its fly-off opens

    // The log takes what would be a message box when nobody is there. core_interface.cpp
    enum { LOG_ERROR = 1, LOG_WARNING = 2 };
    struct LogEntry {
        int kind = 0;
        std::string title;
        std::string text;
    };
    void Log(int kind, bool dialogue, const char* title, const char* format, ...)
        __attribute__((format(printf, 5, 6)));
    const std::vector<LogEntry>& LogEntries();
    void ClearLog();

    // Settings that are kept for the plug-in and have no effect here. core_interface.cpp
    float ImageAspect();
    void SetImageAspect(float aspect);
    bool MissingMapsReport();
    void SetMissingMapsReport(bool on);
    int PanelSetting();
    void SetPanelSetting(int value);

    // Redraw and viewports. redraw.cpp; ViewOf, ActiveView and the drawing: views/view_exp.cpp
    enum { REDRAW_DURING_CHANGE = 2, REDRAW_BUTTONS = 4, REDRAW_CHANGE_ENDED = 8 };
    void Redraw(int t, int flag = REDRAW_CHANGE_ENDED, ReferenceTarget* changed = nullptr);
    void RedrawAll();
    void HoldRedraw();  // counted; one redraw follows the last release
    void ReleaseRedraw();
    void AddRedrawCallback(RedrawViewsCallback* callback);  // runs at each redraw until it is removed
    void RemoveRedrawCallback(RedrawViewsCallback* callback);
    ViewExp* ActiveView();         // to be released
    ViewExp* ViewOf(HWND window);  // to be released; null for a window that is no viewport
    void ReleaseView(ViewExp* view);
    int ActivateView(HWND window);  // nonzero when another view was active: the click is then refused
    void AddViewWindow(ViewWindow* window);
    void RemoveViewWindow(ViewWindow* window);
    void ActivateViewWindow(HWND window);
    void ShowViewMenu(HWND window, POINT at);

    // Selected nodes, in the order of selecting. edit/selection.cpp
    int SelectedCount();
    INode* SelectedNode(int i);
    void Select(INode* node, bool clearOthers = true, bool redraw = true);
    void Deselect(INode* node, bool redraw = true);
    void SelectNodes(const INodeTab& nodes, bool on, bool redraw = true);  // one change
    void ClearSelection(bool redraw = true);
    bool SelectionLocked();  // nothing then changes the selection
    void LockSelection(bool on);
    int NamedSetCount();
    const char* NamedSetName(int i);
    INodeTab NamedSetNodes(int i);
    void AddNamedSet(const char* name, const INodeTab& nodes);

    // Tools and command modes. edit/command_modes.cpp
    enum { TOOL_MOVE = 1, TOOL_ROTATE = 2, TOOL_SCALE = 3, TOOL_SELECT = 6 };
    void SetTool(int id);                // leaves all other modes
    void SetMode(CommandMode* mode);     // on top of the present one
    void RemoveMode(CommandMode* mode);  // the one below returns
    CommandMode* CurrentMode();          // never null
    enum { REF_WORLD = 2, REF_LOCAL = 4 };
    int RefSystem();
    void SetRefSystem(int system);
    enum { AXIS_YZ, AXIS_ZX, AXIS_XY, AXIS_X, AXIS_Y, AXIS_Z };
    int AxisLimit();
    void SetAxisLimit(int limit);
    int TransformCentre();  // 1 = each item about its own centre
    void SetTransformCentre(int centre);
    Matrix3 TransformAxis(INode* node, int subObject);
    void AddModeChangedCallback(CommandModeChangedCallback* callback);
    void RemoveModeChangedCallback(CommandModeChangedCallback* callback);
    void AddAxisChangeCallback(AxisChangeCallback* callback);
    void RemoveAxisChangeCallback(AxisChangeCallback* callback);

    // Sub-object levels of the edited controller; 0 is the whole object. edit/sub_objects.cpp
    void AddLevels(Control* owner, const char* const* names, int count);
    int Level();
    void SetLevel(int level, int force = 0);

    // Pick modes: the user clicks a node for the plug-in. edit/pick_modes.cpp
    void StartPick(PickModeCallback* callback);  // null ends the mode
    void EndPick();
    INode* PickNode(HWND window, IPoint2 point, PickNodeCallback* filter = nullptr);

    // Delete key: the newest registration gets it. edit/selection.cpp
    void AddDeleteUser(EventUser* user);
    void RemoveDeleteUser(EventUser* user);

    // Prompts and progress. core/progress.cpp
    void PushPrompt(const char* text);
    void ReplacePrompt(const char* text);
    void PopPrompt();
    void ShowPrompt(const char* text, int milliseconds);
    bool StartProgress(const char* title, bool showBar, unsigned (*work)(void*), void* argument);
    void UpdateProgress(int percent, bool showPercent = true, const char* title = nullptr);
    void EndProgress();
    bool ProgressCancelled();
    void SetProgressCancelled(int cancelled);
    int RunMessages();  // delivers what waits; 0 when a long loop must end

    // Command panel. panels/command_panel.cpp
    int PanelTask();    // 0 create, 4 motion, -1 none
    int MotionShown();  // 1 = motion
    HWND AddPage(HMODULE module, int dialogTemplate, DLGPROC procedure, const char* title,
                 LPARAM parameter = 0, int closed = 0, int category = 4000);
    void RemovePage(HWND page);
    void PageMouse(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);
    void RefreshPanel();
    RollupPages* RollupWindow();

    // Host dialogs, cursors, fonts and lengths. panels/host_dialogs.cpp, panels/look.cpp
    bool SelectByName(HitByNameDlgCallback* callback);
    bool SelectByName(HitByNameDlgCallback* callback, MixerUICallback* hook);
    std::string ChooseFolder(HWND owner, const char* title, const char* startFolder);  // "" when cancelled
    enum { CURSOR_MOVE = 1, CURSOR_OVER_ITEM = 6, CURSOR_OVER_NOTHING = 7 };
    HCURSOR HostCursor(int number);
    HFONT ApplicationFont();
    std::string LengthText(float length);  // in scene units

    // Track view and actions. track_view/track_tree.cpp, track_view/track_sets.cpp, core/actions.cpp
    ITrackViewNode* TrackViewRoot();  // owned by the scene; never null
    TrackView* CreateTrackView(HWND parent, ITrackViewNode* root, int style = 0x22, int id = 0,
                               int openMode = -2);
    void ReleaseTrackView(TrackView* view);
    TrackBarInterface* TrackBar();  // always null: there is no track bar
    ActionManager* Actions();

    // Nodes of the scene. scene/node.cpp
    INode* Root();
    INode* FindNode(const char* name);  // first exact match in scene order
    INode* NewNode(Object* object);
    INodeTab CloneNodes(const INodeTab& nodes);

    // Scene files. Each answers false, with the scene untouched, when the file is missing or broken.
    // files/scene_file.cpp, files/folders.cpp
    void ResetScene();
    void NewScene();
    bool OpenScene(const char* path);
    enum { MERGE_ASK, MERGE_ALONGSIDE, MERGE_SKIP };
    bool MergeScene(const char* path, int duplicates = MERGE_ASK);
    bool SaveScene(const char* path);
    bool SaveSelected(const char* path);
    enum {
        FOLDER_PLUGIN_CONFIGURATION = 9,
        FOLDER_CLIPS = 20,
        FOLDER_FILE_DIALOGS = 22,
        FOLDER_TEMPORARY = 29
    };
    std::string Folder(int kind);                  // exists; no separator at the end
    void AddExitCallback(ExitCallback* callback);  // core/startup.cpp

    // Time, in ticks, and playback. core/scene_time.cpp
    int GetTime();
    int SetTime(int t, int redraw = 1);
    Interval GetAnimRange();
    void SetAnimRange(Interval range);
    int GetAnimStart();
    int GetAnimEnd();
    void RegisterTimeChangeCallback(TimeChangeCallback* callback);
    void UnRegisterTimeChangeCallback(TimeChangeCallback* callback);
    void ClearUndo();  // the undo stack's, for callers that hold only this interface
    void Play(bool selectedOnly);
    void Stop();
    bool IsPlaying();
    enum { SPEED_QUARTER = -4, SPEED_HALF = -2, SPEED_NORMAL = 1 };
    int Speed();
    void SetSpeed(int speed);
    int RealTime();  // nonzero lets the rigs' own playback drop frames
    void SetRealTime(int on);
};

// What panels and track view hand out is the same object under another name.
using IObjParam = Interface;

Interface* GetCOREInterface();

// The host's service, or the plug-in's published interface, of that id; null when there is none.
BaseInterface* GetCOREInterface(Interface_ID id);

// Makes a service known under an id; the newest of an id answers. Services take themselves off when they end.
void AddCoreService(Interface_ID id, BaseInterface* service);
void RemoveCoreService(BaseInterface* service);

// Runs at the next redraw; may remove and delete itself inside the call.
class RedrawViewsCallback {
  public:
    virtual ~RedrawViewsCallback() = default;
    virtual void proc(Interface* ip) = 0;
};

// Told when the Delete key is pressed.
class EventUser {
  public:
    virtual ~EventUser() = default;
    virtual void Notify() = 0;
};
