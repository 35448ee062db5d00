/*
 * Tests the DownloadManager from the request to the file in its place, with the servers and the
 * job system of DownloadTest. Begin puts the given records on the signed list, hands them to the
 * manager and starts it; Want asks for files and notes each answer in told; Run drives the manager
 * and the job system until a condition holds. Files with DynamicId 999 come without being asked
 * for, so their tests look at IsFilePatched instead of told. The manager and the gate outlive a
 * test, and Dispose resets both.
 */
using System.Text;
using Client.Content;
using Delivery;
using Engine;
using Tq5.Security;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Kit.Tests;

/// <summary>The running game asks for files: one download for all who want one, urgent ones first, and nobody waits in vain.</summary>
public sealed class DownloadManagerTests : DownloadTest {
    readonly DownloadManager manager = DownloadManager.Instance;
    /// <summary>
    /// One entry for each file of each request, such as "a 10" or "a failed", so a file that is
    /// wanted twice is told twice.
    /// </summary>
    readonly List<string> told = [];

    public override void Dispose() {
        // The manager ends before the base class takes down the job system and the servers it
        // works with.
        manager.Uninit();
        PatchManifestGate.Deactivate();
        RuntimeUtils.IsLauncherStage = true;
        base.Dispose();
    }

    /// <summary>Starts the manager with these files, which the signed list names as they are.</summary>
    void Begin(params PatchMeta[] records) {
        // The hash is taken from the very bytes that the record points to, so a record from Begin
        // passes, while one with the same name and another offset doesn't.
        var members = records.OrderBy(static record => record.FileName, StringComparer.Ordinal).Select(record => {
            string hash = Sha256Util.ToHex(Sha256Util.Hash([.. Content.AsSpan((int)record.Offset, (int)record.FileSize)]));
            return $$"""{"path":"{{record.FileName}}","size":{{record.FileSize}},"sha256":"{{hash}}"}""";
        });
        string manifest = $$"""{"schema":"{{PatchManifest.SchemaV1}}","version":"1.1.2","patch":2,"members":[{{string.Join(',', members)}}]}""";
        // The gate gets its list before Init, so it is in force by the time any file can arrive.
        PatchManifestGate.Activate(PatchManifestParser.Parse(Encoding.ASCII.GetBytes(manifest)), []);
        var container = new PatchMetaContainer("test");
        foreach (var record in records) container.AddData(record);
        manager.SetPatchMetaInfo(container);
        manager.Init();
    }

    void Want(string priority, params PatchMeta[] records) =>
        manager.StartDownload([.. records], (name, size, failed) => told.Add(failed ? name + " failed" : $"{name} {size}"), priority);

    /// <summary>
    /// Hides the method of the base class to update the manager as well. The base has to be named
    /// in the call, or this method would call itself without end.
    /// </summary>
    new void Run(Func<bool> until) => DownloadTest.Run(() => {
        manager.Update();
        return until();
    });

    [Fact]
    public void Files_of_every_size_come_in_few_requests_and_count_as_patched() {
        DownloadConst.LargeFileThreshold = 100_000;
        DownloadConst.ChunkSize = 30_000;
        // The file a ends at 10, where b begins; gaps lie before c and d. The size of e equals the
        // threshold set above.
        PatchMeta[] all = [Record("a", 0, 10), Record("b", 10, 5), Record("c", 20, 5), Record("d", 30, 7), Record("e", 1000, 100_000)];
        Begin(all);
        Want("LOW", all);
        // c is asked for a second time while its first request is still open, which makes six
        // answers for five files.
        Want("HIGH", all[2]);
        Run(() => told.Count == 6);
        Assert.Equal(["a 10", "b 5", "c 5", "c 5", "d 7", "e 100000"], told.Order());
        Assert.All(all, AssertIsHere);
        Assert.All(all, static record => Assert.True(LauncherUtils.IsFilePatched(record.FileName)));
        Assert.Equal(4, First.Answered);                // the neighbours, the one that became urgent, the one that was left, and the large one
        // Once a file is patched the manager has no record of it any more.
        Assert.Null(manager.GetPatchMeta("a"));
    }

    [Fact]
    public void What_comes_by_itself_comes_also_after_a_slow_start() {
        for (int i = 0; i < 90; i++) {                  // the launcher drives it before it has begun
            App.RunFrames(1);
            manager.Update();
        }
        PatchMeta[] later = [Record("hills", 0, 1000), Record("woods", 2000, 1000)];
        foreach (var file in later) file.DynamicId = 999;
        Begin(later);
        Run(() => Array.TrueForAll(later, static file => LauncherUtils.IsFilePatched(file.FileName)));
    }

    [Fact]
    public void What_comes_by_itself_outlives_an_outage_and_a_pause() {
        // The last file ends at 390,000, within the 400,000 bytes of the package, and gaps of
        // 10,000 lie between neighbours.
        var later = Enumerable.Range(0, 20).Select(i => Record($"hill{i:00}", i * 20_000, 10_000)).ToArray();
        foreach (var file in later) file.DynamicId = 999;
        (DownloadConst.JobMaxRetry, DownloadConst.LargeFileThreshold) = (1, 10_000);            // a request for each
        // Both servers must fail, or the manager could get the files from the other one.
        foreach (var server in (DeliveryServer[])[First, Second]) server.Misbehave(DeliveryFault.NotFound);
        Begin(later);
        Run(() => Errors.Count(static error => error.Contains("download failed")) >= 20);
        foreach (var server in (DeliveryServer[])[First, Second]) server.Misbehave(DeliveryFault.None);
        // With the scale at zero the wait before the next try has to end even though scaled time
        // stands still.
        Time.Scale = 0;                                 // a script holds the game
        App.RunFrames(1, 40);                           // it waits before it tries again
        Run(() => Here() > 0);
        // Stopped after at least one file has come; the frames below pass in that state, and the
        // start after them must bring the rest.
        manager.StopBackgroundDownload();
        for (int i = 0; i < 100; i++) {
            App.RunFrames(1);
            manager.Update();
        }
        manager.StartBackgroundDownload();
        Run(() => Here() == 20);

        int Here() => later.Count(static file => LauncherUtils.IsFilePatched(file.FileName));
    }

    [Fact]
    public void What_comes_by_itself_goes_on_when_it_is_switched_off_and_on_under_way() {
        var hills = Record("hills", 0, 1000);
        hills.DynamicId = 999;
        DownloadConst.JobMaxRetry = 1;
        foreach (var server in (DeliveryServer[])[First, Second]) server.Misbehave(DeliveryFault.NotFound);
        Begin(hills);
        for (int i = 0; i < 2; i++) {                   // it is asked for, and goes on its way
            App.RunFrames(1, 2);
            manager.Update();
        }
        // No frame lies between off and on, so the request under way belongs to the time before.
        // When it then fails, the file must still be tried again.
        manager.StopBackgroundDownload();
        manager.StartBackgroundDownload();
        Run(() => Errors.Exists(static error => error.Contains("download failed")));
        foreach (var server in (DeliveryServer[])[First, Second]) server.Misbehave(DeliveryFault.None);
        App.RunFrames(1, 40);
        Run(() => LauncherUtils.IsFilePatched(hills.FileName));
    }

    [Fact]
    public void What_is_stopped_and_wanted_again_comes_all_the_same() {
        var (quay, pier) = (Record("quay", 0, 200_000), Record("pier", 300_000, 10));
        PatchMeta[] others = [Record("mole", 310_000, 1000), Record("buoy", 320_000, 1000)];
        Begin([quay, pier, .. others]);
        First.Misbehave(DeliveryFault.SilentBody, 1);
        Want("HIGH", quay);
        // Waits until some bytes are on disk, so that the stop hits a download that is really
        // under way.
        Run(static () => new FileInfo(RuntimeUtils.CombinationFullDownloadPath("quay")) is { Exists: true, Length: > 0 });
        // The result counts what was stopped: "unknown" adds nothing to it.
        Assert.Equal(1, manager.StopDownloadFiles(["quay", "unknown"]));
        manager.Update();                               // it is being called off now
        Want("LOW", quay);
        Want("LOW", pier);
        Assert.Equal(1, manager.StopDownloadFiles(["pier"]));           // it had not begun
        // One answer is all that may come: neither the stopped quay nor the stopped pier is told,
        // only the quay that was wanted again.
        Run(() => told.Count == 1);
        Assert.Equal(["quay 200000"], told);
        AssertIsHere(quay);
        Assert.False(File.Exists(PathOf("pier")));

        // The record of the job that was called off serves again, as new.
        foreach (var other in others) Want("LOW", other);
        Run(() => told.Count == 3);
        // Anything left over in a record that is used again would show up as a wrong checksum.
        Assert.DoesNotContain(Errors, static error => error.Contains("Checksum"));
    }

    [Fact]
    public void At_the_end_whoever_waits_hears_of_it_and_a_new_start_begins_clean() {
        var quay = Record("quay", 0, 200_000);
        Begin(quay);
        First.Misbehave(DeliveryFault.Silence);
        Want("HIGH", quay);
        // The server has the request but keeps silent, so the download is still open when the
        // manager ends.
        Run(() => First.Answered == 1);
        manager.Uninit();
        // The answer is there as soon as Uninit returns, without another frame.
        Assert.Equal(["quay failed"], told);
        First.Misbehave(DeliveryFault.None);
        Begin(quay);
        Want("LOW", quay);
        Run(() => told.Count == 2);
        Assert.Equal("quay 200000", told[1]);
    }

    [Fact]
    public void What_the_signed_list_does_not_name_so_is_not_kept() {
        var quay = Record("quay", 0, 200_000);
        Begin(quay);
        // This record has right checksums for its own bytes, which begin one byte later. Only the
        // hash in the signed list tells them apart, so the download succeeds and the file is
        // refused afterwards.
        var other = Record("quay", 1, 200_000);
        Want("HIGH", other);
        Run(() => told.Count == 1);
        Assert.Equal(["quay failed"], told);
        Assert.False(File.Exists(PathOf("quay")));
    }
}
