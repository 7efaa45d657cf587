// One value for the front of a sheet and one for its back
#pragma once

template <class T> struct Sides {
    T front{}, back{};
    T& of(bool isFront) { return isFront ? front : back; }
    const T& of(bool isFront) const { return isFront ? front : back; }
};

struct FrontBackFlags {
    bool front = false, back = false;
    bool& of(bool isFront) { return isFront ? front : back; }
    bool IsAny() const { return front || back; }
    bool IsNone() const { return !IsAny(); }
    bool IsOne() const { return front != back; }
    bool IsBoth() const { return front && back; }
};
constexpr FrontBackFlags BothSidesOfSheet{.front = true, .back = true};
