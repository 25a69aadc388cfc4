#pragma once
#include "engine/render/Light.h"
#include "game/common/Korvane.h"

#include <memory>
#include <vector>

namespace Korvane::Facility {

/// The lamps of a level that pulse red in an escape. Copies share one list: rooms are furnished, and add their lamps, long
/// after the mission began.
class AlarmLamps {
public:
    AlarmLamps(std::vector<Ref<Light>> lamps = {}) : list(std::make_shared<std::vector<Ref<Light>>>(std::move(lamps))) {}
    AlarmLamps(std::initializer_list<Ref<Light>> lamps) : AlarmLamps(std::vector(lamps)) {}

    void Add(Light& lamp) const { list->push_back(lamp); }
    void Add(const AlarmLamps& others) const { list->insert(list->end(), others.list->begin(), others.list->end()); }
    size_t Count() const { return list->size(); }
    Light* operator[](size_t i) const { return (*list)[i].Get(); } ///< none once it is gone

private:
    std::shared_ptr<std::vector<Ref<Light>>> list;
};

} // namespace Korvane::Facility
