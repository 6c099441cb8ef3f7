/*
 * Reads an id from its 32 digits in groups of 8, 4, 4 and eight times 2, the fields of a GUID.
 */
#include "hosting/vst3/api/Base.h"

#include <charconv>

namespace vst3 {

static uint32_t HexNumber(std::string_view digits) {
    uint32_t value = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value, 16);
    // Characters left over make the whole group 0: "12G4" gives 0, not 0x12.
    return error == std::errc() && end == digits.data() + digits.size() ? value : 0;
}

bool FUID::FromString(std::string_view text) {
    if (text.size() != 32) return false;
    Id.Data1 = HexNumber(text.substr(0, 8));
    Id.Data2 = uint16_t(HexNumber(text.substr(8, 4)));
    Id.Data3 = uint16_t(HexNumber(text.substr(12, 4)));
    for (size_t i = 0; i < 8; ++i) Id.Data4[i] = uint8_t(HexNumber(text.substr(16 + i * 2, 2)));
    return true;
}

}  // namespace vst3
