/*
 * Checks the reader that works directly on native memory. Reader copies bytes into a block that
 * the test owns and wraps it in a view; the blocks are freed in Dispose, so a reader mustn't be
 * used after its test. Reads that don't fit return zero, false or something empty and leave a
 * complaint, while a wrong start offset or an empty view throws.
 */
using System.Runtime.InteropServices;
using Vexmoor.Base;
using ZkAsset;

namespace Base.Tests;

public sealed unsafe class PtrBufferReaderTests : IDisposable {
    readonly List<nint> blocks = [];
    readonly FileWorld world = new();
    List<string> errors => world.Complaints;

    public void Dispose() {
        world.Dispose();
        foreach (nint block in blocks) NativeMemory.Free((void*)block);
    }

    PtrBufferReader Reader(params byte[] bytes) {
        nint block = (nint)NativeMemory.Alloc((nuint)bytes.Length);
        blocks.Add(block);
        bytes.CopyTo(new Span<byte>((void*)block, bytes.Length));
        return new PtrBufferReader(new UnmanagedDataView(block, bytes.Length));
    }

    [Fact]
    public void Numbers_are_little_endian_and_stop_at_the_end() {
        var reader = Reader(1, 2, 3, 4, 5, 6, 7, 8);
        Assert.Equal(0x0807060504030201ul, reader.ReadUInt64());
        Assert.Equal(reader.Capacity, reader.GetPtrOffset());
        Assert.Empty(errors);
        Assert.Equal(0, reader.ReadByte());
        Assert.False(reader.ReadBool());

        // Sets the offset counted from the start, not from the current place: the reader stood at
        // 8 and now stands at 5.
        reader.MoveForwardOffset(5);
        Assert.Equal(0u, reader.ReadUInt32());
        Assert.Equal("Check rad index out of range, offset: 5, count: 4, capacity: 8", errors[^1]);
        // The failed read of four bytes didn't move the reader, so this takes the bytes 6 and 7 at
        // offsets 5 and 6.
        Assert.Equal(0x0706, reader.ReadUInt16());
        // The end itself is a valid place; only -1 and 9 are outside.
        reader.MoveForwardOffset(8);
        foreach (int outside in new[] { -1, 9 }) {
            var fault = Assert.Throws<ArgumentOutOfRangeException>("startOffset", () => reader.MoveForwardOffset(outside));
            Assert.StartsWith("Start offset is out of range.", fault.Message);
        }
        // Only the byte 1 is true; 2 and 255 are false.
        Assert.Equal([true, false, false], new[] { 1, 2, 255 }.Select(value => Reader((byte)value).ReadBool()));
    }

    [Fact]
    public void Equal_texts_are_one_string() {
        // Five texts, each after a length of two bytes: "abc", one byte beyond ASCII, "abc", an
        // empty one, and one that claims 5 bytes with a single one left.
        var reader = Reader(3, 0, (byte)'a', (byte)'b', (byte)'c', 1, 0, 0xE9, 3, 0, (byte)'a', (byte)'b', (byte)'c', 0, 0, 5, 0, (byte)'a');
        string first = reader.ReadAscii();
        Assert.Equal("abc", first);
        Assert.Equal("?", reader.ReadAscii());
        Assert.Same(first, reader.ReadAscii());
        Assert.Equal("", reader.ReadAscii());
        Assert.Empty(errors);
        Assert.Equal("", reader.ReadAscii());           // longer than what is left: only its length is consumed
        // 5 + 3 + 5 + 2 bytes for the first four texts, and 2 for the last length.
        Assert.Equal(17, reader.GetPtrOffset());
        Assert.Single(errors);
    }

    [Fact]
    public void Arrays_believe_no_count_that_cannot_be() {
        Assert.Equal(["a", ""], Reader(2, 0, 0, 0, 1, 0, (byte)'a', 0, 0).ReadAsciiArray());
        Assert.Equal([1, 2], Reader(2, 0, 1, 0, 2, 0).ReadUInt16Array());
        Assert.Empty(Reader(0, 0, 0, 0).ReadAsciiArray());
        Assert.Empty(errors);
        // Claims 2,147,483,647 texts with two bytes left. The count has to be refused before an
        // array of that size is made.
        Assert.Empty(Reader(0xFF, 0xFF, 0xFF, 0x7F, 0, 0).ReadAsciiArray());
        // Four texts need at least 8 bytes for their lengths, and only two are left.
        Assert.Empty(Reader(4, 0, 0, 0, 0, 0).ReadAsciiArray());
        Assert.Equal(2, errors.Count);
    }

    [Fact]
    public void An_empty_block_is_refused() {
        foreach (var view in new[] { UnmanagedDataView.NullValue, new(1, 0), new(0, 5) })
            Assert.Equal("UnmanagedDataView is null or invalid.", Assert.Throws<ArgumentException>(() => new PtrBufferReader(view)).Message);
    }
}
