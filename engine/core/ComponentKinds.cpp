#include "engine/core/ComponentKinds.h"

#include "engine/core/SceneObject.h"

#include <algorithm>
#include <cxxabi.h>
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
    static auto* byType = new std::unordered_map<std::type_index, std::unique_ptr<ComponentQuery>>;
    auto& query = (*byType)[type];
    if (!query)
        query = std::make_unique<ComponentQuery>(ComponentQuery{cast, {}});
    return *query;
}

void* FindFirst(const ComponentQuery& query)
{
    Component* first = nullptr;
    for (auto& kind : ComponentKind::All())
        for (auto [serial, component] : kind->live) {
            if (!component)
                continue;
            if (!query.Match(*component) || (first && first->serial < serial))
                break; // the whole kind fails, or all that follow are younger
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
        matches.resize(number + 1);
    if (matches[number] == 0)
        matches[number] = cast(component) ? 1 : -1;
    return matches[number] > 0 ? cast(component) : nullptr;
}

} // namespace Engine
