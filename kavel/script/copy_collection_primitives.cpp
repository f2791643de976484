// The scene's collections of copies. They belong to no rig: any of them leads to the same list.
#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/plugin/master/master.h"
#include "kavel/script/copy_values.h"
#include "kavel/script/resources.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_rig.h"

namespace kavel {
namespace {

// A null collection becomes false for the script. Otherwise the value keeps the controller through
// which it was reached. The cast isn't checked, so what the rig hands out must be a
// `CopyCollection`.
Value* Wrap(const ScriptRig& rig, ICopyCollection* collection) {
    return collection ? TSCopyCollection::intern(rig.controller, static_cast<CopyCollection&>(*collection))
                      : &false_value;
}

// The function's own name goes into the argument check through `__func__`, so it has to match the
// name in the table of primitives, here and in the others.
Value* numCopyCollections(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    return new Integer(ScriptRig::OfController(args[0])->NumCopyCollections());
}

Value* getCopyCollection(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    if (args[1]->class_tag != &Integer_class)
        throw TypeError("kavel.getCopyCollection <kavel_ctrl> <index:integer>", args[1], &Integer_class);
    // Scripts count from 1 and the rig from 0: number 1 asks for index 0. Number 0 asks for -1,
    // and a null answer is reported with the script's number.
    ICopyCollection* collection = rig->GetCopyCollection(args[1]->as_int() - 1);
    return collection ? Wrap(rig, collection) : NumberAnswer(false, args[1]);
}

Value* createCopyCollection(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    // A name that isn't a string gives `undefined` and raises no error.
    if (!IsOfClass(args[1], String_class)) return &undefined;
    ICopyCollection* collection = rig->CreateCopyCollection(args[1]->as_text());
    if (collection) rig->RefreshRollouts();
    return Wrap(rig, collection);
}

Value* deleteCopyCollection(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    if (args[1]->class_tag != &Integer_class)
        throw TypeError("kavel.deleteCopyCollection <kavel_ctrl> <index:integer>", args[1], &Integer_class);
    const int number = args[1]->as_int();
    // Raises an error for a wrong number, where `getCopyCollection` gives an answer. With 3
    // collections, 1 to 3 pass and become 0 to 2.
    if (number < 1 || number > rig->NumCopyCollections()) RaiseError(text::IndexOutOfRange, args[1]);
    // A refusal returns before the refresh, as nothing has changed.
    if (!rig->DeleteCopyCollection(number - 1)) return &false_value;
    rig->RefreshRollouts();
    return &ok;
}

Value* deleteAllCopyCollections(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig->DeleteAllCopyCollections();
    rig->RefreshRollouts();
    return &ok;
}

// By its number, or as a value.
Value* setCurrentCopyCollection(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    // Stays -1 if the value's collection can't be found any more, so the lookup below fails and
    // the current collection is kept.
    int index = -1;
    if (IsInteger(args[1])) {
        index = args[1]->as_int() - 1;
    } else if (args[1]->class_tag == &TSCopyCollectionClass) {
        // The value is resolved by id, since its collection may have moved in the list or been
        // deleted since.
        const CopyCollection* collection = FindCollectionById(static_cast<TSCopyCollection&>(*args[1]).id);
        if (collection) index = FindCopyCollectionIndex(*collection);
    } else {
        throw TypeError(
            "kavel.setCurrentCopyCollection <kavel_ctrl> <index:integer or ICC::MXCopyCollection>", args[1],
            &TSCopyCollectionClass);
    }
    ICopyCollection* collection = rig->GetCopyCollection(index);
    // Must come before the change, so that an index without a collection isn't made current.
    if (!collection) return NumberAnswer(false, args[1]);
    SetActiveCopyCollection(static_cast<KavMaster&>(*rig), index);
    return Wrap(rig, collection);
}

// `READS_ONLY` marks the two that just look; those with 0 change the scene's collections or the
// choice among them.
RigPrimitive primitives[] = {
    {"numCopyCollections", "kavel", numCopyCollections, Primitive::READS_ONLY, "rig",
     "How many collections of copies the scene has."},
    {"getCopyCollection", "kavel", getCopyCollection, Primitive::READS_ONLY, "rig number",
     "A collection by its number from 1."},
    {"createCopyCollection", "kavel", createCopyCollection, 0, "rig \"name\"",
     "Makes a collection, which becomes the current one."},
    {"deleteCopyCollection", "kavel", deleteCopyCollection, 0, "rig number", "Deletes one with its copies."},
    {"deleteAllCopyCollections", "kavel", deleteAllCopyCollections, 0, "rig", "Deletes them all."},
    {"setCurrentCopyCollection", "kavel", setCurrentCopyCollection, 0, "rig collection",
     "Chooses the current collection, by its number or as a value."},
};

const ReferenceChapter help("Collections of copies", primitives);

}  // namespace
}  // namespace kavel
