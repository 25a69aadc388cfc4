#include "game/common/CollapseBudget.h"

#include <gtest/gtest.h>

int main(int count, char** arguments)
{
    setenv("ALSOFT_DRIVERS", "null", 1); // read once, at the first sound: nobody's loudspeakers take part in tests
    testing::InitGoogleTest(&count, arguments);
    Korvane::Gameplay::CollapseBudget::CountsTime = false;
    return RUN_ALL_TESTS();
}
