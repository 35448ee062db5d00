/*
 * Tests the views that read numbers, texts, arrays and maps straight out of a buffer, and the
 * buffers' own lifetime. At lays its arguments end to end in a new buffer and gives an Offset into
 * it, which the tests then hand to the reading code. Many contents begin with 0 and a reference at
 * 4, because InitBuffer follows the reference at its offset, whereas a StringOffset stands at the
 * length of the text itself.
 */
using System.Numerics;
using System.Text;
using Engine.Maths;

namespace Format.Tests;

public sealed unsafe class ViewTests : IDisposable {
    /// <summary>
    /// The views hold bare pointers into these buffers, so the list keeps them until the test is
    /// over.
    /// </summary>
    readonly List<UnmanagedBuffer> buffers = [];

    public void Dispose() => buffers.ForEach(buffer => buffer.Dispose());

    /// <summary>
    /// The value is the place the Offset points to and isn't checked here, so it may lie outside.
    /// Texts go in as bare UTF-16 units; their length must be given before them as an int.
    /// </summary>
    Offset At(int value, params object[] content) {
        var bytes = new MemoryStream();
        foreach (object item in content)
            bytes.Write(item switch {
                int n => BitConverter.GetBytes(n),
                float n => BitConverter.GetBytes(n),
                uint n => BitConverter.GetBytes(n),
                string text => Encoding.Unicode.GetBytes(text),
                _ => (byte[])item
            });
        buffers.Add(UnmanagedBuffer.FromBytes(bytes.ToArray()));
        return new Offset(buffers[^1].Buffer, buffers[^1].Length, value);
    }

    [Theory]
    [InlineData(5), InlineData(int.MaxValue), InlineData(-1), InlineData(int.MinValue)]
    public void Reads_stay_in_the_buffer(int value) {
        // Eight bytes in all: an int at 5 would end at 9, and int.MaxValue + 4 wraps below zero.
        // Base leads back to the start whatever the value, so the read at 4 still works.
        var offset = At(value, 1, 2);
        Assert.Equal(2, UnmanagedBufferOp.ReadInt(offset.Base + 4));
        Assert.Throws<IndexOutOfRangeException>(() => UnmanagedBufferOp.ReadInt(offset));
        Assert.Throws<IndexOutOfRangeException>(() => Engine_Vector3_TypeInfo.ReadAsFieldImpl(offset));
        Assert.Throws<IndexOutOfRangeException>(() => UnmanagedBufferOp.ReadInt(default));
    }

    [Theory]
    [InlineData("ab", 0), InlineData("abc", -1), InlineData("a", 1), InlineData("b", -1), InlineData("aa", 1), InlineData("\u6162", -1)]
    public void Texts_compare_unit_by_unit(string other, int order) {
        // The length 4 counts bytes, not characters, which is also why the other text's length is
        // doubled below. The first unit that differs decides before the lengths do: 0x0061 is less
        // than 0x6162, though the stored text is longer.
        var stored = new StringOffset(At(4, 0, 4, "ab"));
        fixed (char* text = other) Assert.Equal(order, UnmanagedBufferOp.CompareString(stored, (byte*)text, other.Length * 2));
        Assert.Equal(order == 0, stored == other);
        // A StringOffset without a buffer equals both null and the empty text.
        Assert.True(default(StringOffset) == null && default(StringOffset) == "" && default(StringOffset) != other);
    }

    [Fact]
    public void Other_machines_turn_numbers_round() {
        Assert.True(UnmanagedBufferOp.IsLittleEndian);
        Assert.Equal((0x3412, 0x78563412u, 0xEFCDAB9078563412), (
            ByteBufferUtils.ReverseBytes((ushort)0x1234), ByteBufferUtils.ReverseBytes(0x12345678u), ByteBufferUtils.ReverseBytes(0x1234567890ABCDEF)));
        var stored = new StringOffset(At(4, 0, 4, "\u0201\u0101"));
        // The first units decide: 0x0201 is above 0x0102, but with their bytes turned round they
        // are 0x0102 and 0x0201, and the order flips.
        fixed (char* text = "\u0102") {
            Assert.Equal(1, UnmanagedBufferOp.CompareStringLittleEndian(stored, (byte*)text, 2));
            Assert.Equal(-1, UnmanagedBufferOp.CompareStringBigEndian(stored, (byte*)text, 2));
        }
    }

    enum Small : byte { None, Some }
    enum Large : long { None, Some = -5 }

    [Fact]
    public void Enumerations_of_any_size() {
        // The bytes are FB and then seven times FF, which read as -5 whether 2, 4 or 8 of them are
        // taken. Two bytes further on a short is -1, and the first byte alone is a truth, as it
        // isn't 0.
        var offset = At(0, -5, -1);
        Assert.Equal((Small.Some, Axis.Z, Large.Some),
            (UnmanagedBufferOp.ReadEnum<Small>(At(0, 1)), UnmanagedBufferOp.ReadEnum<Axis>(At(0, 2)), UnmanagedBufferOp.ReadEnum<Large>(offset)));
        Assert.Equal((-5, -1), (UnmanagedBufferOp.ReadShort(offset), UnmanagedBufferOp.ReadShort(offset + 2)));
        Assert.Equal((-5L, true), (UnmanagedBufferOp.ReadLong(offset), UnmanagedBufferOp.ReadBool(offset)));
    }

    [Fact]
    public void Texts_are_short_and_whole() {
        // 32766 bytes are the longest text tried that is accepted. The next has bytes enough in
        // the buffer, so it is its length that is refused.
        Assert.Equal(16383, UnmanagedBufferOp.ReadStringUtf16(At(4, 0, 32766, new string('x', 16383))).Length);
        Assert.Throws<FormatException>(() => UnmanagedBufferOp.ReadStringUtf16(At(4, 0, 32767, new string('x', 20000))));
        Assert.Throws<FormatException>(() => UnmanagedBufferOp.ReadStringUtf16(At(4, 0, -4, "xx")));
        Assert.Throws<IndexOutOfRangeException>(() => UnmanagedBufferOp.ReadStringUtf16(At(4, 0, 6, "xx")));
        // Comparing also checks that the stored text is all there, and throws instead of answering
        // false.
        Assert.Throws<IndexOutOfRangeException>(() => new StringOffset(At(4, 0, 6, "xx")) == "xx");
    }

    [Fact]
    public void Arrays_read_on_demand() {
        var array = new TVexaArray<int, IntTypeInfo>();
        Assert.Equal("Offset: 0, Count: 0\n", array.ToString());
        Assert.Empty(array);
        // The reference at 4 leads to 8, where the count 2 and an unused int stand; the elements
        // begin at 16.
        array.InitBuffer(At(4, 0, 8, 2, 0, 5, 7));
        Assert.Equal([5, 7], array);
        Assert.Equal("Offset: 8, Count: 2\n\n[0] 5\n[1] 7", array.ToString());
        Assert.Equal(7, ((int*)array.StorageBuffer)[1]);
        foreach (int outside in new[] { -1, 2 })
            Assert.Equal("Index was outside the bounds of the array.", Assert.Throws<IndexOutOfRangeException>(() => array[outside]).Message);

        // Holds no buffer of its own, so each call is given one. The default one acts as an empty
        // array and gives 0 or null for an index outside it, where TVexaArray throws.
        var jobs = new UnmanagedArrayOffset<int>(array.Offset);
        byte* buffer = array.Offset.Buffer;
        Assert.Equal((2, 7, true), (jobs.GetLength(buffer), jobs.GetItem(buffer, 1), jobs.GetStorageBuffer(buffer) == array.StorageBuffer));
        var none = default(UnmanagedArrayOffset<int>);
        Assert.Equal((0, 0, true), (none.GetLength(buffer), none.GetItem(buffer, 3), none.GetItemPtr(buffer, 3) == null));

        array.InitBuffer(At(4, 0, 8, int.MaxValue, 0, 5, 7));       // more than there is: what is there can be read
        Assert.Equal(7, array[1]);
        Assert.Throws<IndexOutOfRangeException>(() => array[2]);
        // This index is below the count, but (1 << 30) * 4 is 0 in 32 bits, which would be the
        // first element.
        Assert.Throws<IndexOutOfRangeException>(() => array[1 << 30]);
    }

    [Fact]
    public void Maps_find_sorted_keys() {
        var map = new TVexaMap<uint, float, UintTypeInfo, FloatTypeInfo>();
        Assert.False(map.TryGetValue(1, out _));
        Assert.Equal("", map.ToString());
        // At 8 stand the count 3 and the place of the values, 28, with the keys between at 16, 20
        // and 24. The keys must be sorted as unsigned numbers; as signed ones 0x80000000 would
        // come before 1.
        map.InitBuffer(At(4, 0, 8, 3, 28, 1, 3, 0x80000000u, 1.5f, 2.5f, 3.5f));
        Assert.Equal([0, -1, 1, 2, -1], new uint[] { 1, 2, 3, 0x80000000, 0xFFFFFFFF }.Select(key => map.IndexOfKey(key)));
        Assert.True(map.TryGetValue(3, out float value));
        Assert.Equal(2.5f, value);
        Assert.Equal("Key: 1\n\tValue: 1.500000\nKey: 3\n\tValue: 2.500000\nKey: 2147483648\n\tValue: 3.500000", map.ToString());
        Assert.Throws<IndexOutOfRangeException>(() => map.GetValueAt(3));

        var error = Assert.Throws<IndexOutOfRangeException>(() => map.InitBuffer(At(4, 0, 0)));
        Assert.Equal("Buffer offset is not valid", error.Message);
        // Such a map can be set up and searched; only a key that is found leads to the values and
        // so to the error.
        map.InitBuffer(At(4, 0, 8, 1, -4, 1));          // values before the buffer
        Assert.Throws<IndexOutOfRangeException>(() => map.TryGetValue(1, out _));
        Assert.False(map.TryGetValue(2, out _));
    }

    [Fact]
    public void Search_follows_the_order_of_each_kind() {
        // Of several equal keys, the one the halving meets is given, here neither the first at 1
        // nor the last at 3.
        Assert.Equal(2, new IntTypeInfo().BinarySearch(7, At(0, 5, 7, 7, 7), 4));
        Assert.Equal(0, new IntTypeInfo().BinarySearch(-5, At(0, -5, 0, 9), 3));
        // NaN equals itself and sorts below the numbers, and -0 equals 0.
        Assert.Equal(0, new FloatTypeInfo().BinarySearch(float.NaN, At(0, float.NaN, 1f, 2f), 3));
        Assert.Equal(1, new FloatTypeInfo().BinarySearch(-0f, At(0, -1f, 0f, 1f), 3));
        var keys = At(4, 0, 100, 200);
        // Text keys are ordered by their place, not their letters: nothing stands at 200 in this
        // buffer of 12 bytes. Both sides must therefore share a buffer, which is only checked when
        // there are keys.
        Assert.Equal(1, new StringOffsetTypeInfo().BinarySearch(new StringOffset(keys.Base + 200), keys, 2));
        Assert.Equal(-1, new StringOffsetTypeInfo().BinarySearch(default, keys, 0));
        Assert.Equal("Buffer not equal", Assert.Throws<ArgumentException>(() => new StringOffsetTypeInfo().BinarySearch(default, keys, 2)).Message);
        Assert.Throws<NotSupportedException>(() => new Engine_Vector3_TypeInfo().BinarySearch(default, keys, 1));
    }

    [Fact]
    public void Matrices_lie_column_by_column() {
        var matrix = Engine_Matrix4x4_TypeInfo.ReadAsFieldImpl(At(0, [.. Enumerable.Range(1, 16).Select(n => (object)(float)n)]));
        // The row comes first in the index: the second stored number is row 1 of column 0, and the
        // fifth is row 0 of column 1.
        Assert.Equal((2, 5), (matrix[1, 0], matrix[0, 1]));
        Assert.Equal("(1.000000, 2.000000, 3.000000)", ExportStringFormatter.Format(new Vector3(1, 2, 3)));
        Assert.Equal("RGBA(1.000000, 0.000000, 0.500000, 1.000000)", ExportStringFormatter.Format(new Colour(1, 0, 0.5f)));
        Assert.Equal("<null>", ExportStringFormatter.Format(null));
    }

    [Fact]
    public void Borrowed_memory_shows_the_texts_of_its_new_file() {
        byte* memory = stackalloc byte[12];
        UnmanagedBuffer Load(string text) {
            BitConverter.GetBytes(4).CopyTo(new Span<byte>(memory, 4));         // how far the text is from here
            BitConverter.GetBytes(4).CopyTo(new Span<byte>(memory + 4, 4));
            Encoding.Unicode.GetBytes(text).CopyTo(new Span<byte>(memory + 8, 4));
            // The memory is on the stack, so the buffer must not free it.
            return new UnmanagedBuffer(memory, 12, false);
        }
        static string Text(UnmanagedBuffer buffer) => new StringOffset(new Offset(buffer.Buffer, buffer.Length, 4));
        var old = Load("go");
        Assert.Equal("go", Text(old));
        // The old buffer is still open at the same address, so texts kept by address alone would
        // show "go" again.
        var next = Load("up");
        Assert.Equal("up", Text(next));
        old.Dispose();
        // Letting the old buffer go must not stop the next from keeping its texts: two reads give
        // one string.
        Assert.Same(Text(next), Text(next));
        next.Dispose();
    }

    [Fact]
    public void Memory_lives_as_long_as_the_last_buffer() {
        var whole = UnmanagedBuffer.FromBytes([1, 2, 3, 4]);
        IByteBuffer a = whole.Slice(1, 3), b = whole.Slice(0, 4);
        // The refused slice must leave no claim behind, or the count below would be 2.
        Assert.Throws<IndexOutOfRangeException>(() => whole.Slice(1, 4));
        whole.Dispose();
        b.Dispose();
        // The slice begins at 1, so its third byte is the fourth of the whole.
        Assert.Equal(4, a.Buffer[2]);
        var handle = whole.BufferHandle;
        Assert.Equal(1, handle.RefCount);
        a.Dispose();
        // The second Dispose must not take the count below 0.
        a.Dispose();
        Assert.Equal((0, 0), (handle.RefCount, handle.Length));
    }
}
