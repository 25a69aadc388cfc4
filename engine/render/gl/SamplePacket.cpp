#include "engine/render/gl/SamplePacket.h"

#include "engine/core/ByteReader.h"
#include "engine/render/ShaderFile.h"

#include <bit>

namespace Engine {
namespace {

using Bytes = std::shared_ptr<const std::vector<std::byte>>;

/// Writes whatever it is shown, or fills that from what another one has written.
class Porter {
public:
    Porter() = default;
    explicit Porter(std::span<const std::byte> packet) : reader(packet), reads(true) {}

    std::vector<std::byte> written;

    template <class T>
    requires std::is_trivially_copyable_v<T>
    void Carry(T& value)
    {
        using Raw = std::array<std::byte, sizeof(T)>;
        if (!reads) {
            const Raw raw = std::bit_cast<Raw>(value);
            written.insert(written.end(), raw.begin(), raw.end());
            return;
        }
        Raw raw;
        std::ranges::copy(reader.Take(raw.size()), raw.begin());
        value = std::bit_cast<T>(raw);
    }
    template <class T> void Carry(std::vector<T>& list, const T& blank = {})
    {
        size_t count = list.size();
        Carry(count);
        list.resize(count, blank);
        for (T& entry : list)
            Carry(entry);
    }
    void Carry(std::string& text)
    {
        std::vector<char> letters(text.begin(), text.end());
        Carry(letters);
        text.assign(letters.begin(), letters.end());
    }
    void Carry(const ShaderFile*& shader)
    {
        std::string name = shader && !reads ? shader->name : "";
        Carry(name);
        shader = name.empty() ? nullptr : ShaderFile::Find(name);
    }
    void Carry(Bytes& bytes)
    {
        std::vector<std::byte> copy = bytes ? *bytes : std::vector<std::byte>{};
        Carry(copy);
        bytes = std::make_shared<const std::vector<std::byte>>(std::move(copy));
    }

    void Carry(DrawBatch& batch)
    {
        const ShaderFile* shader = batch.shader;
        Carry<DrawBatch>(batch); // with an address that means nothing over there
        Carry(shader);
        batch.shader = shader;
    }
    void Carry(MeshUpload& mesh)
    {
        Carry(mesh.id), Carry(mesh.layout), Carry(mesh.stride), Carry(mesh.wideIndices);
        Carry(mesh.vertices), Carry(mesh.indices);
    }
    void Carry(TextureUpload& texture)
    {
        size_t size = texture.pixels ? texture.pixels->size() : 0;
        Carry(texture.id), Carry(texture.size), Carry(texture.options), Carry(size);
        if (reads)
            texture.pixels = std::make_shared<const std::vector<std::byte>>(size);
    }
    void Carry(Surroundings& around)
    {
        Carry(around.sky), Carry(around.horizon), Carry(around.ground);
        Carry(around.fog), Carry(around.fogColor), Carry(around.fogDensity), Carry(around.reflections);
    }
    void Carry(FrameDescription& frame)
    {
        const ValueDescription value{""};
        Carry(frame.size), Carry(frame.scale), Carry(frame.isSharp), Carry(frame.seconds), Carry(frame.around);
        Carry(frame.bloom), Carry(frame.distortion);
        Carry(frame.lamps), Carry(frame.views), Carry(frame.batches);
        Carry(frame.values, value), Carry(frame.globals, value), Carry(frame.numbers), Carry(frame.table);
        Carry(frame.meshes), Carry(frame.textures);
    }
    void Carry(Rehearsal::Sample& sample) { Carry(sample.name), Carry(sample.frame), Carry(sample.cells), Carry(sample.recipe); }

private:
    ByteReader reader{std::span<const std::byte>{}};
    bool reads = false;
};

} // namespace

std::vector<std::byte> Pack(const Rehearsal::Sample& sample)
{
    Porter porter;
    Rehearsal::Sample copy = sample;
    porter.Carry(copy);
    return std::move(porter.written);
}

Rehearsal::Sample Unpack(std::span<const std::byte> packet)
{
    Rehearsal::Sample sample;
    Porter(packet).Carry(sample);
    return sample;
}

} // namespace Engine
