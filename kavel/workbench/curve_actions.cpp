#include "kavel/workbench/curve_actions.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "kavel/curves/curve_action_callback.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/display_modes.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/resources.h"

namespace kavel {
namespace {

struct CurveAction {
    int id, text, shortText;
    int icon;  // in the icon file; -1: none
    bool (*isChecked)();
    void (*run)();
};

template <bool CurveDisplay::*Mode>
bool IsOn() {
    return curveDisplay.*Mode;
}

template <int Kind>
bool IsKindShown() {
    return curveDisplay.curveKind == Kind;
}
template <int Kind>
void ShowKind() {
    SetCurveKind(Kind);
}

template <int Space>
bool IsMeasuredFrom() {
    return curveDisplay.positionSpace == Space;
}

// The host keeps the ids with the user's shortcuts and menus, the negative one too.
constexpr CurveAction kActions[] = {
    {40112, 40334, 546, 11, IsOn<&CurveDisplay::showX>, ToggleShowX},
    {40113, 40335, 547, 13, IsOn<&CurveDisplay::showY>, ToggleShowY},
    {40114, 40336, 548, 15, IsOn<&CurveDisplay::showZ>, ToggleShowZ},
    {40115, 40337, 40337, 5, IsOn<&CurveDisplay::layerEdit>, ToggleLayerEdit},
    {40116, 40338, 40338, 3, IsOn<&CurveDisplay::drawDuringMove>, ToggleDrawDuringMove},
    {40117, 40339, 40339, 7, [] { return subAnimOptions.enableSubAnims != 0; }, SwitchExtraTracks},
    {40129, 40453, 40453, 9, [] { return subAnimOptions.manipSubAnims != 0; }, SwitchExtraTrackEdits},
    {40118, 40340, 40340, 1, IsOn<&CurveDisplay::Limit180>, ToggleLimit180},
    {40119, 40341, 40341, 19, IsKindShown<CURVES_ROTATION>, ShowKind<CURVES_ROTATION>},
    {40120, 40342, 40342, 17, IsKindShown<CURVES_POSITION>, ShowKind<CURVES_POSITION>},
    {40121, 40343, 40343, -1, IsKindShown<CURVES_ANGULAR_SPEED>, ShowKind<CURVES_ANGULAR_SPEED>},
    {40122, 40344, 40344, -1, IsKindShown<CURVES_ANGULAR_ACCELERATION>,
     ShowKind<CURVES_ANGULAR_ACCELERATION>},
    {-25413, 40345, 40345, -1, IsKindShown<CURVES_ANGULAR_JERK>, ShowKind<CURVES_ANGULAR_JERK>},
    {40124, 40346, 40346, -1, IsKindShown<CURVES_POSITION_SPEED>, ShowKind<CURVES_POSITION_SPEED>},
    {40125, 40347, 40347, -1, IsKindShown<CURVES_POSITION_ACCELERATION>,
     ShowKind<CURVES_POSITION_ACCELERATION>},
    {40126, 40348, 40348, -1, IsKindShown<CURVES_POSITION_JERK>, ShowKind<CURVES_POSITION_JERK>},
    {40127, 40349, 40349, -1, IsMeasuredFrom<SPACE_WORLD>, SetPositionSpaceWorld},
    {40128, 40350, 40350, -1, IsMeasuredFrom<SPACE_RIG_ROOT>, SetPositionSpaceRigRoot},
};

const CurveAction* FindAction(int id) {
    const CurveAction* found = std::ranges::find(kActions, id, &CurveAction::id);
    return found == std::end(kActions) ? nullptr : found;
}

class CurveTable : public ActionTable {
  public:
    using ActionTable::ActionTable;
    bool IsChecked(int id) override {
        const CurveAction* action = FindAction(id);
        return action && action->isChecked();
    }
    // While a curve of a rig is worked on.
    bool IsEnabled(int) override { return Callback() != nullptr; }
    ActionIcon* GetIcon(int id) override {
        static std::vector<ActionIcon>& icons = *new std::vector<ActionIcon>([] {
            std::vector<ActionIcon> made;
            for (const CurveAction& action : kActions) made.emplace_back("kav_curve", action.icon);
            return made;
        }());
        const CurveAction* action = FindAction(id);
        return action && action->icon >= 0 ? &icons[action - kActions] : nullptr;
    }
};

}  // namespace

ActionTable* CurveActionTable() {
    constexpr uint32_t kContext = 0x5AE40DB2;
    constexpr int kName = 40351, kKeys = 597;
    static ActionTable* const table = [] {
        std::vector<ActionDescription> descriptions;
        for (const CurveAction& action : kActions)
            descriptions.push_back({action.id, action.text, action.shortText, kName});
        return new CurveTable(CURVE_ACTION_TABLE, kContext, LoadResourceCStr(kName).Data(),
                              LoadAccelerators(resourceLibrary, kKeys), int(descriptions.size()),
                              descriptions.data(), resourceLibrary);
    }();
    GetCOREInterface()->Actions()->RegisterContext(kContext, table->Name());
    return table;
}

int ExecuteCurveAction(int command) {
    const CurveAction* action = FindAction(command);
    if (action) action->run();
    return action != nullptr;
}

}  // namespace kavel
