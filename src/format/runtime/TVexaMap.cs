/*
 * Reads a map through two parallel blocks: the keys follow the header, and the values lie where
 * the header says. A look-up searches the keys for an index and reads the value at the same index;
 * enumeration walks both blocks by index. Binding reads only the header, so a bad count or
 * position shows up when an entry is read.
 */
using System.Collections;
using System.Text;

namespace Format;

/// <summary>
/// A map in a buffer: sorted keys, and values in the same order. Text keys are sorted and found by their place,
/// so a look-up needs the very text of the same buffer; such maps are there to be enumerated.
/// </summary>
public struct TVexaMap<TKey, TValue, TKeyTypeInfo, TValueTypeInfo> : IByteBufferObject, IEnumerable<KeyValuePair<TKey, TValue>>
    where TKeyTypeInfo : struct, ITypeInfo<TKey> where TValueTypeInfo : struct, ITypeInfo<TValue> {
    const int Header = 8;                               // the count and the place of the values
    static TKeyTypeInfo _keyTypeInfo => default;
    static TValueTypeInfo _valueTypeInfo => default;

    public Offset Offset { get; set; }
    public int Count { get; set; }
    public int ValueOffset { get; set; }

    /// <summary>
    /// Counted from the start of the buffer, as ValueOffset is, so that Entry can treat both alike.
    /// </summary>
    public readonly int KeyOffset => Offset.Value + Header;
    public readonly int KeyStride => _keyTypeInfo.IsValueType ? _keyTypeInfo.Size : sizeof(int);
    public readonly int ValueStride => _valueTypeInfo.IsValueType ? _valueTypeInfo.Size : sizeof(int);

    public void InitBuffer(Offset offset) {
        // An invalid field offset leaves the map empty, with a count of 0.
        if (offset.IsValid) InitBufferDirect(offset.Base + UnmanagedBufferOp.ReadInt(offset));
    }

    public void InitBufferDirect(Offset offset) {
        // A stored position of 0 ends here, so an absent map throws, whereas an absent array is
        // just empty.
        if (!offset.IsValid) throw new IndexOutOfRangeException("Buffer offset is not valid");
        Offset = offset;
        Count = UnmanagedBufferOp.ReadInt(offset);
        ValueOffset = UnmanagedBufferOp.ReadInt(offset + sizeof(int));
    }

    /// <summary>
    /// On an unbound map the count is 0, so nothing is read and the result is -1. Key types without
    /// an order throw even then.
    /// </summary>
    public readonly int IndexOfKey(TKey key) => _keyTypeInfo.BinarySearch(key, Offset + Header, Count);

    public readonly bool TryGetValue(TKey key, out TValue? value) {
        int index = IndexOfKey(key);
        value = index >= 0 ? GetValueAt(index) : default;
        return index >= 0;
    }

    public readonly TKey GetKeyAt(int index) => _keyTypeInfo.ReadAsField(Entry(KeyOffset, index, KeyStride));
    public readonly TValue GetValueAt(int index) => _valueTypeInfo.ReadAsField(Entry(ValueOffset, index, ValueStride));

    /// <summary>
    /// The index is tested here because the reads only know the end of the buffer, not that of the
    /// block. A negative start is refused too, since a large index could bring the sum back inside.
    /// With the map at 100 and int keys, key 2 lies at 108 + 2 * 4 = 116.
    /// </summary>
    readonly Offset Entry(int first, int index, int stride) {
        if (index < 0 || index >= Count || first < 0) UnmanagedBufferOp.ThrowOutOfMemory();
        return Offset.Base.Element(first, index, stride);
    }

    public readonly Enumerator GetEnumerator() => new(this);
    readonly IEnumerator<KeyValuePair<TKey, TValue>> IEnumerable<KeyValuePair<TKey, TValue>>.GetEnumerator() => GetEnumerator();
    readonly IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    public override readonly string ToString() {
        var text = new StringBuilder();
        foreach (var (key, value) in this) {
            if (text.Length > 0) text.Append('\n');
            // Only the value goes through the formatter, so only it is charged to the room of a
            // dump.
            text.Append($"Key: {key}\n\tValue: {ExportStringFormatter.Format(value)}");
        }
        return text.ToString();
    }

    public struct Enumerator(TVexaMap<TKey, TValue, TKeyTypeInfo, TValueTypeInfo> map) : IEnumerator<KeyValuePair<TKey, TValue>> {
        readonly TVexaMap<TKey, TValue, TKeyTypeInfo, TValueTypeInfo> _map = map;
        int _current = -1;

        /// <summary>
        /// Both are read anew at each call. Before the first MoveNext the index is -1, and Entry
        /// throws.
        /// </summary>
        public readonly KeyValuePair<TKey, TValue> Current => new(_map.GetKeyAt(_current), _map.GetValueAt(_current));
        readonly object IEnumerator.Current => Current;
        /// <summary>
        /// A negative count ends the walk at once.
        /// </summary>
        public bool MoveNext() => ++_current < _map.Count;
        public void Reset() => _current = -1;
        public readonly void Dispose() { }
    }
}
