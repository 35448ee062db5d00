/*
 * Grows one byte buffer in which records, texts, arrays and maps refer to each other by position.
 * The constructor starts it all: it stores the root, whose Store can call back into these methods
 * for what it refers to. Each block gets its room from Reserve, which may replace the buffer, so
 * code here keeps positions and takes spans only after reserving.
 */
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Format;

/// <summary>Lays out one layer. Each call that stores something answers its position, 0 for none.</summary>
sealed class LayerWriter {
    const int Header = 8, TextLimit = 0x7FFE;

    readonly Dictionary<RecordSource, int> records = new(ReferenceEqualityComparer.Instance);
    readonly Dictionary<string, int> texts = [];
    byte[] bytes = new byte[1024];
    /// <summary>
    /// Starts behind the slot for the root's position, so no block lands at 0 and 0 can stand for
    /// none.
    /// </summary>
    int length = DataLayer.RootPosition + sizeof(int);

    public LayerWriter(RecordSource? root) => Put(DataLayer.RootPosition, Record(root));

    public ReadOnlySpan<byte> Bytes => bytes.AsSpan(0, length);

    public void Put<T>(int at, T value) where T : unmanaged => Unsafe.WriteUnaligned(ref bytes[at], value);

    public int Record(RecordSource? source) {
        if (source == null) return 0;
        if (records.TryGetValue(source, out int at)) return at;
        records[source] = at = Reserve(source.StoredSize);      // before its fields, which may lead back to it
        source.Store(this, at);
        return at;
    }

    /// <summary>Equal texts are stored once: maps of names find each other's keys by their place.</summary>
    public int Text(string? text) {
        if (text == null) return 0;
        if (texts.TryGetValue(text, out int at)) return at;
        var units = MemoryMarshal.AsBytes(text.AsSpan());
        if (units.Length > TextLimit) throw new ArgumentException($"The text is too long for a data file: {text[..40]}…");
        at = Reserve(sizeof(int) + units.Length);
        // The prefix counts bytes, not characters: "abc" stores 6 and then six bytes.
        Put(at, units.Length);
        units.CopyTo(bytes.AsSpan(at + sizeof(int)));
        return texts[text] = at;
    }

    public int Array<T>(List<T>? items, int stride, Action<LayerWriter, int, T> store) {
        if (items == null) return 0;
        // Room for all items is taken before the first is stored, so that what an item adds lands
        // behind the array. An empty list still gets a position.
        int at = Reserve(Header + items.Count * stride);
        Put(at, items.Count);
        for (int i = 0; i < items.Count; i++) store(this, at + Header + i * stride, items[i]);
        return at;
    }

    /// <summary>Always stores a map: readers take none for a damaged file.</summary>
    public int Map<TKey, TValue>(
        Dictionary<TKey, TValue>? map, Func<LayerWriter, TKey, uint> keyOf, int stride, Action<LayerWriter, int, TValue> store) where TKey : notnull {
        // Keys are worked out before room is reserved, as keyOf may itself store something.
        var entries = (map ?? []).Select(entry => (Key: keyOf(this, entry.Key), entry.Value)).OrderBy(entry => entry.Key).ToList();
        int at = Reserve(Header + entries.Count * (sizeof(uint) + stride));
        // With three entries at 100 the keys begin at 108 and the values at 120, in the same
        // order.
        int values = at + Header + entries.Count * sizeof(uint);
        Put(at, entries.Count);
        Put(at + sizeof(int), values);
        for (int i = 0; i < entries.Count; i++) {
            Put(at + Header + i * sizeof(uint), entries[i].Key);
            store(this, values + i * stride, entries[i].Value);
        }
        return at;
    }

    int Reserve(int size) {
        // Rounds up to a multiple of four: from length 13, ten bytes go to 16 and length becomes
        // 26.
        int at = (length + 3) & ~3;
        length = checked(at + size);
        if (length > bytes.Length) System.Array.Resize(ref bytes, (int)Math.Min(System.Array.MaxLength, Math.Max(length, bytes.Length * 2L)));
        return at;
    }
}
