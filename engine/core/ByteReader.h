#pragma once
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <stdexcept>
#include <string>
#include <type_traits>

namespace Engine {

/// Reads little-endian data from outside. It never reads past the end: too few bytes throw `EndOfData`.
class ByteReader {
public:
    struct EndOfData : std::runtime_error {
        EndOfData() : std::runtime_error("the data ends early") {}
    };

    explicit ByteReader(std::span<const std::byte> data) : rest(data) {}

    size_t Remaining() const { return rest.size(); }
    std::span<const std::byte> Take(size_t count)
    {
        if (count > rest.size())
            throw EndOfData();
        const auto taken = rest.first(count);
        rest = rest.subspan(count);
        return taken;
    }
    template <class T>
    requires std::is_arithmetic_v<T> T Read()
    {
        static_assert(std::endian::native == std::endian::little);
        T value;
        std::memcpy(&value, Take(sizeof value).data(), sizeof value);
        return value;
    }
    std::string Text(size_t length)
    {
        const auto bytes = Take(length);
        return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
    }

private:
    std::span<const std::byte> rest;
};

} // namespace Engine
