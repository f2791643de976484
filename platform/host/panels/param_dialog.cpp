/*
 * Runs a modal dialog over a parameter block and writes the user's changes into the block at once.
 * `ParamDialog` puts a `ParamMap` on the stack, which saves the old values, and hands its address
 * to the dialog; `Procedure` keeps it with the window and passes messages to `Handle`. There the
 * plug-in's procedure goes first, then commands go to `Take` and spinner messages to
 * `TakeSpinner`, while `Show` works the other way, from block to control. Any result but OK leads
 * to `PutBack`. `Block()` may be null, so it is tested before `Show`, `Take` and `TakeSpinner` are
 * called.
 */
#include "platform/host/panels/param_dialog.h"

#include <algorithm>
#include <optional>
#include <string>

#include "platform/host/core/core_interface.h"
#include "platform/host/edit/command_modes.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/spinner.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/param_block.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/resources.h"
#include "platform/windows/window.h"

namespace {

std::vector<IParamMap2*>& Maps() {
    static auto* maps = new std::vector<IParamMap2*>;  // asked to the very end
    return *maps;
}

std::string FieldText(HWND field) {
    char text[1024];
    return std::string(text, GetWindowText(field, text, sizeof text));
}

// Lives no longer than the `ParamDialog` call. Meanwhile it is listed in `Maps()` and entered as
// the block's map; the destructor undoes both, the second only if there is still a block.
class ParamMap : public IParamMap2 {
  public:
    ParamMap(IParamBlock2& block, HMODULE resources, ParamMap2UserDlgProc* procedure)
        : block(&block), resources(resources), procedure(procedure) {
        // Parameters without a control are not saved, so what the plug-in's procedure writes to
        // them survives a cancel.
        for (const ParamDef& parameter : block.Description()->Parameters())
            if (parameter.control.kind != ParamControl::None) before.push_back(ValueOf(block, parameter));
        Maps().push_back(this);
        block.SetMap(this);
    }
    ~ParamMap() override {
        std::erase(Maps(), this);
        if (Block()) Block()->SetMap(nullptr);
    }

    void Redraw() override;
    HWND Window() override { return window; }
    IParamBlock2* Block() override { return static_cast<IParamBlock2*>(block.Get()); }

    // The block as it was before the dialog.
    void PutBack();

    static LRESULT Procedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);

  private:
    struct Kept {
        int id;
        int number;
        float real;
        std::string text;
        INode* node;
    };
    // Reads the value in every form, whatever its type; `PutBack` picks the form that fits. The
    // text is a copy, since the block's own changes while the user types.
    static Kept ValueOf(const IParamBlock2& block, const ParamDef& parameter) {
        const int id = parameter.id;
        return {id, block.Int(id), block.Float(id), block.Text(id), block.Node(id)};
    }

    // Clicks in the viewports, which the dialog otherwise keeps waiting, until a node is hit.
    class NodePick : public PickModeCallback {
      public:
        NodePick(ParamMap& map, const ParamDef& parameter) : map(map), parameter(parameter) {}
        bool HitTest(HWND view, IPoint2 point, int) override {
            return GetCOREInterface()->PickNode(view, point, nullptr) != nullptr;
        }
        bool Pick(ViewExp* view) override {
            INode* node = view ? view->ClosestHit() : nullptr;
            if (!node || !map.Block()) return false;
            map.Block()->Set(parameter.id, node);
            map.Show(parameter);
            return true;
        }
        void EnterMode() override {
            char prompt[256] = "";
            LoadString(map.resources, parameter.control.promptText, prompt, sizeof prompt);
            GetCOREInterface()->PushPrompt(prompt);
            // Remembers whether the main window was disabled, as it is under a modal dialog; the
            // viewports get no clicks until it is enabled.
            waits = !IsWindowEnabled(GetCOREInterface()->MainWindow());
            EnableWindow(GetCOREInterface()->MainWindow(), 1);
        }
        void ExitMode() override {
            GetCOREInterface()->PopPrompt();
            // After WM_DESTROY `map.window` is null and the main window must stay enabled. While
            // the dialog is still visible, the main window is disabled again as before the pick.
            if (!waits || !IsWindowVisible(map.window)) return;
            ReleaseCapture();  // the button comes up over a disabled window
            EnableWindow(GetCOREInterface()->MainWindow(), 0);
        }

      private:
        bool waits = false;
        ParamMap& map;
        const ParamDef& parameter;
    };

    void Bind(const ParamDef& parameter);
    void Show(const ParamDef& parameter);
    void Take(const ParamDef& parameter, int control);
    void TakeSpinner(const ParamDef& parameter, unsigned message, bool accepted);
    LRESULT Handle(unsigned message, WPARAM wParam, LPARAM lParam);

    WeakReference block;
    HMODULE resources;
    ParamMap2UserDlgProc* procedure;
    HWND window = nullptr;
    std::vector<Kept> before;
    std::optional<NodePick> pick;
    double dragged = 0;  // a spinner's value at the press
};

void ParamMap::PutBack() {
    if (!Block()) return;
    // `Set` runs only where a value differs, so untouched parameters are not written.
    for (const Kept& old : before) {
        const ParamDef& parameter =
            Block()->Description()->Parameters()[Block()->Description()->IndexOf(old.id)];
        switch (parameter.type) {
            case ParamType::Float:
                if (Block()->Float(old.id) != old.real) Block()->Set(old.id, old.real);
                break;
            case ParamType::Text:
            case ParamType::FileName:
                if (Block()->Text(old.id) != old.text) Block()->Set(old.id, old.text.c_str());
                break;
            case ParamType::Node:
                if (Block()->Node(old.id) != old.node) Block()->Set(old.id, old.node);
                break;
            default:
                if (Block()->Int(old.id) != old.number) Block()->Set(old.id, old.number);
        }
    }
}

void ParamMap::Redraw() {
    if (!window || !Block()) return;
    for (const ParamDef& parameter : Block()->Description()->Parameters()) Show(parameter);
}

void ParamMap::Bind(const ParamDef& parameter) {
    const ParamControl& control = parameter.control;
    if (control.kind != ParamControl::Spinner || control.ids.size() < 2) return;
    if (ISpinnerControl* spinner = GetISpinner(GetDlgItem(window, control.ids[1]))) {
        // Comes before SetRange: for the positive kinds it raises the lower limit to 0, and a
        // range of the parameter then replaces both limits. Equal limits, such as 0 and 0, set no
        // range.
        spinner->AttachEdit(GetDlgItem(window, control.ids[0]), control.editKind);
        if (parameter.minimum < parameter.maximum) spinner->SetRange(parameter.minimum, parameter.maximum);
        spinner->SetStep(control.step);
        ReleaseISpinner(spinner);
    }
}

void ParamMap::Show(const ParamDef& parameter) {
    const ParamControl& control = parameter.control;
    if (control.kind == ParamControl::None || control.ids.empty()) return;
    const IParamBlock2& values = *Block();
    const HWND first = GetDlgItem(window, control.ids[0]);
    switch (control.kind) {
        case ParamControl::EditBox:
            // A field that says the same already keeps its place for typing.
            if (first && FieldText(first) != values.Text(parameter.id)) {
                SetWindowText(first, values.Text(parameter.id));
                InvalidateRect(first, nullptr, 1);
            }
            break;
        case ParamControl::Spinner:
            // The spinner is the last id, so one without a field is served too, though `Bind`
            // passes over it.
            if (ISpinnerControl* spinner = GetISpinner(GetDlgItem(window, control.ids.back()))) {
                spinner->ShowValue(parameter.type == ParamType::Float ? values.Float(parameter.id)
                                                                      : values.Int(parameter.id));
                ReleaseISpinner(spinner);
            }
            break;
        case ParamControl::CheckBox:
            CheckDlgButton(window, control.ids[0], values.Int(parameter.id) != 0);
            break;
        case ParamControl::RadioButtons:
            // The value is the position in `ids`: 2 ticks the third button and unticks the others.
            // A value outside the list unticks them all.
            for (size_t i = 0; i < control.ids.size(); ++i)
                CheckDlgButton(window, control.ids[i], int(i) == values.Int(parameter.id));
            break;
        case ParamControl::PickNode:
            if (const INode* node = values.Node(parameter.id)) SetWindowText(first, node->Name());
            break;
        case ParamControl::None: break;
    }
}

// The user has changed the control.
void ParamMap::Take(const ParamDef& parameter, int id) {
    const ParamControl& control = parameter.control;
    IParamBlock2& values = *Block();
    switch (control.kind) {
        case ParamControl::EditBox:
            values.Set(parameter.id, FieldText(GetDlgItem(window, id)).c_str());
            break;
        case ParamControl::CheckBox: values.Set(parameter.id, int(IsDlgButtonChecked(window, id))); break;
        case ParamControl::RadioButtons:
            // The reverse of `Show`: the third id gives 2. `Handle` has already found the id in
            // the list.
            values.Set(parameter.id,
                       int(std::find(control.ids.begin(), control.ids.end(), id) - control.ids.begin()));
            break;
        case ParamControl::PickNode:
            // Held in a member, because the pick goes on after this method has returned.
            pick.emplace(*this, parameter);
            GetCOREInterface()->StartPick(&*pick);
            break;
        default: break;
    }
}

void ParamMap::TakeSpinner(const ParamDef& parameter, unsigned message, bool accepted) {
    ISpinnerControl* spinner = GetISpinner(GetDlgItem(window, parameter.control.ids.back()));
    if (!spinner) return;
    const bool isReal = parameter.type == ParamType::Float;
    if (message == SPINNER_BUTTON_DOWN) dragged = isReal ? spinner->FloatValue() : spinner->IntValue();
    // The spinner keeps the dragged value when a drag is cancelled, so the one from the press is
    // put back before it is read below. Pressed at 5, dragged to 9 and cancelled, spinner and
    // block both end at 5.
    if (message == SPINNER_BUTTON_UP && !accepted) spinner->ShowValue(dragged);
    if (isReal) {
        Block()->Set(parameter.id, spinner->FloatValue());
    } else {
        Block()->Set(parameter.id, spinner->IntValue());
    }
    ReleaseISpinner(spinner);
}

LRESULT ParamMap::Handle(unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG && Block()) {
        // Controls are bound and filled before the plug-in's procedure sees the message, so it
        // finds them ready and can still change them.
        for (const ParamDef& parameter : Block()->Description()->Parameters()) Bind(parameter);
        Redraw();
    }
    if (procedure) {
        const int now = GetCOREInterface()->GetTime();
        if (LRESULT handled = procedure->DlgProc(now, this, window, message, wParam, lParam)) return handled;
    }
    if (message == WM_CLOSE) return EndDialog(window, 0);
    const bool isSpinner = message >= SPINNER_CHANGED && message <= SPINNER_BUTTON_UP;
    if (message != WM_COMMAND && !isSpinner) return 0;

    const int id = LOWORD(wParam);
    if (!isSpinner && (id == IDOK || id == IDCANCEL)) return EndDialog(window, id == IDOK);
    // Tested only after OK and Cancel, so the dialog can be closed even without a block.
    if (!Block()) return 0;
    for (const ParamDef& parameter : Block()->Description()->Parameters()) {
        const ParamControl& control = parameter.control;
        // A command from a spinner's field is passed over here, since the spinner reports the
        // change by its own messages.
        if (isSpinner != (control.kind == ParamControl::Spinner)) continue;
        if (std::find(control.ids.begin(), control.ids.end(), id) == control.ids.end()) continue;
        if (isSpinner) {
            TakeSpinner(parameter, message, HIWORD(wParam) != 0);
        } else {
            Take(parameter, id);
        }
        return 1;
    }
    return 0;
}

LRESULT ParamMap::Procedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        // DialogBoxParam delivers the map as lParam of this message. Messages that arrive earlier
        // find no map and are answered with 0.
        SetWindowLong(window, GWL_USERDATA, lParam);
        reinterpret_cast<ParamMap*>(lParam)->window = window;
    }
    auto* map = reinterpret_cast<ParamMap*>(GetWindowLong(window, GWL_USERDATA));
    if (!map) return 0;
    const LRESULT answer = map->Handle(message, wParam, lParam);
    if (message == WM_DESTROY) {
        // Cleared only after `Handle`, so the plug-in's procedure still has the window during
        // WM_DESTROY; later messages find no map.
        map->window = nullptr;
        SetWindowLong(window, GWL_USERDATA, 0);
    }
    return answer;
}

}  // namespace

// The live list, not a copy: it changes whenever a dialog opens or closes, which makes iterators
// into it invalid.
const std::vector<IParamMap2*>& OpenParamMaps() {
    return Maps();
}

int ParamDialog(IParamBlock2* block, int dialogTemplate, HMODULE resources, HWND owner,
                ParamMap2UserDlgProc* procedure) {
    // A block has one dialog at a time; a second call while it is open answers 0.
    if (!block || block->Map()) return 0;
    ParamMap map(*block, resources, procedure);
    const auto result =
        DialogBoxParam(resources, dialogTemplate, owner, ParamMap::Procedure, reinterpret_cast<LPARAM>(&map));
    // A pick may still be running when the dialog ends. It is stopped while `map` exists, because
    // its callback is a member of `map`, and before `PutBack`, so that no later click overwrites
    // the restored values.
    if (IsPicking()) GetCOREInterface()->StartPick(nullptr);
    // The -1 of a dialog that could not be made counts as cancelled, as does any other result the
    // plug-in ends it with.
    if (result == 1) return 1;
    map.PutBack();
    return 0;
}
