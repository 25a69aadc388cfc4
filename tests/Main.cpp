#include "game/common/CollapseBudget.h"

#include <gtest/gtest.h>

int main(int count, char** arguments)
{
    testing::InitGoogleTest(&count, arguments);
    Korvane::Gameplay::CollapseBudget::CountsTime = false;
    return RUN_ALL_TESTS();
}
