/*
 * Compiles a formula into steps in postfix order and runs them on a stack of doubles. Load has the
 * parser descend from sums over products, signs and powers to single operands, each level writing
 * its operation after its operands. Evaluate then needs no notion of brackets or precedence:
 * n*(2+1) is stored as n 2 1 + *. A failed parse leaves no steps, and Evaluate then gives 0.
 */
#include "platform/host/base/expr.h"

#include <cctype>
#include <charconv>
#include <cmath>
#include <string_view>

class Expr::Parser {
  public:
    Parser(std::string_view text, std::string_view variable) : text_(text), variable_(variable) {}

    // Text left over after a complete sum makes the formula fail, as in "2 n".
    bool Run() { return Sum() && Next() == 0; }
    std::vector<Step> steps;

  private:
    char Next() {
        while (!text_.empty() && std::isspace(static_cast<unsigned char>(text_[0]))) text_.remove_prefix(1);
        return text_.empty() ? 0 : text_[0];
    }
    bool Take(char c) {
        if (Next() != c) return false;
        text_.remove_prefix(1);
        return true;
    }
    bool Add(char operation, double number = 0) {
        steps.push_back({operation, number});
        return true;
    }

    // The loop groups from the left: 8-3-2 is stored as 8 3 - 2 - and gives 3.
    bool Sum() {
        if (!Product()) return false;
        while (char sign = Next()) {
            if (sign != '+' && sign != '-') break;
            Take(sign);
            if (!Product()) return false;
            Add(sign);
        }
        return true;
    }
    bool Product() {
        if (!Signed()) return false;
        while (char sign = Next()) {
            if (sign != '*' && sign != '/') break;
            Take(sign);
            if (!Signed()) return false;
            Add(sign);
        }
        return true;
    }
    bool Signed() {
        constexpr int deepest = 200;  // what somebody types nests no deeper, and the stack is safe
        // Brackets, minus signs and exponents all come back through here, so this one counter
        // bounds the whole recursion.
        if (depth_ == deepest) return false;
        ++depth_;
        bool good = Take('-') ? Signed() && Add('~') : Power();
        --depth_;
        return good;
    }
    bool Power() {
        if (!Operand()) return false;
        // The exponent is read as a signed term: 2^-1 works, 2^3^2 is 2^9, and -n^2 negates the
        // square.
        return !Take('^') || (Signed() && Add('^'));
    }
    bool Operand() {
        if (Take('(')) return Sum() && Take(')');
        char first = Next();
        if (std::isdigit(static_cast<unsigned char>(first)) || first == '.') {
            double number = 0;
            auto [end, error] = std::from_chars(text_.data(), text_.data() + text_.size(), number);
            if (error != std::errc()) return false;
            text_.remove_prefix(end - text_.data());
            return Add('0', number);
        }
        size_t length = 0;
        while (length < text_.size() &&
               (std::isalnum(static_cast<unsigned char>(text_[length])) || text_[length] == '_')) {
            ++length;
        }
        // The whole run of letters, digits and underscores must equal the variable, so n2 is not
        // n.
        if (length == 0 || text_.substr(0, length) != variable_) return false;
        text_.remove_prefix(length);
        return Add('v');
    }

    std::string_view text_, variable_;
    int depth_ = 0;
};

bool Expr::Load(const char* text) {
    // The variable's name matters only here; renaming it later leaves loaded steps as they are.
    Parser parser(text ? text : "", variable_);
    bool good = parser.Run();
    steps_ = good ? std::move(parser.steps) : std::vector<Step>();
    return good;
}

float Expr::Evaluate(float value) const {
    std::vector<double> stack;
    for (const Step& step : steps_) {
        if (step.operation == '0' || step.operation == 'v') {
            stack.push_back(step.operation == 'v' ? value : step.number);
            continue;
        }
        // Only a successful parse stores steps, so the operands of each operation are already on
        // the stack.
        double right = stack.back();
        if (step.operation == '~') {
            stack.back() = -right;
            continue;
        }
        stack.pop_back();
        double& left = stack.back();
        switch (step.operation) {
            case '+': left += right; break;
            case '-': left -= right; break;
            case '*': left *= right; break;
            case '/': left /= right; break;
            case '^': left = std::pow(left, right); break;
        }
    }
    float result = stack.empty() ? 0 : static_cast<float>(stack.back());
    // Catches infinity and NaN, as from 1/0 or (0-1)^0.5.
    return std::isfinite(result) ? result : 0;
}
