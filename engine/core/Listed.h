#pragma once
#include "engine/core/Component.h"

#include <vector>

namespace Engine {

/// A component whose kind keeps a list of those that are active, in the order in which they woke:
///     class Door : public Listed<Door> { ... };  for (const Ref<Door>& door : Door::All) ...
/// The list may hold expired entries while objects are being destroyed. A class that overrides `Enabled` or `Disabled` calls them
/// here, too.
template <class Kind, class Base = Component> class Listed : public Base {
public:
    static inline std::vector<Ref<Kind>> All;

protected:
    void Enabled() override { All.push_back(static_cast<Kind*>(this)); }
    void Disabled() override { std::erase(All, static_cast<Kind*>(this)); }
};

} // namespace Engine
