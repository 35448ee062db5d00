/*
 * Checks the checksums of a temporary file, which starts out empty, and the dictionary helper.
 */
using Vexmoor;

namespace Base.Tests;

public sealed class UtilityTests : IDisposable {
    readonly string path = Path.GetTempFileName();

    public void Dispose() => File.Delete(path);

    [Fact]
    public void File_checksums() {
        Assert.Equal("d41d8cd98f00b204e9800998ecf8427e", Utility.CalculateMD5(path));
        File.WriteAllText(path, "abc");
        Assert.Equal("900150983cd24fb0d6963f7d28e17f72", Utility.GetFileMD5_16Bits(path));
    }

    [Fact]
    public void Try_add_replaces() {
        var map = new Dictionary<string, int>();
        Assert.True(Utility.TryAdd(map, "a", 1));
        // False means that the key was there, yet the value is replaced, unlike with
        // Dictionary.TryAdd, which would keep 1.
        Assert.False(Utility.TryAdd(map, "a", 2));
        Assert.Equal(2, Assert.Single(map).Value);
    }
}
