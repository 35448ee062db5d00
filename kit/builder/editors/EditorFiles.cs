using System.Diagnostics;

namespace Builder;

/// <summary>What editors know scripts and content files by: "artifacts/editors" of the project, which .luarc.json and .vscode/settings.json name.</summary>
sealed class EditorFiles(string project, string program, string programKey) {
    readonly string target = Path.Combine(project, "artifacts/editors");
    readonly string key = $"4 {programKey}";            // the number rises when they are written otherwise

    // Holds the key, and below it what went wrong.
    string Stamp => Path.Combine(target, "made-for");

    /// <summary>Has them made by another process if the program isn't the one that they were made for, so that no build waits for them.</summary>
    public void Renew(Action<string> tell) {
        string[] made = File.Exists(Stamp) ? File.ReadAllLines(Stamp) : [];
        if (made.FirstOrDefault() == key) {
            if (made.Length > 1) tell($"Editors don't know what scripts can call: {string.Join(" ", made[1..])}");
            return;
        }
        // With pipes of its own, since whoever waits for the end of this output would wait for that process too.
        var start = new ProcessStartInfo(Environment.ProcessPath!, [typeof(EditorFiles).Assembly.Location, "editors", project, "--types", program]) {
            RedirectStandardInput = true, RedirectStandardOutput = true, RedirectStandardError = true
        };
        using var process = Process.Start(start)!;
        try { process.PriorityClass = ProcessPriorityClass.BelowNormal; } catch (InvalidOperationException) { }        // it is over already
    }

    /// <summary>Makes them.</summary>
    public void Write() {
        Directory.CreateDirectory(target);
        using var turn = FolderLock.WaitFor(target);           // two builds may have begun one each
        if (File.Exists(Stamp) && File.ReadAllText(Stamp) == key) return;
        string fault = "";
        try {
            var summaries = new CodeSummaries([Path.Combine(project, "engine"), Path.Combine(project, "src")]);
            ContentSchemas.Write(target, summaries);
            ScriptAnnotations.Write(program, Path.Combine(target, "scripts"), summaries);
        } catch (Exception e) { fault = $"\n{e}"; }         // for the next build to tell
        File.WriteAllText(Stamp, key + fault);
    }
}
