// The buttons on the main page that show what is shown of the rig.
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_images.h"
#include "kavel/figure/display_options.h"
#include "kavel/figure/motion_panel.h"
#include "kavel/plugin/master/master.h"
#include "kavel/ui/motion_page.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/scene/node.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

enum ButtonId : int {
    Toolbar = 1045,
    BodyButton = 2001,
    FootstepsButton = 2002,
    TrajectoriesButton = 2003,
    TwistLinksButton = 2043,
    LegStatesButton = 2152,
};

constexpr int IMAGE_WIDTH = 16, IMAGE_HEIGHT = 15;

// Null while the page is closed.
class DisplayButton {
  public:
    explicit DisplayButton(int id) {
        HWND page = GetMotionPanel().pages[PageMain].window;
        ICustToolbar* toolbar = page ? GetICustToolbar(GetDlgItem(page, Toolbar)) : nullptr;
        if (!toolbar) return;
        button_ = toolbar->Button(id);
        ReleaseICustToolbar(toolbar);
    }
    ~DisplayButton() {
        if (button_) ReleaseICustButton(button_);
    }
    DisplayButton(const DisplayButton&) = delete;
    DisplayButton& operator=(const DisplayButton&) = delete;

    explicit operator bool() const { return button_ != nullptr; }
    ICustButton* operator->() const { return button_; }

    void Check(bool on) const {
        if (button_) button_->SetChecked(on);
    }
    void ShowEntry(const std::vector<FlyoffEntry>& entries, int current) const {
        if (!button_) return;
        button_->SetFlyoff(entries, GetCOREInterface()->FlyoffTime(), current);
        const ButtonImages& images = entries[current].images;
        button_->SetImages(displayImages, images.outEnabled, images.inEnabled, images.outDisabled,
                           images.inDisabled, IMAGE_WIDTH, IMAGE_HEIGHT);
    }

  private:
    ICustButton* button_ = nullptr;
};

// The setting follows the nodes, which the user may hide himself, unless these differ.
int FindTwistLinkDisplay(KavMaster& master) {
    bool anyShown = false, anyHidden = false;
    for (int id = part::FirstTwist; id < part::FirstTwist + kTwistParts; ++id) {
        for (int link = 0; link < master.GetPartLinkCount(id); ++link) {
            if (INode* node = master.GetNode(id, link)) (node->Hidden() ? anyHidden : anyShown) = true;
        }
    }
    return anyShown && anyHidden ? master.display.displayTwistLinks : !anyHidden;
}

}  // namespace

void KavMaster::RefreshDisplayButtons() {
    const DisplayButton trajectories(TrajectoriesButton);
    if (!life.panelOpen || !trajectories) return;
    trajectories.Check(displayOptions.trajectoriesShown);
    DisplayButton(LegStatesButton).Check(display.displayLegStates);
    display.displayTwistLinks = FindTwistLinkDisplay(*this);
    DisplayButton(TwistLinksButton).Check(display.displayTwistLinks);

    const bool hasNoFootsteps = records.record && records.record->freeForm && !records.record->layerBelow;
    if (hasNoFootsteps) display.showFootsteps = display.showFootstepNumbers = 0;
    if (const DisplayButton footsteps(FootstepsButton); footsteps) footsteps->Enable(!hasNoFootsteps);
    UpdateFootstepDisplayButton();
    UpdateBoneObjectButton();
}

void KavMaster::UpdateFootstepDisplayButton() {
    static const std::vector<FlyoffEntry> ENTRIES = {{{6, 6, 7, 7}}, {{8, 8, 9, 9}}, {{10, 10, 11, 11}}};
    enum { WithoutNumbers, WithNumbers, None };
    DisplayButton(FootstepsButton)
        .ShowEntry(ENTRIES, display.showFootstepNumbers ? WithNumbers
                            : display.showFootsteps     ? WithoutNumbers
                                                        : None);
}

void KavMaster::UpdateBoneObjectButton() {
    static const std::vector<FlyoffEntry> ENTRIES = {{{2, 2, 3, 3}}, {{0, 0, 1, 1}}, {{4, 4, 5, 5}}};
    const int mode = display.boneDisplay;
    DisplayButton(BodyButton).ShowEntry(ENTRIES, mode >= 1 && mode <= 3 ? mode - 1 : 0);
}

void LoadDisplayImageList() {
    constexpr int IMAGES = 121, MASKS = 124, COUNT = 24;
    if (!displayImages) displayImages = LoadButtonImages(IMAGE_WIDTH, IMAGE_HEIGHT, COUNT, IMAGES, MASKS);
}

}  // namespace kavel
