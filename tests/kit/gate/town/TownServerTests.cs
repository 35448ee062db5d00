using System.Diagnostics;
using Client.Bay;
using Client.Net;
using Client.Scripts;
using Engine;
using Kestrix.Client;
using Kestrix.ClientForEngine;
using Kestrix.Common;
using Kestrix.Logging;
using Kestrix.Tests.Runtime;

namespace Client.Tests;

/// <summary>The town on a server of its own, in a process of its own.</summary>
public sealed class TownServerTests : IDisposable {
    readonly GateProcess server = new("fisher 0 0 0 0 0\nsailor 0 1 0 0 10 > 20 0 10");

    public void Dispose() => server.Dispose();

    static TownWorld Join(string name) {
        WorldServer.Player = name;
        return new TownWorld("");
    }

    [Fact]
    public void Players_meet_there_and_come_back_to_where_they_were() {
        TownWorld mira = Join("Mira"), jonas = Join("Jonas");
        Neighbour? seenByMira = null, seenByJonas = null;
        bool waved = false;
        mira.Came += who => seenByMira = who.Who == "hero" ? who : seenByMira;
        jonas.Came += who => seenByJonas = who.Who == "hero" ? who : seenByJonas;
        void Until(Func<bool> so) => Waiting.Until(so, () => {
            mira.Update(0.02f, 2, 1, 0, 0, 0);
            jonas.Update(0.02f, 5, 1, 0, 90, 0);
        });
        Until(() => seenByMira is { X: > 4.9f } && seenByJonas is { X: > 1.9f and < 2.1f });
        seenByMira!.Waved += () => waved = true;
        jonas.Greet(seenByJonas!);
        Until(() => waved);
        Waiting.Until(() => seenByMira is { X: > 8.9f }, () => {
            mira.Update(0.02f, 2, 1, 0, 0, 0);
            jonas.Update(0.02f, 9, 1, 0, 0, 0, watches: true);          // from the title, which isn't where he goes on
        });

        jonas.Close();
        jonas = Join("Jonas");
        bool isBack = false;
        jonas.Arrived += () => isBack = jonas.IsKnown;
        Until(() => isBack);
        Assert.Equal((5, 90), (jonas.X, jonas.Face));
        jonas.Close();
        mira.Close();
    }

    [Fact]
    public void Everybody_hears_which_script_mends_the_game() {
        var heard = new List<string>();
        TownWorld mira = Join("Mira"), jonas = Join("Jonas");
        mira.Mended += number => heard.Add($"Mira {number}");
        bool isIn = false;
        mira.Arrived += () => isIn = true;
        void Until(Func<bool> so) => Waiting.Until(so, () => {
            mira.Update(0.02f, 2, 1, 0, 0, 0);
            if (heard.Count > 0) jonas.Update(0.02f, 5, 1, 0, 90, 0);                 // he comes later, and has no script that listens
        });
        Until(() => isIn);
        server.Say("hotfix 7");
        Until(() => HotFixManager.HotfixVersion == 7);          // his game has asked for it
        Assert.Equal(["Mira 7"], heard);
        jonas.Close();
        mira.Close();
    }

    /// <summary>What one does there is there for the other, and what she has is hers the next time, also what she found while the server was away.</summary>
    [Fact]
    public void Players_share_one_town_and_keep_what_is_theirs() {
        TownWorld mira = Join("Mira"), jonas = Join("Jonas");
        Neighbour? seen = null;
        jonas.Came += who => seen = who.Who == "hero" ? who : seen;
        int arrivals = 0;
        mira.Arrived += () => arrivals++;
        long last = Stopwatch.GetTimestamp();           // their hour goes on as that of the town does
        void Until(Func<bool> so) => Waiting.Until(so, () => {
            float passed = (float)Stopwatch.GetElapsedTime(last).TotalSeconds;
            last = Stopwatch.GetTimestamp();
            mira.Update(passed, 2, 1, 0, 0, 0);
            jonas.Update(passed, 5, 1, 0, 90, 0);
        });
        Until(() => arrivals == 1 && seen != null);
        mira.Look = "skin=tan";
        mira.Swing(3, true);
        mira.Note("lit angler", 1);
        mira.Write("motto", "Good night, 灯笼湾");
        Assert.True(mira.Give("Shell", 3));
        Assert.False(mira.Give("Shell", -4));
        Until(() => jonas.IsOpen(3) && seen!.Look == "skin=tan");
        Assert.Equal(("Mira", true, true), (seen!.Name, jonas.IsShared, MathF.Abs(jonas.Hour - mira.Hour) < 0.05f));

        server.Quit();
        mira.Give("Shell", 2);
        mira.Swing(4, true);
        server.StartAgain();
        Until(() => arrivals == 2);
        Until(() => jonas.IsOpen(3));
        mira.Close();
        arrivals = 0;
        mira = Join("Mira");
        mira.Arrived += () => arrivals++;
        Until(() => arrivals == 1 && mira.IsOpen(3));
        Assert.Equal((5, 1, "Good night, 灯笼湾", "skin=tan"), (mira.Has("Shell"), mira.Done("lit angler"), mira.Read("motto"), mira.Look));
        mira.Close();
        jonas.Close();
    }

    /// <summary>
    /// She closes her game while the town is away, plays elsewhere meanwhile, the town is killed before it has saved, and somebody spoils her file: all
    /// that she has done is there, and nothing twice.
    /// </summary>
    [Fact]
    public void Nobody_loses_an_evening() {
        string folder = Directory.CreateTempSubdirectory("evening").FullName, notes = folder + "/data/notes", aside = folder + "/aside";
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder });
        try {
            TownWorld mira = Come();
            mira.Give("Coin", 10);
            mira.Give("Bun", 1);
            Until(() => mira.IsKept);
            server.Quit();
            mira.Give("Coin", 5);
            mira.Give("Bun", -1);
            mira.Note("lit angler", 1);
            mira.Write("motto", "Good night");
            mira.Look = "skin=tan";
            mira.Close();

            mira = new TownWorld("");                   // her game begins again while the town is still away
            Assert.Equal((15, 1), (mira.Has("Coin"), mira.Done("lit angler")));
            mira.Give("Coin", 1);
            mira.Close();

            server.StartAgain();
            Directory.Move(notes, aside);               // another machine
            mira = Come();
            Assert.Equal((10, 0), (mira.Has("Coin"), mira.Done("lit angler")));
            mira.Give("Coin", 7);
            mira.Note("lit angler", 1);
            Until(() => mira.IsKept);
            mira.Close();
            server.Quit();                              // else only that machine would have what was done there
            server.StartAgain();
            Directory.Delete(notes, true);
            Directory.Move(aside, notes);

            mira = Come();
            Assert.Equal((23, 0, 1, "Good night", "skin=tan"), (mira.Has("Coin"), mira.Has("Bun"), mira.Done("lit angler"), mira.Read("motto"), mira.Look));
            Play(0.3);                                  // the town may have heard it
            server.Kill();
            mira.Close();
            for (int i = 0; i < 2; i++) {
                if (i == 0) server.StartAgain();
                mira = Come();
                Assert.Equal((23, 1), (mira.Has("Coin"), mira.Done("lit angler")));
                Play(0.3);
                mira.Close();
            }

            string file = Directory.GetFiles(notes, "*.json", SearchOption.AllDirectories).Single(static one => !one.EndsWith("nobody.json"));
            File.WriteAllText(file, File.ReadAllText(file)[..^20]);
            mira = Come();
            Assert.Equal(23, mira.Has("Coin"));
            Assert.True(File.Exists(file + ".unreadable"));
            mira.Close();

            TownWorld Come() {
                TownWorld world = mira = Join("Mira");
                bool isIn = false;
                world.Arrived += () => isIn = true;
                Until(() => isIn);
                return world;
            }

            void Until(Func<bool> so) => Waiting.Until(so, () => mira.Update(0.02f, 2, 1, 0, 0, 0));

            void Play(double seconds) {
                for (long start = Stopwatch.GetTimestamp(); Stopwatch.GetElapsedTime(start).TotalSeconds < seconds; Thread.Sleep(5))
                    mira.Update(0.02f, 2, 1, 0, 0, 0);
            }
        } finally {
            App.Stop();
            Directory.Delete(folder, true);
        }
    }

    /// <summary>A town that was lost may begin again elsewhere, and has her things from her game. A second one with the same keys is another town.</summary>
    [Fact]
    public void What_she_has_comes_along_only_where_her_town_is_lost() {
        string folder = Directory.CreateTempSubdirectory("towns").FullName, first = WorldServer.Address!;
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder });
        try {
            int Visit(string address, int more) {
                WorldServer.Address = address;
                TownWorld mira = Join("Mira");
                bool isIn = false;
                mira.Arrived += () => isIn = true;
                Waiting.Until(() => isIn, () => mira.Update(0.02f, 2, 1, 0, 0, 0));
                int has = mira.Has("Coin");
                mira.Give("Coin", more);
                mira.Close();
                return has;
            }
            Assert.Equal(0, Visit(first, 10));
            using var second = new GateProcess("fisher 0 0 0 0 0");
            string other = WorldServer.Address!;
            Assert.Equal(0, Visit(other, 1));

            server.Kill();
            using var heir = new GateProcess("fisher 0 0 0 0 0");
            string next = WorldServer.Address!;
            Assert.Equal(10, Visit(next, 5));
            using var third = new GateProcess("fisher 0 0 0 0 0");
            Assert.Equal(0, Visit(WorldServer.Address!, 0));

            WorldServer.Address = first;
            server.StartAgain();
            Assert.Equal((10, 15, 1), (Visit(first, 0), Visit(next, 0), Visit(other, 0)));
        } finally {
            App.Stop();
            Directory.Delete(folder, true);
        }
    }

    [Fact]
    public void Whoever_runs_the_town_may_write_her_name_as_it_comes() {
        TownWorld mira = Join("Mira");
        bool isIn = false;
        mira.Arrived += () => isIn = true;
        void Until(string line) => Waiting.Until(() => mira.Line == line && isIn, () => mira.Update(0.02f, 2, 1, 0, 0, 0), line);
        Until("In");
        server.Say("home mira");
        Until("SentAway");
        server.Say("ban MIRA");
        mira.Return();
        Until("Lost");                                  // by her name nobody comes in, and she has no other way
        server.Say("unban mlra", "can come in again");
        mira.Close();
        mira = Join("Mira");
        Until("In");
        mira.Close();
    }

    [Fact]
    public void A_full_harbour_says_so_and_takes_the_next_one_when_there_is_room() {
        using var small = new GateProcess("fisher 0 0 0 0 0", "--most", "2");
        TownWorld ole = Join("Ole"), mira = Join("Mira");
        void Until(Func<bool> so, params TownWorld[] worlds) => Waiting.Until(so, () => {
            foreach (TownWorld world in worlds) world.Update(0.02f, 2, 1, 0, 0, 0);
        });
        Until(() => ole.Line == "In" && mira.Line == "In", ole, mira);
        TownWorld jonas = Join("Jonas");
        Until(() => jonas.Line == "Full", ole, mira, jonas);
        mira.Close();
        Until(() => jonas.Line == "In", ole, jonas);
        jonas.Close();
        ole.Close();
    }

    [Fact]
    public void Where_KCP_is_blocked_she_comes_in_all_the_same() {
        using var blocked = new GateProcess("fisher 0 0 0 0 0", "--loss", "100%");
        using var framework = new FrameworkUse(static () => VexmoorClient.Initialize(true, NetworkProviderType.KcpDefault, LogLevel.Error, LogType.None));
        TownWorld mira = Join("Mira");
        Waiting.Until(() => mira.Line == "In", () => mira.Update(0.02f, 2, 1, 0, 0, 0));
        mira.Close();
    }

    /// <summary>The server gives each player what is needed to come back, and takes it: the same figure, without a new login.</summary>
    [Fact]
    public void Whoever_loses_the_line_can_take_it_up_again() {
        // Loads what the town makes of its players.
        Assert.True(typeof(global::Bay.GuestOnClient).Assembly.IsDefined(typeof(Kestrix.Common.EntityDefinitionAttribute), false));
        VexmoorClient.Initialize(true, LogLevel.Warning, LogType.None);
        LoginAgent.AllowLoginByName = true;
        int entered = 0;
        using (var client = new VexmoorClient([WorldServer.Address!])) {
            client.OnGateConnected += () => entered++;
            client.VerifyWithoutSDK("Mira", (_, _) => client.ConnectToServer(1, "practice", [WorldServer.Address!], 60_000));
            for (int times = 1; times < 4; times++) {
                Waiting.Until(() => entered >= times && client.AllowReconnect, static () => VexmoorClient.PollOnce(), $"she was in for the {times}. time");
                client.ReconnectToServer(60_000); // the last time she leaves while it is under way
            }
        }
        VexmoorClient.Uninitialize();
    }

    /// <summary>The services know whom she plays, and the way back to the account leads in again: there is only one figure to choose.</summary>
    [Fact]
    public void Whoever_goes_back_to_the_account_comes_in_anew() {
        // Loads what the town makes of its players.
        Assert.True(typeof(global::Bay.GuestOnClient).Assembly.IsDefined(typeof(EntityDefinitionAttribute), false));
        VexmoorClient.Initialize(true, LogLevel.Debug, LogType.None);
        var log = new LogCapture();
        Kestrix.Logging.Log.SetLogger(log);
        LoginAgent.AllowLoginByName = true;
        GameClient client = new GameClient.Builder().SetMicroGateList([WorldServer.Address!]).Build();
        var back = new WayBack(client);
        client.Listener = back;
        client.Start(false);
        global::Bay.GuestOnClient? Figure() => client.GlobalAvatarId is { } id ? client.GetEntity(id) as global::Bay.GuestOnClient : null;
        Waiting.Until(() => Figure() is { Arrivals: 1 } figure && log.Has($"bind caller id {figure.Id} success"),
            static () => VexmoorClient.PollOnce(), "she was in");
        Figure()!.CallServer("SwitchToAccount", new RpcArguments());
        Waiting.Until(() => log.Has("SwitchToAccountCB"), static () => VexmoorClient.PollOnce(), "her figure had gone");
        client.CleanAllEntities();
        long gone = Stopwatch.GetTimestamp();           // nobody may ask again at once
        Waiting.Until(() => Stopwatch.GetElapsedTime(gone).TotalSeconds > 0.6, static () => VexmoorClient.PollOnce());
        client.SwitchToAccount();
        Waiting.Until(() => back.Times == 1 && Figure() is { Arrivals: 1 }, static () => VexmoorClient.PollOnce(), "she was in again");
        client.Shutdown();
        Kestrix.Logging.Log.SetLogger(null);
        VexmoorClient.Uninitialize();
    }

    sealed class WayBack(GameClient client) : BaseGameClientListener {
        public int Times { get; private set; }
        public override void OnMicroServiceConnected() => client.VerifyWithoutSdk("Mira", _ => client.ConnectServer(1, [WorldServer.Address!]));
        public override void OnSwitchToAccount() => Times++;
    }

    /// <summary>
    /// The server is started anew, somebody comes in twice, and somebody leaves before she is in:
    /// everybody is there once, and where she was.
    /// </summary>
    [Fact]
    public void Nobody_is_lost_or_there_twice() {
        TownWorld mira = Join("Mira"), jonas = Join("Jonas");
        var log = new LogCapture();
        Kestrix.Logging.Log.SetLogger(log);
        List<Neighbour> seen = [];
        mira.Came += seen.Add;
        mira.Left += who => seen.Remove(who);
        List<TownWorld> jonases = [jonas];
        int arrivals = 0;
        jonas.Arrived += () => arrivals++;
        void Until(Func<bool> so, string what) => Waiting.Until(so, () => {
            mira.Update(0.02f, 2, 1, 0, 0, 0);
            foreach (var each in jonases) each.Update(0.02f, 5, 1, 0, 90, 0);
        }, what);
        bool SeesJonasAt(float x) =>
            seen.Count(who => who.Who == "hero") == 1
                && seen.Any(who => who.Who == "hero" && MathF.Abs(who.X - x) < 0.1f)
                && seen.Any(who => who.Who == "fisher");
        Until(() => SeesJonasAt(5), "they meet");

        server.Quit();
        Until(() => seen.Count == 0, "the town is gone");
        server.StartAgain();
        Until(() => SeesJonasAt(5) && arrivals == 2, "they meet again");
        Assert.Equal(5, jonas.X);

        // A second game of the same player takes the figure over, and the first one doesn't fight for it.
        var second = Join("Jonas");
        jonases.Add(second);
        bool isIn = false;
        second.Arrived += () => isIn = second.IsKnown;
        Until(() => isIn && SeesJonasAt(5), "the second game is in");
        long calm = Stopwatch.GetTimestamp();
        Until(() => Stopwatch.GetElapsedTime(calm).TotalSeconds > 3, "some time has passed");
        Assert.True(SeesJonasAt(5));
        Assert.Equal(2, arrivals);

        // He leaves and comes back at once, as a game that is started again.
        for (int i = 0; i < 3; i++) {
            second.Close();
            jonases.Remove(second);
            jonases.Add(second = Join("Jonas"));
            isIn = false;
            second.Arrived += () => isIn = second.IsKnown;
            Until(() => isIn && SeesJonasAt(5), "he is back");
        }
        Thread.Sleep(300); // what has arrived now, and was not heard before he leaves, is for nobody
        second.Close();
        jonases.Remove(second);
        calm = Stopwatch.GetTimestamp();
        Until(() => Stopwatch.GetElapsedTime(calm).TotalSeconds > 0.3, "all was delivered");
        jonas.Close();
        mira.Close();
        Kestrix.Logging.Log.SetLogger(null);
        Assert.DoesNotContain(log.Lines, line => line.Text.Contains("no target entity"));
    }
}
