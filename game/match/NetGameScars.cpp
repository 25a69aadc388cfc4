#include "game/match/NetGame.h"
#include "game/run/LevelScars.h"
#include "game/sectors/SectorAlarmManager.h"

// Shots that fly while a machine still builds its level are too old to be replayed there. Once it is ready it says so, and is
// sent what has changed: the fallen enemies, the alarms, and the holes in the walls.
namespace Korvane::Net {

void NetGame::OnBuilt(uint64_t client, uint16_t number)
{
    if (number != stage.level || !arrived.insert(client).second) // a peer who asks again and again would keep this machine busy
        return;
    if (Session.IsHost()) {
        for (const uint16_t enemy : enemies.Fallen())
            SendTo(client, EnemyDead{enemy});
        for (const Vec3 at : Sandbox::SectorAlarmManager::Standing())
            SendTo(client, SectorAlarm{at});
    }
    if (!Built)
        return;
    std::vector<Scar> holes;
    std::ranges::copy_if(Gameplay::LevelScars::Here(), std::back_inserter(holes),
                         [](const Scar& scar) { return scar.radius > 0; });
    InPackets(holes, Scars::Most, [&](auto part) { SendTo(client, Scars{stage.level, std::move(part)}); });
}

void NetGame::OnScars(const Scars& heard, std::span<const std::byte> whole, uint64_t sender)
{
    if (!Built || heard.level != stage.level)
        return;
    if (Session.IsHost())
        Relay(whole, sender);
    Gameplay::LevelScars::Add(heard.holes);
}

} // namespace Korvane::Net
