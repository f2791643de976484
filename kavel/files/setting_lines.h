// Lines of the settings file: a name and a value.
#pragma once

#include <string>
#include <variant>

namespace kavel {

class IOProcessor;

struct Setting {
    const char* key;
    std::variant<int*, float*, std::string*> value;
};

void WriteSetting(const Setting& setting, IOProcessor& stream);
bool ReadSetting(const Setting& setting, const std::string& key, const std::string& value);  // false: another

bool IsSettingKey(const std::string& key, const char* name);
int ToSettingNumber(const std::string& text);  // 0 for what is no number

}  // namespace kavel
