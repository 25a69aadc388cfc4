#pragma once
#include "engine/core/ByteReader.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <vector>

/// How values travel between machines: little-endian, nothing between them. What is read was sent by a stranger: numbers that are
/// none end the message.
namespace Korvane::Net {

class ByteWriter {
public:
    template <class T>
    requires std::is_arithmetic_v<T> ByteWriter& Put(T value)
    {
        const auto* from = reinterpret_cast<const std::byte*>(&value);
        bytes.insert(bytes.end(), from, from + sizeof value);
        return *this;
    }
    ByteWriter& Put(bool value) { return Put<uint8_t>(value); }
    ByteWriter& Put(Vec3 v) { return Put(v.x).Put(v.y).Put(v.z); }
    ByteWriter& Put(Quat turn);
    ByteWriter& Put(std::string_view text);
    ByteWriter& PutShare(float zeroToOne); ///< in a byte
    ByteWriter& Put(std::span<const std::byte> raw) { return bytes.insert(bytes.end(), raw.begin(), raw.end()), *this; }

    const std::vector<std::byte>& Bytes() const { return bytes; }

private:
    std::vector<std::byte> bytes;
};

struct NotSane : std::runtime_error {
    NotSane() : std::runtime_error("a number is none") {}
};

class NetReader : public ByteReader {
public:
    using ByteReader::ByteReader;

    float Number(); ///< finite, and no further than any level reaches
    Vec3 Point();
    Quat Turn();
    std::string Word(); ///< with its length
    float Share() { return static_cast<float>(Read<uint8_t>()) / 255; }
    bool Flag() { return Read<uint8_t>() != 0; }
    /// One of an enumeration's first `count` values; the last for all beyond.
    template <class E> E One(int count) { return static_cast<E>(std::min<int>(Read<uint8_t>(), count - 1)); }
};

/// Whether a number that counts up and wraps came later than another.
inline bool Newer(uint16_t next, uint16_t last) { return static_cast<int16_t>(next - last) > 0; }

} // namespace Korvane::Net
