#pragma once
#include <cstddef>
#include <cstdint>
#include <ranges>
#include <vector>

namespace Engine {

/// Keeps a list of all live objects of a class, active or not, in no particular order. Joining and leaving cost next to nothing,
/// and unlike `FindAll` nothing is sorted: made for code that visits all of them in every frame.
template <class T> class Enrolled {
public:
    static auto All()
    {
        return std::views::transform(List(), [](Enrolled* member) { return static_cast<T*>(member); });
    }
    /// Grows in the order of creation and is never given twice.
    uint32_t Number() const { return number; }

protected:
    Enrolled() : number(++Last()), place(List().size()) { List().push_back(this); }
    ~Enrolled()
    {
        Enrolled* last = List().back();
        last->place = place;
        List()[place] = last;
        List().pop_back();
    }
    Enrolled(const Enrolled&) = delete;
    Enrolled& operator=(const Enrolled&) = delete;

private:
    static std::vector<Enrolled*>& List() // not of `T`: while it is being made or destroyed, an object is none
    {
        static auto* list = new std::vector<Enrolled*>; // outlives statics that still hold objects at exit
        return *list;
    }
    static uint32_t& Last()
    {
        static uint32_t last = 0;
        return last;
    }

    uint32_t number;
    size_t place;
};

} // namespace Engine
