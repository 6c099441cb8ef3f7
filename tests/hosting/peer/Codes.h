#pragma once
// What the bridge's tests ask of the other process.
enum TPeerCode {
    peEcho = 0x5000,    // Value1 + 1, and the text reversed
    peNested = 0x5001,  // asks us back, with Value1 - 1, down to 0; each level adds 1 to Value2. Goes on for Value3 ms
    peGrow = 0x5002,    // makes the plug-in share Value1 bytes large and fills it with Value2
    peHang = 0x5003,
    peEnd = 0x5004,
    peThrow = 0x5005,
    peScribble = 0x5006,  // over all shared memory
    peSum = 0x5007,       // of the bytes of share Value1
    peShrink = 0x5008,    // asks for share Value1 to have one byte
};
