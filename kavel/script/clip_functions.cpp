// What scripts do with a clip: move it, convert its times, bend them.
#include "kavel/mixer/mixer.h"
#include "kavel/script/clips/mixer_values.h"
#include "kavel/script/resources.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/value_properties.h"

namespace kavel {

// Get raises a runtime error when the clip is gone, so the call behind it has a live record.
// MoveClip gives no result that is used, so Changed(true) is there for its refresh and the answer
// true.
Value* TSMXclip::moveClip(Value** args, int count) {
    ExpectArguments("moveClip", 1, count);
    Get().MoveClip(args[0]->as_time());
    return Changed(true);
}

// Passes the value through Expect with Float_class first, which the `scale` property doesn't do.
// ScaleArgument then refuses zero, negative numbers and NaN, so ScaleClip gets a factor above 0.
Value* TSMXclip::scaleClip(Value** args, int count) {
    ExpectArguments("scaleClip", 1, count);
    MXclip& clip = Get();
    clip.ScaleClip(ScaleArgument(&Expect<Float>("scaleClip <scale:float>", args[0], Float_class)));
    return Changed(true);
}

namespace {

// Which clips take the file: 1, 2, 3.
int LoadOption(Value* name) {
    // The place in the list is the number, counted up before the comparison: `#instances` fails at
    // 1 and is found at 2. Reordering the words would change what the clip is told to do.
    int option = 0;
    for (const char* known : {"singleClip", "instances", "adaptations"}) {
        ++option;
        if (IsWord(name, known)) return option;
    }
    // RaiseError doesn't come back, so no return is needed behind the loop.
    RaiseError(text::NoClipLoadOption, name);
}

}  // namespace

Value* TSMXclip::loadFile(Value** args, int count) {
    // Find instead of Get, because a deleted clip gives null here and is only skipped. Get below
    // reports it, after the argument count has been checked. A clip of a host mixer is refused
    // before either.
    if (MXclip* hostClip = Find()) RefuseHostMixer(*hostClip->mixer);
    ExpectArguments("loadFile", 3, count);
    MXclip& clip = Get();
    const bool zeroFootHeight =
        SwitchArgument("loadFile <loadOption:string> <filename:string> <ZeroFootHgt:boolean>", args[2]);
    const int option = LoadOption(args[0]);
    const bool isLoaded = clip.LoadFile(option, args[1]->as_file_name(), zeroFootHeight);
    // A load that failed leaves the display alone. FileAnswer gets the flag in both cases and
    // forms the answer for the script.
    if (isLoaded) Refresh();
    return FileAnswer(isLoaded, args[1]);
}

// loadTavoAnimationFile clip #singleClip "box.tva", or with a map file behind
Value* TSMXclip::loadTavoAnimationFile(Value** args, int count) {
    // The reverse of the test in loadFile: only clips on a mixer of host objects go on from here.
    if (MXclip* rigClip = Find()) RefuseRigMixer(*rigClip->mixer);
    MXclip& clip = Get();
    // The map file is optional, so ExpectArguments with its single count doesn't fit. args[2] may
    // be read only when count is 3.
    if (count != 2 && count != 3) throw ArgCountError("loadTavoAnimationFile", 2, count);
    const int option = LoadOption(args[0]);
    // Both names are kept as strings of this function, since the pointers taken from them below
    // must stay valid until the load is done. An empty map name is handed on as a null pointer,
    // the same as no map at all.
    const std::string map = count == 3 ? args[2]->as_file_name() : "", file = args[1]->as_file_name();
    const char* mapFile = map.empty() ? nullptr : map.c_str();
    const bool isLoaded = clip.LoadTavoAnimationFile(option, file.c_str(), mapFile);
    if (isLoaded) Refresh();
    return FileAnswer(isLoaded, args[1]);
}

// ---- Times, in frames

Value* TSMXclip::Convert(const char* usage, Value** args, int count, int (MXclip::*convert)(int)) {
    // The function name for the count error is the usage text up to its first space:
    // "localToScaledLocal <frame:integer>" gives "localToScaledLocal". Each usage passed in
    // therefore needs a space after the name, or the length would be npos and the string
    // constructor would throw.
    const std::string name(usage, std::string(usage).find(' '));
    ExpectArguments(name.c_str(), 1, count);
    MXclip& clip = Get();
    // Called only for its check, which fails with the usage text; the value itself is read by
    // FrameArgument.
    Expect<Integer>(usage, args[0], Integer_class);
    // The member pointer picks one of the clip's conversions, all from int to int. FrameArgument
    // and Frames stand on either side of it, so scripts deal in frames on both ends.
    return Frames((clip.*convert)(FrameArgument(args[0])));
}

Value* TSMXclip::localToScaledLocal(Value** args, int count) {
    return Convert("localToScaledLocal <frame:integer>", args, count, &MXclip::LocalToScaledLocal);
}

Value* TSMXclip::scaledLocalToLocal(Value** args, int count) {
    return Convert("scaledLocalToLocal <frame:integer>", args, count, &MXclip::ScaledLocalToLocal);
}

// The usage text also names the clip, but as with the other conversions a single argument is
// counted, and args[0] is the frame.
Value* TSMXclip::localToGlobal(Value** args, int count) {
    return Convert("localToGlobal <clip:MXclip> <frame:integer>", args, count, &MXclip::LocalToGlobal);
}

Value* TSMXclip::globalToLocal(Value** args, int count) {
    return Convert("globalToLocal <clip:MXclip> <frame:integer>", args, count, &MXclip::GlobalToLocal);
}

Value* TSMXclip::globalToScaledLocal(Value** args, int count) {
    return Convert("globalToScaledLocal <clip:MXclip> <frame:integer>", args, count,
                   &MXclip::GlobalToScaledLocal);
}

Value* TSMXclip::scaledLocalToGlobal(Value** args, int count) {
    return Convert("scaledLocalToGlobal <clip:MXclip> <frame:integer>", args, count,
                   &MXclip::ScaledLocalToGlobal);
}

// The answer goes through Frames, whereas the `globstart` property gives a time value.
Value* TSMXclip::globalInpoint(Value**, int count) {
    ExpectArguments("globalInpoint", 0, count);
    return Frames(Get().GlobalInpoint());
}

Value* TSMXclip::globalOutpoint(Value**, int count) {
    ExpectArguments("globalOutpoint", 0, count);
    return Frames(Get().GlobalOutpoint());
}

// ---- Time warps

Value* TSMXclip::IsTimeWarpActive(Value**, int count) {
    ExpectArguments("IsTimeWarpActive", 0, count);
    return boolean(Get().IsTimeWarpActive());
}

// The clip's own answer decides: true refreshes the display, false gives a warning and the answer
// false, not an error. DeactivateTimeWarp works the same way.
Value* TSMXclip::ActivateTimeWarp(Value**, int count) {
    ExpectArguments("ActivateTimeWarp", 0, count);
    return Changed(Get().ActivateTimeWarp());
}

Value* TSMXclip::DeactivateTimeWarp(Value**, int count) {
    ExpectArguments("DeactivateTimeWarp", 0, count);
    return Changed(Get().DeactivateTimeWarp());
}

Value* TSMXclip::InitializeTimeWarp(Value**, int count) {
    ExpectArguments("InitializeTimeWarp", 0, count);
    Get().InitializeTimeWarp();
    return Changed(true);
}

Value* TSMXclip::GetTwOrgTime(Value** args, int count) {
    ExpectArguments("GetTwOrgTime", 1, count);
    // Fetched in a statement of its own, so a deleted clip is reported before the index is looked
    // at.
    MXclip& clip = Get();
    return TSTime::intern(clip.GetTwOrgTime(IndexArgument("GetTwOrgTime <index:integer>", args[0])));
}

Value* TSMXclip::GetTwWarpTime(Value** args, int count) {
    ExpectArguments("GetTwWarpTime", 1, count);
    MXclip& clip = Get();
    return TSTime::intern(clip.GetTwWarpTime(IndexArgument("GetTwWarpTime <index:integer>", args[0])));
}

// Asks by time, not by the index of a warp, so no index is checked. GetWarpedTimeAtOrgTime is the
// same question in the other direction.
Value* TSMXclip::GetOrgTimeAtWarpedTime(Value** args, int count) {
    ExpectArguments("GetOrgTimeAtWarpedTime", 1, count);
    return TSTime::intern(Get().GetOrgTimeAtWarpedTime(args[0]->as_time()));
}

Value* TSMXclip::GetWarpedTimeAtOrgTime(Value** args, int count) {
    ExpectArguments("GetWarpedTimeAtOrgTime", 1, count);
    return TSTime::intern(Get().GetWarpedTimeAtOrgTime(args[0]->as_time()));
}

Value* TSMXclip::DeleteTw(Value** args, int count) {
    ExpectArguments("DeleteTw", 1, count);
    // Converts the index itself without IndexArgument: 1 becomes 0, and 0 becomes -1 and is still
    // passed on. Whether there was such a warp is left to the clip's answer, which Changed turns
    // into a refresh or a warning.
    return Changed(Get().DeleteTw(args[0]->as_int() - 1));
}

Value* TSMXclip::SetTwOrgTime(Value** args, int count) {
    ExpectArguments("SetTwOrgTime", 2, count);
    MXclip& clip = Get();
    // Read before the time value, so with two bad arguments the index is the one reported.
    const int index = IndexArgument("SetTwOrgTime <index:integer> <timevalue:t>", args[0]);
    return Changed(clip.SetTwOrgTime(index, args[1]->as_time()));
}

Value* TSMXclip::SetTwWarpTime(Value** args, int count) {
    ExpectArguments("SetTwWarpTime", 2, count);
    MXclip& clip = Get();
    const int index = IndexArgument("SetTwWarpTime <index:integer> <timevalue:t>", args[0]);
    return Changed(clip.SetTwWarpTime(index, args[1]->as_time()));
}

Value* TSMXclip::InsertWarpAtOrgTime(Value** args, int count) {
    ExpectArguments("InsertWarpAtOrgTime", 1, count);
    return Changed(Get().InsertWarpAtOrgTime(args[0]->as_time()));
}

}  // namespace kavel
