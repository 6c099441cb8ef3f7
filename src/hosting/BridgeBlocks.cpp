/*
 * Finds the bus tables, which lie kind after kind behind the parameters and programs, from counts
 * cut to the view's room.
 */
#include "hosting/BridgeBlocks.h"

size_t TPluginTables::BusesAt(int kind) const {
    size_t result = ProgramsAt() + size_t(ProgramCount()) * sizeof(TProgramEntry);
    for (int i = 0; i < kind; ++i) result += size_t(BusCount(i)) * sizeof(TPluginBusInfo);
    return result;
}

TPluginBusInfo* TPluginTables::Bus(int kind, int index) const {
    return Entry<TPluginBusInfo>(BusesAt(kind), index, BusCount(kind));
}
