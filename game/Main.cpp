#include "engine/app/App.h"

int main(int, char**)
{
    Engine::App::Start({});
    Engine::App::Run();
    Engine::App::Stop();
    return Engine::App::ExitCode();
}
