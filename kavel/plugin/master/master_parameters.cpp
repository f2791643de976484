// The two parameter blocks of every master: options of random motion and of motion along a path.
#include "kavel/motionflow/random_motion.h"
#include "kavel/plugin/class_descriptors.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/scene/param_block.h"

namespace kavel {
namespace {

constexpr int LOCAL_NAME = 433;
constexpr int PICK_PROMPT = 435;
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

ParamControl Count(int edit, int spinner) {
    return {.kind = Control::Spinner, .ids = {edit, spinner}, .editKind = Control::SPIN_INT, .step = 1};
}

ParamControl Ticks(int edit, int spinner) {
    return {.kind = Control::Spinner, .ids = {edit, spinner}, .editKind = Control::SPIN_TIME, .step = 10};
}

ParamDef Text(int id, const char* name, const char* text, int edit) {
    return {.id = id,
            .name = name,
            .type = ParamType::Text,
            .text = text,
            .textId = LOCAL_NAME,
            .control = Edit(edit)};
}

ParamDef File(int id, const char* name, const char* text, int edit) {
    return {.id = id,
            .name = name,
            .type = ParamType::FileName,
            .text = text,
            .textId = LOCAL_NAME,
            .control = Edit(edit)};
}

ParamDef Switch(int id, const char* name, int value, int check, PBAccessor* accessor = nullptr) {
    return {.id = id,
            .name = name,
            .type = ParamType::OnOff,
            .value = double(value),
            .textId = LOCAL_NAME,
            .accessor = accessor,
            .control = Check(check)};
}

ParamDef Choice(int id, const char* name, int value, int first, int second) {
    return {.id = id,
            .name = name,
            .type = ParamType::Radio,
            .value = double(value),
            .minimum = 0,
            .maximum = 1,
            .textId = LOCAL_NAME,
            .control = Radio(first, second)};
}

ParamDef Number(int id, const char* name, double value, double minimum, double maximum,
                ParamControl control) {
    return {.id = id,
            .name = name,
            .type = ParamType::Int,
            .value = value,
            .minimum = minimum,
            .maximum = maximum,
            .textId = LOCAL_NAME,
            .control = control};
}

ParamDef Nodes(int id, const char* name) {
    return {.id = id,
            .name = name,
            .type = ParamType::NodeTable,
            .flags = ParamDef::VARIABLE_SIZE,
            .textId = LOCAL_NAME};
}

EDAccessor controlsFollow;

ParamBlockDesc2 randMotion(RANDOM_BLOCK, "RandMotionParams", LOCAL_NAME, ClassDescriptor(PluginClass::Master),
                           ParamBlockDesc2::AUTO_CONSTRUCT, RANDOM_REFERENCE,
                           {
                               Text(0, "scriptName", "randscript", 1249),
                               Number(10, "startRange0", 0, -9999999, 9999999, Ticks(1428, 1429)),
                               Number(11, "startRange1", 0, -9999999, 9999999, Ticks(1384, 1385)),
                               Number(1, "minLength", 500, 1, 1000000, Count(1380, 1381)),
                               Choice(12, "startType", 1, 1391, 1392),
                               Choice(13, "", 0, 1393, 1394),
                               File(2, "fileName", "rand", 1110),
                               File(3, "dirName", "C:", 1427),
                               {.id = 4, .type = ParamType::Radio, .textId = LOCAL_NAME},
                               Switch(5, "makeScript", 1, 1420, &controlsFollow),
                               Switch(14, "appendScript", 0, 1423),
                               Switch(6, "makeMotion", 1, 1421),
                               Switch(7, "storeKav", 0, 1422, &controlsFollow),
                               Choice(8, "", 0, 1389, 1390),
                               Nodes(9, ""),
                               Switch(15, "applyToSharedMoflow", 0, 1448),
                           });

ParamBlockDesc2 pathMotion(
    PATH_BLOCK, "PathMotionParams", LOCAL_NAME, ClassDescriptor(PluginClass::Master),
    ParamBlockDesc2::AUTO_CONSTRUCT, PATH_REFERENCE,
    {
        Text(0, "scriptName", "pathscript", 1249),
        Number(1, "length", 100, 1, 1000000, Count(1380, 1381)),
        File(2, "fileName", "path", 1110),
        File(3, "dirName", "C:", 1427),
        Choice(4, "Multiple", 0, 1387, 1388),
        Switch(6, "makeScript", 0, 1420),
        Switch(7, "makeMotion", 1, 1421),
        Switch(8, "storeKav", 0, 1422),
        Choice(9, "whichMoflow", 0, 1389, 1390),
        {.id = 5,
         .name = "refObj",
         .type = ParamType::Node,
         .textId = LOCAL_NAME,
         .control = {.kind = Control::PickNode, .ids = {1139}, .promptText = PICK_PROMPT}},
        Nodes(10, "multipleKavels"),
        Nodes(11, "multipleReferences"),
    });

}  // namespace
}  // namespace kavel
