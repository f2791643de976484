/*
 * Reads characters from a CharStream and turns them into tokens, one at a time and on demand.
 * ahead fills the single held token and take hands it out. read_token skips blanks and comments,
 * then lets the first character decide how the token is read. Characters that were looked at but
 * not used wait in a queue, so the source itself is only read forward. Bad text throws nothing: it
 * becomes an ERROR token that carries the message.
 */
#include "platform/host/script/lexer.h"

#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>

#include "platform/host/core/scene_time.h"
#include "platform/host/script/parser.h"

static bool is_digit(int c) {
    return c >= '0' && c <= '9';
}
static bool is_letter(int c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_';
}
static bool is_word_part(int c) {
    return is_letter(c) || is_digit(c);
}
static bool is_blank(int c) {
    return c == ' ' || c == '\t' || c == '\r' || c == '\n';
}

const Token& Lexer::ahead() {
    if (!hasToken) read_token();
    hasToken = true;
    return token;
}

Token Lexer::take() {
    Token taken = ahead();
    // Kept in place, so a caller that goes on taking tokens gets the same one again and cannot
    // read past an error.
    hasToken = taken.kind == Token::END || taken.kind == Token::ERROR;
    return taken;
}

int Lexer::peek(int distance) {
    while (static_cast<int>(characters.size()) <= distance) characters.push_back(source->next());
    return characters[distance];
}

int Lexer::read() {
    int c = peek();
    // The end mark is negative and stays in the queue, so the source is not asked again after its
    // end.
    if (c >= 0) characters.pop_front();
    if (c == '\n') ++line;
    return c;
}

// Blanks and comments; whether there were any.
bool Lexer::skip_blanks() {
    bool any = false;
    for (;; any = true) {
        // Two minus signs start a comment even without blanks: `a--b` is just a. The line end
        // stays for the blank branch, where read counts it.
        if (peek() == '-' && peek(1) == '-') {
            while (peek() >= 0 && peek() != '\n') read();
        } else if (is_blank(peek())) {
            read();
        } else {
            return any;
        }
    }
}

void Lexer::fail(std::string message) {
    token.kind = Token::ERROR;
    token.text = std::move(message);
}

std::string Lexer::read_word() {
    std::string word;
    while (is_word_part(peek())) word += static_cast<char>(read());
    return word;
}

void Lexer::read_token() {
    const int lineBefore = line;
    token = Token();
    token.blankBefore = skip_blanks();
    token.lineEndBefore = line != lineBefore;
    token.line = line;

    const int c = peek();
    // A fresh token is of kind END already.
    if (c < 0) return;
    if (is_digit(c)) return read_number();
    if (c == '"') return read_string();
    if (is_letter(c)) {
        token.text = read_word();
        token.name = Name::intern(token.text.c_str());
        // The colon must follow at once: `link:` is a key, while `link :` is a word followed by an
        // unexpected character.
        token.kind = peek() == ':' ? Token::KEY : Token::WORD;
        if (token.kind == Token::KEY) read();
        return;
    }
    if (c == '#' && is_letter(peek(1))) {
        read();
        token.text = read_word();
        token.name = Name::intern(token.text.c_str());
        token.kind = Token::NAME;
        return;
    }

    token.kind = Token::SIGN;
    // Tried before single signs, or `<=` would become `<` and `=`. The two characters must touch:
    // `( )` gives two signs.
    for (const char* pair : {"#[", "()", "==", "!=", "<=", ">="}) {
        if (c != pair[0] || peek(1) != pair[1]) continue;
        read();
        read();
        token.text = pair;
        return;
    }
    token.text = static_cast<char>(read());
    token.blankAfter = is_blank(peek()) || peek() < 0;
    // strchr also finds the 0 that ends its list, hence the separate test for it.
    if (!std::strchr("()[]{},.;=<>+-*/&", c) || c == 0) fail("unexpected character");
}

void Lexer::read_number() {
    std::string& text = token.text;
    auto digits = [&] {
        while (is_digit(peek())) text += static_cast<char>(read());
    };
    token.kind = Token::INTEGER;
    digits();
    // A dot without a digit after it is left for the next token.
    if (peek() == '.' && is_digit(peek(1))) {
        token.kind = Token::FLOAT;
        text += static_cast<char>(read());
        digits();
    }
    const bool hasSign = peek(1) == '+' || peek(1) == '-';
    if ((peek() == 'e' || peek() == 'E') && is_digit(peek(hasSign ? 2 : 1))) {
        token.kind = Token::FLOAT;
        read();
        text += 'e';
        if (hasSign && read() == '-') text += '-';
        digits();
    }
    std::from_chars(text.data(), text.data() + text.size(), token.number);

    const std::string unit = read_word();
    double largest = std::numeric_limits<int>::max();
    if (token.kind == Token::FLOAT) {
        largest = std::numeric_limits<float>::max();
        token.number = static_cast<float>(token.number);  // infinite when out of range
    }
    if (unit == "f" || unit == "F" || unit == "t" || unit == "T") {
        const bool isFrames = unit == "f" || unit == "F";
        token.kind = Token::TIME;
        // With 160 ticks to a frame, `1.5f` gives 240.
        token.number = std::round(token.number * (isFrames ? GetTicksPerFrame() : 1));
        largest = std::numeric_limits<int>::max();
    } else if (!unit.empty()) {
        return fail("not a number: " + text + unit);
    }
    // Only the upper bound matters, since a minus is a sign of its own. So 2147483648 fails even
    // after a minus.
    if (!(token.number <= largest)) fail("the number is out of range: " + text);
}

void Lexer::read_string() {
    token.kind = Token::STRING;
    read();
    while (peek() != '"') {
        int c = read();
        if (c == '\\') {
            const int escaped = read();
            c = escaped == 'n' ? '\n' : escaped == 't' ? '\t' : escaped;
            // When the text ends right after the backslash, escaped is negative and the test below
            // reports an open string instead of an error.
            if (escaped >= 0 && !std::strchr("nt\"\\", escaped)) {
                return fail(std::string("unknown character after \\: ") + static_cast<char>(escaped));
            }
        }
        if (c < 0) {
            token.kind = Token::OPEN_STRING;  // the text ended inside
            return;
        }
        token.text += static_cast<char>(c);
    }
    read();
}
