#pragma once
#include "game/common/Korvane.h"

#include <algorithm>
#include <initializer_list>
#include <vector>

namespace Korvane {

/// A small set that remembers in which order its values came.
template <class T> class InOrder {
public:
    InOrder() = default;
    InOrder(std::initializer_list<T> given)
    {
        for (const T& value : given)
            insert(value);
    }

    bool contains(const T& value) const { return std::ranges::find(values, value) != values.end(); }
    bool insert(const T& value) ///< false: it was there already
    {
        if (contains(value))
            return false;
        values.push_back(value);
        return true;
    }
    bool erase(const T& value) { return std::erase(values, value) > 0; }
    void clear() { values.clear(); }
    size_t size() const { return values.size(); }
    bool empty() const { return values.empty(); }
    auto begin() const { return values.begin(); }
    auto end() const { return values.end(); }
    bool operator==(const InOrder&) const = default;

private:
    std::vector<T> values;
};

} // namespace Korvane
