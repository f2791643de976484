/*
 * Turns a setting into a line such as "BeforeTraj=10" and back, with the type of the pointer in
 * the variant deciding how the value is written and read.
 */
#include "kavel/files/setting_lines.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdlib>

#include "kavel/engine/keys/io_processor.h"
#include "platform/windows/runtime.h"

namespace kavel {

void WriteSetting(const Setting& setting, IOProcessor& stream) {
    const auto text = [](auto* value) {
        if constexpr (std::is_same_v<decltype(value), std::string*>)
            return *value;
        else
            return std::to_string(*value);
    };
    stream.WriteString(std::string(setting.key) + "=" + std::visit(text, setting.value));
}

bool IsSettingKey(const std::string& key, const char* name) {
    return _stricmp(key.c_str(), name) == 0;
}

int ToSettingNumber(const std::string& text) {
    // Text behind the digits is ignored: "12abc" gives 12. Where long is wider than int,
    // 3000000000 becomes INT_MAX instead of wrapping round.
    return int(std::clamp<long>(std::strtol(text.c_str(), nullptr, 10), INT_MIN, INT_MAX));
}

// True means that the key matched, even if its value was no number and became 0.
bool ReadSetting(const Setting& setting, const std::string& key, const std::string& value) {
    if (!IsSettingKey(key, setting.key)) return false;
    if (int* const* number = std::get_if<int*>(&setting.value)) **number = ToSettingNumber(value);
    if (float* const* number = std::get_if<float*>(&setting.value)) {
        // strtof also accepts words such as "inf" and "nan"; these become 0.
        const float read = std::strtof(value.c_str(), nullptr);
        **number = std::isfinite(read) ? read : 0;
    }
    if (std::string* const* text = std::get_if<std::string*>(&setting.value)) **text = value;
    return true;
}

}  // namespace kavel
