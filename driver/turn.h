// How far a page, its text or its image is turned: clockwise, by whole quarters
#pragma once

class Turn {
public:
    constexpr Turn() = default; // upright
    static constexpr Turn OfDegrees(int degrees) { return Turn(degrees / 90); }
    // Settings count the quarters from 1. Whatever is none of the four is upright.
    static constexpr Turn OfSetting(int value) { return Turn(value >= 1 && value <= 4 ? value - 1 : 0); }

    constexpr int Quarters() const { return m_Quarters; }
    constexpr int Degrees() const { return m_Quarters * 90; }
    constexpr int AsSetting() const { return m_Quarters + 1; }
    constexpr bool IsSideways() const { return m_Quarters % 2 != 0; }
    constexpr Turn Inverse() const { return Turn(-m_Quarters); }
    constexpr Turn operator+(Turn further) const { return Turn(m_Quarters + further.m_Quarters); }
    constexpr bool operator==(const Turn&) const = default;

private:
    explicit constexpr Turn(int quarters) : m_Quarters(quarters & 3) {}
    int m_Quarters = 0;
};
