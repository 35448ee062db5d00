namespace Format;

/// <summary>The base of what records are written from. One object named in several places is stored once.</summary>
public abstract class RecordSource {
    internal abstract int StoredSize { get; }
    internal abstract void Store(LayerWriter to, int at);
}
