/*
 * Tests the stream that reads an unmanaged view, and the value types MMapPtr and
 * UnmanagedDataView. The stream test is one walk in which each step starts from the position the
 * last one left.
 */
using Client.Base;
using Vexmoor;
using Vexmoor.Base;

namespace Base.Tests;

public class UnmanagedDataViewTests {
    [Fact]
    public unsafe void StreamReadsTheViewAndNothingElse() {
        // The view covers the ten bytes 0 to 9; a 99 on either side would betray a read beyond it.
        byte* memory = stackalloc byte[12] { 99, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 99 };
        using var stream = new UnmanagedMemoryStreamWrapper(new((nint)memory + 1, 10));
        byte[] buffer = new byte[5];
        Assert.Equal([4, 4, 2, 0], new[] { 0, 0, 0, 0 }.Select(_ => stream.Read(buffer, 1, 4)));
        // The third read brought only 8 and 9, so 6 and 7 remain from the second, and place 0 lies
        // before the offset.
        Assert.Equal([0, 8, 9, 6, 7], buffer);
        Assert.Equal(13, stream.Seek(3, SeekOrigin.End));
        Assert.Equal(0, stream.Read(buffer, 0, 5));
        stream.Position = -1;
        Assert.Equal(0, stream.Read(buffer, 0, 5));
        // From -1 three steps lead to 2: positions outside the view are kept, not clamped.
        Assert.Equal(2, stream.Seek(3, SeekOrigin.Current));
        Assert.Equal(5, stream.Read(buffer, 0, 5));
        Assert.Equal([2, 3, 4, 5, 6], buffer);
        Assert.Throws<NotSupportedException>(() => stream.Write(buffer, 0, 1));
    }

    [Fact]
    public void Records_compare_by_all_they_hold() {
        var map = new MMapPtr(0xAB, 0x1000, 16);
        Assert.Equal("MMapPtr(fdPtr: 0xAB, mmapPtr: 0x1000, size: 16)", map.ToString());
        Assert.True(map.Equals((object)new MMapPtr(0xAB, 0x1000, 16)));
        Assert.False(map.Equals(new MMapPtr(0x1000, 0xAB, 16)));
        Assert.True(MMapPtr.Zero.IsInvalid);
        // A handle alone makes it valid, even without a mapping or size.
        Assert.False(new MMapPtr(1, 0, 0).IsInvalid);
        Assert.True(new UnmanagedDataView(1, 0).IsNull());
        Assert.True(new UnmanagedDataView(0, 1).IsNull());
        Assert.False(new UnmanagedDataView(1, 1).IsNull());
    }
}
