// Copies of postures, poses and tracks. One family of functions works on the active collection and names a
// copy by its kind, and its name or number; the other takes collections and copies as values.
#include "kavel/copypaste/copy_collection.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/script/copy_values.h"
#include "kavel/script/resources.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_names.h"
#include "kavel/script/script_rig.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/core_interface.h"

namespace kavel {
namespace {

// ---- The active collection.

// Scripts count from 1.
int CopyIndex(Value* number) {
    // Calling as_int first means that the test and the subtraction below work on one converted
    // number.
    const int value = number->as_int();
    // Number 1 becomes index 0 and 3 becomes 2, while 0 and all negative numbers become -1.
    // Testing before subtracting also keeps the smallest int from overflowing.
    return value < 1 ? -1 : value - 1;
}

// copyPosture rig #posture true true true
Value* copyPosture(Value** args, int count) {
    // The function bears the name that scripts call it by, so __func__ names the primitive in the
    // error about the count. Renaming the function alone would make that message wrong.
    ExpectCount(__func__, 5, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    const int kind = CopyTypeOf(args[1]);
    // A name that is none of the three kinds gives -1, and the script gets undefined before any
    // copying starts.
    if (kind < 0) return &undefined;
    // Braces convert the three values from left to right, and before the call. As plain function
    // arguments their order would be unspecified.
    const bool flags[] = {args[2]->as_bool(), args[3]->as_bool(), args[4]->as_bool()};
    const char* name = rig->CopyPosture(kind, flags[0], flags[1], flags[2]);
    // A null name means that nothing was copied. RaiseError has to leave the function here,
    // because the next line builds a string from the name.
    if (!name) RaiseError(text::NothingCopied);
    return new String(name);
}

// pastePosture rig #posture opposite "name"
Value* pastePosture(Value** args, int count) {
    ExpectCount(__func__, 4, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    const int kind = CopyTypeOf(args[1]);
    if (kind < 0) return &undefined;
    // The lock is tested after the kind, so an unknown kind gives undefined even on a locked rig.
    // It must come before PastePosture, which changes the rig.
    rig.RefuseWhenLocked();
    const bool opposite = args[2]->as_bool();
    const char* name = args[3]->as_text();
    // Success answers ok, and a paste that did nothing answers false with a warning, so a script
    // can go on and test the result. copyPosture raises an error instead.
    if (rig->PastePosture(kind, opposite, name)) return &ok;
    Warn(text::NothingPasted, args[3]);
    return &false_value;
}

Value* numCopies(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    const int kind = CopyTypeOf(args[1]);
    if (kind < 0) return &undefined;
    // The count is also the highest number that fits getCopyName, since scripts count from 1: with
    // 3 copies the numbers run from 1 to 3.
    return new Integer(rig->NumCopies(kind));
}

Value* getCopyName(Value** args, int count) {
    ExpectCount(__func__, 3, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    const int kind = CopyTypeOf(args[1]);
    if (kind < 0) return &undefined;
    // No range is tested here. A number below 1 is passed on as -1, and it is the null answer that
    // becomes the error.
    const char* name = rig->GetCopyName(kind, CopyIndex(args[2]));
    if (!name) RaiseError(text::NoSuchCopy);
    return new String(name);
}

Value* setCopyName(Value** args, int count) {
    ExpectCount(__func__, 4, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    const int kind = CopyTypeOf(args[1]);
    if (kind < 0) return &undefined;
    const int index = CopyIndex(args[2]);
    // GetCopyName serves as a test of the index here, and its text is dropped. A bad number brings
    // a warning, not the error that getCopyName raises.
    if (!rig->GetCopyName(kind, index)) Warn(text::IndexOutOfRange, args[2]);
    rig->SetCopyName(kind, index, args[3]->as_text());
    return &ok;
}

Value* deleteCopy(Value** args, int count) {
    ExpectCount(__func__, 3, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    const int kind = CopyTypeOf(args[1]);
    if (kind < 0) return &undefined;
    // The copy is found by its name, not by its number as in getCopyName. A result of 0 or less
    // brings a warning, and the script still gets ok.
    if (rig->DeleteCopy(kind, args[2]->as_text()) <= 0) Warn(text::NotNamed, args[2]);
    return &ok;
}

Value* deleteAllCopies(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    const int kind = CopyTypeOf(args[1]);
    if (kind < 0) return &undefined;
    rig->DeleteAllCopies(kind, 1);
    return &ok;
}

// ---- Collections and copies as values.

// Of each argument the class that it must have.
void ExpectClasses(const char* usage, Value** args, std::initializer_list<ValueMetaClass*> classes) {
    // Walks the list and the arguments side by side: with args + 1 and three classes it tests
    // args[1], args[2] and args[3]. It doesn't know how many arguments there are, so ExpectCount
    // must have run before.
    for (ValueMetaClass* c : classes) {
        // The tag must be exactly the listed class, and nothing is converted: a number in the
        // place of a Boolean raises the error. The static_casts in the callers rely on this test.
        if ((*args)->class_tag != c) throw TypeError(usage, *args, c);
        ++args;
    }
}

// The place in the list is the result: #snapView gives 0, #snapAuto 1 and #snapNone 2. That number
// goes straight to the copying methods, so the order must not change. A negative result means none
// of them.
int SnapshotOf(Value* name) {
    // The table holds the addresses of the name pointers. Those are constants, whereas the
    // pointers themselves can be filled in while the program runs.
    constexpr Name* const* SNAPSHOTS[] = {&names::snapview, &names::snapauto, &names::snapnone};
    return ChoiceArgument(name, SNAPSHOTS);
}

// Works like SnapshotOf: #pstDefault gives 0, #pstCopied 1 and #pstInterp 2, and callers take a
// negative number as an unknown name.
int PasteModeOf(Value* name) {
    constexpr Name* const* MODES[] = {&names::pstdefault, &names::pstcopied, &names::pstinterp};
    return ChoiceArgument(name, MODES);
}

// Last step of the three functions that copy into a given collection. It turns the result of the
// copying into the script's answer: a value for the new copy, or false with a warning when there
// is none.
Value* ShowCopy(const ScriptRig& rig, IKavelCopy* copy) {
    if (!copy) {
        Warn(text::NothingToCopy);
        return &false_value;
    }
    // The new copy has to appear in the lists of the panel, which don't learn of it from here in
    // any other way.
    rig->RefreshRollouts();
    // The cast is unchecked and holds as long as each IKavelCopy that the master hands out is a
    // CopyInfo. The value gets the rig's controller, so it is tied to this rig.
    return TSKavelCopy::intern(rig.controller, static_cast<CopyInfo&>(*copy));
}

// Shared body of copyKavPosture and copyKavTrack, which differ in their texts and in the method
// that the pointer names. Both methods must therefore keep the same signature.
Value* CopyNodes(const char* primitive, const char* usage, Value** args, int count,
                 IKavelCopy* (IKavMaster8::*copy)(ICopyCollection*, const INodeTab*, int)) {
    ExpectCount(primitive, 4, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    ExpectClasses(usage, args + 1, {&TSCopyCollectionClass, &Array_class, &Name_class});
    // The class test above makes this cast valid. The table is a local, so the copying method gets
    // a pointer that holds for the length of the call.
    const INodeTab nodes = NodesOfArray(static_cast<Array&>(*args[2]));
    const int snapshot = SnapshotOf(args[3]);
    // The argument is known to be a name by now, so this catches names other than the three, such
    // as #snapAll.
    if (snapshot < 0) return &undefined;
    // Collection() looks the collection up again and raises an error when it has been deleted, so
    // a value kept in a script variable can't lead to a stale object.
    CopyCollection& collection = static_cast<TSCopyCollection&>(*args[1]).Collection();
    // The outer parentheses are needed, since a call binds more tightly than .* does. The star
    // before rig is applied first and gives the interface.
    return ShowCopy(rig, (*rig.*copy)(&collection, &nodes, snapshot));
}

// copyKavPosture rig collection #(nodes) #snapAuto
Value* copyKavPosture(Value** args, int count) {
    return CopyNodes(__func__,
                     "kavel.copyKavPosture <kavel_ctrl> <ICC::MXCopyCollection> <nodes::array(node)> "
                     "<snapshottype::(#snapView |#snapAuto |#snapNone)",
                     args, count, &IKavMaster8::CopyKavPosture);
}

// The arguments and their checks are those of copyKavPosture; the method pointer makes the
// difference.
Value* copyKavTrack(Value** args, int count) {
    return CopyNodes(__func__,
                     "kavel.copyKavTrack <kavel_ctrl> <ICC::MXCopyCollection> <nodes::array(node)> "
                     "<snapshottype::(#snapView |#snapAuto |#snapNone)>",
                     args, count, &IKavMaster8::CopyKavTrack);
}

// A pose takes no list of nodes, so this can't go through CopyNodes. The snapshot name moves up to
// args[2], but the order of the checks is the same.
Value* copyKavPose(Value** args, int count) {
    ExpectCount(__func__, 3, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    ExpectClasses(
        "kavel.copyKavPose <kavel_ctrl> <ICC::MXCopyCollection> "
        "<snapshottype::(#snapView |#snapAuto |#snapNone)>",
        args + 1, {&TSCopyCollectionClass, &Name_class});
    const int snapshot = SnapshotOf(args[2]);
    if (snapshot < 0) return &undefined;
    CopyCollection& collection = static_cast<TSCopyCollection&>(*args[1]).Collection();
    return ShowCopy(rig, rig->CopyKavPose(&collection, snapshot));
}

// Common start of the pastes that take a copy as a value. The count is tested before args[0] is
// read, and a locked rig is refused before the other arguments are looked at.
ScriptRig RigToPasteOnto(const char* primitive, int expected, Value** args, int count) {
    ExpectCount(primitive, expected, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.RefuseWhenLocked();
    return rig;
}

// Gets the outcome of a paste that has already run. The copy is passed along so that the warning
// can name it.
Value* ShowPaste(bool isPasted, Value* copy) {
    if (!isPasted) {
        Warn(text::CopyDoesNotFit, copy);
        return &false_value;
    }
    // A successful paste is redrawn at the current time. Success answers true here, while
    // pastePosture answers ok.
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
    return &true_value;
}

// Shared body of pasteKavPosture and pasteKavPose. Of the 8 arguments args[0] is the rig, args[1]
// the copy, args[2] opposite, args[3] the name for the keys, and args[4] to args[7] are
// horizontal, vertical, turn and byVelocity.
Value* PasteShape(const char* primitive, const char* usage, Value** args, int count,
                  bool (IKavMaster8::*paste)(IKavelCopy*, bool, int, bool, bool, bool, bool)) {
    const ScriptRig rig = RigToPasteOnto(primitive, 8, args, count);
    ValueMetaClass* const flag = &Boolean_class;
    // Seven classes for args[1] to args[7]. The list must follow the order of the arguments,
    // because the casts and conversions below go by position.
    ExpectClasses(usage, args + 1, {&TSKavelCopyClass, flag, &Name_class, flag, flag, flag, flag});
    const int mode = PasteModeOf(args[3]);
    if (mode < 0) return &undefined;
    CopyInfo& copy = static_cast<TSKavelCopy&>(*args[1]).Copy();
    // The booleans look alike to the compiler, so swapping two of them would go unnoticed and
    // paste other tracks.
    return ShowPaste((*rig.*paste)(&copy, args[2]->as_bool(), mode, args[4]->as_bool(), args[5]->as_bool(),
                                   args[6]->as_bool(), args[7]->as_bool()),
                     args[1]);
}

// pasteKavPosture rig copy opposite #pstDefault horizontal vertical turn byVelocity
Value* pasteKavPosture(Value** args, int count) {
    return PasteShape(
        __func__,
        "kavel.pasteKavPosture <kavel_ctrl> <ICP::MXKavelCopy> <bool:opposite> "
        "<keypastetype::(#pstdefault |#pstcopied |#pstinterp)> <bool:hor> <bool:ver> <bool:trn> "
        "<bool:byvel>",
        args, count, &IKavMaster8::PasteKavPosture);
}

// Same path as pasteKavPosture, including the refusal on a locked rig; the method that is called
// differs.
Value* pasteKavPose(Value** args, int count) {
    return PasteShape(
        __func__,
        "kavel.pasteKavPose <kavel_ctrl> <ICP::MXKavelCopy> <bool:opposite> "
        "<keypastetype::(#pstdefault |#pstcopied |#pstinterp)> <bool:hor> <bool:ver> <bool:trn> "
        "<bool:byvel>",
        args, count, &IKavMaster8::PasteKavPose);
}

// pasteKavTrack rig copy opposite horizontal vertical turn
Value* pasteKavTrack(Value** args, int count) {
    const ScriptRig rig = RigToPasteOnto(__func__, 6, args, count);
    // The modes are flags, and either one is enough to refuse. Pasting a posture or a pose has no
    // such test here.
    rig.RefuseInModes(ModeFigure | ModeMixer);
    ValueMetaClass* const flag = &Boolean_class;
    // A track takes no name for its keys, so the booleans start right after the copy and there are
    // five classes for args[1] to args[5].
    ExpectClasses(
        "kavel.pasteKavTrack <kavel_ctrl> <ICP::MXKavelCopy> <bool:opposite> <bool:hor> <bool:ver> "
        "<bool:trn>",
        args + 1, {&TSKavelCopyClass, flag, flag, flag, flag});
    CopyInfo& copy = static_cast<TSKavelCopy&>(*args[1]).Copy();
    return ShowPaste(rig->PasteKavTrack(&copy, args[2]->as_bool(), args[3]->as_bool(), args[4]->as_bool(),
                                        args[5]->as_bool()),
                     args[1]);
}

Value* pastePostureToXtras(Value** args, int count) {
    const ScriptRig rig = RigToPasteOnto(__func__, 4, args, count);
    // The list has one class, so the copy alone is tested here. The node array and the name are
    // tested below and give undefined when they don't fit, not a type error.
    ExpectClasses(
        "kavel.pastePostureToXtras <kavel_ctrl> <ICP::MXKavelCopy> <nodes::array(node)> "
        "<keypastetype::(#pstdefault |#pstcopied |#pstinterp)>",
        args + 1, {&TSKavelCopyClass});
    const int mode = PasteModeOf(args[3]);
    // The array's class has to be known before the cast on the next line.
    if (mode < 0 || !IsOfClass(args[2], Array_class)) return &undefined;
    const INodeTab nodes = NodesOfArray(static_cast<Array&>(*args[2]));
    CopyInfo& copy = static_cast<TSKavelCopy&>(*args[1]).Copy();
    return ShowPaste(rig->PastePostureToXtras(&copy, &nodes, mode), args[1]);
}

Value* pasteTrackToXtras(Value** args, int count) {
    const ScriptRig rig = RigToPasteOnto(__func__, 3, args, count);
    rig.RefuseInModes(ModeFigure | ModeMixer);
    ExpectClasses("", args + 1, {&TSKavelCopyClass});
    // As in pastePostureToXtras, something other than an array gives undefined, and the test
    // protects the cast below.
    if (!IsOfClass(args[2], Array_class)) return &undefined;
    const INodeTab nodes = NodesOfArray(static_cast<Array&>(*args[2]));
    CopyInfo& copy = static_cast<TSKavelCopy&>(*args[1]).Copy();
    return ShowPaste(rig->PasteTrackToXtras(&copy, &nodes), args[1]);
}

// Each entry ties a script name to its function, with its flags, its arguments and its help text.
// The two that ask without changing anything, numCopies and getCopyName, carry READS_ONLY. A
// changed argument list has to be changed here too, and in the function's ExpectCount.
RigPrimitive primitives[] = {
    {"copyPosture", "kavel", copyPosture, 0, "rig kind true true true",
     "Copies the selected parts into the current collection, `#posture`, `#pose` (all parts) or `#track`, "
     "and gives the copy's name. A whole arm is copied with all its links selected. The three booleans "
     "have no effect."},
    {"pastePosture", "kavel", pastePosture, 0, "rig kind opposite \"name\"",
     "Pastes a copy of the current collection, with `opposite` mirrored, as the buttons of the copy page "
     "are set. `pasteKavPosture` is told all that."},
    {"numCopies", "kavel", numCopies, Primitive::READS_ONLY, "rig kind",
     "How many copies of that kind the current collection has."},
    {"getCopyName", "kavel", getCopyName, Primitive::READS_ONLY, "rig kind number",
     "The name of one, from 1."},
    {"setCopyName", "kavel", setCopyName, 0, "rig kind number \"name\"", "Gives it another name."},
    {"deleteCopy", "kavel", deleteCopy, 0, "rig kind \"name\"", "Deletes one."},
    {"deleteAllCopies", "kavel", deleteAllCopies, 0, "rig kind", "Deletes all of that kind."},
    {"copyKavPosture", "kavel", copyKavPosture, 0, "rig collection #[nodes] snapshot",
     "Copies the posture of those links and gives the copy: a whole arm takes all four. Its picture is taken "
     "from the view with `#snapView`, drawn with `#snapAuto`, or left out with `#snapNone`."},
    {"copyKavPose", "kavel", copyKavPose, 0, "rig collection snapshot", "Copies the whole body's posture."},
    {"copyKavTrack", "kavel", copyKavTrack, 0, "rig collection #[nodes] snapshot",
     "Copies all keys of those parts."},
    {"pasteKavPosture", "kavel", pasteKavPosture, 0,
     "rig copy opposite keys horizontal vertical turn byVelocity",
     "Pastes a posture, with `opposite` onto the other side. The keys' tension and bias are plain with "
     "`#pstDefault`, as copied with `#pstCopied`, or between their neighbours with `#pstInterp`. Three "
     "booleans say which tracks of the body are pasted; `byVelocity` carries its motion on."},
    {"pasteKavPose", "kavel", pasteKavPose, 0, "rig copy opposite keys horizontal vertical turn byVelocity",
     "Pastes a whole pose. The arguments are those of `pasteKavPosture`."},
    {"pasteKavTrack", "kavel", pasteKavTrack, 0, "rig copy opposite horizontal vertical turn",
     "Gives the parts the track's keys, at their own times, in place of those that they have. An arm brings "
     "its fingers along; fingers alone leave the arm as it moves."},
    {"pastePostureToXtras", "kavel", pastePostureToXtras, 0, "rig copy #[nodes] keys",
     "Pastes a posture of one extra chain onto others. `keys` is one of the names that `pasteKavPosture` "
     "knows."},
    {"pasteTrackToXtras", "kavel", pasteTrackToXtras, 0, "rig copy #[nodes]", "Pastes their tracks."},
};

// The chapter takes its text from the table. Objects of one file are initialised in the order in
// which they stand, so the table must stay above it.
const ReferenceChapter help("Copies", primitives);

}  // namespace
}  // namespace kavel
