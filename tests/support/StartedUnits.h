#pragma once
// Keeps units running for a whole test program, beside those of core, which always run:
//     [[maybe_unused]] testing::Environment* const units = testing::AddGlobalTestEnvironment(
//         new TStartedUnits({GraphicsUnits, UiUnits}));
#include <gtest/gtest.h>

#include <initializer_list>
#include <vector>

#include "core/Units.h"

class TStartedUnits : public testing::Environment {
public:
    explicit TStartedUnits(std::initializer_list<TUnitTable (*)()> tables) : Tables(tables) {}
    void SetUp() override {
        for (const auto table : Tables)
            for (const TUnit& unit : table()) {
                if (unit.Start) unit.Start();
                Running.push_back(unit);
            }
    }
    void TearDown() override {
        for (; !Running.empty(); Running.pop_back())
            if (Running.back().Stop) Running.back().Stop();
    }

private:
    const std::vector<TUnitTable (*)()> Tables;
    std::vector<TUnit> Running;
};
