#include "inspection/InspectionLimits.h"
