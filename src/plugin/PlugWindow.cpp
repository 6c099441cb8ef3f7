#include "plugin/PlugWindow.h"

const TKnobRange& KnobRange(TKnob knob) {
    static constexpr TKnobRange ranges[NumKnobs] = {
        {0, 1000, 1000, "^b^aDry level"},
        {0, 1000, 500, "^b^aWet level"},
        {-1000, 1000, 0, "^b^aInput stereo separation"},
        {-1000, 1000, 0, "^b^aWet stereo separation"},
        {0, 1000, 0, ""},
        {0, 1000, 0, ""},
        {-1000, 1000, 0, ""},
        {0, 1000, 1000, ""},
        {0, 1, 0, ""},
    };
    return ranges[int(knob)];
}
