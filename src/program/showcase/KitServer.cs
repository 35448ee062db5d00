using System.Diagnostics;
using System.Text.RegularExpressions;
using Engine;

namespace Client.Showcase;

/// <summary>A server of the kit, which lies beside a built program and is never shipped: a process of its own, that ends with this one.</summary>
sealed class KitServer : IDisposable {
    readonly Process process;

    /// <summary>Starts it, and reads what it says up to where it can be found. The expression has a group for that.</summary>
    public KitServer(string name, string[] arguments, Regex place, Action<string>? said = null) {
        process = Start(name, [.. arguments, "--attached"]);
        string? line;
        var found = Match.Empty;
        while (!found.Success && (line = process.StandardOutput.ReadLine()) != null) {
            said.Tell(line);
            found = place.Match(line);
        }
        if (!found.Success) throw new InvalidOperationException($"{name} ended at once, with exit code {End()}");
        Place = found.Groups[1].Value;
        _ = Listen(said);
    }

    /// <summary>What the group of the expression found.</summary>
    public string Place { get; }

    /// <summary>Whether it was built here.</summary>
    public static bool Has(string name) => File.Exists(FileOf(name));

    /// <summary>What it prints for these words.</summary>
    public static string Ask(string name, params string[] words) {
        using var asked = Start(name, words);
        return asked.StandardOutput.ReadToEnd().Trim();
    }

    /// <summary>Where its assembly is.</summary>
    public static string FileOf(string name) {
        string here = AppContext.BaseDirectory.TrimEnd(Path.DirectorySeparatorChar);
        return Path.GetFullPath(Path.Combine(here, "../..", name, Path.GetFileName(here), name + ".dll"));
    }

    static Process Start(string name, string[] words) {
        bool isHost = Path.GetFileNameWithoutExtension(Environment.ProcessPath) == "dotnet";
        var start = new ProcessStartInfo(isHost ? Environment.ProcessPath! : "dotnet", [FileOf(name), .. words]) {
            RedirectStandardInput = true, RedirectStandardOutput = true
        };
        return Process.Start(start)!;
    }

    // Nobody else empties the pipe, and a full one stops the server.
    async Task Listen(Action<string>? said) {
        try {
            while (await process.StandardOutput.ReadLineAsync().ConfigureAwait(false) is { } line) said.Tell(line);
        } catch (Exception e) when (e is IOException or ObjectDisposedException) { }
    }

    int End() {
        process.StandardInput.Close();
        if (!process.WaitForExit(3000)) process.Kill();
        process.WaitForExit();
        return process.ExitCode;
    }

    public void Dispose() {
        End();
        process.Dispose();
    }
}
