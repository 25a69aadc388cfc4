#include "engine/core/Settings.h"
#include "game/net/NetSession.h"

#include <csignal>
#include <cstdlib>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <unistd.h>

using namespace Korvane::Net;
using namespace std::chrono_literals;

namespace {

/// With real servers, which tools/room-servers starts.
struct Online : testing::Test {
    const char* server = std::getenv("ROOM_SERVER");
    const std::string trusted = server ? std::getenv("SSL_CERT_FILE") : "";
    const std::atomic<bool> goOn = false;

    void SetUp() override
    {
        if (!server)
            GTEST_SKIP() << "These want a room server: tools/room-servers build/korvane-tests --gtest_filter='Online*'";
        Engine::Settings::OpenInMemory();
        Engine::Settings::SetString(NetSession::ServerKey, server);
    }
    void TearDown() override
    {
        Engine::Settings::OpenInMemory();
        if (server)
            setenv("SSL_CERT_FILE", trusted.c_str(), 1);
    }

    static bool Until(std::initializer_list<NetSession*> sessions, const std::function<bool()>& done,
                      std::chrono::seconds within = 15s)
    {
        for (const auto end = std::chrono::steady_clock::now() + within; !done(); std::this_thread::sleep_for(2ms)) {
            if (std::chrono::steady_clock::now() > end)
                return false;
            for (NetSession* one : sessions)
                one->Poll();
        }
        return true;
    }
    static bool Host(NetSession& host, const std::string& handle = "HOST")
    {
        host.HostOnline(handle);
        return Until({&host}, [&] { return host.State() != LinkState::Busy; }) && host.State() == LinkState::Hosting;
    }
    /// The list of rooms, as a stranger sees it.
    std::vector<OpenRoom> Listed(const std::string& version = NetSession::Version())
    {
        return RoomServer(server, goOn).List(version);
    }
    bool Comes(const std::function<bool(const std::vector<OpenRoom>&)>& wanted)
    {
        return Until({}, [&] { return wanted(Listed()); });
    }
};

} // namespace

TEST(NoRoomServer, NothingOnlineWorksAndSaysSo)
{
    Engine::Settings::OpenInMemory();
    NetSession session;
    for (const auto& ask : {std::function([&] { session.HostOnline("A"); }), {[&] { session.JoinOnline("b"); }}, {[&] {
                                session.RefreshRooms();
                            }}}) {
        session.Leave("");
        ask();
        EXPECT_EQ(session.State(), LinkState::Offline);
        EXPECT_NE(session.Status().find("NO ROOM SERVER"), std::string::npos);
    }
}

TEST(GivenUp, AnAddressIsNotJoinedInsteadOfARoom)
{
    const int silent = socket(AF_INET, SOCK_STREAM, 0); // a room server that never answers
    ASSERT_EQ(listen(silent, 1), 0);
    sockaddr_in place{};
    socklen_t size = sizeof place;
    getsockname(silent, reinterpret_cast<sockaddr*>(&place), &size);
    Engine::Settings::OpenInMemory();
    Engine::Settings::SetString(NetSession::ServerKey, "localhost:" + std::to_string(ntohs(place.sin_port)));

    NetSession session;
    session.JoinDirect("127.0.0.1:9");
    std::this_thread::sleep_for(50ms);
    session.Leave("");
    session.JoinOnline("room");
    session.Poll();
    EXPECT_EQ(session.Status(), "JOINING...");
    session.Leave("");
    close(silent);
    Engine::Settings::OpenInMemory();
}

TEST_F(Online, OneOpensOthersFindItJoinAndTalk)
{
    NetSession host, guest;
    ASSERT_TRUE(Host(host, "A <&> B")) << host.Status();
    guest.RefreshRooms();
    ASSERT_TRUE(Until({&guest}, [&] { return guest.Status() != "LOOKING FOR ROOMS..."; }));
    ASSERT_EQ(guest.Rooms.size(), 1) << guest.Status();
    EXPECT_EQ(guest.Rooms[0].host, "A <&> B");
    EXPECT_EQ(guest.Rooms[0].players, 1);

    std::vector<std::byte> heard;
    guest.Received.Add([&](uint64_t, std::span<const std::byte> data) { heard.assign(data.begin(), data.end()); });
    host.Received.Add([&](uint64_t from, std::span<const std::byte> data) { host.SendTo(from, data, Delivery::Fragmented); });
    guest.JoinOnline(guest.Rooms[0].id);
    ASSERT_TRUE(Until({&host, &guest}, [&] { return guest.State() != LinkState::Busy; }));
    ASSERT_EQ(guest.State(), LinkState::Connected) << guest.Status();
    EXPECT_EQ(Listed().at(0).players, 2);
    const std::vector<std::byte> message(5000, std::byte{7});
    guest.SendToHost(message, Delivery::Fragmented);
    EXPECT_TRUE(Until({&host, &guest}, [&] { return heard == message; }));

    bool left = false;
    host.PeerLeft.Add([&](uint64_t) { left = true; });
    guest.Leave("");
    EXPECT_TRUE(Until({&host, &guest}, [&] { return left; }));
    EXPECT_TRUE(Comes([](const auto& rooms) { return rooms.size() == 1 && rooms[0].players == 1; })) << "his seat is free";
    host.CloseRoom();
    EXPECT_TRUE(Comes([](const auto& rooms) { return rooms.empty(); }));
    EXPECT_EQ(host.State(), LinkState::Hosting) << "a match goes on";
}

TEST_F(Online, WhatWasGivenUpLeavesNoRoomAndReplacesNone)
{
    NetSession host;
    host.HostOnline("FIRST");
    for (int i = 0; i < 5; ++i) {
        std::this_thread::sleep_for(30ms * i); // each time in the middle of another request
        host.Poll();
        host.Leave("GONE");
        EXPECT_EQ(host.Status(), "GONE");
        host.HostOnline("NEXT");
    }
    ASSERT_TRUE(Until({&host}, [&] { return host.State() == LinkState::Hosting; })) << host.Status();
    EXPECT_TRUE(Comes([](const auto& rooms) { return rooms.size() == 1 && rooms[0].host == "NEXT"; }));
}

TEST_F(Online, ACrashedHostLeavesNoRoom)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto openAndCrash = [] {
        NetSession host;
        if (Host(host))
            std::raise(SIGKILL);
    };
    EXPECT_EXIT(openAndCrash(), testing::KilledBySignal(SIGKILL), "");
    EXPECT_TRUE(Comes([](const auto& rooms) { return rooms.empty(); }));
}

TEST_F(Online, OnlyOpenRoomsOfOneVersionAreListed)
{
    RoomServer other(server, goOn), full(server, goOn), second(server, goOn), third(server, goOn), fourth(server, goOn);
    other.Open("OTHER", "another version", "code");
    EXPECT_TRUE(Listed().empty());
    EXPECT_EQ(Listed("another version").size(), 1);
    full.Open("FULL", NetSession::Version(), "code");
    const std::string id = Listed().at(0).id;
    for (RoomServer* guest : {&second, &third, &fourth})
        EXPECT_EQ(guest->Enter(id), "code");
    EXPECT_TRUE(Listed().empty());
}

TEST_F(Online, AGuestWithAWrongCodeReachesNobody)
{
    RoomServer line(server, goOn);
    const Relay::Pass pass = line.RelayPass();
    const auto host = Transport::Listen(0, true);
    const auto place = Relay::ForHost(pass, host->Port(), goOn);
    std::string guessed = place->Code();
    guessed.back() = guessed.back() == '0' ? '1' : '0';
    const auto joins = [&](const std::string& code) {
        const auto way = Relay::ForGuest(pass, code, goOn);
        const auto guest = Transport::Connect("127.0.0.1", way->Port());
        return Until(
            {}, [&] { return !host->Take().empty(); }, 2s);
    };
    EXPECT_FALSE(joins(guessed));
    EXPECT_TRUE(joins(place->Code()));
    EXPECT_THROW(Relay::ForGuest(pass, "nonsense", goOn), std::runtime_error);
}

TEST_F(Online, EveryFailureIsToldAndNothingHangs)
{
    RoomServer line(server, goOn);
    const auto refused = [&](Relay::Pass pass) -> std::string {
        try {
            Relay::ForHost(pass, 1, goOn);
        } catch (const std::runtime_error& failure) {
            return failure.what();
        }
        return "";
    };
    Relay::Pass wrongKey = line.RelayPass(), wrongName = wrongKey;
    wrongKey.key = "guessed";
    wrongName.domain = "elsewhere.test";
    EXPECT_NE(refused(wrongKey).find("401"), std::string::npos) << refused(wrongKey);
    EXPECT_NE(refused(wrongName).find("prove"), std::string::npos) << refused(wrongName);

    const auto status = [&] {
        NetSession host;
        EXPECT_FALSE(Host(host));
        return host.Status();
    };
    NetSession guest;
    guest.JoinOnline("0123456789abcdef"); // it was closed after the list was read
    EXPECT_TRUE(Until({&guest}, [&] { return guest.State() == LinkState::Offline; }));
    EXPECT_EQ(guest.Status(), "COULD NOT JOIN: THE ROOM HAS NO LINK");
    setenv("SSL_CERT_FILE", "/etc/ssl/certs/ca-certificates.crt", 1);
    EXPECT_EQ(status(), "COULD NOT OPEN A ROOM: THE ROOM SERVER'S CERTIFICATE IS NOT VALID");
    EXPECT_NE(refused(line.RelayPass()).find("prove"), std::string::npos);
    Engine::Settings::SetString(NetSession::ServerKey, "localhost:1");
    EXPECT_EQ(status(), "COULD NOT OPEN A ROOM: THE ROOM SERVER DOES NOT ANSWER");
}
