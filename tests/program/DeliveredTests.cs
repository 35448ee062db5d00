/*
 * Plays from a copy of the content that lacks a part, while a second process serves that part. The
 * constructor keeps a strict order: copy, start the server to learn its address, thin out the
 * copy, make the patch for that address, write the address into the settings, and only then make
 * the Run. The test takes the server away and brings it back. Dispose ends server and game before
 * it deletes the folder that both use.
 */
using System.Diagnostics;
using System.Globalization;
using System.Text.RegularExpressions;
using Client.Content;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using static Client.Tests.TownScripts;

namespace Client.Tests;

/// <summary>A game that came without a part of its content, and a real server that has it.</summary>
public sealed partial class DeliveredTests : IDisposable {
    /// <summary>
    /// The path leads from the folder of the tests to the debug build of the tool, which must have
    /// been built before.
    /// </summary>
    static readonly string delivery = Path.GetFullPath(Path.Combine(AppContext.BaseDirectory, "../../Delivery/debug/Delivery.dll"));

    readonly string folder = Directory.CreateTempSubdirectory("delivered").FullName;
    readonly Run run;
    readonly string address;
    Process server;

    public DeliveredTests() {
        string game = folder + "/game", offers = folder + "/offers";
        foreach (string file in Directory.GetFiles(Run.Content, "*", SearchOption.AllDirectories)) {
            string copy = Path.Combine(game, Path.GetRelativePath(Run.Content, file));
            Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
            File.Copy(file, copy);
        }
        Directory.CreateDirectory(offers);
        server = Serve($"{FreePort.Find()}", out address);
        Make("lighten", game, "120");
        Make("patch", game, Run.Content, "--folder", offers, "--server", address);
        File.WriteAllText(game + "/Tq5BuildSetting.json", $$"""{ "content_server": "{{address}}", "FirstDownloadDynamicRes": "1" }""");
        run = new(game);
    }

    public void Dispose() {
        Kill();
        run.Dispose();
        Directory.Delete(folder, true);
    }

    /// <summary>
    /// The end is awaited, since the test serves on the same port again and Dispose deletes the
    /// folder that was served.
    /// </summary>
    void Kill() {
        server.Kill();
        server.Ends();
        server.Dispose();
    }

    static Process Start(params string[] words) => Process.Start(new ProcessStartInfo("dotnet", [delivery, .. words]) { RedirectStandardOutput = true })!;

    static void Make(params string[] words) {
        using var made = Start(words);
        // Reading begins before the wait for the end, or a tool that says much would fill the pipe
        // and never finish. Its words become the message if it fails.
        var said = made.StandardOutput.ReadToEndAsync();
        Assert.True(made.Ends() == 0, said.Result);
    }

    Process Serve(string port, out string address) {
        // The server's first line tells the port, and reading it also waits until the server is
        // up. From " port 5123 serves " the pattern takes 5123.
        var started = Start("serve", folder + "/offers", "--port", port);
        address = "http://127.0.0.1:" + Port().Match(started.Line()).Groups[1].Value;
        _ = started.StandardOutput.ReadToEndAsync();            // what it tells must not fill the pipe
        return started;
    }

    [GeneratedRegex(@" port (\d+) serves ")]
    private static partial Regex Port();

    [Fact]
    public void What_is_missing_on_the_disk_comes_when_she_walks_up_to_it() {
        run.Start();
        Until("coast.isOpen()");
        Assert.Equal(0, Buoys);
        Assert.Empty(run.Errors);

        Kill();
        WalkUpToIt();
        Assert.True(App.RunUntil(() => run.Errors.Exists(static e => e.Contains("connection refused"))), "nobody says that the server is gone");
        Assert.Equal(0, Buoys);
        // The same port as before, because the game keeps the address from its settings. She isn't
        // moved again, so the buoys have to come without a new approach.
        server = Serve(new Uri(address).Port.ToString(CultureInfo.InvariantCulture), out _);
        Assert.True(App.RunUntil(static () => Buoys == 2), string.Join('\n', run.Errors));
        run.End();

        // A second window asks no server what there is. It comes there, too. In here, since what one run has shown another may still have in memory.
        using var other = new Run(folder + "/game");
        other.Start();
        // Held open for reading and shared only for reading, the file can't be opened for writing
        // by anybody else, just as if another window were playing.
        using var first = new FileStream(RuntimeConst.PatchPath + ".play", FileMode.Open, FileAccess.Read, FileShare.Read);
        other.End();
        other.Start();
        Until("coast.isOpen()");
        WalkUpToIt();
        Assert.True(App.RunUntil(static () => Buoys == 2), string.Join('\n', other.Errors));
        other.End();
    }

    static void WalkUpToIt() => Do("hero.stand(18.6, 5, 25, 0)");

    static int Buoys => Scene.FindAll<MeshRenderer>().Count(static renderer => renderer.Mesh?.Name.Contains("buoy") == true);
}
