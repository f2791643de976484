/*
 * Runs script text expression by expression. Parser::more() moves to the next top-level
 * expression, compile() turns it into code and evaluate() runs that code, in this order; the lexer
 * stays between calls because it has already read ahead in the stream. The runners below feed a
 * whole text through this loop and keep the last value. Redraws and garbage collection wait until
 * the outermost expression has finished, so a script started by another script triggers neither.
 */
#include "platform/host/script/parser.h"

#include <cstdarg>
#include <cstdio>
#include <utility>

#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"
#include "platform/host/script/compiler.h"
#include "platform/host/script/lexer.h"
#include "platform/host/script/script_error.h"
#include "platform/host/script/script_thread.h"
#include "platform/windows/runtime.h"

ValueMetaClass CharStream_class("CharStream");
ValueMetaClass StringStream_class("StringStream");

CharStream::CharStream() {
    class_tag = &CharStream_class;
}

bool CharStream::is_kind_of(ValueMetaClass* c) {
    return c == &CharStream_class || Value::is_kind_of(c);
}

// StringStream reads bytes as 0 to 255, which keeps -1 free for the end. At the end nothing is
// read or logged.
int CharStream::next() {
    if (at_end()) return -1;
    const int c = read();
    const char text[] = {static_cast<char>(c), 0};
    if (log) log->write(text);
    return c;
}

void CharStream::format(const char* format, ...) {
    va_list arguments, again;
    va_start(arguments, format);
    // Measuring uses up the first argument list, so the actual printing needs a copy of it. For
    // "%d" with 42 the first pass returns 2, and the buffer gets 3 bytes with the closing zero.
    va_copy(again, arguments);
    std::string text(std::vsnprintf(nullptr, 0, format, arguments) + 1, '\0');
    std::vsnprintf(text.data(), text.size(), format, again);
    va_end(again);
    va_end(arguments);
    write(text.c_str());
}

StringStream::StringStream(const char* text) : content(text) {
    class_tag = &StringStream_class;
}

Value* StringStream::get_property(Value** args, int count) {
    static Name* const textName = Name::intern("text");
    if (args[0] == textName) return new String(content);
    return CharStream::get_property(args, count);
}

Parser::Parser(CharStream* output) : output(output) {}

Parser::~Parser() = default;

int Parser::line() const {
    return lexer ? lexer->ahead().line : 1;
}

bool Parser::more(CharStream* source) {
    // A stream can grow after its end was reached, as a StringStream does when written to. The old
    // lexer would go on reporting its END token, so a new one takes over. Otherwise the lexer must
    // be kept, or the token it has read ahead would be lost.
    const bool isUsedUp = lexer && lexer->ahead().kind == Token::END && !source->at_end();
    if (!lexer || lexer->source != source || isUsedUp) lexer = std::make_unique<Lexer>(source);
    while (lexer->ahead().is(";")) lexer->take();
    return lexer->ahead().kind != Token::END;
}

Value* Parser::compile(CharStream* source) {
    if (!more(source)) return nullptr;
    auto fileName = file.empty() ? nullptr : std::make_shared<const std::string>(file);
    try {
        return new TopLevelCode(compile_expression(*lexer, std::move(fileName), tell_lines));
    } catch (const EndInside&) {
        return nullptr;
    }
}

static void redraw_as_asked() {
    // The request is cleared before the redraw starts, so that one made during the redraw survives
    // for the next time.
    const int redraw = std::exchange(script_thread().redraw, ScriptThread::REDRAW_NONE);
    if (redraw == ScriptThread::REDRAW_VIEWS) GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
    if (redraw == ScriptThread::REDRAW_COMPLETE) GetCOREInterface()->RedrawAll();
}

// After a top-level expression, unless another script is still running.
static void finish_expression() {
    static int worthwhile = 0;  // a collection looks at every value: it waits until there are twice as many
    if (Collector::IsPaused()) return;
    redraw_as_asked();
    if (Collector::Count() < worthwhile) return;
    Collector::Collect();
    // If 500 values survive, the next collection waits for a count of 2000. The constant keeps
    // small scenes from collecting after nearly every expression.
    worthwhile = 2 * Collector::Count() + 1000;
}

Value* Parser::evaluate(Value* code) {
    Value* value = nullptr;
    try {
        Collector::Pause running_script;
        // Without a scope, write_variable() assigns globals. A script run from inside a function
        // therefore cannot touch the locals of its caller, whose scope returns afterwards.
        Changed<Scope*> topLevel(running().scope, nullptr);
        value = code->eval();
        running().lastResult = value;
        if (print_values && output) {
            value->sprin1(output);
            output->write("\n");
        }
    } catch (...) {
        // The pause ended when the try block was left, so the redraw and the collection also
        // happen after a failed expression.
        finish_expression();
        throw;
    }
    finish_expression();
    return value;
}

void set_macro_recording(bool on) {
    running().macroRecording = on;
}

// Whatever an expression changes for its own time is back in place when an error has left it. What remains is
// the redraw that it asked for.
void reset_script_errors() {
    // While a script is still running, the request stays for the end of its outermost expression.
    if (!Collector::IsPaused()) redraw_as_asked();
}

void init_TAVOScript() {
    script_thread();
}

void exit_TAVOScript() {
    Collector::ReleaseAll();
}

static Value* run(CharStream* source, const char* file, bool tellLines) {
    struct OpenHolds {  // those that the script forgets are accepted at its end
        ~OpenHolds() { theHold.CloseTo(depth, ""); }
        int depth = theHold.Depth();
    } holds;
    Parser parser(nullptr);
    parser.print_values = false;
    parser.file = file;
    parser.tell_lines = tellLines;
    ValueFrame result(2);
    // A text without any expression gives undefined.
    result[0] = &undefined;
    while (parser.more(source)) {
        result[1] = parser.compile(source);
        if (!result[1]) {
            RuntimeError error("the script ends inside an expression");
            if (tellLines) error.locate(file, parser.line());
            throw error;
        }
        result[0] = parser.evaluate(result[1]);
    }
    return result[0];
}

Value* run_script(const char* text) {
    StringStream source(text);
    return run(&source, "", true);
}

Value* evaluate_text(const char* text) {
    StringStream source(text);
    return run(&source, "", false);
}

bool run_script_file(const char* path, std::string& error) {
    std::FILE* file = OpenFile(path, "r");
    if (!file) {
        error = std::string(path) + ": cannot be read";
        return false;
    }
    std::string text;
    char piece[4096];
    while (size_t count = std::fread(piece, 1, sizeof piece, file)) text.append(piece, count);
    std::fclose(file);
    // The stream below takes a C string and would silently drop everything after the first zero
    // byte.
    if (text.find('\0') != std::string::npos) {
        error = std::string(path) + ": is no text";
        return false;
    }

    StringStream source(text.c_str());
    try {
        run(&source, path, true);
        return true;
    } catch (const ScriptError& failure) {
        // The error may name a file other than the one started here; path is only the fallback.
        error = failure.file().empty() ? path : failure.file();
        if (failure.line() > 0) error += ":" + std::to_string(failure.line());
        error += std::string(": ") + failure.text();
    }
    for (char& c : error) {
        if (c == '\n' || c == '\r') c = ' ';
    }
    return false;
}
