// Words of a text file, line by line. "#" and "//" begin a comment that ends with the line, "/*" one that
// ends with
// "*/". Blanks part words; in double quotes they belong to one.
#pragma once

#include <istream>
#include <string>
#include <vector>

namespace kavel {

class CTokenLine {
  public:
    explicit CTokenLine(std::istream& file) : file(file) {}

    bool ReadLine();            // false at the end of the file
    bool ReadLineWithTokens();  // passes over empty ones and comments

    int GetTokenCount() const { return int(tokens.size()); }
    bool GetInt(int i, int& value) const;  // false when the word is no number
    std::string JoinTokens() const;        // with single blanks

    // The line as it stands; empty within a comment that began earlier. What looks like a comment may be a
    // name: then nothing of it counts.
    const std::string& GetText() const { return text; }
    void TakeText() { isInComment = false; }

  private:
    void Split(const std::string& line);

    std::istream& file;
    std::string text;
    std::vector<std::string> tokens;
    bool isInComment = false;
};

}  // namespace kavel
