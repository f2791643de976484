// What people read about functions and properties: the text stands beside each in its table, and from there
// goes into error messages, showProperties and the reference of everything that scripts can use.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

class Function;

struct FunctionHelp {
    const char* arguments = nullptr;  // as they are written: "rig part link:1"; "" for none, null: not told
    const char* purpose = "";
};

struct PropertyHelp {
    std::string name;
    std::string type;
    std::string purpose;
};

// A chapter of the reference: the functions of a table, or the properties of a kind of value.
class ReferenceChapter {
  public:
    template <class Row, std::size_t count>
    ReferenceChapter(const char* title, const Row (&table)[count]) : ReferenceChapter(title) {
        for (const Row& function : table) functions.push_back(&function);
    }
    // The list is made when it is asked for: names may not be known before.
    ReferenceChapter(const char* title, std::vector<PropertyHelp> (*list)()) : ReferenceChapter(title) {
        properties = list;
    }
    ~ReferenceChapter();
    ReferenceChapter(const ReferenceChapter&) = delete;
    ReferenceChapter& operator=(const ReferenceChapter&) = delete;

    const char* const title;
    std::vector<const Function*> functions;
    std::vector<PropertyHelp> (*properties)() = nullptr;

  private:
    explicit ReferenceChapter(const char* title);
};

// All chapters as Markdown: functions, then the settings of structs, then properties.
std::string write_reference();
