// Which parts of a rig a trackgroup drives, and its name. The buttons change the filter at once; Cancel and
// an undo step around the dialog bring it back.
#include <memory>
#include <string>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mixer/commands/part_button_panel.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/held_control.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/panels/fields.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// Xtras share the filter with the parts, at indices from here on: xtra 0 is entry 200 and xtra 3
// is entry 203. Open reads and TakeNameAndXtras writes with this same offset.
constexpr int kFirstXtra = 200;

// Serves one modal run. It keeps references to the trackgroup and to the rig's record, so both
// must outlast Run, and the mixer must have a figure, because the constructor dereferences it.
class FilterDialog {
  public:
    FilterDialog(const Mixer& mixer, MXtrackgroup& trackgroup)
        : trackgroup(trackgroup), record(*mixer.Figure()), colour(COLORREF(mixer.colour)) {}

    bool Run() {
        const std::string formerName = trackgroup.name;
        const TrackgroupFilter formerFilter = trackgroup.filter;
        // Any result but IDOK, a dialog that could not be opened included, goes on to put the two
        // copies back.
        if (DialogBoxParam(
                resourceLibrary,
                record.xtras.empty() ? trackgroup_dialog::Dialog : trackgroup_and_xtras_dialog::Dialog,
                GetCOREInterface()->MainWindow(), Procedure, reinterpret_cast<LPARAM>(this)) == IDOK)
            return true;
        trackgroup.name = formerName;
        trackgroup.filter = formerFilter;
        return false;
    }

  private:
    static LRESULT Procedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
        if (message == WM_INITDIALOG) {
            SetWindowLong(window, GWL_USERDATA, lParam);
            reinterpret_cast<FilterDialog*>(lParam)->Open(window);
            return 1;
        }
        // Messages that come before WM_INITDIALOG find no pointer yet and are left unhandled.
        auto* dialog = reinterpret_cast<FilterDialog*>(GetWindowLong(window, GWL_USERDATA));
        if (!dialog) return 0;
        if (message == WM_COMMAND) return dialog->Command(LOWORD(wParam));
        // Closing the window counts as OK, so the name and the xtras are taken.
        if (message == WM_CLOSE) return dialog->Command(IDOK);
        return 0;
    }

    void Open(HWND opened) {
        window = opened;
        PlaceWindowNearCursor(window);
        PartButtonPanel::Parts exists = {};
        for (int part = 0; part < PartButtonPanel::kParts; ++part)
            exists[part] = GetLinkCount(record, part) > 0;
        panel = std::make_unique<PartButtonPanel>(window, exists, trackgroup.filter, colour);
        if (const HeldControl<ICustEdit> name{window, trackgroup_dialog::Name})
            name->SetText(trackgroup.name.c_str());
        for (int i = 0; i < int(record.xtras.size()); ++i) {
            // Two spaces for each level below the first: level 1 gets none and level 3 gets four.
            // The level must be at least 1, since a negative count would turn into a huge length.
            const std::string line =
                std::string(2 * (record.xtras[i]->treeLevel - 1), ' ') + record.xtras[i]->name;
            SendMessage(List(), LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(line.c_str()));
            SendMessage(List(), LB_SETSEL, trackgroup.filter.Get(kFirstXtra + i), i);
        }
        SendMessage(List(), LB_SETHORIZONTALEXTENT, 1024, 0);
    }

    HWND List() const { return GetDlgItem(window, trackgroup_and_xtras_dialog::Xtras); }

    // Invert flips each line and None clears it, while the other ids that Command lets through,
    // All and AllXtras, select it.
    void SelectXtras(int id) {
        for (int i = 0; i < int(record.xtras.size()); ++i) {
            const bool isOn = SendMessage(List(), LB_GETSEL, i, 0) > 0;
            SendMessage(List(), LB_SETSEL,
                        id == trackgroup_dialog::Invert ? !isOn : id != trackgroup_dialog::None, i);
        }
    }

    // Runs at OK only. Until then a changed name or xtra exists just in the controls, while the
    // part buttons work on the filter itself. A name is cut after 255 characters.
    void TakeNameAndXtras() {
        if (const HeldControl<ICustEdit> name{window, trackgroup_dialog::Name})
            trackgroup.name = name->Text().substr(0, 255);
        for (int i = 0; i < int(record.xtras.size()); ++i)
            trackgroup.filter.Set(kFirstXtra + i, SendMessage(List(), LB_GETSEL, i, 0) > 0);
    }

    // The panel gets each id first, so that one press of All, Invert or None can reach the parts
    // as well as the xtras.
    LRESULT Command(int id) {
        panel->HandleCommand(id);
        if (id == trackgroup_dialog::All || id == trackgroup_dialog::Invert ||
            id == trackgroup_dialog::None || id == trackgroup_and_xtras_dialog::AllXtras)
            SelectXtras(id);
        if (id == IDOK) TakeNameAndXtras();
        if (id == IDOK || id == IDCANCEL) EndDialog(window, id);
        return 1;
    }

    MXtrackgroup& trackgroup;
    const SkeletonRecord& record;
    const COLORREF colour;
    HWND window = nullptr;
    std::unique_ptr<PartButtonPanel> panel;
};

}  // namespace

// The figure is tested first because the dialog cannot be constructed without one. The result is
// false then, and also after Cancel.
bool Mixer::EditTrackgroupFilter(MXtrackgroup& trackgroup) {
    return Figure() && FilterDialog(*this, trackgroup).Run();
}

}  // namespace kavel
