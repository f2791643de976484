// Cuts the text of a script into words, numbers and signs, one ahead of what is being compiled.
#pragma once

#include <deque>
#include <string>

class CharStream;
class Name;

struct Token {
    enum Kind { END, OPEN_STRING, INTEGER, FLOAT, TIME, STRING, NAME, WORD, KEY, SIGN, ERROR };
    Kind kind = END;
    std::string text;      // as written; the content of a STRING, the message of an ERROR
    Name* name = nullptr;  // NAME, WORD, KEY
    double number = 0;     // INTEGER, FLOAT; TIME in ticks
    int line = 1;
    bool blankBefore = false;  // a line end counts as a blank too
    bool lineEndBefore = false;
    bool blankAfter = false;

    bool is(const char* sign) const { return kind == SIGN && text == sign; }
    bool is(const Name* word) const { return kind == WORD && name == word; }
};

class Lexer {
  public:
    explicit Lexer(CharStream* source) : source(source) {}

    const Token& ahead();  // the next token, which stays
    Token take();          // the next token; errors and an end of the text stay

    CharStream* const source;

  private:
    int peek(int distance = 0);
    int read();
    bool skip_blanks();
    void read_token();
    void read_number();
    void read_string();
    std::string read_word();
    void fail(std::string message);

    std::deque<int> characters;  // read from the source, but not used yet
    Token token;
    bool hasToken = false;
    int line = 1;
};
