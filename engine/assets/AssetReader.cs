namespace Engine.Assets;

/// <summary>Makes assets of one kind out of their binary form.</summary>
public abstract class AssetReader {
    static readonly Dictionary<string, AssetReader> all = [];

    /// <summary>The class of its assets.</summary>
    public abstract Type Kind { get; }
    /// <summary>On any thread; touches no engine object. Throws when the data are broken.</summary>
    public abstract object Decode(ReadOnlyMemory<byte> data);
    /// <summary>On the main thread, in a short time.</summary>
    public abstract Asset Create(object decoded);

    /// <summary>From now on assets of its kind are read by it.</summary>
    public static void Register(AssetReader reader) { lock (all) all[reader.Kind.Name] = reader; }

    /// <summary>The reader for a kind as bundles name it; null when nobody has registered one.</summary>
    internal static AssetReader? Find(string kind) { lock (all) return all.GetValueOrDefault(kind); }
}
