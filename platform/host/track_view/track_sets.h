// The track view that a plug-in window embeds, and track sets: named lists of tracks, owned by the host and
// not saved.
#pragma once

#include <string>
#include <vector>

#include "platform/host/base/ids.h"
#include "platform/host/core/published.h"
#include "platform/host/scene/references.h"
#include "platform/windows/handles.h"

inline constexpr Interface_ID TRACK_VIEW_INTERFACE(0x1BCD78EF, 0x21990819);
inline constexpr Interface_ID TRACK_VIEWS_INTERFACE(0x531C5F2C, 0x6FDF29CF);
inline constexpr Interface_ID TRACK_SET_LIST_INTERFACE(0x77A71CA2, 0x670C632D);
inline constexpr Interface_ID TRACK_SET_MANAGER_INTERFACE(0x18F36A84, 0x1F572EB7);

// A named list of tracks, with one name for each. A track that is deleted leaves its place empty.
struct TrackSet {
    std::string name;
    std::vector<WeakReference> tracks;
    std::vector<std::string> trackNames;
};

// Both are services of the core interface.
class TrackSetList : public BaseInterface {
  public:
    Interface_ID GetID() override { return TRACK_SET_LIST_INTERFACE; }
    int Count() const;
    TrackSet* Set(int i) const;
    const char* SetName(int i) const;
};

class TrackSetManager : public BaseInterface {
  public:
    Interface_ID GetID() override { return TRACK_SET_MANAGER_INTERFACE; }
    TrackSet* Create(const std::vector<ReferenceMaker*>& tracks, const std::vector<std::string>& trackNames,
                     const char* name);
    void Delete(const char* name);
};

// A track view inside a window of the plug-in: on the left the names of the tracks that it was told to show,
// on the right the curves of those that are selected, over the animation range. The user selects by clicking
// a name, with Control more than one; the wheel moves the names.
class TrackView : public BaseInterface {
  public:
    Interface_ID GetID() override { return TRACK_VIEW_INTERFACE; }
    HWND Window() const { return window; }

    static constexpr int MODE_CURVES = 4;
    enum Filters : unsigned { FILTER_X = 0x4880, FILTER_Y = 0x9100, FILTER_Z = 0x12200 };
    void SetMode(int newMode) { mode = newMode; }
    int Mode() const { return mode; }
    void SetFilter(unsigned bits, bool redraw) { filter |= bits; }
    void ClearFilter(unsigned bits, bool redraw) { filter &= ~bits; }
    unsigned Filter() const { return filter; }

    enum Options { OPTION_PLAIN = 1, OPTION_WIDE = 2 };  // wide: the curves take the room of the names
    void SetOption(int option, int on);

    // Looks that have no effect here.
    void SetDisplayOption(int option, int on) {}
    void ShowToolbar(const char* name, bool on) {}

    void SelectTrack(ReferenceMaker* track,
                     bool clearFirst);  // harmless when repeated; null selects nothing more
    int SelectedCount();
    ReferenceMaker* Selected(int i);
    void ShowTrack(ReferenceMaker* track, int unused = 0);
    void ShowTrack(TrackSet* trackSet, int unused = 0);
    const std::string& ShownSet() const { return shownSet; }  // its name, empty without one

    // Published functions by number.
    enum Functions {
        USE_TRACK_SETS = 81,
        CAN_USE_TRACK_SETS = 94,
        SHOW_TRACK_SET = 95,
        SHOW_NO_TRACK_SET = 96
    };
    int Call(int function, TrackSet* trackSet = nullptr);

    static constexpr int NAME_WIDTH = 170;  // pixels of the left part

  private:
    friend class Interface;
    static LRESULT Procedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
    void Paint();
    void ClickName(int row, bool add);
    void ScrollNames(int row);

    HWND window = nullptr;
    int mode = 0;
    unsigned filter = 0;
    bool isWide = false;
    int topRow = 0;  // of the names
    std::string shownSet;
    std::vector<WeakReference> shown;
    std::vector<std::string> shownNames;
    std::vector<WeakReference> selected;
};

// All open track views.
class TrackViews : public BaseInterface {
  public:
    Interface_ID GetID() override { return TRACK_VIEWS_INTERFACE; }
    int Count() const;
    TrackView* View(int i) const;
    TrackView* Current() const;  // the newest, or null
};

// There is no track bar; the plug-in asks for one and accepts null.
class TrackBarInterface {
  public:
    virtual ~TrackBarInterface() = default;
    virtual int State() = 0;
    virtual void SetState(int state) = 0;
    virtual void Refresh(int now) = 0;
};
