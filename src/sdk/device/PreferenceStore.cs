using System.Text.Json;
using Engine;

namespace Zk;

/// <summary>Texts by key in a file of their own, written at every change. Any thread.</summary>
sealed class PreferenceStore(string path, bool isSecret) {
    static readonly PerRun<PreferenceStore> plain = new(static () => PlainIn(Folders.Persistent));
    static readonly PerRun<PreferenceStore> secrets = new(static () => SecretsIn(Folders.Private));
    static readonly PerRun<(string Folder, PreferenceStore Plain, PreferenceStore Secrets)?> visitors = new();

    static PreferenceStore PlainIn(string folder) => new(folder + "/platform.json", isSecret: false);
    static PreferenceStore SecretsIn(string folder) => new(folder + "/platform-secrets.json", isSecret: true);

    readonly Lock access = new();
    readonly Dictionary<string, string?> unsaved = [];  // what this program has changed since the file was last written
    Dictionary<string, string>? values;

    /// <summary>What may be known.</summary>
    public static PreferenceStore Plain => visitors.Value?.Plain ?? plain.Value;

    /// <summary>What only the player's own account on this machine can read.</summary>
    public static PreferenceStore Secrets => visitors.Value?.Secrets ?? secrets.Value;

    /// <summary>The same of the device itself, whoever plays.</summary>
    public static PreferenceStore OfDevice => secrets.Value;

    /// <summary>Where databases lie.</summary>
    public static string Folder => visitors.Value?.Folder ?? Folders.Persistent;

    /// <summary>Players who only visit have a folder of their own; with none, those of the game are back.</summary>
    public static void Visit(string? folder) => visitors.Value = folder == null ? null : (folder, PlainIn(folder), SecretsIn(folder));

    /// <summary>None when there is no value, or the file can't be read at the moment.</summary>
    public string? Get(string key) { lock (access) return (values ??= Read([]))?.GetValueOrDefault(key); }

    /// <summary>
    /// Keeps the value, or forgets the key.
    /// False when the file can't take it; it is then kept for this run only, or not at all when the old values can't be read.
    /// </summary>
    public bool Save(string key, string? value) => Save(key, value, isFirst: false);

    /// <summary>
    /// The value that is kept. Whoever asks first makes it, also when several games run. False when the file can't take it: it may be another one next time.
    /// </summary>
    public bool Keep(string key, Func<string> make, out string value) {
        lock (access) {
            string mine = Get(key) is { Length: > 0 } known ? known : make();
            bool isKept = Save(key, mine, isFirst: true);
            value = Get(key) ?? mine;
            return isKept;
        }
    }

    bool Save(string key, string? value, bool isFirst) {
        lock (access) {
            if ((values ??= Read([])) is not { } known) return false;
            if (unsaved.Count == 0 && known.GetValueOrDefault(key) == value) return true;
            Set(known, key, value);
            unsaved[key] = value;
            // Several games may run at a time, each with its own player's keys.
            try {
                using var turn = WholeFile.Hold(path);
                if (Read(known) is not { } now) return false;
                if (isFirst && now.GetValueOrDefault(key) is { Length: > 0 } others) unsaved[key] = others;
                foreach (var (changed, to) in unsaved) Set(now, changed, to);
                values = now;
                Write(now);
            } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
                Log.E($"{Path.GetFileName(path)} can't be written: {e.Message}");
                return false;
            }
            unsaved.Clear();
            return true;
        }

        static void Set(Dictionary<string, string> values, string key, string? value) { if (value == null) values.Remove(key); else values[key] = value; }
    }

    Dictionary<string, string>? Read(Dictionary<string, string> otherwise) {
        try {
            if (!File.Exists(path)) return otherwise;
            try { return SdkJson.Read<Dictionary<string, string>>(File.ReadAllText(path)) ?? []; } catch (JsonException) {
                WholeFile.Replace(path, path + ".broken");
                Log.W($"{Path.GetFileName(path)} is damaged and begins anew; what it held is in {Path.GetFileName(path)}.broken");
                return otherwise;
            }
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            Log.E($"{Path.GetFileName(path)} can't be read: {e.Message}");
            return null;                                // to be tried again: its values must not be overwritten
        }
    }

    void Write(Dictionary<string, string> known) {
        string fresh = path + ".new";
        File.Delete(fresh);                             // one from a crash would keep its rights
        var options = new FileStreamOptions { Mode = FileMode.CreateNew, Access = FileAccess.Write };
        if (isSecret && !OperatingSystem.IsWindows()) options.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
        using (var file = new FileStream(fresh, options)) {
            file.Write(JsonSerializer.SerializeToUtf8Bytes(known));
            file.Flush(flushToDisk: true);
        }
        WholeFile.Replace(fresh, path);                 // in one step, so that a crash leaves the old file or the new one
    }
}
