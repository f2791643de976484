/*
 * Shows the curves' display modes in a row of buttons and lists, and hands what the user does
 * there to the functions that change them. The modes live in curveDisplay, subAnimOptions and
 * workbenchWindow, from which RefreshWorkbenchToolbar() sets the controls. OnCommand() therefore
 * sets no check marks itself. On WM_INITDIALOG the handle is stored first, then the buttons are
 * given their kind and colours, then the modes are shown, since the later steps reach their
 * controls through the stored handle.
 */
#include "kavel/workbench/window/workbench_toolbar.h"

#include <algorithm>

#include "kavel/curves/curve_handler.h"
#include "kavel/curves/resources.h"
#include "kavel/files/resources.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/resources.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/display_modes.h"
#include "kavel/workbench/resources.h"
#include "kavel/workbench/shown_tracks.h"
#include "kavel/workbench/window/panel_fields.h"
#include "kavel/workbench/window/panel_layout.h"
#include "kavel/workbench/window/workbench_window.h"
#include "platform/host/base/cstr.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/host_dialogs.h"
#include "platform/host/panels/look.h"
#include "platform/host/scene/node.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

using namespace curve_toolbar;

// The row in a list is the number of the kind or order itself: the fifth row, PositionKind, calls
// SetCurveKind(4). A change of order here has to go with the numbering of curveKind and
// rotationOrder.
constexpr int kKinds[] = {text::RotationKind,
                          text::AngularSpeedKind,
                          text::AngularAccelerationKind,
                          text::AngularJerkKind,
                          text::PositionKind,
                          text::Speed,
                          text::Acceleration,
                          text::Jerk},
              kOrders[] = {text::XYZ, text::XZY, text::YXZ, text::YZX, text::ZXY, text::ZYX};

// Runs the action if the button exists and skips it otherwise, so callers needn't test for it. The
// button is held only until the action returns, so its reference mustn't be kept.
template <class Action>
void WithButton(int id, Action action) {
    const HeldControl<ICustButton> button(workbenchWindow.toolbar, id);
    if (!button) return;
    action(*button);
}

void FillToolbars(HWND toolbar) {
    constexpr PageButton kPick[] = {{PickNode, BUTTON_CHECK, 0, 0}},
                         kTools[] = {{WithinHalfTurn, BUTTON_CHECK, 0, text::AnglesWithinHalfTurn, true},
                                     {DrawDuringMove, BUTTON_CHECK, 2, text::FollowWhileDragging},
                                     {LayerEdit, BUTTON_CHECK, 4, text::BendRange},
                                     {ExtraTracks, BUTTON_CHECK, 6, text::ExtraTracksTool}};
    // Being static, the images are loaded on the first call and shared by every later toolbar.
    static const HIMAGELIST toolImages = LoadButtonImages(16, 15, 10, strip::Curves, strip::CurvesMask),
                            pickImages = LoadButtonImages(12, 12, 10, strip::PickNode, strip::PickNodeMask);
    FillPageToolbar(GetDlgItem(toolbar, PickNode), pickImages, kPick, {12, 12, 18, 17});
    FillPageToolbar(GetDlgItem(toolbar, CurveToolbar), toolImages, kTools);
    const ColorManager* colours = GetColorManager();
    const auto highlight = [&](ICustButton& button) {
        button.SetHighlight(colours->Colour(COLOUR_HIGHLIGHT_2));
    };
    // These buttons stand directly in the dialog. Those of kTools lie inside the CurveToolbar
    // control and are reached with WithToolbarButton() instead.
    for (const int id : {World, RigRoot, ThisNode, ShowX, ShowY, ShowZ, Panels, TrackViewOption}) {
        WithButton(id, [&](ICustButton& button) {
            button.SetKind(BUTTON_CHECK);
            highlight(button);
        });
    }
    for (const PageButton& tool : kTools)
        WithToolbarButton(workbenchWindow.toolbar, CurveToolbar, tool.id, highlight);
    // The first PickNode is the toolbar control, the second the single button in it; both have the
    // same id.
    WithToolbarButton(workbenchWindow.toolbar, PickNode, PickNode,
                      [&](ICustButton& button) { button.SetHighlight(colours->Colour(COLOUR_HIGHLIGHT)); });
}

// The space becomes that of the first shown track, which may be measured from another one.
void UpdatePositionSpaceButtons() {
    const std::vector<KavSlaveControl*> shown = GetShownTracks();
    const bool showsPositions = IsPositionalCurveKind(curveDisplay.curveKind);
    // With other kinds of curves, or with nothing shown, the stored space is left alone and is
    // there again when positions return.
    if (showsPositions && !shown.empty()) {
        const TVCurveHandler& handler = *shown[0]->curveHandler;
        const int mode = handler.GetPositionReferenceMode();
        curveDisplay.positionSpace = mode == POSITION_IN_WORLD    ? SPACE_WORLD
                                     : mode == POSITION_FROM_NODE ? SPACE_NODE
                                                                  : SPACE_RIG_ROOT;
        // The track of the chosen node itself is measured from the scene; the choice stays.
        if (INode* node = handler.GetReferenceNode(); mode == POSITION_FROM_NODE && !node->IsRoot())
            curveDisplay.referenceNode = WeakReference(node);
    }
    // Taken from the space as it is now, so the button that is down agrees with the first shown
    // track.
    const int downButton = curveDisplay.positionSpace == SPACE_WORLD  ? World
                           : curveDisplay.positionSpace == SPACE_NODE ? ThisNode
                                                                      : RigRoot;
    for (const int id : {World, RigRoot, ThisNode}) {
        WithButton(id, [&](ICustButton& button) {
            button.SetChecked(showsPositions && id == downButton);
            button.Enable(showsPositions);
        });
    }
    // With curves that aren't positional this button reads as the parent and is disabled, as the
    // loop above has just set it.
    WithButton(RigRoot, [&](ICustButton& button) {
        button.SetText(GetText(showsPositions ? text::RigRoot : text::Parent).c_str());
    });
    // The remembered node may no longer exist, in which case the button shows a general text
    // instead of a name.
    const INode* node = curveDisplay.ReferenceNode();
    WithButton(ThisNode, [&](ICustButton& button) {
        button.SetText(node ? node->Name() : GetText(text::Several).c_str());
    });
    // The button is of the check kind but only opens a dialog, so it never stays down.
    WithToolbarButton(workbenchWindow.toolbar, PickNode, PickNode, [&](ICustButton& button) {
        button.SetChecked(false);
        button.Enable(showsPositions);
    });
}

// The node from which positions are measured.
class MyHitByNameClass : public HitByNameDlgCallback {
  public:
    // The text is kept in a member because the caller gets a bare pointer; that of a temporary
    // string would dangle as soon as this returns. ButtonText() does the same.
    const char* Title() override { return (title = GetText(text::MeasurePositionsFrom)).c_str(); }
    const char* ButtonText() override { return (buttonText = GetText(text::Select)).c_str(); }
    bool SingleSelection() override { return true; }
    bool UseResult() override { return true; }
    // Confirming with nothing chosen leaves null, which PickReferenceNode() treats like a
    // cancelled dialog.
    void Result(INodeTab& nodes) override { picked = nodes.Count() > 0 ? nodes[0] : nullptr; }
    bool ShowHiddenAndFrozen() override { return false; }

    INode* picked = nullptr;

  private:
    std::string title, buttonText;
};

void PickReferenceNode() {
    MyHitByNameClass pick;
    const bool isConfirmed = GetCOREInterface()->SelectByName(&pick);
    // After a cancel the earlier reference node is set again, so the call is made either way.
    SetPositionSpaceNode(isConfirmed && pick.picked ? pick.picked : curveDisplay.ReferenceNode());
}

void OnList(HWND toolbar, int id, int notification) {
    if (notification == CBN_SELCHANGE) {
        // CB_GETCURSEL gives -1 when no row is chosen, and that must not reach the setters. The
        // third row of the order list, YXZ, becomes SetRotationOrder(2).
        const int row = int(SendMessage(GetDlgItem(toolbar, id), CB_GETCURSEL, 0, 0));
        if (row >= 0) id == KindList ? SetCurveKind(row) : SetRotationOrder(row);
    }
    // The lists are filled anew as one opens, so that the rows and the chosen one are up to date.
    if (notification == CBN_DROPDOWN) RefreshWorkbenchToolbar();
    if (notification == CBN_CLOSEUP) LayoutWorkbenchPanels();
    SwitchAccelerators(notification, CBN_SETFOCUS, CBN_KILLFOCUS);
}

void OnCommand(HWND toolbar, int id, int notification) {
    switch (id) {
        case World: SetPositionSpaceWorld(); break;
        case RigRoot: SetPositionSpaceRigRoot(); break;
        // Uses the node that was chosen before; only PickNode asks for another.
        case ThisNode: SetPositionSpaceNode(curveDisplay.ReferenceNode()); break;
        case PickNode: PickReferenceNode(); break;
        case ShowX: ToggleShowX(); break;
        case ShowY: ToggleShowY(); break;
        case ShowZ: ToggleShowZ(); break;
        case WithinHalfTurn: ToggleLimit180(); break;
        case DrawDuringMove: ToggleDrawDuringMove(); break;
        case LayerEdit: ToggleLayerEdit(); break;
        case ExtraTracks: SwitchExtraTracks(); break;
        case Panels:
            workbenchWindow.panelsHidden = !workbenchWindow.panelsHidden;
            LayoutWorkbenchPanels();
            break;
        case TrackViewOption:
            workbenchWindow.trackViewOption = !workbenchWindow.trackViewOption;
            LayoutWorkbenchPanels();
            break;
        // For the two lists the notification tells opening, choosing and closing apart. The
        // buttons above act on the id alone.
        case KindList:
        case OrderList: OnList(toolbar, id, notification); break;
        default: break;
    }
}

}  // namespace

void ShowRotationOrder() {
    if (!workbenchWindow.toolbar) return;
    const HWND list = GetDlgItem(workbenchWindow.toolbar, OrderList);
    SendMessage(list, CB_SETCURSEL, WPARAM(curveDisplay.rotationOrder), 0);
    const std::vector<KavSlaveControl*> shown = GetShownTracks();
    // none_of() is true for an empty list, so with rotation curves and nothing shown the order can
    // be chosen. A single shown track with Euler curves is enough to disable it.
    const bool hasOrder =
        curveDisplay.curveKind == CURVES_ROTATION &&
        std::none_of(shown.begin(), shown.end(), [](KavSlaveControl* t) { return t->UsesEulerCurves(); });
    EnableWindow(list, hasOrder);
}

// Goes through the toolbar's child windows and shows those that end within the width. Positions
// are relative to the toolbar, as MoveWindow() needs them for a child.
void PlaceWorkbenchToolbar(int x, int width, int height) {
    const HWND toolbar = workbenchWindow.toolbar;
    MoveWindow(toolbar, x, 0, width, height, 1);
    for (HWND item = GetWindow(toolbar, GW_CHILD); item; item = GetWindow(item, GW_HWNDNEXT)) {
        RECT place{};
        GetClientRectP(item, &place);
        constexpr int kLeastName = 90, kLongestName = 170;
        // The name takes the space that is left, within its limits. With its left edge at 280, a
        // width of 400 gives it 120 and a width of 800 gives it 170. With the left edge at 350 and
        // a width of 400, only 50 are left; it gets 90, ends at 440 and is hidden below.
        if (GetDlgCtrlID(item) == ThisNode) {
            // The last one; names differ in length.
            place.right = place.left + std::clamp(width - place.left, kLeastName, kLongestName);
            MoveWindow(item, place.left, place.top, place.right - place.left, place.bottom - place.top, 1);
        }
        // Tested after the name button got its new right edge. An item that would be cut off is
        // hidden as a whole.
        ShowWindow(item, place.right <= width ? SW_SHOW : SW_HIDE);
    }
}

void RefreshWorkbenchToolbar() {
    // Modes can change while there is no toolbar; they are then shown when it is next created.
    if (!workbenchWindow.toolbar) return;
    const auto show = [](int id, bool on) {
        WithButton(id, [on](ICustButton& button) { button.SetChecked(on); });
    };
    const auto showTool = [](int id, bool on) {
        ShowToolbarCheck(workbenchWindow.toolbar, CurveToolbar, id, on);
    };
    FillDropList(workbenchWindow.toolbar, KindList, kKinds, curveDisplay.curveKind);
    FillDropList(workbenchWindow.toolbar, OrderList, kOrders, curveDisplay.rotationOrder);
    ShowRotationOrder();
    // The button is down while the panels are visible, the opposite of the stored flag.
    show(Panels, !workbenchWindow.panelsHidden);
    show(TrackViewOption, workbenchWindow.trackViewOption);
    show(ShowX, curveDisplay.showX);
    show(ShowY, curveDisplay.showY);
    show(ShowZ, curveDisplay.showZ);
    showTool(WithinHalfTurn, curveDisplay.Limit180);
    showTool(DrawDuringMove, curveDisplay.drawDuringMove);
    showTool(LayerEdit, curveDisplay.layerEdit);
    showTool(ExtraTracks, subAnimOptions.enableSubAnims);
    // This step can also change curveDisplay: the space and reference node are taken over from the
    // first shown track.
    UpdatePositionSpaceButtons();
}

LRESULT WorkbenchToolbarProc(HWND toolbar, unsigned message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        workbenchWindow.toolbar = toolbar;
        FillToolbars(toolbar);
        RefreshWorkbenchToolbar();
        return 1;
    }
    // From here on refreshing returns at once, instead of sending messages to a window that is
    // gone.
    if (message == WM_DESTROY) workbenchWindow.toolbar = nullptr;
    if (message == WM_COMMAND) OnCommand(toolbar, LOWORD(wParam), HIWORD(wParam));
    return 0;
}

}  // namespace kavel
