/*
 * Implements the lists of parameter values and notes for a block. Each parameter in use has one
 * queue, found by its id. Clearing the parameter changes just resets Used; the queues stay behind
 * it with their memory and are started afresh when needed again.
 */
#include "hosting/vst3/VST3Changes.h"

#include <algorithm>

using namespace vst3;

// ---- One parameter
void TVST3ParamValueQueue::Start(ParamID id) {
    Id = id;
    Points.clear();
}

TResult TVST3ParamValueQueue::getPoint(int32_t index, int32_t* offset, double* value) {
    if (index < 0 || size_t(index) >= Points.size()) return ResultFalse;
    SetIfWanted(offset, Points[size_t(index)].Offset);
    SetIfWanted(value, Points[size_t(index)].Value);
    return ResultOk;
}

TResult TVST3ParamValueQueue::addPoint(int32_t offset, double value, int32_t* index) {
    return AnswerPlugin([&] {
        // Keeps the points sorted: with points at 0 and 64, one at 32 gets index 1, while another
        // at 64 replaces the value there.
        auto point = std::find_if(Points.begin(), Points.end(), [&](const TPoint& p) { return p.Offset >= offset; });
        if (point != Points.end() && point->Offset == offset)
            point->Value = value;
        else
            point = Points.insert(point, {offset, value});
        SetIfWanted(index, int32_t(point - Points.begin()));
    });
}

// ---- All parameters
void TVST3ParameterChanges::Reserve(int parameters) {
    constexpr int usualPoints = 16;
    while (Queues.size() < size_t(parameters)) {
        Queues.push_back(NewHostObject<TVST3ParamValueQueue>());
        Queues.back()->Reserve(usualPoints);
    }
}

TVST3ParamValueQueue* TVST3ParameterChanges::getParameterData(int32_t index) {
    // Checked against Used, not the number of queues, since those beyond it hold points of earlier
    // blocks.
    return index >= 0 && size_t(index) < Used ? Queues[size_t(index)].get() : nullptr;
}

TVST3ParamValueQueue* TVST3ParameterChanges::addParameterData(const ParamID* id, int32_t* index) {
    // Set first, so that a failure leaves -1 in the index.
    SetIfWanted(index, -1);
    if (!id) return nullptr;
    size_t i = 0;
    while (i < Used && Queues[i]->getParameterId() != *id) ++i;
    if (i == Used) {
        // Makes a new queue just when no spare one is left.
        if (AnswerPlugin([&] { Reserve(int(Used + 1)); }) != ResultOk) return nullptr;
        // Start removes the points left from the queue's former use.
        Queues[Used++]->Start(*id);
    }
    SetIfWanted(index, int32_t(i));
    return Queues[i].get();
}

// ---- Notes
TResult TVST3EventList::getEvent(int32_t index, Event* event) {
    if (!event) return InvalidArgument;
    *event = {};
    // The event has been emptied by now, so a wrong index doesn't leave old contents in it.
    if (index < 0 || size_t(index) >= Events.size()) return ResultFalse;
    *event = Events[size_t(index)];
    return ResultOk;
}

TResult TVST3EventList::addEvent(Event* event) {
    if (!event) return InvalidArgument;
    // Appended in the order of the calls, without sorting.
    return AnswerPlugin([&] { Events.push_back(*event); });
}
