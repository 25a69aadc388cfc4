#pragma once
#include "engine/core/Ref.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <vector>

namespace Engine {

/// Calls its handlers in the order they subscribed. While it runs, handlers may subscribe, unsubscribe, destroy
/// anything or raise the same event again; one that is added during a call is first heard at the next. A handler
/// goes away with its owner.
template <class... Args> class Event {
public:
    using Handler = std::function<void(Args...)>;

    /// The returned number takes the handler back through `Remove`.
    int Add(Handler handler) { return Add(LifeTicket{}, false, std::move(handler)); }
    int Add(const Tracked& owner, Handler handler) { return Add(owner.Ticket(), true, std::move(handler)); }

    void Remove(int id)
    {
        for (auto& entry : entries)
            if (entry->id == id)
                entry->gone = true;
        Tidy();
    }
    void Remove(const Tracked& owner)
    {
        for (auto& entry : entries)
            if (entry->owned && entry->owner == owner.Ticket())
                entry->gone = true;
        Tidy();
    }
    void Clear()
    {
        for (auto& entry : entries)
            entry->gone = true;
        Tidy();
    }

    bool IsEmpty() const
    {
        return std::none_of(entries.begin(), entries.end(), [](auto& entry) { return entry->Hears(); });
    }

    void operator()(Args... args)
    {
        if (entries.empty())
            return;
        struct Depth {
            Event& event;
            explicit Depth(Event& e) : event(e) { ++event.running; }
            ~Depth()
            {
                if (--event.running == 0)
                    event.Tidy();
            }
        } depth{*this};
        const size_t count = entries.size();
        for (size_t i = 0; i < count; ++i) {
            const std::shared_ptr<Entry> entry = entries[i]; // keeps the handler whole while it unsubscribes itself
            if (entry->Hears())
                entry->handler(args...);
        }
    }

private:
    struct Entry {
        int id;
        LifeTicket owner;
        bool owned, gone;
        Handler handler;
        bool Hears() const { return !gone && (!owned || owner.IsAlive()); }
    };

    int Add(LifeTicket owner, bool owned, Handler handler)
    {
        Tidy();
        entries.push_back(std::make_shared<Entry>(Entry{++lastId, owner, owned, false, std::move(handler)}));
        return lastId;
    }
    void Tidy()
    {
        if (running == 0)
            std::erase_if(entries, [](auto& entry) { return !entry->Hears(); });
    }

    std::vector<std::shared_ptr<Entry>> entries;
    int lastId = 0, running = 0;
};

} // namespace Engine
