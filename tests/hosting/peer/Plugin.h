#pragma once
// The plug-in "bridge_plugin.dll", which the tests run in the bridge: a stereo amplifier that sends the same to a
// second pair of outputs, turned round. Its programs are three gains, and its latency grows with the rate. It tells its
// host about a parameter whenever that is allowed, so also while it is made and while it goes.
enum TTestParam {
    tpGain = 0,
    tpFault = 1,   // what Process does: see below
    tpLinked = 2,  // sets tpGain and tpFault, too, and tells the host
    tpLevel = 3,   // the first frame of the last block, told to the host during Process
    tpCount = 4,
};
constexpr int tcStrayCalls = 1;  // custom call: how often the editor was called by another thread than its own
constexpr float tfNone = 0, tfCrash = 0.25f, tfHang = 0.5f;
