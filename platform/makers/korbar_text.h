// From the characters in a barcode to the text that was asked for
#pragma once
#include "platform/makers/korbar.h"
#include <optional>
#include <string>

namespace korbar {

// `read` has all that the bars hold: check digit, a Codabar's start and stop, an add-on behind a blank.
// No text: the check digit is wrong.
std::optional<std::string> ApplyOptions(std::string read, const TypeInfo& type);

} // namespace korbar
