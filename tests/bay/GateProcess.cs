using System.Diagnostics;
using Client.Net;

namespace Client.Tests;

/// <summary>
/// The town's server as its makers start it:
/// a process of its own, which keeps in a folder what has happened, and is started anew at the same port.
/// </summary>
sealed class GateProcess : IDisposable {
    static readonly string gate = Path.GetFullPath(Path.Combine(AppContext.BaseDirectory, "../../Gate/debug/Gate.dll"));

    readonly string[] options;
    readonly string folder = Directory.CreateTempSubdirectory("server").FullName;
    Process server;

    public GateProcess(string people, params string[] options) {
        this.options = options;
        File.WriteAllText(Path.Combine(folder, "people.txt"), people);
        server = Open($"{FreePort.Find()}");
        using var key = Start("key");
        Kestrix.Common.Utils.GatePublicKey = key.StandardOutput.ReadToEndAsync().Ends();
    }

    Process Open(string port) {
        var opened = Start(["--town", "people.txt", "--store", "store.json", "--port", port, "--quiet", .. options]);
        string line;
        do line = opened.Line(); while (!line.Contains("listens on port"));
        WorldServer.Address = $"127.0.0.1:{line.Split("port ")[1].Split(',')[0]}";
        return opened;
    }

    Process Start(params string[] arguments) => Process.Start(new ProcessStartInfo("dotnet", [gate, .. arguments]) {
        WorkingDirectory = folder, RedirectStandardInput = true, RedirectStandardOutput = true
    })!;

    /// <summary>Types a line at its prompt.</summary>
    public void Say(string line) => server.StandardInput.WriteLine(line);

    /// <summary>Types a line, and waits until it has answered that.</summary>
    public void Say(string line, string answer) {
        Say(line);
        while (!server.Line().Contains(answer)) { }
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

    public void StartAgain() => server = Open(WorldServer.Address!.Split(':')[1]);

    public void Dispose() {
        (WorldServer.Address, WorldServer.Player) = (null, null);
        Quit();
        Directory.Delete(folder, true);
    }
}
