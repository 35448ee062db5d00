/*
 * Plays whole sessions of a Lua script against a gate server in the same process, from login
 * through loss of the connection to the next entry. A story usually starts the scripts, logs in
 * and enters with Play, or does so step by step with login, enter and Arrive, and then waits with
 * Until for a state in Lua. The scripts note what happens in global tables: results for the
 * outcomes of connecting, heard for messages, answers and pushes for services. Stories empty these
 * before a part they want to judge alone. GateServer.Do makes the server send, push or forget, and
 * KillGate and ReviveGate take it away and bring it back.
 */
using System.Net;
using System.Net.Sockets;
using Engine;
using Kestrix.ClientForEngine;
using Kestrix.Core;
using Kestrix.Logging;

namespace Client.Tests.Net;

public sealed class GateStories : ScriptsOnline {
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_script_plays_over_any_transport(bool kcp) {
        Start(kcp);
        Play();
        // A single 0 means that one connect succeeded and no failure was told on the way.
        Assert.Equal("0", Ask<string>("table.concat(results, ' ')"));
        Assert.Equal("ada", Ask<string>("account"));

        // There and back, alone and in a batch.
        State.DoString("for i = 1, 200 do net:SendMessage(100 + i, 'body ' .. i) end");
        Until("#heard == 200");
        // The order is checked along with the content: message i must be at place i.
        Assert.True(Ask<bool>("(function() for i = 1, 200 do if heard[i] ~= (100 + i) .. ':body ' .. i then return false end end return true end)()"));
        // The batch goes out as one message of kind 2, and the script hears its three parts, which
        // makes 203.
        GateServer.Do($"send entityMessage parameters=typed(2, 0x{Convert.ToHexString(Batch((500, ""), (501, "hello"), (502, "hi")))})");
        Until("#heard == 203");
        Assert.Equal("500: 501:hello 502:hi", Ask<string>("table.concat(heard, ' ', 201)"));

        // Services answer, and push.
        State.DoString("for i = 1, 20 do ask('question ' .. i) end");
        Until("#answers == 20");
        Assert.True(Ask<bool>("(function() for i = 1, 20 do if answers[i] ~= '0:question ' .. i then return false end end return true end)()"));
        GateServer.Do("push News pack([5])");
        // One push may hold several messages, with or without a body; they end up in heard like
        // those from the gate, at places 204 to 206.
        GateServer.Do("push PushMessageToClient pack([[2001, 0x4142], [2002, 0x43, 7], [2003]])");
        Until("#pushes == 1 and #heard == 206");
        Assert.Equal("2001:AB 2002:C 2003:", Ask<string>("table.concat(heard, ' ', 204)"));

        // What a script reads can go on as it lies there.
        State.DoString("""
            net:SetSessionMicroRequestCallBack(function(name, address, length)
                net:SendMessageUnSafe(800, address, length)
                net:SendMicroMessageUnSafe("EchoService", "say", address, length, function(status, at, size) song = net:ReadBytes(at, size) end, "ada")
            end)
            """);
        GateServer.Do("push Song pack([\"la la\"])");
        Until("song and #heard == 207");
        // What is passed on is the packed form, in which the text is preceded by its head; hence
        // only the last five characters are compared.
        Assert.True(Ask<bool>("song:sub(-5) == 'la la' and heard[207] == '800:' .. song"));

        // The ping knows how far away the gate is.
        GateServer.BadNetwork.Delay = TimeSpan.FromMilliseconds(40);
        State.DoString("net:Ping()");
        Until("net:GetPing() > 0");
        Assert.InRange(Manager.GetPing(), 75, 5000);
    }

    [Fact]
    public void After_a_crash_of_the_gate_the_player_goes_on_and_nothing_is_done_twice() {
        Start();
        Play();
        // open holds the numbers that have been sent and not yet confirmed, and confirmed counts
        // how often each came back. On message 4, after the return, the script sends again
        // whatever is still open. count gives -1 as soon as one number was confirmed twice, so a
        // double never passes as 60.
        State.DoString("""
            confirmed, open = {}, {}
            messages.on[700] = function(number)
                confirmed[number] = (confirmed[number] or 0) + 1
                open[number] = nil
            end
            function say(from, to) for i = from, to do open[tostring(i)] = true net:SendMessage(700, tostring(i)) end end
            function count() local n = 0 for _, times in pairs(confirmed) do if times ~= 1 then return -1 end n = n + 1 end return n end
            messages.on[4] = function()
                isBack = true
                for number in pairs(open) do net:SendMessage(700, number) end
            end
            say(1, 50)
            """);
        Until("count() == 50");
        KillGate();
        // The script has to have noticed the loss first, or the next ten messages would go out
        // over a connection that still counts as open.
        Until("not net:IsConnected()");
        State.DoString("say(51, 60)");                  // nobody hears them now
        // 7 is what the script hears when the connection is lost; sending without one adds no
        // result.
        Assert.Equal("0 7", Ask<string>("table.concat(results, ' ')"));
        ReviveGate();
        State.DoString("net:SetGateReconnectServer()");
        // The 50 old numbers stay at one each and the ten lost ones arrive now, which makes 60.
        Until("isBack and count() == 60");
        Assert.Equal("0 7 0", Ask<string>("table.concat(results, ' ')"));
        Until("net:IsMicroConnected()");
        Expect("OnGateDisconnected", "OnMicroServiceDisconnected");
        Errors.Clear();                                 // how often it tried in vain is up to the clock
    }

    [Fact]
    public void Whoever_comes_back_to_a_server_that_has_begun_anew_logs_in() {
        Start();
        Play();
        KillGate();
        Until("not net:IsConnected()");
        ReviveGate();
        // The server runs again but no longer knows the player, so going back to the old session
        // can't work.
        GateServer.Do("forget");
        // token is cleared so that the wait below sees only a new login. Each failure calls
        // comeBack again, which tries the old session for as long as the manager allows it and
        // then closes the client and logs in from the start.
        State.DoString($$"""
            token = nil
            local function comeBack()
                if net:IsAllowReconnect() then return net:SetGateReconnectServer() end
                net:FIN()
                login("{{Address}}")
            end
            onResult = function(result) if result ~= net.CONNECT_SUCCESS_REASON then comeBack() end end
            comeBack()
            """);
        Until("token");
        // The failed tries are cleared away, so the 0 belongs to this entry alone.
        State.DoString($"results = {{}} enter('{Address}')");
        Arrive();
        Assert.Equal("0", Ask<string>("table.concat(results, ' ')"));
        Errors.Clear();                                 // how often it tried in vain is up to the clock
    }

    [Fact]
    public void A_login_that_fails_says_so_once_and_the_next_one_works() {
        Start();
        // A token the server refuses ends with token set to false, as does an address where no
        // gate answers. Neither may leave anything behind that spoils the Play that follows.
        State.DoString($"login('{Address}', 'forged')");
        Until("token == false");
        Expect("verifyWithSdk", "VerifyWithSdk");
        State.DoString("login('127.0.0.1:1')");
        Until("token == false");
        Errors.Clear();
        State.DoString("results, services = {}, {}");
        Play();
        Assert.Equal("0", Ask<string>("table.concat(results, ' ')"));

        // What waits for a client that is given up gets its answer.
        State.DoString("net:SendMicroMessage('NoSuchService', 'ask', 'x', function(status) lost = status end) net:FIN()");
        Until("lost == 1");
        // Arguments that can't be read throw at once in the caller and don't turn up later as a
        // result.
        Assert.Throws<FormatException>(() => Manager.ConnectToGameServer([Address], "one", "practice"));
        State.DoString($"enter('{Address}')");          // logs in again by itself
        Arrive();
    }

    [Fact]
    public void Whoever_asks_again_as_soon_as_he_is_refused_is_answered_later() {
        Start();
        // The first 299 tries use the one way of sending and the next 300 the other; the 600th
        // sends nothing. If a refusal called back from within the send, these calls would all lie
        // nested in one another. The answer comes later instead, and each try starts from a fresh
        // call.
        State.DoString("""
            net:Connected()                             -- a client that has no services yet
            tries = 0
            local function again()
                tries = tries + 1
                if tries < 300 then net:SendMicroMessage("EchoService", "say", "x", again)
                elseif tries < 600 then net:SendMicroMessageUnSafe("EchoService", "say", 0, 0, again) end
            end
            again()
            """);
        Until("tries == 600");
        Errors.Clear();
    }

    [Fact]
    public void An_answer_counts_once_and_only_for_its_question() {
        Start();
        Play();
        // Address 0 with length 0 is a question without a body, and its answer has length 0 too.
        State.DoString("""
            for i = 1, 3 do
                net:SendMicroMessageUnSafe('EchoService', 'say', 0, 0, function(status, address, length)
                    answers[#answers + 1] = i .. ':' .. status .. ':' .. length
                end)
            end
            """);
        Until("#answers == 3");
        // Sessions belong to the server's loop, so the work is posted there. The numbers 0 to 5
        // take in questions that have been answered already, and 999999 is one that was never
        // asked.
        GateServer.Loop.Post(() => {
            var services = GateServer.Sessions.Single(static session => session.IsForServices);
            for (int number = 0; number < 6; number++) services.Do($"send MicroServiceResponse rid={number} params=pack(1)");
            services.Do("send MicroServiceResponse rid=999999 params=pack(1)");
            services.Do("push News pack([5])");
        });
        // The push was sent last over the same connection, so once it is here the false answers
        // have been dealt with.
        Until("#pushes == 1");
        State.DoString("for i = 1, 50 do ask('q' .. i) end");
        // 3 and 50 make 53: a false answer that counted would add to them, or stand where a right
        // one belongs.
        Until("#answers == 53");
        Assert.Equal("1:0:0 2:0:0 3:0:0", Ask<string>("table.concat(answers, ' ', 1, 3)"));
        Assert.True(Ask<bool>("(function() for i = 1, 50 do if answers[i + 3] ~= '0:q' .. i then return false end end return true end)()"));
    }

    [Fact]
    public void Who_is_kicked_out_hears_why_and_may_come_in_anew() {
        Start();
        Play();
        // This notice comes first on the same connection, so when the second has been heard this
        // one is through as well, and it has added no result.
        GateServer.Do("send disconnectClient reason=13");                     // only moves to another server
        GateServer.Do("send disconnectClient reason=21 customData=0x4142");
        Until("kicked and #results == 2");
        State.DoString("net:SetGateReconnectServer()");                         // no way back to that figure
        // 0 is the entry, 29 the kick and 4 the refused return. The 4 is there before any further
        // frame has run.
        Assert.Equal("AB 0 29 4", Ask<string>("kicked .. ' ' .. table.concat(results, ' ')"));
        // The first call is answered within itself. Those made from inside onResult wait for a
        // later frame, and the condition ends the chain at nine results.
        State.DoString("results = {} onResult = function() if #results < 9 then net:SetGateReconnectServer() end end onResult()");
        Assert.Equal(1, Ask<int>("#results"));          // whoever tries again at once is answered in the next frame
        Until("#results == 9");
        // Without this the handler would try to go back on each result of the entry that follows.
        State.DoString("onResult = nil");
        State.DoString($"results = {{}} enter('{Address}')");
        Arrive();
        Assert.Equal("0", Ask<string>("table.concat(results, ' ')"));

        State.DoString("results = {} net:ReConnected()");                       // with a login of its own
        Arrive();
        // With a token the server refuses, the login that ReConnected makes fails, and the script
        // hears 2.
        State.DoString("net:SetToken('forged') net:ReConnected()");
        Until("#results == 2");
        Assert.Equal("0 2", Ask<string>("table.concat(results, ' ')"));
        Expect("OnKickOut:MIGRATE_OK", "OnKickOut:BE_KICKED", "verifyWithSdk", "VerifyWithSdk");
    }

    [Fact]
    public void A_login_that_is_given_up_says_nothing_to_the_next_one_and_is_not_in_its_way() {
        // Port 0 lets the system choose a free one. The system completes the connection, but
        // nobody ever writes to it, so this login neither succeeds nor fails.
        using var silent = new TcpListener(IPAddress.Loopback, 0);
        silent.Start();
        Start();
        State.DoString($"login('{silent.LocalEndpoint}')");
        // A few frames let the login get under way; otherwise there would be nothing to give up.
        for (int i = 0; i < 5; i++) { App.RunFrames(1); Manager.Poll(); }
        Restart();
        // The handler removes itself before it logs in again, so it runs once and the second login
        // isn't repeated.
        State.DoString($"onService = function() onService = nil login('{Address}') end login('127.0.0.1:1')");        // fails, and another follows at once
        Until("token and not onService");
        // No entry was asked for, so there must be no result, neither from the silent login nor
        // from the failed one.
        Assert.Equal((0, true), (Ask<int>("#results"), Ask<bool>("net:IsConnected()")));
        State.DoString($"enter('{Address}')");
        Arrive();
        Errors.Clear();
    }

    [Fact]
    public void Where_KCP_is_blocked_TCP_takes_its_place() {
        // Each packet of the bad network is lost, so KCP can never get an answer.
        GateServer.BadNetwork.Loss = 1;
        Start(kcp: true);
        Play();
        // The change of transport stays hidden from the script, which hears of one success and of
        // no failure before it.
        Assert.Equal("0", Ask<string>("table.concat(results, ' ')"));
        Errors.Clear();                                 // each try in vain is told
    }

    [Fact]
    public void Who_begins_anew_gets_in_and_hears_of_it_once() {
        Start();
        State.DoString($"login('{Address}')");
        Until("token");
        // Both calls run in one piece of Lua, without a frame between them, so the connect can't
        // have finished when the login replaces it.
        State.DoString($"enter('{Address}') login('{Address}')");               // goes back while the connect is under way
        Until("token");
        State.DoString($"enter('{Address}')");
        Arrive();

        KillGate();
        Until("not net:IsConnected()");
        State.DoString($"enter('{Address}')");
        // The manager only gets on when it is polled, so the condition polls it too. The wait
        // makes sure that at least one try has failed before the gate returns.
        Assert.True(App.RunUntil(() => {
            Manager.Poll();
            return Errors.Exists(static error => error.Contains("OnGateConnectFailed"));
        }));
        ReviveGate();                                   // it has gone on trying
        // No second enter is needed, since the manager repeats the connect by itself.
        Arrive();
        // The first 0 is the entry, 7 the loss and the last 0 the return. The connect that was
        // given up and the tries in vain add nothing.
        Assert.Equal("0 7 0", Ask<string>("table.concat(results, ' ')"));
        Errors.Clear();                                 // how often it tried in vain is up to the clock
    }

    [Fact]
    public void Whoever_uses_the_framework_too_goes_on() {
        Start();
        // This use is independent of the manager's, and its timers have to outlive the manager's
        // start and end.
        var town = new FrameworkUse(LogLevel.Error, LogType.None);
        int rings = 0;
        TimerManager.Instance.AddTimer(TimeSpan.FromMilliseconds(50), _ => rings++);
        Manager.Init(false, true, false, false);        // over another transport
        Manager.UnInit();
        Assert.True(App.RunUntil(() => {
            // The manager is closed by now and can't be polled, so the framework is driven
            // directly; without that the timer would not ring.
            VexmoorClient.PollOnce();
            return rings > 0;
        }));
        town.Dispose();
        // Even when the last of these uses is gone, the network threads have to stay, because the
        // scripts can start again in the same process.
        Assert.True(IOManager.Instance.IsRunning());    // for the scripts' next Init
    }
}
