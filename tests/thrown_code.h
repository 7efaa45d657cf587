#pragma once

// The error code that an action throws; 0: none
template <class Action> int ThrownCode(Action action) {
    try {
        action();
        return 0;
    } catch (int code) {
        return code;
    }
}
