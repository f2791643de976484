// Streams of characters, the parser, and the runners of whole scripts.
//
//     Parser parser(script_thread().output);
//     while (parser.more(source)) parser.evaluate(parser.compile(source));
#pragma once

#include <memory>
#include <string>

#include "platform/host/script/value.h"

extern ValueMetaClass CharStream_class;
extern ValueMetaClass StringStream_class;

class CharStream : public Value {
  public:
    CharStream();
    virtual bool at_end() = 0;
    int next();  // the next character, -1 at the end
    virtual void write(const char* text) = 0;
    void format(const char* format, ...) __attribute__((format(printf, 2, 3)));
    virtual void close() {}
    void log_to(CharStream* stream) {
        log = stream;
    }  // what is read from now on is written there too; null: no more
    bool is_kind_of(ValueMetaClass* c) override;

  protected:
    virtual int read() = 0;  // called only before the end

  private:
    CharStream* log = nullptr;
};

// Reads its text; what is written is appended to it.
class StringStream : public CharStream {
  public:
    explicit StringStream(const char* text = "");
    const std::string& text() const { return content; }
    bool at_end() override { return position >= content.size(); }
    void write(const char* text) override { content += text; }
    void close() override { position = content.size(); }
    Value* get_property(Value** args, int count) override;  // text

  protected:
    int read() override { return static_cast<unsigned char>(content[position++]); }

  private:
    std::string content;
    std::size_t position = 0;
};

class Lexer;

class Parser {
  public:
    explicit Parser(CharStream* output);
    ~Parser();
    Parser(const Parser&) = delete;
    Parser& operator=(const Parser&) = delete;

    bool print_values = true;
    std::string file;        // for the places of errors; may be empty
    bool tell_lines = true;  // off: errors count as those of the line that runs the text
    int line() const;        // of what is read next

    bool more(CharStream* source);       // skips blanks, comments and separators; false at the end
    Value* compile(CharStream* source);  // the next top-level expression; null: the stream ended inside it
    // Prints the value on the output; then come redraw and collector, which spares the value until the next
    // call.
    Value* evaluate(Value* code);

  private:
    std::unique_ptr<Lexer> lexer;  // of the stream read last, with what it has read ahead
    CharStream* output;
};

void set_macro_recording(bool on);  // a switch only
void reset_script_errors();         // brings error and trace-back state in order after a caught error

// Once, at the first redraw of the viewports.
void init_TAVOScript();

// Runs a script to its end and gives its last value; errors pass through.
Value* run_script(const char* text);

// False when the file cannot be read or the script fails: error is then "file:line: message", in one line.
bool run_script_file(const char* path, std::string& error);
