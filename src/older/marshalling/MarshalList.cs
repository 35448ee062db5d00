namespace Brenk.Common;

/// <summary>A list that writes its length in few bytes, then its items.</summary>
public abstract class MarshalList<T, TSelf> : List<T>, Marshal, ICloneable where TSelf : MarshalList<T, TSelf>, new() {
    protected abstract void Write(OctetsStream stream, T item);
    protected abstract T Read(OctetsStream stream);

    public object Clone() {
        var copy = new TSelf();
        copy.AddRange(this);
        return copy;
    }

    public OctetsStream marshal(OctetsStream stream) {
        stream.compact_uint32((uint)Count);
        foreach (var item in this) Write(stream, item);
        return stream;
    }

    /// <summary>Adds what it reads.</summary>
    public OctetsStream unmarshal(OctetsStream stream) {
        for (uint left = stream.uncompact_uint32(); left > 0; left--) Add(Read(stream));
        return stream;
    }
}
