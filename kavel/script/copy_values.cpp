/*
 * Gives scripts values that stand for a collection of copies or a single copy. Interning stores
 * the controller and an id; property access and the operations then find the object anew through
 * Collection() or Copy(), which raise an error when the rig or the object is gone. Printing looks
 * the id up without raising, so a deleted value can still be shown. Renaming, and deleting that
 * succeeds, end with a refresh of the motion panel. Properties that aren't handled here go on to
 * the Value base class.
 */
#include "kavel/script/copy_values.h"

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/plugin/master/master.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_names.h"
#include "kavel/script/value_properties.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/controllers/control.h"
#include "platform/host/script/parser.h"

namespace kavel {

// These two tags are what the primitives compare to tell the values apart before they cast them,
// so each value class must be constructed with its own.
ValueMetaClass TSCopyCollectionClass("CopyCollection");
ValueMetaClass TSKavelCopyClass("KavelCopy");

namespace {

// The order is the numbering: posture 0, pose 1, track 2. It is read both ways, from name to
// number in CopyTypeOf and back for the copytype property. A further type needs its name here, as
// an entry left out would be null.
Name* const* const TYPE_NAMES[CopyTypeCount] = {&names::posture, &names::pose, &names::track};

// Refreshes the rig that the panel shows, which need not be the one that the value belongs to.
// Without a shown rig there is nothing to do.
void RefreshOpenPanel() {
    if (IKavMaster12* shown = GetMotionPanel().panelMaster) shown->RefreshRollouts();
}

// Turns the null of a failed lookup into a script error that names the class of the value, so
// callers get a reference and need no test of their own.
template <class Item>
Item& Existing(Item* item, TAVOWrapper& value) {
    if (!item) throw RuntimeError(get_deleted_obj_err_message(), value.error_class_name());
    return *item;
}

// A null name stands for a deleted object. Otherwise a collection named Walk prints as
// "CopyCollection: #Walk".
void Print(CharStream* stream, const char* className, const std::string* name) {
    if (name)
        stream->format("%s: #%s", className, name->c_str());
    else
        PrintDeleted(stream, className);
}

// A name that is too long changes nothing, and is no error.
template <class Item>
Value* SetName(Item& item, Value* name) {
    item.SetName(name->as_text());
    RefreshOpenPanel();
    // The answer is the value that was assigned, even when the item has kept its old name.
    return name;
}

}  // namespace

int CopyTypeOf(Value* name) {
    return ChoiceArgument(name, TYPE_NAMES);
}

// ---- Collections.

static std::vector<ShownProperty> CollectionProperties() {
    return {{n_name, "string", "Its name."}};
}
// A function is handed over, not the finished list, so the chapter can put off reading n_name
// until the text is wanted.
static const ReferenceChapter collectionHelp("A collection of copies",
                                             [] { return Describe(CollectionProperties()); });

Value* TSCopyCollection::intern(Control* controller, const CopyCollection& collection) {
    return Intern<TSCopyCollection>(TSCopyCollectionClass, controller, collection.id);
}

TSCopyCollection::TSCopyCollection(Control* controller, int id)
    : TSKavelRootClass(TSCopyCollectionClass, controller), id(id) {}

// The rig is checked before the id is looked up. Callers fetch the reference anew in each call and
// don't store it, since the collection may be deleted between two calls.
CopyCollection& TSCopyCollection::Collection() {
    CheckRig();
    return Existing(FindCollectionById(id), *this);
}

void TSCopyCollection::sprin1(CharStream* stream) {
    // Collection() would raise an error here, so the lookup is done by hand and a missing
    // collection is left to Print.
    const CopyCollection* collection = is_deleted() ? nullptr : FindCollectionById(id);
    Print(stream, error_class_name(), collection ? &collection->name : nullptr);
}

std::vector<ShownProperty> TSCopyCollection::ListProperties() {
    // Called for its check alone: a deleted collection raises an error and doesn't list properties
    // that it no longer has.
    Collection();
    return CollectionProperties();
}

Value* TSCopyCollection::get_property(Value** args, int count) {
    CopyCollection& collection = Collection();
    return args[0] == n_name ? new String(collection.GetName()) : Value::get_property(args, count);
}

Value* TSCopyCollection::set_property(Value** args, int count) {
    CopyCollection& collection = Collection();
    // When setting, args[0] is the new value and args[1] the property's name; when getting, the
    // name is args[0].
    return args[1] == n_name ? SetName(collection, args[0]) : Value::set_property(args, count);
}

Value* TSCopyCollection::numCopies(Value** args, int count) {
    ExpectArguments(__func__, 1, count);
    const int type = CopyTypeOf(args[0]);
    // Fetched before the kind is judged, so a deleted collection raises an error even when the
    // kind is unknown too.
    CopyCollection& collection = Collection();
    if (type < 0) return &undefined;
    return new Integer(collection.NumCopies(type));
}

Value* TSCopyCollection::getCopy(Value** args, int count) {
    ExpectArguments(__func__, 2, count);
    CopyCollection& collection = Collection();
    const int type = CopyTypeOf(args[0]);
    if (type < 0) return &undefined;
    const CopyInfo* copy = collection.GetCopy(
        type, IndexArgument("getCopy <copycollection:ICopyCollection> <copytype: #posture | #pose | #track> "
                            "<index:integer>",
                            args[1]));
    // The copy's value gets the same controller as this collection's value. When there is no copy
    // of that number, NumberAnswer makes the answer from the argument.
    return copy ? TSKavelCopy::intern(static_cast<Control*>(target()), *copy) : NumberAnswer(false, args[1]);
}

Value* TSCopyCollection::deleteCopy(Value** args, int count) {
    ExpectArguments(__func__, 2, count);
    CopyCollection& collection = Collection();
    const int type = CopyTypeOf(args[0]);
    if (type < 0) return &undefined;
    const int index = IndexArgument(
        "deleteCopy <copycollection:ICopyCollection> <copytype: #posture | #pose | #track> <index:integer>",
        args[1]);
    // When nothing was deleted the panel still shows the right list, so it is left alone.
    if (!collection.DeleteCopy(type, index)) return NumberAnswer(false, args[1]);
    RefreshOpenPanel();
    return &ok;
}

Value* TSCopyCollection::deleteAllCopies(Value** args, int count) {
    ExpectArguments(__func__, 1, count);
    CopyCollection& collection = Collection();
    const int type = CopyTypeOf(args[0]);
    if (type < 0) return &undefined;
    collection.DeleteAllCopies(type);
    RefreshOpenPanel();
    return &ok;
}

// ---- Copies.

static std::vector<ShownProperty> CopyProperties() {
    return {{n_name, "string", "Its name."},
            {names::copytype, "name", "`#posture`, `#pose` or `#track`.", true}};
}
static const ReferenceChapter copyHelp("A copy", [] { return Describe(CopyProperties()); });

Value* TSKavelCopy::intern(Control* controller, const CopyInfo& copy) {
    return Intern<TSKavelCopy>(TSKavelCopyClass, controller, copy.id);
}

TSKavelCopy::TSKavelCopy(Control* controller, int id)
    : TSKavelRootClass(TSKavelCopyClass, controller), id(id) {}

CopyInfo& TSKavelCopy::Copy() {
    CheckRig();
    return Existing(FindCopyById(id), *this);
}

void TSKavelCopy::sprin1(CharStream* stream) {
    const CopyInfo* copy = is_deleted() ? nullptr : FindCopyById(id);
    Print(stream, error_class_name(), copy ? &copy->name : nullptr);
}

std::vector<ShownProperty> TSKavelCopy::ListProperties() {
    Copy();
    return CopyProperties();
}

Value* TSKavelCopy::get_property(Value** args, int count) {
    CopyInfo& copy = Copy();
    if (args[0] == n_name) return new String(copy.GetName());
    // The copy's type is used as an index without a test, so it must lie within TYPE_NAMES. The
    // star fetches the name from the address in the table.
    if (args[0] == names::copytype) return *TYPE_NAMES[copy.copyType];
    return Value::get_property(args, count);
}

Value* TSKavelCopy::set_property(Value** args, int count) {
    CopyInfo& copy = Copy();
    // copytype has no branch here, so an attempt to set it goes to the base class like an unknown
    // property.
    return args[1] == n_name ? SetName(copy, args[0]) : Value::set_property(args, count);
}

}  // namespace kavel
