#pragma once
#include <cstddef>
#include <cstdint>
#include <type_traits>

namespace Engine {

/// The slot by which handles find out whether their target still exists.
struct LifeTicket {
    uint32_t slot = 0, generation = 0;

    bool IsAlive() const;
    bool operator==(const LifeTicket&) const = default;
};

/// Anything a `Ref` can point to: scene objects and components.
class Tracked {
public:
    Tracked();
    virtual ~Tracked();
    Tracked(const Tracked&) = delete;
    Tracked& operator=(const Tracked&) = delete;

    LifeTicket Ticket() const { return ticket; }

private:
    friend class Stage;
    void Expire(); ///< every `Ref` reads as none from now on, though the memory may live until running calls have returned

    LifeTicket ticket;
};

/// A reference that reads as none once its target is destroyed. Copy it, store it, compare it freely.
template <class T> class Ref {
public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    Ref(T* to) : target(to), ticket(to ? static_cast<const Tracked*>(to)->Ticket() : LifeTicket{}) {}
    Ref(T& to) : Ref(&to) {}
    template <class U>
    requires std::is_convertible_v<U*, T*> Ref(const Ref<U>& other) : Ref(other.Get()) {}

    T* Get() const { return target && ticket.IsAlive() ? target : nullptr; }
    T* operator->() const { return Get(); }
    T& operator*() const { return *Get(); }
    explicit operator bool() const { return Get() != nullptr; }
    bool operator==(const Ref& other) const { return Get() == other.Get(); }
    bool operator==(const T* other) const { return Get() == other; }
    bool operator==(std::nullptr_t) const { return Get() == nullptr; }

private:
    T* target = nullptr;
    LifeTicket ticket;
};

} // namespace Engine
