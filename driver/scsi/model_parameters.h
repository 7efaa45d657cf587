// The parameter table of the models that this module drives
#pragma once
#include "sdklib/model/model_table.h"

std::span<const ModelTableEntry> ModelParameters();
