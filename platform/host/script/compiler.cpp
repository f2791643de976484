/*
 * Parses one script expression by recursive descent, looking one token ahead, and builds a tree of
 * code nodes. Control enters at compile_expression and sinks from expression() through or, and,
 * not, comparison, sum, product, sign and call to operand() and primary(), which return to
 * expression() for bracketed parts. Shared state steers the descent: inBrackets decides whether a
 * line end closes an expression, inFunction whether a return may stand, and depth how far nesting
 * may go. Text that stops midway raises EndInside and not a RuntimeError, so a caller can tell
 * unfinished input from wrong input.
 */
#include "platform/host/script/compiler.h"

#include <utility>

#include "platform/host/script/lexer.h"
#include "platform/host/script/script_error.h"

namespace {

namespace word {
#define RESERVED(text) Name* const text##_ = Name::intern(#text)
RESERVED(function);
RESERVED(if);
RESERVED(else);
RESERVED(while);
RESERVED(for);
RESERVED(in);
RESERVED(try);
RESERVED(catch);
RESERVED(within);
RESERVED(return );
RESERVED(and);
RESERVED(or);
RESERVED(not );
RESERVED(true);
RESERVED(false);
RESERVED(undefined);
RESERVED(ok);
RESERVED(time);
RESERVED(undo);
RESERVED(animate);
#undef RESERVED
}  // namespace word

Value* constant(const Name* name) {
    return name == word::true_        ? &true_value
           : name == word::false_     ? &false_value
           : name == word::undefined_ ? &undefined
           : name == word::ok_        ? &ok
                                      : nullptr;
}

// The words time, undo and animate are not listed, so scripts can still use them as variables.
// Constants count as reserved, which keeps them from naming a parameter or loop variable.
bool is_reserved(const Name* name) {
    for (const Name* reserved :
         {word::function_, word::if_, word::else_, word::while_, word::for_, word::in_, word::try_,
          word::catch_, word::within_, word::return_, word::and_, word::or_, word::not_}) {
        if (name == reserved) return true;
    }
    return constant(name) != nullptr;
}

// Bounds the recursion, so that a thousand opening parentheses end in a script error and not in an
// overflow of the C++ stack.
constexpr int DEEPEST_NESTING = 200;

// One function for each rule of the grammar; each leaves the first token that it does not use.
class Compiler {
  public:
    Compiler(Lexer& lexer, std::shared_ptr<const std::string> file, bool tellLines)
        : lexer(lexer), file(std::move(file)), tellLines(tellLines) {}

    CodePtr top_level() {
        CodePtr code = expression();
        need_end(Token::END);
        return code;
    }

  private:
    Lexer& lexer;
    std::shared_ptr<const std::string> file;
    bool tellLines;
    bool inBrackets = false;  // directly inside ( ) or [ ]: line ends are blanks
    bool inFunction = false;
    int depth = 0;

    const Token& ahead() { return lexer.ahead(); }

    // Without tellLines the error gets no location here, neither file nor line. A null file
    // becomes an empty name.
    [[noreturn]] void fail(const std::string& message, int line) {
        RuntimeError error(message);
        if (tellLines) error.locate(file ? *file : "", line);
        throw error;
    }

    // Running out of text, even inside a string, is not reported as a mistake, since more input
    // could complete it. An ERROR token brings the lexer's own message in its text.
    [[noreturn]] void unexpected(const char* wanted) {
        const Token& token = ahead();
        if (token.kind == Token::END || token.kind == Token::OPEN_STRING) throw EndInside();
        if (token.kind == Token::ERROR) fail(token.text, token.line);
        fail(std::string(wanted) + " expected before \"" + token.text + "\"", token.line);
    }

    Token take(const char* sign) {
        if (!ahead().is(sign)) unexpected(sign);
        return lexer.take();
    }

    Name* take_word() {
        if (ahead().kind != Token::WORD || is_reserved(ahead().name)) unexpected("a word");
        return lexer.take().name;
    }

    // A line end ends the expression, except directly inside brackets.
    bool goes_on() { return ahead().kind != Token::END && (inBrackets || !ahead().lineEndBefore); }
    // Only the token before an operator is tested for a line end. Outside brackets "a +" goes on
    // with a "b" on the next line, but a line starting with "+ b" leaves "a" complete and then
    // fails for want of a value.
    bool goes_on_with(const char* sign) { return goes_on() && ahead().is(sign); }
    bool goes_on_with(const Name* reserved) { return goes_on() && ahead().is(reserved); }

    // Looks but takes nothing, so a semicolon stays for the caller to skip. Token::SIGN means that
    // a block is being read, where "}" may follow too.
    void need_end(Token::Kind last) {
        if (ahead().kind == Token::END || ahead().lineEndBefore || ahead().is(";")) return;
        if (last == Token::SIGN && ahead().is("}")) return;
        unexpected("a line end");
    }

    template <class T, class... Arguments>
    std::unique_ptr<T> make(int line, Arguments&&... arguments) {
        auto code = std::make_unique<T>(std::forward<Arguments>(arguments)...);
        code->origin = {file, tellLines ? line : 0};
        return code;
    }

    // The node keeps a maker instead of a value: numbers and strings are new objects at each call
    // of it, while a name or constant is the same object each time.
    template <class Maker>
    CodePtr literal(int line, Maker maker) {
        return make<LiteralCode<Maker>>(line, std::move(maker));
    }

    // Counts one open level while it lives. The constructor undoes its own step before failing,
    // because no destructor runs for an object whose constructor throws. The 201st open level
    // fails.
    struct Nested {
        explicit Nested(Compiler& compiler) : depth(compiler.depth) {
            if (++depth > DEEPEST_NESTING) {
                --depth;
                compiler.fail("nested too deeply", compiler.ahead().line);
            }
        }
        ~Nested() { --depth; }
        int& depth;
    };

    // Keyword forms start only here, so "a = if b { 1 } else { 2 }" is accepted, its right side
    // being an expression again, but "1 + if" is refused by primary().
    CodePtr expression() {
        Nested nested(*this);
        const Token& first = ahead();
        if (first.is(word::function_)) return function();
        if (first.is(word::if_)) return if_else();
        if (first.is(word::while_)) return while_loop();
        if (first.is(word::for_)) return for_loop();
        if (first.is(word::try_)) return try_catch();
        if (first.is(word::within_)) return within();
        if (first.is(word::return_)) return return_value();

        const int line = first.line;
        CodePtr left = any_of();
        if (!goes_on_with("=")) return left;
        if (!left->is_place()) fail("this cannot be assigned", line);
        lexer.take();
        // Assignment groups from the right: a = b = 3 is a = (b = 3). std::move(left) is only a
        // cast, so left stays filled until the right side has been read.
        return make<AssignmentCode>(line, std::move(left), expression());
    }

    CodePtr block() {
        // Line ends count again inside braces, even within parentheses. Otherwise the lines "b"
        // and "c" of such a block would be read as the call "b c".
        Changed brackets(inBrackets, false);
        auto code = make<BlockCode>(take("{").line);
        for (;;) {
            while (ahead().is(";")) lexer.take();
            if (ahead().is("}")) break;
            code->expressions.push_back(expression());
            need_end(Token::SIGN);
        }
        lexer.take();
        return code;
    }

    CodePtr function() {
        const int line = lexer.take().line;
        auto body = std::make_shared<FunctionBody>();
        body->name = take_word();
        while (!ahead().is("{")) {
            const bool isAlias = ahead().is("&");
            if (isAlias) lexer.take();
            const int at = ahead().line;
            Name* name = take_word();
            for (const FunctionBody::Parameter& parameter : body->parameters) {
                if (parameter.name == name) fail(std::string("parameter given twice: ") + name->text(), at);
            }
            body->parameters.push_back({name, isAlias});
        }
        Changed inside(inFunction, true);
        body->block = block();
        return make<FunctionCode>(line, std::move(body));
    }

    CodePtr if_else() {
        auto code = make<IfCode>(lexer.take().line);
        // any_of() stops at "{", so "if f x {" needs no parentheses. It reads no assignment: in
        // "if a = b {" block() meets "=" and fails.
        code->condition = any_of();
        code->then = block();
        // Outside brackets, else must stand on the line of the closing brace, since a line end
        // completes the if.
        if (!goes_on_with(word::else_)) return code;
        lexer.take();
        // An else-if chain recurses without passing through expression(), so it counts its levels
        // itself.
        Nested nested(*this);
        code->otherwise = ahead().is(word::if_) ? if_else() : block();
        return code;
    }

    CodePtr while_loop() {
        auto code = make<WhileCode>(lexer.take().line);
        code->condition = any_of();
        code->body = block();
        return code;
    }

    CodePtr for_loop() {
        auto code = make<ForCode>(lexer.take().line);
        code->variable = take_word();
        if (!ahead().is(word::in_)) unexpected("in");
        lexer.take();
        code->array = any_of();
        code->body = block();
        return code;
    }

    CodePtr try_catch() {
        auto code = make<TryCode>(lexer.take().line);
        code->body = block();
        // The catch is compulsory, so line ends are not considered and, unlike else, it may start
        // a new line.
        if (!ahead().is(word::catch_)) unexpected("catch");
        lexer.take();
        if (!ahead().is("{")) code->variable = take_word();
        code->handler = block();
        return code;
    }

    CodePtr within() {
        auto code = make<WithinCode>(lexer.take().line);
        // Keys may come in any order. In "within time: 2 time: 3 {" the second key finds its slot
        // filled and fails.
        while (ahead().kind == Token::KEY) {
            const Token key = lexer.take();
            CodePtr* part = key.name == word::time_      ? &code->time
                            : key.name == word::undo_    ? &code->undo
                            : key.name == word::animate_ ? &code->animate
                                                         : nullptr;
            if (!part || *part) fail("unknown or repeated: " + key.text + ":", key.line);
            *part = argument();
        }
        code->body = block();
        return code;
    }

    CodePtr return_value() {
        const int line = lexer.take().line;
        if (!inFunction) fail("return stands outside a function", line);
        auto code = make<ReturnCode>(line);
        // A bare return may stand before whatever closes its surroundings, as in "{ return }",
        // where expression() would demand a value.
        if (goes_on() && !ahead().is(";") && !ahead().is("}") && !ahead().is(")")) code->value = expression();
        return code;
    }

    // One function serves both levels: operands of "or" are "and" lists, whose operands are
    // negations. "a and b or c or d" becomes one node of three conditions, the first a node for a
    // and b. A lone condition gets no node.
    CodePtr logic(bool isOr) {
        const Name* between = isOr ? word::or_ : word::and_;
        const int line = ahead().line;
        std::vector<CodePtr> conditions;
        for (;;) {
            conditions.push_back(isOr ? logic(false) : negation());
            if (!goes_on_with(between)) break;
            lexer.take();
        }
        if (conditions.size() == 1) return std::move(conditions[0]);
        return make<LogicCode>(line, isOr, std::move(conditions));
    }

    CodePtr any_of() { return logic(true); }

    // Binds more loosely than a comparison: "not a == b" negates the result of a == b.
    CodePtr negation() {
        if (!ahead().is(word::not_)) return comparison();
        Nested nested(*this);
        const int line = lexer.take().line;
        return make<NotCode>(line, negation());
    }

    CodePtr comparison() {
        static const struct {
            const char* sign;
            ComparisonCode::Relation relation;
        } relations[] = {{"==", ComparisonCode::EQUAL},   {"!=", ComparisonCode::NOT_EQUAL},
                         {"<", ComparisonCode::LESS},     {">", ComparisonCode::GREATER},
                         {"<=", ComparisonCode::AT_MOST}, {">=", ComparisonCode::AT_LEAST}};
        const int line = ahead().line;
        CodePtr left = chain("+-");
        // At most one relation is read. "a < b < c" leaves the second "<" over, and need_end()
        // rejects it.
        for (const auto& [sign, relation] : relations) {
            if (!goes_on_with(sign)) continue;
            lexer.take();
            return make<ComparisonCode>(line, std::move(left), relation, chain("+-"));
        }
        return left;
    }

    // Sums, whose operands are products.
    CodePtr chain(const char* signs) {
        const bool isSum = signs[0] == '+';
        auto operand = [&] { return isSum ? chain("*/") : unary(); };
        const int line = ahead().line;
        CodePtr first = operand();
        // A flat list in reading order: "a - b * c + d" gives a, then "-" with the product b * c,
        // then "+" with d.
        std::vector<ChainCode::Step> steps;
        while (goes_on() && ahead().kind == Token::SIGN && ahead().text.size() == 1 &&
               (ahead().text[0] == signs[0] || ahead().text[0] == signs[1])) {
            const char sign = lexer.take().text[0];
            steps.push_back({sign, operand()});
        }
        if (steps.empty()) return first;
        return make<ChainCode>(line, std::move(first), std::move(steps));
    }

    // The sign covers a whole call, so "-f x" negates f x. In argument() it covers one operand: "g
    // -a b" passes -a and b.
    CodePtr unary() {
        if (!ahead().is("-")) return call();
        Nested nested(*this);
        const int line = lexer.take().line;
        return make<NegativeCode>(line, unary());
    }

    // Arguments are operands, not calls: "f g x" hands both g and x to f. Positional arguments
    // must come before the keys; in "f a: 1 b" the b is left over and ends in an error.
    CodePtr call() {
        const int line = ahead().line;
        CodePtr first = operand();
        auto has_keyword = [&] { return goes_on() && ahead().kind == Token::KEY; };
        if (!goes_on_with_argument() && !has_keyword()) return first;
        auto code = make<CallCode>(line, std::move(first));
        while (goes_on_with_argument()) code->add_argument(argument());
        while (has_keyword()) {
            Name* name = lexer.take().name;
            code->add_keyword(name, argument());
        }
        return code;
    }

    bool goes_on_with_argument() {
        if (!goes_on()) return false;
        const Token& token = ahead();
        switch (token.kind) {
            case Token::INTEGER:
            case Token::FLOAT:
            case Token::TIME:
            case Token::STRING:
            case Token::NAME: return true;
            case Token::WORD: return !is_reserved(token.name) || constant(token.name);
            case Token::SIGN:
                // Blanks tell a sign from a subtraction: "f -x" passes -x to f, while "f - x" and
                // "f-x" are left to chain() as differences.
                if (token.is("-")) return token.blankBefore && !token.blankAfter;
                return token.is("(") || token.is("[") || token.is("#[");
            default: return false;
        }
    }

    CodePtr argument() {
        if (!ahead().is("-")) return operand();
        const int line = lexer.take().line;
        return make<NegativeCode>(line, operand());
    }

    CodePtr operand() {
        CodePtr code = primary();
        // A link must touch what precedes it: "f[1]" is an element, "f [1, 2]" a call with a
        // point. Each link wraps the code before it, so the tree deepens without recursion and
        // needs this limit of its own.
        for (int links = 0; !ahead().blankBefore; ++links) {
            const int line = ahead().line;
            if (links > DEEPEST_NESTING) fail("nested too deeply", line);
            if (ahead().is(".")) {
                lexer.take();
                // Only the kind is tested, so even a reserved word can be a member name after the
                // dot.
                if (ahead().kind != Token::WORD) unexpected("a word");
                code = make<MemberCode>(line, std::move(code), lexer.take().name);
            } else if (ahead().is("[")) {
                lexer.take();
                Changed brackets(inBrackets, true);
                CodePtr index = expression();
                take("]");
                code = make<ElementCode>(line, std::move(code), std::move(index));
            } else if (ahead().is("()")) {
                lexer.take();
                code = make<CallCode>(line, std::move(code));
            } else {
                break;
            }
        }
        return code;
    }

    CodePtr primary() {
        const Token& next = ahead();
        const int line = next.line;
        switch (next.kind) {
            case Token::INTEGER:
                // The capture takes the token now, during parsing; the maker keeps just the
                // number.
                return literal(
                    line, [value = static_cast<int>(lexer.take().number)] { return new Integer(value); });
            case Token::FLOAT:
                return literal(
                    line, [value = static_cast<float>(lexer.take().number)] { return new Float(value); });
            case Token::TIME:
                return literal(
                    line, [ticks = static_cast<int>(lexer.take().number)] { return TSTime::intern(ticks); });
            case Token::STRING: return literal(line, [text = lexer.take().text] { return new String(text); });
            case Token::NAME: return literal(line, [name = lexer.take().name] { return name; });
            case Token::WORD: {
                if (Value* value = constant(next.name)) {
                    const std::string word = lexer.take().text;
                    if (goes_on_with("=")) fail("cannot be assigned: " + word, line);
                    return literal(line, [value] { return value; });
                }
                if (is_reserved(next.name)) unexpected("a value");
                return make<VariableCode>(line, take_word());
            }
            default: break;
        }
        if (next.is("(")) return group();
        if (next.is("[")) return point();
        if (next.is("#[")) return array();
        unexpected("a value");
    }

    CodePtr group() {
        const int line = take("(").line;
        Changed brackets(inBrackets, true);
        CodePtr inner = expression();
        take(")");
        return make<GroupCode>(line, std::move(inner));
    }

    CodePtr point() {
        const int line = take("[").line;
        Changed brackets(inBrackets, true);
        std::vector<CodePtr> parts;
        parts.push_back(expression());
        // Demands a second part, so "[1]" fails for want of a comma. After a third part only "]"
        // is accepted.
        do {
            take(",");
            parts.push_back(expression());
        } while (parts.size() < 3 && ahead().is(","));
        take("]");
        return make<PointCode>(line, std::move(parts));
    }

    CodePtr array() {
        const int line = take("#[").line;
        Changed brackets(inBrackets, true);
        std::vector<CodePtr> items;
        while (!ahead().is("]")) {
            // A comma is taken only ahead of another item: "#[]" is an empty array, but "#[1,]"
            // fails because expression() meets "]".
            if (!items.empty()) take(",");
            items.push_back(expression());
        }
        take("]");
        return make<ArrayCode>(line, std::move(items));
    }
};

}  // namespace

// Flags and depth start afresh at each call; the position in the text lives in the lexer alone.
CodePtr compile_expression(Lexer& lexer, std::shared_ptr<const std::string> file, bool tellLines) {
    return Compiler(lexer, std::move(file), tellLines).top_level();
}
