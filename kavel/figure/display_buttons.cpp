// The buttons on the main page that show what is shown of the rig.
#include "kavel/figure/display_buttons.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_options.h"
#include "kavel/figure/display_preferences.h"
#include "kavel/figure/display_settings.h"
#include "kavel/figure/resources.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/main_page.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/resources.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/scene/node.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

using namespace main_page;

// Keeps the display buttons on the main page in step with a rig's settings and turns clicks on
// them into changes. FillDisplayToolbar loads the shared image list and makes the buttons.
// DisplayToolbarCommand then takes each click, changes a setting, applies it to the nodes where
// there are some to change, and calls RefreshDisplayButtons to show the result. Buttons are looked
// up anew by id each time, so nothing here holds on to one after the page closes.
constexpr int IMAGE_WIDTH = 16, IMAGE_HEIGHT = 15;

// Null while the page is closed.
class DisplayButton {
  public:
    // Without the toolbar button_ stays empty, and Check and ShowEntry then do nothing. The arrow
    // operator makes no such test, so a caller must know that the button is there.
    explicit DisplayButton(int id) {
        const HeldControl<ICustToolbar> toolbar(GetMotionPanel().pages[PageMain].window, DisplayToolbar);
        if (toolbar) button_ = HeldControl<ICustButton>(toolbar->Button(id));
    }

    explicit operator bool() const { return bool(button_); }
    ICustButton* operator->() const { return button_.operator->(); }

    void Check(bool on) const {
        if (button_) button_->SetChecked(on);
    }
    // One index picks the tooltip, the flyoff entry and the images, so both tables must list the
    // choices in the same order and current must lie from 0 to 2.
    void ShowEntry(const std::vector<FlyoffEntry>& entries, const int (&tooltips)[3], int current) const {
        if (!button_) return;
        button_->SetTooltip(LoadResourceCStr(tooltips[current]).Data());
        button_->SetFlyoff(entries, GetCOREInterface()->FlyoffTime(), current);
        const ButtonImages& images = entries[current].images;
        button_->SetImages(displayImages, images.outEnabled, images.inEnabled, images.outDisabled,
                           images.inDisabled, IMAGE_WIDTH, IMAGE_HEIGHT);
    }

  private:
    HeldControl<ICustButton> button_;
};

// The setting follows the nodes, which the user may hide himself, unless these differ.
int FindTwistLinkDisplay(KavMaster& master) {
    // Two flags are needed to tell a mixed state from a uniform one; links without a node count
    // for neither.
    bool anyShown = false, anyHidden = false;
    for (int id = part::FirstTwist; id < part::FirstTwist + kTwistParts; ++id) {
        for (int link = 0; link < GetPartLinkCount(master, id); ++link) {
            if (INode* node = master.GetNode(id, link)) (node->Hidden() ? anyHidden : anyShown) = true;
        }
    }
    // With some nodes shown and some hidden, the stored setting stands. Otherwise all shown gives
    // true and all hidden gives false; a rig without twist nodes gives true, as nothing is hidden.
    return anyShown && anyHidden ? master.display.displayTwistLinks : !anyHidden;
}

void UpdateBoneObjectButton(KavMaster& rig) {
    static const std::vector<FlyoffEntry> ENTRIES = {{{2, 2, 3, 3}}, {{0, 0, 1, 1}}, {{4, 4, 5, 5}}};
    const int mode = rig.display.boneDisplay;
    constexpr int TOOLTIPS[] = {text::Objects, text::Bones, text::BonesAndObjects};
    // The modes 1 to 3 become the entries 0 to 2, so mode 3 shows entry 2, BonesAndObjects. Any
    // other number falls back to entry 0.
    DisplayButton(Body).ShowEntry(ENTRIES, TOOLTIPS, mode >= 1 && mode <= 3 ? mode - 1 : 0);
}

// The choice waits meanwhile: a motion that is loaded may bring some.
bool MayHaveFootsteps(const KavMaster& master) {
    // A missing record answers true before anything is read from it. A free-form record needs one
    // of the three further reasons.
    const SkeletonRecord* record = master.records.record;
    return !record || !record->freeForm || record->layerBelow || IsDrivenByMotionFlow(master) ||
           record->footsteps.HasInactiveFootsteps();  // new ones, not yet in use
}

}  // namespace

void RefreshDisplayButtons(KavMaster& rig) {
    const DisplayButton trajectories(Trajectories);
    // The trajectories button stands for the whole toolbar: if it can't be found, the page is
    // closed and the rig's settings are left untouched too.
    if (!IsInPanel(rig) || !trajectories) return;
    trajectories.Check(displayOptions.trajectoriesShown);
    DisplayButton(LegStates).Check(rig.display.displayLegStates);
    // This overwrites the setting with what the nodes show, so a command must apply a new twist
    // setting to the nodes before it refreshes, or the old state would come back here.
    rig.display.displayTwistLinks = FindTwistLinkDisplay(rig);
    DisplayButton(TwistLinks).Check(rig.display.displayTwistLinks);

    if (const DisplayButton footsteps(Footsteps); footsteps) footsteps->Enable(MayHaveFootsteps(rig));
    UpdateFootstepDisplayButton(rig);
    UpdateBoneObjectButton(rig);
}

void UpdateFootstepDisplayButton(KavMaster& rig) {
    static const std::vector<FlyoffEntry> ENTRIES = {{{6, 6, 7, 7}}, {{8, 8, 9, 9}}, {{10, 10, 11, 11}}};
    // DisplayToolbarCommand tests these positions as the plain numbers 1 and 2, so a change of
    // order must be made there as well.
    enum { WithoutNumbers, WithNumbers, None };
    constexpr int TOOLTIPS[] = {text::FootstepsAlone, text::FootstepsAndNumbers, text::NoFootsteps};
    // The order of the tests matters. A rig that can't have footsteps shows None whatever its
    // settings are, and numbers switched on while footsteps are off also end at None, because
    // AreFootstepNumbersShown needs both.
    DisplayButton(Footsteps).ShowEntry(ENTRIES, TOOLTIPS,
                                       !MayHaveFootsteps(rig)         ? None
                                       : AreFootstepNumbersShown(rig) ? WithNumbers
                                       : rig.display.showFootsteps    ? WithoutNumbers
                                                                      : None);
}

void FillDisplayToolbar(HWND page) {
    constexpr PageButton BUTTONS[] = {{Body, BUTTON_PUSH, 0, text::Bones},
                                      {Footsteps, BUTTON_PUSH, 6, text::FootstepsAlone},
                                      {TwistLinks, BUTTON_CHECK, 18, text::TwistLinks},
                                      {LegStates, BUTTON_CHECK, 12, text::LegStates},
                                      {Trajectories, BUTTON_CHECK, 14, text::Trajectories},
                                      {Preferences, BUTTON_PUSH, 16, text::DisplayPreferences}};
    // The list must be loaded first, since the next call takes the handle as it is at that moment.
    LoadDisplayImageList();
    FillPageToolbar(GetDlgItem(page, DisplayToolbar), displayImages, BUTTONS);
}

int DisplayToolbarCommand(KavMaster& master, int command) {
    const int button = command & 0xFFFF;
    // The low word of the command is the button and the high word tells what happened to it. A
    // choice from the flyoff is thus told apart from a plain click.
    const bool isChoice = (command >> 16 & 0xFFFF) == BUTTON_FLYOFF_CHOSEN;
    Interface* host = GetCOREInterface();
    switch (button) {
        case Body:
            // Entries count from 0 and modes from 1, so entry 2 is stored as mode 3. A plain click
            // skips this and only puts the present mode on the nodes again.
            if (isChoice) master.display.boneDisplay = DisplayButton(button)->FlyoffEntry() + 1;
            ApplyBoneObjectDisplay(master);
            break;
        case Footsteps: {
            if (!isChoice) break;
            const int entry = DisplayButton(button)->FlyoffEntry();
            // Footsteps go first, so that entry 1 finds them already on when the numbers are set.
            // Entry 0 gives footsteps without numbers, and entry 2 switches both off.
            SetDisplayFootsteps(master, entry != 2);
            SetDisplayFootstepNumbers(master, entry == 1);
            break;
        }
        case TwistLinks:
            master.display.displayTwistLinks = !master.display.displayTwistLinks;
            // The nodes must follow before the refresh below, which reads the setting back from
            // them.
            ApplyTwistLinkDisplay(master);
            break;
        case LegStates: master.display.displayLegStates = !master.display.displayLegStates; break;
        case Trajectories: displayOptions.trajectoriesShown = !displayOptions.trajectoriesShown; break;
        case Preferences:
            // The call returns when the dialog has closed, so the refresh below shows what was
            // chosen in it. The rig's address reaches the dialog as the lParam of WM_INITDIALOG.
            host->ModalDialog(resourceLibrary, display_preferences::Dialog, host->MainWindow(),
                              DisplayPrefsDlgProc, reinterpret_cast<LPARAM>(&master));
            break;
        default: return 0;
    }
    RefreshDisplayButtons(master);
    TellChanged(GetNodeControl(master, part::Horizontal, 0));
    host->Redraw(host->GetTime(), Interface::REDRAW_BUTTONS);
    return 1;
}

void LoadDisplayImageList() {
    // The image numbers in the tables above point into this strip and must stay below this count.
    constexpr int COUNT = 24;
    if (!displayImages)
        displayImages =
            LoadButtonImages(IMAGE_WIDTH, IMAGE_HEIGHT, COUNT, strip::Display, strip::DisplayMask);
}

}  // namespace kavel
