using System.Diagnostics;
using Client.Net;

namespace Client.Tests;

/// <summary>
/// The town's server as its makers start it:
/// a process of its own, which keeps in a folder what has happened, and is started anew at the same port.
/// </summary>
sealed class GateProcess : IDisposable {
    const int LastLines = 20;

    static readonly string gate = Path.GetFullPath(Path.Combine(AppContext.BaseDirectory, "../../Gate/debug/Gate.dll"));
    static readonly TimeSpan patience = TimeSpan.FromMinutes(1);

    readonly string[] options;
    readonly string folder = Directory.CreateTempSubdirectory("server").FullName;
    Process server;
    List<string> log = [];                              // since its last start, by another thread

    public GateProcess(string people, params string[] options) {
        this.options = options;
        File.WriteAllText(Path.Combine(folder, "people.txt"), people);
        server = Open($"{FreePort.Find()}");
        using var key = Start("key");
        Kestrix.Common.Utils.GatePublicKey = key.StandardOutput.ReadToEndAsync().Ends();
    }

    Process Open(string port) {
        List<string> lines = log = [];
        server = Start(["--town", "people.txt", "--store", "store.json", "--port", port, "--quiet", .. options]);
        server.OutputDataReceived += (_, told) => { if (told.Data != null) lock (lines) lines.Add(told.Data); };
        server.BeginOutputReadLine();
        WorldServer.Address = $"127.0.0.1:{Line("listens on port").Split("port ")[1].Split(',')[0]}";
        return server;
    }

    Process Start(params string[] arguments) => Process.Start(new ProcessStartInfo("dotnet", [gate, .. arguments]) {
        WorkingDirectory = folder, RedirectStandardInput = true, RedirectStandardOutput = true
    })!;

    /// <summary>Waits for the first line with these words, from that one on.</summary>
    string Line(string words, int from = 0) {
        for (long start = Stopwatch.GetTimestamp(); ; Thread.Sleep(1)) {
            bool hasEnded = server.HasExited;
            if (hasEnded) server.WaitForExit();         // until its last line is here
            lock (log) {
                if (log.FindIndex(from, line => line.Contains(words)) is var found and >= 0) return log[found];
                if (hasEnded || Stopwatch.GetElapsedTime(start) > patience)
                    Assert.Fail($"waited in vain for \"{words}\"; the server {(hasEnded ? "has ended" : "runs")}, and said last:\n"
                        + string.Join('\n', log.TakeLast(LastLines)));
            }
        }
    }

    /// <summary>Types a line at its prompt.</summary>
    public void Say(string line) => server.StandardInput.WriteLine(line);

    /// <summary>Types a line, and waits until it has answered that.</summary>
    public void Say(string line, string answer) {
        int before;
        lock (log) before = log.Count;
        Say(line);
        Line(answer, before);
    }

    public void Quit() {
        server.StandardInput.WriteLine("quit");
        server.Ends();
        server.Dispose();
    }

    /// <summary>Without a chance to save anything.</summary>
    public void Kill() {
        server.Kill();
        server.Ends();
        server.Dispose();
    }

    public void StartAgain() => Open(WorldServer.Address!.Split(':')[1]);

    public void Dispose() {
        (WorldServer.Address, WorldServer.Player) = (null, null);
        Quit();
        Directory.Delete(folder, true);
    }
}
