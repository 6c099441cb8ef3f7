#pragma once
// The plug-in "bridge_plugin.dll", which the tests run in the bridge: a stereo amplifier that sends the same to a
// second pair of outputs, turned round. Its programs are three gains.
enum TTestParam {
    tpGain = 0,
    tpFault = 1,   // what Process does: see below
    tpLinked = 2,  // sets tpGain and tpFault, too, and tells the host
    tpCount = 3,
};
constexpr float tfNone = 0, tfCrash = 0.25f, tfHang = 0.5f;
