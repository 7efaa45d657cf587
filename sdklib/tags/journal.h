// What a setting has changed in others is taken back with its pushed copy, and what a dialog or the operator's viewer
// has changed at its Cancel. Each of them has a mark, which its changes bear.
#pragma once
#include <algorithm>
#include <atomic>
#include <mutex>
#include <set>
#include <utility>
#include <vector>

class SDKDriverBaseC;

class Journal {
public:
    static constexpr int NoMark = 0; // of changes that stay
    int Open() { return ++m_nOpen, ++m_LastMark; }
    bool IsOpen() const { return m_nOpen != 0; } // else nothing is noted
    int Note(int mark) {                         // a change; answers when it was made, in marks
        const std::lock_guard lock(m_Lock);
        m_Used.insert(mark);
        return m_LastMark;
    }
    bool Close(int mark) { // true: it has changes
        const std::lock_guard lock(m_Lock);
        --m_nOpen;
        return m_Used.erase(mark) != 0;
    }

private:
    std::atomic<int> m_nOpen = 0, m_LastMark = NoMark;
    std::mutex m_Lock;
    std::set<int> m_Used;
};

// Both close the mark. What somebody else has changed since stays as it is.
void TakeBackChanges(SDKDriverBaseC& driver, int mark);
void HandOverChanges(SDKDriverBaseC& driver, int mark, int heir);

// The changes of one setting, the latest last, each with the values that it has replaced
template <class Values> class ChangeLog {
public:
    void Add(int mark, int time, int version, Values before) {
        m_Changes.push_back({mark, time, version, std::move(before)});
        Unite(m_Changes.size() - 1);
    }
    void HandOver(int mark, int heir) {
        for (Change& change : m_Changes)
            if (change.mark == mark) change.mark = heir;
        for (size_t i = m_Changes.size(); i-- > 0;) Unite(i);
    }
    bool TakeBack(int mark, std::vector<Values>& versions) { // false: they stay as they are
        bool changed = false;
        for (size_t i = m_Changes.size(); i-- > 0;)
            if (m_Changes[i].mark == mark) changed |= Undo(i, versions[m_Changes[i].version]);
        return changed;
    }
    bool HasOthersSince(int mark) const {
        return std::ranges::any_of(m_Changes, [&](const Change& c) { return c.time >= mark && c.mark != mark; });
    }
    void Clear() { m_Changes.clear(); }

private:
    struct Change {
        int mark, time, version;
        Values before;
    };
    // The next change of the same version goes on from the values before this one; without one, they are back.
    bool Undo(size_t at, Values& now) {
        Change undone = std::move(m_Changes[at]);
        m_Changes.erase(m_Changes.begin() + at);
        for (; at < m_Changes.size(); ++at)
            if (m_Changes[at].version == undone.version) return std::swap(m_Changes[at].before, undone.before), false;
        return std::swap(now, undone.before), true;
    }
    // Of the changes of one mark, the latest stands for all.
    void Unite(size_t latest) {
        Values unused;
        for (size_t i = 0; i < latest; ++i)
            if (m_Changes[i].mark == m_Changes[latest].mark && m_Changes[i].version == m_Changes[latest].version)
                return void(Undo(i, unused));
    }
    std::vector<Change> m_Changes;
};
