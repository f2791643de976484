/*
 * Checks a parser for arithmetic formulas: Load tells whether a text is a formula, and Evaluate
 * then computes it for the given value of the variable.
 */
#include "platform/host/base/expr.h"

#include <gtest/gtest.h>

#include <string>

namespace {

TEST(Expr, FollowsTheUsualPrecedence) {
    Expr formula;
    formula.DefineVariable("n");
    // The power binds tighter than the sign, so -n^2 is -9, and it groups from the right, so 2^3^2
    // is 2^9 = 512. A division by zero yields 0.
    const struct {
        const char* text;
        float result;  // for n = 3
    } cases[] = {{"n", 3},      {"1+2*n", 7},    {"(1 + 2) * n", 9},  {"10-4-3", 3},
                 {"12/3/2", 2}, {"-n^2", -9},    {"2^3^2", 512},      {"2^-1", 0.5f},
                 {"--n", 3},    {"1.5e1*.2", 3}, {"n*-2 + 10", 4.0f}, {"1/(n-3)", 0}};
    for (const auto& c : cases) {
        ASSERT_TRUE(formula.Load(c.text)) << c.text;
        EXPECT_FLOAT_EQ(formula.Evaluate(3), c.result) << c.text;
    }
}

TEST(Expr, RefusesWhatIsNoFormula) {
    Expr formula;
    for (const char* text : {"", "n n", "2n", "m", "(n", "n)", "1+", "*2", "1..2", "1e999", "n,1"}) {
        EXPECT_FALSE(formula.Load(text)) << text;
    }
    // Very deep nesting must end in a refusal, not in an exhausted stack.
    EXPECT_FALSE(formula.Load(std::string(100000, '(').c_str()));
    EXPECT_FALSE(formula.Load(nullptr));
}

}  // namespace
