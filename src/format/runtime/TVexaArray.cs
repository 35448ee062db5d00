using System.Collections;
using System.Text;

namespace Format;

/// <summary>An array in a buffer. Elements are read when they are asked for; an absent array is empty.</summary>
public struct TVexaArray<T, TTypeInfo> : IByteBufferObject, IEnumerable<T> where TTypeInfo : struct, ITypeInfo<T> {
    const int Header = 8;                               // the count, and four bytes that only maps use
    static TTypeInfo _typeInfo => default;

    public Offset Offset { get; set; }
    public int Count { get; set; }

    /// <summary>There is an array, maybe an empty one.</summary>
    public readonly bool IsValid => Offset.IsValid;
    public readonly int Stride => _typeInfo.IsValueType ? _typeInfo.Size : sizeof(int);

    /// <summary>The address of the first element, for jobs that walk elements stored in place.</summary>
    public readonly unsafe byte* StorageBuffer => IsValid ? Offset.Ptr + Header : null;

    public void InitBuffer(Offset offset) {
        if (offset.IsValid) InitBufferDirect(offset.Base + UnmanagedBufferOp.ReadInt(offset));
    }

    public void InitBufferDirect(Offset offset) {
        Offset = offset;
        if (offset.IsValid) Count = UnmanagedBufferOp.ReadInt(offset);
    }

    public readonly T this[int index] {
        get {
            if (index < 0 || index >= Count) throw new IndexOutOfRangeException("Index was outside the bounds of the array.");
            return _typeInfo.ReadAsField(Offset.Element(Header, index, Stride));
        }
    }

    /// <summary>True when all elements lie inside the buffer.</summary>
    internal readonly bool IsWhole => Count >= 0 && HasRoomFor(Count);

    /// <summary>True when so many elements would lie inside the buffer.</summary>
    internal readonly bool HasRoomFor(int count) => !IsValid || Offset.Value + (long)Header + (long)count * Stride <= Offset.Length;

    /// <summary>A copy of all elements. A count that doesn't fit into the buffer is refused before any memory is taken for it.</summary>
    public readonly T[] ToWholeArray() {
        if (!IsWhole) throw new FormatException($"an array claims {Count} elements, which don't fit into its file");
        var copy = new T[Count];
        for (int i = 0; i < copy.Length; i++) copy[i] = this[i];
        return copy;
    }

    public readonly Enumerator GetEnumerator() => new(this);
    readonly IEnumerator<T> IEnumerable<T>.GetEnumerator() => GetEnumerator();
    readonly IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    public override readonly string ToString() {
        var text = new StringBuilder($"Offset: {Offset.Value}, Count: {Count}\n");
        int index = 0;
        foreach (var element in this) text.Append($"\n[{index++}] {ExportStringFormatter.Format(element)}");
        return text.ToString();
    }

    public struct Enumerator(TVexaArray<T, TTypeInfo> array) : IEnumerator<T> {
        readonly TVexaArray<T, TTypeInfo> _array = array;
        int _current = -1;

        public readonly T Current => _array[_current];
        readonly object? IEnumerator.Current => Current;
        public bool MoveNext() => ++_current < _array.Count;
        public void Reset() => _current = -1;
        public readonly void Dispose() { }
    }
}
