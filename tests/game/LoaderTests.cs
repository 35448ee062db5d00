/*
 * Checks two readers of raw data: the font table, which arrives as a block of unmanaged memory,
 * and the animation loader, which reads pieces through a file handle. The point in both is what
 * stays usable when data are absent, damaged or too short.
 */
using System.Runtime.InteropServices;
using Engine;
using Engine.Tests;
using Format;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Tests;

public sealed class LoaderTests : EngineTest {
    /// <summary>
    /// Copies the bytes out of managed memory. The returned view is the one thing that knows the
    /// block's address, so its lifetime lies with whoever receives the view.
    /// </summary>
    static UnmanagedDataView Memory(byte[] bytes) {
        nint block = FileStreamNI.Alloc(bytes.Length);
        Marshal.Copy(bytes, 0, block, bytes.Length);
        return new(block, bytes.Length);
    }

    [Fact]
    public void Broken_characters_leave_those_that_are_there() {
        var broken = new CustomTMP_CoreManifest.Source { fontAssets = [new() { glyphTable = [] }] };
        VexaTMPUtility.OnCustomTMPDataLoaded(Memory(DataFileWriter.Write(broken)), true);
        var reader = CustomFormatReaderManager.Instance.ReaderImpl;
        Assert.True(reader!.IsValid);

        // An empty view is reported and unreadable bytes throw, yet neither may replace the reader
        // that already works. Init(null) then clears the shared instance for other tests.
        VexaTMPUtility.OnCustomTMPDataLoaded(UnmanagedDataView.NullValue, true);
        Assert.Contains("CustomTMPData.vtmpf", TakeError());
        Assert.ThrowsAny<Exception>(() => VexaTMPUtility.OnCustomTMPDataLoaded(Memory(new byte[100]), true));
        Assert.Same(reader, CustomFormatReaderManager.Instance.ReaderImpl);
        CustomFormatReaderManager.Instance.Init(null);
    }

    [Fact]
    public void Pieces_of_files_are_read_and_missing_ones_told() {
        string path = Path.Combine(TemporaryFolder, "clip");
        File.WriteAllBytes(path, [1, 2, 3, 4, 5, 6]);
        nint file = FileStreamNI.OpenFile(path, 0);
        var lines = new List<string>();
        Log.Written += (text, _, _) => lines.Add(text);
        using var loader = new DOTSAnimationDataFileAsyncLoader();
        // Offset 1 holds the bytes 2, 3, 4, 5, which read with the lowest byte first make
        // 0x05040302.
        Assert.Equal((3, 0x05040302), (loader.ReadByte(file, 2), loader.ReadInt(file, 1)));
        Assert.Empty(lines);
        // From offset 4 two bytes are left of the four wanted. That is logged and doesn't throw.
        loader.ReadInt(file, 4);
        Assert.Equal("读取文件数据不完整: 期望 4 字节，实际读取 2 字节", Assert.Single(lines));
        FileStreamNI.CloseFile(file);
    }
}
