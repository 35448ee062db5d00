using Engine;

namespace Client.Base;

/// <summary>For parts that are not built yet: they answer neutrally and say so once.</summary>
public static class StandIn {
    static readonly HashSet<string> said = [];

    public static T Answer<T>(string part, T neutral) {
        lock (said)
            if (said.Add(part)) Log.Info($"{part} is not built yet and has no effect");
        return neutral;
    }
}
