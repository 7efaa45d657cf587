// The list type of the driver: nodes stay where they are while others come and go
#pragma once
#include <iterator>
#include <list>

template <class T> class CNodeList {
public:
    using Node = typename std::list<T>::iterator;

    T& AddTail(T value) { return m_Nodes.emplace_back(std::move(value)); }
    T& AddHead(T value) { return m_Nodes.emplace_front(std::move(value)); }
    Node RemoveNode(Node node) { return m_Nodes.erase(node); } // answers the next one
    void RemoveAll() { m_Nodes.clear(); }

    T& GetAt(int index) { return *std::next(m_Nodes.begin(), index); }
    const T& GetAt(int index) const { return *std::next(m_Nodes.begin(), index); }
    int GetCount() const { return static_cast<int>(m_Nodes.size()); }
    bool IsEmpty() const { return m_Nodes.empty(); }

    Node begin() { return m_Nodes.begin(); }
    Node end() { return m_Nodes.end(); }
    auto begin() const { return m_Nodes.begin(); }
    auto end() const { return m_Nodes.end(); }

private:
    std::list<T> m_Nodes;
};
