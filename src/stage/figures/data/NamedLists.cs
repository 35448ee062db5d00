namespace Client.Stage;

/// <summary>Look-ups out of two lists that stand beside each other in a content file.</summary>
static class NamedLists {
    /// <summary>Of two with one name the first counts; the other is told.</summary>
    public static void Fill<T>(Dictionary<string, T> map, List<string> names, List<T> values, string asset, string list) {
        for (int i = 0; i < names.Count; i++) if (!map.TryAdd(names[i], values[i])) FigureLog.Error($"[{asset}] duplicate {list} {names[i]}");
    }

    public static void TellDifferentCounts(string asset) => FigureLog.Error($"[{asset}] inconsistent data count");
}
