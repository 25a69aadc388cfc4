#include "game/net/NetBytes.h"

namespace Korvane::Net {

ByteWriter& ByteWriter::Put(Quat turn)
{
    for (const float part : {turn.x, turn.y, turn.z, turn.w})
        Put(static_cast<int16_t>(std::nearbyint(std::clamp(part, -1.0f, 1.0f) * 32767)));
    return *this;
}

ByteWriter& ByteWriter::Put(std::string_view text)
{
    size_t length = text.size();
    for (; length >= 128; length >>= 7)
        Put(static_cast<uint8_t>(length | 128));
    Put(static_cast<uint8_t>(length));
    return Append(std::as_bytes(std::span(text)));
}

ByteWriter& ByteWriter::Put(std::span<const std::byte> raw) { return Put(static_cast<uint16_t>(raw.size())).Append(raw); }

ByteWriter& ByteWriter::Put(Share share) { return Put(static_cast<uint8_t>(std::nearbyint(Clamp01(share.value) * 255))); }

void NetReader::Get(float& number)
{
    constexpr float Farthest = 1e5f;
    number = Read<float>();
    if (!(std::abs(number) <= Farthest))
        throw NotSane();
}

void NetReader::Get(Quat& turn)
{
    Vec4 parts;
    for (int i = 0; i < 4; ++i)
        parts[i] = static_cast<float>(Read<int16_t>()) / 32767;
    const float length = glm::length(parts);
    turn = length < 1e-4f ? NoTurn : Quat(parts.w / length, parts.x / length, parts.y / length, parts.z / length);
}

void NetReader::Get(std::string& word)
{
    constexpr size_t Longest = 1024;
    size_t length = 0;
    for (int shift = 0;; shift += 7) {
        const auto part = Read<uint8_t>();
        length |= static_cast<size_t>(part & 127) << shift;
        if (!(part & 128))
            break;
        if (shift >= 21)
            throw EndOfData();
    }
    if (length > Longest)
        throw EndOfData();
    word = Text(length);
}

} // namespace Korvane::Net
