using System.Globalization;
using System.Text.Json;

namespace Engine;

/// <summary>Small values kept between runs. Any text is a key.</summary>
public static class Settings {
    static readonly Dictionary<string, string> values = [];
    static string path = "";
    static readonly HashSet<string> changed = [];       // since the file was last written: another game may have changed the others
    static bool isCleared;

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
        changed.Add(key);
    }

    /// <summary>The file of the last run couldn't be read, so everything begins anew; the player may want to know.</summary>
    public static bool WereBroken { get; private set; }

    /// <summary>True when the key has a value.</summary>
    public static bool Has(string key) => values.ContainsKey(key);

    /// <summary>Forgets everything.</summary>
    public static void Clear() {
        isCleared |= values.Count > 0;
        values.Clear();
        changed.Clear();
    }

    /// <summary>Writes the file at once; also done when the program ends.</summary>
    public static void Save() {
        if (changed.Count == 0 && !isCleared) return;
        string fresh = path + ".new";
        try {
            using var turn = WholeFile.Hold(path);
            var all = Joined();
            using (var file = File.Create(fresh))
            using (var json = new Utf8JsonWriter(file)) {                       // the serializer would take a good part of the program's start
                json.WriteStartObject();
                foreach (var (key, value) in all) json.WriteString(key, value);
                json.WriteEndObject();
            }
            WholeFile.Replace(fresh, path);             // in one step, so that a crash leaves the old file or the new one
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            Log.Error($"The settings can't be kept: {e.Message}");
            return;
        }
        changed.Clear();
        isCleared = false;
    }

    // What this game has changed, and of everything else what is in the file by now.
    static Dictionary<string, string> Joined() {
        if (isCleared || !File.Exists(path)) return values;
        try {
            var all = Read();
            foreach (string key in changed) all[key] = values[key];
            return all;
        } catch (Exception e) when (e is JsonException or InvalidOperationException) { return values; }
    }

    static Dictionary<string, string> Read() {
        using var json = JsonDocument.Parse(File.ReadAllText(path));
        var read = new Dictionary<string, string>();
        foreach (var value in json.RootElement.EnumerateObject())
            if (value.Value.ValueKind != JsonValueKind.Null) read[value.Name] = value.Value.ToString();
        return read;
    }

    internal static void Start() {
        values.Clear();
        changed.Clear();
        isCleared = WereBroken = false;
        path = Folders.Persistent + "/settings.json";
        if (!File.Exists(path)) return;
        try {
            foreach (var (key, value) in Read()) values[key] = value;
        } catch (Exception e) when (e is JsonException or InvalidOperationException or IOException or UnauthorizedAccessException) {
            values.Clear();
            WereBroken = true;
            Log.Warning($"The settings can't be read and begin anew: {e.Message}");
            if (e is JsonException or InvalidOperationException) WholeFile.Replace(path, path + ".broken");
        }
    }
}
