#pragma once
#include "engine/core/ByteReader.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <vector>

/// How values travel between machines: little-endian, without padding. Anything read may come from a stranger: NaN and infinity
/// end the message.
///
/// A message lists its fields once, in the order in which they travel. Writing and reading both go through that list:
///
///     struct Hit {
///         uint8_t victim;
///         float harm;
///         Vec3 from;
///         void Fields(auto& wire) { wire(victim, Within{harm, 0, 250}, from); }
///     };
///
/// A message whose fields can contradict each other has a `bool IsSane() const`. If that says no, the message is refused.
namespace Korvane::Net {

// How a field travels where its type alone doesn't tell. What lies beyond a bound is sent and heard as the bound.

/// Travels as its type does.
template <class T> struct Within {
    T& value;
    std::type_identity_t<T> least, most;
};
/// An enumeration or a small number, in a byte.
template <class T> struct Byte {
    T& value;
    std::type_identity_t<T> most, least{};
};
/// Zero to one, in a byte.
struct Share {
    float& value;
};
/// A list, after its length in a `Count`. What a stranger sends beyond `most` is left out.
template <class Count, class List> struct Counted {
    List& list;
    size_t most;
};
template <class List> Counted<uint8_t, List> Few(List& list, size_t most = 255) { return {list, most}; }
template <class List> Counted<uint16_t, List> Many(List& list) { return {list, 65535}; }

class ByteWriter {
public:
    ByteWriter() { bytes.reserve(64); } // most messages are shorter

    template <class... Fields> void operator()(const Fields&... fields) { (Put(fields), ...); } ///< for a message's own `Fields`

    template <class T>
    requires std::is_arithmetic_v<T> ByteWriter& Put(T value) { return Append(std::as_bytes(std::span(&value, 1))); }
    ByteWriter& Put(Vec3 v) { return Put(v.x).Put(v.y).Put(v.z); }
    ByteWriter& Put(Quat turn);
    ByteWriter& Put(std::string_view text);
    ByteWriter& Put(std::span<const std::byte> raw); ///< with its length in two bytes
    ByteWriter& Put(Share share);
    template <class T> ByteWriter& Put(Within<T> field) { return Put(std::clamp<T>(field.value, field.least, field.most)); }
    template <class T> ByteWriter& Put(Byte<T> field)
    {
        return Put(static_cast<uint8_t>(std::clamp<T>(field.value, field.least, field.most)));
    }
    template <class Count, class List> ByteWriter& Put(Counted<Count, List> field)
    {
        Put(static_cast<Count>(field.list.size()));
        for (const auto& one : field.list)
            Put(one);
        return *this;
    }
    template <class Message>
    requires requires(Message message, ByteWriter wire) { message.Fields(wire); }
    ByteWriter& Put(const Message& message)
    {
        const_cast<Message&>(message).Fields(*this); // one list for both ways; this one changes nothing
        return *this;
    }

    const std::vector<std::byte>& Bytes() const { return bytes; }

private:
    ByteWriter& Append(std::span<const std::byte> raw) { return bytes.insert(bytes.end(), raw.begin(), raw.end()), *this; }

    std::vector<std::byte> bytes;
};

struct NotSane : std::runtime_error {
    NotSane() : std::runtime_error("it makes no sense") {}
};

class NetReader : public ByteReader {
public:
    using ByteReader::ByteReader;

    /// A whole message, or a part of one.
    template <class T> T Get()
    {
        T value{};
        Get(value);
        return value;
    }
    template <class... Fields> void operator()(Fields&&... fields) { (Get(fields), ...); } ///< for a message's own `Fields`

private:
    template <std::integral T> void Get(T& value) { value = Read<T>(); }
    void Get(bool& flag) { flag = Read<uint8_t>() != 0; }
    void Get(float& number); ///< finite, and no further than any level reaches
    void Get(Vec3& point) { (*this)(point.x, point.y, point.z); }
    void Get(Quat& turn);
    void Get(std::string& word);
    void Get(std::span<const std::byte>& raw) { raw = Take(Read<uint16_t>()); }
    void Get(Share share) { share.value = static_cast<float>(Read<uint8_t>()) / 255; }
    template <class T> void Get(Within<T> field)
    {
        Get(field.value);
        field.value = std::clamp<T>(field.value, field.least, field.most);
    }
    template <class T> void Get(Byte<T> field)
    {
        field.value = std::clamp<T>(static_cast<T>(Read<uint8_t>()), field.least, field.most);
    }
    template <class Count, class List> void Get(Counted<Count, List> field)
    {
        size_t left = std::min<size_t>(Read<Count>(), field.most);
        if constexpr (requires { field.list.reserve(left); })
            field.list.reserve(left);
        for (; left > 0; --left)
            field.list.insert(field.list.end(), Get<typename List::value_type>());
    }
    template <class Message>
    requires requires(Message message, NetReader wire) { message.Fields(wire); }
    void Get(Message& message)
    {
        message.Fields(*this);
        if constexpr (requires { message.IsSane(); })
            if (!message.IsSane())
                throw NotSane();
    }
};

/// Whether a number that counts up and wraps came later than another.
inline bool Newer(uint16_t next, uint16_t last) { return static_cast<int16_t>(next - last) > 0; }

} // namespace Korvane::Net
