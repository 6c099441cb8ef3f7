#pragma once
// Start-up and shut-down of the process-wide state.
//
// A unit that has something to set up once (a bound library, a table, a registered message) gives a start and a stop
// routine. Each folder lists those of its units in one table, in the order in which they need each other, in its
// Units.cpp; whoever stands on top names the tables from the lowest folder up. No global object does real work when
// the DLL is loaded, and DllMain does nothing: loading libraries or joining threads there can lock up the host.
#include <initializer_list>
#include <span>

struct TUnit {
    void (*Start)();
    void (*Stop)();  // may be null, as may Start
};
using TUnitTable = std::span<const TUnit>;

// Somebody who needs the units: a plug-in instance, a program's main. The first user in the process starts them all,
// the last one to go stops them in reverse. Belongs in the owner's first member, so that it goes last. UI thread only.
class TUnitsUser {
public:
    explicit TUnitsUser(std::initializer_list<TUnitTable> tables);
    TUnitsUser(const TUnitsUser&) = delete;
    TUnitsUser& operator=(const TUnitsUser&) = delete;
    ~TUnitsUser();
};

TUnitTable CoreUnits();  // the table of this folder
