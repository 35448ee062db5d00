/*
 * Checks that the buffer reader gives back what the writer wrote, and that both hold to their
 * limits. The writer starts with room for four bytes and must grow; its output is compared byte by
 * byte at the start and then read in the same order, since nothing in the data names its type.
 * Failures of the reader also leave a complaint in the file world, which each test has for itself.
 */
using Base.Tests;
using Engine;
using ZkAsset;

namespace Content.Tests;

public sealed class ByteBufferTests : IDisposable {
    readonly FileWorld world = new();

    public void Dispose() => world.Dispose();

    [Fact]
    public void What_was_written_is_read_again() {
        var writer = new ByteBufferWriter(4);
        writer.WriteBool(true);
        writer.WriteUInt16(258);
        writer.WriteUInt32(1);
        writer.WriteUTF8(null);
        writer.WriteUTF8Array(["A.Bundle", ""]);
        writer.WriteUTF8Array(null);
        writer.WriteUInt16Array([7, 65_535]);
        writer.WriteAscii(new('x', ushort.MaxValue));
        // A text made by hand: length 2, then two bytes. The reader turns 0xE9 into "é", one
        // character for a byte, although the writer refuses that letter.
        writer.WriteBytes([2, 0, 0xE9, (byte)'a']);
        byte[] bytes = writer.GetOutByteBuffer();
        // The low byte comes first, so 258 is 2, 1. A null text is a length of 0, a list begins
        // with a count of four bytes, and "A.Bundle" is stored in lower case.
        Assert.Equal([1, 2, 1, 1, 0, 0, 0, 0, 0, 2, 0, 0, 0, 8, 0, (byte)'a'], bytes[..16]);

        using var reader = new ByteBufferReader(bytes);
        Assert.True(reader.ReadBool());
        Assert.Equal((258, 1u, ""), (reader.ReadInt16(), reader.ReadUInt32(), reader.ReadUTF8()));
        string[] texts = reader.ReadUTF8Array();
        Assert.Equal(["a.bundle", ""], texts);
        Assert.Same(string.Intern("a.bundle"), texts[0]);
        Assert.Empty(reader.ReadUTF8Array());
        Assert.Equal([7, 65_535], reader.ReadUInt16Array());
        reader.MoveForwardUtf8();
        Assert.Equal("éa", reader.ReadUTF8());
        Assert.Throws<IndexOutOfRangeException>(() => reader.ReadByte());
        Assert.Contains("Read index out of range", Assert.Single(world.Take()));
    }

    [Fact]
    public void What_cannot_be_written_leaves_nothing_behind() {
        var writer = new ByteBufferWriter(4);
        Assert.Contains("U+00E9", Assert.Throws<ArgumentException>(() => writer.WriteUTF8("é")).Message);
        // One more than the 65,535 characters that a length of two bytes can tell.
        Assert.StartsWith("String too long", Assert.Throws<ArgumentOutOfRangeException>(() => writer.WriteAscii(new('x', 65_536))).Message);
        Assert.Equal("max", Assert.Throws<FormatException>(() => writer.WriteUTF8(new('x', 65_536))).Message);
        // The count and "fine" could be written before "é" is refused, so the whole list has to be
        // taken back.
        Assert.Throws<ArgumentException>(() => writer.WriteUTF8Array(["fine", "é"]));
        Assert.Empty(writer.GetOutByteBuffer());
    }

    [Theory]
    [InlineData(new byte[] { 0x1F, 0x8B, 0, 0 })]       // begins like a packed file
    [InlineData(new byte[] { 255, 255, 255, 255 })]     // so many texts can't follow
    public void Strange_input_is_read_as_it_is(byte[] bytes) {
        using var reader = new ByteBufferReader(bytes);
        if (bytes[0] == 0x1F) Assert.Equal(0x8B1Fu, reader.ReadUInt32());
        else Assert.Throws<IndexOutOfRangeException>(reader.ReadUTF8Array);
        Assert.NotEmpty(world.Take());
    }
}
