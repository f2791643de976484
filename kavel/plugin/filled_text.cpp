/*
 * Fills placeholders from left to right; surplus values are dropped and surplus placeholders stay
 * in the text as they are.
 */
#include "kavel/plugin/filled_text.h"

#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"

namespace kavel {

std::string GetText(int id, std::initializer_list<std::string> values) {
    std::string text = LoadResourceCStr(id).Data();
    std::size_t from = 0;
    for (const std::string& value : values) {
        const std::size_t place = text.find("%s", from);
        if (place == std::string::npos) break;
        text.replace(place, 2, value);
        // Searching goes on behind the inserted value, so a "%s" inside it stays literal.
        from = place + value.size();
    }
    return text;
}

}  // namespace kavel
