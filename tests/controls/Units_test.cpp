// Starts what painted controls need: fonts, the vector renderer, the animation clock.
#include <gtest/gtest.h>

#include <vector>

#include "controls/Units.h"
#include "core/Units.h"
#include "graphics/Units.h"
#include "ui/Units.h"

namespace {

class TControlUnits : public testing::Environment {
public:
    void SetUp() override {
        for (const TUnitTable& table : {GraphicsUnits(), UiUnits(), ControlUnits()})
            for (const TUnit& unit : table) {
                if (unit.Start) unit.Start();
                Running.push_back(unit);
            }
    }
    void TearDown() override {
        for (; !Running.empty(); Running.pop_back())
            if (Running.back().Stop) Running.back().Stop();
    }

private:
    std::vector<TUnit> Running;
};
[[maybe_unused]] testing::Environment* const environment = testing::AddGlobalTestEnvironment(new TControlUnits);

}  // namespace
