#include "engine/core/Math.h"
