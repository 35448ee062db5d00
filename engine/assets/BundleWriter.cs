/*
 * Collects assets in memory and writes them out as a head of fixed size, the data blocks, then a
 * table of names, kinds, positions and lengths. Save builds the table before it writes anything,
 * because the head holds the table's position and the total length. One loop reckons the positions
 * and another writes the blocks, so both must align in the same way and follow the same order.
 */
using System.IO.Compression;
using System.Text;

namespace Engine.Assets;

/// <summary>Writes a bundle; used by the content builder and by tests.</summary>
public sealed class BundleWriter(string name) {
    readonly List<(BundleItem Item, byte[] Data)> items = [];

    /// <summary>Adds an asset. The kind is an asset class, or that of scenes; the request name is what it is asked for by.</summary>
    public void Add(string path, string requestName, Type kind, ReadOnlySpan<byte> data, bool compress = false) {
        // IsSubclassOf is false for Asset itself, so the base class is refused too.
        if (kind.Name != BundleFile.Scene && !kind.IsSubclassOf(typeof(Asset)))
            throw new ArgumentException($"{kind.Name} is neither an asset class nor Scene", nameof(kind));
        Add(path, requestName, kind.Name, data, compress);
    }

    internal void Add(string path, string requestName, string kind, ReadOnlySpan<byte> data, bool compress = false) {
        var stored = data.ToArray();
        // Packed bytes are kept only when they are fewer, so the stored and full lengths differ
        // exactly when a block is compressed.
        if (compress && Deflate(stored) is var packed && packed.Length < stored.Length) stored = packed;
        items.Add((new(path, requestName, kind, 0, stored.Length, data.Length), stored));
    }

    /// <summary>Writes the whole bundle from the present position of the stream on.</summary>
    public void Save(Stream target) {
        // Positions count from the first byte of the head, not from the start of the target
        // stream.
        long at = BundleFile.HeadBytes;
        var table = new MemoryStream();
        using var writer = new BinaryWriter(table, Encoding.UTF8);
        WriteText(writer, name);
        foreach (var (item, data) in items) {
            at = Aligned(at);
            WriteText(writer, item.Path);
            WriteText(writer, item.RequestName);
            WriteText(writer, item.Kind);
            writer.Write(at);
            writer.Write(item.StoredLength);
            writer.Write(item.FullLength);
            at += data.Length;
        }
        at = Aligned(at);

        // A stream over a fixed array can't grow: too many fields would throw, and bytes left
        // unwritten stay zero.
        var head = new MemoryStream(new byte[BundleFile.HeadBytes]);
        using (var numbers = new BinaryWriter(head, Encoding.UTF8, leaveOpen: true)) {
            numbers.Write("EBND"u8);
            numbers.Write(1);
            numbers.Write(at + table.Length);
            numbers.Write(at);
            numbers.Write(items.Count);
            numbers.Write(items.Exists(static i => i.Item.Kind == BundleFile.Scene) ? BundleFile.HoldsScene : 0);
        }
        head.Position = 0;
        head.CopyTo(target);
        long written = BundleFile.HeadBytes;
        foreach (var (_, data) in items) {
            Pad(target, ref written);
            target.Write(data);
            written += data.Length;
        }
        Pad(target, ref written);
        table.WriteTo(target);
    }

    /// <summary>
    /// Rounds up to a multiple of 16: 33 becomes 48, and 48 stays 48.
    /// </summary>
    static long Aligned(long at) => (at + 15) & ~15L;

    static void Pad(Stream target, ref long written) {
        Span<byte> zeros = stackalloc byte[16];
        zeros.Clear();
        target.Write(zeros[..(int)(Aligned(written) - written)]);
        written = Aligned(written);
    }

    static void WriteText(BinaryWriter writer, string text) {
        var bytes = Encoding.UTF8.GetBytes(text);
        // The length takes two bytes, so 65535 bytes of UTF-8 are the most, not as many
        // characters.
        if (bytes.Length > ushort.MaxValue) throw new ArgumentException($"\"{text[..40]}…\" is too long for a name in a bundle");
        writer.Write((ushort)bytes.Length);
        writer.Write(bytes);
    }

    static byte[] Deflate(byte[] data) {
        var packed = new MemoryStream();
        // Disposing the DeflateStream writes out its last bytes, so the result is read only after
        // that.
        using (var to = new DeflateStream(packed, CompressionLevel.Optimal, leaveOpen: true)) to.Write(data);
        return packed.ToArray();
    }
}
