#pragma once
#include "engine/core/Component.h"

#include <vector>

namespace Engine {

/// A component whose kind keeps a list of those that are active, in the order in which they woke:
///     class Door : public Listed<Door> { ... };  for (const Ref<Door>& door : Door::All) ...
/// Who walks it while things are destroyed may meet entries that have gone. A class that overrides `Enabled` or `Disabled` calls
/// them here, too.
template <class Kind, class Base = Component> class Listed : public Base {
public:
    static inline std::vector<Ref<Kind>> All;

protected:
    void Enabled() override { All.push_back(static_cast<Kind*>(this)); }
    void Disabled() override { std::erase(All, static_cast<Kind*>(this)); }
};

} // namespace Engine
