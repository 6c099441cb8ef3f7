#include "sample/Units.h"

#include "sample/Rex.h"
#include "sample/SmpLoader_MP3.h"
#include "sample/SmpLoader_Ogg.h"
#include "sample/SmpSaver_MP3.h"
#include "sample/WavPackDLL.h"

TUnitTable SampleUnits() {
    // The libraries are loaded when they are first needed.
    static constexpr TUnit units[] = {
        {nullptr, UnloadPellwickLibrary}, {nullptr, UnloadLAMELibrary}, {nullptr, UnloadWavPackLibrary},
        {nullptr, REXUnloadLibrary},      {nullptr, CloseMP3Codec},
    };
    return units;
}
