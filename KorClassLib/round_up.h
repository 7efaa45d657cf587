#pragma once
#include <type_traits>

// The next multiple of a step
template <class Number> constexpr Number RoundUp(Number value, std::type_identity_t<Number> step) {
    return (value + step - 1) / step * step;
}
