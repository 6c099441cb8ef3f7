#pragma once
// What happens during a block, as lists that a plug-in reads and fills: parameter values and notes. They keep their
// memory when they are cleared, so that a list in use allocates nothing any more. One thread at a time.
#include <vector>

#include "hosting/vst3/api/Component.h"
#include "hosting/vst3/VST3Object.h"

// The values of one parameter, in the order of their frames.
class TVST3ParamValueQueue final : public TVST3Object<vst3::IParamValueQueue> {
public:
    void Start(vst3::ParamID id);  // without points
    void Reserve(int points) { Points.reserve(size_t(points)); }

    vst3::ParamID getParameterId() override { return Id; }
    int32_t getPointCount() override { return int32_t(Points.size()); }
    vst3::TResult getPoint(int32_t index, int32_t* offset, double* value) override;
    vst3::TResult addPoint(int32_t offset, double value, int32_t* index) override;  // replaces one at the same frame

private:
    struct TPoint {
        int32_t Offset;
        double Value;
    };
    vst3::ParamID Id = vst3::NoParamId;
    std::vector<TPoint> Points;
};

class TVST3ParameterChanges final : public TVST3Object<vst3::IParameterChanges> {
public:
    void Clear() { Used = 0; }
    void Reserve(int parameters);

    int32_t getParameterCount() override { return int32_t(Used); }
    TVST3ParamValueQueue* getParameterData(int32_t index) override;
    TVST3ParamValueQueue* addParameterData(const vst3::ParamID* id, int32_t* index) override;

private:
    std::vector<THostRef<TVST3ParamValueQueue>> Queues;  // those in use come first
    size_t Used = 0;
};

class TVST3EventList final : public TVST3Object<vst3::IEventList> {
public:
    void Clear() { Events.clear(); }
    void Swap(TVST3EventList& other) { Events.swap(other.Events); }

    int32_t getEventCount() override { return int32_t(Events.size()); }
    vst3::TResult getEvent(int32_t index, vst3::Event* event) override;
    vst3::TResult addEvent(vst3::Event* event) override;

private:
    std::vector<vst3::Event> Events;
};
