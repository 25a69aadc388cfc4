#pragma once
#include <fcntl.h>
#include <unistd.h>

namespace Engine {

/// The sound libraries write a page of their own about a missing device; ours is one line.
class QuietErrors {
public:
    QuietErrors() : kept(dup(STDERR_FILENO))
    {
        const int nothing = open("/dev/null", O_WRONLY | O_CLOEXEC);
        if (kept >= 0 && nothing >= 0)
            dup2(nothing, STDERR_FILENO);
        if (nothing >= 0)
            close(nothing);
    }
    ~QuietErrors()
    {
        if (kept < 0)
            return;
        dup2(kept, STDERR_FILENO);
        close(kept);
    }

private:
    int kept;
};

} // namespace Engine
