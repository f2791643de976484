/*
 * Turns the text of a resource library into the tables of a Resources, and answers lookups in them
 * by module and id. ReadResources runs a Reader, which holds one line of tokens at a time: a line
 * at the margin starts a record, indented lines below it are its parts, and a record's reader
 * stops at the first line that isn't its own. The first failure is kept and ends the reading.
 * Lookups reach a module's tables through ResourcesOf, while accelerator tables are copied out and
 * get handles of their own.
 */
#include "platform/windows/resources.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstring>

#include "platform/windows/handle_table.h"
#include "platform/windows/icons.h"
#include "platform/windows/runtime.h"

namespace {

constexpr int highestId = 65535;
constexpr int largestSize = 10000;
constexpr int rowHeight = 14;  // of a control without a rectangle

// The flag keeps a quoted "12" apart from the id 12.
struct Token {
    std::string text;
    bool quoted = false;
};

struct Line {
    int number = 0;
    int indent = 0;
    std::vector<Token> tokens;
};

struct NamedKey {
    const char* name;
    int key;
};

// Names are compared exactly, so they must be in lower case. The numbers are Windows virtual-key
// codes, in keeping with the FVIRTKEY that ReadKey sets.
constexpr NamedKey namedKeys[] = {
    {"backspace", 8}, {"tab", 9},     {"enter", 13},  {"escape", 27},    {"space", 32}, {"pageup", 33},
    {"pagedown", 34}, {"end", 35},    {"home", 36},   {"left", 37},      {"up", 38},    {"right", 39},
    {"down", 40},     {"insert", 45}, {"delete", 46}, {"multiply", 106}, {"add", 107},  {"subtract", 109},
    {"divide", 111},  {";", 186},     {"=", 187},     {",", 188},        {"-", 189},    {".", 190},
    {"/", 191},       {"`", 192},     {"[", 219},     {"\\", 220},       {"]", 221},    {"'", 222},
};

// The number has to fill the whole text: 12x, an empty text, a leading plus and a value too large
// for an int all fail.
bool ReadInt(const std::string& text, int& value) {
    const char* end = text.data() + text.size();
    auto [stop, error] = std::from_chars(text.data(), end, value);
    return error == std::errc() && stop == end;
}

// Numbers with one separator between them, as in 16x15 and 0,0,380,8.
bool ReadInts(const std::string& text, char separator, std::vector<int*> values) {
    std::size_t start = 0;
    for (std::size_t i = 0; i < values.size(); ++i) {
        bool last = i + 1 == values.size();
        // The last number takes all that is left, so 16x15x3 fails on 15x3 when two are wanted.
        // With four wanted, 0,0,380 fails because no comma follows the third.
        std::size_t end = last ? text.size() : text.find(separator, start);
        if (end == std::string::npos || !ReadInt(text.substr(start, end - start), *values[i])) return false;
        start = end + 1;
    }
    return true;
}

// A letter or digit gives its upper case character code, so a is 65. A lone f is therefore the
// letter, while f5 gives 116. 0 means unknown.
int KeyNamed(const std::string& name) {
    if (name.size() == 1 && std::isalnum(static_cast<unsigned char>(name[0]))) return std::toupper(name[0]);
    int number;
    if (name.size() > 1 && name[0] == 'f' && ReadInt(name.substr(1), number) && number >= 1 && number <= 24)
        return 111 + number;
    for (const NamedKey& key : namedKeys) {
        if (name == key.name) return key.key;
    }
    return 0;
}

// Next replaces the current line, so a record's reader must take what it needs from the tokens
// before calling it.
class Reader {
  public:
    Reader(const std::string& text, Resources& into) : rest(text), resources(into) {}

    // Answers the error, or an empty text.
    std::string Read() {
        Next();
        while (error.empty() && !atEnd) ReadRecord();
        return error;
    }
    int LineNumber() const { return failedLine; }

  private:
    // Moves to the next line that holds anything.
    void Next() {
        while (error.empty()) {
            if (rest.empty()) {
                // The empty line has indent 0, which ends the loops over indented parts when the
                // text runs out.
                atEnd = true;
                line = {};
                return;
            }
            std::size_t end = std::min(rest.find('\n'), rest.size());
            std::string text = rest.substr(0, end);
            rest.erase(0, end + 1);
            ++lineNumber;
            // Set before Split so that a failure in there names this line.
            line = {lineNumber, 0, {}};
            Split(text);
            if (!line.tokens.empty()) return;
        }
    }

    void Split(const std::string& text) {
        std::size_t i = 0;
        while (i < text.size() && (text[i] == ' ' || text[i] == '\t')) ++i;
        // A tab counts as one character, like a space, so margins that look alike may differ.
        line.indent = static_cast<int>(i);
        // A # starts a comment only where a new word could begin; inside a word or a quoted text
        // it is an ordinary character.
        while (i < text.size() && text[i] != '#') {
            if (text[i] == ' ' || text[i] == '\t' || text[i] == '\r') {
                ++i;
            } else if (text[i] == '"') {
                i = ReadQuoted(text, i + 1);
            } else {
                std::size_t end = std::min(text.find_first_of(" \t\r\"", i), text.size());
                line.tokens.push_back({text.substr(i, end - i), false});
                i = end;
            }
        }
    }

    // Starts behind the opening quote and answers the place behind the closing one. After a
    // failure the answer is at or past the end of the text, which ends the loop in Split.
    std::size_t ReadQuoted(const std::string& text, std::size_t i) {
        Token token{"", true};
        for (; i < text.size() && text[i] != '"'; ++i) {
            if (text[i] != '\\') {
                token.text += text[i];
                continue;
            }
            // A backslash that ends the line yields 0 and fails like an unknown escape.
            char escaped = ++i < text.size() ? text[i] : 0;
            switch (escaped) {
                case 'n': token.text += '\n'; break;
                case 't': token.text += '\t'; break;
                case '"':
                case '\\': token.text += escaped; break;
                default: Fail("unknown character after \\"); return text.size();
            }
        }
        if (i >= text.size()) Fail("a text without its closing quote");
        line.tokens.push_back(std::move(token));
        return i + 1;
    }

    void Fail(const std::string& what) {
        // Callers may go on for some steps after a failure; what fails then must not hide the
        // cause.
        if (!error.empty()) return;
        error = what;
        failedLine = line.number;
    }

    bool Expect(std::size_t count) {
        if (line.tokens.size() != count) Fail("wrong number of words for " + line.tokens[0].text);
        return error.empty();
    }

    // The id at a place in the line.
    int Id(std::size_t place) {
        // A number comes back even after a failure. Define then stores nothing, so callers needn't
        // test it.
        int id = 0;
        if (place >= line.tokens.size() || line.tokens[place].quoted ||
            !ReadInt(line.tokens[place].text, id) || id < 0 || id > highestId)
            Fail("an id from 0 to 65535 expected");
        return id;
    }

    template <class Map, class Record>
    void Define(Map& map, int id, Record record, const char* kind) {
        if (!error.empty()) return;
        if (!map.emplace(id, std::move(record)).second)
            Fail(std::string(kind) + " " + std::to_string(id) + " is defined twice");
    }

    void Size(std::size_t place, int& width, int& height) {
        if (place >= line.tokens.size() || !ReadInts(line.tokens[place].text, 'x', {&width, &height}) ||
            width < 1 || height < 1 || width > largestSize || height > largestSize)
            Fail("a size such as 220x80 expected");
    }

    void ReadRecord() {
        // Parts are used up by their own record, so an indented line seen here comes first in the
        // text or follows a record that takes no parts.
        if (line.indent > 0) return Fail("a part without its record");
        if (line.tokens[0].quoted) return Fail("a record begins with its kind");
        const std::string kind = line.tokens[0].text;
        if (kind == "text")
            ReadText();
        else if (kind == "dialog")
            ReadDialog();
        else if (kind == "menu")
            ReadMenu();
        else if (kind == "strip")
            ReadStrip();
        else if (kind == "shape")
            ReadShape();
        else if (kind == "cursor")
            ReadCursor();
        else if (kind == "keys")
            ReadKeys();
        else
            Fail("unknown kind of record: " + kind);
    }

    void ReadText() {
        if (!Expect(3)) return;
        if (!line.tokens[2].quoted) return Fail("a text in double quotes expected");
        // Defined before Next, so that a duplicate is reported at its own line.
        Define(resources.texts, Id(1), line.tokens[2].text, "text");
        Next();
    }

    void ReadDialog() {
        int id = Id(1);
        DialogTemplate dialog;
        if (line.tokens.size() < 4 || !line.tokens[2].quoted)
            return Fail("dialog id \"title\" size expected");
        dialog.title = line.tokens[2].text;
        Size(3, dialog.width, dialog.height);
        for (std::size_t i = 4; i < line.tokens.size(); ++i) {
            const std::string& option = line.tokens[i].text;
            if (option == "page")
                dialog.page = true;
            else if (option == "hscroll")
                dialog.hscroll = true;
            else if (option == "vscroll")
                dialog.vscroll = true;
            else
                return Fail("unknown option: " + option);
        }
        // Tested before the controls are read, while the current line is still the dialog's own,
        // so that the message names it. Define would notice the duplicate too late for that.
        if (resources.dialogs.count(id)) return Fail("dialog " + std::to_string(id) + " is defined twice");
        std::set<int> used;
        int row = 0;
        for (Next(); error.empty() && line.indent > 0; Next()) {
            ControlTemplate control = ReadControl(dialog.width, row);
            // A control without a rectangle goes below the lowest edge so far: after one at 0 with
            // height 14 and one with 0,20,50,30, the next starts at 50.
            row = std::max(row, control.y + control.height);
            // The id -1 may stand on several controls of a dialog.
            if (control.id >= 0 && !used.insert(control.id).second)
                Fail("control " + std::to_string(control.id) + " stands twice in dialog " +
                     std::to_string(id));
            dialog.controls.push_back(std::move(control));
        }
        Define(resources.dialogs, id, std::move(dialog), "dialog");
    }

    // Begins with a row as wide as the dialog, placed below the earlier controls; a rectangle
    // among the words replaces it.
    ControlTemplate ReadControl(int dialogWidth, int row) {
        ControlTemplate control;
        control.y = row;
        control.width = dialogWidth;
        control.height = rowHeight;
        if (line.tokens[0].quoted) Fail("a control begins with its kind");
        control.kind = line.tokens[0].text;
        bool hasId = false, hasText = false;
        for (std::size_t i = 1; i < line.tokens.size(); ++i) {
            const Token& token = line.tokens[i];
            // The first quoted word is the text. A bare number counts as the id only while neither
            // id nor text has been seen, so the id must stand before the text.
            if (token.quoted && !hasText) {
                control.text = token.text;
                hasText = true;
            } else if (int id; !hasId && !hasText && !token.quoted && ReadInt(token.text, id) && id >= -1 &&
                               id <= highestId) {
                control.id = id;
                hasId = true;
            } else if (token.text == "default") {
                control.isDefault = true;
            } else if (token.text == "group") {
                control.startsGroup = true;
            } else if (token.text == "hidden") {
                control.hidden = true;
            } else if (token.text == "disabled") {
                control.disabled = true;
            } else if (!ReadInts(token.text, ',',
                                 {&control.x, &control.y, &control.width, &control.height}) ||
                       std::max(std::abs(control.x), std::abs(control.y)) > largestSize ||
                       control.width < 0 || control.height < 0 ||
                       std::max(control.width, control.height) > largestSize) {
                // Four proper numbers end here too if the size is negative or a value goes beyond
                // largestSize.
                Fail("not understood: " + token.text);
            }
        }
        return control;
    }

    void ReadMenu() {
        if (!Expect(2)) return;
        int id = Id(1);
        MenuTemplate menu;
        Next();
        ReadMenuItems(menu, 0);
        Define(resources.menus, id, std::move(menu), "menu");
    }

    void ReadMenuItems(MenuTemplate& menu, int outerIndent) {
        // The first line sets the margin for its menu. With a popup at 2 and its items at 4, a
        // line at 2 ends the inner call and continues the outer menu, while a line at 3 still
        // belongs to the popup and fails.
        const int indent = line.indent;
        while (error.empty() && line.indent > outerIndent) {
            if (line.indent != indent) return Fail("items of one menu stand at one margin");
            MenuTemplate item;
            const std::string kind = line.tokens[0].text;
            // With a wrong number of words, Expect fails and control falls through to the last
            // branch, whose own message is dropped because the first one is kept.
            if (kind == "popup" && Expect(2)) {
                item.text = line.tokens[1].text;
                Next();
                ReadMenuItems(item, indent);
            } else if (kind == "item" && Expect(3)) {
                item.kind = MenuTemplate::Item;
                item.id = Id(1);
                item.text = line.tokens[2].text;
                Next();
            } else if (kind == "line" && Expect(1)) {
                item.kind = MenuTemplate::Line;
                Next();
            } else {
                return Fail("popup, item or line expected");
            }
            menu.items.push_back(std::move(item));
        }
    }

    void ReadStrip() {
        if (!Expect(5)) return;
        StripTemplate strip;
        int image = Id(1);
        Size(3, strip.width, strip.height);
        if (!ReadInt(line.tokens[4].text, strip.count) || strip.count < 1 || strip.count > 1000)
            return Fail("the number of images expected");
        // 0 stands for no mask, whether written as - or as 0. It is read here because Next
        // replaces the line.
        const int mask = line.tokens[2].text == "-" ? 0 : Id(2);
        for (Next(); error.empty() && line.indent > 0; Next()) {
            if (!Expect(3) || line.tokens[0].text != "image") return Fail("image number \"shapes\" expected");
            strip.images[Id(1)] = line.tokens[2].text;
        }
        Define(resources.strips, image, strip, "strip");
        // The image strip has been stored as a copy by now, so the flag marks the mask alone; both
        // have the same size, count and shapes.
        strip.isMask = true;
        if (mask) Define(resources.strips, mask, strip, "strip");
    }

    void ReadShape() {
        if (!Expect(3)) return;
        // An empty answer means that the shape is accepted. Shapes are stored under a name, not an
        // id.
        const std::string wrong = CheckShape(line.tokens[2].text);
        if (!wrong.empty()) return Fail("not understood: " + wrong);
        if (!resources.shapes.emplace(line.tokens[1].text, line.tokens[2].text).second)
            return Fail("the shape is there twice");
        Next();
    }

    void ReadCursor() {
        if (!Expect(2)) return;
        int id = Id(1);
        // The id in the set is all that is kept of a cursor, and all that HasCursor looks for.
        if (!resources.cursors.insert(id).second)
            return Fail("cursor " + std::to_string(id) + " is defined twice");
        Next();
    }

    void ReadKeys() {
        if (!Expect(2)) return;
        int id = Id(1);
        std::vector<ACCEL> keys;
        for (Next(); error.empty() && line.indent > 0; Next()) {
            if (!Expect(2)) return;
            keys.push_back(ReadKey(line.tokens[0].text, Id(1)));
        }
        Define(resources.keys, id, std::move(keys), "keys");
    }

    // Modifiers are cut off from the left: ctrl+shift+f5 adds FCONTROL and FSHIFT, and the
    // remaining f5 gives key 116. A plus at the very start is no separator and stays in the name.
    ACCEL ReadKey(std::string name, int command) {
        ACCEL key{FVIRTKEY, 0, command};
        for (std::size_t plus; (plus = name.find('+')) != std::string::npos && plus > 0;
             name.erase(0, plus + 1)) {
            std::string modifier = name.substr(0, plus);
            if (modifier == "ctrl")
                key.fVirt |= FCONTROL;
            else if (modifier == "shift")
                key.fVirt |= FSHIFT;
            else if (modifier == "alt")
                key.fVirt |= FALT;
            else
                Fail("unknown key: " + modifier);
        }
        key.key = KeyNamed(name);
        if (key.key == 0) Fail("unknown key: " + name);
        return key;
    }

    std::string rest;
    Resources& resources;
    Line line;
    int lineNumber = 0;
    int failedLine = 0;
    bool atEnd = false;
    std::string error;
};

template <class Map>
const typename Map::mapped_type* FindIn(const Resources* resources, const Map Resources::*map, int id,
                                        const char* kind) {
    if (!resources) return nullptr;
    auto found = (resources->*map).find(id);
    if (found != (resources->*map).end()) return &found->second;
    // A missing kind and id is reported once per process, whichever module was asked, so repeated
    // lookups don't flood the output.
    static std::set<std::string>& told = *new std::set<std::string>;
    std::string what = std::string(kind) + " " + std::to_string(id);
    if (told.insert(what).second) std::fprintf(stderr, "not in the resource library: %s\n", what.c_str());
    return nullptr;
}

// The pair of module and id leads back to the handle made earlier, so loading the same table again
// doesn't add another.
struct KeyTables {
    HandleTable<HACCEL, std::vector<ACCEL>> table;
    std::map<std::pair<HMODULE, int>, HACCEL> handles;
};

KeyTables& AllKeyTables() {
    static KeyTables& tables = *new KeyTables;
    return tables;
}

}  // namespace

// An error reads like name:12: what went wrong. The tables may then hold the records before it, so
// the caller must discard them, as LoadLibraryA does with its Module.
std::string ReadResources(const std::string& text, const std::string& fileName, Resources& into) {
    Reader reader(text, into);
    std::string error = reader.Read();
    if (!error.empty()) error = fileName + ":" + std::to_string(reader.LineNumber()) + ": " + error;
    return error;
}

// The answer points into the module's own tables, so it must not be used after the library is
// freed. The same holds for the menu and strip lookups.
const DialogTemplate* FindDialogTemplate(HMODULE module, int id) {
    return FindIn(ResourcesOf(module), &Resources::dialogs, id, "dialog");
}
const MenuTemplate* FindMenuTemplate(HMODULE module, int id) {
    return FindIn(ResourcesOf(module), &Resources::menus, id, "menu");
}
const StripTemplate* FindStripTemplate(HMODULE module, int id) {
    return FindIn(ResourcesOf(module), &Resources::strips, id, "strip");
}

// Doesn't go through FindIn, so asking for a missing cursor prints nothing.
bool HasCursor(HMODULE module, int id) {
    const Resources* resources = ResourcesOf(module);
    return resources && resources->cursors.count(id);
}

int LoadString(HMODULE module, int id, char* buffer, int size) {
    const std::string* text = FindIn(ResourcesOf(module), &Resources::texts, id, "text");
    return CopyText(buffer, size, text ? *text : "");
}

HACCEL LoadAccelerators(HMODULE module, int id) {
    const std::vector<ACCEL>* keys = FindIn(ResourcesOf(module), &Resources::keys, id, "keys");
    if (!keys) return nullptr;
    KeyTables& tables = AllKeyTables();
    auto [place, isNew] = tables.handles.try_emplace({module, id}, nullptr);
    // The copy keeps the accelerators usable after their library is freed.
    if (isNew) place->second = tables.table.Add(std::make_shared<std::vector<ACCEL>>(*keys));
    return place->second;
}

std::vector<ACCEL> AcceleratorsOf(HACCEL table) {
    auto keys = AllKeyTables().table.Find(table);
    return keys ? *keys : std::vector<ACCEL>();
}
