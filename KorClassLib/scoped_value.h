// A variable that has another value until the scope ends, also after an error
#pragma once

template <class Variable, class Value> class ScopedValue {
public:
    ScopedValue(Variable& variable, Value value) : m_Variable(variable), m_Before(variable) { m_Variable = value; }
    ScopedValue(const ScopedValue&) = delete;
    ~ScopedValue() { m_Variable = m_Before; }

private:
    Variable& m_Variable;
    const Value m_Before;
};
