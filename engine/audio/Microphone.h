#pragma once
#include <memory>
#include <vector>

namespace Engine {

/// Records from the first microphone, in mono.
class Microphone {
public:
    /// Throws std::runtime_error that says why there is none.
    explicit Microphone(int rate);
    ~Microphone();
    Microphone(Microphone&&) noexcept;

    bool IsGone() const; ///< it was unplugged, and stays silent

    /// Adds what was heard since the last call, in −1..1.
    void Read(std::vector<float>& into);

private:
    struct Device;
    std::unique_ptr<Device> device;
};

} // namespace Engine
