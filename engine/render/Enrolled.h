#pragma once
#include <cstddef>
#include <cstdint>
#include <vector>

namespace Engine {

/// Keeps a list of all live objects of a class, active or not, in no particular order. Joining and leaving it costs next
/// to nothing, however many there are.
template <class T>
class Enrolled {
public:
    static const std::vector<T*>& All() { return List(); }
    /// Grows in the order of creation and is never given twice.
    uint32_t Number() const { return number; }

protected:
    Enrolled() : number(++Last()), place(List().size()) { List().push_back(static_cast<T*>(this)); }
    ~Enrolled()
    {
        T* last = List().back();
        static_cast<Enrolled*>(last)->place = place;
        List()[place] = last;
        List().pop_back();
    }
    Enrolled(const Enrolled&) = delete;
    Enrolled& operator=(const Enrolled&) = delete;

private:
    static std::vector<T*>& List()
    {
        static auto* list = new std::vector<T*>; // outlives statics that still hold objects at exit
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
