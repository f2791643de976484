// A formula over one number: digits, the variable, + - * / ^, a minus sign in front, and brackets.
#pragma once

#include <string>
#include <vector>

class Expr {
  public:
    void DefineVariable(const char* name) { variable_ = name ? name : ""; }
    bool Load(const char* text);        // false when the text is no formula; nothing is loaded then
    float Evaluate(float value) const;  // 0 where the formula has no result

  private:
    struct Step {
        char operation;  // a sign, '~' for the minus in front, 'v' the variable, '0' a number
        double number;
    };
    class Parser;

    std::string variable_ = "n";
    std::vector<Step> steps_;  // operands before their operation
};
