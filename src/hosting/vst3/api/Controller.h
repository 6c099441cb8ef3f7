/*
 * Declares how the host reads and sets parameters, hears of edits made in the plug-in's editor,
 * and finds units and programs. Calls run both ways: the plug-in implements IEditController,
 * IMidiMapping, IUnitInfo and IProgramListData, the host IComponentHandler and IUnitHandler.
 * Parameters are addressed by ParamID; their index serves to list them.
 */
#pragma once
// The part of a plug-in that knows its parameters and programs.
#include "hosting/vst3/api/View.h"

namespace vst3 {

// A bit of ParameterInfo::Flags.
constexpr int32_t ParamIsProgramChange = 0x8000;

// The id and three texts end at 4 + 768 = 772; StepCount brings that to 776, a multiple of 8, so
// DefaultValue needs no padding.
struct ParameterInfo {
    ParamID Id;
    String128 Title, ShortTitle, Units;
    // 0 for a continuous parameter, otherwise one less than the number of values, so 1 is a
    // switch.
    int32_t StepCount;
    double DefaultValue;
    int32_t UnitId, Flags;
};
static_assert(sizeof(ParameterInfo) == 792);

// Bits that restartComponent can take together: 12 says that values and latency changed.
enum RestartFlags : int32_t {
    RestartReloadComponent = 1,
    RestartIOChanged = 2,
    RestartParamValuesChanged = 4,
    RestartLatencyChanged = 8,
    RestartParamTitlesChanged = 0x10,
};

// An edit is bracketed: beginEdit, performEdit as often as the value moves, then endEdit, with the
// same id throughout.
class IComponentHandler : public FUnknown {
public:
    static constexpr FUID Iid{0x93A0BEA3, 0x0BD045DB, 0x8E890B0C, 0xC1E46AC6};
    virtual TResult beginEdit(ParamID id) = 0;
    virtual TResult performEdit(ParamID id, double value) = 0;
    virtual TResult endEdit(ParamID id) = 0;
    virtual TResult restartComponent(int32_t flags) = 0;

protected:
    ~IComponentHandler() = default;
};

class IEditController : public IPluginBase {
public:
    static constexpr FUID Iid{0xDCD7BBE3, 0x7742448D, 0xA874AACC, 0x979C759E};
    // Gets the component's chunk, so that the parameters shown match the sound; setState gets the
    // controller's own. LoadVSTPreset calls them in this order.
    virtual TResult setComponentState(IBStream* state) = 0;
    virtual TResult setState(IBStream* state) = 0;
    virtual TResult getState(IBStream* state) = 0;
    virtual int32_t getParameterCount() = 0;
    virtual TResult getParameterInfo(int32_t index, ParameterInfo* info) = 0;
    virtual TResult getParamStringByValue(ParamID id, double value, wchar_t* text) = 0;  // a String128
    virtual TResult getParamValueByString(ParamID id, wchar_t* text, double* value) = 0;
    // Plain is the value in the parameter's own unit, normalized the one in 0..1 that
    // getParamNormalized and setParamNormalized use.
    virtual double normalizedParamToPlain(ParamID id, double value) = 0;
    virtual double plainParamToNormalized(ParamID id, double plain) = 0;
    virtual double getParamNormalized(ParamID id) = 0;
    virtual TResult setParamNormalized(ParamID id, double value) = 0;
    virtual TResult setComponentHandler(IComponentHandler* handler) = 0;
    virtual IPlugView* createView(const char* name) = 0;

protected:
    ~IEditController() = default;
};

// Beyond 0..127, so it can't be mistaken for a MIDI controller number.
constexpr int16_t ControllerPitchBend = 129;  // the numbers below are those of MIDI

class IMidiMapping : public FUnknown {
public:
    static constexpr FUID Iid{0xDF0FF9F7, 0x49B74669, 0xB63AB732, 0x7ADBF5E5};
    virtual TResult getMidiControllerAssignment(int32_t bus, int16_t channel, int16_t controller, ParamID* id) = 0;

protected:
    ~IMidiMapping() = default;
};

// ---- Units and their programs

struct UnitInfo {
    // ParentId makes the units a tree.
    int32_t Id, ParentId;
    String128 Name;
    int32_t ProgramListId;  // -1: none
};
static_assert(sizeof(UnitInfo) == 268);

struct ProgramListInfo {
    int32_t Id;
    String128 Name;
    int32_t ProgramCount;
};
static_assert(sizeof(ProgramListInfo) == 264);

// A program list has both an index and an id: getProgramListInfo takes the index, and the Id it
// fills in is what the calls for single programs take.
class IUnitInfo : public FUnknown {
public:
    static constexpr FUID Iid{0x3D4BD6B5, 0x913A4FD2, 0xA886E768, 0xA5EB92C1};
    virtual int32_t getUnitCount() = 0;
    virtual TResult getUnitInfo(int32_t index, UnitInfo* info) = 0;
    virtual int32_t getProgramListCount() = 0;
    virtual TResult getProgramListInfo(int32_t index, ProgramListInfo* info) = 0;
    virtual TResult getProgramName(int32_t listId, int32_t program, wchar_t* name) = 0;  // a String128
    virtual TResult getProgramInfo(int32_t listId, int32_t program, const char* attribute, wchar_t* value) = 0;
    virtual TResult hasProgramPitchNames(int32_t listId, int32_t program) = 0;
    virtual TResult getProgramPitchName(int32_t listId, int32_t program, int16_t pitch, wchar_t* name) = 0;
    virtual int32_t getSelectedUnit() = 0;
    virtual TResult selectUnit(int32_t unitId) = 0;
    virtual TResult getUnitByBus(int32_t mediaType, int32_t direction, int32_t bus, int32_t channel,
                                 int32_t* unitId) = 0;
    virtual TResult setUnitProgramData(int32_t listOrUnitId, int32_t program, IBStream* data) = 0;

protected:
    ~IUnitInfo() = default;
};

class IUnitHandler : public FUnknown {
public:
    static constexpr FUID Iid{0x4B5147F8, 0x4654486B, 0x8DAB30BA, 0x163A3C56};
    virtual TResult notifyUnitSelection(int32_t unitId) = 0;
    virtual TResult notifyProgramListChange(int32_t listId, int32_t program) = 0;

protected:
    ~IUnitHandler() = default;
};

class IProgramListData : public FUnknown {
public:
    static constexpr FUID Iid{0x8683B01F, 0x7B354F70, 0xA2651DEC, 0x353AF4FF};
    virtual TResult programDataSupported(int32_t listId) = 0;
    virtual TResult getProgramData(int32_t listId, int32_t program, IBStream* data) = 0;
    virtual TResult setProgramData(int32_t listId, int32_t program, IBStream* data) = 0;

protected:
    ~IProgramListData() = default;
};

}  // namespace vst3
