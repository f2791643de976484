/*
 * Runs short scripts and compares the printed value, or the error with its line, with the text
 * expected. Tables of such pairs go through one loop over result_of, while other tests read
 * printed values back in, redirect the print stream, feed in damaged or very deep texts and drive
 * the parser by hand. Variables set at the top level outlive a run, as the later read of s.text
 * shows. A word expected to be unknown, such as nonsense, must therefore not be assigned in any
 * case.
 */
#include <gtest/gtest.h>

#include "platform/host/script/script_thread.h"
#include "tests/platform/host/script/script_test.h"

namespace {

struct Case {
    const char* script;
    const char* result;
};

void expect_results(std::initializer_list<Case> cases) {
    for (const Case& c : cases) EXPECT_EQ(result_of(c.script), c.result) << c.script;
}

// A time prints in frames if it divides evenly by 160 ticks, else in ticks: 4800 / 160 gives 30f,
// 4801 leaves a rest, and 2.5f is 400t. A string alone prints bare, but inside an array it gets
// its quotes and escapes back. An array that holds itself prints #[...] at the inner place, so
// printing ends.
TEST(Language, ValuesPrintAsOneWritesThem) {
    expect_results({
        {"12", "12"},
        {"2.0", "2.0"},
        {"1e-3", "0.001"},
        {"100000.0", "100000.0"},
        {"0.1", "0.1"},
        {"1e20", "1e+20"},
        {"10f", "10f"},
        {"4800t", "30f"},
        {"4801t", "4801t"},
        {"2.5f", "400t"},
        {"\"a \\\"b\\\" \\\\ c\"", "a \"b\" \\ c"},
        {"#posture", "#posture"},
        {"[12.7, 3.2]", "[12.7, 3.2]"},
        {"[1, -2, 0.5]", "[1.0, -2.0, 0.5]"},
        {"#[1, \"a\\n\", #[true, undefined, ok]]", "#[1, \"a\\n\", #[true, undefined, ok]]"},
        {"a = #[1]\nappend a a\na", "#[1, #[...]]"},
        {"interval 1 2f", "(interval 1f 2f)"},
        {"matrix3 [1,0,0] [0,1,0] [0,0,1] [7,8,9]",
         "(matrix3 [1.0, 0.0, 0.0] [0.0, 1.0, 0.0] [0.0, 0.0, 1.0] [7.0, 8.0, 9.0])"},
        {"bitArray #[3, 1, 40]", "(bitArray #[1, 3, 40])"},
        {"print", "<Primitive print>"},
    });
}

// What is printed can be read again and gives the same.
TEST(Language, PrintedValuesReadBack) {
    for (const char* text :
         {"1.17549435e-38", "3.4028235e38", "0.33333334", "16777216.0", "-7.0", "(quat 0.0 0.5 -0.5 1.0)",
          "(interval 3f 801t)", "(bitArray #[2, 33])", "[0.1, 0.2, 0.3]", "-12f"}) {
        const std::string once = result_of(text);
        // The first printing may change the spelling, as 1e20 becomes 1e+20, so the second is
        // compared with the first and not with the text.
        EXPECT_EQ(result_of(once), once);
    }
}

// A string on the left takes what follows as text, while 5 + "a" tries to make a number of "a". A
// number added to a time counts as frames. Integer division cuts towards zero. The lowest integer
// divided by -1 would be 2147483648, one more than 32 bits hold, so division needs the range check
// too.
TEST(Language, Arithmetic) {
    expect_results({
        {"7 / 2", "3"},
        {"-7 / 2", "-3"},
        {"7 / 2.0", "3.5"},
        {"1 + 2 * 3 - 4", "3"},
        {"(1 + 2) * 3", "9"},
        {"2 - 3 - 4", "-5"},
        {"10f + 5", "15f"},
        {"10f - 5f", "5f"},
        {"10f * 2", "20.0"},
        {"\"n = \" + 5 + [1, 2]", "n = 5[1.0, 2.0]"},
        {"2147483647 + 1", "1: the result is out of range"},
        {"0 - 2147483647 - 2", "1: the result is out of range"},
        {"(0 - 2147483647 - 1) / -1", "1: the result is out of range"},
        {"3e38 * 10", "1: the result is out of range"},
        {"5 / 0", "1: division by zero"},
        {"5.0 / 0", "1: division by zero"},
        {"5 + \"a\"", "1: cannot convert a to Float"},
        {"99999999999", "1: the number is out of range: 99999999999"},
    });
}

// Points compare by content and arrays by identity; strings heed case and names do not. In "not 1
// == 2" the comparison binds first. The word nonsense would raise an error if it were evaluated,
// which shows that "and" and "or" skip a right side they do not need.
TEST(Language, Comparisons) {
    expect_results({
        {"2 == 2.0", "true"},
        {"10 == 10f", "true"},
        {"1 < 2 and 2f > 1 and 2 <= 2 and 2 >= 2", "true"},
        {"\"a\" == \"a\"", "true"},
        {"\"a\" == \"A\"", "false"},
        {"\"a\" == #a", "false"},
        {"#SnapView == #snapview", "true"},
        {"[1, 2, 3] == [1, 2, 3]", "true"},
        {"#[1] == #[1]", "false"},
        {"a = #[1]\nb = a\na == b", "true"},
        {"undefined != 5", "true"},
        {"not 1 == 2", "true"},
        {"true or nonsense", "true"},
        {"false and nonsense", "false"},
        {"if 2 { 5 }", "5"},
        {"if \"a\" { 5 }", "1: cannot convert a to Boolean"},
        {"\"a\" < \"b\"", "1: cannot convert a to Float"},
    });
}

// Spaces decide what a minus means: in "f 1 -2" it signs a second argument, giving 10 - 2 = 8,
// while "n - 1" subtracts. Hence "n -1" tries to call the number 5. A line end is skipped inside
// brackets and after an operator, but ends an "if" before its "else". An unfinished expression is
// reported at the line where it starts.
TEST(Language, LineEndsSignsAndArguments) {
    expect_results({
        {"function f a b { a * 10 + b }\nf 1 -2", "8"},
        {"function f a { a }\nn = 5\nn - 1", "4"},
        {"function f a { a }\nf (2 +\n 3)", "5"},
        {"x = 1 +\n\n 2; x", "3"},
        {"(1\n + 2)", "3"},
        {"a = #[1,\n 2]\n a[2]", "2"},
        {"a = #[[1, 2], [3, 4]]\nb = a[2][1] -- a comment\nb", "3.0"},
        {"function f { 7 }\nf", "<Function f>"},
        {"function f { 7 }\nf() + 1", "8"},
        {"function f { 7 }\nf ()", "2: a line end expected before \"()\""},
        {"IF TRUE { Undefined }", "undefined"},
        {"n = 5\nn -1", "2: not a function: 5"},
        {"if true { 1 }\nelse { 2 }", "2: a value expected before \"else\""},
        {"1 2", "1: not a function: 1"},
        {"1 )", "1: a line end expected before \")\""},
        {"x = 1\n\nx = (1", "3: the script ends inside an expression"},
        {"x = \"abc", "1: the script ends inside an expression"},
        {"x = 1\nprint \"abc\nx", "2: the script ends inside an expression"},
        {"\"abc", "1: the script ends inside an expression"},
        {"5 = 6", "1: this cannot be assigned"},
        {"x = 5\n(x) = 6", "2: this cannot be assigned"},
        {"print = 6", "1: cannot be assigned: print"},
        {"function f print { }", "1: cannot be a parameter: print"},
        {"nonsense", "1: unknown word: nonsense"},
        {"x = 1\n\"a\\q\"", "2: unknown character after \\: q"},
        {"return 5", "1: return stands outside a function"},
        {"", "undefined"},
    });
}

TEST(Language, ControlAndFunctions) {
    expect_results({
        {"s = 0\nfor i in range 1 4 { s = s + i }\ns", "10"},
        {"a = #[1, 2]\nfor x in a { append a x }\na", "#[1, 2, 1, 2]"},
        {"i = 0\nwhile i < 3 { i = i + 1 }", "3"},
        {"while false { 1 }", "undefined"},
        {"if false { 1 } else if true { 2 } else { 3 }", "2"},
        {"function f n { for i in range 1 9 { if i * i > n { return i } }\n 0 }\nf 10", "4"},
        {"function f n { if n < 2 { return 1 }; n * (f (n - 1)) }\nf 10", "3628800"},
        {"x = 1\nfunction f { x = 2; x }\n#[f(), x]", "#[2, 1]"},
        {"function f a { a }\nf 1 2", "2: f expects 1 argument, not 2"},
        {"try { nonsense } catch e { e }", "unknown word: nonsense"},
        {"try { 5 } catch { 6 }", "5"},
        {"function f {\n 1\n nonsense\n}\n\nf()", "3: unknown word: nonsense"},
        {"\n\nevaluate \"\\n\\n 1 +\\n nonsense\"", "3: unknown word: nonsense"},
        {"evaluate \"q = 5; q + 1\"", "6"},
        {"function f n { f (n + 1) }\nf 1", "1: calls are nested too deeply: f"},
        {"function f n { if n == 0 { return 0 }\n (f (n - 1)) + 1 }\nf 999", "999"},
    });
}

// An argument for a parameter marked & is passed as a place, so assigning to the parameter changes
// the caller's variable, array element or a word not yet defined. Parentheses turn the argument
// into a mere value, which is why (x) stays 1.
TEST(Language, ParametersThatNamePlaces) {
    expect_results({
        {"function f &p { p = p + 1 }\nx = 1\nf x\nf x\nx", "3"},
        {"function f &p { p = 9 }\na = #[1, 2]\nf a[2]\na", "#[1, 9]"},
        {"function f &p { p = 9 }\nf (1 + 2)", "9"},
        {"function f &p { p = 9 }\nx = 1\nf (x)\nx", "1"},
        {"function g &q { q = 5 }\nfunction f &p { g p }\nx = 1\nf x\nx", "5"},
        {"function g &q { q = 5 }\nfunction f { y = 1; g y; y }\nf()", "5"},
        {"n = 0\nfunction i { n2 = #[1]; 1 }\nfunction f &p { p = 7; p }\na = #[0]\nf a[i()]\na", "#[7]"},
        {"function f &p { p = 7 }\nf newWord\nnewWord", "7"},
    });
}

TEST(Language, PrintPutsArgumentsIntoTheText) {
    StringStream output;
    CharStream* before = std::exchange(script_thread().output, &output);
    // Arguments fill the % signs in order: a spare % stays, a spare argument follows after a
    // space, and a % that came in as an argument is not filled again. What goes to:s must not
    // appear in output.
    run_script(
        "print \"% -> % %\" 1 \"two\"\nprint \"%\" \"%\" 5\nprint 5 6\ns = stringStream \"\"\nprint #a to:s");
    EXPECT_EQ(result_of("s.text"), "#a\n");
    // The script thread holds a plain pointer to the local stream, so the former one has to be
    // back before this function ends.
    script_thread().output = before;
    EXPECT_EQ(output.text(), "1 -> two %\n% 5\n5 6\n");
}

// Whatever is cut short or nested without end ends in an error, not in a crash.
TEST(Language, BrokenTexts) {
    const std::string script =
        "function f &a b { if a == [1, 2.5f, -3] { a.x[2] } else { f (b) k:#[\"\\n\", #n] } } ; within "
        "time:5f { 1 }";
    // No result is checked here. It is enough that each piece returns, as result_of catches script
    // errors and nothing else. The whole text is run by the next loop, at start 0.
    for (size_t length = 0; length < script.size(); ++length) result_of(script.substr(0, length));
    for (size_t start = 0; start < script.size(); ++start) result_of(script.substr(start));
    // The spaces after the minus keep two signs from meeting as "--", which would begin a comment.
    for (const char* piece :
         {"(", "#[", "-  ", "not ", "x[", "if true {", "if false {} else ", "f = function g {"}) {
        std::string deep;
        for (int i = 0; i < 100000; ++i) deep += piece;
        EXPECT_NE(result_of(deep).find("nested too deeply"), std::string::npos) << piece;
    }
    // A chain of .x counts as nesting although it is written flat. A long sum does not, and gives
    // 1 + 20000 = 20001.
    std::string links = "print", sum = "1";
    for (int i = 0; i < 20000; ++i) {
        links += ".x";
        sum += " + 1";
    }
    EXPECT_EQ(result_of(links), "1: nested too deeply");
    EXPECT_EQ(result_of(sum), "20001");
}

// The plug-in's way: what is compiled prints its value, and a text that ends too early gives no code.
TEST(Parser, EvaluatesOneExpressionAfterTheOther) {
    StringStream output, source("a = 1 -- one\n\n;; a + 1; (a");
    Parser parser(&output);
    source.log_to(&output);
    int count = 0;
    Value* code = nullptr;
    while (parser.more(&source) && (code = parser.compile(&source))) {
        parser.evaluate(code);
        ++count;
    }
    EXPECT_EQ(count, 2);
    // The null shows that compile ended the loop on the unfinished "(a"; had more() ended it, code
    // would still hold the second expression.
    EXPECT_EQ(code, nullptr);
    EXPECT_NE(output.text().find("1\n"), std::string::npos);
    EXPECT_NE(output.text().find("a = 1 -- one"), std::string::npos);
}

}  // namespace
