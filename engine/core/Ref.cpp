#include "engine/core/Ref.h"

#include <memory>
#include <vector>

namespace Engine {
namespace {

/// Generations by slot, in blocks that never move, so that other threads may test a handle while slots are added.
struct Tickets {
    static constexpr uint32_t BlockSize = 4096, Blocks = 4096;
    std::unique_ptr<uint32_t[]> blocks[Blocks];
    std::vector<uint32_t> free;
    uint32_t used = 1; // slot 0 means none

    uint32_t& Generation(uint32_t slot) { return blocks[slot / BlockSize][slot % BlockSize]; }
    uint32_t Take()
    {
        if (!free.empty()) {
            const uint32_t slot = free.back();
            free.pop_back();
            return slot;
        }
        auto& block = blocks[used / BlockSize];
        if (!block)
            block = std::make_unique<uint32_t[]>(BlockSize);
        return used++;
    }
};

Tickets& All()
{
    static Tickets* tickets = new Tickets; // outlives every static that still holds a tracked object
    return *tickets;
}

} // namespace

bool LifeTicket::IsAlive() const { return slot != 0 && All().Generation(slot) == generation; }

Tracked::Tracked()
{
    ticket.slot = All().Take();
    ticket.generation = ++All().Generation(ticket.slot);
}

Tracked::~Tracked() { Expire(); }

void Tracked::Expire()
{
    if (ticket.slot == 0)
        return;
    ++All().Generation(ticket.slot);
    All().free.push_back(ticket.slot);
    ticket = {};
}

} // namespace Engine
