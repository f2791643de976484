// The settings of a rig that scripts know by name. What a setter refuses, and in which order, is told here.
#include "kavel/script/rig_properties.h"

#include <strings.h>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/keytools/followed_node_picks.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/script/number_property.h"
#include "kavel/script/resources.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_names.h"
#include "kavel/script/script_rig.h"
#include "platform/host/script/script_thread.h"
#include "platform/host/script/wrapper.h"

namespace kavel {
namespace {

using Rig = IKavMaster12;

using enum NumberKind;

// Structure changes in figure mode only, and a wrong value is told before or after that. What belongs to the
// rig's own motion can't be changed while the mixer shows another one, which would lose it.
enum Gate { NoGate, OwnMotion, GateBefore, GateAfter };

// One row per setting kept as a number. The value travels as double whatever its kind, which holds
// an int exactly, so one pair of function types serves counts, switches and decimals. Gate and
// bounds may be left out, but a high bound without a low one would not be tested.
struct NumberProperty {
    const char* name;
    NumberKind kind;
    double (*get)(Rig& rig);
    void (*set)(Rig& rig, double v);
    Gate gate = NoGate;
    const char* low = nullptr;  // as messages show them
    const char* high = nullptr;
};

// Get and set of a row must name the same part, since SetNumber reads back what it has set. A row
// with low alone, such as gravAccel, has no upper limit; neckLinks with "1" and "5" takes 1 and 5
// and refuses 0 and 6. A name put here hides the same name in modes or displaySettings, which are
// searched later.
constexpr NumberProperty numbers[] = {
    {"trackSelection", Whole, [](Rig& r) -> double { return r.GetTrackSelection(); },
     [](Rig& r, double v) { r.SetTrackSelection(v); }, NoGate, "1", "3"},
    {"bodyType", Whole, [](Rig& r) -> double { return r.GetBodyType(); },
     [](Rig& r, double v) { r.SetBodyType(v); }, NoGate, "0", "3"},
    {"gravAccel", Decimal, [](Rig& r) -> double { return r.GetGravAccel(); },
     [](Rig& r, double v) { r.SetGravAccel(v); }, OwnMotion, "0.01f"},
    {"dynamicsType", Whole, [](Rig& r) -> double { return r.GetDynamicsType(); },
     [](Rig& r, double v) { r.SetDynamicsType(v); }, OwnMotion, "0", "1"},
    {"adaptLockHorz", Switch, [](Rig& r) -> double { return r.GetAdaptLock(0); },
     [](Rig& r, double v) { r.SetAdaptLock(0, v); }},
    {"adaptLockVert", Switch, [](Rig& r) -> double { return r.GetAdaptLock(1); },
     [](Rig& r, double v) { r.SetAdaptLock(1, v); }},
    {"adaptLockTurn", Switch, [](Rig& r) -> double { return r.GetAdaptLock(2); },
     [](Rig& r, double v) { r.SetAdaptLock(2, v); }},
    {"adaptLockLLeg", Switch, [](Rig& r) -> double { return r.GetAdaptLock(3); },
     [](Rig& r, double v) { r.SetAdaptLock(3, v); }},
    {"adaptLockRLeg", Switch, [](Rig& r) -> double { return r.GetAdaptLock(4); },
     [](Rig& r, double v) { r.SetAdaptLock(4, v); }},
    {"adaptLockFreeform", Switch, [](Rig& r) -> double { return r.GetAdaptLock(5); },
     [](Rig& r, double v) { r.SetAdaptLock(5, v); }},
    {"adaptLockTime", Switch, [](Rig& r) -> double { return r.GetAdaptLock(6); },
     [](Rig& r, double v) { r.SetAdaptLock(6, v); }},
    {"sepArmsTracks", Switch, [](Rig& r) -> double { return r.GetSeparateTracks(part::LeftArm); },
     [](Rig& r, double v) { r.SetSeparateTracks(part::LeftArm, v); }, OwnMotion},
    {"sepLegsTracks", Switch, [](Rig& r) -> double { return r.GetSeparateTracks(part::LeftLeg); },
     [](Rig& r, double v) { r.SetSeparateTracks(part::LeftLeg, v); }, OwnMotion},
    {"sepPonytail1Tracks", Switch, [](Rig& r) -> double { return r.GetSeparateTracks(part::Pony1); },
     [](Rig& r, double v) { r.SetSeparateTracks(part::Pony1, v); }, OwnMotion},
    {"sepPonytail2Tracks", Switch, [](Rig& r) -> double { return r.GetSeparateTracks(part::Pony2); },
     [](Rig& r, double v) { r.SetSeparateTracks(part::Pony2, v); }, OwnMotion},
    {"sepNeckTracks", Switch, [](Rig& r) -> double { return r.GetSeparateTracks(part::Neck); },
     [](Rig& r, double v) { r.SetSeparateTracks(part::Neck, v); }, OwnMotion},
    {"sepTailTracks", Switch, [](Rig& r) -> double { return r.GetSeparateTracks(part::Tail); },
     [](Rig& r, double v) { r.SetSeparateTracks(part::Tail, v); }, OwnMotion},
    {"sepSpineTracks", Switch, [](Rig& r) -> double { return r.GetSeparateTracks(part::Spine); },
     [](Rig& r, double v) { r.SetSeparateTracks(part::Spine, v); }, OwnMotion},
    {"arms", Switch, [](Rig& r) -> double { return r.GetArms(); }, [](Rig& r, double v) { r.SetArms(v); },
     GateBefore},
    {"neckLinks", Whole, [](Rig& r) -> double { return r.GetNumLinks(part::Neck); },
     [](Rig& r, double v) { r.SetNumLinks(part::Neck, v); }, GateAfter, "1", "5"},
    {"spineLinks", Whole, [](Rig& r) -> double { return r.GetNumLinks(part::Spine); },
     [](Rig& r, double v) { r.SetNumLinks(part::Spine, v); }, GateAfter, "1", "5"},
    {"legLinks", Whole, [](Rig& r) -> double { return r.GetNumLinks(part::RightLeg); },
     [](Rig& r, double v) { r.SetNumLinks(part::RightLeg, v); }, GateAfter, "3", "4"},
    {"tailLinks", Whole, [](Rig& r) -> double { return r.GetNumLinks(part::Tail); },
     [](Rig& r, double v) { r.SetNumLinks(part::Tail, v); }, GateAfter, "0", "5"},
    {"ponytail1Links", Whole, [](Rig& r) -> double { return r.GetNumLinks(part::Pony1); },
     [](Rig& r, double v) { r.SetNumLinks(part::Pony1, v); }, GateAfter, "0", "5"},
    {"ponytail2Links", Whole, [](Rig& r) -> double { return r.GetNumLinks(part::Pony2); },
     [](Rig& r, double v) { r.SetNumLinks(part::Pony2, v); }, GateAfter, "0", "5"},
    {"fingers", Whole, [](Rig& r) -> double { return r.GetNumFingers(); },
     [](Rig& r, double v) { r.SetNumFingers(v); }, GateAfter, "0", "5"},
    {"fingerLinks", Whole, [](Rig& r) -> double { return r.GetNumLinks(part::RightFingers); },
     [](Rig& r, double v) { r.SetNumLinks(part::RightFingers, v); }, GateAfter, "1", "3"},
    {"toes", Whole, [](Rig& r) -> double { return r.GetNumToes(); },
     [](Rig& r, double v) { r.SetNumToes(v); }, GateAfter, "1", "5"},
    {"toeLinks", Whole, [](Rig& r) -> double { return r.GetNumLinks(part::RightToes); },
     [](Rig& r, double v) { r.SetNumLinks(part::RightToes, v); }, GateAfter, "1", "3"},
    {"ankleAttach", Decimal, [](Rig& r) -> double { return r.GetAnkleAttach(); },
     [](Rig& r, double v) { r.SetAnkleAttach(v); }, GateAfter, "0.0f", "1.0f"},
    {"height", Decimal, [](Rig& r) -> double { return r.GetHeight(); },
     [](Rig& r, double v) { r.SetHeight(v, 1); }, GateAfter, ".001f"},
    {"trianglePelvis", Switch, [](Rig& r) -> double { return r.GetTrianglePelvis(); },
     [](Rig& r, double v) { r.SetTrianglePelvis(v); }, GateBefore},
    {"triangleNeck", Switch, [](Rig& r) -> double { return r.GetTriangleNeck(); },
     [](Rig& r, double v) { r.SetTriangleNeck(v); }, GateBefore},
    {"foreFeet", Switch, [](Rig& r) -> double { return r.GetForeFeet(); },
     [](Rig& r, double v) { r.SetForeFeet(v); }, GateAfter},
    {"knuckles", Switch, [](Rig& r) -> double { return r.GetKnuckles(); },
     [](Rig& r, double v) { r.SetKnuckles(v); }, GateAfter},
    {"shortThumb", Switch, [](Rig& r) -> double { return r.GetShortThumb(); },
     [](Rig& r, double v) { r.SetShortThumb(v); }, GateAfter},
    {"prop1Exists", Switch, [](Rig& r) -> double { return r.GetProp1Exists(); },
     [](Rig& r, double v) { r.SetProp1Exists(v); }, GateBefore},
    {"prop2Exists", Switch, [](Rig& r) -> double { return r.GetProp2Exists(); },
     [](Rig& r, double v) { r.SetProp2Exists(v); }, GateBefore},
    {"prop3Exists", Switch, [](Rig& r) -> double { return r.GetProp3Exists(); },
     [](Rig& r, double v) { r.SetProp3Exists(v); }, GateBefore},
    {"Twists", Switch, [](Rig& r) -> double { return r.GetTwists(); },
     [](Rig& r, double v) { r.SetTwists(v); }, GateBefore},
    {"forearmTwistLinks", Whole, [](Rig& r) -> double { return r.GetNumLinks(part::LeftForearmTwist); },
     [](Rig& r, double v) { r.SetNumLinks(part::LeftForearmTwist, v); }, GateAfter, "0", "10"},
    {"upperarmTwistLinks", Whole, [](Rig& r) -> double { return r.GetNumLinks(part::LeftUpperArmTwist); },
     [](Rig& r, double v) { r.SetNumLinks(part::LeftUpperArmTwist, v); }, GateAfter, "0", "10"},
    {"thighTwistLinks", Whole, [](Rig& r) -> double { return r.GetNumLinks(part::LeftThighTwist); },
     [](Rig& r, double v) { r.SetNumLinks(part::LeftThighTwist, v); }, GateAfter, "0", "10"},
    {"calfTwistLinks", Whole, [](Rig& r) -> double { return r.GetNumLinks(part::LeftCalfTwist); },
     [](Rig& r, double v) { r.SetNumLinks(part::LeftCalfTwist, v); }, GateAfter, "0", "10"},
    {"horseTwistLinks", Whole, [](Rig& r) -> double { return r.GetNumLinks(part::LeftHorseTwist); },
     [](Rig& r, double v) { r.SetNumLinks(part::LeftHorseTwist, v); }, GateAfter, "0", "10"},
    {"forearmTwistBias", Decimal, [](Rig& r) -> double { return r.GetTwistBias(part::LeftForearmTwist); },
     [](Rig& r, double v) { r.SetTwistBias(part::LeftForearmTwist, v); }, GateAfter, "0.0f", "1.0f"},
    {"upperarmTwistBias", Decimal, [](Rig& r) -> double { return r.GetTwistBias(part::LeftUpperArmTwist); },
     [](Rig& r, double v) { r.SetTwistBias(part::LeftUpperArmTwist, v); }, GateAfter, "0.0f", "1.0f"},
    {"thighTwistBias", Decimal, [](Rig& r) -> double { return r.GetTwistBias(part::LeftThighTwist); },
     [](Rig& r, double v) { r.SetTwistBias(part::LeftThighTwist, v); }, GateAfter, "0.0f", "1.0f"},
    {"calfTwistBias", Decimal, [](Rig& r) -> double { return r.GetTwistBias(part::LeftCalfTwist); },
     [](Rig& r, double v) { r.SetTwistBias(part::LeftCalfTwist, v); }, GateAfter, "0.0f", "1.0f"},
    {"horseTwistBias", Decimal, [](Rig& r) -> double { return r.GetTwistBias(part::LeftHorseTwist); },
     [](Rig& r, double v) { r.SetTwistBias(part::LeftHorseTwist, v); }, GateAfter, "0.0f", "1.0f"},
    {"displayBuffer", Switch, [](Rig& r) -> double { return r.GetDisplayBuffer(); },
     [](Rig& r, double v) { r.SetDisplayBuffer(v); }},
    {"displayBufferTraj", Switch, [](Rig& r) -> double { return r.GetDisplayBufferTraj(); },
     [](Rig& r, double v) { r.SetDisplayBufferTraj(v); }},
    {"talentFigMode", Switch, [](Rig& r) -> double { return r.GetTalentFigMode(); },
     [](Rig& r, double v) {
         // Nothing is returned here, so the state read back afterwards tells whether the mode was
         // entered. Turning it off is not checked.
         r.SetTalentFigMode(v);
         if (v != 0 && !r.GetTalentFigMode()) throw RuntimeError(GetText(text::ModeNotNow));
     }},
    {"fsAppendState", Switch, [](Rig& r) -> double { return r.GetFSAppendState(); },
     [](Rig& r, double v) { r.SetFSAppendState(v); }},
    {"fsCreateState", Switch, [](Rig& r) -> double { return r.GetFSCreateState(); },
     [](Rig& r, double v) { r.SetFSCreateState(v); }},
    {"visibleBefore", Whole, [](Rig& r) -> double { return r.GetVisibleBefore(); },
     [](Rig& r, double v) { r.SetVisibleBefore(v); }, NoGate, "0"},
    {"visibleAfter", Whole, [](Rig& r) -> double { return r.GetVisibleAfter(); },
     [](Rig& r, double v) { r.SetVisibleAfter(v); }, NoGate, "0"},
    {"keyHighlight", Switch, [](Rig& r) -> double { return r.GetKeyHighlight(); },
     [](Rig& r, double v) { r.SetKeyHighlight(v); }},
    {"enableSubAnims", Switch, [](Rig& r) -> double { return r.GetEnableSubAnims(); },
     [](Rig& r, double v) { r.SetEnableSubAnims(v); }},
    {"manipSubAnims", Switch, [](Rig& r) -> double { return r.GetManipSubAnims(); },
     [](Rig& r, double v) { r.SetManipSubAnims(v); }},
    {"bodySpaceNeckRotation", Switch, [](Rig& r) -> double { return r.GetBodySpaceNeckRotation(); },
     [](Rig& r, double v) { r.SetBodySpaceNeckRotation(v); }},
    {"showAllTracksInTV", Switch, [](Rig& r) -> double { return r.GetShowAllTracksInTV(); },
     [](Rig& r, double v) { r.SetShowAllTracksInTV(v); }},
    {"showKavelInTrackBar", Switch, [](Rig& r) -> double { return r.GetShowKavelInTrackBar(); },
     [](Rig& r, double v) { r.SetShowKavelInTrackBar(v); }},
    {"lockCom", Switch, [](Rig& r) -> double { return r.GetLockCom(); },
     [](Rig& r, double v) { r.SetLockCom(v); }},
};

struct BitProperty {
    const char* name;
    int bit;
};

// Order matters where a mask holds several of these bits: ModePropertyName answers with the first
// row that matches.
constexpr BitProperty modes[] = {
    {"figureMode", ModeFigure},
    {"footstepMode", ModeFootstep},
    {"motionMode", ModeMotionFlow},
    {"bufferMode", ModeBuffer},
    {"bendLinksMode", ModeBendLinks},
    {"twistLinksMode", ModeTwistLinks},
    {"twistIndMode", ModeTwistIndividual},
    {"smoothTwistMode", ModeSmoothTwist},
    {"rubberBandMode", ModeRubberBand},
    {"scaleStrideMode", ModeScaleStride},
    {"inPlaceMode", ModeInPlace},
    {"inPlaceXMode", ModeInPlaceX},
    {"inPlaceYMode", ModeInPlaceY},
    {"mixerMode", ModeMixer},
    {"moveAllMode", ModeMoveAll},
};

// The bits add up in one mask, so displayBones with displayFootsteps is 1 + 4 = 5. Each row needs
// a power of two of its own, or switching one setting would change another.
constexpr BitProperty displaySettings[] = {
    {"displayBones", 1},     {"displayObjects", 2},       {"displayFootsteps", 4},
    {"displayFSNumbers", 8}, {"displayTrajectories", 16},
};

// Letter case doesn't count, so `twists` finds the row "Twists".
bool Is(Name* property, const char* name) {
    return strcasecmp(property->text(), name) == 0;
}

// N is deduced from the array, so a table can grow without a count to keep up. The pointer stays
// valid, as the tables last as long as the program.
template <class Row, size_t N>
const Row* Find(const Row (&table)[N], Name* property) {
    for (const Row& row : table) {
        if (Is(property, row.name)) return &row;
    }
    return nullptr;
}

// Names of the gaits, from 1.
Name* GaitName(int gait) {
    // A number outside 1 to 3 gives null, which GetRigProperty turns into `undefined`. SetGait
    // goes through the same numbers, so a further gait needs its loop limit raised too.
    return gait == 1 ? names::walk : gait == 2 ? n_run : gait == 3 ? names::jump : nullptr;
}

void ExpectFigureMode(Rig& rig) {
    // A rig that is still being created passes without figure mode.
    if (!(rig.GetActiveModes() & ModeFigure) && !rig.IsBeingCreated()) RaiseError(text::FigureModeOnly);
}

// Knuckles and fore feet exclude each other, and only hands with knuckles have a short thumb.
void ExpectFittingHands(Rig& rig, Name* property) {
    // These tests ignore the new value: with fore feet present, `knuckles` is refused even when it
    // is to be turned off.
    if (Is(property, "foreFeet") && rig.GetKnuckles()) RaiseError(text::NoForeFeet);
    if (Is(property, "knuckles") && rig.GetForeFeet()) RaiseError(text::NoKnuckles);
    if (Is(property, "shortThumb") && !rig.GetKnuckles()) RaiseError(text::NoShortThumb);
}

// The order decides which message a script gets when several things are wrong. For neckLinks = 9
// outside figure mode the range error comes first, since its gate is GateAfter; for arms the mode
// error comes before the value is even converted. The rig's setter is called only after these
// tests.
void SetNumber(const ScriptRig& found, const NumberProperty& row, Name* property, Value* value) {
    Rig& rig = *found;
    if (row.gate == OwnMotion) found.RefuseInModes(ModeMixer);
    ExpectFittingHands(rig, property);
    if (row.gate == GateBefore) ExpectFigureMode(rig);
    const double number = ValueToNumber(row.kind, value);
    ExpectInRange(row.name, number, row.low, row.high);
    if (row.gate == GateAfter) ExpectFigureMode(rig);
    // Hands of another kind are made anew. Those that are of it already keep the sizes that they were given.
    const bool isKindOfHands = row.kind == Switch && row.gate == GateAfter;
    // Only foreFeet, knuckles and shortThumb are Switch rows with GateAfter, so only they can stop
    // here. The figure mode test has already run: setting the present state outside that mode is
    // still refused.
    if (isKindOfHands && row.get(rig) == number) return;
    row.set(rig, number);
    // The rig may end up with another count than the one asked for. Reading it back finds that
    // out, and the script gets a warning rather than an error because the setter has already run.
    if (row.kind == Whole && row.gate == GateAfter && int(row.get(rig)) != int(number))
        Warn(text::NotWithStructure, Name::intern(row.name));
}

// What keeps a mode from being switched, and the way out.
[[noreturn]] void RaiseModeNotNow(const ScriptRig& found, int mode) {
    // MayEnterMode has said no without a reason, so the reason is worked out here from the rig's
    // state. The first test that fits is told, and no other: footstepMode asked for on the base
    // layer, with only figure and mixer mode active, names figureMode. Once that is left, the next
    // try can name mixerMode.
    const int active = found->GetActiveModes();
    // Layers count from 0; a negative number means the base.
    const bool isOnLayer = found->GetCurrentLayer() >= 0;
    std::string text = GetText(text::ModeNotNow);
    const auto leave = [&](const char* property) { text += GetText(text::LeaveMode) + property; };
    if (isOnLayer && mode & (ModeFigure | ModeFootstep | ModeMotionFlow)) {
        text += GetText(text::NeedBaseLayer);
    } else if (mode == ModeRubberBand) {
        // This mode needs figure mode on, so it is handled before the branch below that would name
        // figure mode as the one to leave.
        text += GetText(text::NeedMode) + ModePropertyName(ModeFigure);
    } else if (active & ModeBuffer && mode != ModeBuffer) {
        // The mode asked for is never named as its own hindrance, hence the second half of the
        // condition. The same holds for figure and motion flow mode below.
        leave(ModePropertyName(ModeBuffer));
    } else if (found->GetTalentFigMode()) {
        // This is no row of modes but one of numbers, hence the literal name.
        leave("talentFigMode");
    } else if (active & ModeFigure && mode != ModeFigure) {
        leave(ModePropertyName(ModeFigure));
    } else if (active & ModeMotionFlow && mode != ModeMotionFlow) {
        leave(ModePropertyName(ModeMotionFlow));
    } else if (active & ModeMixer && mode == ModeFootstep) {
        leave(ModePropertyName(ModeMixer));
    } else if (mode == ModeFootstep) {
        // By now no layer or mode tested above stands in the way, so missing footsteps are what is
        // left to tell.
        text += " " + GetText(text::NeedFootsteps);
    } else if (mode == ModeBuffer) {
        text += GetText(text::NeedCopiedFootsteps);
    }
    // A mode that fits no branch, such as moveAllMode on a rig with nothing else active, gets the
    // general text alone.
    throw RuntimeError(text);
}

// A mode that may not be entered now can still be left.
void SetMode(const ScriptRig& found, int mode, Value* value) {
    Rig& rig = *found;
    const bool isOn = rig.GetActiveModes() & mode;
    // Refused unless the mode is on and is to be turned off. So `false` for a mode that is already
    // off raises too when it can't be entered now; where it can, ExitMode is called even if the
    // mode is off.
    if (!rig.MayEnterMode(mode) && !(isOn && !value->as_bool())) RaiseModeNotNow(found, mode);
    if (value->as_bool())
        rig.EnterMode(mode, true);
    else
        rig.ExitMode(mode, true);
}

void SetGait(Rig& rig, Value* value) {
    for (int gait = 1; gait <= 3; ++gait) {
        // Compared by identity, so only the name values themselves match: a string "walk" ends in
        // NoGait, as does the number 1.
        if (value == GaitName(gait)) return rig.SetFSGaitMode(gait);
    }
    RaiseError(text::NoGait, value);
}

// A node, or null for `undefined`.
INode* NodeOrNone(Value* value) {
    // The class is tested first, so that as_node is reached with a node or `undefined` only, and
    // other values raise an error that names what was expected.
    if (value->class_tag != &TAVONode_class && value != &undefined) throw ConversionError(value, "Node");
    return value->as_node();
}

// The limit and the text shown for it are given separately and must be kept alike. The limit
// itself is allowed: with 2, a value of 1 is refused and 2 passes.
int Duration(const char* name, Value* value, int least, const char* leastText) {
    if (value->as_int() < least) RaiseTooSmall(name, leastText);
    return value->as_time();
}

}  // namespace

// Also used by RaiseModeNotNow to name modes in its text. If several bits are searched for, the
// first row of modes wins: figure and mixer together give "figureMode". A bit that no row has
// gives an empty text, not null, so that the result can always be appended to a message.
const char* ModePropertyName(int searched) {
    for (const BitProperty& mode : modes) {
        if (mode.bit & searched) return mode.name;
    }
    return "";
}

// No gate, mode or layer is tested here, unlike in SetRigProperty. The tables come first, then the
// settings that are no plain number or bit.
Value* GetRigProperty(Control* controller, Name* property, int, Interval&) {
    const ScriptRig found(controller);
    Rig& rig = *found;
    if (const auto* row = Find(numbers, property)) return NumberToValue(row->kind, row->get(rig));
    if (const auto* row = Find(modes, property)) return boolean(rig.GetActiveModes() & row->bit);
    if (const auto* row = Find(displaySettings, property))
        return boolean(rig.GetDisplaySettings() & row->bit);
    if (Is(property, "rootName")) return new String(rig.GetRootName());
    if (Is(property, "fsGroundDuration")) return TSTime::intern(rig.GetFSGroundDuration());
    if (Is(property, "fsAirDuration")) return TSTime::intern(rig.GetFSAirDuration());
    if (Is(property, "osObject")) return TAVONode::intern(rig.GetOsObject());
    if (Is(property, "headObject")) return TAVONode::intern(rig.GetHeadObject());
    // No name is compared here: whatever has matched nothing above is answered with the gait, as
    // fsGaitMode is. A new property has to be tested before this line.
    Name* gait = GaitName(rig.GetFSGaitMode());
    return gait ? static_cast<Value*>(gait) : &undefined;
}

// The name and the gait return early and ask for no redraw here. The tests for footstep mode and
// layer come next, ahead of the tables, because Gate has no value for them.
void SetRigProperty(Control* controller, Name* property, int, Value* value) {
    const ScriptRig found(controller);
    Rig& rig = *found;
    if (Is(property, "rootName")) return rig.SetRootName(value->as_text(), true);
    if (Is(property, "fsGaitMode")) return SetGait(rig, value);
    // Both are NoGate rows, so this is where footstep mode is asked for, before the value is
    // converted.
    if (Is(property, "fsAppendState") || Is(property, "fsCreateState")) found.RequireMode(ModeFootstep);
    // Only turning it on is tested, so that it can be turned off on an upper layer too.
    if (Is(property, "talentFigMode") && value->as_bool()) found.RefuseOnUpperLayer();

    if (const auto* row = Find(numbers, property)) {
        SetNumber(found, *row, property, value);
    } else if (const auto* row = Find(modes, property)) {
        SetMode(found, row->bit, value);
    } else if (const auto* row = Find(displaySettings, property)) {
        // Clears this bit and keeps the rest: settings of 5 with displayBones set to false give 5
        // & ~1 = 4, and with displayObjects set to true 5 | 2 = 7.
        const int others = rig.GetDisplaySettings() & ~row->bit;
        rig.SetDisplaySettings(value->as_bool() ? others | row->bit : others);
    } else if (Is(property, "fsGroundDuration")) {
        rig.SetFSGroundDuration(Duration("fsGroundDuration", value, 2, "2"));
    } else if (Is(property, "fsAirDuration")) {
        rig.SetFSAirDuration(Duration("fsAirDuration", value, 0, "0"));
    } else if (Is(property, "osObject")) {
        // Converted before the selection is tested, so a wrong value raises in either case. If the
        // next test stops the call, nothing is set and no redraw is asked for.
        INode* object = NodeOrNone(value);
        if (found.TellWithoutSelection()) return;
        rig.SetOsObject(object);
        // Only a warning, and given after the setter has run, so it doesn't undo the change.
        if (GetShownLimb() < 0) Warn(text::NoLimbAlone);
    } else if (Is(property, "headObject")) {
        rig.SetHeadObject(NodeOrNone(value));
    }
    // Reached by each branch that didn't return or throw, and also when the name matched none of
    // them and nothing was set.
    script_thread().request_redraw();
}

}  // namespace kavel
