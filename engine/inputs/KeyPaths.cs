namespace Engine.Inputs;

/// <summary>The texts that stand for keys: the device, then the key's name without that of the device.</summary>
static class KeyPaths {
    static readonly string[] paths = [.. Enum.GetValues<Key>().Select(Write)];
    static readonly Dictionary<string, int> keys = ReadKeys();

    public static string Of(Key key) => (uint)key < (uint)paths.Length ? paths[(int)key] : "";

    public static Key KeyAt(string? path) => path != null && keys.TryGetValue(path, out int key) ? (Key)key : Key.None;

    // Numbers and no keys, since the runtime has lists of numbers ready when the game starts.
    static Dictionary<string, int> ReadKeys() {
        var found = new Dictionary<string, int>(2 * paths.Length, StringComparer.OrdinalIgnoreCase);
        for (int i = 1; i < paths.Length; i++) found[paths[i]] = found['<' + paths[i][1..].Replace("/", ">/")] = i;
        return found;
    }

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
