/*
 * Checks that PatchMetaContainer writes records to a file, reads them back with or without
 * mapping, and compares and combines several lists. Write and Load make the round trip through the
 * temporary folder; the tests then look at the summaries, which are keyed by the index that
 * FileNameCache gives a name, and decode whole records on request. Names that point outside the
 * folder and broken files must yield an error and no record.
 */
using Client.Content;
using Engine.Tests;

namespace Client.Tests;

public sealed class PatchMetaContainerTests : EngineTest {
    string Write(string name, params PatchMeta[] records) {
        var all = new PatchMetaContainer("written");
        foreach (var record in records) all.AddData(record);
        string path = Path.Combine(TemporaryFolder, name);
        all.SaveToPath(path);
        return path;
    }

    static PatchMeta Record(string name, uint size = 7, ulong checksum = 1) =>
        new() {
            FileName = name, PackageName = "p-1", FileSize = size, Checksum1 = checksum, Checksum2 = 2, Version = 3,
            PatchVersion = 4, Offset = 5, DynamicId = 6
        };

    static PatchMetaContainer Load(string path, bool map = true) {
        var all = new PatchMetaContainer();
        all.Load(path, map, Path.GetFileName(path));
        return all;
    }

    static int Name(string name) => FileNameCache.TryGetIndex(name);

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void What_is_written_is_read_back(bool map) {
        var all = Load(Write("one", Record("quay")), map);
        var summary = all.PathMetaSummaries[Name("quay")];
        Assert.Equal(("quay", 7u, (ushort)6), (summary.FileName, summary.FileSize, summary.DynamicId));
        var record = all.GetOrDeserializePatchMeta(Name("quay"))!;
        Assert.Equal(("quay", "p-1", 7u, 1ul, 2ul, 3u, 4u, 5u, (ushort)6),
            (record.FileName, record.PackageName, record.FileSize, record.Checksum1, record.Checksum2,
                record.Version, record.PatchVersion, record.Offset, record.DynamicId));
        all.RemoveData("quay");
        Assert.True(all.IsEmpty);
        // The name with a letter outside ASCII is refused with an exception, and the attempt must
        // not spoil the file of the same path written before.
        Assert.Throws<ArgumentException>(() => Write("one", Record("quäy")));
        Assert.False(Load(TemporaryFolder + "/one", map).IsEmpty);      // the old file is still there
    }

    [Theory]
    [InlineData("../quay")]
    [InlineData("/quay")]
    [InlineData("C:/quay")]
    [InlineData("a//quay")]
    [InlineData("Version.txt")]
    public void A_name_that_leads_elsewhere_is_left_out(string name) {
        // Writing accepts the bad name; it is loading that drops it and logs it, while the good
        // record beside it is kept.
        var all = Load(Write("one", Record(name), Record("pier")));
        Assert.Equal("pier", Assert.Single(all.PathMetaSummaries.Values).FileName);
        Assert.Contains(name, TakeError());
    }

    [Theory]
    [InlineData(0, 200)]                                // a count that the file can't hold
    [InlineData(4, 255)]                                // a name that is longer than it
    public void A_broken_file_gives_no_record(int at, byte value) {
        // Two equal bytes give the same 16-bit number in either byte order: 200 and 200 make
        // 51,400, far more than the two records here.
        byte[] data = File.ReadAllBytes(Write("one", Record("quay"), Record("pier")));
        (data[at], data[at + 1]) = (value, value);
        File.WriteAllBytes(TemporaryFolder + "/one", data);
        Assert.True(Load(TemporaryFolder + "/one").IsEmpty);
        TakeError();
    }

    [Fact]
    public void Only_what_is_different_is_left_and_outlives_the_files_it_came_from() {
        // After the merge pier has the patch's size 8 and gull is added. Against local, quay is
        // equal and goes; pier differs in size (8 to 7), gull in checksum (1 to 9), and boat is
        // missing there, so these three stay.
        var remote = Load(Write("remote", Record("quay"), Record("pier"), Record("boat")));
        var patch = Load(Write("patch", Record("pier", 8), Record("gull")));
        var local = Load(Write("local", Record("quay"), Record("pier"), Record("gull", checksum: 9)));
        remote.Merge(patch);
        remote.RemoveSameMeta(local);
        Assert.Equal(["boat", "gull", "pier"], remote.PathMetaSummaries.Values.Select(static summary => summary.FileName).Order());
        // Must come before patch.Clear(), because the records merged from patch still depend on
        // that container until they are decoded.
        remote.DeserializeOtherContainerSummaries();
        patch.Clear();
        var later = new PatchMetaContainer("later");
        // The mapping changes hands before remote is cleared, so that boat and pier can still be
        // decoded from the new container.
        later.TransferMMapFrom(remote);
        later.CopySummariesAndMetasFrom(remote, [Name("boat")], [Name("pier")]);
        remote.Clear();
        Assert.Equal((7u, 8u), (later.DeserializePatchMeta(Name("boat"))!.FileSize, later.DeserializePatchMeta(Name("pier"))!.FileSize));
        later.Clear();
        local.Clear();
    }
}
