#include "core/Units.h"

#include <vector>

#include "core/AllTools.h"
#include "core/CvLibrary.h"
#include "core/DSP_IPP.h"
#include "core/SysTools.h"
#include "core/VistaUtil.h"
#include "core/WinTools.h"
#include "vcl/Application.h"

TUnitTable CoreUnits() {
    static constexpr TUnit units[] = {
        // In the order in which they need each other
        {StartForms, StopForms},
        {StartSysTools, nullptr},
        {StartVistaUtil, StopVistaUtil},
        {InitLibraryFolders, ClearLibraryFolders},
        {[] { BindIppFunctions(); }, UnloadIppLibrary},
        {StartAllTools, StopAllTools},
        {StartWinTools, nullptr},
    };
    return units;
}

static int users = 0;
static std::vector<TUnit> running;

static void StopUnits() {
    for (; !running.empty(); running.pop_back())
        if (running.back().Stop) running.back().Stop();
    running.shrink_to_fit();
}

TUnitsUser::TUnitsUser(std::initializer_list<TUnitTable> tables) {
    if (users == 0) {
        try {
            for (const TUnitTable& table : tables)
                for (const TUnit& unit : table) {
                    running.reserve(running.size() + 1);
                    if (unit.Start) unit.Start();
                    running.push_back(unit);
                }
        } catch (...) {
            StopUnits();
            throw;
        }
    }
    ++users;
}

TUnitsUser::~TUnitsUser() {
    if (--users == 0) StopUnits();
}
