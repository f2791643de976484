/*
 * Cuts a stream into lines and lines into words. ReadLine keeps the line as text and hands it to
 * Split, which refills tokens; ReadLineWithTokens repeats this until a line yields a word.
 * isInComment carries over from one line to the next, so a long comment is followed across calls.
 */
#include "kavel/workbench/token_line.h"

#include <charconv>

namespace kavel {

bool CTokenLine::ReadLine() {
    std::string line;
    if (!std::getline(file, line)) return false;
    if (line.ends_with('\r')) line.pop_back();
    // Has to come before Split, which may change isInComment: a line that opens a comment still
    // keeps its text.
    text = isInComment ? "" : line;
    Split(line);
    return true;
}

bool CTokenLine::ReadLineWithTokens() {
    while (ReadLine()) {
        if (!tokens.empty()) return true;
    }
    return false;
}

void CTokenLine::Split(const std::string& line) {
    tokens.clear();
    size_t i = 0;
    while (i < line.size()) {
        if (isInComment) {
            const size_t end = line.find("*/", i);
            if (end == std::string::npos) return;
            isInComment = false;
            i = end + 2;
        } else if (line[i] == ' ' || line[i] == '\t') {
            ++i;
        } else if (line[i] == '#' || line.compare(i, 2, "//") == 0) {
            return;
        } else if (line.compare(i, 2, "/*") == 0) {
            isInComment = true;
            i += 2;
        } else {
            // Quotes count at the start of a word: a "b c" d gives three words. A quote left open
            // runs to the end of the line.
            const bool isQuoted = line[i] == '"';
            if (isQuoted) ++i;
            const size_t end = std::min(line.find_first_of(isQuoted ? "\"" : " \t", i), line.size());
            tokens.push_back(line.substr(i, end - i));
            i = end + 1;
        }
    }
}

bool CTokenLine::GetInt(int i, int& value) const {
    const std::string& token = tokens.at(i);
    return std::from_chars(token.data(), token.data() + token.size(), value).ec == std::errc();
}

std::string CTokenLine::JoinTokens() const {
    std::string joined;
    for (const std::string& token : tokens) joined += (joined.empty() ? "" : " ") + token;
    return joined;
}

}  // namespace kavel
