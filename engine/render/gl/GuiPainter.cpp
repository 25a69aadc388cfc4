#include "engine/render/gl/GuiPainter.h"

#include "engine/render/gl/GpuPrograms.h"
#include "engine/render/gl/GpuStore.h"

#include <epoxy/gl.h>

namespace Engine {

void GuiPainter::Open(uint32_t quadIndices)
{
    glGenVertexArrays(1, &array);
    glGenBuffers(1, &vertices);
    glBindVertexArray(array);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, quadIndices);
    for (GLuint place = 0; place < 3; ++place)
        glEnableVertexAttribArray(place);
}

void GuiPainter::Draw(const GuiDrawList& list, Int2 window, GpuPrograms& programs, const GpuStore& store)
{
    if (list.runs.empty())
        return;
    const GpuProgram& program = programs.Get(*ShaderFile::Find("Gui"), "#define GUI\n");
    glUseProgram(program.Name());
    program.Set("Window", {static_cast<float>(window.x), static_cast<float>(window.y)});
    glBindVertexArray(array);
    glBindBuffer(GL_ARRAY_BUFFER, vertices);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(list.vertices.size() * sizeof list.vertices[0]), list.vertices.data(),
                 GL_STREAM_DRAW);
    glActiveTexture(GL_TEXTURE0);
    for (const GuiDrawList::Run& run : list.runs) {
        const uint32_t texture = run.texture ? store.Texture(run.texture->Twin().Id()) : 0;
        glBindTexture(GL_TEXTURE_2D, texture ? texture : store.White());
        for (int done = 0; done < run.quads; done += GpuStore::QuadsPerCall) {
            const auto first = static_cast<uintptr_t>(run.firstQuad + done) * 4 * sizeof(GuiDrawList::Vertex);
            const auto at = [&](size_t offset) { return reinterpret_cast<const void*>(first + offset); };
            constexpr GLsizei Size = sizeof(GuiDrawList::Vertex);
            glVertexAttribPointer(0, 2, GL_FLOAT, GL_FALSE, Size, at(offsetof(GuiDrawList::Vertex, position)));
            glVertexAttribPointer(1, 2, GL_FLOAT, GL_FALSE, Size, at(offsetof(GuiDrawList::Vertex, uv)));
            glVertexAttribPointer(2, 4, GL_UNSIGNED_BYTE, GL_TRUE, Size, at(offsetof(GuiDrawList::Vertex, color)));
            glDrawElements(GL_TRIANGLES, std::min(run.quads - done, GpuStore::QuadsPerCall) * 6, GL_UNSIGNED_SHORT, nullptr);
        }
    }
}

} // namespace Engine
