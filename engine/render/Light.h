#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "engine/render/Enrolled.h"
#include "engine/render/ShaderValues.h"

#include <string_view>
#include <vector>

namespace Engine {

struct LampDescription;

/// A lamp. Light falls off with the square of the distance and smoothly to nothing at `range`.
///
/// Several systems write the same lamp: each has a factor or an override of its own by name, so that none undoes
/// another's. Factors are multiplied; of the overrides the latest holds until it is taken back. A lamp that is off
/// stays off.
class Light : public Component, public Enrolled<Light> {
public:
    Color color{1}; ///< as one would name it on a screen; the picture counts with linear light
    float intensity = 1;
    float range = 10;
    bool shadows = false;

    void Dim(std::string_view who, float factor);
    void Undim(std::string_view who);
    void Override(std::string_view who, Color toColor, float toIntensity);
    void Release(std::string_view who);

    Color ShownColor() const;       ///< with overrides
    static Vec3 Linear(Vec3 color); ///< what such a colour sends out
    float ShownIntensity() const;   ///< with overrides and factors

    virtual void Describe(LampDescription& lamp) const; ///< as it shines now

protected:
    Light() = default;
    Light(Color color, float intensity, float range) : color(color), intensity(intensity), range(range) {}

private:
    struct Factor {
        ValueName who;
        float factor;
    };
    struct Hold {
        ValueName who;
        Color color;
        float intensity;
    };
    std::vector<Factor> factors;
    std::vector<Hold> holds;
};

class PointLight : public Light {
public:
    PointLight() = default;
    PointLight(Color color, float intensity, float range) : Light(color, intensity, range) {}
};

class SpotLight : public Light {
public:
    float innerAngle = 20, outerAngle = 40; ///< full angles of the cone, degrees
    void Describe(LampDescription& lamp) const override;
};

/// Shines along the object's forward, everywhere.
class SunLight : public Light {
public:
    void Describe(LampDescription& lamp) const override;
};

} // namespace Engine
