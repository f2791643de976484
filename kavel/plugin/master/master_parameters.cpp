// The two parameter blocks of every master: options of random motion and of motion along a path.
#include "kavel/motionflow/random_motion.h"
#include "kavel/motionflow/resources.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/resources.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/scene/param_block.h"

namespace kavel {
namespace {

using namespace random_motion_dialog;

// A block's id and its reference number are crossed: random motion is block 1 in reference 0, path
// motion block 0 in reference 1. KavMaster::GetReference goes by the reference number and
// ParamBlockById by the id, so mixing the two up yields the other block.
constexpr int RANDOM_BLOCK = 1, RANDOM_REFERENCE = 0;
constexpr int PATH_BLOCK = 0, PATH_REFERENCE = 1;

using Control = ParamControl;

ParamControl Edit(int id) {
    return {.kind = Control::EditBox, .ids = {id}};
}

ParamControl Check(int id) {
    return {.kind = Control::CheckBox, .ids = {id}};
}

ParamControl Radio(int first, int second) {
    return {.kind = Control::RadioButtons, .ids = {first, second}};
}

// Whole numbers that move by 1 for each step of the spinner. The limits aren't here: Number puts
// them on the parameter itself.
ParamControl Count(int edit, int spinner) {
    return {.kind = Control::Spinner, .ids = {edit, spinner}, .editKind = Control::SPIN_INT, .step = 1};
}

// The field is edited as a time, with a step of 10, but Number still declares the parameter as an
// Int, so code that reads it gets a plain integer.
ParamControl Ticks(int edit, int spinner) {
    return {.kind = Control::Spinner, .ids = {edit, spinner}, .editKind = Control::SPIN_TIME, .step = 10};
}

ParamDef Text(int id, const char* name, const char* text, int edit) {
    return {.id = id,
            .name = name,
            .type = ParamType::Text,
            .text = text,
            .textId = text::MotionParameters,
            .control = Edit(edit)};
}

ParamDef File(int id, const char* name, const char* text, int edit) {
    return {.id = id,
            .name = name,
            .type = ParamType::FileName,
            .text = text,
            .textId = text::MotionParameters,
            .control = Edit(edit)};
}

// The value is 0 or 1, widened because a ParamDef keeps its defaults as double whatever the type.
// Without an accessor the switch is merely stored.
ParamDef Switch(int id, const char* name, int value, int check, PBAccessor* accessor = nullptr) {
    return {.id = id,
            .name = name,
            .type = ParamType::OnOff,
            .value = double(value),
            .textId = text::MotionParameters,
            .accessor = accessor,
            .control = Check(check)};
}

// The range of 0 to 1 matches the two buttons. A third button would need another id in Radio and a
// higher maximum here.
ParamDef Choice(int id, const char* name, int value, int first, int second) {
    return {.id = id,
            .name = name,
            .type = ParamType::Radio,
            .value = double(value),
            .minimum = 0,
            .maximum = 1,
            .textId = text::MotionParameters,
            .control = Radio(first, second)};
}

// The default must lie within the limits, as 500 does between 1 and 1000000 for minLength.
ParamDef Number(int id, const char* name, double value, double minimum, double maximum,
                ParamControl control) {
    return {.id = id,
            .name = name,
            .type = ParamType::Int,
            .value = value,
            .minimum = minimum,
            .maximum = maximum,
            .textId = text::MotionParameters,
            .control = control};
}

// A table of variable size without a control in the dialog, so its entries come from code rather
// than from something the user types.
ParamDef Nodes(int id, const char* name) {
    return {.id = id,
            .name = name,
            .type = ParamType::NodeTable,
            .flags = ParamDef::VARIABLE_SIZE,
            .textId = text::MotionParameters};
}

// Defined ahead of the block because the descriptor takes its address. It has to live as long as
// randMotion does, and both are statics of this file.
EDAccessor controlsFollow;

// Parameters are known by their ids, not by their places in this list: the node table has id 9,
// although it stands second to last, and RemoveEmptyRandMotionNodes asks for it by that number. A
// new parameter needs an id that is still free, thus 16 or more.
ParamBlockDesc2 randMotion(
    RANDOM_BLOCK, "RandMotionParams", text::MotionParameters, ClassDescriptor(PluginClass::Master),
    ParamBlockDesc2::AUTO_CONSTRUCT, RANDOM_REFERENCE,
    {
        Text(0, "scriptName", "randscript", ScriptName),
        Number(10, "startRange0", 0, -9999999, 9999999, Ticks(FirstBeginEdit, FirstBeginSpinner)),
        Number(11, "startRange1", 0, -9999999, 9999999, Ticks(LastBeginEdit, LastBeginSpinner)),
        Number(1, "minLength", 500, 1, 1000000, Count(LeastLengthEdit, LeastLengthSpinner)),
        Choice(12, "startType", 1, WhereScriptIs, WhereRigStands),
        Choice(13, "", 0, 1393, 1394),
        File(2, "fileName", "rand", FileName),
        File(3, "dirName", "C:", Folder),
        {.id = 4, .type = ParamType::Radio, .textId = text::MotionParameters},
        Switch(5, "makeScript", 1, MakeScript, &controlsFollow),
        Switch(14, "appendScript", 0, AppendScript),
        Switch(6, "makeMotion", 1, MakeMotion),
        Switch(7, "storeKav", 0, SaveMotion, &controlsFollow),
        Choice(8, "", 0, 1389, 1390),
        Nodes(9, ""),
        Switch(15, "applyToSharedMoflow", 0, ForAllThatShare),
    });

// Ids count only within their block: 9 is a choice here but a node table in randMotion, so code
// must know the block before it looks at an id. Several controls, such as ScriptName and FileName,
// serve both blocks.
ParamBlockDesc2 pathMotion(
    PATH_BLOCK, "PathMotionParams", text::MotionParameters, ClassDescriptor(PluginClass::Master),
    ParamBlockDesc2::AUTO_CONSTRUCT, PATH_REFERENCE,
    {
        Text(0, "scriptName", "pathscript", ScriptName),
        Number(1, "length", 100, 1, 1000000, Count(LeastLengthEdit, LeastLengthSpinner)),
        File(2, "fileName", "path", FileName),
        File(3, "dirName", "C:", Folder),
        Choice(4, "Multiple", 0, 1387, 1388),
        Switch(6, "makeScript", 0, MakeScript),
        Switch(7, "makeMotion", 1, MakeMotion),
        Switch(8, "storeKav", 0, SaveMotion),
        Choice(9, "whichMoflow", 0, 1389, 1390),
        {.id = 5,
         .name = "refObj",
         .type = ParamType::Node,
         .textId = text::MotionParameters,
         .control = {.kind = Control::PickNode, .ids = {1139}, .promptText = text::PickPath}},
        Nodes(10, "multipleKavels"),
        Nodes(11, "multipleReferences"),
    });

}  // namespace
}  // namespace kavel
