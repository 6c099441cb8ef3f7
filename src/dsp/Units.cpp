#include "dsp/Units.h"

TUnitTable DspUnits() {
    return {};
}
