namespace Engine.Assets;

/// <summary>Makes assets of one binary kind out of the data in a bundle.</summary>
public abstract class AssetReader {
    static volatile Dictionary<Type, AssetReader> all = [];

    /// <summary>The class of its assets, or a common base of several.</summary>
    public abstract Type Kind { get; }

    /// <summary>Any thread: reads and checks the data, touches no engine object. Throws when they are broken.</summary>
    public abstract object Decode(ReadOnlyMemory<byte> data);

    /// <summary>Any thread: reads a file that may refer to others, of which it tells the visitor. Most kinds need no more than the data.</summary>
    internal virtual object Decode(string path, ReadOnlyMemory<byte> data, ContentVisitor visitor) => Decode(data);

    /// <summary>Main thread, short: the asset itself.</summary>
    public abstract Asset Create(object decoded);

    /// <summary>Main thread: brings to the asset what takes long, until the time is up; true when it is whole.</summary>
    internal virtual bool Fill(Asset asset, object decoded, LoadTime time) => true;

    /// <summary>Nobody wants any more what was read.</summary>
    internal virtual void Drop(object decoded) { }

    /// <summary>From now on this reader makes the assets of its kind. Engine parts call it when they start.</summary>
    public static void Register(AssetReader reader) {
        MainThread.Check();
        all = new(all) { [reader.Kind] = reader };
    }

    internal static AssetReader? Of(Type kind) {
        for (var t = kind; t != null && t != typeof(Asset); t = t.BaseType) if (all.TryGetValue(t, out var reader)) return reader;
        return null;
    }

    internal static void Forget() => all = [];
}
