/*
 * Checks how a data file is opened, split into layers and let go again. The tests start from bytes
 * made once by DataFileWriter, or from a few raw ones, and go through DataFile.FromBytes to
 * GetDataLayer. A bad head is refused on opening, a bad table entry only when its layer is asked
 * for.
 */
using System.Buffers.Binary;

namespace Format.Tests;

public class DataFileTests {
    // A file of two layers with 5 and 7 as the clip's useScale, and no root in the third.
    static readonly byte[] file = DataFileWriter.Write(
        new AnimationClipInfo.Source { useScale = 5, clipName = "run" }, new AnimationClipInfo.Source { useScale = 7, clipName = "run" }, null!);

    [Fact]
    public void Layers_stand_on_their_own() {
        var file = DataFile.FromBytes(DataFileTests.file);
        Assert.Equal(3, file.NumDataLayers);
        using DataLayer first = file.GetDataLayer(0), second = file.GetDataLayer(1), third = file.GetDataLayer(2);
        // The layers must outlive their file, and a repeated Dispose must do nothing; second is
        // even let go a third time, by its using.
        file.Dispose();
        file.Dispose();
        var run = second.GetRootObject<AnimationClipInfo>();
        Assert.Equal((5, 7), (first.GetRootObject<AnimationClipInfo>().useScale, run.useScale));
        Assert.False(third.GetRootObject<AnimationClipInfo>().IsValid);
        Assert.Same((string)run.clipName, run.clipName.ToString());
        second.Dispose();
        second.Dispose();
        Assert.Equal("", run.clipName);                 // its texts went with the layer
    }

    [Fact]
    public void Other_bytes_are_refused() {
        Assert.Throws<FormatException>(() => DataFile.FromBytes("VXMX\0\0\0\0"u8.ToArray()));
        Assert.Throws<ArgumentOutOfRangeException>(() => DataFile.FromBytes([]));
        // Six bytes hold the whole mark but only half of the count. The eight below are a good
        // file with no layers.
        var error = Assert.Throws<IndexOutOfRangeException>(() => DataFile.FromBytes("VXM\0\0\0"u8.ToArray()));
        Assert.Equal("Unmanaged Buffer Out of memory", error.Message);
        using var empty = DataFile.FromBytes("VXM\0\0\0\0\0"u8.ToArray());
        Assert.Throws<IndexOutOfRangeException>(() => empty.GetDataLayer(0));
    }

    [Theory]
    [InlineData(-1, 16), InlineData(0, -1), InlineData(int.MaxValue, int.MaxValue), InlineData(-16, 32), InlineData(1, int.MaxValue)]
    public void A_damaged_table_gives_no_layer(int offset, int length) {
        // A copy, since the other tests share the bytes.
        byte[] bytes = [.. DataFileTests.file];
        BinaryPrimitives.WriteInt32LittleEndian(bytes.AsSpan(8), offset);
        BinaryPrimitives.WriteInt32LittleEndian(bytes.AsSpan(12), length);
        using var file = DataFile.FromBytes(bytes);
        // -16 and 32 end inside the file, so checking the end alone won't do, and 1 + int.MaxValue
        // wraps below zero.
        Assert.Throws<IndexOutOfRangeException>(() => file.GetDataLayer(0));
        Assert.Throws<IndexOutOfRangeException>(() => file.GetDataLayer(-1));
        file.GetDataLayer(1).Dispose();
        file.NumDataLayers = int.MaxValue;              // entries so far off that their place wraps
        // An entry takes 8 bytes, and (1 << 29) * 8 is 0 in 32 bits.
        Assert.Throws<IndexOutOfRangeException>(() => file.GetDataLayer(1 << 29));
    }
}
