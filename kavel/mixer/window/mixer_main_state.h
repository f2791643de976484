// What the mixer editor knows: its windows, what they show, what lies under the cursor, and the drag that is
// under way.
#pragma once

#include "platform/host/base/interval.h"
#include "platform/windows/handles.h"

namespace kavel {

class BaseMixer;
class MXclip;
class MXtrack;
class MXtrackgroup;
class WeightCurve;

// All null while the window is closed.
struct MixerWindows {
    HWND window = nullptr;
    HWND outlinePane = nullptr;  // scrolls vertically, with the three panes in it
    HWND leftPane = nullptr;     // names, boxes
    HWND trackPaneHost = nullptr, trackPane = nullptr;
    HWND rightPane = nullptr;  // weights
    HWND hScrollHost = nullptr, timeRuler = nullptr;
    HWND balanceDialog = nullptr;
    HMENU menuBar = nullptr;
    HMENU optionsMenu = nullptr;

    RECT floatingRect = {-1, -1, -1, -1};  // on the screen; where it opens again
    RECT viewportRect;
    bool floating = false;              // else in a viewport
    bool windowSizedSpecially = false;  // minimised or maximised
    bool zoomExtentsPending = false;    // at the first layout
    bool closing = false;               // once messages are handled
};

// Times lie at floor(t * pixelsPerTick + 0.5) - scrollOriginX in the track pane. All panes in the outline
// pane share their y: 0 is the top of the first mixer.
struct MixerView {
    float pixelsPerTick = 0.00625f;
    float scrollOriginX = 0;
    int leftPaneWidth = 70, rightPaneWidth = 100;
    bool leftPaneSized = false;  // by the user; until then it is as wide as its names
    int vScrollPos = 0;          // thousandths of the content's height
    int hScrollPos = 0;          // 0 to 500
    int contentHeight = 0;
    int timeCursorX = 0;  // where its line was drawn last
};

enum class Tool { Select = 1, Edit, Slide, Zoom, Pan, ZoomRegion };

struct EditorTools {
    Tool tool = Tool::Edit;
    Tool previousTool = Tool::Edit;  // comes back after zooming and panning
    int weightKeyMovesTime = 1, weightKeyMovesValue = 1;
    int allowTrackDrag = 0;
    int rippleTrim = 0;  // a clip's edge trims it, else it scales it
    int editTimeWarps = 0;
    int allCurves = 0;
};

enum class HitKind {
    Nothing = 1,
    Box,  // of the left pane: expand, mute, solo
    Splitter,
    Clip,
    TrackRow,
    MixerRange,
    TrackgroupRange,
    TrackgroupEdge,
    MixerName,
    TrackgroupName,
    TimeCursor,
    WeightKey,
    WeightCurve,
    TimeWarpPoint,
    TimeWarpLine,
    MixdownBar,
    Transition,
    TransitionPoint
};

enum class HitPart { None, Start, End, Body };

enum TransitionEnd { OutOfClip = 1, IntoClip = 2 };  // where the one begins, the other ends

// What lies under the cursor. Keys are known by index: inserting one moves the others.
struct EditorHit {
    WeightCurve* Curve() const;  // of a weight key
    int* SelectionMark() const;  // null for what can't be selected

    HitKind hitKind = HitKind::Nothing;
    BaseMixer* hitMixer = nullptr;
    MXtrackgroup* hitTrackgroup = nullptr;
    MXtrack* hitTrack = nullptr;
    MXclip* hitClip = nullptr;
    int hitRow = 0;  // IMXtrack::Row
    HitPart hitClipPart = HitPart::None;
    HitPart hitRangePart = HitPart::None;
    int hitTransitionEnd = 0;  // TransitionEnd
    int hitWeightKey = -1;
    bool onWeightCurve = false;
    int hitTimeWarpKey = -1;
    bool onTimeWarpLine = false;
    int hitTimeWarpSide = 0;  // WarpSide
};

enum class DragKind { None, Mixers, Trackgroups, Tracks, Clips, WeightKeys, TimeWarpPoints, TransitionPoint };

enum class DropKind { Nowhere = 1, Clips = 4, BetweenTracks = 5, BetweenMixers = 9, BetweenTrackgroups = 10 };

constexpr int BothRows = 3;

// A track row, as the source or the target of dragged clips.
struct ClipPlace {
    BaseMixer* mixer = nullptr;
    MXtrackgroup* trackgroup = nullptr;
    MXtrack* track = nullptr;
    int rows = 0;  // IMXtrack::Row, or BothRows
};

// Keys and buttons that are held.
enum MouseFlag { MouseShift = 1, MouseCtrl = 2, MouseAlt = 4, MouseLeft = 8, MouseMiddle = 16 };

enum ButtonState { CancelledByButton = 1, SwallowRelease, NormalButtons };
enum DragState { NoDrag, ZoomBand, EditDrag, SelectionBand };

// A drag with the mouse in the left pane or the track pane.
struct EditorDrag {
    int buttonState = NormalButtons;
    bool buttonDown = false;
    bool panning = false;
    POINT pressPoint, currentPoint;    // in the pane
    POINT pressCursor, currentCursor;  // on the screen
    POINT bandCorner;
    int pressTime = 0;
    int validOffset = 0;  // the last one that a range bar could take
    bool holds = false;   // an undo step is open
    int pressVScrollPos = 0, pressHScrollPos = 0;
    float pressZoom = 0;

    int dragState = NoDrag;
    DragKind dragKind = DragKind::None;
    bool dragCopies = false;
    bool dragTrim = false;
    bool pressSelected = false;  // the press changed the selection
    bool plainClick = false;     // without modifier keys

    ClipPlace dragSource, dropTarget;
    DropKind dropKind = DropKind::Nowhere;
    int dropMixerIndex = -1;  // these are -1 at the end
    int dropTrackgroupIndex = -1;
    int dropTrackIndex = -1;
};

// ---- What is selected

enum SelectAction { SelectAlone = 1, Deselect = 2, ToggleSelection = 5, SelectUpTo = 6 };

struct KindCount {
    int rig = 0, host = 0;  // in mixers of rigs, and of host objects
    int All() const { return rig + host; }
};

struct SelectedTracks {
    KindCount tracks;
    int transitionTracks = 0;
    bool haveClips = false, haveTransitionClips = false;
    bool missTransitionClips = false;  // a source isn't there
};

// Something in the editor with all that it lies in. Null where nothing is.
struct EditorPlace {
    BaseMixer* mixer = nullptr;
    MXtrackgroup* trackgroup = nullptr;
    MXtrack* track = nullptr;
    MXclip* clip = nullptr;
    MXclip* next = nullptr;  // of a transition, the clip that it leads to
};

enum class TimeWarpState { NoClip, AllOn, AllOff, Mixed };

enum EditorMenu { MixerMenu, TrackgroupMenu, TrackMenu, ClipMenu, TransitionMenu };  // places in the menu bar

}  // namespace kavel
