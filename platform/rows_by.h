// Tables with one row for each value of an enum. One with a row too few or too many does not compile.
#pragma once

#include <array>
#include <cstddef>
#include <string_view>

// How many values an enum has that counts from 0. In the name of a function compilers write a value by its name, and a
// number without one as a cast: "(Fruit)7".
template <auto value>
consteval bool cvHasName() {
    const std::string_view function = __PRETTY_FUNCTION__;
    const char behindBracket = function[function.rfind(')') + 1];
    return behindBracket < '0' || behindBracket > '9';
}
template <typename Enum, std::size_t value = 0>
consteval std::size_t cvValueCount() {
    if constexpr (cvHasName<Enum(value)>())
        return cvValueCount<Enum, value + 1>();
    else
        return value;
}

// constexpr CVRowsBy<Fruit, Row> kFruits({{u"apple", red}, {u"pear", green}}), in the order of the enum;
// kFruits[fruit].
template <typename Enum, typename Row>
class CVRowsBy {
public:
    template <std::size_t count>
    constexpr explicit CVRowsBy(const Row (&rows)[count]) : m_rows(std::to_array(rows)) {
        static_assert(count == cvValueCount<Enum>(), "The table has one row for each value of the enum");
    }

    constexpr const Row& operator[](Enum value) const { return m_rows[std::size_t(value)]; }
    constexpr auto begin() const { return m_rows.begin(); }
    constexpr auto end() const { return m_rows.end(); }

private:
    std::array<Row, cvValueCount<Enum>()> m_rows;
};
