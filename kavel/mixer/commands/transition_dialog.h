// A window that shows and edits one transition of a mix: when it begins, how long it lasts, and how both
// clips play meanwhile. Rigs and host objects each have one, with more in it.
#pragma once

#include <span>

#include "kavel/mixer/window/mixer_main_state.h"
#include "kavel/ui/motion_page.h"

namespace kavel {

struct ClipTransition;
struct TransitionSearchSettings;

class TransitionDialog {
  public:
    virtual ~TransitionDialog() = default;

    // Opens the window, or shows another transition in it. A place without transition empties an open window.
    void Show(HWND parent, const EditorPlace& transition);
    void Refresh(bool notifyOwner);
    void Close(bool post);  // post: once the present message is done with
    bool IsOpen() const { return window != nullptr; }
    bool IsTransitionShown(const MXclip& from, const MXclip& to) const;
    // What it shows, as long as the editor's mixes have it; else no mixer.
    EditorPlace Shown() const;

    struct Spinner {
        int id, edit, kind;
        float step;
        bool fitsStep = false;  // to the value
    };
    struct ToolButton {
        int bar;
        PageButton button;
    };

  protected:
    struct Layout {
        int dialog;
        std::span<const Spinner> spinners;
        std::span<const ToolButton> buttons;
        std::span<const int> others;  // that are disabled without a transition
    };
    TransitionDialog(const Layout& layout, TransitionSearchSettings& search)
        : layout(layout), search(search) {}

    // What a window adds.
    virtual void SetUp() {}
    virtual void ShowNothing() {}
    virtual void Fill(const EditorPlace&) {}
    virtual void NotifyOwner(const EditorPlace&) {}  // the mixed objects
    virtual void BeforeLeaving() {}                  // the transition that is shown
    virtual void AfterEdit(const EditorPlace&) {}
    virtual void Forgotten() {}  // the window is gone
    virtual void Change(const EditorPlace& at, int control, double value);
    virtual void OnSpinner(const EditorPlace& at, unsigned message, WPARAM wParam);
    virtual bool OnCommand(const EditorPlace& at, int control, int notification);
    virtual LRESULT OnOther(unsigned message, WPARAM wParam, LPARAM lParam);  // the tooltip of the start

    // One undo step of the whole mix.
    void BeginEdit(const EditorPlace& at);
    void EndEdit(const EditorPlace& at);
    void EndEdit(const EditorPlace& at, int undoText);
    template <class Action>
    void Edit(const EditorPlace& at, Action change) {
        BeginEdit(at);
        change();
        EndEdit(at);
    }

    void GoToStart(const EditorPlace& at);
    void ShowSpinnerInRange(int id, double low, double high, double value);
    static int LengthOf(const EditorPlace& at);
    static int StartOfTo(const EditorPlace& at);

    HWND window = nullptr;

  private:
    void SaveMix(const EditorPlace& at);  // for undo
    static LRESULT Procedure(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam);
    void Open(HWND dialog);
    void Forget();
    void ShowNoTransition();
    void FillFields(const EditorPlace& at);
    void ShiftClipsAfter(const EditorPlace& at, int offset);
    void Optimize(const EditorPlace& at);
    void Step(const EditorPlace& at, int by);

    const Layout layout;
    TransitionSearchSettings& search;
    int from = 0, to = 0;  // ids of the clips
};

}  // namespace kavel
