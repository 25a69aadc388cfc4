#include "engine/core/ComponentKinds.h"

#include "engine/core/SceneObject.h"

#include <algorithm>
#include <cxxabi.h>
#include <mutex>
#include <typeindex>
#include <unordered_map>

namespace Engine {

void LiveList::Remove(uint32_t serial, const Component& component)
{
    const auto at =
        std::lower_bound(entries.begin(), entries.end(), serial, [](const Entry& entry, uint32_t s) { return entry.serial < s; });
    if (at != entries.end() && at->component == &component)
        RemoveAt(static_cast<size_t>(at - entries.begin()));
}

void LiveList::RemoveAt(size_t index)
{
    entries[index].component = nullptr;
    ++gaps;
}

void LiveList::Tidy()
{
    if (gaps <= 16 || gaps * 2 <= entries.size()) // moving thousands for one gap isn't worth it
        return;
    std::erase_if(entries, [](const Entry& entry) { return !entry.component; });
    gaps = 0;
}

std::vector<std::unique_ptr<ComponentKind>>& ComponentKind::All()
{
    static auto* kinds = new std::vector<std::unique_ptr<ComponentKind>>; // outlives statics that still hold components
    return *kinds;
}

ComponentKind& KindOf(const std::type_info& type)
{
    static auto* byType = new std::unordered_map<std::type_index, ComponentKind*>;
    ComponentKind*& kind = (*byType)[type];
    if (!kind) {
        int status = 0;
        char* name = abi::__cxa_demangle(type.name(), nullptr, nullptr, &status);
        kind = ComponentKind::All().emplace_back(std::make_unique<ComponentKind>()).get();
        kind->name = name ? name : type.name();
        kind->number = ComponentKind::All().size() - 1;
        std::free(name);
    }
    return *kind;
}

const ComponentQuery& QueryOf(const std::type_info& type, void* (*cast)(Component&))
{
    static std::mutex asking;
    const std::lock_guard lock(asking);
    static auto* byType = new std::unordered_map<std::type_index, ComponentQuery>;
    return byType->try_emplace(type, cast).first->second;
}

void* FindFirst(const ComponentQuery& query)
{
    Component* first = nullptr;
    for (auto& kind : ComponentKind::All())
        for (auto [serial, component] : kind->live) {
            if (!component)
                continue;
            if (!query.Match(*component) || (first && first->serial < serial))
                break; // the class doesn't match at all, or all that follow are younger
            if (component->IsActive() && !component->IsCondemned()) {
                first = component;
                break;
            }
        }
    return first ? query.Match(*first) : nullptr;
}

void FindAll(const ComponentQuery& query, bool inactiveToo, const std::function<void(void*)>& found)
{
    std::vector<LiveList::Entry> matches;
    for (auto& kind : ComponentKind::All())
        for (auto [serial, component] : kind->live) {
            if (!component)
                continue;
            if (!query.Match(*component))
                break;
            if ((inactiveToo || component->IsActive()) && !component->IsCondemned())
                matches.push_back({serial, component});
        }
    std::sort(matches.begin(), matches.end(), [](auto& a, auto& b) { return a.serial < b.serial; });
    for (auto& match : matches)
        found(query.Match(*match.component));
}

void* ComponentQuery::Match(Component& component) const
{
    const size_t number = component.kind->number;
    if (number >= matches.size())
        return cast(component);
    const int8_t known = matches[number].load(std::memory_order_relaxed);
    void* const match = known < 0 ? nullptr : cast(component);
    if (known == 0)
        matches[number].store(match ? 1 : -1, std::memory_order_relaxed);
    return match;
}

} // namespace Engine
