// Clips that random motion flows favour for a rig, and the one that plays. Clips count from 0 here.
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_rig.h"

namespace kavel {
namespace {

// __func__ passes the function's own name on, so the functions here are named just as scripts call
// them. The expected count includes the rig.
Value* clearPrefClips(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    ScriptRig::OfController(args[0])->ClearPrefClips();
    return &ok;
}

// addPrefClip rig "name" percent
Value* addPrefClip(Value** args, int count) {
    ExpectCount(__func__, 3, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    const int probability = args[2]->as_int();
    // Whether the clip is added is up to the rig; its answer goes back to the script as a boolean.
    return boolean(rig->AddPrefClip(args[1]->as_text(), probability));
}

Value* deletePrefClip(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    return boolean(ScriptRig::OfController(args[0])->DeletePrefClip(args[1]->as_text()));
}

Value* isPrefClip(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    return boolean(ScriptRig::OfController(args[0])->IsPrefClip(args[1]->as_text()));
}

Value* getCurrentClip(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    return new String(ScriptRig::OfController(args[0])->GetCurrentClip());
}

Value* numPrefClips(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    return new Integer(ScriptRig::OfController(args[0])->NumPrefClips());
}

Value* getPrefClip(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    // The number goes on unchanged: 0 is the first clip, where a motion flow's own values take 1
    // for theirs.
    return new String(ScriptRig::OfController(args[0])->GetPrefClip(args[1]->as_int()));
}

Value* getPrefClipProb(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    // Takes the same numbers as getPrefClip, so a loop from 0 to numPrefClips - 1 can read names
    // and probabilities together.
    return new Integer(ScriptRig::OfController(args[0])->GetPrefClipProb(args[1]->as_int()));
}

Value* getClipAtTime(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    return new String(ScriptRig::OfController(args[0])->GetClipAtTime(args[1]->as_time()));
}

// Ties each script name to its function, flags, arguments and help. The queries carry READS_ONLY
// and the three that change the list carry 0. The arguments shown have to agree with the count
// that the function expects: rig, clip and percent make the 3 of addPrefClip.
RigPrimitive primitives[] = {
    {"clearPrefClips", "kavel", clearPrefClips, 0, "rig",
     "Forgets the clips that random motion flows favour for this rig."},
    {"addPrefClip", "kavel", addPrefClip, 0, "rig \"clip\" percent",
     "Adds a clip to them, with its probability."},
    {"deletePrefClip", "kavel", deletePrefClip, 0, "rig \"clip\"", "Takes it off."},
    {"isPrefClip", "kavel", isPrefClip, Primitive::READS_ONLY, "rig \"clip\"", "Whether it is one of them."},
    {"getCurrentClip", "kavel", getCurrentClip, Primitive::READS_ONLY, "rig",
     "The clip that its motion flow left last in a crowd, where it chooses its way. Else an empty text."},
    {"numPrefClips", "kavel", numPrefClips, Primitive::READS_ONLY, "rig", "How many there are."},
    {"getPrefClip", "kavel", getPrefClip, Primitive::READS_ONLY, "rig number",
     "The name of one; these clips count from 0."},
    {"getPrefClipProb", "kavel", getPrefClipProb, Primitive::READS_ONLY, "rig number",
     "Its probability in percent."},
    {"getClipAtTime", "kavel", getClipAtTime, Primitive::READS_ONLY, "rig time",
     "The clip that the motion flow plays at that time."},
};

// Made from the table, so a new primitive needs only its row there. It stands below because
// objects of one file are initialised in the order of their definitions.
const ReferenceChapter help("Random motion", primitives);

}  // namespace
}  // namespace kavel
