// The keys that the operator has pressed, on the scanner or on the screen. Whoever reads a panel notes them here. A
// start is kept until a wait for paper or the host takes it, or until a stack ends that had pages. A stop counts for
// the stack in work: one that came before it, or behind its end, is not for it.
#pragma once
#include <atomic>

class OperatorKeys {
public:
    // Any thread
    void NoteStart() { m_bStart = true; }
    void NoteStop() { m_bStop = true; }
    bool IsStopPressed() const { return m_bStop; }
    bool TakeStart() { return m_bStart.exchange(false); } // whoever takes a key sees to what it asks for
    bool TakeStop() { return m_bStop.exchange(false); }

    // The thread that scans. Each question for paper and each batch begins a stack, or goes on with the last one. That
    // has ended with the first error, be it that there is no paper, or when the host has dropped its pages.
    void BeginStack() {
        if (m_Stack != Stack::None) return;
        m_bStop = false;
        m_Stack = Stack::AskedFor;
    }
    void NotePage() { m_Stack = Stack::HasPages; }
    void EndStack() {
        if (m_Stack == Stack::HasPages) m_bStart = false;
        m_bStop = false;
        m_Stack = Stack::None;
    }

private:
    enum class Stack { None, AskedFor, HasPages };

    std::atomic<bool> m_bStart = false, m_bStop = false;
    Stack m_Stack = Stack::None;
};
