#pragma once
#include <algorithm>
#include <vector>

#include "glintory/AnimClock.h"

// A list of callbacks that they may change while it runs them. Call must not throw.
class TAnimCallbacks {
public:
    int32_t Add(const TAnimTickMethod& callback) {
        if (std::find(Callbacks.begin(), Callbacks.end(), callback) != Callbacks.end()) return arWasThere;
        Callbacks.push_back(callback);
        return arAdded;
    }

    template <class Condition>
    bool Remove(Condition condition) {
        bool found = false;
        for (TAnimTickMethod& callback : Callbacks)
            if (callback && condition(callback)) {
                callback = {};
                found = true;
            }
        if (!Running) DropEmpty();
        return found;
    }

    template <class Call>
    void Run(Call call) {
        Running++;
        const size_t count = Callbacks.size();  // those that are added now wait for the next frame
        for (size_t i = 0; i < count; i++)
            if (const TAnimTickMethod callback = Callbacks[i]) call(callback);
        if (!--Running) DropEmpty();
    }

    bool IsEmpty() const {
        return std::none_of(Callbacks.begin(), Callbacks.end(), [](const auto& callback) { return bool(callback); });
    }

private:
    void DropEmpty() {
        std::erase_if(Callbacks, [](const auto& callback) { return !callback; });
    }

    std::vector<TAnimTickMethod> Callbacks;
    int Running = 0;
};
