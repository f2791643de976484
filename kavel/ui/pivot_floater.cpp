// The pivots of a hand or foot as small buttons, laid out as they lie on the sole or palm.
#include "kavel/ui/pivot_floater.h"

#include <algorithm>
#include <array>

#include "kavel/engine/keys/digit_nodes.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/pages/key_info_page.h"
#include "kavel/keytools/pages/key_info_selection.h"
#include "kavel/keytools/resources.h"
#include "kavel/keytools/selected_part.h"
#include "kavel/motionflow/resources.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/floaters.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/pivot_selection.h"
#include "kavel/ui/resources.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

using namespace pivots_window;

// As many as the dialog has buttons for. A rig with more digits or links is cut down to these in
// Hand.
constexpr int DIGITS = 5, JOINTS = 4;
// In the order of the pivot numbers, so the place in the list is the sole pivot itself.
constexpr int SOLE_BUTTONS[kSolePivots] = {Sole1, Sole2, Sole3, Sole4, Sole5, Sole6, Sole7};
constexpr int DIGIT_BUTTONS[DIGITS][JOINTS] = {{Digit1Joint1, Digit1Joint2, Digit1Joint3, Digit1Joint4},
                                               {Digit2Joint1, Digit2Joint2, Digit2Joint3, Digit2Joint4},
                                               {Digit3Joint1, Digit3Joint2, Digit3Joint3, Digit3Joint4},
                                               {Digit4Joint1, Digit4Joint2, Digit4Joint3, Digit4Joint4},
                                               {Digit5Joint1, Digit5Joint2, Digit5Joint3, Digit5Joint4}};
// Buttons in pixels. Their images are 4 smaller: 12 and 7.
constexpr int SOLE_SIZE = 16, DIGIT_SIZE = 11;

// The state of the one window. The rig is held by a weak reference, so it may be deleted while the
// window is open; Master() then gives null and updates do nothing.
struct Floater {
    HWND window = nullptr;
    WeakReference master;
    FloaterPlace place;
    int part = -1;  // the limb or its digits
    // Number of the layout that the buttons have now, made in Update. With -1 the next update lays
    // them out again.
    int laidOutFor = -1;

    // Null as well without a window or a record, so whoever gets a rig from here may use its
    // record at once.
    KavMaster* Master() const {
        auto* rig = static_cast<KavMaster*>(master.Get());
        return window && rig && rig->records.record ? rig : nullptr;
    }
};
Floater& TheFloater() {
    static Floater floater;
    return floater;
}

// What the layout needs to know of a hand or foot. It is built anew for each update and not kept,
// as the structure of the rig may change in between.
struct Hand {
    explicit Hand(const SkeletonRecord& record, int part) {
        GetLimbGroupParts(part, &limb, &digitPart);
        isLeg = IsLegGroupPartId(limb);
        isLeft = IsNotRightSidePartId(limb);
        // Both are kept within the table of buttons, which they index later.
        links = std::min(GetLinkCount(record, digitPart), JOINTS);
        digits = std::min(GetDigitCount(record, digitPart), DIGITS);
        hasKnuckles = !isLeg && record.knuckles;
    }
    int limb = 0, digitPart = 0;
    bool isLeg, isLeft, hasKnuckles;
    int links, digits;
};

// ---- Layout, in pixels of the window. Rows go up from the heel or wrist, digits are listed from the big toe
// or thumb.

class Layout {
  public:
    // Resizes the window at once, to fit the number of links, and works out the rows from the
    // bottom up; Place then moves the buttons. The width stays as it is. The hand is held by
    // reference and has to outlive the layout.
    Layout(HWND window, const Hand& hand) : window(window), hand(hand) {
        RECT client = {}, outer = {};
        GetClientRect(window, &client);
        GetWindowRect(window, &outer);
        width = client.right;
        row = hand.isLeg ? 6 : hand.hasKnuckles ? 3 : 5;
        gap = hand.isLeg ? 2 : 3;
        const int links = std::max(hand.links, 1);
        // The 59 are three sole rows of 16, 5 pixels below them and 6 above the topmost digits. A
        // foot with 3 links gets 59 + 33 + 4 + 18 = 114, and then 4 more for its raised last toe,
        // 118 in all.
        height = 59 + DIGIT_SIZE * links + gap * (links - 1) + 3 * row;
        if (hand.isLeg) height += 2 * links - 2;
        if (hand.hasKnuckles) height += row;
        // MoveWindow takes the outer height, so what title bar and borders need is added to that
        // of the client area.
        const int frame = outer.bottom - outer.top - client.bottom;
        MoveWindow(window, outer.left, outer.top, outer.right - outer.left, height + frame, 1);
        // In the foot of 118 pixels the rows start at 97, 75 and 53, and the digits at 53 - 11 - 6
        // = 36. The third joint of the last toe comes to 36 - 2 * 13 - 4 = 6, the margin at the
        // top.
        rows[0] = height - 21;
        rows[1] = rows[0] - row - SOLE_SIZE;
        rows[2] = rows[1] - row - SOLE_SIZE;
        // Knuckles double the distance between palm and fingers, for which the height has grown by
        // one more row.
        digitRow = rows[2] - DIGIT_SIZE - row * (hand.hasKnuckles ? 2 : 1);
        // The thumb starts lower than the fingers: its first joint ends level with the upper row
        // of the palm.
        thumbRow = rows[2] - DIGIT_SIZE + SOLE_SIZE;
    }

    void Place() const { hand.isLeg ? PlaceFoot() : PlaceHand(); }

  private:
    void Put(int button, int x, int y, int size) const {
        MoveWindow(GetDlgItem(window, button), x, y, size, size, 1);
    }
    void PutSole(int pivot, int x, int y) const { Put(SOLE_BUTTONS[pivot], x, y, SOLE_SIZE); }
    void PutJoint(int digit, int joint, int x, int y) const {
        Put(DIGIT_BUTTONS[digit][joint], x, y, DIGIT_SIZE);
    }

    void PlaceFoot() const {
        const int middle = width / 2;
        // The two sets mirror each other: x on one foot is width - 16 - x on the other, so 7
        // becomes width - 23. The pivots still count from left to right on both.
        const std::array<int, 3> columns =
            hand.isLeft ? std::array{7, middle - 11, width - 29} : std::array{13, middle - 5, width - 23};
        for (int i = 0; i < 3; ++i) {
            PutSole(1 + i, columns[i], rows[0]);
            PutSole(4 + i, columns[i], rows[2]);
        }
        PutSole(0, hand.isLeft ? middle - 19 : middle + 3, rows[1]);

        const int left = hand.isLeft ? 7 : 8, right = left + width - 15, span = width - 14;
        // The free space is shared among the gaps. Fewer than three toes have no use for it, and a
        // single one would divide by zero.
        const int between =
            hand.digits > 2 ? std::max((span - DIGIT_SIZE * hand.digits) / (hand.digits - 1), 1) : 0;
        const int centre = span / 2 + left - 5;
        const int second = left + between + DIGIT_SIZE, last = right - DIGIT_SIZE;
        const int beforeLast = right - between - 2 * DIGIT_SIZE;
        // Chosen by the number of toes, from left to right. A left foot with five toes in a width
        // of 81 has left 7, between 3 and right 73, which puts them at 7, 21, 35, 48 and 62.
        const std::array<std::array<int, DIGITS>, DIGITS> toes = {{{centre},
                                                                   {left, last},
                                                                   {left, centre, last},
                                                                   {left, second, beforeLast, last},
                                                                   {left, second, centre, beforeLast, last}}};
        for (int toe = 0; toe < hand.digits; ++toe) {
            // The first toe is leftmost on a left foot and rightmost on a right one.
            const int column = hand.isLeft ? toe : hand.digits - 1 - toe;
            for (int joint = 0; joint < hand.links; ++joint) {
                // The joints of the last toe stand 2 pixels higher for each joint before them, but
                // 4 at most.
                const int raised = toe == hand.digits - 1 ? 2 * std::min(joint, 2) : 0;
                PutJoint(toe, joint, toes[hand.digits - 1][column],
                         digitRow - joint * (gap + DIGIT_SIZE) - raised);
            }
        }
    }

    void PlaceHand() const {
        // Four fifths of the width less a border, over which the fingers without the thumb are
        // spread.
        const int palm = (width - 9) - (width - 9) / 5;
        const int margin = hand.digits == 1 ? (width + 1) / 2 - palm / 2 : 5;
        // 58 is the breadth of three buttons 21 apart: 2 * 21 + 16. A right hand lies at the right
        // edge, so that the thumb has room on its left; a left hand lies the other way round.
        const int first = hand.isLeft ? margin : width - margin - 58, last = first + 58;
        for (int i = 0; i < 3; ++i) {
            PutSole(1 + i, first + 21 * i, rows[1]);
            PutSole(4 + i, first + 21 * i, rows[2]);
        }
        PutSole(0, first + 21, rows[0]);

        // Leaves 3 pixels between thumb and palm on either side: 14 is the button's 11 and this
        // gap.
        const int thumb = hand.isLeft ? last + 3 : first - 14, centre = first + palm / 2 - 5;
        const int span = palm - DIGIT_SIZE * (hand.digits - 1);
        // u is the gap between four fingers. A right hand with five digits in a width of 81 has
        // palm 58, first 18 and last 76, so u = 14 / 3 = 4 and the digits are at 4, 18, 33, 50 and
        // 65. The 10 only avoids a division by zero, as a single digit takes centre.
        const int s = hand.digits > 1 ? span / (hand.digits - 1) : 10, u = span / 3;
        // Of a right hand. Those of a left one but the thumb are the other way round.
        const std::array<std::array<int, DIGITS>, DIGITS> columns = {
            {{centre},
             {thumb, centre},
             {thumb, first + s / 2, last - s / 2 - DIGIT_SIZE},
             {thumb, first + s / 3, centre, last - s / 3 - DIGIT_SIZE},
             {thumb, first, first + u + DIGIT_SIZE, last - u - 2 * DIGIT_SIZE, last - DIGIT_SIZE}}};
        for (int digit = 0; digit < hand.digits; ++digit) {
            const bool isThumb = digit == 0 && hand.digits > 1;
            // Column 0 is the thumb's. On a left hand the others run backwards: with five digits,
            // digit 1 takes column 4 and digit 4 column 1. A single digit is no thumb and stays in
            // the centre.
            const int column = isThumb || !hand.isLeft || hand.digits == 1 ? digit : hand.digits - digit;
            const int y = isThumb ? thumbRow : digitRow;
            for (int joint = 0; joint < hand.links; ++joint)
                PutJoint(digit, joint, columns[hand.digits - 1][column], y - joint * (gap + DIGIT_SIZE));
        }
    }

    HWND window;
    const Hand& hand;
    int width, height, row, gap;
    int rows[3], digitRow, thumbRow;
};

// ---- Buttons.

enum Image : int { Chosen, ChosenOnly, RightPivot, FixedPivot, NoPivot, LeftPivot };

// Loaded at the first use and then kept. The values of Image are places in this list and in that
// of the digits, so their order has to match both strips.
HIMAGELIST SoleImages() {
    static const HIMAGELIST images = LoadButtonImages(12, 12, 6, strip::SolePivots, strip::SolePivotsMask);
    return images;
}
HIMAGELIST DigitImages() {
    static const HIMAGELIST images = LoadButtonImages(7, 7, 6, strip::DigitPivots, strip::DigitPivotsMask);
    return images;
}

// Goes through all buttons of the dialog, hidden ones too, and hands on the pivot that each stands
// for, or -1 where the rig has none.
template <class Action>
void ForEachButton(KavMaster& master, int limb, Action action) {
    for (int pivot = 0; pivot < kSolePivots; ++pivot) action(SOLE_BUTTONS[pivot], pivot);
    for (int digit = 0; digit < DIGITS; ++digit)
        for (int joint = 0; joint < JOINTS; ++joint)
            action(DIGIT_BUTTONS[digit][joint], GetDigitPivotIndex(master, limb, digit, joint));
}

void ShowButton(HWND window, int id, bool isOnSole, int image, bool isEnabled) {
    const HeldControl<ICustButton> button(window, id);
    if (!button) return;
    const int size = isOnSole ? 12 : 7;
    // One image for all four states, since the choice of the image already tells whether the
    // button can be pressed.
    button->SetImages(isOnSole ? SoleImages() : DigitImages(), image, image, image, image, size, size);
    button->Enable(isEnabled);
}

bool IsPosedOtherwise(KavMaster& master) {
    const SkeletonRecord& record = *master.records.record;
    return IsDrivenByMotionFlow(master) || record.figureMode || record.talentFigMode ||
           master.IsBaseWithLayersAndSwitches();
}

// The key holds the limb about a pivot, whether another may be chosen or not.
bool HasPivot(KavMaster& master, const Hand& hand, int part) {
    const LimbRecord& limb = *GetLimbRecordOfPart(*master.records.record, hand.limb);
    // The window may still show a limb after something else was selected. The parts differ then,
    // and the limb counts as having no pivot.
    return !IsPosedOtherwise(master) && !master.records.record->layerBelow &&
           part == keyInfoSelection.selectedPart && !limb.holdFlag && IsHeld(limb.current);
}

// Needs a rig, which Update has made sure of.
void ShowButtons(const Floater& floater, const Hand& hand) {
    KavMaster& master = *floater.Master();
    // Without a motion panel nothing can be chosen: all buttons are disabled and show NoPivot.
    const bool hasPanel = GetMotionPanel().panelInterface != nullptr;
    const bool mayChoose = hasPanel && IsKeyActionEnabled(master, rig_actions::ChoosePivot);
    const bool hasPivot = mayChoose || (hasPanel && HasPivot(master, hand, floater.part));
    const int current = GetCurrentPivotIndex(master, hand.limb);
    ForEachButton(master, hand.limb, [&](int button, int pivot) {
        const bool exists = pivot >= 0;  // not on digits with tracks of their own
        const bool isCurrent = exists && pivot == current;
        // The first case that fits wins: no pivot at all, then pivots that can't be changed now,
        // then the current one, and last the free ones, which differ by side.
        const int image = !exists || !hasPivot ? NoPivot
                          : !mayChoose         ? (isCurrent ? ChosenOnly : FixedPivot)
                          : isCurrent          ? Chosen
                          : hand.isLeft        ? LeftPivot
                                               : RightPivot;
        ShowButton(floater.window, button, exists && pivot < kSolePivots, image, mayChoose && exists);
    });
}

// Called only when the layout is outdated or a new one is demanded, as it resizes the window and
// moves its buttons.
void ShowHand(Floater& floater, const Hand& hand) {
    const int title = hand.isLeg ? (hand.isLeft ? text::LeftFoot : text::RightFoot)
                                 : (hand.isLeft ? text::LeftHand : text::RightHand);
    SetWindowText(floater.window, LoadResourceCStr(title).Data());
    const SkeletonRecord& record = *floater.Master()->records.record;
    for (int digit = 0; digit < DIGITS; ++digit) {
        // With a short thumb the digits can differ in their links. Buttons beyond them are hidden,
        // since the dialog has the full set.
        const int links = LinksOfDigit(hand.digitPart, digit, hand.digits, hand.links, record.shortThumb);
        for (int joint = 0; joint < JOINTS; ++joint) {
            const bool isThere = digit < hand.digits && joint < links;
            ShowWindow(GetDlgItem(floater.window, DIGIT_BUTTONS[digit][joint]), isThere ? SW_SHOW : SW_HIDE);
        }
    }
    Layout(floater.window, hand).Place();
}

// Finds the pivot by the same walk that showed the buttons. An id that isn't a pivot button's, or
// a button without a pivot, leaves -1, and the key stays as it is.
void Press(const Floater& floater, int id) {
    KavMaster* master = floater.Master();
    int limb = 0, digits = 0;
    if (!master || !GetLimbGroupParts(floater.part, &limb, &digits)) return;
    int chosen = -1;
    ForEachButton(*master, limb, [&](int button, int pivot) {
        if (button == id) chosen = pivot;
    });
    if (chosen >= 0) SetLimbPivotAt(*master, GetCOREInterface()->GetTime(), limb, chosen, true);
    PivotFloater::Update(false);
}

LRESULT PivotFloaterProc(HWND window, unsigned message, WPARAM wParam, LPARAM) {
    Floater& floater = TheFloater();
    switch (message) {
        case WM_INITDIALOG:
            // Has to come before Update, which does nothing as long as there is no window.
            floater.window = window;
            SetDlgFont(window);
            floater.place.Open(window);
            PivotFloater::Update(true);
            return 1;
        case WM_COMMAND: Press(floater, LOWORD(wParam)); return 1;
        case WM_CLOSE: DestroyWindow(window); return 1;
        case WM_DESTROY:
            // Done while the window still exists and before Close forgets it.
            floater.place.Close(window);
            PivotFloater::Close(false);
            return 0;
        default: return 0;
    }
}

}  // namespace

bool PivotFloater::IsOpen() {
    return TheFloater().window != nullptr;
}

void PivotFloater::OpenFor(KavMaster& master) {
    const SkeletonRecord* record = master.records.record;
    if (IsOpen() || !record || IsPosedOtherwise(master) || master.modes.mixerMode ||
        (record->layerBelow && !record->layerActive))
        return;
    Interface* host = GetCOREInterface();
    // One selected node of another rig, or of none, is enough to refuse. With nothing selected the
    // window opens.
    for (int i = 0; i < host->SelectedCount(); ++i)
        if (GetNodeMaster(host->SelectedNode(i)) != &master) return;
    // Set before the dialog is made, since WM_INITDIALOG comes during that call and already
    // updates the buttons for this rig.
    TheFloater().master = WeakReference(&master);
    CreateDialogParam(resourceLibrary, pivots_window::Dialog, host->MainWindow(), PivotFloaterProc, 0);
}

// Only marks the layout as outdated. The new rig is shown at the next Update, which the caller has
// to see to.
void PivotFloater::SetMaster(KavMaster& master) {
    Floater& floater = TheFloater();
    if (!floater.window || floater.master.Get() == &master) return;
    floater.master = WeakReference(&master);
    floater.laidOutFor = -1;
}

void PivotFloater::Update(bool relayout) {
    Floater& floater = TheFloater();
    KavMaster* master = floater.Master();
    if (!master) return;
    // With a panel its refresh keeps the selected part up to date; without one it has to be done
    // here.
    if (!GetMotionPanel().panelInterface) UpdateSelectedPart(*master);
    const int part = keyInfoSelection.selectedPart;
    int limb = 0, digits = 0;
    // While neither hand nor foot is selected, the window stays with the one it had. Before the
    // first one there is nothing to show.
    if (GetLimbGroupParts(part, &limb, &digits)) floater.part = part;
    if (floater.part < 0) return;
    const Hand hand(*master->records.record, floater.part);
    // One number for limb, links and digits. Links are 4 at most and digits 5, so each has a
    // decimal place to itself: limb 2 with 3 links and 5 digits gives 235. Knuckles and a short
    // thumb aren't part of it; for a change of those relayout has to be true.
    const int layout = (hand.limb * 10 + hand.links) * 10 + hand.digits;
    if (relayout || floater.laidOutFor != layout) ShowHand(floater, hand);
    floater.laidOutFor = layout;
    ShowButtons(floater, hand);
}

// With post the window is sent WM_CLOSE, which destroys it, and WM_DESTROY comes back here with
// false. That inner call is the one that resets the state.
void PivotFloater::Close(bool post) {
    Floater& floater = TheFloater();
    if (!floater.window) return;
    if (post) {
        SendMessage(floater.window, WM_CLOSE, 0, 0);
        return;
    }
    floater.window = nullptr;
    floater.laidOutFor = -1;
}

void PivotFloater::ForgetPlace() {
    TheFloater().place = {};
}

}  // namespace kavel
