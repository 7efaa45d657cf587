// Which part of its page a filter step is given
#pragma once

enum FilterStepFlags : int { FirstBlock = 1, LastBlock = 2, WholePage = 4 };
