// What scripts read and write as properties of the centre of mass's controller:
//
//     rig.controller.figureMode = true
#pragma once

class Control;
class Interval;
class Name;
class Value;

namespace kavel {

Value* GetRigProperty(Control* controller, Name* property, int time, Interval& validity);
const char* ModePropertyName(int modes);  // of the first ModeBit among them
void SetRigProperty(Control* controller, Name* property, int time, Value* value);

}  // namespace kavel
