// Compiled code: a tree of expressions, each a value that computes when it is evaluated. The tree owns its
// parts; the collector owns only what the parser hands out.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/host/script/function.h"
#include "platform/host/script/running.h"

class Code;
using CodePtr = std::unique_ptr<Code>;

// Where an expression stands. Line 0: counts as the line of whoever runs it.
struct Origin {
    std::shared_ptr<const std::string> file;
    int line = 0;
};

class Code : public Value {
  public:
    static void* operator new(std::size_t size) { return ::operator new(size); }
    static void operator delete(void* memory) { ::operator delete(memory); }

    Value* eval() final;                                           // tells errors where they arose
    virtual std::optional<Place> place() { return std::nullopt; }  // evaluates object and index
    virtual bool is_place() const { return false; }

    Origin origin;

  protected:
    virtual Value* compute() = 0;
};

// A number, text or other value that is made anew at each evaluation.
template <class Maker>
class LiteralCode : public Code {
  public:
    explicit LiteralCode(Maker make) : make(std::move(make)) {}

  protected:
    Value* compute() override { return make(); }

  private:
    Maker make;
};

class VariableCode : public Code {
  public:
    explicit VariableCode(Name* name) : name(name) {}
    std::optional<Place> place() override;
    bool is_place() const override { return true; }
    Name* const name;

  protected:
    Value* compute() override { return read_variable(name); }
};

class MemberCode : public Code {
  public:
    MemberCode(CodePtr object, Name* name) : object(std::move(object)), name(name) {}
    std::optional<Place> place() override;
    bool is_place() const override { return true; }

  protected:
    Value* compute() override { return place()->read(); }

  private:
    CodePtr object;
    Name* name;
};

class ElementCode : public Code {
  public:
    ElementCode(CodePtr object, CodePtr index) : object(std::move(object)), index(std::move(index)) {}
    std::optional<Place> place() override;
    bool is_place() const override { return true; }

  protected:
    Value* compute() override { return place()->read(); }

  private:
    CodePtr object, index;
};

class AssignmentCode : public Code {
  public:
    AssignmentCode(CodePtr target, CodePtr value) : target(std::move(target)), value(std::move(value)) {}

  protected:
    Value* compute() override;

  private:
    CodePtr target, value;
};

// An expression in parentheses: its value, and no place.
class GroupCode : public Code {
  public:
    explicit GroupCode(CodePtr inner) : inner(std::move(inner)) {}

  protected:
    Value* compute() override { return inner->eval(); }

  private:
    CodePtr inner;
};

class CallCode : public Code {
  public:
    explicit CallCode(CodePtr function) : function(std::move(function)) {}
    void add_argument(CodePtr argument);
    void add_keyword(Name* name, CodePtr argument);

  protected:
    Value* compute() override;

  private:
    void tell_unknown_keywords(const Function& called);

    CodePtr function;
    std::vector<CodePtr> owned;
    std::vector<Value*> arguments;  // as functions get them: unevaluated, keywords behind their marker
    bool hasKeywords = false;
    const Function* checkedFor = nullptr;  // its keywords; once is enough in a loop
};

class PointCode : public Code {
  public:
    explicit PointCode(std::vector<CodePtr> parts) : parts(std::move(parts)) {}

  protected:
    Value* compute() override;

  private:
    std::vector<CodePtr> parts;  // two or three
};

class ArrayCode : public Code {
  public:
    explicit ArrayCode(std::vector<CodePtr> items) : items(std::move(items)) {}

  protected:
    Value* compute() override;

  private:
    std::vector<CodePtr> items;
};

// a + b - c: operators of one rank, from left to right.
class ChainCode : public Code {
  public:
    struct Step {
        char sign;  // + - * /
        CodePtr operand;
    };
    ChainCode(CodePtr first, std::vector<Step> steps) : first(std::move(first)), steps(std::move(steps)) {}

  protected:
    Value* compute() override;

  private:
    CodePtr first;
    std::vector<Step> steps;
};

// `and` or `or` between conditions; stops at the first that decides.
class LogicCode : public Code {
  public:
    LogicCode(bool isOr, std::vector<CodePtr> conditions) : isOr(isOr), conditions(std::move(conditions)) {}

  protected:
    Value* compute() override;

  private:
    bool isOr;
    std::vector<CodePtr> conditions;
};

class NotCode : public Code {
  public:
    explicit NotCode(CodePtr condition) : condition(std::move(condition)) {}

  protected:
    Value* compute() override { return boolean(!condition->eval()->as_bool()); }

  private:
    CodePtr condition;
};

class NegativeCode : public Code {
  public:
    explicit NegativeCode(CodePtr operand) : operand(std::move(operand)) {}

  protected:
    Value* compute() override;

  private:
    CodePtr operand;
};

class ComparisonCode : public Code {
  public:
    enum Relation { EQUAL, NOT_EQUAL, LESS, GREATER, AT_MOST, AT_LEAST };
    ComparisonCode(CodePtr left, Relation relation, CodePtr right)
        : left(std::move(left)), relation(relation), right(std::move(right)) {}

  protected:
    Value* compute() override;

  private:
    CodePtr left;
    Relation relation;
    CodePtr right;
};

// The expressions between braces; its value is that of the last one.
class BlockCode : public Code {
  public:
    std::vector<CodePtr> expressions;

  protected:
    Value* compute() override;
};

class IfCode : public Code {
  public:
    CodePtr condition, then, otherwise;  // without `else` null

  protected:
    Value* compute() override;
};

class WhileCode : public Code {
  public:
    CodePtr condition, body;

  protected:
    Value* compute() override;
};

class ForCode : public Code {
  public:
    Name* variable = nullptr;
    CodePtr array, body;

  protected:
    Value* compute() override;
};

class TryCode : public Code {
  public:
    CodePtr body, handler;
    Name* variable = nullptr;  // takes the error's text; may be null

  protected:
    Value* compute() override;
};

// Each part may be null.
class WithinCode : public Code {
  public:
    CodePtr time, undo, animate, body;

  protected:
    Value* compute() override;
};

class ReturnCode : public Code {
  public:
    CodePtr value;  // may be null

  protected:
    Value* compute() override;
};

struct FunctionBody {
    Name* name = nullptr;
    struct Parameter {
        Name* name;
        bool isAlias;  // written with &
    };
    std::vector<Parameter> parameters;
    CodePtr block;
};

class FunctionCode : public Code {
  public:
    explicit FunctionCode(std::shared_ptr<const FunctionBody> body) : body(std::move(body)) {}

  protected:
    Value* compute() override;

  private:
    std::shared_ptr<const FunctionBody> body;
};

// A function defined by a script.
class ScriptFunction : public Function {
  public:
    explicit ScriptFunction(std::shared_ptr<const FunctionBody> body);
    Value* apply(Value** args, int count, CallContext* context) override;

  private:
    std::shared_ptr<const FunctionBody> body;
};

// What the parser hands out: a top-level expression, owned by the collector.
class TopLevelCode : public Value {
  public:
    explicit TopLevelCode(CodePtr code) : code(std::move(code)) {}
    Value* eval() override { return code->eval(); }

  private:
    CodePtr code;
};
