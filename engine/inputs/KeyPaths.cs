using System.Collections.Frozen;

namespace Engine.Inputs;

/// <summary>The texts that stand for keys: the device, then the key's name without that of the device.</summary>
static class KeyPaths {
    static readonly string[] paths = [.. Enum.GetValues<Key>().Select(Write)];
    static readonly FrozenDictionary<string, Key> keys = Enum.GetValues<Key>().Skip(1)
        .SelectMany(static k => new[] { (Text: paths[(int)k], Key: k), (Text: '<' + paths[(int)k][1..].Replace("/", ">/"), Key: k) })
        .ToFrozenDictionary(static p => p.Text, static p => p.Key, StringComparer.OrdinalIgnoreCase);

    public static string Of(Key key) => (uint)key < (uint)paths.Length ? paths[(int)key] : "";

    public static Key KeyAt(string? path) => path != null && keys.TryGetValue(path, out var key) ? key : Key.None;

    static string Write(Key key) {
        string name = key.ToString();
        return key switch {
            Key.None => "",
            >= Key.Digit0 and <= Key.Digit9 => "/Keyboard/" + name[5..],
            <= Key.AnyKey => "/Keyboard/" + Small(name),
            <= Key.MouseForward => "/Mouse/" + Small(name[5..]),
            _ => "/Gamepad/" + Small(name[3..])
        };
    }

    static string Small(string name) => char.ToLowerInvariant(name[0]) + name[1..];
}
