// How scripts hear of what they did wrong. Values and names that belong to a message stand at its end.
#pragma once

#include "platform/host/script/script_error.h"

class Value;

namespace kavel {

// Texts of the resource library.
enum ScriptText : int {
    TextEditLocked = 655,  // the base layer of an external reference
    TextUpperLayer = 656,  // a layer above the base is current
    TextNoShortThumb = 662,
    TextNoForeFeet = 663,
    TextNoKnuckles = 664,
    TextNoRig = 40017,
    TextWrongMode = 40018,
    TextValueOf = 40019,  // pieces of a range error: value of NAME must lie between LOW and HIGH
    TextLiesBetween = 40020,
    TextAnd = 40021,
    TextIsAtLeast = 40022,  // value of NAME must be at least LOW
    TextIsAtMost = 40023,
    TextIndexOutOfRange = 40024,
    TextNoGait = 40025,
    TextModeNotNow = 40026,
    TextGone = 40027,  // printed in place of what a value stood for
    TextNoStream = 40028,
    TextReadOnly = 40029,
    TextKeyGone = 40030,
    TextNoKeys = 40032,
    TextNoPivot = 40033,
    TextNoSuchKey = 40036,
    TextNoTime = 40037,
    TextNoNewFootstepKey = 40038,
    TextNoAddOption = 40039,
    TextNoKeyOption = 40040,
    TextNoTransformKind = 40041,
    TextNoSuchLink = 40042,
    TextNoSuchPart = 40043,
    TextDeletedKey = 40044,  // printed in place of the key
    TextFigureModeOnly = 40075,
    TextNoLoadOption = 40078,
    TextNoStepLoadOption = 40079,
    TextNoFigureLoadOption = 40080,
    TextNoCaptureLoadOption = 40081,
    TextNoController = 40211,
    TextNoSaveOption = 40400,
    TextListIncomplete = 40449,
    TextNoSuchCopy = TextListIncomplete,
    TextNothingCopied = 40450,
    TextNoBodyTrack = 40451,  // the centre of mass has three tracks, and no keys of its own
    TextKeyNotAdded = 40452,
    TextHostObjectsOnly = 559,
    TextNoTrackType = 40461,
    TextNoMixType = 40462,
    TextNotNamed = 40463,  // a part, or what a transition keeps in place
    TextIsAbove = 40464,
    TextNoClipLoadOption = 40465,
};

[[noreturn]] void RaiseError(int textId);  // RuntimeError
[[noreturn]] void RaiseError(int textId, Value* value);
[[noreturn]] void RaiseTypeError(int textId, Value* value);
[[noreturn]] void RaiseDeletedRig();

// The bounds as people write them.
[[noreturn]] void RaiseOutOfRange(const char* name, const char* low, const char* high);
[[noreturn]] void RaiseTooSmall(const char* name, const char* low);
[[noreturn]] void RaiseTooLarge(const char* name, const char* high);
[[noreturn]] void RaiseNotAbove(const char* name, const char* low);

}  // namespace kavel
