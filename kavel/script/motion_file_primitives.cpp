// A rig's motion files: loadKavFile rig "walk.kav" #matchFileStruct #noRedraw.
//
// The options are plain names after the fixed arguments, in any order. Those that choose objects or extra
// tracks are followed by what they choose: a single value or an array each.
#include <algorithm>
#include <cstdint>
#include <string>

#include "kavel/files/host_objects/track_choices.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/script/resources.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_names.h"
#include "kavel/script/script_rig.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"
#include "platform/host/script/held_redraw.h"
#include "platform/host/script/wrapper.h"

namespace kavel {
namespace {

// What a file of the base layer takes along of host objects, and of extra tracks.
enum Choice { ChooseNone, ChooseAll, ChooseListed };

// A list wins over the plain switch: with both `#loadTavoObjects` and `#loadSelectedTavoObjects`
// given, the result is ChooseListed. Save hands in a pointer for hasList, so a null list counts as
// none there.
Choice ChoiceOf(bool isOn, bool hasList) {
    return hasList ? ChooseListed : isOn ? ChooseAll : ChooseNone;
}

// Reads options from left to right.
class OptionReader {
  public:
    OptionReader(Value** args, int count, int first, int errorText)
        : args(args), count(count), at(first), errorText(errorText) {}

    bool AtEnd() const { return at >= count; }
    // Does not look at the end itself, so a caller has to test AtEnd or the number left first;
    // past `count` it would read beyond the arguments.
    Value* Next() { return args[at++]; }

    // What a list option chooses: the elements of that class, others are skipped.
    std::vector<Value*> Listed(const ValueMetaClass& c) {
        if (AtEnd()) RaiseError(text::NoSuchCopy);
        Value* list = Next();
        std::vector<Value*> chosen;
        if (list->class_tag == &Array_class) {
            for (Value* element : Elements(list)) {
                // In an array, a value of another class is dropped without an error, while the
                // same value given alone is refused below. An array can thus yield an empty list.
                if (element->class_tag == &c) chosen.push_back(element);
            }
        } else if (list->class_tag == &c) {
            chosen.push_back(list);
        } else {
            Refuse(list);
        }
        return chosen;
    }

    // Pairs of a value of that class and the kind of an extra track, from two lists of one length.
    struct Track {
        Value* owner;
        int kind;
    };
    // A value and its kind are matched by position: `#("a", "b") #(0, 2)` becomes {a, 0} and {b,
    // 2}. A value given without an array counts as a list of one, so `"a" 1` works too.
    std::vector<Track> ListedTracks(const ValueMetaClass& c) {
        // Both lists must still be there: with count 4 and at 3 a single argument is left, and the
        // second Next would run past the end.
        if (count - at < 2) RaiseError(text::NoSuchCopy);
        Value* owners = Next();
        Value* kinds = Next();
        const std::vector<Value*> ownerList = Elements(owners), kindList = Elements(kinds);
        const bool areArrays = owners->class_tag == &Array_class && kinds->class_tag == &Array_class;
        // Two arrays of unequal length get an error of their own. When one side is a single value,
        // the lengths are compared only after the elements have been checked.
        if (areArrays && ownerList.size() != kindList.size()) RaiseError(text::NoSuchCopy);
        for (Value* owner : ownerList) {
            // Unlike in Listed, a wrong class is not skipped: that would shift the later owners
            // against their kinds.
            if (owner->class_tag != &c) Refuse(owner);
        }
        for (Value* kind : kindList) {
            // The class is tested first, so as_int is called on integers alone. 0, 1 and 2 pass;
            // -1 and 3 are refused.
            if (!IsInteger(kind) || kind->as_int() < 0 || kind->as_int() > 2) Refuse(kind);
        }
        // Only a single value beside an array of another length gets this far, such as two owners
        // with the kind 1. An array of one element beside a single value passes.
        if (ownerList.size() != kindList.size()) Refuse(kinds);
        std::vector<Track> tracks;
        for (size_t i = 0; i < ownerList.size(); ++i) tracks.push_back({ownerList[i], kindList[i]->as_int()});
        return tracks;
    }

    [[noreturn]] void Refuse(Value* value) const { RaiseTypeError(errorText, value); }

  private:
    static std::vector<Value*> Elements(Value* list) {
        if (list->class_tag != &Array_class) return {list};
        std::vector<Value*> elements;
        auto* array = static_cast<Array*>(list);
        for (int i = 0; i < array->count(); ++i) elements.push_back(array->at(i));
        return elements;
    }

    Value** args;
    int count;
    int at;
    int errorText;
};

template <class Options>
struct PlainOption {
    // The address of the variable that holds the name, not the name itself. The variable is read
    // when an option is compared, not when the table is built.
    Name* const* name;
    bool Options::*option;
};

// True when the option is a plain one, which is switched on.
template <class Options, size_t N>
bool SwitchOn(Options& options, const PlainOption<Options> (&table)[N], Value* name) {
    for (const auto& row : table) {
        if (name != *row.name) continue;
        options.*row.option = true;
        return true;
    }
    return false;
}

// A `choose` flag is set together with its plain counterpart, so it does not occur alone. It is
// kept apart from the list because a chosen list may be empty.
struct LoadOptions {
    bool matchStructure = false;
    bool zeroHeight = false;
    bool noRedraw = false;
    bool hostObjects = false;
    bool promptForDuplicates = false;
    bool retargetHeight = false;
    bool retargetLimbSizes = false;
    bool scaleIKObjectSize = false;
    bool extraTracks = false;
    bool chooseHostObjects = false;  // only those listed
    bool chooseExtraTracks = false;
    std::vector<std::string> hostObjectNames;
    std::vector<NamedTrack> extraTrackNames;

    // Null means that no choice was made; a chosen but empty list gives a valid pointer. It points
    // into this object, which therefore has to outlive the call that receives it.
    const std::vector<std::string>* HostObjectList() const {
        return chooseHostObjects ? &hostObjectNames : nullptr;
    }
    const std::vector<NamedTrack>* ExtraTrackList() const {
        return chooseExtraTracks ? &extraTrackNames : nullptr;
    }
};

// Only options that stand alone belong here. One that is followed by a list has to take further
// arguments from the reader, which ReadLoadOptions does itself.
constexpr PlainOption<LoadOptions> loadOptions[] = {
    {&names::matchFileStruct, &LoadOptions::matchStructure},
    {&names::zeroHgt, &LoadOptions::zeroHeight},
    {&n_noRedraw, &LoadOptions::noRedraw},
    {&names::loadTavoObjects, &LoadOptions::hostObjects},
    {&names::promptForDuplicates, &LoadOptions::promptForDuplicates},
    {&names::retargetHeight, &LoadOptions::retargetHeight},
    {&names::retargetLimbSizes, &LoadOptions::retargetLimbSizes},
    {&names::scaleIKObjectSize, &LoadOptions::scaleIKObjectSize},
    {&names::loadSubAnimControllers, &LoadOptions::extraTracks},
};

LoadOptions ReadLoadOptions(Value** args, int count) {
    LoadOptions options;
    OptionReader reader(args, count, 2, text::NoLoadOption);
    while (!reader.AtEnd()) {
        Value* name = reader.Next();
        if (SwitchOn(options, loadOptions, name)) continue;
        if (name == names::loadSelectedSubAnimControllers) {
            for (const auto& track : reader.ListedTracks(String_class)) {
                // A repeated option adds to what an earlier one chose, as nothing clears the list.
                options.extraTrackNames.push_back({track.owner->as_text(), track.kind});
            }
            options.extraTracks = options.chooseExtraTracks = true;
        } else if (name == names::loadSelectedTavoObjects) {
            for (Value* object : reader.Listed(String_class)) {
                options.hostObjectNames.push_back(object->as_text());
            }
            // Set even when the list came out empty, for instance from an array of numbers.
            // ChoiceOf then gives ChooseListed with an empty list, not ChooseAll.
            options.hostObjects = options.chooseHostObjects = true;
        } else {
            reader.Refuse(name);
        }
    }
    return options;
}

Value* Load(const char* primitive, Value** args, int count, bool isBaseLayer) {
    ExpectAtLeast(primitive, 2, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    // Refuses one mode more than saving does, and locked rigs too. The options are also read
    // before anything is loaded, so a misspelt one leaves the rig as it was.
    rig.RefuseInModes(ModeFigure | ModeFootstep | ModeMotionFlow);
    rig.RefuseWhenLocked();
    const LoadOptions options = ReadLoadOptions(args, count);
    const char* fileName = args[1]->as_file_name();
    const RedrawAfterScript redraw;
    bool isLoaded;
    if (isBaseLayer) {
        // The base layer takes one number in place of two flags, and limb sizes win: both options
        // give 3, height alone 2, neither 1.
        const int retargetType = options.retargetLimbSizes ? 3 : options.retargetHeight ? 2 : 1;
        isLoaded = rig->LoadKavelBaseAnimationLayer(
            fileName, options.matchStructure, options.zeroHeight, options.promptForDuplicates, retargetType,
            options.scaleIKObjectSize, ChoiceOf(options.hostObjects, options.chooseHostObjects),
            options.HostObjectList(), ChoiceOf(options.extraTracks, options.chooseExtraTracks),
            options.ExtraTrackList());
    } else {
        // The flag here means redraw, the opposite of the option. Both retarget options are handed
        // on separately, so no precedence is settled in this branch.
        isLoaded =
            rig->LoadStpFile(fileName, !options.noRedraw, false, options.matchStructure, options.zeroHeight,
                             options.hostObjects, options.promptForDuplicates, options.retargetHeight,
                             options.retargetLimbSizes, options.scaleIKObjectSize, options.extraTracks,
                             options.HostObjectList(), options.ExtraTrackList());
    }
    return FileAnswer(isLoaded, args[1]);
}

Value* loadKavFile(Value** args, int count) {
    return Load(__func__, args, count, false);
}

Value* loadKavelBaseAnimationLayer(Value** args, int count) {
    return Load(__func__, args, count, true);
}

struct SaveOptions {
    bool extraTracks = false;
    bool hostObjects = false;
    bool keyPerFrame = false;
    bool chooseHostObjects = false;  // only those listed
    bool chooseExtraTracks = false;
    INodeTab hostObjectNodes;
    std::vector<NodeTrack> extraTrackNodes;
};

constexpr PlainOption<SaveOptions> saveOptions[] = {
    {&names::saveSubAnimControllers, &SaveOptions::extraTracks},
    {&names::saveTavoObjects, &SaveOptions::hostObjects},
};

// `first` is 2 for a whole file and 4 for a segment, which has two frames before its options. With
// isSegment false, `#keyPerFrame` falls through to Refuse like an unknown name.
SaveOptions ReadSaveOptions(Value** args, int count, int first, bool isSegment) {
    SaveOptions options;
    OptionReader reader(args, count, first, text::NoSaveOption);
    while (!reader.AtEnd()) {
        Value* name = reader.Next();
        if (SwitchOn(options, saveOptions, name)) continue;
        if (name == names::saveSelectedSubAnimControllers) {
            for (const auto& track : reader.ListedTracks(TAVONode_class)) {
                options.extraTrackNodes.push_back({track.owner->as_node(), track.kind});
            }
            options.extraTracks = options.chooseExtraTracks = true;
        } else if (name == names::saveSelectedTavoObjects) {
            for (Value* object : reader.Listed(TAVONode_class)) {
                INode* node = object->as_node();
                options.hostObjectNodes.Append(1, &node);
            }
            options.hostObjects = options.chooseHostObjects = true;
        } else if (isSegment && name == names::keyPerFrame) {
            options.keyPerFrame = true;
        } else {
            reader.Refuse(name);
        }
    }
    return options;
}

// A whole file with an empty list takes everything; a segment takes nothing of the kind.
Value* Save(const char* primitive, Value** args, int count, bool isBaseLayer) {
    ExpectAtLeast(primitive, 2, count);
    // Comes before the later checks, so an open hold is ended even when the rig or an option is
    // refused.
    if (theHold.Holding()) theHold.End();
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.RefuseInModes(ModeFigure | ModeFootstep);
    const SaveOptions options = ReadSaveOptions(args, count, 2, false);
    // The length decides here, not the chosen flag. `#saveSelectedTavoObjects #()` switches
    // hostObjects on and leaves the list empty, so the pointer is null and ChoiceOf gives
    // ChooseAll.
    const INodeTab* hostObjects = options.hostObjectNodes.Count() > 0 ? &options.hostObjectNodes : nullptr;
    const auto* extraTracks = options.extraTrackNodes.empty() ? nullptr : &options.extraTrackNodes;
    const char* fileName = args[1]->as_file_name();
    if (isBaseLayer) {
        return SavedFileAnswer(rig->SaveKavelBaseAnimationLayer(
                                   fileName, ChoiceOf(options.hostObjects, hostObjects), hostObjects,
                                   ChoiceOf(options.extraTracks, extraTracks), extraTracks),
                               args[1]);
    }
    // Extra tracks come before host objects in this call and after them in the one above. The two
    // flags have one type, so swapping them would compile unnoticed.
    return SavedFileAnswer(
        rig->SaveKavFile(fileName, options.extraTracks, options.hostObjects, extraTracks, hostObjects),
        args[1]);
}

Value* saveKavFile(Value** args, int count) {
    return Save(__func__, args, count, false);
}

Value* saveKavelBaseAnimationLayer(Value** args, int count) {
    return Save(__func__, args, count, true);
}

int FrameArgument(Value* frame) {
    // Multiplied in 64 bits because the product can exceed an int: at 160 ticks per frame, frame
    // 10 gives 1600, but frame 20,000,000 gives 3,200,000,000, which is then clamped to
    // LatestTime.
    const int64_t ticks = static_cast<int64_t>(frame->as_int()) * GetTicksPerFrame();
    return static_cast<int>(std::clamp<int64_t>(ticks, EarliestTime, LatestTime));
}

// saveKavFileSegment rig "step.kav" firstFrame lastFrame #keyPerFrame
Value* saveKavFileSegment(Value** args, int count) {
    ExpectAtLeast(__func__, 4, count);
    if (theHold.Holding()) theHold.End();
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.RefuseInModes(ModeFigure | ModeFootstep);
    const SaveOptions options = ReadSaveOptions(args, count, 4, true);
    const int start = FrameArgument(args[2]);
    const int end = FrameArgument(args[3]);
    // The chosen flags decide here, so an empty list is passed on as an empty list and not as
    // null.
    const bool isSaved = rig->SaveKavFileSegment(
        args[1]->as_file_name(), start, end, options.keyPerFrame, options.extraTracks, options.hostObjects,
        options.chooseExtraTracks ? &options.extraTrackNodes : nullptr,
        options.chooseHostObjects ? &options.hostObjectNodes : nullptr);
    return SavedFileAnswer(isSaved, args[1]);
}

// The names have to match those of the functions, since errors take theirs from `__func__`.
RigPrimitive primitives[] = {
    {"loadKavFile", "kavel", loadKavFile, 0, "rig \"file\" options",
     "Loads a motion with all its layers; the uppermost one becomes current, unless the rig had as many. The "
     "rig "
     "goes where it was made: see `moveAllMode`. Options: `#matchFileStruct` takes on the figure, too; "
     "`#zeroHgt` puts feet on the "
     "ground; `#retargetHeight` or `#retargetLimbSizes` fit the motion to the rig's size; "
     "`#scaleIKObjectSize` scales what hands hold; `#loadTavoObjects` loads objects that go with it "
     "(those that a mixer moves go on so), "
     "`#loadSelectedTavoObjects` those of the names that follow; `#loadSubAnimControllers` loads extra "
     "tracks, `#loadSelectedSubAnimControllers` those of the names and kinds (0 position, 1 rotation, 2 "
     "scale) that follow; `#promptForDuplicates` asks which of several objects of a name is meant; "
     "`#noRedraw`."},
    {"saveKavFileSegment", "kavel", saveKavFileSegment, 0,
     "rig \"file\" firstFrame lastFrame #keyPerFrame options",
     "Saves a part of the motion; name and options are as for `saveKavFile`."},
    {"saveKavFile", "kavel", saveKavFile, 0, "rig \"file\" options",
     "Saves the motion. Only a name that ends with `.kav` can be loaded again. Options: "
     "`#saveTavoObjects` for objects that the rig uses, "
     "`#saveSelectedTavoObjects` followed by nodes; `#saveSubAnimControllers` for extra tracks, "
     "`#saveSelectedSubAnimControllers` followed by nodes and kinds (0 position, 1 rotation, 2 scale)."},
    {"saveKavelBaseAnimationLayer", "kavel", saveKavelBaseAnimationLayer, 0, "rig \"file\" options",
     "Saves the base layer alone; name and options as for `saveKavFile`."},
    {"loadKavelBaseAnimationLayer", "kavel", loadKavelBaseAnimationLayer, 0, "rig \"file\" options",
     "Loads a motion of a single layer into the base layer and leaves those above; options as for "
     "`loadKavFile`."},
};

// Defined after the table because it is built from it, and objects of one source file are
// constructed in the order of their definitions.
const ReferenceChapter help("Motion files", primitives);

}  // namespace
}  // namespace kavel
