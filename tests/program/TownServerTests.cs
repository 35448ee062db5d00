/*
 * Lets two town worlds meet through a real Gate process. The constructor starts it, reads its
 * address from its output and its key from a second run, and puts both into static properties
 * before the test makes its worlds; Dispose takes the address back and ends the process. The test
 * then updates both worlds in turn until each has seen the other.
 */
using System.Diagnostics;
using Client.Net;

namespace Client.Tests;

/// <summary>The town on a server of its own, in a process of its own.</summary>
public sealed class TownServerTests : IDisposable {
    static readonly string gate = Path.GetFullPath(Path.Combine(AppContext.BaseDirectory, "../../Gate/debug/Gate.dll"));

    readonly string folder = Directory.CreateTempSubdirectory("server").FullName;
    readonly Process server;

    public TownServerTests() {
        File.WriteAllText(Path.Combine(folder, "people.txt"), "fisher 0 0 0 0 0");
        server = Gate("--town", "people.txt", "--store", "store.json", "--port", "0", "--quiet");
        string line;
        // Blocks until the port is known, since port 0 leaves the choice to the system. Of
        // "listens on port 5123, ..." the two splits below keep "5123".
        do line = server.StandardOutput.ReadLine()!; while (!line.Contains("listens on port"));
        TownServer.Address = $"127.0.0.1:{line.Split("port ")[1].Split(',')[0]}";
        using var key = Gate("key");
        Kestrix.Common.Utils.GatePublicKey = key.StandardOutput.ReadToEnd();
    }

    Process Gate(params string[] arguments) => Process.Start(new ProcessStartInfo("dotnet", [gate, .. arguments]) { WorkingDirectory = folder, RedirectStandardInput = true, RedirectStandardOutput = true })!;

    public void Dispose() {
        (TownServer.Address, TownServer.Player) = (null, "player");
        // Asks first and kills only after ten seconds; the process must be gone before its working
        // folder is deleted.
        server.StandardInput.WriteLine("quit");
        if (!server.WaitForExit(10000)) server.Kill();
        server.Dispose();
        Directory.Delete(folder, true);
    }

    static TownWorld Join(string name) {
        TownServer.Player = name;
        return new TownWorld("");
    }

    [Fact]
    public void Players_meet_there_and_come_back_to_where_they_were() {
        TownWorld mira = Join("Mira"), jonas = Join("Jonas");
        Neighbour? seenByMira = null, seenByJonas = null;
        bool waved = false;
        mira.Came += who => seenByMira = who.Who == "hero" ? who : seenByMira;
        jonas.Came += who => seenByJonas = who.Who == "hero" ? who : seenByJonas;
        // The worlds move only in here. The function holds the variable jonas, not the world in
        // it, so once he has joined again the new world is the one that is updated.
        void Until(Func<bool> so) {
            long start = Stopwatch.GetTimestamp();
            while (!so()) {
                mira.Update(0.02f, 2, 1, 0, 0, 0);
                jonas.Update(0.02f, 5, 1, 0, 90, 0);
                Thread.Sleep(2);
                Assert.True(Stopwatch.GetElapsedTime(start).TotalSeconds < 20, "waited in vain");
            }
        }
        Until(() => seenByMira is { X: > 4.9f } && seenByJonas is { X: > 1.9f and < 2.1f });
        seenByMira!.Waved += () => waved = true;
        jonas.Greet(seenByJonas!);
        Until(() => waved);

        jonas.Close();
        jonas = Join("Jonas");
        bool isBack = false;
        jonas.Arrived += () => isBack = jonas.IsKnown;
        Until(() => isBack);
        Assert.Equal((5, 90), (jonas.X, jonas.Face));
        jonas.Close();
        mira.Close();
    }
}
