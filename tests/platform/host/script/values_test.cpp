// The C++ side: what a plug-in registers, converts, calls and keeps.
#include "platform/host/script/value.h"

#include <gtest/gtest.h>

#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/core/published.h"
#include "platform/host/script/script_thread.h"
#include "platform/host/script/wrapper.h"
#include "tests/platform/host/script/script_test.h"

namespace {

// Returns the message without its line. If nothing is thrown the result is empty, so a conversion
// that wrongly succeeds fails the comparison.
template <class Call>
std::string error_of(Call call) {
    try {
        call();
    } catch (const ScriptError& error) {
        return error.text();
    }
    return "";
}

// Numbers become times as frames of 160 ticks, and 400 ticks read back as 2.5, or 2 once cut to an
// integer. Values that do not fit are refused, not wrapped: 3e9 is above 2147483647, and
// 1073741824 frames would overflow once multiplied by 160. The value undefined passes as a null
// node or controller, but not as a Boolean.
TEST(Values, Conversions) {
    EXPECT_EQ(Float(-2.9f).as_int(), -2);
    EXPECT_EQ(Integer(7).as_time(), 7 * 160);
    EXPECT_EQ(static_cast<Value*>(TSTime::intern(400))->as_float(), 2.5f);
    EXPECT_EQ(static_cast<Value*>(TSTime::intern(400))->as_int(), 2);
    EXPECT_TRUE(Integer(-1).as_bool());
    EXPECT_EQ(undefined.as_node(), nullptr);
    EXPECT_EQ(undefined.as_controller(), nullptr);
    EXPECT_STREQ(Name::intern("LegKey")->as_text(), "LegKey");

    EXPECT_EQ(error_of([] { Float(3e9f).as_int(); }), "cannot convert 3e+09 to Integer");
    EXPECT_EQ(error_of([] { Integer(1 << 30).as_time(); }), "cannot convert 1073741824 to Time");
    EXPECT_EQ(error_of([] { Integer(1).as_controller(); }), "cannot convert 1 to Controller");
    EXPECT_EQ(error_of([] { true_value.as_int(); }), "cannot convert true to Integer");
    EXPECT_EQ(error_of([] { undefined.as_bool(); }), "cannot convert undefined to Boolean");
    EXPECT_EQ(error_of([] { Float(1).as_text(); }), "cannot convert 1.0 to String");
}

TEST(Values, NamesAreOnePerText) {
    // The first spelling is the one kept, so this text has to be one that nothing else has
    // interned before.
    Name* name = Name::intern("Some Odd Text");
    EXPECT_EQ(Name::intern("some odd TEXT"), name);
    EXPECT_STREQ(name->text(), "Some Odd Text");
    // Names can be compared by pointer, and the constants of the C++ side are the same objects.
    EXPECT_EQ(Name::intern("NoRedraw"), n_noRedraw);
}

TEST(Values, KeywordArguments) {
    Integer one(1), two(2);
    // Positional values come first, then the marker, then pairs of name and value. With a count of
    // 2 the marker lies outside the range, so the last check below gets its default.
    Value* args[] = {&one, &two, &keyarg_marker, n_quiet, &true_value, n_to, &two};
    EXPECT_EQ(positional_count(args, 7), 2);
    EXPECT_EQ(_get_key_arg(args, 7, n_quiet), &true_value);
    EXPECT_EQ(_get_key_arg(args, 7, n_to), &two);
    EXPECT_EQ(_get_key_arg(args, 7, n_run), &unsupplied);
    EXPECT_EQ(_get_key_arg_or_default(args, 2, n_quiet, &one), &one);
}

// A value class of a plug-in, with a property behind an accessor and a generic function of its own.
ValueMetaClass Counter_class("Counter");
// Raised by the constructor and lowered by the destructor, so the collector test can tell how many
// counters really exist.
int countersAlive = 0;

class Counter : public Value {
  public:
    Counter() {
        // The tag ties the object to its class; classOf and error texts such as <Counter> depend
        // on it.
        class_tag = &Counter_class;
        ++countersAlive;
    }
    ~Counter() override { --countersAlive; }
    // The script property time is served by this pair. Each read makes a new value that nobody
    // here deletes; it is left to the collector.
    Value* read_time() override { return new Integer(time); }
    // The value is handed back because an assignment is itself an expression with a result.
    Value* write_time(Value* value) override {
        time = value->as_int();
        return value;
    }
    int time = 3;
};

// The function gets the raw argument count and has to refuse a wrong one itself; the error text
// adds the usage, testKit.make().
Value* make_counter(Value** args, int count) {
    if (count != 0) throw ArgCountError("make", 0, count);
    return new Counter;
}

// Constructing the object is what registers the function, so make is part of testKit before the
// first test runs.
Primitive make_function("make", "testKit", make_counter, 0, "", "A new counter.");

int volume = 5;
Value* get_volume() {
    return new Integer(volume);
}
Value* set_volume(Value* value) {
    volume = value->as_int();
    return value;
}

TEST(Registration, StructsHoldPrimitivesAndGlobals) {
    // Must come before the definition below, as it shows that the struct does not know the
    // variable yet.
    EXPECT_EQ(result_of("testKit.volume"), "1: no property #volume in <Struct testKit>");
    define_struct_global("volume", "testKit", get_volume, set_volume, "How loud it is.");
    // The getter gives 5 and the setter receives 6, which the next line finds in the C++ variable.
    // The spelling differs on purpose, since case does not matter.
    EXPECT_EQ(result_of("TESTKIT.Volume = testKit.volume + 1"), "6");
    EXPECT_EQ(volume, 6);
    EXPECT_EQ(result_of("c = testKit.make()\nc.time = 8\nc.time"), "8");
    EXPECT_EQ(result_of("testKit.make 1"), "1: make expects 0 arguments, not 1: testKit.make()");
    EXPECT_EQ(result_of("testKit.make().tension"), "1: no property #tension in <Counter>");
    EXPECT_EQ(result_of("testKit.make().colour = 1"), "1: no property #colour in <Counter>");
    EXPECT_EQ(result_of("classOf (testKit.make())"), "Counter");
    EXPECT_EQ(result_of("isKindOf (testKit.make()) (classOf (testKit.make()))"), "true");
    EXPECT_EQ(result_of("numsubs (testKit.make())"), "1: no numsubs for <Counter>");
    EXPECT_EQ(result_of("numsubs()"), "1: numsubs expects 1 argument, not 0: numsubs value");
    EXPECT_EQ(result_of("print (numsubs())"), "1: numsubs expects 1 argument, not 0: numsubs value");
    EXPECT_EQ(result_of("shown = stringStream \"\"; showProperties testKit to:shown; shown.text"),
              "  .make() : A new counter.\n  .volume : How loud it is.\n");
    EXPECT_EQ(result_of("testKit = 5"), "1: cannot be assigned: testKit");
    {
        // Without a struct name the function becomes a global word. It is withdrawn when the
        // object is destroyed, so the word is unknown after the block.
        Primitive brief("briefly", nullptr, make_counter, 0, "", "");
        EXPECT_EQ(result_of("className (briefly())"), "#Counter");
    }
    EXPECT_EQ(result_of("briefly()"), "1: unknown word: briefly");
}

TEST(Registration, FunctionsOfScriptsAreCalledFromCode) {
    run_script("function addTo &list value { append list value; list = #[]; list.count }");
    ScriptGlobal* global = find_global(Name::intern("addTo"));
    ASSERT_TRUE(global && is_function(global->value()));
    // The frame keeps its values reachable, so a collection during the call cannot free the
    // arguments.
    ValueFrame frame(2);
    frame[0] = new Array(0);
    frame[1] = new Integer(5);
    // Called from code, the & parameter has no place to write to. The append changes the shared
    // array, which prints #[5] afterwards, but the new empty list replaces just the parameter: its
    // count is 0 and frame[0] stays as it was.
    Value* result = static_cast<Function*>(global->value())->apply(frame.values(), 2, nullptr);
    EXPECT_EQ(result->as_int(), 0);
    EXPECT_EQ(printed(frame[0]), "#[5]");
    EXPECT_EQ(find_global(Name::intern("never defined")), nullptr);
}

class Shelf : public FPStaticInterface {
  public:
    Shelf()
        : FPStaticInterface(
              Interface_ID(77, 1), "TestShelf",
              {{1, "Later", ParamType::TimeTable, {{"times", ParamType::TimeTable}, {"by", ParamType::Time}}},
               {2, "IsNothing", ParamType::OnOff, {{"node", ParamType::Node}}},
               {3, "Undone", ParamType::Nothing, {}}}) {}
    // Arguments arrive converted to the declared types, with times in ticks. For #[1, 2f] and 10
    // these are 160 and 320 plus 1600, so the result is 1760 and 1920, printed as 11f and 12f.
    int Dispatch(int function, int, Value& result, Values& parameters) override {
        if (function == 1) {
            for (int time : parameters[0].times) {
                // The loop variable is a copy, so the parameter table itself is not changed.
                time += parameters[1].number;
                result.times.Append(1, &time);
            }
        }
        if (function == 2) result.number = parameters[0].node == nullptr;
        // This code turns into the script error "no Undone for" when function 3 is called.
        return function == 3 ? NO_SUCH_FUNCTION : HANDLED;
    }
};

TEST(Registration, PublishedInterfacesAreGlobals) {
    EXPECT_EQ(result_of("TestShelf"), "1: unknown word: TestShelf");
    {
        Shelf shelf;
        EXPECT_EQ(result_of("testShelf.later #[1, 2f] 10"), "#[11f, 12f]");
        EXPECT_EQ(result_of("TestShelf.IsNothing undefined"), "true");
        EXPECT_EQ(result_of("TestShelf.IsNothing 5"), "1: cannot convert 5 to Node");
        EXPECT_EQ(result_of("TestShelf.IsNothing()"),
                  "1: IsNothing expects 1 argument, not 0: TestShelf.IsNothing node");
        EXPECT_EQ(result_of("TestShelf.Undone()"), "1: no Undone for <Function Undone>");
        EXPECT_EQ(result_of("TestShelf = 5"), "1: cannot be assigned: TestShelf");
        // The assignment takes effect before the second expression fails, so held still refers to
        // the function after the interface is gone.
        EXPECT_EQ(result_of("held = TestShelf.Undone; TestShelf.Nothing"),
                  "1: no property #Nothing in <Interface TestShelf>");
    }
    // Calling the kept function after its interface was destroyed has to end in an error without
    // reaching the dead object.
    EXPECT_EQ(result_of("held()"), "1: no Undone for <Function Undone>");
    EXPECT_EQ(result_of("TestShelf"), "1: unknown word: TestShelf");
}

TEST(Collector, FreesWhatNobodyReaches) {
    run_script("0");
    Collector::Collect();
    countersAlive = 0;  // globals of other tests may hold some
    // One counter is held by the global array and ten are dropped by the loop. The closing 0 makes
    // the script's last value a number instead of a counter.
    run_script("keep = #[testKit.make()]\nfor i in range 1 10 { testKit.make() }\n0");
    Collector::Collect();
    EXPECT_EQ(countersAlive, 1);
    {
        ValueFrame frame(1);
        frame[0] = new Counter;
        Counter onTheStack;
        Collector::Collect();
        // Three remain: the one in the global array, the one in the frame and the local one. The
        // local was not made with new, so the collector must not delete it.
        EXPECT_EQ(countersAlive, 3);
    }
    // The exception passes through an open frame, which must unregister while the stack unwinds,
    // or the next collection would walk a dead frame.
    EXPECT_EQ(error_of([] {
                  ValueFrame lost(3);
                  throw RuntimeError("x");
              }),
              "x");
    run_script("keep = 0\n0");
    Collector::Collect();
    EXPECT_EQ(countersAlive, 0);
}

// Shared by both accessors: reading records the time passed in, writing records the number
// written.
int lastTime = -1;
Value* read_level(Control*, Name* property, int time, Interval&) {
    lastTime = time;
    return property;
}
void write_level(Control*, Name*, int, Value* value) {
    lastTime = value->as_int();
}

TEST(Wrappers, OneValueForEachControllerUntilItIsDeleted) {
    Control* control = CreateInterpFloat();
    const Class_ID id = control->ClassID();
    // The frame keeps the wrapper alive beyond the deletion of its controller, which the second
    // half of the test needs.
    ValueFrame frame(2);
    frame[0] = TAVOControl::intern(control);
    EXPECT_EQ(TAVOControl::intern(control), frame[0]);
    EXPECT_EQ(frame[0]->as_controller(), control);
    EXPECT_EQ(frame[0]->class_tag, &TAVOControl_class);
    EXPECT_EQ(printed(frame[0]), "<Bezier_Float>");
    EXPECT_EQ(printed(frame[0]->superClassOf(nullptr, 0)), "TAVOWrapper");
    {
        // While this object exists, controllers with this class id have the property Level and
        // report it as their class.
        TAVOClass level("Level Meter", id, control->SuperClassID(), &matrix3_controller,
                        {{"Level", read_level, write_level, ClassProperty::INTEGER}});
        Value* name = Name::intern("level");
        EXPECT_EQ(frame[0]->get_property(&name, 1), name);
        EXPECT_EQ(lastTime, script_time());
        // The value goes first and the property name second; reading takes the name alone.
        Value* newValue[] = {new Integer(12), name};
        EXPECT_EQ(frame[0]->set_property(newValue, 2), newValue[0]);
        EXPECT_EQ(lastTime, 12);
        EXPECT_EQ(frame[0]->classOf(nullptr, 0), &level);
    }

    delete control;
    auto* wrapper = static_cast<TAVOControl*>(frame[0]);
    EXPECT_NE(wrapper->deleted, 0);
    EXPECT_TRUE(wrapper->is_deleted());
    // After the deletion as_controller gives null, whereas control() throws, so callers have to
    // choose which they can handle.
    EXPECT_EQ(frame[0]->as_controller(), nullptr);
    EXPECT_EQ(printed(frame[0]), "<deleted Controller>");
    EXPECT_EQ(error_of([&] { wrapper->control(); }),
              std::string(get_deleted_obj_err_message()) + "Controller");
}

TEST(Wrappers, TheCacheKeepsNothingAlive) {
    Collector::Collect();  // a former value may lie in the same slot
    Control* control = CreateInterpFloat();
    const int slot = wrapper_cache_slot(&TAVOControl_class, {reinterpret_cast<uintptr_t>(control)});
    EXPECT_EQ(wrapper_cache[slot], nullptr);
    // The value is held by a raw pointer and not by a frame, so nothing keeps it from the next
    // collection; it must not be used after that.
    Value* value = TAVOControl::intern(control);
    EXPECT_EQ(wrapper_cache[slot], value);
    EXPECT_EQ(control->Dependents().size(), 1u);
    Collector::Collect();
    EXPECT_EQ(wrapper_cache[slot], nullptr);
    // The wrapper has to leave the controller's dependents when it is freed, or deleting the
    // controller would notify a dead object.
    EXPECT_TRUE(control->Dependents().empty());
    delete control;
}

}  // namespace
