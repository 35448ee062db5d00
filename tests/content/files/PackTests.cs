/*
 * Builds small binary files from typed parts and reads them back through Tq5VFSData, VFSLoader and
 * Tq5Manifest. Write lays the parts end to end in a temporary file, whose path the tests hand to a
 * loader. Faulty input is judged twice: by what the loader still answers, and by what it logged,
 * read through the base class.
 */
using System.Buffers.Binary;
using Client.Content;
using Vexmoor;

namespace Client.Tests;

/// <summary>The tables of packs and of what bundles need, with all that can be wrong in them.</summary>
public sealed class PackTests : Engine.Tests.EngineTest {
    /// <summary>
    /// The runtime type of a part decides its width: int gives 4 bytes, ulong 8, both
    /// little-endian, and a string its bare ASCII bytes without a length. A part of another type,
    /// such as long, is passed over silently.
    /// </summary>
    string Write(params object[] parts) {
        string path = Path.Combine(TemporaryFolder, Path.GetRandomFileName());
        using var to = new BinaryWriter(File.Create(path));
        foreach (object part in parts)
            switch (part) {
                case int number: to.Write(number); break;
                case ulong key: to.Write(key); break;
                case string text: to.Write(System.Text.Encoding.ASCII.GetBytes(text)); break;
                case byte[] bytes: to.Write(bytes); break;
            }
        return path;
    }

    static Tq5VFSData Read(string pack) {
        var data = new Tq5VFSData();
        data.Load(pack, pack);
        return data;
    }

    [Fact]
    public void Files_of_a_pack_end_where_the_next_begins() {
        // The header takes 24 bytes and puts the table at 400 with 60 bytes: count, three pairs of
        // key and offset, and the end, 4 + 48 + 8. The pairs are not sorted by offset: 9 ends at
        // 124, where 7 begins, and 8 ends at the closing 400.
        var pack = Read(Write("TQ5V", 0, 400ul, 60ul, new byte[376], 3, 7ul, 124ul, 8ul, 324ul, 9ul, 24ul, 400ul));
        foreach (var (key, offset, size) in new[] { (9ul, 24ul, 100ul), (7ul, 124ul, 200ul), (8ul, 324ul, 76ul) }) {
            Assert.True(pack.GetBundleOffset(key, out ulong at) && at == offset);
            Assert.True(pack.GetBundleSize(key, out ulong bytes) && bytes == size);
        }
        Assert.False(pack.GetBundleSize(1, out _));
    }

    [Theory]
    [InlineData("tq5v", 24ul, 44ul, 2, "Invalid VFS file format")]
    [InlineData("TQ5V", 24ul, 45ul, 2, "Invalid metadata range")]
    [InlineData("TQ5V", ulong.MaxValue, 44ul, 2, "Invalid metadata range")]
    [InlineData("TQ5V", 24ul, 43ul, 2, "exceeds the managed limit")]
    [InlineData("TQ5V", 24ul, 44ul, -1, "Invalid metadata entry count")]
    [InlineData("TQ5V", 24ul, 0ul, 2, "Failed to allocate")]
    public void Broken_packs_hold_nothing_and_the_log_says_why(string magic, ulong at, ulong size, int count, string fault) {
        // The table needs 4 + 2 * 16 + 8 = 44 bytes from 24 on, so the file ends at 68. A size of
        // 45 overruns it by one, 43 is one short, and ulong.MaxValue + 44 would wrap to 43.
        Assert.False(Read(Write(magic, 0, at, size, count, 1ul, 24ul, 2ul, 30ul, 60ul)).GetBundleOffset(1, out _));
        Assert.Contains(Errors, e => e.Contains(fault));
        Errors.Clear();
    }

    [Fact]
    public unsafe void Ranges_are_read_to_their_last_byte_and_not_beyond() {
        string file = Write("0123456789");
        Assert.Equal("789"u8.ToArray(), VFSLoader.ReadBytes(file, 7, 3));
        Assert.Empty(VFSLoader.ReadBytes(file, 10, 0)!);
        Assert.Empty(Errors);
        Assert.Null(VFSLoader.ReadBytes(file, 7, 4));
        Assert.Contains("Invalid VFS read range", TakeError());
        Assert.True(VFSLoader.ReadDataView(file, 1ul << 31, 1).IsNull());
        Assert.Contains("nativeLimit=2147483647", TakeError());
    }

    [Fact]
    public void Circles_and_endless_chains_of_bundles_are_opened() {
        // Bundle 1 needs 2, 2 needs 3 and 4, and 3 needs 1. The circle is opened at 3, which loses
        // its need of 1. A known bundle without needs gives an empty list, an unknown one null.
        var manifest = Tq5Manifest.LoadByFullPath(Write(4, 1ul, 1, 2ul, 2ul, 2, 3ul, 4ul, 3ul, 1, 1ul, 4ul, 0));
        Assert.Equal([3ul, 4ul], manifest.CollectDirectDependencies(2)!);
        Assert.Empty(manifest.CollectDirectDependencies(3)!);
        Assert.Empty(manifest.CollectDirectDependencies(4)!);
        Assert.Null(manifest.CollectDirectDependencies(5));
        Assert.Contains("need each other", TakeError());

        const int length = 200_000;
        byte[] chain = new byte[4 + length * 20];
        BinaryPrimitives.WriteInt32LittleEndian(chain, length);
        for (int i = 0; i < length; i++) {
            BinaryPrimitives.WriteInt64LittleEndian(chain.AsSpan(4 + i * 20), i);
            BinaryPrimitives.WriteInt32LittleEndian(chain.AsSpan(12 + i * 20), 1);
            BinaryPrimitives.WriteInt64LittleEndian(chain.AsSpan(16 + i * 20), i + 1);
        }
        manifest = Tq5Manifest.LoadByFullPath(Write(chain));
        int steps = 0;
        // The pattern ends the walk at null or at a list without exactly one need. Uncut, the
        // chain from 300 would take 199,700 steps.
        for (ulong at = 300; manifest.CollectDirectDependencies(at) is [var next]; at = next) steps++;
        Assert.InRange(steps, 1, 500);
        Errors.Clear();

        // What comes before the second mention of a bundle counts.
        manifest = Tq5Manifest.LoadByFullPath(Write(3, 1ul, 1, 9ul, 1ul, 0, 2ul, 0));
        Assert.Equal([9ul], manifest.CollectDirectDependencies(1)!);
        // Bundle 2 stands behind the repeated 1, where reading has already stopped.
        Assert.Null(manifest.CollectDirectDependencies(2));
        Errors.Clear();

        // As does what is there when the count promises more.
        manifest = Tq5Manifest.LoadByFullPath(Write(900, 1ul, 1, 9ul, 2ul, 0));
        Assert.Equal([9ul], manifest.CollectDirectDependencies(1)!);
        Assert.Contains("ends after 2 of 900 bundles", TakeError());
    }
}
