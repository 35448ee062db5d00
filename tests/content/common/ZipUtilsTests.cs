/*
 * Checks unpacking of zip archives and of gzip data. UnZip returns how many entries failed and
 * leaves a warning for each, so one bad entry doesn't stop the others; only an archive that can't
 * be read as a whole throws. GzipDecompress returns null with a warning when the data is damaged.
 * Archives are built in memory, and each test unpacks into the folder "out" of its own world.
 */
using System.IO.Compression;
using System.Text;
using ZkAsset;

namespace Base.Tests;

public sealed class ZipUtilsTests : IDisposable {
    readonly FileWorld world = new();
    string root => world.Shipped;
    List<string> warnings => world.Complaints;

    public void Dispose() => world.Dispose();

    string Folder => Path.Join(root, "out");

    static byte[] Archive(CompressionLevel level, params (string Name, string Text)[] entries) {
        var stream = new MemoryStream();
        // The archive must be disposed before the bytes are taken, because its table of contents
        // is written only then.
        using (var archive = new ZipArchive(stream, ZipArchiveMode.Create, true))
            foreach (var (name, text) in entries) {
                // Closed at the end of each round, since a zip archive being created allows one
                // open entry at a time.
                using var entry = archive.CreateEntry(name, level).Open();
                entry.Write(Encoding.UTF8.GetBytes(text));
            }
        return stream.ToArray();
    }

    [Fact]
    public void Unpacks_folders_and_files() {
        // A name that ends in a slash is a folder, and a backslash separates folders as a slash
        // does.
        byte[] archive = Archive(CompressionLevel.Optimal, ("empty/", ""), ("a\\b/c.txt", "deep"), ("top.txt", new string('x', 100_000)));
        string file = Path.Join(root, "archive.zip");
        File.WriteAllBytes(file, archive);
        Assert.Equal(0, ZipUtils.UnZip(file, Folder, false));
        Assert.True(Directory.Exists(Path.Join(Folder, "empty")));
        Assert.Equal("deep", File.ReadAllText(Path.Join(Folder, "a", "b", "c.txt")));
        File.Delete(file);                              // nothing holds it any more

        string top = Path.Join(Folder, "top.txt");
        File.WriteAllText(top, new string('y', 200_000));
        // Without overwriting, the file that is there stays, and that doesn't count as a failure.
        Assert.Equal(0, ZipUtils.UnZip(archive, Folder, false));
        Assert.Equal(200_000, new FileInfo(top).Length);
        Assert.Equal(0, ZipUtils.UnZip(archive, Folder, true));
        // The old file was twice as long, so this also shows that none of its end is left behind.
        Assert.Equal(new string('x', 100_000), File.ReadAllText(top));
        Assert.Empty(warnings);
    }

    [Fact]
    public void Entries_cannot_climb_out() {
        string absolute = Path.Join(root, "absolute.txt");
        // Five of the six lead outside. "../out-beside/x" begins with the same letters as the
        // target folder, so comparing the start of the paths without a separator would let it
        // through. "a/../good.txt" ends up inside and is unpacked.
        byte[] archive = Archive(CompressionLevel.Optimal,
            ("../climbed.txt", "bad"), ("..\\climbed.txt", "bad"), (absolute, "bad"),
            ("../outside/", ""), ("../out-beside/x", "bad"), ("a/../good.txt", "good"));
        Assert.Equal(5, ZipUtils.UnZip(archive, Folder, true));
        Assert.Equal(5, warnings.Count);
        Assert.Equal([Folder], Directory.GetFileSystemEntries(root));
        Assert.Equal("good", File.ReadAllText(Path.Join(Folder, "good.txt")));
    }

    [Fact]
    public void A_bad_entry_is_reported_and_leaves_nothing_behind() {
        byte[] archive = Archive(CompressionLevel.NoCompression, ("before.txt", "before"), ("broken.txt", "marked"), ("blocked", "x"), ("after.txt", "after"));
        // Stored without compression, the text can be found in the archive. Changing one byte
        // makes its checksum wrong.
        archive[archive.AsSpan().IndexOf("marked"u8)]++;
        // A folder that already has the name of a file entry makes that entry the second failure.
        Directory.CreateDirectory(Path.Join(Folder, "blocked"));
        Assert.Equal(2, ZipUtils.UnZip(archive, Folder, false));
        Assert.Equal(2, warnings.Count);
        Assert.StartsWith("[Unzip] 解压失败: broken.txt - ", warnings[0]);
        Assert.Equal(["after.txt", "before.txt"], Directory.GetFiles(Folder).Select(Path.GetFileName).Order());
        // The record at the end of a zip takes at least 22 bytes, so cutting off 30 leaves no
        // readable table of contents.
        Assert.Throws<InvalidDataException>(() => ZipUtils.UnZip(archive[..^30], Folder, false));
    }

    [Theory]
    [InlineData("no\0name")]
    [InlineData("taken/")]                               // a file has the name
    [InlineData("taken/inside.txt")]
    [InlineData("long/")]
    public void No_name_ends_the_rest(string name) {
        // 300 characters are more than usual file systems allow for one name.
        if (name == "long/") name = new string('x', 300) + "/";
        Directory.CreateDirectory(Folder);
        File.WriteAllText(Path.Join(Folder, "taken"), "");
        Assert.Equal(1, ZipUtils.UnZip(Archive(CompressionLevel.Optimal, (name, ""), ("after.txt", "after")), Folder, false));
        Assert.Equal("after", File.ReadAllText(Path.Join(Folder, "after.txt")));
        Assert.Single(warnings);
    }

    [Theory, InlineData(1), InlineData(100), InlineData(3_000_000)]
    public void Gzip_comes_back_whole(int size) {
        byte[] data = new byte[size];
        for (int i = 0; i < size; i += 1000) data[i] = (byte)i;
        var packed = new MemoryStream();
        using (var gzip = new GZipStream(packed, CompressionLevel.Optimal, true)) gzip.Write(data);
        byte[] bytes = packed.ToArray();
        Assert.True(ZipUtils.IsGzipCompressed(bytes));
        Assert.Equal(data, ZipUtils.GzipDecompress(bytes));
        // Two gzip streams in a row are still valid gzip, and both parts must come out.
        Assert.Equal([.. data, .. data], ZipUtils.GzipDecompress([.. bytes, .. bytes])!);
        Assert.Empty(warnings);
        // The last 8 bytes hold the checksum and the length. Cutting 9 also takes a byte of the
        // data; cutting 1 damages only the length. Both must be noticed, not returned as a shorter
        // result.
        Assert.Null(ZipUtils.GzipDecompress(bytes[..^9]));
        Assert.Null(ZipUtils.GzipDecompress(bytes[..^1]));
        Assert.All(warnings, text => Assert.StartsWith("DecompressBytes failed: ", text));
        Assert.Equal(2, warnings.Count);
    }

    [Fact]
    public void Other_bytes_are_no_gzip() {
        // A complete stream with nothing in it gives an empty array; null is kept for failures.
        Assert.Equal([], ZipUtils.GzipDecompress([0x1F, 0x8B, 8, 0, 0, 0, 0, 0, 0, 3, 3, 0, 0, 0, 0, 0, 0, 0, 0, 0])!);
        Assert.Empty(warnings);
        // Only the first two bytes and their order count, so two bytes pass here although they
        // can't be unpacked below.
        Assert.Equal([false, false, false, false, true], new byte[]?[] { null, [], [0x1F], [0x8B, 0x1F], [0x1F, 0x8B] }.Select(ZipUtils.IsGzipCompressed));
        Assert.Null(ZipUtils.GzipDecompress([0x1F, 0x8B]));
        Assert.Null(ZipUtils.GzipDecompress("plain text"u8.ToArray()));
        Assert.Equal(2, warnings.Count);
    }
}
