/*
 * Tries parts of the resource code one at a time: how a handle moves its users from one record to
 * another, how the list of shipped files and the preferences are read and written, and how names
 * and paths are taken apart. Tests with files work in the folders of a FileWorld and point static
 * paths of AppConst there, so Dispose sets those again after each test.
 */
using Base.Tests;
using Engine;
using Vexmoor;
using Vexmoor.ZkAsset;
using ZkAsset;

namespace Client.Tests.Older;

public sealed class RecordTests : IDisposable {
    readonly FileWorld world = new();
    readonly string streamBefore = AppConst.StreamABPath, desBefore = AppConst.desPath;

    public void Dispose() {
        (AppConst.StreamABPath, AppConst.desPath, AppConst.UseResources) = (streamBefore, desBefore, true);
        world.Dispose();
    }

    static ResourceInfo Record() => new("lamp.png", LoadType.Texture, RefInfoPriority.Normal, null);

    [Theory]
    [InlineData(false, 3)]                              // another user's, the handle's, and that of the request that got something
    [InlineData(true, 2)]                               // the last two: what a disposed record counts is nothing
    public void Another_record_takes_over_the_users_of_a_handle(bool isOldDisposed, int users) {
        ResourceInfo old = Record(), next = Record();
        old.AddRef();
        var handle = new ResHandle("lamp.png", LoadType.Texture, old, 3);
        handle.CreateProvider();
        handle.SetProviderObjectData("picture", handle.CurProviderPoint);
        handle.CreateProvider();
        if (isOldDisposed) old.OnDispose();
        // Counting up and back down to zero leaves the record dirty, so the test can see that
        // taking over users clears that mark.
        next.AddRef();
        next.DecRef();
        Assert.True(next.IsDirtyInfo());
        handle.AddAssetInfo(next);
        // The same record given twice must not be counted twice.
        handle.AddAssetInfo(next);
        Assert.Equal((users, false), (next.GetRefn(), next.IsDirtyInfo()));
        handle.TryDisposeAllProvider();
        // Letting go of the providers gives back the one user of the request that got its picture:
        // 3 becomes 2, or 2 becomes 1. The handle may be destroyed now, but its own user goes only
        // with Dispose.
        Assert.Equal((users - 1, true, false), (next.GetRefn(), handle.CanDestroy(), handle.Disposed()));
        handle.Dispose();
        Assert.Equal(users - 2, next.GetRefn());
    }

    [Fact]
    public void The_list_of_shipped_files_is_read_whole_or_not_at_all() {
        AppConst.StreamABPath = world.Shipped;
        var writer = new ByteBufferWriter(64);
        writer.WriteUTF8Array(["Lamps", "songs"]);
        byte[] list = writer.GetOutByteBuffer();
        var manager = ResourceManager.Instance;
        // The whole list comes first. The second lacks its last byte, and its failure must leave
        // the two names of the first in place.
        foreach (byte[] bytes in (byte[][])[list, list[..^1]]) {
            File.WriteAllBytes(world.Shipped + "/streamlist", bytes);
            manager.ReadSteamAssetsFileList();
            Assert.True(manager.streamAssetsManifest.Count == 2 && manager.streamAssetsManifest.Contains("Lamps"));
        }
        Assert.Contains("streamlist can't be read", world.Take()[^1]);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Preferences_are_written_into_their_folder_or_where_makers_say(bool useResources) {
        (AppConst.desPath, AppConst.UseResources) = (world.Writable + "/prefs/", useResources);
        string own = world.Writable + "/own.txt";
        // The shorter text goes over the longer one, so bytes left from the first would show. Its
        // character takes three bytes in UTF-8, which tests the encoding as well.
        foreach (string text in (string[])["a longer text", "日"]) RS_JobWorkerResource.DesSaveFile(useResources ? own : "own.txt", text, true);
        Assert.Equal("日", File.ReadAllText(useResources ? own : world.Writable + "/prefs/own.txt"));
        Assert.Empty(world.Complaints);
        // The folder "none" doesn't exist, and the failure has to end in one complaint, not in an
        // exception.
        RS_JobWorkerResource.DesSaveFile(useResources ? world.Writable + "/none/own.txt" : "none/own.txt", "", false);
        Assert.Contains("can't be written", Assert.Single(world.Complaints));
    }

    /// <summary>
    /// The ending goes whatever its case, but only from the end, and only if a name is left before
    /// it.
    /// </summary>
    [Theory]
    [InlineData("lamp.TEMP", "lamp")]
    [InlineData("art/lamp.temp", "art/lamp")]
    [InlineData("art/.temp", "art/.temp")]
    [InlineData("lamp.temp.png", "lamp.temp.png")]
    public void Only_the_ending_of_a_file_on_its_way_is_dropped(string name, string whole) => Assert.Equal(whole, FileMeta.Whole(name));

    [Fact]
    public void A_path_has_the_drive_that_it_begins_with() {
        Assert.Equal(Path.GetPathRoot(world.Shipped), VersionUpdateSystem.GetDriveFromPath(world.Shipped)?.RootDirectory.FullName);
        Assert.Null(VersionUpdateSystem.GetDriveFromPath(""));
    }
}
