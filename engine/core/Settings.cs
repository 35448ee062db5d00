using System.Buffers;
using System.Collections.Concurrent;
using System.Globalization;
using System.Text.Json;

namespace Engine;

/// <summary>Small values kept between runs. Any text is a key. A change is in the file a second later; several games of a machine share it.</summary>
public static class Settings {
    const int Soon = 1000;                              // milliseconds

    static readonly ConcurrentDictionary<string, string> values = [];
    static readonly HashSet<string> changed = [];       // since the file was written: only these go there, the others may be newer than ours
    static readonly Lock writing = new();
    static string path = "";
    static bool isDue, isCleared;

    /// <summary>A whole number.</summary>
    public static int GetInt(string key, int missing = 0) =>
        values.TryGetValue(key, out string? text) && int.TryParse(text, NumberStyles.Integer, CultureInfo.InvariantCulture, out int value) ? value : missing;

    /// <summary>A number.</summary>
    public static float GetFloat(string key, float missing = 0) =>
        values.TryGetValue(key, out string? text) && float.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out float value)
        && float.IsFinite(value) ? value : missing;

    /// <summary>A text.</summary>
    public static string GetText(string key, string missing = "") => values.GetValueOrDefault(key, missing);

    /// <summary>Keeps a whole number.</summary>
    public static void SetInt(string key, int value) => SetText(key, value.ToString(CultureInfo.InvariantCulture));

    /// <summary>Keeps a number.</summary>
    public static void SetFloat(string key, float value) => SetText(key, value.ToString("R", CultureInfo.InvariantCulture));

    /// <summary>Keeps a text.</summary>
    public static void SetText(string key, string value) {
        MainThread.Check();
        if (values.TryGetValue(key, out string? old) && old == value) return;
        values[key] = value;
        lock (changed) {
            changed.Add(key);
            SaveSoon();
        }
    }

    /// <summary>The file of the last run couldn't be read, so everything begins anew; the player may want to know.</summary>
    public static bool WereBroken { get; private set; }

    /// <summary>True when the key has a value.</summary>
    public static bool Has(string key) => values.ContainsKey(key);

    /// <summary>Forgets everything.</summary>
    public static void Clear() {
        if (values.IsEmpty) return;
        values.Clear();
        lock (changed) {
            changed.Clear();
            isCleared = true;
            SaveSoon();
        }
    }

    /// <summary>Writes what has changed at once, and not only a second later.</summary>
    public static void Save() {
        lock (writing) {
            string[] keys;
            bool isWhole;
            lock (changed) {
                if (changed.Count == 0 && !isCleared) return;
                (keys, isWhole) = ([.. changed], isCleared);
                changed.Clear();
                isCleared = isDue = false;
            }
            try {
                using var turn = WholeFile.Hold(path);
                var all = isWhole ? [] : Read() ?? new(values);
                foreach (string key in keys) if (values.TryGetValue(key, out string? value)) all[key] = value;
                WholeFile.Write(path, Text(all));
            } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
                Log.Error($"The settings can't be kept: {e.Message}");
                lock (changed) {
                    changed.UnionWith(keys);            // with the next change, or at the end
                    isCleared |= isWhole;
                }
            }
        }
    }

    // On a thread of its own: a frame would wait for the disk, and a script that never returns would take the values along.
    static void SaveSoon() {
        if (isDue) return;
        isDue = true;
        _ = Task.Delay(Soon).ContinueWith(static _ => Save(), TaskScheduler.Default);
    }

    internal static void Start() {
        values.Clear();
        changed.Clear();
        isDue = isCleared = WereBroken = false;
        path = Folders.Persistent + "/settings.json";
        if (!File.Exists(path)) return;
        try {
            foreach (var (key, value) in Read() ?? throw new JsonException("it holds no settings")) values[key] = value;
        } catch (Exception e) when (e is JsonException or IOException or UnauthorizedAccessException) {
            WereBroken = true;
            Log.Warning($"The settings can't be read and begin anew: {e.Message}");
            if (e is JsonException) WholeFile.Replace(path, path + ".broken");
        }
    }

    /// <summary>What the file holds; none when there is none, or it is broken.</summary>
    static Dictionary<string, string>? Read() {
        if (!File.Exists(path)) return null;
        try {
            var all = new Dictionary<string, string>();
            using var json = JsonDocument.Parse(File.ReadAllText(path));
            foreach (var value in json.RootElement.EnumerateObject()) if (value.Value.ValueKind != JsonValueKind.Null) all[value.Name] = value.Value.ToString();
            return all;
        } catch (Exception e) when (e is JsonException or InvalidOperationException) { return null; }
    }

    static ReadOnlySpan<byte> Text(Dictionary<string, string> all) {
        var text = new ArrayBufferWriter<byte>();
        using (var json = new Utf8JsonWriter(text)) {   // the serializer would take a good part of the program's start
            json.WriteStartObject();
            foreach (var (key, value) in all) json.WriteString(key, value);
            json.WriteEndObject();
        }
        return text.WrittenSpan;
    }
}
