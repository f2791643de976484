// Modal dialogs of the host. Whatever a user would answer is prepared through `HostUser`; unprepared, a
// message box takes its default button without a tick, and the others are cancelled.
#pragma once

#include <string>
#include <vector>

#include "platform/windows/handles.h"

class INode;
template <class T>
class Tab;
using INodeTab = Tab<INode*>;

// Steers the select-by-name dialog. Static objects of the plug-in: made before the core interface exists.
class HitByNameDlgCallback {
  public:
    virtual ~HitByNameDlgCallback() = default;
    virtual const char* Title() { return ""; }  // both up to 31 characters
    virtual const char* ButtonText() { return ""; }
    virtual bool SingleSelection() { return false; }
    virtual bool UseFilter() { return false; }
    virtual bool Filter(INode* node) { return true; }  // listed
    virtual bool UseResult() { return false; }
    virtual void Result(INodeTab& nodes) {}  // runs only on OK
    virtual bool OwnHighlighting() { return false; }
    virtual bool Highlight(INode* node) { return false; }  // shown selected
    virtual bool ShowHiddenAndFrozen() { return true; }
};

// Places the controls of a dialog anew when its size changes.
class DialogResizer {
  public:
    enum Corner { TOP_LEFT = 1, TOP_RIGHT = 2, BOTTOM_LEFT = 3, BOTTOM_RIGHT = 4 };
    enum Growth { GROWS_NOT = 0, GROWS_WIDER = 256, GROWS_BOTH = 768 };

    virtual ~DialogResizer() = default;
    void Start(HWND window);
    void AddControl(int id, int corner, int growth = GROWS_NOT);
    void SetMinimum(int width, int height);
    void OnSize(unsigned message, WPARAM wParam, LPARAM lParam);
    void StorePlace(const char* key);
    bool RestorePlace(const char* key);  // false when none was stored

  private:
    struct Item {
        int id;
        int corner;
        int growth;
        RECT start;
    };

    HWND window = nullptr;
    int startWidth = 0;
    int startHeight = 0;
    int minimumWidth = 0;
    int minimumHeight = 0;
    std::vector<Item> items;
};

// Hooks into the select-by-name dialog, which then has a name field and a check box. Called at initialisation
// and for command 1; the dialog writes the ids of both controls first.
class MixerUICallback {
  public:
    virtual ~MixerUICallback() = default;
    virtual int Hook(HWND window, unsigned message, WPARAM wParam, LPARAM lParam, DialogResizer* resizer) = 0;

    int editId = 0;
    int checkId = 0;
};

// A message box that can carry a check box.
enum { BOX_DO_NOT_SHOW_AGAIN = 2 };      // option
enum { BOX_STATE_SHOW_AGAIN = 1 << 1 };  // state: the user has not ticked "do not show again"
int TavoMsgBox(HWND owner, const char* text, const char* title, unsigned flags, unsigned option = 0,
               unsigned* state = nullptr);

// Follows the user in the colour dialog.
class HSVCallback {
  public:
    virtual ~HSVCallback() = default;
    virtual void ButtonDown() {}
    virtual void ButtonUp(bool accept) {}
    virtual void ColourChanged(COLORREF colour, bool buttonUp) = 0;
    virtual void Closing(POINT position) {}  // the dialog goes
};

int HSVDlg_Do(HWND owner, COLORREF colour, const POINT* start, HSVCallback* callback, const char* title);

// Folders used lately, one list for each title, kept between runs.
class bmmHistoryList {
  public:
    void SetTitle(const char* name);
    void LoadDefaults();  // the stored list; the latest folder becomes the initial one
    void SetDlgInfo(HWND fileDialog, HWND hook, int comboId);
    void LoadList();                   // fills the combo
    void NewPath(const char* folder);  // puts it on top
    void SaveList();
    void SetPath(bool unused = false);  // moves the file dialog to the folder chosen in the combo
    const std::vector<std::string>& Folders() const { return folders; }

    char InitialFolder[4096] = "";

  private:
    std::string title;
    std::vector<std::string> folders;  // the latest first
    HWND dialog = nullptr;
    HWND combo = nullptr;
};

// The filter text of a file dialog: pairs of description and pattern, ended by two zeros.
class FilterList {
  public:
    void Append(const char* description, const char* pattern);
    const char* Text() const { return text.c_str(); }

  private:
    std::string text;
};
