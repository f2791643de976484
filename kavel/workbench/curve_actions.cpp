/*
 * Holds the commands of curve editing in one table, from which the host's action table is made and
 * through which ExecuteCurveAction runs a command by its id. Each row joins the id and texts to a
 * function that tells whether the command is on and one that carries it out. The state itself
 * stays in the display settings and the options of extra tracks, so a check mark is worked out
 * when asked for and not stored. FindAction leads from an id to its row for all who need one.
 */
#include "kavel/workbench/curve_actions.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "kavel/curves/curve_action_callback.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/display_modes.h"
#include "kavel/workbench/resources.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/resources.h"

namespace kavel {
namespace {

// Both functions must be set in each row, as they are called without a test for null. Plain
// pointers let the table be constexpr, and lambdas without captures convert to them.
struct CurveAction {
    int id, text, shortText;
    int icon;  // in the icon file; -1: none
    bool (*isChecked)();
    void (*run)();
};

// The setting is a template argument, so each one gets a function without parameters, the only
// sort that `isChecked` can hold. IsOn<&CurveDisplay::showX> reads curveDisplay.showX at the time
// of the call.
template <bool CurveDisplay::*Mode>
bool IsOn() {
    return curveDisplay.*Mode;
}

// The settings hold one kind at a time, so these rows exclude each other: while curveKind is 4,
// Position is checked and Rotation is not.
template <int Kind>
bool IsKindShown() {
    return curveDisplay.curveKind == Kind;
}
template <int Kind>
void ShowKind() {
    SetCurveKind(Kind);
}

// SPACE_NODE has no row in the table; while it is set, neither row for a space is checked.
template <int Space>
bool IsMeasuredFrom() {
    return curveDisplay.positionSpace == Space;
}

// The host keeps the ids with the user's shortcuts and menus, the negative one too.
constexpr CurveAction kActions[] = {
    {curve_actions::ShowX, text::ShowXOfCurves, text::X, 11, IsOn<&CurveDisplay::showX>, ToggleShowX},
    {curve_actions::ShowY, text::ShowYOfCurves, text::Y, 13, IsOn<&CurveDisplay::showY>, ToggleShowY},
    {curve_actions::ShowZ, text::ShowZOfCurves, text::Z, 15, IsOn<&CurveDisplay::showZ>, ToggleShowZ},
    {curve_actions::BendRange, text::BendRangeAction, text::BendRangeAction, 5,
     IsOn<&CurveDisplay::layerEdit>, ToggleLayerEdit},
    {curve_actions::FollowWhileDragging, text::FollowWhileDraggingAction, text::FollowWhileDraggingAction, 3,
     IsOn<&CurveDisplay::drawDuringMove>, ToggleDrawDuringMove},
    {curve_actions::ExtraTracks, text::ExtraTracksCount, text::ExtraTracksCount, 7,
     [] { return subAnimOptions.enableSubAnims != 0; }, SwitchExtraTracks},
    {curve_actions::EditExtraTracks, text::EditExtraTracksAction, text::EditExtraTracksAction, 9,
     [] { return subAnimOptions.manipSubAnims != 0; }, SwitchExtraTrackEdits},
    {curve_actions::WithinHalfTurn, text::AnglesWithinHalfTurnAction, text::AnglesWithinHalfTurnAction, 1,
     IsOn<&CurveDisplay::Limit180>, ToggleLimit180},
    {curve_actions::Rotation, text::RotationCurves, text::RotationCurves, 19, IsKindShown<CURVES_ROTATION>,
     ShowKind<CURVES_ROTATION>},
    {curve_actions::Position, text::PositionCurves, text::PositionCurves, 17, IsKindShown<CURVES_POSITION>,
     ShowKind<CURVES_POSITION>},
    {curve_actions::AngularSpeed, text::AngularSpeedCurves, text::AngularSpeedCurves, -1,
     IsKindShown<CURVES_ANGULAR_SPEED>, ShowKind<CURVES_ANGULAR_SPEED>},
    {curve_actions::AngularAcceleration, text::AngularAccelerationCurves, text::AngularAccelerationCurves, -1,
     IsKindShown<CURVES_ANGULAR_ACCELERATION>, ShowKind<CURVES_ANGULAR_ACCELERATION>},
    {-25413, text::AngularJerkCurves, text::AngularJerkCurves, -1, IsKindShown<CURVES_ANGULAR_JERK>,
     ShowKind<CURVES_ANGULAR_JERK>},
    {curve_actions::Speed, text::SpeedCurves, text::SpeedCurves, -1, IsKindShown<CURVES_POSITION_SPEED>,
     ShowKind<CURVES_POSITION_SPEED>},
    {curve_actions::Acceleration, text::AccelerationCurves, text::AccelerationCurves, -1,
     IsKindShown<CURVES_POSITION_ACCELERATION>, ShowKind<CURVES_POSITION_ACCELERATION>},
    {curve_actions::Jerk, text::JerkCurves, text::JerkCurves, -1, IsKindShown<CURVES_POSITION_JERK>,
     ShowKind<CURVES_POSITION_JERK>},
    {curve_actions::FromWorld, text::PositionsInWorld, text::PositionsInWorld, -1,
     IsMeasuredFrom<SPACE_WORLD>, SetPositionSpaceWorld},
    {curve_actions::FromRigRoot, text::PositionsFromRoot, text::PositionsFromRoot, -1,
     IsMeasuredFrom<SPACE_RIG_ROOT>, SetPositionSpaceRigRoot},
};

// Null for an id without a row. The first row with the id is taken, so ids have to be unique.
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
        // Made at the first request and never deleted, so pointers to its icons stay valid to the
        // end, even while static objects are destroyed.
        static std::vector<ActionIcon>& icons = *new std::vector<ActionIcon>([] {
            std::vector<ActionIcon> made;
            // Rows without an icon get an entry as well. This keeps both lists in step, so that
            // `action - kActions` serves as the index below: ShowZ is row 2 and has icons[2].
            for (const CurveAction& action : kActions) made.emplace_back("kav_curve", action.icon);
            return made;
        }());
        const CurveAction* action = FindAction(id);
        return action && action->icon >= 0 ? &icons[action - kActions] : nullptr;
    }
};

}  // namespace

ActionTable* CurveActionTable() {
    // The table is made with this number and the context is registered under it, so both uses must
    // keep the same one.
    constexpr uint32_t kContext = 0x5AE40DB2;
    // The lambda runs at the first call only; later calls get the same table.
    static ActionTable* const table = [] {
        std::vector<ActionDescription> descriptions;
        // The host receives just ids and texts here. Check marks and icons it asks of CurveTable,
        // by id.
        for (const CurveAction& action : kActions)
            descriptions.push_back({action.id, action.text, action.shortText, text::RigCurves});
        return new CurveTable(CURVE_ACTION_TABLE, kContext, LoadResourceCStr(text::RigCurves).Data(),
                              LoadAccelerators(resourceLibrary, curve_actions::Keys),
                              int(descriptions.size()), descriptions.data(), resourceLibrary);
    }();
    GetCOREInterface()->Actions()->RegisterContext(kContext, table->Name());
    return table;
}

// Doesn't ask whether the command is enabled: IsEnabled speaks for the host's table alone, so a
// caller here has to decide that itself.
int ExecuteCurveAction(int command) {
    const CurveAction* action = FindAction(command);
    if (action) action->run();
    return action != nullptr;
}

}  // namespace kavel
