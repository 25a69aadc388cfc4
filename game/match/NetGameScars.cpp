#include "game/match/NetGame.h"
#include "game/run/LevelScars.h"

// Shots that fly while a machine still builds its level are too old to be played there. Once it is ready it says so, and hears
// what has changed: who has fallen, and which holes are in the walls.
namespace Korvane::Net {

using Gameplay::LevelScars::Scar;

namespace {

constexpr float Hardest = 1e4f; ///< than any material: a cap that is none

} // namespace

void NetGame::OnBuilt(uint64_t client, uint16_t number)
{
    if (number != stage.level || !arrived.insert(client).second) // who asks again and again would keep this machine busy
        return;
    if (Session.IsHost())
        for (const uint16_t enemy : enemies.Fallen())
            Session.SendTo(client, Begin(Msg::EnemyDead, LocalSlot).Put(enemy).Bytes(), Delivery::Sequenced);
    if (!Built)
        return;
    std::vector<Scar> holes;
    std::ranges::copy_if(Gameplay::LevelScars::Here(), std::back_inserter(holes),
                         [](const Scar& scar) { return scar.radius > 0; });
    for (size_t first = 0; first < holes.size(); first += ScarsPerPacket) {
        const auto part = std::span(holes).subspan(first, std::min<size_t>(ScarsPerPacket, holes.size() - first));
        ByteWriter message = Begin(Msg::Scars, LocalSlot).Put(stage.level).Put(static_cast<uint8_t>(part.size()));
        for (const auto& [world, a, b, radius, cap] : part)
            message.Put(world).Put(a).Put(b).Put(radius).Put(std::min(cap, Hardest));
        Session.SendTo(client, message.Bytes(), Delivery::Fragmented);
    }
}

void NetGame::OnScars(NetReader& message, std::span<const std::byte> whole, uint64_t sender)
{
    constexpr float Largest = 8; // metres, of what any weapon leaves
    const auto level = message.Read<uint16_t>();
    std::vector<Scar> holes(message.Read<uint8_t>());
    for (Scar& hole : holes) {
        hole.world = message.Read<uint32_t>();
        hole.a = message.Point();
        hole.b = message.Point();
        hole.radius = std::clamp(message.Number(), 0.0f, Largest);
        hole.cap = std::max(message.Number(), 1.0f);
    }
    if (!Built || level != stage.level)
        return;
    if (Session.IsHost())
        Relay(whole, Delivery::Fragmented, sender);
    Gameplay::LevelScars::Add(holes);
}

} // namespace Korvane::Net
