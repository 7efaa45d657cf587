// The models that this module drives, and their parameter table
#pragma once
#include "sdklib/model/model_table.h"

enum ScannerModel : int { TQ7730X = FIRST_MODEL, TQ3410, TQ5520 }; // the keys of their groups
std::span<const ModelTableEntry> ModelParameters();
