using System.Globalization;
using Client.Base;
using Engine;
using Vexmoor;
using Zk;
using Log = Engine.Log;

namespace Client.Sdk;

/// <summary>How grave a line is for whoever collects crashes.</summary>
public enum CrashSeverity { Silent, Error, Warning, Info, Debug, Verbose }

/// <summary>
/// Collects crashes in files of their own: what failed, who played what, and the last lines of the log.
/// Nothing leaves the machine. It begins with <see cref="CrashSightHelper.PreInit"/>, which is up to a game's scripts. Any thread.
/// </summary>
static class CrashReports {
    const int MostLines = 200, MostFiles = 10;

    static readonly Lock access = new();
    static readonly Queue<string> lines = [];
    static readonly SortedDictionary<string, string> values = [];
    static Func<string>? version;

    public static string Folder => AppConst.ExternalDataPath + "/crashes";

    /// <summary>From now on errors that nobody catches are collected, too.</summary>
    public static void Start(Func<string> version) {
        CrashReports.version = version;
        AppDomain.CurrentDomain.UnhandledException -= Take;
        AppDomain.CurrentDomain.UnhandledException += Take;
    }

    public static void Stop() {
        AppDomain.CurrentDomain.UnhandledException -= Take;
        version = null;
    }

    /// <summary>Something about player or program that each report names.</summary>
    public static void SetValue(string key, string? value) { lock (access) values[key] = value ?? ""; }

    public static void PrintLog(CrashSeverity severity, string text) {
        lock (access) {
            if (lines.Count == MostLines) lines.Dequeue();
            lines.Enqueue($"{severity}: {text}");
        }
    }

    public static void Report(string name, string message, string stack) {
        try {
            lock (access) {
                Directory.CreateDirectory(Folder);
                foreach (var old in new DirectoryInfo(Folder).GetFiles("*.json").OrderByDescending(static f => f.Name).Skip(MostFiles - 1)) old.Delete();
                string file = DateTime.UtcNow.ToString("yyyyMMdd-HHmmss-fff", CultureInfo.InvariantCulture) + ".json";
                string text = SdkJson.Write(new { name, message, stack, version = version.Ask(null), values, lines });
                File.WriteAllText(Path.Combine(Folder, file), text);
            }
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { Log.Warning($"A crash can't be noted: {e.Message}"); }
    }

    static void Take(object sender, UnhandledExceptionEventArgs e) {
        if (e.ExceptionObject is Exception error) Report(error.GetType().Name, error.Message, error.ToString());
    }
}
