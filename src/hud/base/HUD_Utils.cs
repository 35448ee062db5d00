using System.Runtime.InteropServices;
using Engine.Scenes;

namespace Client.Hud;

public static class HUD_Utils {
    /// <summary>"Root/Body/Head" and a line break.</summary>
    public static string GetHierarchyPath(Transform t) => t.Path + Environment.NewLine;

    /// <summary>Adds a pair, or replaces the value of a key that is there; true when it was new.</summary>
    public static bool TryAdd<K, V>(Dictionary<K, V> map, K key, V val) where K : notnull {
        CollectionsMarshal.GetValueRefOrAddDefault(map, key, out bool isThere) = val;
        return !isThere;
    }
}
