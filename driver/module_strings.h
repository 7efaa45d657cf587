// The texts that the module carries: the names of its models and its error texts
#pragma once
#include "platform/module_exports.h"

std::span<const platform::ModuleString> ModuleStrings();
