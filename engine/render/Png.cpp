#include "engine/render/Png.h"

#include <png.h>

namespace Engine::Png {

Picture Read(std::span<const std::byte> file)
{
    constexpr uint32_t Largest = 16384; // a broken header must not ask for all memory
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&image, file.data(), file.size()))
        return {};
    image.format = PNG_FORMAT_RGBA;
    Picture picture;
    if (image.width <= Largest && image.height <= Largest) {
        picture.size = {static_cast<int>(image.width), static_cast<int>(image.height)};
        picture.pixels.resize(PNG_IMAGE_SIZE(image));
    }
    if (picture.pixels.empty() || !png_image_finish_read(&image, nullptr, picture.pixels.data(), 0, nullptr))
        picture = {};
    png_image_free(&image);
    return picture;
}

bool Write(const std::string& path, const Picture& picture, bool withAlpha)
{
    std::vector<uint8_t> bytes = picture.pixels;
    if (!withAlpha) {
        bytes.clear();
        for (size_t i = 0; i + 3 < picture.pixels.size(); i += 4)
            bytes.insert(bytes.end(), &picture.pixels[i], &picture.pixels[i] + 3);
    }
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = static_cast<uint32_t>(picture.size.x);
    image.height = static_cast<uint32_t>(picture.size.y);
    image.format = withAlpha ? PNG_FORMAT_RGBA : PNG_FORMAT_RGB;
    return !bytes.empty() && png_image_write_to_file(&image, path.c_str(), 0, bytes.data(), 0, nullptr) != 0;
}

} // namespace Engine::Png
