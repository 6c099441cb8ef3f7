#pragma once
// What two processes send each other over a bridge. The layout is the same for both; what arrives is as trustworthy as
// the plug-in that runs over there.
#include <cstring>

#include "hosting/PluginTypes.h"

constexpr uint32_t bkReply = 1;   // the sender waits for an answer
constexpr uint32_t bkWindow = 2;  // for the thread that owns the windows

#pragma pack(push, 1)
struct TBridgeMessage {
    int32_t Code = 0;
    int32_t Serial = 0;  // the same in a question and its answer
    uint32_t Kind = 0;
    int64_t Value1 = 0, Value2 = 0, Value3 = 0, Value4 = 0;
    uint8_t Reserved[8]{};
    uint8_t Data[1996]{};

    static constexpr size_t HeaderSize = 52, MaxText = 996;
    std::span<uint8_t> Bytes() { return {reinterpret_cast<uint8_t*>(this), sizeof *this}; }

    String GetText() const {
        wchar_t text[MaxText];
        std::memcpy(text, Data, sizeof text);
        return GetFixedText(text);
    }
    void SetText(std::wstring_view text) {
        text = text.substr(0, MaxText);
        std::memset(Data, 0, sizeof Data);
        std::memcpy(Data, text.data(), text.size() * sizeof text[0]);
    }
};
#pragma pack(pop)
static_assert(sizeof(TBridgeMessage) == 2048 && offsetof(TBridgeMessage, Data) == TBridgeMessage::HeaderSize);

// A parameter's value inside a message.
inline int64_t FloatToMessage(float value) {
    int32_t bits;
    std::memcpy(&bits, &value, sizeof bits);
    return bits;
}
inline float FloatFromMessage(int64_t value) {
    float result;
    std::memcpy(&result, &value, sizeof result);
    return result;
}

// The bridge's own messages; users of the bridge never see them.
enum TBridgeCode {
    bcHello = 0x100,
    bcConnected = 0x101,
    bcDisconnect = 0x102,
    bcResize = 0x104,  // Value1: the share, Value2: its new size. The answer has the size that it got
    bcReply = 0x200,
};

// The areas that both sides share; the numbers are part of their names. 1 and 2 are free.
enum TBridgeShare {
    bsMessages = 0,
    bsPlugin = 3,   // describes the plug-in; written where it runs
    bsProcess = 4,  // one message for each block of sound
    bsBlock = 5,    // that block
    bsState = 6,    // what to load, later states
    bsCustom = 7,   // data of calls that only one plug-in knows
};
