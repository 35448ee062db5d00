/*
 * Gives access to a bundle that lies in a file, at any offset, or in memory. The constructors read
 * the head and the table through ReadTable, which refuses entries that point outside the bundle,
 * and Read relies on those checks when it later fetches the data of one item. Positions count from
 * the start of the bundle; only ReadAt adds the offset within the file. Nothing changes after
 * construction and each read names its own position, so threads don't disturb each other.
 */
using System.Buffers.Binary;
using System.IO.Compression;
using System.Text;
using Microsoft.Win32.SafeHandles;

namespace Engine.Assets;

/// <summary>An asset as the table of a bundle lists it.</summary>
readonly record struct BundleItem(string Path, string RequestName, string Kind, long Position, int StoredLength, int FullLength);

/// <summary>The file behind a bundle, or a part of a larger file. Any thread may read.</summary>
sealed class BundleFile : IDisposable {
    public const int HeadBytes = 48, HoldsScene = 1;
    /// <summary>The kinds that trees of objects have; a scene is no asset.</summary>
    public const string Scene = "Scene", Template = "ObjectTemplate";
    /// <summary>
    /// Each text has a length of 2 bytes before it: 3 * 2 + 8 + 4 + 4 = 22.
    /// </summary>
    const int LeastItemBytes = 22;                      // three empty texts and the numbers
    const int LargestShrink = 1100;                     // deflate can't pack more tightly

    /// <summary>
    /// Null means that the bundle lies in memory; Read and ReadAt choose their source by it.
    /// </summary>
    readonly SafeFileHandle? file;
    readonly ReadOnlyMemory<byte> memory;
    readonly long offset;

    /// <summary>Throws <see cref="InvalidDataException"/> or another input error when there is no whole bundle.</summary>
    public BundleFile(string path, long offset) {
        this.offset = offset;
        file = File.OpenHandle(path, FileMode.Open, FileAccess.Read, FileShare.Read | FileShare.Delete, FileOptions.RandomAccess);
        // When the table is refused the caller gets no object to dispose, so the handle must be
        // closed here.
        try { (Name, Items, HasScene) = ReadTable(RandomAccess.GetLength(file) - offset); } catch { file.Dispose(); throw; }
    }

    /// <summary>A bundle that lies in memory.</summary>
    public BundleFile(ReadOnlyMemory<byte> memory) {
        this.memory = memory;
        (Name, Items, HasScene) = ReadTable(memory.Length);
    }

    public string Name { get; }
    public BundleItem[] Items { get; }
    public bool HasScene { get; }

    public void Dispose() => file?.Dispose();

    /// <summary>The data of one asset, unpacked.</summary>
    public ReadOnlyMemory<byte> Read(in BundleItem item) {
        // Equal lengths mark data that isn't packed. In memory such data is handed out as a slice,
        // without a copy.
        if (file == null && item.StoredLength == item.FullLength) return memory.Slice((int)item.Position, item.StoredLength);
        var stored = new byte[item.StoredLength];
        ReadAt(item.Position, stored);
        return item.StoredLength == item.FullLength ? stored : Inflate(stored, item.FullLength);
    }

    (string, BundleItem[], bool) ReadTable(long available) {
        if (available < HeadBytes) throw new InvalidDataException("it is too short");
        Span<byte> head = stackalloc byte[HeadBytes];
        ReadAt(0, head);
        if (!head.StartsWith("EBND"u8)) throw new InvalidDataException("it doesn't begin like one");
        int version = BinaryPrimitives.ReadInt32LittleEndian(head[4..]);
        if (version != 1) throw new InvalidDataException($"it has version {version}, known is 1");
        long whole = BinaryPrimitives.ReadInt64LittleEndian(head[8..]), at = BinaryPrimitives.ReadInt64LittleEndian(head[16..]);
        int count = BinaryPrimitives.ReadInt32LittleEndian(head[24..]), flags = BinaryPrimitives.ReadInt32LittleEndian(head[28..]);
        // More bytes than the bundle needs are fine, since it may be followed by others in a
        // larger file.
        if (whole > available) throw new InvalidDataException($"it ends after {available} of {whole} bytes");
        // The count is held against the table's size before an array is made for it: 100 bytes of
        // table allow at most 4 entries.
        if (at < HeadBytes || at > whole || whole - at > int.MaxValue || count < 0 || count > (whole - at) / LeastItemBytes)
            throw new InvalidDataException("its table is broken");

        var table = new byte[whole - at];
        ReadAt(at, table);
        var rest = new Reader(table);
        string name = rest.Text();
        var items = new BundleItem[count];
        for (int i = 0; i < count; i++) {
            // Arguments are evaluated from left to right, so their order here is the order of the
            // fields in the table.
            var item = items[i] = new(rest.Text(), rest.Text(), rest.Text(), rest.Long(), rest.Int(), rest.Int());
            // Subtracting, instead of adding to Position, keeps a huge position from overflowing.
            bool isInside = item is { StoredLength: >= 0, FullLength: >= 0, Position: >= HeadBytes } && item.Position <= whole - item.StoredLength;
            if (!isInside || item.FullLength > (item.StoredLength + 1L) * LargestShrink)
                throw new InvalidDataException($"its entry \"{item.Path}\" is broken");
        }
        return (name, items, (flags & HoldsScene) != 0);
    }

    void ReadAt(long position, Span<byte> into) {
        if (file == null) { memory.Span.Slice((int)position, into.Length).CopyTo(into); return; }
        // A read may bring fewer bytes than asked for, so it goes on until the span is full.
        while (into.Length > 0) {
            int got = RandomAccess.Read(file, into, offset + position);
            if (got == 0) throw new InvalidDataException("the file ends too early");
            position += got;
            into = into[got..];
        }
    }

    // Memory grows with what really comes out, so that a broken length asks for nothing.
    static byte[] Inflate(byte[] stored, int length) {
        using var from = new DeflateStream(new MemoryStream(stored), CompressionMode.Decompress);
        var full = new byte[Math.Min(length, 1 << 24)];
        int at = 0;
        while (true) {
            int got = from.Read(full, at, full.Length - at);
            at += got;
            // Stands before the test for the end, because a length of 0 is complete although
            // nothing was read.
            if (at == length) return full;
            if (got == 0) throw new InvalidDataException($"{at} of {length} bytes came out of packed data");
            // A full array must grow before the next read, which would otherwise ask for 0 bytes
            // and look like the end. For 40 MiB the sizes are 16, 32 and 40; 2L keeps the doubling
            // from overflowing.
            if (at == full.Length) Array.Resize(ref full, (int)Math.Min(length, full.Length * 2L));
        }
    }

    ref struct Reader(ReadOnlySpan<byte> rest) {
        ReadOnlySpan<byte> rest = rest;

        ReadOnlySpan<byte> Take(int bytes) {
            if (bytes > rest.Length) throw new InvalidDataException("its table ends too early");
            var taken = rest[..bytes];
            rest = rest[bytes..];
            return taken;
        }

        public int Int() => BinaryPrimitives.ReadInt32LittleEndian(Take(4));
        public long Long() => BinaryPrimitives.ReadInt64LittleEndian(Take(8));
        /// <summary>
        /// The length in front counts bytes of UTF-8, not characters, and the inner Take must move
        /// past it first.
        /// </summary>
        public string Text() => Encoding.UTF8.GetString(Take(BinaryPrimitives.ReadUInt16LittleEndian(Take(2))));
    }
}
